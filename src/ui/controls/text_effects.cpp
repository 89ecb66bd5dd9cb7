/*
 * Changes the meshes of graphics after they are built: a gradient recolours the vertices, an
 * outline adds shifted copies behind the text, and burning makes vertices transparent one after
 * another. Each effect does its work in ModifyMesh and leaves the mesh alone while it is disabled.
 * TextBurning also counts its progress each frame and marks the mesh dirty, so that the change
 * gets drawn.
 */
#include "ui/controls/text_effects.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

using engine::UiMesh;
using engine::UiVertex;

GradientText::Color32 GradientText::ToBytes(engine::Color color) {
    auto byte = [](float part) {
        return uint8_t(std::nearbyint(std::clamp(part, 0.0f, 1.0f) * 255));
    };  // halves to the even one
    return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

void GradientText::ApplyGradient(std::vector<UiVertex>& vertices, int axis, Color32 low, Color32 high) const {
    float min = 0, max = 0;  // the pivot always belongs to the range
    for (auto& vertex : vertices)
        min = std::min(min, vertex.position[axis]), max = std::max(max, vertex.position[axis]);
    auto* graphic = Owner().GetComponent<engine::Graphic>();
    // Without any extent there is nothing to blend, and the division below would be by zero.
    if (max <= min || !graphic) return;
    // The alpha comes from the graphic, so a fade still works; the alpha of the gradient's colours
    // isn't used.
    uint8_t alpha = uint8_t(std::clamp(graphic->Alpha(), 0.0f, 1.0f) * 255);
    for (auto& vertex : vertices) {
        // With vertices from 10 to 50 the range is 0 to 50, so the lowest vertex has t = 0.2.
        // Between red 0 and 100 it gets 20.
        float t = (vertex.position[axis] - min) / (max - min);
        auto blend = [t](uint8_t a, uint8_t b) { return uint8_t(float(a) + float(int(b) - int(a)) * t); };
        vertex.color = {blend(low.r, high.r), blend(low.g, high.g), blend(low.b, high.b), alpha};
    }
}
void GradientText::ModifyMesh(UiMesh& mesh) {
    if (!ActiveAndEnabled()) return;
    // Kept between calls so that its memory is used again; clear() leaves the capacity.
    static std::vector<UiVertex> vertextList;  // one after another: meshes are made on one thread
    mesh.ExportTriangles(vertextList);
    if (UseHorizontal) ApplyGradient(vertextList, 0, leftColor, rightColor);
    if (UseVertical) ApplyGradient(vertextList, 1, bottomColor, topColor);
    mesh.ImportTriangles(vertextList);
    vertextList.clear();
}

void TextOutline::ModifyMesh(UiMesh& mesh) {
    if (!ActiveAndEnabled()) return;
    std::vector<UiVertex> text, all;
    mesh.ExportTriangles(text);
    // Eight copies and the text itself: 6 vertices become 54.
    all.reserve(text.size() * 9);
    auto byte = [](float part) { return uint8_t(std::clamp(part, 0.0f, 1.0f) * 255); };
    for (int x : {-1, 0, 1})
        for (int y : {-1, 0, 1}) {
            if (x == 0 && y == 0) continue;
            // Diagonal copies are shortened to lie as far off as the straight ones: with width 2
            // they move by about 1.41 each way.
            const float length = x != 0 && y != 0 ? 0.7071f : 1;
            for (UiVertex vertex : text) {
                vertex.position += engine::vec3(float(x), float(y), 0) * length * width;
                // Multiplied by the vertex's own alpha, so the edge fades with the text: 255 at
                // 0.9 gives 229.
                vertex.color = {byte(color.r), byte(color.g), byte(color.b),
                                uint8_t(float(vertex.color.a) * std::clamp(color.a, 0.0f, 1.0f))};
                all.push_back(vertex);
            }
        }
    // Last, so that the text is drawn over its edge.
    all.insert(all.end(), text.begin(), text.end());
    mesh.ImportTriangles(all);
}

void TextBurning::EachFrame(float seconds) {
    if (!burning) return;
    progress += seconds * speed;
    // The mesh is still made anew in this last frame. Afterwards progress stays above 1, so the
    // graphic remains invisible until PlayBurning or disabling sets it back.
    if (progress > 1) burning = false;
    SetDirty();
}
void TextBurning::WhenDisabled() {
    MeshEffect::WhenDisabled();
    // Below zero, because vertex 0 has a share of 0 and would be gone at a progress of 0.
    progress = -0.01f;
    burning = false;
}
void TextBurning::ModifyMesh(UiMesh& mesh) {
    if (!ActiveAndEnabled()) return;
    vertCount = mesh.Count();
    auto vertices = mesh.Vertices();
    // At progress 0.25, vertices 0 to 100 of 400 are transparent. An empty mesh never gets to the
    // division.
    for (int i = 0; i < vertCount; ++i)
        if (float(i) / float(vertCount) <= progress) vertices[size_t(i)].color.a = 0;
}

DESCRIBE(TextOutline) {
    type.Base<engine::MeshEffect>();
    type.Summary("A dark edge, so that a text can be read on any ground.");
    type.Fields<&TextOutline::color, &TextOutline::width>();
}
DESCRIBE(GradientText::Color32) {
    type.Fields<&GradientText::Color32::r, &GradientText::Color32::g, &GradientText::Color32::b,
                &GradientText::Color32::a>();
}
DESCRIBE(GradientText) {
    type.Base<engine::MeshEffect>();
    type.Summary("Colours the graphic beside it from one side to the other.");
    type.Fields<&GradientText::leftColor, &GradientText::rightColor, &GradientText::topColor,
                &GradientText::bottomColor, &GradientText::UseHorizontal, &GradientText::UseVertical>();
    type.Methods<&GradientText::SetLeftColor, &GradientText::SetRightColor, &GradientText::SetTopColor,
                 &GradientText::SetBottomColor>();
}
DESCRIBE(TextBurning) {
    type.Base<engine::MeshEffect>();
    type.Summary("Lets the graphic beside it vanish.");
    type.Fields<&TextBurning::speed>();
    type.Methods<&TextBurning::PlayBurning>();
}
