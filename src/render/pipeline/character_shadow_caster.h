#pragma once
#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// The box in front of it, seen along its +z, gets a shadow map of its own: sharp shadows of the figures in it. The
/// last one that was enabled or updated counts.
class CharacterShadowCaster : public engine::Component {
public:
    float size = 5;  // half the box's width and height
    float near = 0.3f, far = 10;

    engine::mat4 GetViewMatrice() const;
    engine::mat4 GetProjMatrice() const;
    void MakeCurrent() { current = this; }
    static inline engine::Ref<CharacterShadowCaster> current;

    void WhenEnabled() override { MakeCurrent(); }
    void EachFrame(float) override { MakeCurrent(); }
};
