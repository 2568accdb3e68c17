#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

// The engine's text formats: project settings, scenes (.tscn), resources (.tres).
//
// References are resolved to Dictionaries: SubResource("id") as {"_type": class, its properties…}, ExtResource("id") as
// {"_type": class, "_path": path}, Object(Class, …) as {"_type": class, its properties…}.

namespace engine {

struct TextSection { // [tag attribute=value …], then lines "property = value"
    godot::String tag;
    godot::Dictionary attributes;
    godot::Dictionary properties;
    int line = 0;
};

struct TextFile {
    std::vector<TextSection> sections; // the first has no tag when the file begins with properties
    godot::String error;               // empty: the whole file was read
    int error_line = 0;
};

// False if the text is damaged; `file` then holds everything before the fault.
bool parse_text(const godot::String &text, TextFile &file);

struct SceneNode {
    godot::String name;
    godot::String type;     // class; empty for an instance of another scene
    godot::String parent;   // path from the root: "" for the root itself, "." for its children, "A/B" for deeper nodes
    godot::String instance; // path of the scene to place here
    godot::Dictionary properties;
};
// Root first, parents before children. Prints an error and returns false if the file is missing or damaged.
bool read_scene(const godot::String &path, std::vector<SceneNode> &nodes);

struct TextResource {
    godot::String type;
    godot::Dictionary properties; // the main resource's, in the file's order
};
bool read_resource(const godot::String &path, TextResource &resource);

// Reads one value in text form: 5, "text", &"name", Vector3(1, 2, 3), [..], {..}. False if the text isn't a valid
// value.
bool parse_value(const godot::String &text, godot::Variant &value);

} // namespace engine
