#include "src/game/web_service.h"

// SOWBROOK_WEB_HOST is set when the game is built; it may be empty.
godot::String web_address(const godot::String &page) {
    const godot::String host = SOWBROOK_WEB_HOST;
    return host.is_empty() ? godot::String() : "https://" + host + page;
}
