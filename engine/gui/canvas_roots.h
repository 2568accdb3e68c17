#pragma once

#include <engine/gui/canvas_picture.h>

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/variant/rect2i.hpp>

namespace godot {
class CanvasLayer;
class ShaderMaterial;
class Viewport;
} // namespace godot

namespace engine {

struct CanvasTarget;

// All canvas items of one viewport, and the lists that drawing them needs. A list is made anew only when something that
// it rests on has changed; a frame like the last one just repeats its draw calls.
struct CanvasRoots {
    static CanvasRoots *of(godot::Viewport *viewport); // made for its first item
    static CanvasRoots *find(godot::Viewport *viewport);

    explicit CanvasRoots(godot::Viewport *viewport) : viewport(viewport) {}
    ~CanvasRoots();

    void enter(godot::CanvasItem *item);
    void leave(godot::CanvasItem *item); // may destroy this object
    int run_drawing();                   // the draw code of the visible items that wait for it

    bool order_stale = true;                  // items came, went, moved among each other, were shown or hidden
    bool places_stale = true;                 // an item moved, changed colour or was drawn anew
    std::vector<godot::CanvasItem *> waiting; // for their draw code

private:
    using Item = godot::CanvasItem;
    struct Root {
        Item *item;
        godot::CanvasLayer *layer; // null: directly in the viewport
        int64_t rank = 0;
        bool hidden = false; // with its layer
    };
    struct Entry {
        Item *item;
        int parent;               // -1: none
        int clip;                 // in `clips`
        int64_t rank;             // layer, then z: higher ones are drawn later
        bool nearest;             // texture filter
        godot::Transform2D place; // to pixels
        godot::Color modulate;
    };
    struct Batch {
        godot::Texture2D *texture; // null: plain colour
        godot::ShaderMaterial *material;
        int clip;
        int first, count; // indices
        bool glyphs, tiled, nearest;
    };

    godot::Viewport *viewport;
    int item_count = 0;
    bool running = false; // don't die now
    bool batches_stale = true;
    std::vector<Root> roots;
    std::vector<Item *> missed;      // were due while nobody could see them
    std::vector<Entry> entries;      // parents before children
    std::vector<godot::Rect2> clips; // pixels; the first one is the whole picture
    std::vector<int> clip_owners;    // entries
    std::vector<Batch> batches;
    std::vector<uint32_t> indices;
    godot::Vector2 last_scale, last_origin, last_size;
    uint32_t buffer_age = 0;
    int glyph_age = 0;
    uint32_t vertex_array = 0, index_buffer = 0;

    int run_drawing_of(std::vector<Item *> &items); // empties the list
    void sort_roots();
    void list_items();
    void list_item(Item *item, int parent, int64_t rank, int clip, bool nearest);
    bool place_items(float pixels); // true: something is still changing its scale
    void send_vertices();
    void make_batches();
    void send_indices(size_t count);
    void send_batches(const CanvasTarget &target);
    void draw_at(const CanvasTarget &target, const godot::Vector2 &scale, const godot::Vector2 &origin);
    friend void draw_canvas(godot::Viewport *viewport, const CanvasTarget &target);
    friend void draw_viewport_at(godot::Viewport *, const CanvasTarget &, const godot::Vector2 &,
                                 const godot::Vector2 &);
};

} // namespace engine
