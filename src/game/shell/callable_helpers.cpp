#include "src/game/callable_helpers.h"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

FnCallable::FnCallable(Object *owner, Function function)
    : function(std::move(function)), owner(owner ? ObjectID(owner->get_instance_id()) : ObjectID()) {}

void FnCallable::call(const Variant **arguments, int count, Variant &result, GDExtensionCallError &error) const {
    error.error = GDEXTENSION_CALL_OK;
    result = function(arguments, count);
}

uint32_t FnCallable::hash() const { return uint32_t(reinterpret_cast<uintptr_t>(this)); }

CallableCustom::CompareEqualFunc FnCallable::get_compare_equal_func() const {
    return [](const CallableCustom *a, const CallableCustom *b) { return a == b; };
}

CallableCustom::CompareLessFunc FnCallable::get_compare_less_func() const {
    return [](const CallableCustom *a, const CallableCustom *b) { return std::less<>()(a, b); };
}

bool FnCallable::is_valid() const { return owner.is_null() || ObjectDB::get_instance(owner); }

Callable fn(Object *owner, std::function<void()> function) {
    return fn_args(owner, [function = std::move(function)](const Variant **, int) {
        function();
        return Variant();
    });
}

Callable fn_text(Object *owner, std::function<void(const String &)> function) {
    return fn_args(owner, [function = std::move(function)](const Variant **arguments, int count) {
        function(count > 0 ? String(*arguments[0]) : String());
        return Variant();
    });
}

Callable fn_args(Object *owner, FnCallable::Function function) {
    return Callable(memnew(FnCallable(owner, std::move(function))));
}

void after(Object *owner, double seconds, std::function<void()> function) {
    SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
    tree->create_timer(seconds)->connect("timeout", fn(owner, std::move(function)));
}
