#pragma once

#include "src/farm_animals.h"

using namespace godot;

// An animal yard or orchard on the farm.
class Producer : public ProducerCore {
    GDCLASS(Producer, ProducerCore)

public:
    // producer/models.cpp: also for pictures, the map and whoever carries an animal. A kind that nobody knows is "egg".
    static Callable house_builder(const String &kind);
    static Callable animal_builder(const String &kind);
    static float yard_k(const String &kind);            // the yard's width
    static Callable _house_builder(const String &kind); // at full width
    static Node3D *_narrow(const Callable &builder, float k);

protected:
    static void _bind_methods() {}
};
