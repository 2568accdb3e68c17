#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {
class Button;
class Control;
class LineEdit;
} // namespace godot
class AvatarView;

using namespace godot;

// Parts of the interface that several of TeamUI's source files share.
namespace team {

constexpr float SIDE_BUTTON = 74; // diameter
const Color &ACCENT(), &TALK_RING(), &BADGE(), &CHAT_MIC();

// pieces.cpp
Button *round_button(const String &icon, const Color &fill, float size);
void paint_round(Button *button, const Color &fill, bool with_ring);
void paint_side(Button *button, const Color &fill, bool with_ring);
void dress_field(LineEdit *field, int radius, float margin);

// chat_lines.cpp
struct Sender {
    int peer; // 0: the sender has left
    Color color;
    String avatar, token;

    explicit Sender(const Dictionary &line);
    AvatarView *picture(float size, bool glows) const;
};
struct Words {
    String text; // as shown; "": only the icon is shown
    String icon;
    bool right_to_left;

    explicit Words(const Dictionary &line);
};
String icon_of(const String &preset); // "" if the preset is shown as text
Control *chat_line(const Dictionary &line);
String clock_text(int64_t unix_time, int64_t zone_minutes);

} // namespace team
