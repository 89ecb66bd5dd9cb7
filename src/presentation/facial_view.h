#pragma once
#include <map>

#include "core/ui_page.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/skinned_mesh_renderer.h"

/// A face as the player has made it: morphs, two masks whose three channels take a colour each, the colour of the eyes.
/// Example, in a script:
///     view:SetFacialInfo({ morphs = { smile = 40 }, eyeColor = { r = 0.2, g = 0.5, b = 0.4, a = 1 } })
namespace ZQ::FwGame {

class CommonShaderView;

class FacialView final : public Core::UIPage {
public:
    struct FacialInfo {
        bool isActive = false;
        std::map<std::string, float> morphs;
        engine::Ref<engine::Texture> mask0, mask1;
        engine::Color mask0R{0, 0, 0, 0}, mask0G{0, 0, 0, 0}, mask0B{0, 0, 0, 0}, mask1R{0, 0, 0, 0},
            mask1G{0, 0, 0, 0}, mask1B{0, 0, 0, 0}, eyeColor{0, 0, 0, 0};
    };
    int64_t entityId = 0;
    engine::Ref<engine::SkinnedMeshRenderer> faceRenderer;
    std::vector<engine::Ref<engine::MeshRenderer>> eyeballRenderers;
    engine::Ref<CommonShaderView> shaderView;
    FacialInfo facialInfo;

    void Initialize(int64_t entityId);
    /// None clears it.
    void SetFacialInfo(const engine::LuaTable& table);
    /// The first mesh below that has morphs becomes the face, and shows what was set before.
    void SetFace(engine::SceneObject* faceObject);
    void SetEyeballs(engine::SceneObject* eyeballObject);
    /// Name and weight of each morph; none without a face.
    engine::LuaTable GetFacialMorphs() const;
    void OnDestroyView();

    const Core::MessageTable& Handlers() const override;

private:
    void OnChangeFacialInfo(Core::IMessage& message);
    void UpdateFace();
    void ClearFace();
    void UpdateEyes();
    static engine::Texture* ColorMask(const std::string& path);
    static inline std::map<std::string, engine::Ref<engine::Texture>> colorMaskDict;
};
}  // namespace ZQ::FwGame
