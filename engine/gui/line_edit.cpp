#include "engine/core/inside.h"
#include "engine/core/names.h"
#include "engine/render/text/text.h"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/style_box.hpp>
#include <godot_cpp/classes/window.hpp>

namespace godot {

struct LineEdit::Line {
    String placeholder; // translated
    engine::TextLayout layout;
};

namespace {

constexpr real_t CARET_WIDTH = 2;

bool is_letter(char32_t code) {
    return code > 127 || (code >= '0' && code <= '9') || (code >= 'a' && code <= 'z') || (code >= 'A' && code <= 'Z') ||
           code == '_';
}

// Makes a pasted text fit one line: line breaks and tabs become spaces, other control characters are dropped.
String as_one_line(const String &text) {
    String line;
    for (char32_t code : engine::view(text)) {
        if (code == '\n' || code == '\t')
            line += U' ';
        else if (code >= 32 && code != 127)
            line += code;
    }
    return line;
}

// Keeps only the glyphs that lie wholly between `from` and `from + width`, and moves them by `-from`.
std::shared_ptr<const engine::TextBlock> cut_out(const engine::TextBlock &block, real_t from, real_t width) {
    auto part = std::make_shared<engine::TextBlock>(block);
    part->glyphs.clear();
    for (const engine::TextGlyph &glyph : block.glyphs) {
        if (glyph.x < from - 0.5f || glyph.x + glyph.advance > from + width + 0.5f) continue;
        part->glyphs.push_back(glyph);
        part->glyphs.back().x -= from;
    }
    part->lines.resize(1);
    part->lines[0].first_glyph = 0;
    part->lines[0].glyph_count = int(part->glyphs.size());
    return part;
}

} // namespace

LineEdit::LineEdit() : line(std::make_unique<Line>()) { set_focus_mode(FOCUS_ALL); }
LineEdit::~LineEdit() = default;

void LineEdit::_bind_methods() {
    BIND_PROPERTY(LineEdit, max_length);
    BIND_PROPERTY(LineEdit, text);
    BIND_PROPERTY_AS(LineEdit, "placeholder_text", set_placeholder, get_placeholder);
    BIND_PROPERTY_AS(LineEdit, "alignment", set_horizontal_alignment, get_horizontal_alignment);
    BIND_PROPERTY(LineEdit, virtual_keyboard_type);
    BIND_PROPERTY(LineEdit, caret_column);
    ClassDB::bind_method(D_METHOD("select", "from", "to"), &LineEdit::select, DEFVAL(0), DEFVAL(-1));
    ClassDB::bind_method(D_METHOD("select_all"), &LineEdit::select_all);
    ClassDB::bind_method(D_METHOD("clear"), &LineEdit::clear);
    ADD_SIGNAL(MethodInfo("text_changed", PropertyInfo(Variant::STRING, "new_text")));
    ADD_SIGNAL(MethodInfo("text_submitted", PropertyInfo(Variant::STRING, "text")));
}

void LineEdit::_notification(int what) {
    switch (what) {
    case NOTIFICATION_ENTER_TREE:
    case NOTIFICATION_TRANSLATION_CHANGED:
        line->placeholder = atr(placeholder);
        queue_redraw();
        break;
    case NOTIFICATION_RESIZED: _show_caret(); break;
    case NOTIFICATION_FOCUS_ENTER: _take_focus(); break;
    case NOTIFICATION_FOCUS_EXIT: _lose_focus(); break;
    case NOTIFICATION_MOUSE_ENTER: DisplayServer::get_singleton()->cursor_set_shape(DisplayServer::CURSOR_IBEAM); break;
    case NOTIFICATION_MOUSE_EXIT: DisplayServer::get_singleton()->cursor_set_shape(DisplayServer::CURSOR_ARROW); break;
    case NOTIFICATION_OS_IME_UPDATE:
        if (!has_focus()) break;
        composed = DisplayServer::get_singleton()->ime_get_text();
        _show_caret();
        break;
    case NOTIFICATION_DRAW: _draw_line(); break;
    default: break;
    }
}

// --- text

void LineEdit::set_text(const String &new_text) {
    String fitting = max_length > 0 ? new_text.left(max_length) : new_text;
    if (text == fitting) return;
    text = fitting;
    caret = anchor = MIN(caret, int(text.length()));
    scroll = 0;
    _show_caret();
}

void LineEdit::set_placeholder(const String &new_text) {
    if (placeholder == new_text) return;
    placeholder = new_text;
    line->placeholder = atr(placeholder);
    queue_redraw();
}

void LineEdit::set_max_length(int characters) {
    max_length = MAX(characters, 0);
    if (max_length > 0 && text.length() > max_length) set_text(text);
}

void LineEdit::set_horizontal_alignment(HorizontalAlignment new_alignment) {
    if (alignment == new_alignment) return;
    alignment = new_alignment;
    queue_redraw();
}

String LineEdit::get_selected_text() const { return text.substr(MIN(caret, anchor), Math::abs(caret - anchor)); }

void LineEdit::_replace_selection(const String &with) {
    int from = MIN(caret, anchor), to = MAX(caret, anchor);
    String fitting = with;
    if (max_length > 0) fitting = with.left(MAX(max_length - (text.length() - (to - from)), 0));
    if (from == to && fitting.is_empty()) return;
    text = text.left(from) + fitting + text.substr(to);
    caret = anchor = from + int(fitting.length());
    _show_caret();
    emit_signal(ENGINE_NAME("text_changed"), text);
}

// --- caret

void LineEdit::set_caret_column(int column) { _place_caret(column, false); }

void LineEdit::_place_caret(int to, bool select) {
    caret = CLAMP(to, 0, int(text.length()));
    if (!select) anchor = caret;
    _show_caret();
}

void LineEdit::select(int from, int to) {
    int length = int(text.length());
    anchor = CLAMP(from, 0, length);
    caret = to < 0 ? length : CLAMP(to, 0, length);
    _show_caret();
}

void LineEdit::deselect() {
    anchor = caret;
    queue_redraw();
}

int LineEdit::_word_edge(int from, int direction) const {
    int length = int(text.length()), at = from;
    auto next_is_letter = [&] { return is_letter(text[direction < 0 ? at - 1 : at]); };
    auto can_go = [&] { return direction < 0 ? at > 0 : at < length; };
    while (can_go() && !next_is_letter()) at += direction;
    while (can_go() && next_is_letter()) at += direction;
    return at;
}

const std::shared_ptr<const engine::TextBlock> &LineEdit::_block() const {
    engine::TextFormat format;
    format.font = get_theme_font(ENGINE_NAME("font"));
    format.size = get_theme_font_size(ENGINE_NAME("font_size"));
    String shown = composed.is_empty() ? text : text.insert(caret, composed);
    return line->layout.get(shown.is_empty() ? line->placeholder : shown, format);
}

Rect2 LineEdit::_text_area() const {
    Ref<StyleBox> box = get_theme_stylebox(ENGINE_NAME("normal"));
    return Rect2(box->get_offset(), (get_size() - box->get_minimum_size()).max(Vector2()));
}

real_t LineEdit::_text_start() const {
    Rect2 area = _text_area();
    real_t free = area.size.x - _block()->size.x - CARET_WIDTH;
    if (free < 0) return area.position.x - scroll;
    constexpr real_t SHARE[] = {0, 0.5f, 1, 0};
    return area.position.x + Math::floor(free * SHARE[_seen_alignment(alignment)]);
}

void LineEdit::_show_caret() {
    queue_redraw();
    real_t room = _text_area().size.x - CARET_WIDTH, width = _block()->size.x;
    real_t at = _block()->caret(caret + int(composed.length())).x;
    scroll = CLAMP(scroll, at - room, at);
    scroll = CLAMP(scroll, 0, MAX(width - room, 0));
    if (!has_focus()) return;
    // Tells the input method where the caret is: it opens its list of candidates there.
    Vector2 place = get_global_transform().xform({_text_start() + at, get_size().y});
    const Window *window = get_window();
    while (window && window->is_embedded()) {
        place += Vector2(window->get_position());
        window = window->get_parent() ? window->get_parent()->get_window() : nullptr;
    }
    if (window) DisplayServer::get_singleton()->window_set_ime_position(place * real_t(window->_get_content_scale()));
}

int LineEdit::_index_at(real_t x) const {
    if (text.is_empty()) return 0;
    return _block()->index_at({x - _text_start(), 0});
}

// --- input

void LineEdit::_take_focus() {
    DisplayServer::get_singleton()->window_set_ime_active(true);
    _ask_for_keyboard();
    _show_caret();
}

void LineEdit::_ask_for_keyboard() {
    DisplayServer::get_singleton()->virtual_keyboard_show(text, get_global_rect(),
                                                          DisplayServer::VirtualKeyboardType(keyboard_type),
                                                          max_length > 0 ? max_length : -1, caret, caret);
}

void LineEdit::_lose_focus() {
    DisplayServer *display = DisplayServer::get_singleton();
    display->window_set_ime_active(false);
    display->virtual_keyboard_hide();
    composed = String();
    selecting = false;
    deselect();
}

void LineEdit::_handle_input(const Ref<InputEvent> &event) {
    if (auto *button = cast_to<InputEventMouseButton>(event.ptr())) {
        if (button->get_button_index() != MOUSE_BUTTON_LEFT) return;
        selecting = button->is_pressed();
        if (!selecting) return;
        int at = _index_at(button->get_position().x);
        if (button->is_double_click())
            select(_word_edge(at, -1), _word_edge(at, 1));
        else
            _place_caret(at, button->is_shift_pressed());
        _ask_for_keyboard(); // the player may have closed the keyboard while the field kept the focus
    } else if (auto *motion = cast_to<InputEventMouseMotion>(event.ptr())) {
        if (selecting) _place_caret(_index_at(motion->get_position().x), true);
    } else if (auto *key = cast_to<InputEventKey>(event.ptr())) {
        uint64_t id = get_instance_id(); // a signal handler may free the field
        if (key->is_pressed() && _handle_key(key) && ObjectDB::get_instance(id)) accept_event();
    }
}

// Returns true if the field has used the key.
bool LineEdit::_handle_key(const InputEventKey *key) {
    bool with_shift = key->is_shift_pressed(), by_word = key->is_command_or_control_pressed();
    auto erase = [&](int direction) {
        if (!has_selection())
            anchor = by_word ? _word_edge(caret, direction) : CLAMP(caret + direction, 0, int(text.length()));
        _replace_selection(String());
    };
    auto go = [&](int direction) { // -1: to the left on the screen, which is forward in Arabic text
        if (_block()->lines[0].right_to_left) direction = -direction;
        if (has_selection() && !with_shift && !by_word)
            _place_caret(direction < 0 ? MIN(caret, anchor) : MAX(caret, anchor), false);
        else
            _place_caret(by_word ? _word_edge(caret, direction) : caret + direction, with_shift);
    };
    DisplayServer *display = DisplayServer::get_singleton();
    switch (key->get_keycode()) {
    case KEY_ENTER:
    case KEY_KP_ENTER: emit_signal(ENGINE_NAME("text_submitted"), text); return true;
    case KEY_BACKSPACE: erase(-1); return true;
    case KEY_DELETE: erase(1); return true;
    case KEY_LEFT: go(-1); return true;
    case KEY_RIGHT: go(1); return true;
    case KEY_HOME: _place_caret(0, with_shift); return true;
    case KEY_END: _place_caret(int(text.length()), with_shift); return true;
    default: break;
    }
    if (by_word && !key->is_alt_pressed()) { // Ctrl with Alt stands for AltGr, which types characters
        switch (key->get_keycode()) {
        case KEY_A: select_all(); return true;
        case KEY_C:
        case KEY_X:
            if (!has_selection()) return true;
            display->clipboard_set(get_selected_text());
            if (key->get_keycode() == KEY_X) _replace_selection(String());
            return true;
        case KEY_V: _replace_selection(as_one_line(display->clipboard_get())); return true;
        default: return false;
        }
    }
    if (key->get_unicode() < 32 || key->get_unicode() == 127) return false;
    composed = String();
    _replace_selection(String::chr(key->get_unicode()));
    return true;
}

// --- look

Vector2 LineEdit::_get_minimum_size() const {
    constexpr real_t SHORTEST = 4; // the minimum width, in letters
    engine::TextFormat format;
    format.font = get_theme_font(ENGINE_NAME("font"));
    format.size = get_theme_font_size(ENGINE_NAME("font_size"));
    Vector2 letter = engine::lay_out_text("M", format)->size;
    return Vector2(letter.x * SHORTEST, letter.y) + get_theme_stylebox(ENGINE_NAME("normal"))->get_minimum_size();
}

void LineEdit::_draw_line() {
    _draw_box(ENGINE_NAME("normal"));
    if (has_focus()) _draw_box(ENGINE_NAME("focus"));
    const std::shared_ptr<const engine::TextBlock> &block = _block();
    Rect2 area = _text_area();
    real_t start = _text_start();
    real_t top = Math::floor(area.position.y + (area.size.y - block->size.y) / 2);
    bool is_placeholder = text.is_empty() && composed.is_empty();
    Color color = get_theme_color(is_placeholder ? ENGINE_NAME("font_placeholder_color") : ENGINE_NAME("font_color"));

    if (has_selection() && composed.is_empty())
        for (const Rect2 &part : block->selection(MIN(caret, anchor), MAX(caret, anchor)))
            draw_rect(Rect2(part.position + Vector2(start, top), part.size).intersection(area),
                      get_theme_color(ENGINE_NAME("selection_color")));
    if (block->size.x + CARET_WIDTH <= area.size.x)
        _draw_text(block, {start, top}, color);
    else
        _draw_text(cut_out(*block, area.position.x - start, area.size.x), {area.position.x, top}, color);

    if (!has_focus()) return;
    if (!composed.is_empty()) // text that the input method is still composing is underlined
        for (const Rect2 &part : block->selection(caret, caret + int(composed.length())))
            draw_rect(Rect2(start + part.position.x, top + block->size.y - 2, part.size.x, 2).intersection(area),
                      color);
    real_t x = is_placeholder ? 0 : block->caret(caret + int(composed.length())).x;
    draw_rect(Rect2(start + x, top, CARET_WIDTH, block->size.y), get_theme_color(ENGINE_NAME("font_color")));
}

} // namespace godot
