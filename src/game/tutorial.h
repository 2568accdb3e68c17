#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/vector3.hpp>

class World;

using namespace godot;

// Walks a new player through the first minutes, on the HUD's card; a step ends when the player has done it, or can't
// do it. Frees itself after the last step. Source: guidance/tutorial.cpp.
class Tutorial : public Node {
    GDCLASS(Tutorial, Node)

public:
    static const Array &STEPS(); // [text, kind]

    // Set before it enters the tree.
    World *world = nullptr;
    bool replay = false; // the player has been through it before, so the tips follow as further steps

    int step = 0;

    void _ready() override;
    void _process(double delta) override;

    String kind() const;           // "move", "pick", "give", "cash", "upgrade" or "wait"; "" after the last step
    void note(const String &what); // the player has done "give" or "cash", perhaps before being told to
    void show_card();              // shows the card again after a warning has taken its place
    void finish();
    void _skip();

protected:
    static void _bind_methods();

private:
    Array steps = STEPS();
    Dictionary notes;
    Vector3 start_at;
    float wait_time = 0;    // seconds on this step
    float nowhere_time = 0; // seconds for which the step could not be done

    bool _waits() const;
    bool _step_done() const;
    void _begin_step();
};
