#pragma once
#include <map>
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/texture.h"

/// What the ground is made of at a point, and how a step on it sounds. The scripts hand over a picture of the scene
/// from above, whose colours name the surfaces, and the records of the steps. Threads: main thread.
/// Example: if (auto* step = AppFacade::footstepsManager()->getFootstepInfo(x, z)) audio->Play(step->sound);
namespace ZQ::Mgr {

class FootstepsManager : public Core::UIPage {
public:
    static constexpr const char* OCEAN_MAT = "ocean";
    static constexpr const char* videoEventFormat = "event:/Fx/Character/CharacterFootSteps/{0}";

    struct Footsteps : engine::Counted {
        std::string material, sound;
        float surface = 0;  // the event's parameter "Surface"
    };

    bool bInitFootsteps = false;
    static std::map<std::string, engine::Color> colorDic;
    std::map<std::string, engine::Ptr<Footsteps>> FootstepsDic;
    engine::Ref<engine::Texture> tex;
    engine::vec2 minCoor{0}, maxCoor{0};
    std::map<int, std::string> color2MaterialDic;
    std::string curFootstepSound;

    void InitFootstepsInfo(const engine::LuaTable& records, const std::string& eventName);
    void InitSceneInfo(const engine::LuaTable& scene, engine::Texture* texture);
    /// None without a record for the ground there.
    Footsteps* getFootstepInfo(float x, float z);
    void SetCurFootstepSound(const std::string& soundName);

    static std::string OceanMat() { return OCEAN_MAT; }

    void WhenStarted() override;

private:
    std::string GetMaterial(float x, float z) const;
};
}  // namespace ZQ::Mgr
