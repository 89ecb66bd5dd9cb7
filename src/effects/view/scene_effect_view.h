#pragma once
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/light.h"

/// Another light for a scene while a skill or a cutscene plays: one of several presets, which a clip of the same object
/// may move. It stands on the level's object "root"; stopping puts the scene's own light back.
/// Example: view->PlayEffect("", 1); ... view->StopEffect();
namespace engine {
class ClipPlayer;
}
namespace ZQ::FwGame {

struct SceneEffectData {
    bool needMainLight = false;
    engine::Color mainLightColor;
    float mainLightIntensity = 1;
    bool needSkyColor = false;  // the ambient light
    engine::Color skyColor, equatorColor, groundColor;
    bool needReflections = false;
    float reflectionIntensity = 1;
    bool needFog = false, fog = false;
    engine::Color fogColor;
    float fogStart = 0, fogEnd = 300;
};

class SceneEffectView final : public Core::UIPage {
public:
    static constexpr const char* MAIN_LIGHT_NAME = "root/light/mainlight/Directional light";
    SceneEffectData sceneEffectData;  // in force
    std::vector<SceneEffectData> sceneEffectDatas;
    engine::Ref<engine::ClipPlayer> anim;
    engine::Ref<engine::Light> mainLight;
    bool needUpdate = false;  // a clip changes the preset
    bool backuped = false;
    std::string animName;  // for `apply`, as is the index
    int index = 0;
    bool apply = false, revert = false;  // for the next frame

    /// An index outside the presets keeps the one in force.
    void PlayEffect(const std::string& animName, int index);
    void StopEffect();
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void Backup();
    /// The groups that the preset in force wants.
    void Write(const SceneEffectData& values) const;
    void Revert();
    SceneEffectData _sceneEffectData;  // the scene's own
    bool playing_ = false;
};
}  // namespace ZQ::FwGame
