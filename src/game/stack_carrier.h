#pragma once

#include "src/farm_items.h"

namespace godot {
class Label3D;
}

// The goods that a walker carries and the animals that it leads, with ropes to the calves. A sign shows the number of
// goods if there are more than `show_max` (unless `sign_off` is set), another one the number of animals if there are
// more than `herd_max`. Source: goods/stack_carrier.cpp.
class StackCarrier : public StackCore {
    GDCLASS(StackCarrier, StackCore)

public:
    std::vector<MeshInstance3D *> ropes; // unused ones are hidden and kept
    Label3D *sign = nullptr;
    Label3D *herd_sign = nullptr;
    int herd_shown = -1;
    float sign_aside_m = 0; // moves the count away from a level overhead

    // Goods aren't children of their stack, so hiding the stack is not enough: this hides them too, and later brings
    // them back to wherever the stack is by then.
    void stow(bool away);
    void catch_up(); // after the carrier has jumped: moves the goods there at once

    bool follow(float dt) override;
    void _count_sign() override;
    void _herd_sign(int n) override;
    void _rope(int i, const Vector3 &a, const Vector3 &b);
    void _ropes(int n); // hides all but the first `n`

protected:
    static void _bind_methods();

private:
    bool stowed = false;
};
