#pragma once

#include "src/game/decor.h"
#include "src/game/models/kit/merging.h"
#include "src/mowstead.h"
#include "tests/src/game/game_fixture.h"

#include <memory>

// Builds models without drawing them. Nothing that is baked outlives a test.
class ModelsTest : public GameTest {
protected:
    void SetUp() override {
        GameTest::SetUp();
        model = memnew(Node3D);
    }
    void TearDown() override {
        memdelete(model);
        Models::sync_poses(); // forgets animals that are gone
        Mowstead::release_poses();
        statics_decor();
        GameTest::TearDown();
    }

    Node3D *model = nullptr; // parts of a test go here

    struct Free {
        void operator()(Node3D *node) const { memdelete(node); }
    };
    using Owned = std::unique_ptr<Node3D, Free>;

    static AABB bounds(Node3D *root) {
        AABB all;
        bool any = false;
        for (const MeshInstance3D *part : mesh_parts(root)) {
            const AABB own = transform_below(part, root).xform(part->get_mesh()->get_aabb());
            all = any ? all.merge(own) : own;
            any = true;
        }
        return all;
    }
    // Children that aren't mere parts, as "Name x y z".
    static std::string joints(const Node3D *root) {
        std::string names;
        for (int64_t i = 0; i < root->get_child_count(); i++) {
            const Node3D *child = Object::cast_to<Node3D>(root->get_child(i));
            if (Object::cast_to<MeshInstance3D>(child)) continue;
            char line[80];
            const Vector3 at = child->get_position();
            std::snprintf(line, sizeof line, "%s%s %g %g %g", names.empty() ? "" : ", ",
                          text_of(String(child->get_name())).c_str(), at.x, at.y, at.z);
            names += line;
        }
        return names;
    }

    template <typename T> static Ref<T> shape(const MeshInstance3D *part) { return part->get_mesh(); }

    // Every triangle is seen from the side that its normals point to.
    static void expect_faces_outside(const Ref<Mesh> &mesh) {
        const Array arrays = mesh->surface_get_arrays(0);
        const PackedVector3Array at = arrays[Mesh::ARRAY_VERTEX], normals = arrays[Mesh::ARRAY_NORMAL];
        const PackedInt32Array index = arrays[Mesh::ARRAY_INDEX];
        int inside = 0;
        for (int64_t i = 0; i + 2 < index.size(); i += 3) {
            const int a = index[i], b = index[i + 1], c = index[i + 2];
            const Vector3 face = (at[c] - at[a]).cross(at[b] - at[a]);
            inside += face.dot(normals[a] + normals[b] + normals[c]) < 0;
        }
        EXPECT_EQ(inside, 0) << "of " << index.size() / 3 << " triangles";
    }
};

inline PackedVector3Array places(const Ref<Mesh> &mesh) { return mesh->surface_get_arrays(0)[Mesh::ARRAY_VERTEX]; }

inline void expect_near(const Vector3 &is, const Vector3 &wanted, float tolerance = 1e-5f) {
    EXPECT_LE(is.distance_to(wanted), tolerance) << text_of(String(is)) << " is not " << text_of(String(wanted));
}
