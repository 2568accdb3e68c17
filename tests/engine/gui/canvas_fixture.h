#pragma once

#include <engine/core/registration.h>
#include <engine/core/startup.h>
#include <engine/gui/canvas.h>
#include <engine/gui/canvas_renderer.h>
#include <engine/render/gl_context.h>
#include <engine/scene/frame_hooks.h>

#include <gtest/gtest.h>

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/font_file.hpp>
#include <godot_cpp/classes/image_texture.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/window.hpp>

#include <functional>
#include <memory>

#include <engine/render/text/text.h>

// 2D pictures drawn without a window, so that tests can look at their pixels.

namespace canvas {

using namespace godot;

inline SceneTree *tree = nullptr;

// A core and a tree for one test. The context stays.
inline void start() {
    static engine::FrameHooks hooks;
    engine::start_core({.log_file = false});
    if (!ClassDB::class_exists("Node")) engine::register_scene_classes();
    if (!ClassDB::class_exists("Texture2D")) engine::register_render_classes();
    if (!ClassDB::class_exists("CanvasItem")) engine::register_gui_classes();
    if (engine::frame_hooks.draw) hooks.draw = engine::frame_hooks.draw;
    engine::frame_hooks.draw = hooks.draw; // tests of the tree remove it
    ASSERT_TRUE(engine::has_context() || engine::make_offscreen_context());
    tree = memnew(SceneTree);
    tree->get_root()->set_size(Vector2i(32, 32));
    tree->_start();
}
inline void stop() {
    memdelete(tree);
    tree = nullptr;
    engine::stop_core();
}

class CanvasTest : public testing::Test {
protected:
    void SetUp() override { start(); }
    void TearDown() override { stop(); }
};

// The game's two fonts, the Arabic one behind the other.
inline Ref<Font> game_font() {
    static const Ref<Font> font = [] {
        auto read = [](const char *name) {
            Ref<FontFile> file(memnew(FontFile));
            EXPECT_EQ(file->load_dynamic_font(String("/usr/share/fonts/truetype/noto/") + name), OK);
            return file;
        };
        Ref<FontFile> latin = read("NotoSans-Black.ttf");
        latin->set_fallbacks(Array::make(read("NotoSansArabic-Black.ttf")));
        return latin;
    }();
    return font;
}

// An item that draws what a test wants, at a place of its own.
class Sketch : public CanvasItem {
    GDCLASS(Sketch, CanvasItem)

protected:
    static void _bind_methods() {}

public:
    std::function<void(Sketch &)> look;
    Transform2D place;
    Rect2 rect;
    int drawn = 0;

    explicit Sketch(std::function<void(Sketch &)> look = {}) : look(std::move(look)) {}
    Transform2D get_transform() const override { return place; }
    Rect2 _get_rect() const override { return rect; }
    void _draw() override {
        drawn++;
        if (look) look(*this);
    }
};

class Sheet {
    Ref<Image> image;

public:
    SubViewport *viewport = memnew(SubViewport);

    // `units`: height of the visible rectangle; 0: as many as pixels.
    explicit Sheet(int width, int height, int units = 0, bool transparent = false) {
        viewport->set_size(Vector2i(width, height));
        if (units) {
            viewport->set_size_2d_override(Vector2i(units * width / height, units));
            viewport->set_size_2d_override_stretch(true);
        }
        viewport->set_transparent_background(transparent);
        viewport->set_update_mode(SubViewport::UPDATE_ALWAYS);
        tree->get_root()->add_child(viewport);
    }
    ~Sheet() { memdelete(viewport); }

    Sketch *add(std::function<void(Sketch &)> look, Node *parent = nullptr) {
        Sketch *sketch = memnew(Sketch(std::move(look)));
        (parent ? parent : viewport)->add_child(sketch);
        return sketch;
    }
    void background(const Color &color) {
        add([this, color](Sketch &s) { s.draw_rect(viewport->get_visible_rect(), color); });
    }
    Ref<Image> draw() {
        Ref<ViewportTexture> texture = viewport->get_texture(); // it is drawn only if somebody has its texture
        tree->_run_frame(1.0 / 60);
        image = texture->get_image();
        return image;
    }
    uint32_t pixel(int x, int y) const { return image->get_pixel(x, y).to_rgba32(); } // after draw(), 0xRRGGBBAA
    int red(int x, int y) const { return int(pixel(x, y) >> 24); }
    void save(const char *path) const { image->save_png(path); }
};

} // namespace canvas
