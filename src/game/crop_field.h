#pragma once

#include "src/farm_fields.h"

using namespace godot;

// The plants of a field, and the furrows under wheat and sunflowers. The node stays at the farm's origin; FieldCore
// does the growing and harvesting. Source: production/crop_field.cpp.
class CropField : public FieldCore {
    GDCLASS(CropField, FieldCore)

public:
    String crop = "egg";

    void setup(const String &k, const Rect2 &r); // call it once, after the field has joined the tree

protected:
    static void _bind_methods();

private:
    void _furrows();
};
