#include "src/game/models.h"

// Not written yet.

// models/primitives.cpp

const String &Models::PRIMS_FILE() {
    static const String value;
    return value;
}
Array Models::_arrays(const Ref<Mesh> &mesh) { return {}; }
String Models::_prim_key(PrimitiveMesh *mesh) { return {}; }
void Models::dump_prims() {}

// models/baking.cpp

MeshInstance3D *Models::baked(const String &key, const Callable &builder, bool shadows, bool plain) {
    return memnew(MeshInstance3D);
}
Node3D *Models::flatten(Node3D *node, const String &key, bool shadows, bool plain) { return memnew(Node3D); }
MeshInstance3D *Models::bake_node(Node3D *node) { return memnew(MeshInstance3D); }
Ref<ArrayMesh> Models::bake_mesh(Node3D *node) { return {}; }
Ref<ArrayMesh> Models::bake_list(Node3D *root, const Array &parts, float ao, int cells) { return {}; }
Ref<ShaderMaterial> Models::vc_mat(bool snowy) { return {}; }
Ref<StandardMaterial3D> Models::vc_plain() { return {}; }
const Array &Models::AO_KEYS() {
    static const Array value;
    return value;
}
float Models::_ao(const String &key) { return 0; }
int Models::_cells(const String &key) { return 0; }

// models/reducers.cpp

void Models::thin(Node3D *root, float smallest) {}
void Models::lowpoly(const Ref<Mesh> &mesh) {}
void Models::_repeat_detail(Node3D *root) {}
void Models::_field_detail(Node3D *root) {}
void Models::show_nearest(const Array &nodes, const Vector3 &pos, float radius, int count, bool by_parent) {}

// models/rigs.cpp

Node3D *Models::rig(const String &key, const Callable &builder) { return memnew(Node3D); }
Node3D *Models::rig_single(const String &key, const Callable &builder) { return memnew(Node3D); }
Ref<Mesh> Models::rig_mesh(const String &key, const Callable &builder) { return {}; }
Ref<ArrayMesh> Models::_bake_animal(MeshInstance3D *body, const Array &joints) { return {}; }
void Models::sync_poses() {}

// models/people.cpp

Node3D *Models::person(const Dictionary &look) { return memnew(Node3D); }
Node3D *Models::person_baked(const Dictionary &look) { return memnew(Node3D); }
Node3D *Models::person_rigged(const Dictionary &look) { return memnew(Node3D); }
void Models::_accessory(const String &name, Node3D *head) {}
Ref<ArrayMesh> Models::_bake_rig(Node3D *body, const Array &meshes, const Array &limbs) { return {}; }

// models/people_animation.cpp

void Models::animate_hd(const Array &parts, const Array &knees, const Array &elbows, float phase, float amount,
                        bool carrying, float dt) {}
void Models::animate_parts(const Array &parts, float phase, float amount, bool carrying) {}
void Models::mark_pose(Node3D *body) {}

void PrimStore::_bind_methods() {}
