#include "src/game/callable_helpers.h"
#include "src/game/hud.h"

void Hud::show_inbox(const String &title, const String &text, const String &note) {
    toast(title, TOAST_SUCCESS);
    if (!overlay_free()) return;
    auto fill = [this, text, note] {
        if (!text.is_empty()) _note(text, Color("2e7d32"), 34);
        if (!note.is_empty()) _note(note, Color("6d4c41"), 26);
    };
    _open_panel(title, Color("43a047"), fn(this, fill));
}
