#pragma once
#include <map>
#include <optional>

#include "core/ui_page.h"
#include "engine/base/curve.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/material.h"

/// The regions of a face that the player can pick: colliders named "5#nose", where 5 is the region's band of the touch
/// mask, which has 32. The picked one glows.
/// Example, in a script: touch:SelectPart(touch:RayCast(x, y))
namespace ZQ::FwGame {

class FacialTouch final : public Core::UIPage {
public:
    engine::Ref<engine::Material> material;
    std::map<std::string, engine::vec3> centerDict;  // of each region, in its own space
    engine::Curve startCurve, loopCurve, flowCurve;
    bool isPlayingStart = false, isPlayingLoop = false;
    float playingAmount = 0, flowPlayAmount = 0, playingSpeed = 1, flowPlayingSpeed = 1;
    engine::vec3 touchCenter{0};
    engine::Ref<engine::Texture> touchMask;
    engine::Ref<engine::Camera> castCamera;  // the main one when none is set
    int32_t castLayer = 0;
    engine::Callback<void(int32_t)> actionClick;

    void SetFaceMaterial(engine::Material* material);
    /// The name of the region under a point of the screen.
    std::optional<std::string> RayCast(float x, float y);
    void SelectPart(const std::string& key);
    void ShowAllParts();

    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenStarted() override;
    void EachFrame(float seconds) override { Sample(seconds); }

private:
    void ShowMask(bool on);
    void Sample(float seconds);
};
}  // namespace ZQ::FwGame
