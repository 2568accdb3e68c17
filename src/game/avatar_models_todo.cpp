#include "src/game/avatar_models.h"

// Not written yet.

const Vector2i &AvatarModels::ICON() {
    static const Vector2i value(192, 192);
    return value;
}
const Vector3 &AvatarModels::VIEW() {
    static const Vector3 value(-0.2, 0.08, -1);
    return value;
}
const Array &AvatarModels::SKIN() {
    static const Array value;
    return value;
}
const Array &AvatarModels::PRESETS() {
    static const Array value;
    return value;
}
Dictionary AvatarModels::preset(const String &id) { return {}; }
Node3D *AvatarModels::bust(const Dictionary &look) { return memnew(Node3D); }
void AvatarModels::_face(Node3D *head, const Color &skin, const Color &hair, bool girl, const Dictionary &look) {}
void AvatarModels::_hair_cap(Node3D *head, const Color &hair, bool fringe) {}
void AvatarModels::_curls(Node3D *parent, const Color &color, int count, float radius, float size, bool full) {}
void AvatarModels::_hijab(Node3D *head, Node3D *root, const Color &scarf) {}
MeshInstance3D *AvatarModels::_ring(float inner, float outer, const Color &color, const Vector3 &pos, Node3D *parent) {
    MeshInstance3D *made = memnew(MeshInstance3D);
    parent->add_child(made);
    return made;
}
