/*
 * Draws viewports into OpenGL textures of their own and copies the root window's to the screen.
 * For each frame, draw_all_viewports() updates the worlds, picks the sub-viewports that are due,
 * draws them and then the root, which may show their pictures. draw_viewport() sizes the buffers,
 * draws the 3D world if there is a camera or else clears the picture, and lets the canvas hook
 * draw on top. In on-demand mode, viewports other than those that update once are marked as owed
 * instead, and ViewportTexture::get_image() draws them when they are read.
 */
#include <engine/render/viewport_render.h>

#include <engine/core/monitors.h>
#include <engine/core/names.h>
#include <engine/render/canvas_target.h>
#include <engine/render/gl_context.h>
#include <engine/render/renderer.h>
#include <engine/scene/frame_hooks.h>

#include <epoxy/gl.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/window.hpp>

#include <algorithm>
#include <chrono>

using namespace godot;

namespace engine {

void (*draw_canvas_hook)(Viewport *viewport, const CanvasTarget &target) = nullptr;

// Goes up just before a frame's viewports are drawn, so a stamp in shown_in_frame carries the
// number of the frame that asked for the texture.
static uint64_t drawn_frames = 1;
static double setup_time_ms = 0;
static double shader_time = 0;
static bool on_demand = false;

void draw_on_demand(bool on) { on_demand = on; }
uint64_t get_drawn_frames() { return drawn_frames; }
double get_setup_time_ms() { return setup_time_ms; }

static double now_ms() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// --- ViewportRender

std::vector<ViewportRender *> &ViewportRender::all() {
    // Never freed, so that renders destroyed while the program exits can still take themselves off
    // the list.
    static auto &all = *new std::vector<ViewportRender *>;
    return all;
}

ViewportRender::ViewportRender(Viewport *viewport) : viewport(viewport) { all().push_back(this); }

ViewportRender::~ViewportRender() {
    all().erase(std::find(all().begin(), all().end(), this));
    if (has_context()) release();
}

ViewportRender &ViewportRender::of(Viewport *viewport) {
    if (!viewport->_render) viewport->_render = std::make_shared<ViewportRender>(viewport);
    return *viewport->_render;
}

// Viewports that share a world find it in the render of the viewport that holds it.
World3D *get_world_3d(Viewport *viewport) { return &ViewportRender::of(viewport->_get_world_viewport()).world; }

// Needs a current context. The zeroed names make prepare_picture() and prepare_scene() build new
// buffers, and a query_count of 0 keeps read_gpu_time() from reading queries that haven't run yet.
void ViewportRender::release() {
    glDeleteFramebuffers(1, &scene);
    glDeleteFramebuffers(1, &single);
    glDeleteFramebuffers(1, &picture);
    glDeleteRenderbuffers(1, &scene_color);
    glDeleteRenderbuffers(1, &scene_depth);
    glDeleteTextures(1, &single_texture);
    glDeleteTextures(1, &picture_texture);
    glDeleteQueries(4, queries);
    scene = single = picture = scene_color = scene_depth = single_texture = picture_texture = 0;
    std::fill_n(queries, 4, 0);
    query_count = 0;
    width = height = samples = scene_width = scene_height = 0;
    is_drawn = false;
}

static uint32_t make_texture(GLenum format, int width, int height) {
    uint32_t texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(format), width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return texture;
}

// Leaves the new framebuffer bound, which prepare_scene() relies on for its attachments. With
// texture 0, the colour attachment is left to the caller.
static uint32_t make_framebuffer(uint32_t texture) {
    uint32_t framebuffer = 0;
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    if (texture) glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    return framebuffer;
}

// The window's picture is never used as a texture, so it can have the 3D part's format, and that part can be drawn
// directly into it.
static bool is_window(const ViewportRender &r) { return !Object::cast_to<SubViewport>(r.viewport); }

static void prepare_picture(ViewportRender &r, Vector2i size) {
    if (r.picture && r.width == size.x && r.height == size.y) return;
    // Drops the 3D buffers as well, since r.single may have the old picture attached. It also
    // zeroes the size, so the new one has to be set afterwards.
    r.release();
    r.width = size.x;
    r.height = size.y;
    r.picture_texture = make_texture(is_window(r) ? GL_SRGB8_ALPHA8 : GL_RGBA8, size.x, size.y);
    r.picture = make_framebuffer(r.picture_texture);
}

// Buffers of the 3D part. Viewports that only show 2D have none.
static void prepare_scene(ViewportRender &r) {
    float scale = CLAMP(r.viewport->get_scaling_3d_scale(), 0.1f, 2.0f);
    int width = std::max(1, int(float(r.width) * scale + 0.5f)),
        height = std::max(1, int(float(r.height) * scale + 0.5f));
    // The setting is an exponent: MSAA_4X is 2, which gives 4 samples.
    int wanted = r.viewport->get_msaa_3d() == Viewport::MSAA_DISABLED ? 1 : 1 << int(r.viewport->get_msaa_3d());
    // A transparent scene must pass through the shader in finish_scene() and a scaled one through
    // a blit, so both need a texture of their own.
    const bool direct =
        is_window(r) && width == r.width && height == r.height && !r.viewport->has_transparent_background();
    if (r.single && r.scene_width == width && r.scene_height == height && r.samples == wanted &&
        direct == !r.single_texture)
        return;
    glDeleteFramebuffers(1, &r.scene);
    glDeleteFramebuffers(1, &r.single);
    glDeleteRenderbuffers(1, &r.scene_color);
    glDeleteRenderbuffers(1, &r.scene_depth);
    glDeleteTextures(1, &r.single_texture);
    r.scene = r.scene_color = 0;
    r.scene_width = width;
    r.scene_height = height;
    // The count asked for, not the one the driver grants. If 8 are wanted and 4 possible, storing
    // 4 would fail the comparison above and rebuild the buffers for each frame.
    r.samples = wanted;
    int most = 1;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    int samples = std::min(wanted, most);

    r.single_texture = direct ? 0 : make_texture(GL_SRGB8_ALPHA8, width, height);
    // Made before r.scene, so that the framebuffer bound last, which gets the depth buffer below,
    // is the one the world is drawn into: r.scene with multisampling, r.single without.
    r.single = make_framebuffer(direct ? r.picture_texture : r.single_texture);
    if (samples > 1) {
        r.scene = make_framebuffer(0);
        glGenRenderbuffers(1, &r.scene_color);
        glBindRenderbuffer(GL_RENDERBUFFER, r.scene_color);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_SRGB8_ALPHA8, width, height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, r.scene_color);
    }
    glGenRenderbuffers(1, &r.scene_depth);
    glBindRenderbuffer(GL_RENDERBUFFER, r.scene_depth);
    GLenum depth = get_context_features().reversed_depth ? GL_DEPTH_COMPONENT32F : GL_DEPTH_COMPONENT24;
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0, depth, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, r.scene_depth);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        ERR_PRINT(String("The graphics driver refuses a picture of ") + itos(width) + " x " + itos(height) + ".");
}

// Converts the 3D part's premultiplied linear colours to premultiplied sRGB, because the 2D part blends in sRGB.
static const char *const FINISH_VERTEX = R"(
out vec2 uv;
void main() {
	uv = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
	gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
}
)";
// The sRGB curve has to be applied to the colour without alpha. A linear 0.5 at alpha 0.5 arrives
// as 0.25, is divided to 0.5, encoded to 0.735 and multiplied to 0.37; encoding the 0.25 directly
// would give 0.54. The lower limit of 0.001 avoids a division by zero where nothing was drawn.
static const char *const FINISH_FRAGMENT = R"(
uniform sampler2D scene;
in vec2 uv;
out vec4 color;
void main() {
	vec4 c = texture(scene, uv);
	vec3 straight = c.rgb / max(c.a, 0.001);
	vec3 encoded = mix(1.055 * pow(straight, vec3(1.0 / 2.4)) - 0.055, straight * 12.92, lessThan(straight, vec3(0.0031308)));
	color = vec4(clamp(encoded, 0.0, 1.0) * c.a, c.a);
}
)";
static uint32_t finish_program = 0, finish_vertex_array = 0;

// Works in up to two steps: from the multisampled buffer to r.single, then from there to the
// picture. The second falls away when r.single has the picture itself attached.
static void finish_scene(ViewportRender &r) {
    bool transparent = r.viewport->has_transparent_background();
    if (r.scene) {
        if (transparent) glEnable(GL_FRAMEBUFFER_SRGB); // averages the samples in linear light, as the next step needs
        glBindFramebuffer(GL_READ_FRAMEBUFFER, r.scene);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, r.single);
        glBlitFramebuffer(0, 0, r.scene_width, r.scene_height, 0, 0, r.scene_width, r.scene_height, GL_COLOR_BUFFER_BIT,
                          GL_NEAREST);
        // The shader below encodes by itself, and a window's picture has an sRGB format, so
        // leaving this on would encode twice.
        glDisable(GL_FRAMEBUFFER_SRGB);
    }
    if (!r.single_texture) return; // the scene is in the picture already
    if (!transparent) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, r.single);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, r.picture);
        glBlitFramebuffer(0, 0, r.scene_width, r.scene_height, 0, 0, r.width, r.height, GL_COLOR_BUFFER_BIT,
                          r.scene_width == r.width && r.scene_height == r.height ? GL_NEAREST : GL_LINEAR);
        return;
    }
    if (!finish_program) {
        std::string error;
        finish_program = link_program(TranslatedShader(), FINISH_VERTEX, FINISH_FRAGMENT, error);
        if (!finish_program) ERR_PRINT(String("Shader error: ") + error.c_str());
        glGenVertexArrays(1, &finish_vertex_array);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, r.picture);
    glViewport(0, 0, r.width, r.height);
    glUseProgram(finish_program);
    glBindVertexArray(finish_vertex_array);
    glBindTexture(GL_TEXTURE_2D, r.single_texture);
    // The vertex shader derives the corners (-1, -1), (3, -1) and (-1, 3) from the vertex number,
    // so one triangle covers the picture and no vertex buffer is needed.
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    glUseProgram(0);
}

// Reads the slot that is about to be reused, so it has to run before glBeginQuery(). That slot
// holds the oldest of the last four measurements, whose result is the likeliest to be ready
// without waiting for the GPU. With query_count at 6 it is slot 2, begun four measured draws ago.
static void read_gpu_time(ViewportRender &r) {
    if (r.query_count < 4) return;
    GLuint nanoseconds = 0;
    glGetQueryObjectuiv(r.queries[r.query_count % 4], GL_QUERY_RESULT, &nanoseconds);
    r.gpu_ms = double(nanoseconds) / 1e6;
}

static void draw_world(ViewportRender &r) {
    prepare_scene(r);
    ViewportRender &home = ViewportRender::of(r.viewport->_get_world_viewport());
    SceneView view;
    view.camera = r.camera;
    view.environment = get_environment(home.viewport);
    view.framebuffer = r.scene ? r.scene : r.single;
    view.width = r.scene_width;
    view.height = r.scene_height;
    auto &all = ViewportRender::all();
    view.viewport_bit = uint8_t(1 << (std::find(all.begin(), all.end(), &r) - all.begin()) % 8);
    view.transparent = r.viewport->has_transparent_background();
    view.time = shader_time;
    Renderer::get().draw(home.world, view);
    finish_scene(r);
}

static void clear_picture(const ViewportRender &r) {
    glBindFramebuffer(GL_FRAMEBUFFER, r.picture);
    // glClear() obeys the scissor rectangle, so one left over from earlier drawing would let part
    // of the old picture remain.
    glDisable(GL_SCISSOR_TEST);
    r.viewport->has_transparent_background() ? glClearColor(0, 0, 0, 0) : glClearColor(0.3f, 0.3f, 0.3f, 1);
    glClear(GL_COLOR_BUFFER_BIT);
}

static void draw_canvas_over(const ViewportRender &r) {
    CanvasTarget target;
    target.framebuffer = r.picture;
    target.width = r.width;
    target.height = r.height;
    target.units = r.viewport->get_visible_rect().size;
    target.time = shader_time;
    draw_canvas_hook(r.viewport, target);
}

static void draw_viewport(ViewportRender &r) {
    Viewport *viewport = r.viewport;
    // Cleared before drawing, so that reading this picture while it is being drawn doesn't start a
    // second draw through get_image().
    r.is_owed = false;
    Vector2i size = viewport->_get_picture_size();
    if (size.x <= 0 || size.y <= 0) return;
    prepare_picture(r, size);
    double start = r.measures ? now_ms() : 0;
    if (r.measures) {
        if (!r.queries[0]) glGenQueries(4, r.queries);
        read_gpu_time(r);
        glBeginQuery(GL_TIME_ELAPSED, r.queries[r.query_count % 4]);
    }
    r.camera ? draw_world(r) : clear_picture(r);
    if (draw_canvas_hook) draw_canvas_over(r);
    r.is_drawn = true;
    if (r.measures) {
        glEndQuery(GL_TIME_ELAPSED);
        r.query_count++;
        r.cpu_ms = now_ms() - start;
    }
}

// --- the frame

static Window *root_window() {
    auto *tree = Object::cast_to<SceneTree>(monitors().main_loop);
    return tree ? tree->get_root() : nullptr;
}

enum class Due { NOT, NOW, WHEN_READ };

// Switches off a viewport that updates once, so a second call in the same frame would give another
// answer. The root window gets NOT, being no SubViewport; draw_all_viewports() handles it
// separately.
static Due when_due(ViewportRender &r) {
    auto *viewport = Object::cast_to<SubViewport>(r.viewport);
    if (!viewport || !viewport->is_inside_tree()) return Due::NOT;
    const SubViewport::UpdateMode mode = viewport->get_update_mode();
    if (mode == SubViewport::UPDATE_DISABLED) return Due::NOT;
    if (mode == SubViewport::UPDATE_ONCE) { // drawn now: what it shows may be gone when the picture is read
        viewport->set_update_mode(SubViewport::UPDATE_DISABLED);
        return Due::NOW;
    }
    if (on_demand) return Due::WHEN_READ;
    // With drawn_frames at 7, stamps of 7 and 6 pass and 5 doesn't. This runs before the counter
    // goes up, so a texture used while the last frame was drawn has the current number.
    const bool was_shown = r.shown_in_frame + 1 >= drawn_frames; // the last frame used its texture
    return mode == SubViewport::UPDATE_ALWAYS || was_shown ? Due::NOW : Due::NOT;
}

static void report_statistics() {
    const DrawStatistics &statistics = Renderer::get().statistics;
    monitors().draw_calls = statistics.draw_calls;
    monitors().drawn_objects = statistics.objects;
    monitors().primitives = statistics.primitives;
}

// Draws the wanted viewport after the other sub-viewports that are still to be drawn, because it may show their
// pictures.
static void draw_owed(ViewportRender &wanted) {
    // A copy, because drawing can create renders through of(), and the list would then grow during
    // the loop.
    const std::vector<ViewportRender *> renders = ViewportRender::all();
    for (ViewportRender *render : renders) render->world.update();
    Renderer::get().statistics = {};
    // The root may be owed as well, but is drawn only when it is the wanted one.
    for (ViewportRender *render : renders)
        if (render != &wanted && render->is_owed && render->viewport != root_window() &&
            render->viewport->is_inside_tree())
            draw_viewport(*render);
    draw_viewport(wanted);
    report_statistics();
}

void draw_all_viewports() {
    Window *root = root_window();
    if (!root) return;
    shader_time += root->get_process_delta_time();
    double start = now_ms();
    ViewportRender &main = ViewportRender::of(root);
    std::vector<ViewportRender *> due;
    // The choice is made for the whole list before drawing starts, because drawing stamps
    // shown_in_frame and can add renders.
    for (ViewportRender *render : ViewportRender::all()) {
        render->world.update();
        const Due when = when_due(*render);
        render->is_owed = when == Due::WHEN_READ;
        if (when == Due::NOW) due.push_back(render);
    }
    setup_time_ms = now_ms() - start;
    drawn_frames++;
    Renderer::get().statistics = {};
    for (ViewportRender *render : due) draw_viewport(*render);
    main.is_owed = on_demand;
    if (on_demand) return;
    draw_viewport(main);

    int width = 0, height = 0;
    get_window_pixels(width, height);
    if (width > 0 && main.is_drawn) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, main.picture);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        // Pictures keep their top row first, as get_image() hands them on, but OpenGL counts the
        // window's rows from the bottom. The target therefore runs from height down to 0, which
        // flips the copy.
        glBlitFramebuffer(0, 0, main.width, main.height, 0, height, width, 0, GL_COLOR_BUFFER_BIT,
                          main.width == width && main.height == height ? GL_NEAREST : GL_LINEAR);
    }
    present();
    report_statistics();
}

// The signals are sent even if nothing is drawn, so code that waits for them also goes on without
// a context.
static void draw_frame() {
    RenderingServer *server = RenderingServer::get_singleton();
    server->emit_signal(ENGINE_NAME("frame_pre_draw"));
    if (has_context() && !headless) draw_all_viewports();
    server->emit_signal(ENGINE_NAME("frame_post_draw"));
}

void install_renderer() { frame_hooks.draw = draw_frame; }

void release_shader_values(); // shader_values.cpp

// Needs a current context. The renders stay registered and can be drawn again, since zeroed names
// lead to new buffers and a newly linked program.
void release_renderer() {
    for (ViewportRender *render : ViewportRender::all()) render->release();
    glDeleteProgram(finish_program);
    glDeleteVertexArrays(1, &finish_vertex_array);
    finish_program = finish_vertex_array = 0;
    Renderer::get().release();
    release_shader_values();
}

} // namespace engine

namespace godot {

using engine::ViewportRender;

// --- Viewport

RID Viewport::get_viewport_rid() const { return RID(get_instance_id()); }

Ref<ViewportTexture> Viewport::get_texture() const {
    ViewportRender &render = ViewportRender::of(const_cast<Viewport *>(this));
    if (render.texture.is_null()) {
        render.texture.instantiate();
        render.texture->_set_viewport(this);
    }
    return render.texture;
}

Camera3D *Viewport::get_camera_3d() const { return _render ? _render->camera : nullptr; }

// --- ViewportTexture

static ViewportRender *render_of(uint64_t viewport) {
    auto *object = Object::cast_to<Viewport>(ObjectDB::get_instance(viewport));
    return object ? object->_render.get() : nullptr;
}

// Keeps the id, not a pointer: the texture can outlive the viewport, and the lookup in ObjectDB
// then gives null.
void ViewportTexture::_set_viewport(const Viewport *new_viewport) { viewport = new_viewport->get_instance_id(); }

int ViewportTexture::get_width() const {
    auto *object = Object::cast_to<Viewport>(ObjectDB::get_instance(viewport));
    return object ? object->_get_picture_size().x : 0;
}

int ViewportTexture::get_height() const {
    auto *object = Object::cast_to<Viewport>(ObjectDB::get_instance(viewport));
    return object ? object->_get_picture_size().y : 0;
}

uint32_t ViewportTexture::_get_gl_texture() {
    ViewportRender *render = render_of(viewport);
    if (!render) return 0;
    // Stamped even if there is no picture yet, for this request is what makes when_due() choose a
    // viewport that is drawn only while shown.
    render->shown_in_frame = engine::get_drawn_frames();
    return render->is_drawn ? render->picture_texture : 0;
}

Ref<Image> ViewportTexture::get_image() const {
    ViewportRender *render = render_of(viewport);
    if (!render || !engine::has_context()) return nullptr;
    if (render->is_owed && render->viewport->is_inside_tree()) engine::draw_owed(*render);
    if (!render->is_drawn) return nullptr;
    PackedByteArray pixels;
    pixels.resize(int64_t(render->width) * render->height * 4);
    uint8_t *p = pixels.ptrw();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, render->picture);
    glReadPixels(0, 0, render->width, render->height, GL_RGBA, GL_UNSIGNED_BYTE, p);
    // The image gets colours that are not multiplied by alpha. With alpha 128, a stored 64 becomes
    // (64 * 255 + 64) / 128 = 128, and a colour above its alpha is capped at 255. Alpha 0 can't be
    // a divisor, and 255 would change nothing.
    for (uint8_t *end = p + pixels.size(); p < end; p += 4)
        if (int alpha = p[3]; alpha > 0 && alpha < 255)
            for (int i = 0; i < 3; i++) p[i] = uint8_t(std::min(255, (p[i] * 255 + alpha / 2) / alpha));
    return Image::create_from_data(render->width, render->height, false, Image::FORMAT_RGBA8, pixels);
}

} // namespace godot
