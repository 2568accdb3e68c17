#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class Viewport;

class Camera3D : public Node3D {
    GDCLASS(Camera3D, Node3D)

public:
    enum ProjectionType { PROJECTION_PERSPECTIVE, PROJECTION_ORTHOGONAL };
    enum KeepAspect { KEEP_WIDTH, KEEP_HEIGHT };

private:
    ProjectionType projection = PROJECTION_PERSPECTIVE;
    KeepAspect keep_aspect = KEEP_HEIGHT;
    float fov = 75; // degrees
    float size = 1;
    float near = 0.05f, far = 4000;
    bool wants_current = false; // becomes current on entering the tree

    Vector2 view_size() const; // size of the viewport's visible rectangle

protected:
    static void _bind_methods();
    void _notification(int what);

public:
    void set_projection(ProjectionType new_projection) { projection = new_projection; }
    ProjectionType get_projection() const { return projection; }
    void set_keep_aspect_mode(KeepAspect mode) { keep_aspect = mode; }
    KeepAspect get_keep_aspect_mode() const { return keep_aspect; }
    void set_fov(float degrees) { fov = degrees; }
    float get_fov() const { return fov; }
    void set_size(float metres) { size = metres; }
    float get_size() const { return size; }
    void set_near(float metres) { near = metres; }
    float get_near() const { return near; }
    void set_far(float metres) { far = metres; }
    float get_far() const { return far; }
    void set_perspective(float degrees, float near_m, float far_m);
    void set_orthogonal(float metres, float near_m, float far_m);

    void make_current();
    void clear_current(bool enable_next = true);
    void set_current(bool on);
    bool is_current() const;

    // Screen points, both given and returned, are in units of the viewport's visible rectangle.
    Vector3 project_ray_origin(const Vector2 &screen_point) const;
    Vector3 project_ray_normal(const Vector2 &screen_point) const;
    Vector3 project_local_ray_normal(const Vector2 &screen_point) const;
    Vector2 unproject_position(const Vector3 &world_point) const; // valid only for points in front of the camera
    bool is_position_behind(const Vector3 &world_point) const;

    // Near, far, left, top, right, bottom; in world space, with normals that point outward.
    TypedArray<Plane> get_frustum() const;
    bool is_position_in_frustum(const Vector3 &world_point) const;

    Transform3D get_camera_transform() const; // the global transform without its scale
    // Half the width and height of the visible area; for a perspective camera, measured one metre in front of it.
    Vector2 _get_half_extents(float aspect) const;
    void _get_frustum_planes(Plane (&planes)[6], float aspect) const;
};

} // namespace godot
