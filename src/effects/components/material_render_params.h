#pragma once
#include <array>
#include <vector>

#include "engine/graphics/material.h"
#include "engine/scene/component.h"

/// Remembers a renderer's sorting order and the stencil values that its shaders begin with. An instance that comes out
/// of its pool gets them back.
class MaterialRenderParams final : public engine::Component {
public:
    static constexpr const char* _Stencil = "_Stencil";
    static constexpr const char* _StencilComp = "_StencilComp";
    static constexpr const char* _StencilReadMask = "_StencilReadMask";

    /// A value below 0 leaves its property as it is.
    void setShaderParam(int sortingOrder, float stencil, float stencilComp, float stencilReadMask);
    void ResetParams();
    void WhenCreated() override;

private:
    struct Saved {
        engine::Ref<engine::Material> material;
        std::array<float, 3> values{-1, -1, -1};  // below 0: its shader hasn't the property
    };
    int sortingOrder = 0;
    std::vector<Saved> materialParams;
};
