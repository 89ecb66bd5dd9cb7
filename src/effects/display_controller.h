#pragma once
#include <map>

#include "core/ui_page.h"
#include "engine/graphics/camera.h"

/// For screens that show a figure: drags turn it, two fingers zoom; and a background that follows the phone's tilt.
/// Example, in a script: display:AddAvatarTransform({ index = 0, transform = hero.transform })
class DisplayController final : public ZQ::Core::UIPage {
public:
    float sensitivityScale = 0.4f, maxRotateAngle = 10, delaySpeed = 3;  // for the scripts
    float rotateSensitivityH = 0.3f;
    int32_t avatarTransformIndex = 0;
    std::map<int32_t, engine::Ref<engine::Transform>> avatarTransformList;
    float minFov = 30, maxFov = 100, fovPer = 0.1f;
    bool needAddUpDelta = false;

    void AddAvatarTransform(const engine::LuaTable& table);
    void SetAvatarIndex(int32_t index);
    void DragAvatar(engine::vec2 delta);
    void ScaleCamera(float delta);

    void WhenEnabled() override;
    void WhenDestroyed() override;

private:
    void Listen(bool on);
    engine::Callback<void(engine::vec2)> onDrag_;
    engine::Callback<void(float)> onZoom_;
};

class GravityCone final : public engine::Component {
public:
    engine::Ref<engine::Transform> tran1, tran2, tran3;
    bool isOn = true;
    engine::vec3 m_zero{0};

    void WhenCreated() override;
    void WhenStarted() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;
};
