#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// One line of text that the player writes.
class LineEdit : public Control {
    GDCLASS(LineEdit, Control)

public:
    enum VirtualKeyboardType { KEYBOARD_TYPE_DEFAULT = 0, KEYBOARD_TYPE_NUMBER = 2 };

private:
    struct Line; // the shaped text
    mutable Line *line = nullptr;
    String text, placeholder;
    String composed;                    // by an input method, not yet part of the text
    int caret = 0, selection_start = 0; // code points; equal when nothing is selected
    int max_length = 0;
    HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT;
    VirtualKeyboardType keyboard_type = KEYBOARD_TYPE_DEFAULT;
    bool selecting = false; // the pointer is held down
    real_t scroll = 0;      // how far the text is moved to show the caret

    const Line &_line() const;
    real_t _text_start() const;
    int _caret_at(real_t x) const;
    void _move_caret(int to, bool select);
    void _replace_selection(const String &with);
    void _edited();
    void _text_changed();
    void _show_caret();
    void _handle_key(const Ref<InputEvent> &event);
    void _draw_line();
    void _open_keyboard();
    void _close_keyboard();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;

public:
    LineEdit();
    ~LineEdit() override;
    void set_text(const String &new_text);
    String get_text() const { return text; }
    void set_placeholder(const String &new_text);
    String get_placeholder() const { return placeholder; }
    void set_max_length(int characters);
    int get_max_length() const { return max_length; }
    void set_horizontal_alignment(HorizontalAlignment new_alignment);
    HorizontalAlignment get_horizontal_alignment() const { return alignment; }
    void set_virtual_keyboard_type(VirtualKeyboardType type) { keyboard_type = type; }
    VirtualKeyboardType get_virtual_keyboard_type() const { return keyboard_type; }

    void set_caret_column(int column);
    int get_caret_column() const { return caret; }
    void select(int from = 0, int to = -1);
    void select_all() { select(); }
    void deselect();
    bool has_selection() const { return caret != selection_start; }
    String get_selected_text() const;
    void clear() { set_text(String()); }

    // From the window: typed text, and what an input method is still composing.
    void insert_text(const String &typed);
    void set_composed_text(const String &text);
};

} // namespace godot
