#pragma once
#include <vector>

#include "engine/ui/graphic.h"

/// Effects on the meshes of texts and pictures.

/// Colours the graphic beside it from one side to the other; the vertical gradient wins over the horizontal one. A
/// change of the colours shows with the graphic's next mesh.
/// Example: gradient->UseVertical = true; gradient->SetTopColor({1, 1, 0, 1}); gradient->SetBottomColor({1, 0, 0, 1});
class GradientText : public engine::MeshEffect {
public:
    struct Color32 {
        uint8_t r = 0, g = 0, b = 0, a = 255;
        friend bool operator==(const Color32&, const Color32&) = default;
    };
    Color32 leftColor, rightColor, topColor, bottomColor;
    bool UseHorizontal = false, UseVertical = false;

    void SetLeftColor(engine::Color color) { leftColor = ToBytes(color); }
    void SetRightColor(engine::Color color) { rightColor = ToBytes(color); }
    void SetTopColor(engine::Color color) { topColor = ToBytes(color); }
    void SetBottomColor(engine::Color color) { bottomColor = ToBytes(color); }
    void ModifyMesh(engine::UiMesh& mesh) override;

private:
    static Color32 ToBytes(engine::Color color);
    void ApplyGradient(std::vector<engine::UiVertex>& vertices, int axis, Color32 low, Color32 high) const;
};

/// A dark edge, so that a text can be read on any ground.
class TextOutline : public engine::MeshEffect {
public:
    engine::Color color{0.16f, 0.09f, 0.08f, 0.9f};
    float width = 2;
    void ModifyMesh(engine::UiMesh& mesh) override;
};

/// Lets the graphic vanish corner by corner, a text glyph by glyph.
class TextBurning : public engine::MeshEffect {
public:
    float progress = -0.01f;  // vertex i of n is gone from i / n on
    float speed = 1;          // progress a second
    bool burning = false;
    int vertCount = 0;  // of the last mesh
    void PlayBurning() { progress = -0.01f, burning = true; }
    void ModifyMesh(engine::UiMesh& mesh) override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;
};
