#include "src/game/avatar_view.h"

#include "src/game/avatars.h"
#include "src/game/callable_helpers.h"
#include "src/game/net.h"
#include "src/game/voice.h"

#include <array>

static constexpr float SETTLE_S = 1.5f;
static constexpr int CORNERS = 48;
static constexpr float ROUND = 2 * float(Math::PI);

const Color &AvatarView::GLOW() {
    static const Color color("c5f542");
    return color;
}

void AvatarView::setup(const String &avatar, const String &name, const Color &ring, int peer) {
    avatar_id = avatar;
    player_name = name;
    ring_color = ring;
    voice_peer = peer;
}

void AvatarView::_ready() {
    set_mouse_filter(MOUSE_FILTER_IGNORE);
    if (Net::inst)
        Net::inst->connect("avatar_ready", fn_args(this, [this](const Variant **arguments, int) {
                               _on_avatar_ready(*arguments[0]);
                               return Variant();
                           }));
    _resolve();
}

void AvatarView::_on_avatar_ready(const String &hash) {
    if (avatar_id == "u:" + hash) _resolve();
}

void AvatarView::_resolve() {
    const Array found = Avatars::resolve(avatar_id, player_name);
    const Callable redraw(this, "queue_redraw");
    if (texture.is_valid() && texture->is_connected("changed", redraw)) texture->disconnect("changed", redraw);
    texture = Ref<Texture2D>(vcast<Texture2D>(found[0]));
    background = Color(found[1]);
    if (texture.is_valid()) texture->connect("changed", redraw); // a preset's picture is drawn a few frames later
    settle_s = SETTLE_S;
    set_process(true);
    queue_redraw();
}

void AvatarView::_process(double delta) {
    clock += float(delta);
    settle_s -= float(delta);
    const bool talking = voice_peer && Net::inst && Net::inst->voice && Net::inst->voice->speaking(voice_peer);
    if (!talking && !speaking && settle_s <= 0) {
        if (!voice_peer) set_process(false);
        return;
    }
    speaking = talking;
    queue_redraw();
}

// The picture is drawn as a polygon. These are its corners, on a circle of radius 1.
static const std::array<Vector2, CORNERS> &circle() {
    static const std::array<Vector2, CORNERS> corners = [] {
        std::array<Vector2, CORNERS> made;
        for (int i = 0; i < CORNERS; i++) {
            const float angle = ROUND * float(i) / CORNERS;
            made[size_t(i)] = Vector2(std::cos(angle), std::sin(angle));
        }
        return made;
    }();
    return corners;
}

void AvatarView::_draw() {
    const Vector2 middle = get_size() * 0.5f;
    const float half = MIN(get_size().x, get_size().y) * 0.5f, radius = half * 0.87f;
    const float ring = ring_width >= 0 ? ring_width : MAX(2.0f, 0.07f * radius);
    if (speaking) {
        const float alpha = (0.5f * std::sin(9 * clock) + 0.5f) * 0.4f + 0.35f;
        draw_circle(middle, half, Color(GLOW(), alpha));
    }
    draw_circle(middle, radius, background);
    if (texture.is_valid()) {
        PackedVector2Array points, uvs;
        for (const Vector2 &corner : circle()) {
            points.push_back(middle + corner * (radius - ring / 2));
            uvs.push_back(Vector2(0.5f, 0.5f) + corner * 0.5f);
        }
        draw_colored_polygon(points, Color(1, 1, 1), uvs, texture);
    }
    const float width = speaking ? MAX(ring, 5.0f) : ring;
    if (width > 0) draw_arc(middle, radius - width / 2, 0, ROUND, CORNERS, speaking ? GLOW() : ring_color, width, true);
}
