#pragma once

#include "src/farm_fields.h"

using namespace godot;

// The plants of a field, and the furrows under wheat and sunflowers. It stays at the farm's origin; growing and
// harvesting are the core's. Source: production/crop_field.cpp.
class CropField : public FieldCore {
    GDCLASS(CropField, FieldCore)

public:
    String crop = "egg";

    void setup(const String &k, const Rect2 &r); // once, when it is in the tree

protected:
    static void _bind_methods();

private:
    void _furrows();
};
