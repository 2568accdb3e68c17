#pragma once

#include "src/game/models/kit/viewer_table.h"

#include <godot_cpp/classes/control.hpp>

#include <vector>

namespace godot {
class Camera3D;
class SubViewport;
} // namespace godot

using namespace godot;

// The models of one picture, each in a small world with the farm's light.
class ModelShow : public Control {
    GDCLASS(ModelShow, Control)

public:
    float turn = 0;       // degrees
    bool walking = false; // legs and arms in mid-stride
    bool moving = false;  // in a window: walks on, and turns with the mouse

    void show_one(const ViewerRow &row); // as built and as in the game: front, side, back, the game's camera
    void show_sheet(const std::vector<const ViewerRow *> &rows);

    static constexpr int SHEET_COLUMNS = 8, SHEET_ROWS = 6;
    static Vector2i one_size();
    static Vector2i sheet_size(int count);

    void _process(double delta) override;
    void _input(const Ref<InputEvent> &event) override;

protected:
    static void _bind_methods() {}

private:
    struct View {
        float yaw, pitch; // where the camera stands, seen from the model; degrees
        bool game;        // with the game's perspective
        const char *name;
    };
    static const View VIEWS[4];

    std::vector<Node3D *> models;
    double phase = 1.3;

    void add_cell(Node3D *model, const View &view, const Rect2 &place, float pixels_per_metre = 0);
    void add_text(const String &text, const Vector2 &at, int size);
    void pose() const;
};

Node3D *in_game(const ViewerRow &row);
