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

// All canvas items of one viewport, and the lists for drawing them. A list is rebuilt only when something it depends on
// has changed; a frame like the last one just repeats its draw calls.
struct CanvasRoots {
    static CanvasRoots *of(godot::Viewport *viewport); // creates it for the viewport's first item
    static CanvasRoots *find(godot::Viewport *viewport);

    explicit CanvasRoots(godot::Viewport *viewport) : viewport(viewport) {}
    ~CanvasRoots();

    void enter(godot::CanvasItem *item);
    void leave(godot::CanvasItem *item); // may destroy this object
    int run_drawing();                   // runs the draw code of the visible items in `waiting`

    bool order_stale = true;                  // items were added, removed, reordered, shown or hidden
    bool places_stale = true;                 // an item moved, changed colour or was redrawn
    std::vector<godot::CanvasItem *> waiting; // items whose draw code is due

private:
    using Item = godot::CanvasItem;
    struct Root {
        Item *item;
        godot::CanvasLayer *layer; // null: directly in the viewport
        int64_t rank = 0;
        bool hidden = false; // its layer is hidden
    };
    struct Entry {
        Item *item;
        int parent;               // index in `entries`; -1: none
        int clip;                 // index in `clips`
        int64_t rank;             // layer, then z: higher ones are drawn later
        bool nearest;             // texture filter: nearest pixel instead of linear
        godot::Transform2D place; // transform from the item's units to pixels
        godot::Color modulate;
    };
    struct Batch {
        godot::Texture2D *texture; // null: plain colour
        godot::ShaderMaterial *material;
        int clip;
        int first, count; // range in `indices`
        bool glyphs, tiled, nearest;
    };

    godot::Viewport *viewport;
    int item_count = 0;
    bool running = false; // draw code is running: leave() must not destroy this object now
    bool batches_stale = true;
    std::vector<Root> roots;
    std::vector<Item *> missed;      // items whose draw code was due while they were hidden
    std::vector<Entry> entries;      // parents before children
    std::vector<godot::Rect2> clips; // clipping areas in pixels; the first one is the whole picture
    std::vector<int> clip_owners;    // indices in `entries`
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
    bool place_items(float pixels); // true: the scale of some item is still changing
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
