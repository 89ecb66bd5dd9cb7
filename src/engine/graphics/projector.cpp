/*
 * Draws things in the projector's view a second time with its material. While enabled it is
 * registered as a source of the world's Rendering. AddItems appends changed copies behind the
 * items it finds, so only what is in the list by then can receive the picture. The copies point
 * into values_, whose tables the next AddItems fills anew; they must be drawn before that.
 */
#include "engine/graphics/projector.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/graphics/camera.h"
#include "engine/graphics/culling.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

static constexpr int kLastReceiver = 2500;  // what is transparent shows what lies behind it

void Projector::WhenEnabled() {
    GetWorld().Get<Rendering>().AddSource(*this);
}
void Projector::WhenDisabled() {
    GetWorld().Get<Rendering>().RemoveSource(*this);
}

mat4 Projector::ToClip() const {
    const mat4 lens = orthographic ? Orthographic(orthographicSize, aspectRatio, nearPlane, farPlane)
                                   : Perspective(fieldOfView, aspectRatio, nearPlane, farPlane);
    return lens * ViewMatrix(GetTransform().Position(), GetTransform().Rotation());
}
mat4 Projector::ToPicture() const {
    // The rightmost matrix acts first: halving and then adding 0.5 turns the clip range -1 to 1
    // into 0 to 1.
    return glm::scale(glm::translate(mat4(1), vec3(0.5f)), vec3(0.5f)) * ToClip();
}

void Projector::AddItems(Camera& camera, vec2, std::vector<DrawItem>& items) {
    if (!material || &camera.Owner() == &Owner()) return;
    static const gpu::Name matrix{"_Projector"}, ignores{"IgnoreProjector"};
    const Frustum view(ToClip());
    const mat4 picture = ToPicture();
    size_t used = 0;
    // The count is taken before the loop, so the copies appended below aren't visited themselves.
    for (size_t i = 0, count = items.size(); i < count; ++i) {
        Renderer* receiver = items[i].renderer;
        Material* own = items[i].material;
        if (!receiver || !own || own == material || (ignoreLayers >> (items[i].layer & 31) & 1)) continue;
        if ((items[i].queue >= 0 ? items[i].queue : own->RenderQueue()) > kLastReceiver) continue;
        const Bounds& bounds = receiver->GetBounds();
        if (!bounds.IsEmpty() && !view.Intersects(bounds)) continue;
        if (!own->GetTag(ignores).empty()) continue;
        // The tables are held by pointer: when values_ grows they stay where they are, and the
        // items that already refer to them remain valid.
        if (used == values_.size()) values_.push_back(std::make_unique<gpu::PropertyTable>());
        gpu::PropertyTable& values = *values_[used++];
        values.Clear();
        values.Merge(own->ReadyValues());
        values.Merge(material->ReadyValues());
        values.SetMatrix(matrix, picture);
        DrawItem item = items[i];
        // The queue -1 hands the choice to the projector's material; a queue set on the receiver's
        // item would otherwise go along with the copy.
        item.material = material.Get(), item.values = &values, item.queue = -1;
        items.push_back(item);
    }
}

DESCRIBE(Projector) {
    type.Base<Component>();
    type.Summary("Throws a material onto what stands in its view.");
    type.Fields<&Projector::nearPlane, &Projector::farPlane, &Projector::fieldOfView, &Projector::aspectRatio,
                &Projector::orthographic, &Projector::orthographicSize, &Projector::ignoreLayers,
                &Projector::material>();
}
}  // namespace engine

GROWS(engine::Projector::values_);
