#pragma once

#include "src/farm_items.h"

namespace godot {
class Label3D;
}

// A station's stock. Where its goods overlap (`show_max` or `flat`), a sign shows how many there are, unless `sign_off`
// is set. Source: goods/pile.cpp.
class Pile : public PileCore {
    GDCLASS(Pile, PileCore)

public:
    Label3D *sign = nullptr; // made when first needed
    int shown = -1;          // the number on the sign; -1: the sign is hidden

    void _count_sign() override;

protected:
    static void _bind_methods();
};
