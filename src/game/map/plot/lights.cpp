#include "src/game/map_plot.h"

#include "src/game/map/plot/layout.h"
#include "src/game/scatter.h"
#include "src/game/services.h"
#include "src/game/sky.h"
#include "src/game/world.h"

#include <godot_cpp/classes/quad_mesh.hpp>
#include <godot_cpp/classes/sphere_mesh.hpp>

static Ref<Mesh> bulb_mesh() {
    Ref<SphereMesh> bulb;
    bulb.instantiate();
    bulb->set_radius(.08f);
    bulb->set_height(.18f);
    bulb->set_radial_segments(8);
    bulb->set_rings(4);
    return bulb;
}

void MapPlot::_build_lights(const PlotLayout &layout) {
    _spots_out();
    halos = nullptr;
    if (layout.lamps.empty()) return;
    lamp_manager = world->services;
    std::vector<Transform3D> bulbs, discs;
    for (const PlotLayout::Lamp &lamp : layout.lamps) {
        bulbs.push_back(map_place(lamp.at));
        discs.push_back(map_place(lamp.at, 0, Vector3(1, 1, 1) * lamp.size.halo));
        world->services->light_spots.push_back({this, lamp.at, lamp.size.range, lamp.size.spot});
    }
    scatter(extras, bulb_mesh(), world->sky->lamp_glow, bulbs);
    halos = scatter(extras, memnew(QuadMesh), world->services->_halo_mat(), discs);
    _switch_halos();
}

void MapPlot::_switch_halos() {
    if (halos) halos->set_visible(world->sky->dark > measures::LAMPS_ON_DARK);
}

void MapPlot::_spots_out() {
    if (!lamp_manager) return;
    std::erase_if(lamp_manager->light_spots,
                  [this](const FarmServices::LightSpot &spot) { return spot.owner == this; });
}
