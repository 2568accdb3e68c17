#pragma once

#include "src/farm_items.h"

namespace godot {
class Label3D;
}

// A station's stock. Where its goods overlap (`show_max` or `flat`), a sign shows how many there are, unless `sign_off`
// is set. Out of view, the sign keeps its old number: Godot takes long to lay out a new text.
// Source: goods/pile.cpp.
class Pile : public PileCore {
    GDCLASS(Pile, PileCore)

public:
    Label3D *sign = nullptr; // made when first needed
    int shown = -1;          // the number on the sign; -1: the sign is hidden

    void _enter_tree() override;
    void _exit_tree() override;
    void _count_sign() override;
    static void follow_view(); // once a frame: updates the signs that come near it

protected:
    static void _bind_methods();

private:
    static std::vector<Pile *> in_tree;
    static Rect2 near_view;
};
