// What the interface costs a frame: nothing while it rests, little when one text changes, and a panel that is refilled.

#include "engine/core/registration.h"
#include "engine/core/startup.h"
#include "engine/gui/canvas.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/margin_container.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/classes/window.hpp>

#include <benchmark/benchmark.h>

using namespace godot;

namespace {

template <typename T> T *put(Node *parent) {
    T *node = memnew(T);
    parent->add_child(node);
    return node;
}

// Panels with rows as the game has them: 10 controls a row, a third of them labels.
struct Hud {
    SceneTree *tree;
    std::vector<Label *> labels;
    std::vector<VBoxContainer *> panels;
    Ref<StyleBoxFlat> card, face;

    explicit Hud(int rows) {
        if (!ClassDB::class_exists("Node")) {
            engine::start_core({.log_file = false});
            engine::register_scene_classes();
            engine::register_render_classes();
            engine::register_gui_classes();
        }
        engine::headless = true;
        tree = memnew(SceneTree);
        tree->get_root()->set_size(Vector2i(720, 1250));
        tree->_start();
        card.instantiate();
        card->set_content_margin_all(8);
        face = card->duplicate();
        CanvasLayer *layer = put<CanvasLayer>(tree->get_root());
        for (int i = 0; i < rows; i++) {
            if (i % 30 == 0) add_panel(layer);
            add_row(panels.back(), i);
        }
        for (int i = 0; i < 3; i++) frame();
    }
    ~Hud() { memdelete(tree); }

    void add_panel(Node *layer) {
        MarginContainer *margins = put<MarginContainer>(layer);
        margins->set_anchors_preset(Control::PRESET_FULL_RECT, true);
        ScrollContainer *list = put<ScrollContainer>(put<PanelContainer>(margins));
        panels.push_back(put<VBoxContainer>(list));
        panels.back()->set_h_size_flags(Control::SIZE_EXPAND_FILL);
    }
    void add_row(Node *panel, int i) {
        PanelContainer *back = put<PanelContainer>(panel);
        back->add_theme_stylebox_override("panel", card);
        HBoxContainer *row = put<HBoxContainer>(back);
        VBoxContainer *texts = put<VBoxContainer>(row);
        texts->set_h_size_flags(Control::SIZE_EXPAND_FILL);
        for (int line = 0; line < 2; line++) {
            Label *label = put<Label>(texts);
            label->set_text(String("Row ") + itos(i) + (line ? " brings eggs to the market every morning" : ""));
            if (line) label->set_autowrap_mode(TextServer::AUTOWRAP_WORD_SMART);
            label->add_theme_color_override("font_color", Color(0.3f, 0.2f, 0.1f));
            labels.push_back(label);
        }
        HBoxContainer *buttons = put<HBoxContainer>(row);
        for (const char *text : {"BUY", "SELL"}) {
            Button *button = put<Button>(buttons);
            button->set_text(text);
            button->add_theme_stylebox_override("normal", face);
            Control *badge = put<Control>(button);
            badge->set_anchors_preset(Control::PRESET_TOP_RIGHT);
        }
    }
    void frame() {
        tree->_run_frame(1.0 / 60);
        engine::run_queued_drawing(tree->get_root());
    }
    void report(benchmark::State &state) const { state.counters["nodes"] = double(tree->get_node_count()); }
};

void idle_frame(benchmark::State &state) {
    Hud hud(int(state.range(0)));
    for (auto _ : state) hud.frame();
    hud.report(state);
}
BENCHMARK(idle_frame)->Arg(150)->Arg(300)->Unit(benchmark::kMicrosecond);

void one_label_changes(benchmark::State &state) {
    Hud hud(int(state.range(0)));
    int value = 1000;
    for (auto _ : state) {
        hud.labels[40]->set_text(String("$") + itos(value++));
        hud.frame();
    }
    hud.report(state);
}
BENCHMARK(one_label_changes)->Arg(150)->Arg(300)->Unit(benchmark::kMicrosecond);

void refill_a_panel(benchmark::State &state) {
    Hud hud(150);
    VBoxContainer *panel = hud.panels[0];
    for (auto _ : state) {
        for (int i = 0; i < panel->get_child_count(); i++) panel->get_child(i)->queue_free();
        for (int i = 0; i < int(state.range(0)); i++) hud.add_row(panel, i);
        hud.frame();
        hud.frame();
    }
    hud.report(state);
}
BENCHMARK(refill_a_panel)->Arg(60)->Arg(120)->Arg(240)->Arg(480)->Unit(benchmark::kMicrosecond);

void pointer_moves(benchmark::State &state) {
    Hud hud(int(state.range(0)));
    int step = 0;
    for (auto _ : state) {
        Ref<InputEventMouseMotion> event(memnew(InputEventMouseMotion));
        event->set_position(Vector2(real_t(step * 7 % 700), real_t(step * 13 % 1200)));
        step++;
        Input::get_singleton()->parse_input_event(event);
    }
    hud.report(state);
}
BENCHMARK(pointer_moves)->Arg(150)->Arg(300)->Unit(benchmark::kMicrosecond);

} // namespace
