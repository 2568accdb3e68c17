#pragma once

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/transform3d.hpp>

namespace engine {
class InstanceBuffer;
}

namespace godot {

// One mesh drawn many times in one call.
class MultiMesh : public Resource {
    GDCLASS(MultiMesh, Resource)

public:
    enum TransformFormat { TRANSFORM_2D, TRANSFORM_3D };

private:
    std::unique_ptr<engine::InstanceBuffer> instances;
    Ref<Mesh> mesh;
    TransformFormat transform_format = TRANSFORM_2D;
    int visible_count = -1;
    bool colors = false, custom_data = false;

protected:
    static void _bind_methods();

public:
    MultiMesh();
    ~MultiMesh() override;

    // Can't be changed while there are instances.
    void set_transform_format(TransformFormat format);
    TransformFormat get_transform_format() const { return transform_format; }
    void set_use_colors(bool on); // off: all instances are white
    bool is_using_colors() const { return colors; }
    void set_use_custom_data(bool on);
    bool is_using_custom_data() const { return custom_data; }

    void set_mesh(const Ref<Mesh> &new_mesh); // keeps the instances
    Ref<Mesh> get_mesh() const { return mesh; }
    // A different count clears all instances; cleared ones aren't drawn until they get a transform.
    void set_instance_count(int count);
    int get_instance_count() const;
    void set_visible_instance_count(int count); // draws only the first `count`; -1: all
    int get_visible_instance_count() const { return visible_count; }

    void set_instance_transform(int instance, const Transform3D &transform);
    Transform3D get_instance_transform(int instance) const;
    void set_instance_color(int instance, const Color &color); // multiplies the vertex colour
    Color get_instance_color(int instance) const;
    void set_instance_custom_data(int instance, const Color &data); // four floats for the shader, at full precision
    Color get_instance_custom_data(int instance) const;
    AABB get_aabb() const; // around all visible instances; always up to date

    engine::InstanceBuffer *_get_instances() const { return instances.get(); }
};

} // namespace godot
