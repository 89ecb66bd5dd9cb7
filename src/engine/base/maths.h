#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

/// The rules of our world as functions over GLM's types: left-handed, y up, z forward; yaw +90 degrees turns +z to +x;
/// Euler angles are degrees (pitch x, yaw y, roll z), applied roll, pitch, yaw, and read back in [0, 360).
namespace engine {

using glm::mat4;
using glm::quat;  // (w, x, y, z) in the constructor
using glm::vec2;
using glm::vec3;
using glm::vec4;

struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    friend bool operator==(const Color&, const Color&) = default;
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    bool Contains(vec2 p) const { return p.x >= x && p.x < x + width && p.y >= y && p.y < y + height; }
    friend bool operator==(const Rect&, const Rect&) = default;
};

/// An axis-aligned box; `Empty()` has no point and grows by `Add`.
struct Bounds {
    vec3 min{0}, max{0};
    static Bounds Empty() { return {vec3(3.4e38f), vec3(-3.4e38f)}; }
    bool IsEmpty() const { return min.x > max.x; }
    vec3 Center() const { return (min + max) * 0.5f; }
    vec3 Size() const { return max - min; }
    void Add(vec3 point);
    void Add(const Bounds& other);
    bool Contains(vec3 point) const;
    bool Intersects(const Bounds& other) const;
    Bounds Moved(const mat4& by) const;
};

constexpr float pi = 3.14159265358979f;
constexpr quat identity{1, 0, 0, 0};

quat FromEuler(vec3 degrees);
vec3 ToEuler(const quat& turn);
/// The turn that brings +z to `forward` and keeps `up` as far as it can; no turn for a zero direction.
quat LookRotation(vec3 forward, vec3 up = {0, 1, 0});
/// The shortest turn from one direction to another.
quat FromTo(vec3 from, vec3 to);
quat AngleAxis(float degrees, vec3 axis);
/// Degrees between two turns, 0 to 180.
float Angle(const quat& a, const quat& b);
quat RotateTowards(const quat& from, const quat& to, float maxDegrees);
/// Normalised linear and spherical interpolation, the shorter way, with the fraction held to 0..1.
quat Lerp(const quat& a, const quat& b, float t);
quat Slerp(const quat& a, const quat& b, float t);

vec3 Lerp(vec3 a, vec3 b, float t);  // fraction held to 0..1
float Lerp(float a, float b, float t);
/// Direction turns, length changes evenly.
vec3 Slerp(vec3 a, vec3 b, float t);
/// Zero for vectors shorter than 1e-5.
vec3 Normalized(vec3 v);
/// Degrees, 0 to 180; 0 when one of them is zero.
float Angle(vec3 a, vec3 b);
float SignedAngle(vec3 a, vec3 b, vec3 axis);
vec3 MoveTowards(vec3 from, vec3 to, float maxDistance);
float MoveTowards(float from, float to, float maxStep);
vec3 ProjectOnPlane(vec3 v, vec3 normal);
/// Critically damped: moves towards the target as a spring without overshoot.
vec3 SmoothDamp(vec3 current, vec3 target, vec3& velocity, float smoothTime, float maxSpeed, float seconds);
float SmoothDamp(float current, float target, float& velocity, float smoothTime, float maxSpeed, float seconds);
/// Equal for the game: less than 1e-5 apart.
bool Near(vec3 a, vec3 b);

mat4 Placement(vec3 position, const quat& turn, vec3 scale);
void Decompose(const mat4& matrix, vec3& position, quat& turn, vec3& scale);
/// Clip space as in OpenGL (depth -1 to 1); the camera looks along its +z.
mat4 Perspective(float verticalDegrees, float aspect, float near, float far);
mat4 Orthographic(float halfHeight, float aspect, float near, float far);
/// World to camera space, looking down -z there.
mat4 ViewMatrix(vec3 position, const quat& turn);
}  // namespace engine
