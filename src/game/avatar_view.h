#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/texture2d.hpp>

using namespace godot;

// A player's round picture with a ring in their colour. It glows while they talk.
// Source: ui/avatar_view.cpp.
class AvatarView : public Control {
    GDCLASS(AvatarView, Control)

public:
    static const Color &GLOW();

    float ring_width = -1; // negative: depends on the view's size

    // Call it before the view enters the tree. `peer`: the player whose voice makes it glow, 0 for nobody.
    void setup(const String &avatar, const String &name, const Color &ring, int peer);
    int peer() const { return voice_peer; }

    void _ready() override;
    void _process(double delta) override;
    void _draw() override;
    void _on_avatar_ready(const String &hash); // a photo has arrived
    void _resolve();

protected:
    static void _bind_methods() {}

private:
    String avatar_id;
    String player_name; // picks a preset when there is no other picture
    Color ring_color = Color(1, 1, 1);
    int voice_peer = 0;
    Ref<Texture2D> texture;
    Color background;
    bool speaking = false;
    float clock = 0;    // seconds, for the glow
    float settle_s = 0; // seconds for which the view is still redrawn every frame
};
