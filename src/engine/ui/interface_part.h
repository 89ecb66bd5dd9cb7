#pragma once
#include <cstdint>

#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// The common ground of the components that a canvas looks at: graphics, canvases, groups and masks.
namespace engine {

/// That of the component's object. Throws ScriptError for an object outside the interface, as scripts may build it.
RectTransform& RectangleOf(const Component& component);

class InterfacePart : public Component {
public:
    enum class Part : uint8_t { Graphic, Canvas, Group, Mask, RectMask, Raycaster };
    Part PartKind() const { return part_; }
    void WhenEnabled() override { GetTransform().TreeChanged(); }
    void WhenDisabled() override { GetTransform().TreeChanged(); }

protected:
    explicit InterfacePart(Part part) : part_(part) {}

private:
    const Part part_;
};
}  // namespace engine
