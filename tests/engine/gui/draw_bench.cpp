// What drawing a full interface costs the processor, apart from the graphics driver: 300 boxes with outlined texts.

#include "tests/engine/gui/canvas_fixture.h"

#include <engine/render/silent_driver.h>

#include <benchmark/benchmark.h>

using namespace canvas;

namespace {

struct Hud {
    static constexpr int ITEMS = 300;
    Ref<StyleBoxFlat> box{memnew(StyleBoxFlat)};
    std::vector<Sketch *> items;
    SubViewport *viewport = memnew(SubViewport);
    engine::CanvasTarget target;
    int turn = 0;

    Hud() {
        if (!tree) start();
        box->set_bg_color(Color("ffb53a"));
        box->set_border_color(Color("b8641a"));
        box->set_border_width_all(6);
        box->set_corner_radius_all(16);
        viewport->set_size(Vector2i(1280, 720));
        viewport->set_update_mode(SubViewport::UPDATE_DISABLED);
        tree->get_root()->add_child(viewport);
        for (int i = 0; i < ITEMS; i++) {
            auto *item = memnew(Sketch([this, i](Sketch &s) {
                s.draw_style_box(box, Rect2(0, 0, 120, 34));
                String text = vformat("EGGS +$%d", i + turn);
                for (int outline : {8, 0})
                    s.draw_string_outline(game_font(), {8, 24}, text, HORIZONTAL_ALIGNMENT_LEFT, -1, 17, outline,
                                          outline ? Color(0, 0, 0) : Color(1, 1, 1));
            }));
            item->place.columns[2] = Vector2(float(i % 10) * 126, float(i / 10) * 23);
            viewport->add_child(item);
            items.push_back(item);
        }
        target.width = 1280;
        target.height = 720;
        target.units = Vector2(1280, 720);
        for (int i = 0; i < 3; i++) draw();
    }
    ~Hud() { memdelete(viewport); }
    void draw() { engine::draw_canvas(viewport, target); }
};

void run(benchmark::State &state, void (*change)(Hud &)) {
    Hud hud;
    engine::SilentDriver silent;
    for (auto _ : state) {
        hud.turn++;
        change(hud);
        hud.draw();
    }
}
BENCHMARK_CAPTURE(run, unchanged, [](Hud &) {});
BENCHMARK_CAPTURE(run, one_moved, [](Hud &hud) {
    hud.items[7]->place.columns[2].x += hud.turn % 2 ? 1.0f : -1.0f;
    hud.items[7]->_place_changed();
});
BENCHMARK_CAPTURE(run, one_text_changed, [](Hud &hud) { hud.items[7]->queue_redraw(); });
BENCHMARK_CAPTURE(run, one_hidden_or_shown, [](Hud &hud) { hud.items[7]->set_visible(hud.turn % 2); });
BENCHMARK_CAPTURE(run, all_redrawn, [](Hud &hud) {
    for (Sketch *item : hud.items) item->queue_redraw();
});

void lay_out(benchmark::State &state, const char *text, bool fresh) {
    if (!tree) start();
    engine::TextFormat format;
    format.font = game_font();
    format.size = 20;
    format.width = 300;
    format.autowrap = TextServer::AUTOWRAP_WORD_SMART;
    int turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(engine::lay_out_text(fresh ? String(text) + itos(turn++) : String(text), format));
}
BENCHMARK_CAPTURE(lay_out, known_text, "Your hens laid 32 eggs while you were away, and the market pays double", false);
BENCHMARK_CAPTURE(lay_out, new_text, "Your hens laid 32 eggs while you were away, and the market pays double", true);
BENCHMARK_CAPTURE(lay_out, new_arabic_text, "مرحبا بك في المزرعة السعيدة، بيع 5 بيضات اليوم وادفع 120 دينارا", true);

} // namespace
