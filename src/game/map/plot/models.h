#pragma once

#include <godot_cpp/classes/node3d.hpp>

#include <functional>

using namespace godot;

// A model for the miniature farms, and the key under which it is baked for the whole run. If the real farm uses the
// same key, both must bake the model the same way, because the first to need it bakes it for both. Source: models.cpp.
struct PlotModel {
    enum Detail { THINNED, WHOLE }; // THINNED: baked by Models::baked(); WHOLE: by Models::flatten()

    String key;
    std::function<Node3D *()> build;
    Detail detail = THINNED;

    void bake() const;
};

namespace plot_models {

PlotModel tree(), pine(), birch();
PlotModel fence();
PlotModel farmhouse(), signpost();
PlotModel yard(const String &product), animal(const String &product), hand();
PlotModel machine(const Dictionary &node), counter(const Color &color), dock(), depot();
PlotModel service(const String &trade);
PlotModel field(const String &crop, const Color &bed, const Vector2 &size);
PlotModel star(bool of_top_level);
PlotModel wall_lamp(), road_post();

} // namespace plot_models
