#include "engine/core/class_tables.h"
#include "engine/core/main_thread.h"
#include "engine/core/names.h"
#include "engine/core/signal_links.h"

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <cstdlib>
#include <cstring>
#include <tuple>

using engine::SharedLinks;
using engine::SignalLinks;

namespace godot {

// ---- ObjectDB

namespace {

// None of this is ever destroyed: the game's statics may hold objects even after the engine has stopped.
Object *empty_page[512] = {};
uint16_t *living = nullptr; // living objects on each page
uint64_t page_room = 0;     // how many entries `pages` and `living` have room for
uint64_t next_id = 1;
int64_t object_count = 0;

// The addresses of all living objects, to tell whether a raw pointer still points to one: a bit for every 8 bytes of a
// region of memory. Neighbouring objects are neighbours here too, so making or freeing many in a row costs little.
struct AddressSet {
    static constexpr int REGION_BITS = 16; // 64 KiB
    struct Region {
        uintptr_t number; // address >> REGION_BITS
        uint64_t living[128];
    };
    Region **slots = nullptr;
    size_t mask = 0, used = 0;
    Region *last = nullptr;

    static size_t start(uintptr_t number) { return number * 0x9E3779B97F4A7C15ull >> 20; }
    static uint64_t bit(const Object *address) { return 1ull << (uintptr_t(address) >> 3 & 63); }
    static size_t word(const Object *address) { return uintptr_t(address) >> 9 & 127; }

    Region *find(const Object *address) {
        const uintptr_t number = uintptr_t(address) >> REGION_BITS;
        if (last && last->number == number) return last;
        if (!slots) return nullptr;
        size_t i = start(number) & mask;
        while (slots[i] && slots[i]->number != number) i = (i + 1) & mask;
        return slots[i] ? last = slots[i] : nullptr;
    }
    void add(const Object *address) {
        Region *region = find(address);
        if (!region) region = add_region(uintptr_t(address) >> REGION_BITS);
        region->living[word(address)] |= bit(address);
    }
    void remove(const Object *address) {
        if (Region *region = find(address)) region->living[word(address)] &= ~bit(address);
    }
    bool has(const Object *address) {
        const Region *region = uintptr_t(address) & 7 ? nullptr : find(address);
        return region && region->living[word(address)] & bit(address);
    }

    Region *add_region(uintptr_t number) {
        if (!slots || used * 2 >= mask) grow();
        auto *region = static_cast<Region *>(std::calloc(1, sizeof(Region)));
        if (!region) std::abort();
        region->number = number;
        put(region);
        used++;
        return last = region;
    }
    void put(Region *region) {
        size_t i = start(region->number) & mask;
        while (slots[i]) i = (i + 1) & mask;
        slots[i] = region;
    }
    void grow() {
        Region **old = slots;
        const size_t old_size = slots ? mask + 1 : 0, size = old_size ? old_size * 2 : 1024;
        slots = static_cast<Region **>(std::calloc(size, sizeof(Region *)));
        if (!slots) std::abort();
        mask = size - 1;
        for (size_t i = 0; i < old_size; i++)
            if (old[i]) put(old[i]);
        std::free(old);
    }
} addresses;

} // namespace

Object ***ObjectDB::pages = nullptr;
uint64_t ObjectDB::limit = 0;

void ObjectDB::add_page() {
    uint64_t count = limit >> PAGE_BITS;
    if (count == page_room) {
        page_room = page_room ? page_room * 2 : 256;
        pages = static_cast<Object ***>(std::realloc(pages, page_room * sizeof(Object **)));
        living = static_cast<uint16_t *>(std::realloc(living, page_room * sizeof(uint16_t)));
        if (!pages || !living) std::abort();
    }
    pages[count] = static_cast<Object **>(std::calloc(PAGE_SIZE, sizeof(Object *)));
    if (!pages[count]) std::abort();
    living[count] = 0;
    limit += PAGE_SIZE;
}

uint64_t ObjectDB::add(Object *object) {
    uint64_t id = next_id++;
    if (id >= limit) {
        // The last page is full. If none of its objects is alive, it is freed here, since remove() never frees the last
        // page.
        uint64_t last = (limit >> PAGE_BITS) - 1;
        if (limit && !living[last]) {
            std::free(pages[last]);
            pages[last] = empty_page;
        }
        add_page();
    }
    pages[id >> PAGE_BITS][id & (PAGE_SIZE - 1)] = object;
    living[id >> PAGE_BITS]++;
    object_count++;
    addresses.add(object);
    return id;
}

void ObjectDB::remove(Object *object) {
    uint64_t id = object->instance_id, page = id >> PAGE_BITS;
    if (pages[page][id & (PAGE_SIZE - 1)] != object) return; // already removed
    pages[page][id & (PAGE_SIZE - 1)] = nullptr;
    object_count--;
    addresses.remove(object);
    if (--living[page] == 0 && (page + 1) << PAGE_BITS < limit) {
        std::free(pages[page]);
        pages[page] = empty_page;
    }
}

bool ObjectDB::is_alive(const Object *address) { return address && addresses.has(address); }

int64_t ObjectDB::get_object_count() { return object_count; }

// ---- Object

namespace {

const StringName &name_of(const Object *object) { return object->get_class_info()->name; }

} // namespace

struct Object::Extras {
    engine::NameMap<SharedLinks> signals;
    engine::NameMap<Variant> metadata;
    std::vector<StringName> user_signals;
};

ClassInfo *Object::get_class_info_static() {
    static ClassInfo *info = ClassInfo::of("Object", nullptr);
    return info;
}

Object::Object() : instance_id(ObjectDB::add(this)) {}

Object::~Object() {
    ObjectDB::remove(this);
    Extras *old = extras;
    extras = nullptr;
    delete old;
}

Object::Extras &Object::more() const {
    if (!extras) extras = new Extras;
    return *extras;
}

void Object::_free() {
    notification(NOTIFICATION_PREDELETE, true);
    ObjectDB::remove(this);
    delete this;
}

void internal::free_object(Object *object) {
    if (object->dying) return; // a reference was taken and released during the destruction
    object->dying = true;
    object->_free();
}

void Object::_bind_methods() {
    ClassDB::bind_method(D_METHOD("get_class"), &Object::get_class);
    ClassDB::bind_method(D_METHOD("is_class", "class"), &Object::is_class);
    ClassDB::bind_method(D_METHOD("get_instance_id"), &Object::get_instance_id);
    ClassDB::bind_method(D_METHOD("get", "property"), &Object::get);
    ClassDB::bind_method(D_METHOD("set", "property", "value"), &Object::set);
    ClassDB::bind_method(D_METHOD("has_method", "method"), &Object::has_method);
    ClassDB::bind_method(D_METHOD("callv", "method", "arguments"), &Object::callv);
    ClassDB::bind_method(D_METHOD("set_meta", "name", "value"), &Object::set_meta);
    ClassDB::bind_method(D_METHOD("get_meta", "name", "default"), &Object::get_meta, DEFVAL(Variant()));
    ClassDB::bind_method(D_METHOD("has_meta", "name"), &Object::has_meta);
    ClassDB::bind_method(D_METHOD("remove_meta", "name"), &Object::remove_meta);
    ClassDB::bind_method(D_METHOD("notification", "what", "reversed"), &Object::notification, DEFVAL(false));
    ClassDB::bind_method(D_METHOD("connect", "signal", "callable", "flags"), &Object::connect, DEFVAL(0));
    ClassDB::bind_method(D_METHOD("disconnect", "signal", "callable"), &Object::disconnect);
    ClassDB::bind_method(D_METHOD("is_connected", "signal", "callable"), &Object::is_connected);
    ClassDB::bind_method(D_METHOD("has_signal", "signal"), &Object::has_signal);
}

bool Object::is_class(const StringName &name) const {
    for (const ClassInfo *info = get_class_info(); info; info = info->parent)
        if (info->name == name) return true;
    return false;
}

Object::operator String() const { return String("<") + name_of(this) + "#" + String::num_uint64(instance_id) + ">"; }

// ---- Calls by name

Variant Object::callp(const StringName &method, const Variant *const *arguments, int count) {
    const MethodBind *bind = internal::flat_tables(get_class_info()).methods.find(method);
    if (unlikely(!bind)) return call_variadic(method, arguments, count);
    GDExtensionCallError error;
    return bind->call(this, arguments, count, error);
}

// Handles the methods that take any number of arguments: ClassDB doesn't know them, so they are recognised by name. Any
// other name gives nil.
Variant Object::call_variadic(const StringName &method, const Variant *const *arguments, int count) {
    if (count < 1) return Variant();
    if (method == ENGINE_NAME("emit_signal"))
        return int64_t(emit_signalp(StringName(*arguments[0]), arguments + 1, count - 1));
    if (method == ENGINE_NAME("call")) return callp(StringName(*arguments[0]), arguments + 1, count - 1);
    if (method == ENGINE_NAME("call_deferred")) call_deferredp(StringName(*arguments[0]), arguments + 1, count - 1);
    return Variant();
}

bool Object::has_method(const StringName &method) const {
    return ClassDB::get_method(get_class_info(), method) || method == ENGINE_NAME("emit_signal") ||
           method == ENGINE_NAME("call") || method == ENGINE_NAME("call_deferred");
}

Variant Object::callv(const StringName &method, const Array &arguments) {
    const Array held = arguments.duplicate(); // the callee may change the caller's array
    std::vector<const Variant *> pointers;
    for (const Variant &value : held) pointers.push_back(&value);
    return callp(method, pointers.data(), int(pointers.size()));
}

void Object::call_deferredp(const StringName &method, const Variant *const *arguments, int count) {
    ERR_FAIL_COND_MSG(!has_method(method), "A deferred call names a missing method: " + method);
    engine::defer(Callable(this, method), arguments, count);
}

// ---- Properties

Variant Object::get(const StringName &property) const {
    const PropertyEntry *entry = internal::flat_tables(get_class_info()).properties.find(property);
    if (!entry || !entry->get) return Variant();
    GDExtensionCallError error;
    Variant index(entry->index);
    const Variant *arguments[] = {&index};
    return entry->get->call(const_cast<Object *>(this), arguments, entry->index >= 0, error);
}

void Object::set(const StringName &property, const Variant &value) {
    const PropertyEntry *entry = internal::flat_tables(get_class_info()).properties.find(property);
    if (!entry || !entry->set) return;
    GDExtensionCallError error;
    Variant index(entry->index);
    const Variant *arguments[] = {&index, &value};
    bool indexed = entry->index >= 0;
    entry->set->call(this, indexed ? arguments : arguments + 1, indexed ? 2 : 1, error);
}

TypedArray<Dictionary> Object::get_property_list() const {
    TypedArray<Dictionary> list;
    for (const PropertyEntry &property : internal::flat_tables(get_class_info()).property_list) {
        Dictionary entry;
        entry["name"] = String(property.info.name);
        entry["class_name"] = property.info.class_name;
        entry["type"] = int64_t(property.info.type);
        entry["hint"] = property.info.hint;
        entry["hint_string"] = property.info.hint_string;
        entry["usage"] = property.info.usage;
        list.push_back(entry);
    }
    return list;
}

// ---- Metadata

void Object::set_meta(const StringName &name, const Variant &value) {
    if (value.get_type() == Variant::NIL) return remove_meta(name);
    more().metadata[name] = value;
}

Variant Object::get_meta(const StringName &name, const Variant &fallback) const {
    const Variant *value = extras ? extras->metadata.find(name) : nullptr;
    if (value) return *value;
    ERR_FAIL_COND_V_MSG(fallback.get_type() == Variant::NIL, Variant(), "There is no metadata \"" + name + "\".");
    return fallback;
}

bool Object::has_meta(const StringName &name) const { return extras && extras->metadata.find(name); }

void Object::remove_meta(const StringName &name) {
    Variant old;
    if (extras) extras->metadata.take(name, old);
}

void Object::_copy_meta_from(const Object *other) {
    if (!other->extras) return;
    const engine::NameMap<Variant> &theirs = other->extras->metadata;
    for (size_t i = 0; i < theirs.size(); i++) set_meta(theirs.name(i), theirs.value(i).duplicate(false));
}

// ---- Signals

bool Object::has_signal(const StringName &signal) const {
    if (internal::flat_tables(get_class_info()).signals.find(signal)) return true;
    if (extras)
        for (const StringName &name : extras->user_signals)
            if (name == signal) return true;
    return false;
}

void Object::add_user_signal(const String &signal) {
    ERR_FAIL_COND_MSG(has_signal(signal), String("Signal \"") + signal + "\" exists already.");
    more().user_signals.push_back(signal);
}

Error Object::connect(const StringName &signal, const Callable &callable, uint32_t flags) {
    ERR_FAIL_COND_V_MSG(callable.is_null(), ERR_INVALID_PARAMETER,
                        String("Signal \"") + signal + "\" can't be connected to an empty callable.");
    ERR_FAIL_COND_V_MSG(!has_signal(signal), ERR_INVALID_PARAMETER,
                        String("Class \"") + name_of(this) + "\" has no signal \"" + signal + "\".");
    if (!callable.is_valid()) return ERR_INVALID_PARAMETER; // the callable's object no longer exists
    ERR_FAIL_COND_V_MSG(is_connected(signal, callable), ERR_INVALID_PARAMETER,
                        String("Signal \"") + signal + "\" is already connected to " + engine::Inside::text(callable) +
                            ".");
    SignalLinks::List dead = more().signals[signal].own().add(callable, flags);
    return OK;
}

void Object::disconnect(const StringName &signal, const Callable &callable) {
    SharedLinks *links = extras ? extras->signals.find(signal) : nullptr;
    if (links && links->get().find(callable)) {
        SignalLinks &own = links->own();
        Callable old = own.cut(own.find(callable));
        return;
    }
    ERR_PRINT(String("Signal \"") + signal + "\" of " + String(*this) + " is not connected to " +
              engine::Inside::text(callable) + ".");
}

bool Object::is_connected(const StringName &signal, const Callable &callable) const {
    const SharedLinks *links = extras ? extras->signals.find(signal) : nullptr;
    const SignalLinks::Link *found = links ? links->get().find(callable) : nullptr;
    return found && found->callable.is_valid();
}

bool Object::has_connections(const StringName &signal) const {
    const SharedLinks *links = extras ? extras->signals.find(signal) : nullptr;
    if (!links) return false;
    for (const SignalLinks::Link &link : links->get().all())
        if (link.callable.is_valid()) return true;
    return false;
}

Error Object::emit_signalp(const StringName &signal, const Variant *const *arguments, int count) {
    SharedLinks *links = extras ? extras->signals.find(signal) : nullptr;
    if (!links || links->get().all().empty()) return has_signal(signal) ? OK : ERR_UNAVAILABLE;

    const SharedLinks snapshot = *links;
    for (const SignalLinks::Link &link : snapshot.get().all()) {
        if (!(link.flags & CONNECT_ONE_SHOT)) continue;
        std::ignore = links->own().remove_if([](const auto &one) { return (one.flags & CONNECT_ONE_SHOT) != 0; });
        break;
    }

    // From here on any handler may free this object.
    const uint64_t id = instance_id;
    bool some_dead = false;
    for (const SignalLinks::Link &link : snapshot.get().all()) {
        const Callable &callable = link.callable;
        CallableCustom *custom = callable.get_custom();
        Object *target = custom ? nullptr : callable.get_object();
        if (custom ? !custom->is_valid() : !target) {
            some_dead = true;
        } else if (link.flags & CONNECT_DEFERRED) {
            callable.callp_deferred(arguments, count);
        } else if (custom) {
            internal::call_custom(callable, arguments, count);
        } else {
            const StringName method = callable.get_method();
            if (unlikely(!target->has_method(method)))
                ERR_PRINT(String("Signal \"") + signal + "\" found no method " + engine::Inside::text(callable) + ".");
            else
                target->callp(method, arguments, count);
        }
    }
    if (some_dead && ObjectDB::get_instance(id)) {
        links = extras->signals.find(signal);
        SignalLinks::List dead;
        if (links) dead = links->own().remove_dead();
    }
    return OK;
}

void Object::_copy_connections_from(const Object *other) {
    if (!other->extras) return;
    const engine::NameMap<SharedLinks> &theirs = other->extras->signals;
    for (size_t i = 0; i < theirs.size(); i++) {
        for (const SignalLinks::Link &link : theirs.value(i).get().all()) {
            if (!link.callable.is_valid()) continue;
            Callable callable = link.callable;
            if (callable.get_object_id() == ObjectID(other->instance_id)) {
                if (callable.is_custom()) continue; // an internal connection: the copy's constructor has made its own
                callable = Callable(this, callable.get_method());
            }
            if (!is_connected(theirs.name(i), callable)) connect(theirs.name(i), callable, link.flags);
        }
    }
}

} // namespace godot
