#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/text_server.hpp>

#include <memory>

namespace godot {

class Label : public Control {
    GDCLASS(Label, Control)

    struct Lines;
    std::unique_ptr<Lines> lines; // the shaped text
    String text;
    HorizontalAlignment horizontal_alignment = HORIZONTAL_ALIGNMENT_LEFT;
    VerticalAlignment vertical_alignment = VERTICAL_ALIGNMENT_TOP;
    TextServer::AutowrapMode autowrap_mode = TextServer::AUTOWRAP_OFF;
    TextServer::OverrunBehavior overrun_behavior = TextServer::OVERRUN_NO_TRIMMING;
    TextDirection text_direction = TEXT_DIRECTION_AUTO;

    bool _follows_width() const; // whether the text is wrapped or trimmed
    const std::shared_ptr<const engine::TextBlock> &_block() const;
    void _format_changed();
    void _translate();
    void _draw_lines();

protected:
    static void _bind_methods();
    void _notification(int what);
    Vector2 _get_minimum_size() const override;

public:
    Label();
    ~Label() override;
    void set_text(const String &new_text);
    String get_text() const { return text; }
    void set_horizontal_alignment(HorizontalAlignment alignment);
    HorizontalAlignment get_horizontal_alignment() const { return horizontal_alignment; }
    void set_vertical_alignment(VerticalAlignment alignment);
    VerticalAlignment get_vertical_alignment() const { return vertical_alignment; }
    void set_autowrap_mode(TextServer::AutowrapMode mode);
    TextServer::AutowrapMode get_autowrap_mode() const { return autowrap_mode; }
    void set_text_overrun_behavior(TextServer::OverrunBehavior behavior);
    TextServer::OverrunBehavior get_text_overrun_behavior() const { return overrun_behavior; }
    void set_text_direction(TextDirection direction);
    TextDirection get_text_direction() const { return text_direction; }
};

} // namespace godot
