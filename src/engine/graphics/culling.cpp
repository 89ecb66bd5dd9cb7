/*
 * Works out what one camera draws: its items, the lights that matter, and boxes and matrices for
 * shadows. `Fill` has to come first: it copies the parameters, builds the frustum, collects items
 * from renderers, transient meshes and other sources, then ranks the lights. The queries work on
 * what it left, and take a light as its position in `lights`. Shadow casters are looked for among
 * all registered renderers, not just the visible ones, since one outside the picture can still
 * throw a shadow into it.
 */
#include "engine/graphics/culling.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "engine/base/log.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/render_context.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/replacement_shader.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"

namespace engine {

// `maxLights`, `shadowDistance` and `meshError` don't come from the camera; they keep their
// defaults unless the caller changes them before `Fill`.
CullingParameters CullingParameters::Of(Camera& camera) {
    CullingParameters p;
    p.camera = &camera;
    p.view = camera.View();
    p.projection = camera.Projection();
    mat4 toWorld = glm::inverse(p.view);
    p.position = vec3(toWorld[3]);
    // The view looks down -z, so the third column of its inverse points backwards.
    p.forward = -Normalized(vec3(toWorld[2]));
    p.cullingMask = camera.cullingMask;
    p.layerDistances = camera.layerDistances;
    p.orthographic = camera.orthographic;
    p.farPlane = camera.farPlane;
    p.wanted = camera.wanted;
    p.blur = camera.blur;
    Rect pixels = camera.PixelRect();
    p.pixels = {pixels.width, pixels.height};
    return p;
}

// --- items -----------------------------------------------------------------------------------------------------------

template <class F>
static void AddGuarded(std::vector<DrawItem>& items, const Component& owner, F&& add) {
    // `add` may have appended some items before it threw. Cutting back to the old size drops those
    // and keeps what others added. Only exceptions derived from `std::exception` stop here.
    size_t before = items.size();
    try {
        add();
    } catch (const std::exception& error) {
        items.resize(before);
        Rendering::Current().Report(owner, error);
    }
}
void AddItemsOf(Renderer& renderer, const vec3& cameraPosition, std::vector<DrawItem>& items) {
    AddGuarded(items, renderer, [&] { renderer.AddItems(cameraPosition, items); });
}

// `metres` is the error allowed in the world; dividing by the object's largest axis scale turns it
// into the mesh's own units. With 0.02 metres and a scale of 2 the mesh may be off by 0.01. The
// scale is worked out at the first item that has a mesh, so objects without one don't pay for it.
void ChooseLevels(std::span<DrawItem> items, Renderer& renderer, float metres) {
    float scale = 0;
    for (DrawItem& item : items) {
        if (!item.mesh) continue;
        if (scale == 0) {
            const mat4& place = renderer.GetTransform().ToWorld();
            for (int axis = 0; axis < 3; ++axis) scale = std::max(scale, glm::length(vec3(place[axis])));
            // An object scaled to nothing would divide by zero; its items keep the ranges they
            // came with.
            if (!(scale > 0)) return;
        }
        const SubMesh& part = item.mesh->Part(item.part, metres / scale);
        item.first = part.firstIndex, item.count = part.indexCount;
    }
}

void CullingResults::Fill(RenderContext& context, const CullingParameters& wanted) {
    Rendering& rendering = context.GetWorld().Get<Rendering>();
    rendering_ = &rendering;
    parameters = wanted;
    set.Clear();
    castersOf_ = -1;
    // Clip space, drawn out until the wanted part fills it.
    const Rect& part = parameters.wanted;
    // The lower limit on the size prevents a division by zero. For the right half, x = 0.5 and
    // width = 0.5, the scale is 2 and the shift (1 - 1) * 2 - 1 = -1, so clip x from 0 to 1
    // becomes -1 to 1.
    vec2 wide = 1.0f / glm::max(vec2(part.width, part.height), vec2(1e-3f));
    mat4 crop(1);
    crop[0][0] = wide.x, crop[1][1] = wide.y;
    crop[3][0] = (1 - 2 * part.x) * wide.x - 1, crop[3][1] = (1 - 2 * part.y) * wide.y - 1;
    frustum = Frustum(crop * parameters.projection * parameters.view);
    uint32_t mask = uint32_t(parameters.cullingMask);
    auto* replacement = parameters.camera ? parameters.camera->Owner().GetComponent<ReplacementShader>() : nullptr;
    Transform* focus = parameters.camera ? parameters.camera->focus.Get() : nullptr;
    const float toFocus = focus ? glm::distance(focus->Position(), parameters.position) : 0;
    // Replacement goes first, so that `PrepareItems` sees the items as they will be drawn. The
    // number of infos is passed as the place where the new items begin.
    auto prepare = [&] {
        if (replacement && replacement->ActiveAndEnabled()) replacement->Replace(set.items, set.info.size());
        context.PrepareItems(set, parameters.position, parameters.forward, toFocus);
    };
    int64_t frame = rendering.drawnFrames_;
    const float pixel = parameters.Pixel(1) * parameters.meshError;
    auto& renderers = rendering.renderers_;
    for (size_t i = 0; i < renderers.size(); ++i) {
        Renderer* renderer = renderers[i];
        if (!renderer) continue;
        int layer = renderer->Owner().Layer() & 31;
        if (!(mask >> layer & 1)) continue;
        const Bounds& bounds = renderer->GetBounds();
        // Empty bounds can't be tested, so such a renderer skips both the frustum and the distance
        // check and is kept.
        if (!bounds.IsEmpty()) {
            if (!frustum.Intersects(bounds)) continue;
            float most = parameters.layerDistances[size_t(layer)];
            if (most > 0) {  // to the nearest point of the bounds: what is around the camera stays
                vec3 away = parameters.position - glm::clamp(parameters.position, bounds.min, bounds.max);
                if (glm::dot(away, away) > most * most) continue;
            }
        }
        // Several cameras may fill in one frame; the frame number keeps a renderer from entering
        // `seen_` twice.
        if (renderer->seen_ != frame) {
            renderer->seen_ = frame;
            rendering.seen_.push_back(renderer);
        }
        size_t first = set.items.size();
        AddItemsOf(*renderer, parameters.position, set.items);
        // `Pixel(1)` is the size at one metre and grows in proportion to distance in a perspective
        // view. An orthographic view has one size everywhere, hence the factor 1.
        float distance =
            parameters.orthographic || bounds.IsEmpty()
                ? 1
                : glm::distance(parameters.position, glm::clamp(parameters.position, bounds.min, bounds.max));
        constexpr float kFigures = 2;  // they never stand still, which hides as much again
        const bool figure = first < set.items.size() && set.items[first].pose;
        // If a pixel shows 0.002 metres at a distance of one, a `meshError` of 0.5 makes `pixel`
        // 0.001. At 20 metres that allows 0.02, and 0.04 for a figure. The first item alone
        // decides whether this is a figure.
        ChooseLevels(std::span(set.items).subspan(first), *renderer, pixel * distance * (figure ? kFigures : 1));
        prepare();
    }
    for (size_t i = 0; i < rendering.transientCount_; ++i) {
        auto& one = *rendering.transients_[i];
        Mesh* mesh = one.mesh.Get();
        // Transient meshes get no frustum test: the layer mask and, if set, the one camera they
        // are meant for decide.
        if (!mesh || !(mask >> (one.item.layer & 31) & 1) || (one.onlyOne && one.only != parameters.camera)) continue;
        gpu::GeometryId geometry = mesh->Gpu();
        if (!geometry || mesh->data.subMeshes.empty()) continue;
        const SubMesh& part = mesh->Part(one.part);
        DrawItem& item = set.items.emplace_back(one.item);
        item.geometry = geometry;
        item.first = part.firstIndex, item.count = part.indexCount;
        item.material = one.material.Get();
        // The item points into the transient's own storage, so the transient has to stay unchanged
        // for as long as this set is in use.
        if (!one.values.empty()) item.values = &one.values;
        if (!one.places.empty()) item.instances = &one.places;
    }
    if (parameters.camera)
        for (size_t i = 0; i < rendering.sources_.size(); ++i)
            AddGuarded(set.items, *parameters.camera,
                       [&] { rendering.sources_[i]->AddItems(*parameters.camera, parameters.pixels, set.items); });
    prepare();
    FillLights(rendering);
}

// --- lights ----------------------------------------------------------------------------------------------------------

void CullingResults::FillLights(Rendering& rendering) {
    // Ranks the lights by a rough influence and keeps the first `maxLights`. Baked lights and
    // local ones that are out of range of the view, too dark or without a range never enter the
    // ranking.
    found_.clear();
    for (Light* light : rendering.lights_) {
        vec4 color = light->FinalColor();
        float strength = std::max({color.r, color.g, color.b});
        if (light->baking == LightBaking::Baked) continue;
        const mat4& place = light->GetTransform().ToWorld();
        float influence = 1e30f;
        bool local = light->type != LightType::Directional;
        if (local && light->range <= 0) {
            if (!std::exchange(light->complained, true))
                Warn("{}: a light with a range of {} lights nothing; set \"range\"", light->Describe(), light->range);
            continue;
        }
        // One NaN or infinity among the summands makes the sum non-finite, so a single test covers
        // them. A NaN influence would break the ordering that `std::sort` relies on.
        if (!std::isfinite(strength + place[3].x + place[3].y + place[3].z + (local ? light->range : 0))) {
            if (!std::exchange(light->complained, true))
                Warn("{}: its colour, intensity, range or place is no number; it is left out", light->Describe());
            continue;
        }
        if (local) {
            constexpr float kDark = 0.003f;  // one that waits or has faded would still cost each pixel its share
            if (strength < kDark) continue;
            if (!frustum.Intersects(vec3(place[3]), light->range)) continue;
            float distance = std::max(glm::distance(vec3(place[3]), parameters.position), 1.0f);
            // A strength of 2 with a range of 10 at 5 metres gives 4. The distance counts as at
            // least 1, so a light right at the camera doesn't divide by zero. Directional lights
            // keep 1e30, which puts them in front.
            influence = strength * light->range / distance;
        }
        // The axes without scale, so that "forward" has length 1.
        mat4 toWorld = Placement(vec3(place[3]), light->GetTransform().Rotation(), vec3(1));
        // The influence is negated so that ascending order puts the strongest first. The running
        // number breaks ties, because `std::sort` isn't stable and equal lights could otherwise
        // swap places.
        found_.push_back({{-influence, found_.size()},
                          {light, light->type, color, toWorld, light->range, light->spotAngle, light->cullingMask,
                           light->importance}});
    }
    std::sort(found_.begin(), found_.end(), [](auto& a, auto& b) { return a.first < b.first; });
    lights.clear();
    for (auto& [order, light] : found_) {
        if (int(lights.size()) >= parameters.maxLights) break;
        lights.push_back(light);
    }
    // Each light starts with its own position as its number; whoever fills the shader arrays may
    // change that, and -1 takes a light out of `LightsOn`.
    lightIndexMap.resize(lights.size());
    for (size_t i = 0; i < lights.size(); ++i) lightIndexMap[i] = int(i);
}

// Keeps a short list sorted by strength while it walks the lights, without allocating. `most` may
// not exceed 4, the size of the local arrays. Returns how many entries of `indices` are set.
int CullingResults::LightsOn(const Bounds& bounds, int layer, int most, vec4& indices) const {
    float strengths[4];
    int chosen[4], count = 0;
    for (size_t i = 0; i < lights.size(); ++i) {
        if (lightIndexMap[i] < 0) continue;
        const VisibleLight& light = lights[i];
        if (!(uint32_t(light.cullingMask) >> (layer & 31) & 1)) continue;
        float strength = std::max({light.finalColor.r, light.finalColor.g, light.finalColor.b}) * light.importance;
        if (light.type != LightType::Directional) {
            vec3 place = light.Position(), away = place - glm::clamp(place, bounds.min, bounds.max);
            float square = glm::dot(away, away);
            if (square >= light.range * light.range) continue;
            // Distance is measured to the nearest point of the box, so a light inside it keeps its
            // full strength. Two metres away, a strength of 8 becomes 8 / (1 + 4) = 1.6.
            strength /= 1 + square;
        }
        int at = count;
        while (at > 0 && strengths[at - 1] < strength) --at;
        // A full list drops its weakest entry: with `most` 3 and strengths 5, 3, 1, a new 4 lands
        // at 1 and leaves 5, 4, 3. Equal strengths keep the order of `lights`.
        if (at >= most) continue;
        count = std::min(count + 1, most);
        for (int k = count - 1; k > at; --k) strengths[k] = strengths[k - 1], chosen[k] = chosen[k - 1];
        strengths[at] = strength, chosen[at] = lightIndexMap[i];
    }
    // Sorting by number gives objects under the same lights identical `indices`, whichever light
    // is stronger on each.
    for (int i = 1; i < count; ++i)  // the same lights are the same list
        for (int k = i; k > 0 && chosen[k - 1] > chosen[k]; --k) std::swap(chosen[k - 1], chosen[k]);
    for (int k = 0; k < 4; ++k) indices[k] = k < count ? float(chosen[k]) : -1;
    return count;
}

// --- shadows ---------------------------------------------------------------------------------------------------------

/// A sphere around the part of the view between two distances.
static vec4 SphereOfSlice(const CullingParameters& p, float from, float to) {
    // Corners are found in view space by undoing the projection at clip depths -1 and 1, then
    // sliding along each edge of the view to the wanted distances. Only the finished centre is
    // taken to the world.
    mat4 toView = glm::inverse(p.projection), toWorld = glm::inverse(p.view);
    vec3 corners[8];
    for (int i = 0; i < 4; ++i) {
        vec2 at(i & 1 ? 1 : -1, i & 2 ? 1 : -1);
        vec4 near4 = toView * vec4(at, -1, 1), far4 = toView * vec4(at, 1, 1);
        vec3 near = vec3(near4) / near4.w, far = vec3(far4) / far4.w;
        float depth = near.z - far.z;  // the view looks down -z
        auto point = [&](float distance) {
            return near + (far - near) * ((distance + near.z) / std::max(depth, 1e-6f));
        };
        corners[i] = point(from), corners[i + 4] = point(to);
    }
    vec3 a(0), b(0);
    for (int i = 0; i < 4; ++i) a += corners[i] * 0.25f, b += corners[i + 4] * 0.25f;
    // On the line between the two middles, as far from the near corners as from the far ones.
    float ra = glm::distance(a, corners[0]), rb = glm::distance(b, corners[4]), length = glm::distance(a, b);
    // Solves ra² + (t·length)² = rb² + ((1 - t)·length)² for t. With ra = 1, rb = 2 and length = 4
    // that is (16 + 4 - 1) / 32, about 0.59. Clamping keeps the centre inside the slice when the
    // far end is very wide.
    float t =
        length < 1e-6f ? 0 : std::clamp((length * length + rb * rb - ra * ra) / (2 * length * length), 0.0f, 1.0f);
    vec3 center = a + (b - a) * t;
    float radius = 0;
    for (vec3 corner : corners) radius = std::max(radius, glm::distance(center, corner));
    // A radius of 10.01 becomes 10.0625. Tiny numeric changes thus mostly leave the radius, and
    // with it the texel size, as it was.
    return vec4(vec3(toWorld * vec4(center, 1)),
                std::ceil(radius * 16) / 16);  // rounding doesn't make the texels breathe
}

bool CullingResults::ShadowCasterBounds(int index, Bounds& bounds) {
    if (index < 0 || size_t(index) >= lights.size() || !rendering_) return false;
    // The result is kept for one light, so asking for its splits one after another walks the
    // renderers once. `Fill` resets this; changes to the parameters in between aren't noticed for
    // the same light.
    if (castersOf_ != index) {
        castersOf_ = index;
        casters_ = Bounds::Empty();
        anyCasters_ = false;
        const VisibleLight& light = lights[size_t(index)];
        vec4 sphere = SphereOfSlice(parameters, 0, parameters.shadowDistance);
        vec3 towards = -light.Forward();
        for (Renderer* renderer : rendering_->renderers_) {
            if (!renderer || !renderer->castShadows) continue;
            int layer = renderer->Owner().Layer() & 31;
            if (!(uint32_t(parameters.cullingMask & light.cullingMask) >> layer & 1)) continue;
            const Bounds& box = renderer->GetBounds();
            if (box.IsEmpty()) continue;
            // Within the cylinder that the light sends through the sphere, and not behind it.
            vec3 center = box.Center(), way = center - vec3(sphere);
            // The box is treated as a sphere of half its diagonal, so the test may let through a
            // caster that just misses but doesn't lose one that hits.
            float radius = glm::length(box.Size()) * 0.5f + sphere.w, along = glm::dot(way, towards);
            // Only the part of the way that leads towards the light is removed. A caster far up
            // the light is then judged by its sideways distance, one behind the sphere by its full
            // distance.
            if (light.type == LightType::Directional) way -= towards * std::max(along, 0.0f);
            if (glm::dot(way, way) > radius * radius) continue;
            casters_.Add(box);
            anyCasters_ = true;
        }
    }
    bounds = casters_;
    return anyCasters_;
}

// Fits an orthographic view around the sphere of one slice and pulls its near plane back to the
// casters. On false, `view`, `projection` and `data` are left untouched.
bool CullingResults::DirectionalShadow(int index, int split, int count, vec3 ratios, int resolution, float nearPlane,
                                       mat4& view, mat4& projection, ShadowSplit& data, float margin) {
    if (index < 0 || size_t(index) >= lights.size() || lights[size_t(index)].type != LightType::Directional)
        return false;
    Bounds casters;
    if (!ShadowCasterBounds(index, casters)) return false;
    // Splits never run backwards; one that would is empty.
    float from = 0, to = 1;
    // With ratios 0.1, 0.3, 0.6 and four splits, split 1 runs from 0.1 to 0.3, which is 6 to 18
    // metres of a shadow distance of 60. The last split ends at 1 whatever its ratio.
    for (int i = 0; i <= split; ++i) {
        from = i == 0 ? 0 : to;
        to = i == count - 1 || i > 2 ? 1 : std::clamp(ratios[i], from, 1.0f);
    }
    if (to - from < 1e-4f) return false;
    vec4 sphere = SphereOfSlice(parameters, from * parameters.shadowDistance, to * parameters.shadowDistance);
    const VisibleLight& light = lights[size_t(index)];
    vec3 right = vec3(light.toWorld[0]), up = vec3(light.toWorld[1]), forward = light.Forward();
    if (margin > 0) {
        float most = sphere.w * (1 + margin);
        // The earlier split stays if the light hasn't turned and the new sphere, still without its
        // margin, fits inside with the rim to spare. The caller must therefore pass in the
        // matrices and `data` of the earlier call. The upper limit replaces a split that has
        // become too coarse: for radius 10 and margin 0.2, one of 14.4 or more.
        if (data.texel > 0 && data.forward == forward && data.sphere.w < most * 1.2f &&
            glm::distance(vec3(sphere), vec3(data.sphere)) + sphere.w + shadowRim * data.texel <= data.sphere.w)
            return true;
        sphere.w = most;
    }
    float texel = 2 * sphere.w / float(std::max(resolution, 1));
    vec3 center = vec3(sphere);
    // The centre moves in whole texels along the light's right and up axes: with texels of 0.1,
    // 3.27 becomes 3.3. Otherwise shadow edges would shimmer as the camera moves.
    float x = std::round(glm::dot(center, right) / texel) * texel, y = std::round(glm::dot(center, up) / texel) * texel;
    // The near plane stands before the first caster, the far one behind the sphere.
    float nearest = 3e38f, farthest = glm::dot(center, forward) + sphere.w;
    for (int i = 0; i < 8; ++i) {
        vec3 corner(i & 1 ? casters.max.x : casters.min.x, i & 2 ? casters.max.y : casters.min.y,
                    i & 4 ? casters.max.z : casters.min.z);
        nearest = std::min(nearest, glm::dot(corner, forward));
    }
    // With the centre at 50 along the light and a radius of 10, the sphere spans 40 to 60. A
    // caster corner at 25 pulls the start back to 25; without one in front it stays at 40. The
    // near distance then adds a gap.
    nearest = std::min(nearest, farthest - sphere.w * 2) - std::max(nearPlane, 0.01f);
    vec3 eye = right * x + up * y + forward * nearest;
    // The light may be gone since `Fill`; its stored axes stand in for its rotation.
    view = ViewMatrix(eye, light.light ? light.light->GetTransform().Rotation() : LookRotation(forward, up));
    projection = Orthographic(sphere.w, 1, 0, farthest - nearest);
    data = {sphere, projection * view, texel * float(count), forward};
    return true;
}
}  // namespace engine
