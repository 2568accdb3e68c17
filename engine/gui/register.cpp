#include "engine/core/registration.h"
#include "engine/gui/canvas.h"
#include "engine/gui/canvas_renderer.h"
#include "engine/gui/gui_state.h"
#include "engine/gui/layout.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/center_container.hpp>
#include <godot_cpp/classes/color_rect.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/grid_container.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/h_flow_container.hpp>
#include <godot_cpp/classes/h_scroll_bar.hpp>
#include <godot_cpp/classes/h_slider.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/panel.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/texture_rect.hpp>
#include <godot_cpp/classes/theme.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/v_scroll_bar.hpp>

namespace engine {

using namespace godot;

void register_gui_classes() {
    register_canvas_classes();
    GDREGISTER_CLASS(Theme);
    GDREGISTER_CLASS(Control);
    GDREGISTER_CLASS(Container);
    GDREGISTER_CLASS(BoxContainer);
    GDREGISTER_CLASS(HBoxContainer);
    GDREGISTER_CLASS(VBoxContainer);
    GDREGISTER_CLASS(GridContainer);
    GDREGISTER_CLASS(FlowContainer);
    GDREGISTER_CLASS(HFlowContainer);
    GDREGISTER_CLASS(MarginContainer);
    GDREGISTER_CLASS(PanelContainer);
    GDREGISTER_CLASS(CenterContainer);
    GDREGISTER_CLASS(ScrollContainer);
    GDREGISTER_CLASS(BaseButton);
    GDREGISTER_CLASS(Button);
    GDREGISTER_CLASS(Label);
    GDREGISTER_CLASS(LineEdit);
    GDREGISTER_CLASS(RichTextLabel);
    GDREGISTER_CLASS(Range);
    GDREGISTER_CLASS(Slider);
    GDREGISTER_CLASS(HSlider);
    GDREGISTER_CLASS(ScrollBar);
    GDREGISTER_CLASS(HScrollBar);
    GDREGISTER_CLASS(VScrollBar);
    GDREGISTER_CLASS(TextureRect);
    GDREGISTER_CLASS(ColorRect);
    GDREGISTER_CLASS(Panel);
    GDREGISTER_CLASS(FileDialog);

    frame_hooks.settle_layout = Layout::settle;
    frame_hooks.gui_input = gui_input;
    draw_canvas_hook = draw_canvas;
}

} // namespace engine
