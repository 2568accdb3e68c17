#include <engine/render/viewport_render.h>

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <algorithm>

using engine::ViewportRender;

namespace godot {

// All cameras in the tree, in the order in which they entered it.
static std::vector<Camera3D *> &cameras() {
    static auto &cameras = *new std::vector<Camera3D *>;
    return cameras;
}

void Camera3D::_notification(int what) {
    if (what == NOTIFICATION_ENTER_TREE) {
        cameras().push_back(this);
        ViewportRender &render = ViewportRender::of(get_viewport());
        if (!render.camera || wants_current) render.camera = this;
    } else if (what == NOTIFICATION_EXIT_TREE) {
        wants_current = is_current();
        clear_current();
        cameras().erase(std::find(cameras().begin(), cameras().end(), this));
    }
}

void Camera3D::make_current() {
    wants_current = true;
    if (is_inside_tree()) ViewportRender::of(get_viewport()).camera = this;
}

void Camera3D::clear_current(bool enable_next) {
    if (!is_inside_tree()) {
        wants_current = false;
        return;
    }
    for (ViewportRender *render : ViewportRender::all()) {
        if (render->camera != this) continue;
        render->camera = nullptr;
        for (Camera3D *other : cameras())
            if (enable_next && !render->camera && other != this && other->get_viewport() == render->viewport)
                render->camera = other;
    }
}

void Camera3D::set_current(bool on) { on ? make_current() : clear_current(); }

bool Camera3D::is_current() const {
    return is_inside_tree() ? ViewportRender::of(get_viewport()).camera == this : wants_current;
}

void Camera3D::set_perspective(float degrees, float near_m, float far_m) {
    projection = PROJECTION_PERSPECTIVE;
    fov = degrees;
    near = near_m;
    far = far_m;
}

void Camera3D::set_orthogonal(float metres, float near_m, float far_m) {
    projection = PROJECTION_ORTHOGONAL;
    size = metres;
    near = near_m;
    far = far_m;
}

Vector2 Camera3D::view_size() const {
    Vector2 units = is_inside_tree() ? get_viewport()->get_visible_rect().size : Vector2();
    return units.x > 0 && units.y > 0 ? units : Vector2(1, 1);
}

Transform3D Camera3D::get_camera_transform() const { return get_global_transform().orthonormalized(); }

Vector2 Camera3D::_get_half_extents(float aspect) const {
    float kept = projection == PROJECTION_ORTHOGONAL ? size * 0.5f : float(Math::tan(Math::deg_to_rad(fov) * 0.5));
    return keep_aspect == KEEP_HEIGHT ? Vector2(kept * aspect, kept) : Vector2(kept, kept / aspect);
}

Vector3 Camera3D::project_local_ray_normal(const Vector2 &screen_point) const {
    if (projection == PROJECTION_ORTHOGONAL) return Vector3(0, 0, -1);
    Vector2 units = view_size(), half = _get_half_extents(units.x / units.y);
    return Vector3((screen_point.x / units.x * 2 - 1) * half.x, (1 - screen_point.y / units.y * 2) * half.y, -1)
        .normalized();
}

Vector3 Camera3D::project_ray_normal(const Vector2 &screen_point) const {
    return get_camera_transform().basis.xform(project_local_ray_normal(screen_point)).normalized();
}

Vector3 Camera3D::project_ray_origin(const Vector2 &screen_point) const {
    Transform3D place = get_camera_transform();
    if (projection == PROJECTION_PERSPECTIVE) return place.origin;
    Vector2 units = view_size(), half = _get_half_extents(units.x / units.y);
    return place.xform(
        Vector3((screen_point.x / units.x * 2 - 1) * half.x, (1 - screen_point.y / units.y * 2) * half.y, -near));
}

Vector2 Camera3D::unproject_position(const Vector3 &world_point) const {
    Vector2 units = view_size(), half = _get_half_extents(units.x / units.y);
    Vector3 local = get_camera_transform().inverse().xform(world_point);
    float away = projection == PROJECTION_ORTHOGONAL ? 1 : -local.z;
    if (away == 0) away = 1e-6f;
    return Vector2((local.x / (away * half.x) + 1) * 0.5f * units.x, (1 - local.y / (away * half.y)) * 0.5f * units.y);
}

bool Camera3D::is_position_behind(const Vector3 &world_point) const {
    return get_camera_transform().inverse().xform(world_point).z > -near;
}

void Camera3D::_get_frustum_planes(Plane (&planes)[6], float aspect) const {
    Transform3D place = get_camera_transform();
    Vector2 half = _get_half_extents(aspect);
    bool flat = projection == PROJECTION_ORTHOGONAL;
    Vector3 ahead = -place.basis.get_column(2), right = place.basis.get_column(0), up = place.basis.get_column(1);
    planes[0] = Plane(-ahead, place.origin + ahead * near);
    planes[1] = Plane(ahead, place.origin + ahead * far);
    const Vector3 sides[4] = {-right, up, right, -up};
    for (int i = 0; i < 4; i++) {
        float reach = i % 2 ? half.y : half.x;
        planes[2 + i] = flat ? Plane(sides[i], place.origin + sides[i] * reach)
                             : Plane((sides[i] - ahead * reach).normalized(), place.origin);
    }
}

TypedArray<Plane> Camera3D::get_frustum() const {
    Vector2 units = view_size();
    Plane planes[6];
    _get_frustum_planes(planes, units.x / units.y);
    TypedArray<Plane> list;
    for (const Plane &plane : planes) list.push_back(plane);
    return list;
}

bool Camera3D::is_position_in_frustum(const Vector3 &world_point) const {
    Vector2 units = view_size();
    Plane planes[6];
    _get_frustum_planes(planes, units.x / units.y);
    for (const Plane &plane : planes)
        if (plane.is_point_over(world_point)) return false;
    return true;
}

void Camera3D::_bind_methods() {
    BIND_PROPERTY(Camera3D, projection);
    BIND_PROPERTY_AS(Camera3D, "keep_aspect", set_keep_aspect_mode, get_keep_aspect_mode);
    BIND_PROPERTY(Camera3D, fov);
    BIND_PROPERTY(Camera3D, size);
    BIND_PROPERTY(Camera3D, near);
    BIND_PROPERTY(Camera3D, far);
    BIND_BOOL_PROPERTY(Camera3D, current);
    ClassDB::bind_method(D_METHOD("make_current"), &Camera3D::make_current);
    ClassDB::bind_method(D_METHOD("project_ray_origin", "screen_point"), &Camera3D::project_ray_origin);
    ClassDB::bind_method(D_METHOD("project_ray_normal", "screen_point"), &Camera3D::project_ray_normal);
    ClassDB::bind_method(D_METHOD("unproject_position", "world_point"), &Camera3D::unproject_position);
    ClassDB::bind_method(D_METHOD("is_position_behind", "world_point"), &Camera3D::is_position_behind);
    ClassDB::bind_method(D_METHOD("is_position_in_frustum", "world_point"), &Camera3D::is_position_in_frustum);
    ClassDB::bind_method(D_METHOD("get_frustum"), &Camera3D::get_frustum);
}

} // namespace godot
