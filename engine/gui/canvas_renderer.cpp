/*
 * Draws a viewport's canvas items with OpenGL, in as few draw calls as their order allows.
 * draw_canvas sets up the blending and scissor state, then draw_at runs once for the viewport and
 * for each embedded window that has items. It flattens the item tree into entries, gives each a
 * place, colour and clip, builds and sends the visible pictures, and merges their triangles into
 * batches. The stale flags decide which steps run: a new order makes places and batches stale too,
 * while a mere move usually rewrites only the items' records. The steps must keep this order,
 * since each one reads what the one before it stored.
 */
#include <engine/gui/canvas_renderer.h>

#include <engine/gui/canvas_buffers.h>
#include <engine/gui/canvas_roots.h>
#include <engine/gui/canvas_shader.h>
#include <engine/render/gl_context.h>
#include <engine/render/shader_compiler.h>
#include <engine/render/text/glyph_atlas.h>

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/shader_material.hpp>
#include <godot_cpp/classes/window.hpp>

#include <epoxy/gl.h>

#include <algorithm>
#include <unordered_map>

namespace engine {

using namespace godot;

namespace {

using Canvases = std::unordered_map<Viewport *, std::unique_ptr<CanvasRoots>>;
Canvases &canvases() {
    static auto &all = *new Canvases; // never destroyed: items may outlive everything else
    return all;
}

// Returns an OpenGL sampler for textures: smooth or pixelated, clamped at the edges or tiled.
uint32_t get_sampler(bool nearest, bool tiled) {
    static uint32_t samplers[4] = {};
    // Four slots, one per combination: smooth and clamped is 0, smooth and tiled 1, nearest and
    // clamped 2, nearest and tiled 3.
    uint32_t &sampler = samplers[nearest * 2 + tiled];
    if (!sampler) {
        glGenSamplers(1, &sampler);
        GLint edge = tiled ? GL_REPEAT : GL_CLAMP_TO_EDGE;
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, edge);
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, edge);
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, nearest ? GL_NEAREST : GL_LINEAR);
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, nearest ? GL_NEAREST : GL_LINEAR_MIPMAP_LINEAR);
        glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, -0.5f); // keeps small icons crisp
    }
    return sampler;
}

// Creating the texture binds it to the active unit, unseen by the binding that send_batches
// remembers. That does no harm there, because it asks for this texture only for batches with a
// material, and those bind their texture every time.
uint32_t get_white_texture() {
    static uint32_t texture = 0;
    if (!texture) {
        constexpr uint8_t white[] = {255, 255, 255, 255};
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, white);
    }
    return texture;
}

// Copies indices and adds `by` to each, four at a time: a full interface has hundreds of thousands of them.
void shift_indices(const uint32_t *from, uint32_t *to, size_t count, uint32_t by) {
    // The reduced alignment allows loads and stores at any index, and may_alias lets the vector
    // type access plain integers. With 10 indices, the first loop handles 8 and the second the
    // last 2.
    typedef uint32_t Four __attribute__((vector_size(16), aligned(4), may_alias));
    size_t i = 0;
    for (; i + 4 <= count; i += 4) *reinterpret_cast<Four *>(to + i) = *reinterpret_cast<const Four *>(from + i) + by;
    for (; i < count; i++) to[i] = from[i] + by;
}

constexpr float SAME = 1e-5f; // scales that differ by less than this fraction count as equal
// The tolerance is relative to `a`, which must not be negative. A picture with built_pixels 0
// never matches a positive scale, so it is always built.
bool is_same(float a, float b) { return std::fabs(a - b) <= SAME * a; }

// Chooses the resolution, in pixels per unit, at which a picture is built. While its scale changes from frame to frame,
// as in a pop animation, the picture isn't built again unless it would look poor.
float choose_pixels(const CanvasPicture &picture, float now, float usual, bool at_rest) {
    // At rest the exact scale is used, so glyphs end up as sharp as possible after an animation.
    if (at_rest) return now;
    float built = picture.built_pixels;
    // A picture built at 2 pixels per unit is kept while its scale stays between 1 and 2.5.
    if (built > 0 && now <= built * 1.25f && now >= built * 0.5f) return built;
    // With `usual` 1, a picture first built at 0.1 and now at 0.2 is built at 1, and then kept
    // until its scale passes 1.25. One build thus serves most of a pop animation.
    return now <= usual * 1.25f ? usual : now;
}

} // namespace

CanvasRoots *CanvasRoots::of(Viewport *viewport) {
    std::unique_ptr<CanvasRoots> &canvas = canvases()[viewport];
    if (!canvas) canvas = std::make_unique<CanvasRoots>(viewport);
    return canvas.get();
}

// Unlike of(), this adds nothing to the map, so drawing a viewport without items leaves no object
// behind.
CanvasRoots *CanvasRoots::find(Viewport *viewport) {
    auto found = canvases().find(viewport);
    return found == canvases().end() ? nullptr : found->second.get();
}

// The OpenGL names can only be deleted while a context exists. Without a vertex array,
// send_indices never ran and there is nothing to delete.
CanvasRoots::~CanvasRoots() {
    if (!vertex_array || !has_context()) return;
    glDeleteVertexArrays(1, &vertex_array);
    glDeleteBuffers(1, &index_buffer);
}

// The item's parent_item must be set before this call, and must be the same in leave(): it decides
// whether the item is listed as a root.
void CanvasRoots::enter(CanvasItem *item) {
    item_count++;
    order_stale = true;
    if (!item->parent_item) roots.push_back({item, item->_get_canvas_layer()});
}

// The entries still point to the item afterwards. Setting order_stale makes draw_at list the items
// anew before it uses them.
void CanvasRoots::leave(CanvasItem *item) {
    order_stale = true;
    if (!item->parent_item) std::erase_if(roots, [item](const Root &root) { return root.item == item; });
    if (item->redraw_queued) std::erase(waiting, item);
    // This may destroy the object, so no member may be touched after it. While draw code runs,
    // draw_at still needs the object, and it is kept.
    if (--item_count == 0 && !running) canvases().erase(viewport);
}

// Sorts the root items by layer, the lowest first, then by tree order. Done in every frame, because layers don't
// report changes.
void CanvasRoots::sort_roots() {
    const std::vector<CanvasLayer *> &layers = viewport->_get_canvas_layers();
    for (Root &root : roots) {
        int64_t number = 0; // index of the item's layer; items without a layer are drawn just below layer 0
        while (root.layer && number < int64_t(layers.size()) && layers[size_t(number)] != root.layer) number++;
        // The factor keeps layers with different numbers apart, and the index keeps items of two
        // layers with the same number from mixing. Layer 1 at index 2 gets 65539, layer 0 at index
        // 0 gets 1, and layer -1 at index 0 gets -65535, below the 0 of items without a layer.
        root.rank = root.layer ? int64_t(root.layer->get_layer()) * 65536 + number + 1 : 0;
        bool hidden = root.layer && !root.layer->is_visible();
        if (hidden != root.hidden) order_stale = true;
        root.hidden = hidden;
    }
    auto before = [](const Root &a, const Root &b) {
        // An item must not come before itself, or the order would be invalid for sorting.
        return a.rank != b.rank ? a.rank < b.rank : a.item != b.item && a.item->_comes_before(b.item);
    };
    // Usually nothing has moved; returning here leaves order_stale alone, so the old lists can be
    // used again.
    if (std::is_sorted(roots.begin(), roots.end(), before)) return;
    std::stable_sort(roots.begin(), roots.end(), before);
    order_stale = true;
}

// Adds the item and then its children, depth first, so that place_items finds each parent finished
// before its children. An invisible item leaves out its whole subtree. Rank, clip and filter are
// passed by value: children inherit them, siblings don't affect each other.
void CanvasRoots::list_item(CanvasItem *item, int parent, int64_t rank, int clip, bool nearest) {
    if (!item->visible) return;
    if (item->redraw_missed && !item->redraw_queued) missed.push_back(item);
    int index = int(entries.size());
    // Z adds up along the tree: a child with z 2 under a parent with z 3 is raised by 5.
    rank += item->z_index;
    if (item->texture_filter != CanvasItem::TEXTURE_FILTER_PARENT_NODE)
        nearest = item->texture_filter == CanvasItem::TEXTURE_FILTER_NEAREST;
    if (item->clips) {
        // Clip 0 is the whole picture, so the first clipping item gets clip 1. It is set before
        // the entry is added, which means the item clips its own drawing as well.
        clip = int(clip_owners.size()) + 1;
        clip_owners.push_back(index);
    }
    entries.push_back({item, parent, clip, rank, nearest, Transform2D(), Color()});
    // Internal children count too. The descent stops at nodes that aren't canvas items and at
    // items of another canvas.
    for (int64_t i = 0, count = item->get_child_count(true); i < count; i++)
        if (CanvasItem *child = Object::cast_to<CanvasItem>(item->get_child(i, true)))
            if (child->canvas == this) list_item(child, index, rank, clip, nearest);
}

void CanvasRoots::list_items() {
    entries.clear();
    clip_owners.clear();
    missed.clear();
    // The shift leaves room for z below the layer's rank: neighbouring ranks are 1048576 apart, so
    // z sums smaller than half of that, up or down, can't carry an item into another layer.
    for (const Root &root : roots)
        if (!root.hidden) list_item(root.item, -1, root.rank << 20, 0, false);
    order_stale = false;
    // Places are stored in the entries and batches use their clip indices, so neither survives a
    // new list.
    places_stale = batches_stale = true;
}

// Computes each entry's transform, colour and clip in one pass, and builds pictures whose
// resolution no longer fits. draw_at stores the result in places_stale, so this runs again in the
// next frame until every scale has settled and the pictures have their exact resolution.
bool CanvasRoots::place_items(float pixels) {
    CanvasBuffers &buffers = CanvasBuffers::get();
    Transform2D view({last_scale.x, 0}, {0, last_scale.y}, last_origin);
    clips.resize(clip_owners.size() + 1);
    clips[0] = Rect2(Vector2(), last_size);
    bool changing = false;
    for (size_t i = 0; i < entries.size(); i++) {
        Entry &entry = entries[i];
        CanvasItem *item = entry.item;
        const Entry *parent = entry.parent >= 0 ? &entries[size_t(entry.parent)] : nullptr;
        entry.place = (parent ? parent->place : view) * item->get_transform();
        entry.modulate = parent ? parent->modulate * item->modulate : item->modulate;
        // A turned item clips to the upright rectangle around it, because that is what
        // transforming a Rect2 gives. Batches refer to clips by index, so a changed area needs no
        // new batches.
        if (item->clips) {
            Rect2 rect = entry.place.xform(item->_get_rect());
            clips[size_t(entry.clip)] = rect.intersection(clips[parent ? size_t(parent->clip) : 0]);
        }

        CanvasPicture *picture = item->picture.get();
        if (!picture) continue;
        // self_modulate is applied here and not stored in the entry, so children don't inherit it.
        Color color = entry.modulate * item->self_modulate;
        // The square root of the area's scale: 2 by 8 gives 4. Turning doesn't change it, and fabs
        // allows for mirrored items, whose determinant is negative.
        float now = std::sqrt(std::fabs(entry.place.determinant()));
        bool shown = color.a > 0.002f && now > 0.001f &&
                     entry.place.xform(picture->bounds).intersects(clips[size_t(entry.clip)]);
        if (shown != picture->shown) batches_stale = true;
        picture->shown = shown;
        if (!shown) continue;

        const Vector2 &x = entry.place.columns[0], &y = entry.place.columns[1], &origin = entry.place.columns[2];
        bool upright = x.y == 0 && y.x == 0 && x.x > 0 && y.y > 0 && is_same(x.x, y.y);
        // A picture that was never visible counts as at rest and is built at its present scale.
        bool at_rest = picture->last_pixels == 0 || is_same(now, picture->last_pixels);
        picture->last_pixels = now;
        changing |= !at_rest;
        float wanted = choose_pixels(*picture, now, pixels, at_rest);
        bool for_shader = Object::cast_to<ShaderMaterial>(item->material.ptr());
        // A picture that becomes upright while its scale is still changing waits until it rests;
        // one that stops being upright is built again at once.
        if (!is_same(wanted, picture->built_pixels) || for_shader != picture->built_for_shader ||
            (upright != picture->built_upright && (at_rest || !upright))) {
            if (picture->record == CanvasPicture::NO_RECORD) picture->record = buffers.take_record();
            batches_stale |= picture->build(wanted, upright, for_shader);
        }
        // Puts text on whole pixels, wherever the item is, as long as it is neither turned nor scaled.
        Vector2 spot = upright && is_same(now, picture->built_pixels) ? origin.round() : origin;
        // The vertices stay in the item's units and name this record, so moving or fading an item
        // rewrites the record and sends no vertices.
        buffers.write_record(picture->record,
                             {{x.x, x.y, y.x, y.y}, {spot.x, spot.y, 0, 0}, {color.r, color.g, color.b, color.a}});
    }
    return changing;
}

void CanvasRoots::send_vertices() {
    CanvasBuffers &buffers = CanvasBuffers::get();
    do { // growing the buffer moves all pictures, which must then be sent again
        buffer_age = buffers.get_age();
        for (const Entry &entry : entries) {
            CanvasPicture *picture = entry.item->picture.get();
            if (!picture || !picture->shown) continue;
            if (picture->unsent || picture->buffer_age != buffers.get_age()) {
                // The indices in the batches include first_vertex, so a picture that got another
                // range needs new batches.
                int before = picture->first_vertex;
                buffers.send(*picture);
                if (picture->first_vertex != before) batches_stale = true;
            }
        }
    } while (buffer_age != buffers.get_age());
}

// Puts the visible pictures in drawing order and joins neighbouring sections that need the same
// state. Sections are never reordered to join more of them, as overlapping items would then cover
// each other wrongly.
void CanvasRoots::make_batches() {
    static std::vector<const Entry *> order;
    order.clear();
    for (const Entry &entry : entries)
        if (entry.item->picture && entry.item->picture->shown) order.push_back(&entry);
    auto before = [](const Entry *a, const Entry *b) { return a->rank < b->rank; };
    // The sort must be stable: entries of equal rank keep their tree order, with children above
    // their parents.
    if (!std::is_sorted(order.begin(), order.end(), before)) std::stable_sort(order.begin(), order.end(), before);

    size_t total = 0;
    for (const Entry *entry : order) total += entry->item->picture->indices.size();
    if (indices.size() < total) indices.resize(total); // never shrinks; only the first `total` are used
    batches.clear();
    size_t done = 0;
    for (const Entry *entry : order) {
        const CanvasPicture &picture = *entry->item->picture;
        auto *material = Object::cast_to<ShaderMaterial>(entry->item->material.ptr());
        for (const CanvasPicture::Section &section : picture.sections) {
            Batch *last = batches.empty() ? nullptr : &batches.back();
            bool joins = last && last->material == material && last->clip == entry->clip;
            // The filter matters only for real textures, as glyphs and plain shapes don't use it.
            if (joins && (last->texture != section.texture || last->tiled != section.tiled ||
                          (section.texture && !section.glyphs && last->nearest != entry->nearest))) {
                // Plain shapes and glyphs can share a batch: every glyph page has a white spot for the shapes.
                joins = !material && ((!section.texture && last->glyphs) || (section.glyphs && !last->texture));
                // A batch begun by a plain box takes over the glyph page of the text after it, and
                // further plain shapes can then join. Text from a second page starts a new batch.
                if (joins && section.glyphs) {
                    last->texture = section.texture;
                    last->glyphs = true;
                }
            }
            if (!joins) {
                batches.push_back({section.texture, material, entry->clip, int(done), 0, section.glyphs, section.tiled,
                                   entry->nearest && !section.glyphs});
                last = &batches.back();
            }
            last->count += section.count;
            const uint32_t *from = &picture.indices[size_t(section.first)];
            uint32_t *to = &indices[done];
            auto base = uint32_t(picture.first_vertex);
            // Section indices count from the picture's own first vertex: with first_vertex 1000,
            // index 7 becomes 1007.
            shift_indices(from, to, size_t(section.count), base);
            done += size_t(section.count);
        }
    }
    if (done) send_indices(done);
}

void CanvasRoots::send_indices(size_t count) {
    if (!vertex_array) {
        glGenVertexArrays(1, &vertex_array);
        glGenBuffers(1, &index_buffer);
        glBindVertexArray(vertex_array); // the vertex buffer is already bound
        auto at = [](size_t offset) { return reinterpret_cast<const void *>(offset); };
        GLsizei stride = sizeof(CanvasVertex);
        glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, stride, at(offsetof(CanvasVertex, x)));
        glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, stride, at(offsetof(CanvasVertex, u)));
        glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, stride, at(offsetof(CanvasVertex, color)));
        // The variant for integers keeps the record's index exact; the plain one would turn it
        // into a float.
        glVertexAttribIPointer(3, 1, GL_UNSIGNED_INT, stride, at(offsetof(CanvasVertex, item)));
        for (GLuint i = 0; i < 4; i++) glEnableVertexAttribArray(i);
    }
    glBindVertexArray(vertex_array);
    // The vertex array remembers this binding, so it must be bound first.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, index_buffer);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(count * sizeof(uint32_t)), indices.data(), GL_DYNAMIC_DRAW);
}

void CanvasRoots::send_batches(const CanvasTarget &target) {
    glBindVertexArray(vertex_array);
    const CanvasProgram *program = nullptr;
    uint32_t texture = 0, sampler = 0;
    bool globals_bound = false;
    int clip = -1;
    for (const Batch &batch : batches) {
        // Starting from -1 makes the first batch set the scissor rectangle.
        if (clip != batch.clip) {
            clip = batch.clip;
            const Rect2 &rect = clips[size_t(clip)];
            // Rounding the edges instead of the size keeps adjoining areas adjoining: 10.4 to 20.6
            // becomes 10 to 21, and a neighbour that begins at 20.6 begins at 21. OpenGL rejects
            // negative sizes, hence the max.
            int left = int(std::round(rect.position.x)), right = int(std::round(rect.get_end().x));
            int top = int(std::round(rect.position.y)), bottom = int(std::round(rect.get_end().y));
            glScissor(left, top, std::max(right - left, 0), std::max(bottom - top, 0));
        }
        const CanvasProgram *wanted =
            batch.material ? &get_program_of(batch.material)
                           : &get_plain_program(batch.texture && batch.texture->_has_premultiplied_alpha());
        if (!wanted->program) continue;
        if (program != wanted) {
            program = wanted;
            glUseProgram(program->program);
            glUniform2f(program->pixels, float(target.width), float(target.height));
            if (program->time >= 0) glUniform1f(program->time, float(target.time));
        }
        if (batch.material) {
            if (!globals_bound) bind_global_parameters();
            globals_bound = true;
            if (MaterialBlock *block = batch.material->_get_canvas_block()) block->bind(MATERIAL_UNIT);
        }
        // Set for every batch, so that the texture lands on this unit whatever the calls above
        // left active.
        glActiveTexture(GL_TEXTURE0 + TEXTURE_UNIT);
        // Without a material, plain shapes use the white spot of a glyph page. With one, their UVs
        // run from 0 to 1, which would show the whole page, so they need a texture that is white
        // everywhere.
        uint32_t wanted_texture = batch.texture    ? batch.texture->_get_gl_texture()
                                  : batch.material ? get_white_texture()
                                                   : canvas_glyphs().get_page(0)->_get_gl_texture();
        if (batch.texture && !wanted_texture) continue; // nothing to show yet
        if (texture != wanted_texture || batch.material) glBindTexture(GL_TEXTURE_2D, texture = wanted_texture);
        // Sampler 0 leaves filtering and wrapping to the texture's own settings.
        uint32_t wanted_sampler = batch.glyphs || !batch.texture ? 0 : get_sampler(batch.nearest, batch.tiled);
        if (sampler != wanted_sampler) glBindSampler(TEXTURE_UNIT, sampler = wanted_sampler);
        if (program->texture_pixel >= 0) {
            // The size of one texel in UV units: a texture of 64 by 32 gives 1/64 and 1/32. The
            // max avoids dividing by zero.
            Vector2 size = batch.texture ? batch.texture->get_size() : Vector2(1, 1);
            glUniform2f(program->texture_pixel, 1 / std::max(size.x, 1.0f), 1 / std::max(size.y, 1.0f));
        }
        glDrawElements(GL_TRIANGLES, batch.count, GL_UNSIGNED_INT,
                       reinterpret_cast<const void *>(size_t(batch.first) * sizeof(uint32_t)));
    }
    // A sampler left bound would override the settings of any texture used on this unit later.
    if (sampler) glBindSampler(TEXTURE_UNIT, 0);
}

void CanvasRoots::draw_at(const CanvasTarget &target, const Vector2 &scale, const Vector2 &origin) {
    // Keeps leave() from destroying this object if draw code removes the last item.
    running = true;
    run_drawing();
    sort_roots();
    if (order_stale) {
        list_items();
        // Listing has just found items that became visible with their drawing still due; they must
        // be drawn before their pictures are placed.
        run_drawing_of(missed);
        if (order_stale) list_items(); // draw code may add and remove items
    }
    running = false;
    Vector2 size{float(target.width), float(target.height)};
    bool moved = last_scale != scale || last_origin != origin || last_size != size;
    last_scale = scale;
    last_origin = origin;
    last_size = size;
    // Built pictures refer to glyphs that are gone. Resetting built_pixels makes place_items build
    // each one again once it is shown.
    bool no_glyphs = glyph_age != canvas_glyphs().get_age(); // the glyph pages were cleared
    if (no_glyphs)
        for (const Entry &entry : entries)
            if (entry.item->picture) entry.item->picture->built_pixels = 0;
    glyph_age = canvas_glyphs().get_age();
    // The buffer's age also changes when another canvas makes the shared buffer grow, and then
    // this canvas must send its pictures again.
    if (places_stale || moved || no_glyphs || buffer_age != CanvasBuffers::get().get_age()) {
        places_stale = place_items(std::min(scale.x, scale.y));
        send_vertices();
    }
    // Must come before make_batches, whose first run records the bound vertex buffer in the vertex
    // array.
    CanvasBuffers::get().bind(RECORD_UNIT);
    if (batches_stale) make_batches();
    batches_stale = false;
    if (!batches.empty()) send_batches(target);
}

// Embedded windows are drawn after the viewport's own items and so on top of them. At scale 2, a
// window at (100, 50) shifts its items by (200, 100) pixels.
void draw_viewport_at(Viewport *viewport, const CanvasTarget &target, const Vector2 &scale, const Vector2 &origin) {
    if (CanvasRoots *canvas = CanvasRoots::find(viewport)) canvas->draw_at(target, scale, origin);
    for (Window *window : viewport->_get_embedded_windows())
        draw_viewport_at(window, target, scale, origin + Vector2(window->get_position()) * scale);
}

void draw_canvas(Viewport *viewport, const CanvasTarget &target) {
    // Written as !(x > 0) so that NaN is turned away as well.
    if (target.width <= 0 || target.height <= 0 || !(target.units.x > 0) || !(target.units.y > 0)) return;
    // Both axes should have the same scale, but the visible rectangle's size is rounded down to whole units, which
    // makes the scale along one axis slightly too large.
    Vector2 scale(float(target.width) / target.units.x, float(target.height) / target.units.y);
    float smaller = std::min(scale.x, scale.y);
    // 1920 by 1080 pixels for 1279 by 720 units give scales of about 1.5012 and 1.5. The
    // difference amounts to 0.84 pixels over 720 units, less than the 1.515 allowed, so both
    // become 1.5. A deliberate stretch differs by far more and is kept.
    if (std::fabs(scale.x - scale.y) * std::min(target.units.x, target.units.y) <= smaller * 1.01f)
        scale = Vector2(smaller, smaller);

    constexpr int MOST_PAGES = 6; // with more, all glyphs are dropped: every window size adds glyphs of its own
    // Done before any canvas is drawn, so that each draw_at sees the new age and builds its
    // pictures again.
    if (canvas_glyphs().get_page_count() > MOST_PAGES) canvas_glyphs().clear();

    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glViewport(0, 0, target.width, target.height);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glEnable(GL_SCISSOR_TEST);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    // Alpha has its own factors so that coverage adds up in the target: half-transparent over
    // empty gives 0.5, and a second layer gives 0.75.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    draw_viewport_at(viewport, target, scale, Vector2());
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
    glUseProgram(0);
    // Otherwise a later binding of an index buffer would change the canvas's vertex array.
    glBindVertexArray(0);
    glActiveTexture(GL_TEXTURE0);
}

} // namespace engine
