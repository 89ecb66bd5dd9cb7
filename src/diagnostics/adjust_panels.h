#pragma once
#include <string>
#include <vector>

#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/physics/collider.h"
#include "engine/ui/input_field.h"
#include "engine/ui/layout.h"

/// Panels that tune the running game: a row with a field for each value, filled from the live components when the panel
/// appears, and written back by "OKButton". Nothing is kept: the values last as long as who has them.
/// Their templates have the children "ItemTemplate" (with "ParameterText" and "InputField"), "Grid" and "OKButton":
/// content/gui/prefabs/adjust_camera.prefab and adjust_fly.prefab. Scripts: ui.open("adjust_camera").
/// Text that is no number leaves its value alone. Threads: main thread.
class UIButton;
namespace Glimora::Panel {
class JoyStick;
class TouchPan;
}  // namespace Glimora::Panel
namespace ZQ::FwGame {
class CameraView;
}

class AdjustPanel : public engine::Component {
public:
    std::vector<float> values;
    std::vector<engine::Ref<engine::InputField>> inputList;

    void WhenCreated() override;
    void WhenEnabled() override;
    /// Reads the live values into the fields. Without their owners nothing changes.
    void Fill();
    void OnOK();

protected:
    /// A value of the running game; without a place it shows 0 and is not written.
    struct Row {
        const char* parameter;
        float* place = nullptr;
    };
    virtual std::vector<Row> Rows() = 0;
    /// False when something that the rows need is missing; it says what.
    virtual bool Find() = 0;
    /// For values that are no plain numbers of their owner.
    virtual float Read(size_t row, const float* place) { return place ? *place : 0; }
    virtual void Write(size_t row, float* place, float value) {
        if (place) *place = value;
    }

private:
    engine::Ref<engine::Transform> itemTemplate;
    engine::Ref<engine::GridLayoutGroup> grid;
    engine::Ref<UIButton> okButton;
};

/// The player's camera, the stick and the gestures.
class AdjustCameraPanel final : public AdjustPanel {
public:
    engine::Ref<ZQ::FwGame::CameraView> cameraView;
    engine::Ref<engine::Camera> cameraMain;
    engine::Ref<engine::BoxCollider> boxColliderJoyStick;
    engine::Ref<Glimora::Panel::JoyStick> joyStick;
    engine::Ref<Glimora::Panel::TouchPan> touchPan;
    engine::Ref<engine::Transform> targetTransform;

protected:
    std::vector<Row> Rows() override;
    bool Find() override;
    float Read(size_t row, const float* place) override;
    void Write(size_t row, float* place, float value) override;

private:
    void ResizeStick(int axis, float size);
    engine::vec3 rotation_{0};  // of the view, as its three rows have it
};

/// The main player's flight.
class AdjustFlyPanel final : public AdjustPanel {
protected:
    std::vector<Row> Rows() override;
    bool Find() override;
};
