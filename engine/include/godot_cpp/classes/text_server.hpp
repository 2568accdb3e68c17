#pragma once

#include <godot_cpp/core/class_db.hpp>

namespace godot {

// Holds only the constants that text controls use.
class TextServer : public Object {
    GDCLASS(TextServer, Object)

public:
    enum Direction { DIRECTION_AUTO, DIRECTION_LTR, DIRECTION_RTL, DIRECTION_INHERITED };
    enum AutowrapMode { AUTOWRAP_OFF, AUTOWRAP_ARBITRARY, AUTOWRAP_WORD, AUTOWRAP_WORD_SMART };
    enum OverrunBehavior {
        OVERRUN_NO_TRIMMING,
        OVERRUN_TRIM_CHAR,
        OVERRUN_TRIM_WORD,
        OVERRUN_TRIM_ELLIPSIS,
        OVERRUN_TRIM_WORD_ELLIPSIS,
    };

protected:
    static void _bind_methods();
};

} // namespace godot
