/*
 * Computes boxes, turns, steps of motion and camera matrices in functions that share no state.
 * Directions go through `Normalized`, whose zero result for tiny vectors is tested by the
 * functions that build turns, so they return no turn instead of dividing by zero. Interpolation
 * holds its fraction to 0..1. `ViewMatrix` flips z, and both projections count on that.
 */
#include "engine/base/maths.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/matrix.hpp>

namespace engine {

void Bounds::Add(vec3 p) {
    min = glm::min(min, p), max = glm::max(max, p);
}
void Bounds::Add(const Bounds& other) {
    // An empty box has its corners at plus and minus 3.4e38; adding them would stretch this one
    // over everything.
    if (!other.IsEmpty()) Add(other.min), Add(other.max);
}
bool Bounds::Contains(vec3 p) const {
    return p.x >= min.x && p.y >= min.y && p.z >= min.z && p.x <= max.x && p.y <= max.y && p.z <= max.z;
}
// Boxes that only touch count as intersecting.
bool Bounds::Intersects(const Bounds& o) const {
    return min.x <= o.max.x && max.x >= o.min.x && min.y <= o.max.y && max.y >= o.min.y && min.z <= o.max.z &&
           max.z >= o.min.z;
}
// Gives the upright box around the turned one: each half size adds its share to each world axis by
// absolute value. A cube of size 2 turned 45 degrees about y reaches 0.707 + 0.707 = 1.414 along x
// and z. An empty box is returned early, as its size would overflow.
Bounds Bounds::Moved(const mat4& by) const {
    if (IsEmpty()) return *this;
    vec3 center = vec3(by * vec4(Center(), 1)), half = Size() * 0.5f;
    vec3 reach = glm::abs(vec3(by[0])) * half.x + glm::abs(vec3(by[1])) * half.y + glm::abs(vec3(by[2])) * half.z;
    return {center - reach, center + reach};
}

quat AngleAxis(float degrees, vec3 axis) {
    axis = Normalized(axis);
    // Half the angle in radians, as a quaternion needs it: 90 degrees give pi / 4.
    float half = degrees * pi / 360;
    return axis == vec3(0) ? identity : quat(std::cos(half), axis * std::sin(half));
}

quat FromEuler(vec3 d) {
    return AngleAxis(d.y, {0, 1, 0}) * AngleAxis(d.x, {1, 0, 0}) * AngleAxis(d.z, {0, 0, 1});
}

vec3 ToEuler(const quat& turn) {
    glm::mat3 m = glm::mat3_cast(glm::normalize(turn));
    // m = Ry * Rx * Rz; its last column is (sin y cos x, -sin x, cos y cos x).
    float sine = std::clamp(-m[2][1], -1.0f, 1.0f);
    vec3 radians;
    radians.x = std::asin(sine);
    // Within about 0.26 degrees of straight up or down, cos x is too small to divide yaw from
    // roll. The other branch gives the whole turn to yaw: (90, 0, 30) reads back as about (90,
    // 330, 0).
    if (std::abs(sine) < 0.99999f) {
        radians.y = std::atan2(m[2][0], m[2][2]);
        radians.z = std::atan2(m[0][1], m[1][1]);
    } else {  // looking straight up or down: yaw and roll are one turn
        radians.y = std::atan2(-m[0][2], m[0][0]);
        radians.z = 0;
    }
    vec3 degrees = radians * (180 / pi);
    for (int i = 0; i < 3; ++i) {
        // Clears rounding noise, then brings -90 to 270. The last test is needed because -0.000012
        // + 360 rounds to 360 in a float, which must read as 0.
        if (std::abs(degrees[i]) < 1e-5f) degrees[i] = 0;
        if (degrees[i] < 0) degrees[i] += 360;
        if (degrees[i] >= 360) degrees[i] -= 360;
    }
    return degrees;
}

quat LookRotation(vec3 forward, vec3 up) {
    vec3 z = Normalized(forward);
    if (z == vec3(0)) return identity;
    vec3 x = Normalized(glm::cross(up, z));
    // `up` is zero or parallel to the view. The substitute keeps x at +x when looking straight up
    // or down, which agrees with a pitch of -90 or 90 without yaw.
    if (x == vec3(0)) x = Normalized(glm::cross(std::abs(z.y) > 0.9f ? vec3(0, 0, -z.y) : vec3(0, 1, 0), z));
    return glm::normalize(glm::quat_cast(glm::mat3(x, glm::cross(z, x), z)));
}

quat FromTo(vec3 from, vec3 to) {
    from = Normalized(from), to = Normalized(to);
    if (from == vec3(0) || to == vec3(0)) return identity;
    float cosine = glm::dot(from, to);
    // For opposite directions the formula below comes to zero, so half a turn about some axis
    // square to `from` is taken; y serves where `from` lies along x.
    if (cosine < -0.999999f) {
        vec3 axis = glm::cross(vec3(1, 0, 0), from);
        if (glm::dot(axis, axis) < 1e-6f) axis = glm::cross(vec3(0, 1, 0), from);
        return AngleAxis(180, axis);
    }
    // Normalising (1 + cos, cross product) halves the angle without trigonometry: at 90 degrees
    // (1, axis) becomes (0.707, 0.707 axis).
    return glm::normalize(quat(1 + cosine, glm::cross(from, to)));
}

float Angle(const quat& a, const quat& b) {
    // The sign is dropped since q and -q are the same turn. Below, turns less than about 0.16
    // degrees apart count as equal, where acos would mostly return rounding noise.
    float cosine = std::min(std::abs(glm::dot(a, b)), 1.0f);
    return cosine > 1 - 1e-6f ? 0 : std::acos(cosine) * 2 * 180 / pi;
}
quat RotateTowards(const quat& from, const quat& to, float maxDegrees) {
    float angle = Angle(from, to);
    // With 90 degrees to go and 30 allowed, it goes a third of the way.
    return angle <= maxDegrees || angle == 0 ? to : Slerp(from, to, maxDegrees / angle);
}
quat Lerp(const quat& a, const quat& b, float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    return glm::normalize(a * (1 - t) + (glm::dot(a, b) < 0 ? -b : b) * t);
}
quat Slerp(const quat& a, const quat& b, float t) {
    // glm::slerp picks the shorter way itself, so the sign test of `Lerp` isn't needed here.
    return glm::slerp(a, b, std::clamp(t, 0.0f, 1.0f));
}

vec3 Lerp(vec3 a, vec3 b, float t) {
    return a + (b - a) * std::clamp(t, 0.0f, 1.0f);
}
float Lerp(float a, float b, float t) {
    return a + (b - a) * std::clamp(t, 0.0f, 1.0f);
}
vec3 Slerp(vec3 a, vec3 b, float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    float la = glm::length(a), lb = glm::length(b);
    if (la < 1e-5f || lb < 1e-5f) return Lerp(a, b, t);
    // Turns the unit direction and scales it separately: from (2, 0, 0) to (0, 4, 0) at 0.5 gives
    // length 3 at 45 degrees.
    return Slerp(identity, FromTo(a, b), t) * (a / la) * Lerp(la, lb, t);
}
vec3 Normalized(vec3 v) {
    float length = glm::length(v);
    return length > 1e-5f ? v / length : vec3(0);
}
float Angle(vec3 a, vec3 b) {
    float lengths = std::sqrt(glm::dot(a, a) * glm::dot(b, b));
    // Rounding can push the quotient just past 1, where acos would return NaN.
    return lengths < 1e-15f ? 0 : std::acos(std::clamp(glm::dot(a, b) / lengths, -1.0f, 1.0f)) * 180 / pi;
}
float SignedAngle(vec3 a, vec3 b, vec3 axis) {
    // Positive when the turn from a to b runs about `axis`: from +z to +x about +y is +90.
    return glm::dot(axis, glm::cross(a, b)) < 0 ? -Angle(a, b) : Angle(a, b);
}
vec3 MoveTowards(vec3 from, vec3 to, float maxDistance) {
    vec3 way = to - from;
    float length = glm::length(way);
    return length <= maxDistance || length == 0 ? to : from + way / length * maxDistance;
}
float MoveTowards(float from, float to, float maxStep) {
    return std::abs(to - from) <= maxStep ? to : from + std::copysign(maxStep, to - from);
}
vec3 ProjectOnPlane(vec3 v, vec3 normal) {
    float square = glm::dot(normal, normal);
    // Dividing by the square lets `normal` have any length.
    return square < 1e-15f ? v : v - normal * (glm::dot(v, normal) / square);
}

// `velocity` is the state between calls, so the caller passes the same variable each frame.
vec3 SmoothDamp(vec3 current, vec3 target, vec3& velocity, float smoothTime, float maxSpeed, float seconds) {
    if (seconds <= 0) return current;
    smoothTime = std::max(0.0001f, smoothTime);
    float omega = 2 / smoothTime, x = omega * seconds;
    // Approximates e to the power -x: for x = 1 it gives 1 / 2.715 = 0.368.
    float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
    vec3 way = current - target;
    float limit = maxSpeed * smoothTime, length = glm::length(way);
    if (length > limit) way *= limit / length;
    vec3 from = current - way, step = (velocity + way * omega) * seconds;
    velocity = (velocity - step * omega) * decay;
    vec3 result = from + (way + step) * decay;
    // The step went past the target: stop on it, at rest.
    if (glm::dot(target - current, result - target) > 0) result = target, velocity = vec3(0);
    return result;
}
float SmoothDamp(float current, float target, float& velocity, float smoothTime, float maxSpeed, float seconds) {
    vec3 speed(velocity, 0, 0);
    float result = SmoothDamp(vec3(current, 0, 0), vec3(target, 0, 0), speed, smoothTime, maxSpeed, seconds).x;
    velocity = speed.x;
    return result;
}
bool Near(vec3 a, vec3 b) {
    return glm::dot(a - b, a - b) < 1e-10f;
}

mat4 Placement(vec3 position, const quat& turn, vec3 scale) {
    glm::mat3 m = glm::mat3_cast(turn);
    return mat4(vec4(m[0] * scale.x, 0), vec4(m[1] * scale.y, 0), vec4(m[2] * scale.z, 0), vec4(position, 1));
}
void Decompose(const mat4& matrix, vec3& position, quat& turn, vec3& scale) {
    position = vec3(matrix[3]);
    glm::mat3 m(matrix);
    scale = {glm::length(m[0]), glm::length(m[1]), glm::length(m[2])};
    // A mirrored matrix doesn't tell which axis was mirrored, so x takes the sign: scale (1, -1,
    // 1) comes back as (-1, 1, 1) with half a turn about z.
    if (glm::determinant(m) < 0) scale.x = -scale.x;
    // An axis scaled to zero has no direction left; a unit axis replaces it to avoid dividing by
    // zero.
    for (int i = 0; i < 3; ++i) m[i] = scale[i] != 0 ? m[i] / scale[i] : vec3(i == 0, i == 1, i == 2);
    turn = glm::normalize(glm::quat_cast(m));
}
mat4 Perspective(float degrees, float aspect, float near, float far) {
    float f = 1 / std::tan(degrees * pi / 360);
    mat4 m(0);
    m[0][0] = f / aspect, m[1][1] = f;
    // Puts -z into w for the division. With near 1 and far 3, z = -1 comes out at depth -1 and z =
    // -3 at 1.
    m[2][2] = (far + near) / (near - far), m[2][3] = -1;
    m[3][2] = 2 * far * near / (near - far);
    return m;
}
mat4 Orthographic(float halfHeight, float aspect, float near, float far) {
    mat4 m(1);
    m[0][0] = 1 / (halfHeight * aspect), m[1][1] = 1 / halfHeight;
    m[2][2] = -2 / (far - near), m[3][2] = -(far + near) / (far - near);
    return m;
}
mat4 ViewMatrix(vec3 position, const quat& turn) {
    mat4 flip(1);
    flip[2][2] = -1;
    // Scale is left at 1, so the camera's own scale can't change the picture. For an unturned
    // camera at the origin (0, 0, 5) becomes (0, 0, -5).
    return flip * glm::inverse(Placement(position, turn, vec3(1)));
}
}  // namespace engine
