#include <godot_cpp/classes/canvas_item.hpp>

#include <engine/gui/canvas.h>
#include <engine/gui/canvas_roots.h>
#include <engine/render/text/font_face.h>

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/cpu_particles2d.hpp>
#include <godot_cpp/classes/font_file.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/style_box_empty.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/text_server.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace engine {

void register_canvas_classes() {
    using namespace godot;
    GDREGISTER_VIRTUAL_CLASS(TextServer);
    GDREGISTER_CLASS(Font);
    GDREGISTER_CLASS(FontFile);
    GDREGISTER_CLASS(StyleBox);
    GDREGISTER_CLASS(StyleBoxEmpty);
    GDREGISTER_CLASS(StyleBoxFlat);
    GDREGISTER_VIRTUAL_CLASS(CanvasItem);
    GDREGISTER_CLASS(CPUParticles2D);
    register_font_formats();
}

} // namespace engine

namespace godot {

namespace {

CanvasItem *drawing_item = nullptr; // the item whose draw code is running

} // namespace

void CanvasItem::_bind_methods() {
    BIND_BOOL_PROPERTY(CanvasItem, visible);
    BIND_PROPERTY(CanvasItem, modulate);
    BIND_PROPERTY(CanvasItem, self_modulate);
    BIND_PROPERTY(CanvasItem, z_index);
    BIND_PROPERTY(CanvasItem, material);
    BIND_PROPERTY(CanvasItem, texture_filter);
    ClassDB::bind_method(D_METHOD("is_visible_in_tree"), &CanvasItem::is_visible_in_tree);
    ClassDB::bind_method(D_METHOD("show"), &CanvasItem::show);
    ClassDB::bind_method(D_METHOD("hide"), &CanvasItem::hide);
    ClassDB::bind_method(D_METHOD("queue_redraw"), &CanvasItem::queue_redraw);
    ADD_SIGNAL(MethodInfo("draw"));
    ADD_SIGNAL(MethodInfo("visibility_changed"));
}

CanvasItem::CanvasItem() = default;
CanvasItem::~CanvasItem() = default;

// --- in the tree

void CanvasItem::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) _enter_canvas();
    if (what == NOTIFICATION_EXIT_TREE) _exit_canvas();
}

void CanvasItem::_enter_canvas() {
    parent_item = Object::cast_to<CanvasItem>(get_parent());
    canvas = engine::CanvasRoots::of(get_viewport());
    canvas->enter(this);
    queue_redraw();
}

void CanvasItem::_exit_canvas() {
    if (!canvas) return;
    canvas->leave(this);
    canvas = nullptr;
    parent_item = nullptr;
    redraw_queued = false;
}

void CanvasItem::_on_children_changed() {
    if (canvas) canvas->order_stale = true;
}

CanvasLayer *CanvasItem::_get_canvas_layer() const {
    for (Node *node = get_parent(); node && !Object::cast_to<Viewport>(node); node = node->get_parent())
        if (CanvasLayer *layer = Object::cast_to<CanvasLayer>(node)) return layer;
    return nullptr;
}

// --- visibility

void CanvasItem::set_visible(bool on) {
    if (visible == on) return;
    visible = on;
    _on_visible_changed();
    if (!canvas) return;
    canvas->order_stale = true;
    bool above = parent_item ? parent_item->is_visible_in_tree() : true;
    if (!parent_item)
        if (const CanvasLayer *layer = _get_canvas_layer()) above = layer->is_visible();
    if (above) _tell_visibility(on);
}

bool CanvasItem::is_visible_in_tree() const {
    if (!canvas) return false;
    const CanvasItem *item = this;
    for (;; item = item->parent_item) {
        if (!item->visible) return false;
        if (!item->parent_item) break;
    }
    const CanvasLayer *layer = item->_get_canvas_layer();
    return !layer || layer->is_visible();
}

void CanvasItem::_on_layer_visibility() {
    if (!canvas) return;
    canvas->order_stale = true;
    if (!visible || parent_item) return; // the topmost item notifies the items below it
    const CanvasLayer *layer = _get_canvas_layer();
    _tell_visibility(!layer || layer->is_visible());
}

// Notifies the item and all items below it that aren't hidden themselves. Handlers may free or hide any of them.
void CanvasItem::_tell_visibility(bool now_visible) {
    if (now_visible) queue_redraw();
    uint64_t id = get_instance_id();
    notification(NOTIFICATION_VISIBILITY_CHANGED);
    if (!ObjectDB::get_instance(id)) return;
    if (has_connections("visibility_changed")) emit_signal("visibility_changed");
    if (!ObjectDB::get_instance(id)) return;
    std::vector<uint64_t> below;
    for (int64_t i = 0, count = get_child_count(true); i < count; i++)
        if (CanvasItem *child = Object::cast_to<CanvasItem>(get_child(i, true)))
            if (child->visible) below.push_back(child->get_instance_id());
    for (uint64_t child : below) {
        auto *item = static_cast<CanvasItem *>(ObjectDB::get_instance(child));
        if (item && item->visible && item->canvas) item->_tell_visibility(now_visible);
    }
}

// --- look

void CanvasItem::set_modulate(const Color &color) {
    if (modulate == color) return;
    modulate = color;
    if (canvas) canvas->places_stale = true;
}

void CanvasItem::set_self_modulate(const Color &color) {
    if (self_modulate == color) return;
    self_modulate = color;
    if (canvas) canvas->places_stale = true;
}

void CanvasItem::set_z_index(int index) {
    if (z_index == index) return;
    z_index = index;
    if (canvas) canvas->order_stale = true;
}

void CanvasItem::set_material(const Ref<Material> &new_material) {
    if (material == new_material) return;
    material = new_material;
    if (canvas) canvas->order_stale = true;
}

Ref<Material> CanvasItem::get_material() const { return material; }

void CanvasItem::set_texture_filter(TextureFilter filter) {
    if (texture_filter == filter) return;
    texture_filter = filter;
    if (canvas) canvas->order_stale = true;
}

void CanvasItem::_set_clip(bool on) {
    if (clips == on) return;
    clips = on;
    if (canvas) canvas->order_stale = true;
}

void CanvasItem::_place_changed() {
    if (canvas) canvas->places_stale = true;
}

Transform2D CanvasItem::get_global_transform() const {
    Transform2D place = get_transform();
    for (const CanvasItem *above = parent_item; above; above = above->parent_item)
        place = above->get_transform() * place;
    return place;
}

Ref<InputEvent> CanvasItem::make_input_local(const Ref<InputEvent> &event) const {
    ERR_FAIL_COND_V_MSG(event.is_null(), event, "There is no event.");
    return event->xformed_by(get_global_transform().affine_inverse());
}

// --- drawing

void CanvasItem::queue_redraw() {
    if (redraw_queued || !canvas) return;
    redraw_queued = true;
    canvas->waiting.push_back(this);
}

engine::CanvasPicture *CanvasItem::_get_pen() {
    ERR_FAIL_COND_V_MSG(drawing_item != this, nullptr,
                        "Drawing is only possible inside _draw, handlers of \"draw\" and NOTIFICATION_DRAW.");
    return picture.get();
}

void CanvasItem::draw_line(const Vector2 &from, const Vector2 &to, const Color &color, float width, bool antialiased) {
    const Vector2 ends[] = {from, to};
    if (engine::CanvasPicture *pen = _get_pen()) pen->add_stroke(ends, 2, color, width, antialiased);
}

void CanvasItem::draw_polyline(const PackedVector2Array &points, const Color &color, float width, bool antialiased) {
    if (engine::CanvasPicture *pen = _get_pen())
        pen->add_stroke(points.ptr(), int(points.size()), color, width, antialiased);
}

void CanvasItem::draw_arc(const Vector2 &center, float radius, float start_angle, float end_angle, int point_count,
                          const Color &color, float width, bool antialiased) {
    engine::CanvasPicture *pen = _get_pen();
    if (!pen || point_count < 2) return;
    std::vector<Vector2> points;
    for (int i = 0; i < point_count; i++) {
        float angle = start_angle + (end_angle - start_angle) * float(i) / float(point_count - 1);
        points.push_back(center + Vector2(std::cos(angle), std::sin(angle)) * radius);
    }
    if (std::fabs(std::fabs(end_angle - start_angle) - float(Math::TAU)) < 1e-4f) points.back() = points.front();
    pen->add_stroke(points.data(), point_count, color, width, antialiased);
}

void CanvasItem::draw_circle(const Vector2 &position, float radius, const Color &color) {
    if (engine::CanvasPicture *pen = _get_pen()) pen->add_circle(position, radius, color);
}

void CanvasItem::draw_rect(const Rect2 &rect, const Color &color, bool filled, float width) {
    engine::CanvasPicture *pen = _get_pen();
    if (!pen) return;
    if (filled) return pen->add_rect(rect, color);
    Vector2 a = rect.position, b = rect.get_end();
    const Vector2 corners[] = {a, {b.x, a.y}, b, {a.x, b.y}, a};
    pen->add_stroke(corners, 5, color, width, false);
}

void CanvasItem::draw_polygon(const PackedVector2Array &points, const PackedColorArray &colors,
                              const PackedVector2Array &uvs, const Ref<Texture2D> &texture) {
    if (engine::CanvasPicture *pen = _get_pen()) pen->add_polygon(points, colors, uvs, texture);
}

void CanvasItem::draw_colored_polygon(const PackedVector2Array &points, const Color &color,
                                      const PackedVector2Array &uvs, const Ref<Texture2D> &texture) {
    if (engine::CanvasPicture *pen = _get_pen()) pen->add_polygon(points, {color}, uvs, texture);
}

void CanvasItem::draw_texture_rect(const Ref<Texture2D> &texture, const Rect2 &rect, bool tile, const Color &color) {
    engine::CanvasPicture *pen = _get_pen();
    if (!pen || texture.is_null()) return;
    Vector2 size = texture->get_size();
    Rect2 uv(0, 0, 1, 1);
    if (tile && size.x > 0 && size.y > 0) uv.size = rect.size.abs() / size;
    pen->add_rect(rect, color, texture, uv);
}

void CanvasItem::draw_style_box(const Ref<StyleBox> &style_box, const Rect2 &rect) {
    if (style_box.is_valid()) style_box->_draw_on(this, rect);
}

namespace {

std::shared_ptr<const engine::TextBlock> lay_out_string(const Ref<Font> &font, const String &text,
                                                        HorizontalAlignment alignment, float width, int size) {
    engine::TextFormat format;
    format.font = font;
    format.size = size;
    if (width > 0) {
        format.width = width;
        format.alignment = alignment;
        format.overrun = TextServer::OVERRUN_TRIM_CHAR;
    }
    return engine::lay_out_text(text, format);
}

} // namespace

void CanvasItem::draw_string(const Ref<Font> &font, const Vector2 &position, const String &text,
                             HorizontalAlignment alignment, float width, int font_size, const Color &color) {
    draw_string_outline(font, position, text, alignment, width, font_size, 0, color);
}

void CanvasItem::draw_string_outline(const Ref<Font> &font, const Vector2 &position, const String &text,
                                     HorizontalAlignment alignment, float width, int font_size, int size,
                                     const Color &color) {
    engine::CanvasPicture *pen = _get_pen();
    if (!pen || font_size <= 0) return;
    std::shared_ptr<const engine::TextBlock> block = lay_out_string(font, text, alignment, width, font_size);
    pen->add_text(block, position - Vector2(0, block->ascent), color, size);
}

void CanvasItem::_draw_text(const std::shared_ptr<const engine::TextBlock> &text, const Vector2 &position,
                            const Color &color, int outline_size) {
    if (engine::CanvasPicture *pen = _get_pen()) pen->add_text(text, position, color, outline_size);
}

} // namespace godot

namespace engine {

using namespace godot;

int CanvasRoots::run_drawing() { return run_drawing_of(waiting); }

int CanvasRoots::run_drawing_of(std::vector<CanvasItem *> &items) {
    if (items.empty()) return 0;
    // Redraws that are requested while these items draw wait for the next frame.
    std::vector<uint64_t> turn;
    turn.reserve(items.size());
    for (CanvasItem *item : items) {
        item->redraw_queued = false;
        turn.push_back(item->get_instance_id());
    }
    items.clear();
    int drawn = 0;
    for (uint64_t id : turn) {
        auto *item = static_cast<CanvasItem *>(ObjectDB::get_instance(id));
        if (!item || item->canvas != this) continue;
        item->redraw_missed = !item->is_visible_in_tree();
        if (item->redraw_missed) continue;
        drawn++;
        if (!item->picture) item->picture = std::make_unique<CanvasPicture>();
        item->picture->clear();
        drawing_item = item;
        item->notification(CanvasItem::NOTIFICATION_DRAW);
        if (item->has_connections("draw")) item->emit_signal("draw");
        item->_draw();
        drawing_item = nullptr;
        if (item->picture->is_empty()) {
            batches_stale = true;
            item->picture.reset();
        }
        places_stale = true;
    }
    return drawn;
}

int run_queued_drawing(Viewport *viewport) {
    CanvasRoots *canvas = CanvasRoots::find(viewport);
    return canvas ? canvas->run_drawing() : 0;
}

} // namespace engine
