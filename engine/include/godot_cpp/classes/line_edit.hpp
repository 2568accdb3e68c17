#pragma once

#include <godot_cpp/classes/control.hpp>

#include <memory>

namespace godot {

class InputEventKey;

// One line of text that the player can edit.
class LineEdit : public Control {
    GDCLASS(LineEdit, Control)

public:
    enum VirtualKeyboardType { KEYBOARD_TYPE_DEFAULT = 0, KEYBOARD_TYPE_NUMBER = 2 };

private:
    struct Line;
    std::unique_ptr<Line> line; // the shaped text
    String text, placeholder;
    String composed;           // text being composed in an input method, not yet part of `text`
    int caret = 0, anchor = 0; // indexes of code points; the text between them is selected
    int max_length = 0;
    HorizontalAlignment alignment = HORIZONTAL_ALIGNMENT_LEFT;
    VirtualKeyboardType keyboard_type = KEYBOARD_TYPE_DEFAULT;
    bool selecting = false; // the pointer is held down
    real_t scroll = 0;      // how far a long text is moved to the left to show the caret

    const std::shared_ptr<const engine::TextBlock> &_block() const;
    Rect2 _text_area() const;
    real_t _text_start() const; // x of the text's left end
    int _index_at(real_t x) const;
    void _place_caret(int to, bool select);
    int _word_edge(int from, int direction) const;
    void _replace_selection(const String &with);
    void _show_caret();
    bool _handle_key(const InputEventKey *key);
    void _take_focus();
    void _ask_for_keyboard();
    void _lose_focus();
    void _draw_line();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;
    void _handle_input(const Ref<InputEvent> &event) override;
    void _cancel_press() override { selecting = false; }

public:
    LineEdit();
    ~LineEdit() override;
    void set_text(const String &new_text); // emits no signal
    String get_text() const { return text; }
    void set_placeholder(const String &new_text);
    String get_placeholder() const { return placeholder; }
    void set_max_length(int characters); // 0: no limit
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
    bool has_selection() const { return caret != anchor; }
    String get_selected_text() const;
    void clear() { set_text(String()); }
    void edit() { grab_focus(); }                 // lets the player type at once; grab_focus() alone may not
    void set_keep_editing_on_text_submit(bool) {} // here, Enter never ends the typing
};

} // namespace godot
