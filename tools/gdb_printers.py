# Shows the engine's values in gdb as text, lists and dictionaries: gdb -x tools/gdb_printers.py
import json
import re

import gdb

MOST = 1000  # entries or characters shown of one value
IRREGULAR = {"Aabb": "AABB", "Rid": "RID", "Transform2d": "Transform2D", "Transform3d": "Transform3D"}
# These lie behind a Variant's pointer, after a reference counter.
BOXED = ("AABB", "Basis", "Transform2D", "Transform3D", "Callable", "Signal")


def string(value):
    buffer = value["buffer"]
    if not buffer:
        return '""'
    memory = gdb.selected_inferior().read_memory(buffer["text"].address, 4 * min(int(buffer["length"]), MOST))
    return json.dumps(memory.tobytes().decode("utf-32-le"), ensure_ascii=False)


def string_name(value):
    return string(value["entry"]["text"]) if value["entry"] else '""'


def entries(first, size):
    return [("", first[i]) for i in range(min(int(size), MOST))]


def array(value):
    data = value["data"]
    return entries(data["values"], data["size"]) if data else []


def packed_array(value):
    data = value["data"]  # its size stands 24 bytes in front of the first entry
    return entries(data, data.cast(gdb.lookup_type("long").pointer())[-3]) if data else []


def dictionary(value):
    shown, entry = [], value["data"]["first"] if value["data"] else None
    while entry and len(shown) < 2 * MOST:
        shown += [("", entry["key"]), ("", entry["value"])]
        entry = entry["next"]
    return shown


def instance(pointer):
    return f"({pointer.dynamic_type}) {int(pointer):#x}" if pointer else "null"


def instance_of(number):
    return instance(gdb.parse_and_eval("godot::ObjectDB::pages")[number >> 9][number & 511])


def call(value):
    custom = value["custom"]
    return instance(custom) if custom else f'{instance_of(int(value["object"]["id"]))} {string_name(value["method"])}'


def variant(value):
    kind = str(value["type"]).split("::")[-1]
    if kind in ("NIL", "BOOL", "INT", "FLOAT"):
        return {"NIL": "nil", "BOOL": value["boolean"], "INT": value["integer"], "FLOAT": value["number"]}[kind]
    if kind == "OBJECT":
        return instance_of(int(value["object"]["id"]))
    kind = "".join(word.capitalize() for word in kind.split("_"))
    held = gdb.lookup_type("godot::" + IRREGULAR.get(kind, kind))
    if held.name.split("::")[-1] in BOXED:
        return gdb.Value(int(value["pointer"]) + max(4, held.alignof)).cast(held.pointer()).dereference()
    return gdb.Value(bytes(int(value["bytes"][i]) for i in range(held.sizeof)), held)


SHOWN = {
    "String": string, "StringName": string_name, "NodePath": lambda value: string(value["path"]), "Variant": variant,
    r"(Typed)?Array": array, r"Packed\w*Array": packed_array, "Dictionary": dictionary, "Callable": call,
    "Ref": lambda value: instance(value["object"]),
}


class Printer:
    def __init__(self, value, show):
        self.hint, self.text, self.entries = None, None, []
        try:
            shown = show(value.referenced_value() if value.type.code == gdb.TYPE_CODE_REF else value)
            if not isinstance(shown, list):
                self.text = shown
            elif not shown:
                self.text = "{}"
            else:
                shown[0][1].fetch_lazy()
                self.hint, self.entries = "map" if show is dictionary else "array", shown
        except Exception:  # before its constructor has run, a value may hold anything
            self.text = "<unreadable>"

    def to_string(self):
        return self.text

    def display_hint(self):
        return self.hint

    def children(self):
        return iter(self.entries)


def printer_of(value):
    kind = value.type.target() if value.type.code == gdb.TYPE_CODE_REF else value.type
    name = kind.strip_typedefs().unqualified().name or ""
    shows = [show for pattern, show in SHOWN.items() if re.fullmatch(f"godot::{pattern}(<.*>)?", name)]
    return Printer(value, shows[0]) if shows else None


gdb.execute("set print max-depth 8")  # a list may contain itself
gdb.pretty_printers.append(printer_of)
