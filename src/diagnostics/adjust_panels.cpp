/*
 * Shows live numbers of the running game as rows of input fields and writes them back when the
 * button is clicked. AdjustPanel does the work for both panels: it builds the rows once, fills
 * them each time it is enabled and stores them in OnOK. A panel supplies Find, which looks up the
 * live objects, and Rows, which points at their numbers. The row's index ties everything together:
 * Rows(), inputList and values must agree on it, so Rows() has to give the same rows in the same
 * order at every call.
 */
#include "diagnostics/adjust_panels.h"

#include "camera/camera_view.h"
#include "camera/movement/player_motor_view.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "ui/controls/button.h"
#include "ui/hud/joy_stick.h"
#include "ui/hud/touch_pan.h"

using engine::SceneObject;
using engine::vec3;
using ZQ::FwGame::CameraView;
using ZQ::Utility::GameLog;

// --- what they share ------------------------------------------------------------------------------------------------

void AdjustPanel::WhenCreated() {
    SceneObject* row = Owner().Find("ItemTemplate");
    SceneObject* rows = Owner().Find("Grid");
    SceneObject* button = Owner().Find("OKButton");
    itemTemplate = row ? &row->GetTransform() : nullptr;
    grid = rows ? rows->GetComponent<engine::GridLayoutGroup>() : nullptr;
    okButton = button ? button->GetComponent<UIButton>() : nullptr;
    // Leaves inputList empty, which makes Fill and OnOK return at once.
    if (!itemTemplate || !grid || !okButton)
        return GameLog::LogError(
            "AdjustPanel", engine::Print("{} wants the children ItemTemplate, Grid and OKButton", Owner().Describe()));
    // The button's earlier action is kept and runs first, then the values are written.
    auto before = okButton->actionClick;
    okButton->actionClick = engine::While(this, [this, before] {
        before();
        OnOK();
    });
    // Only the labels are used here. Find has not run yet, so Rows() must cope with owners that
    // are still null.
    for (const Row& described : Rows()) {
        SceneObject* item = engine::Instantiate(itemTemplate->Owner(), &grid->Owner());
        item->GetTransform().SetLocalScale(vec3(1));
        // The copy is switched on even if the template itself is kept inactive.
        item->SetActive(true);
        SceneObject *label = item->Find("ParameterText"), *field = item->Find("InputField");
        if (auto* text = label ? label->GetComponent<engine::Text>() : nullptr) text->SetText(described.parameter);
        // A row without a field still adds a null entry; leaving it out would shift all later rows
        // against Rows().
        inputList.push_back(field ? field->GetComponent<engine::InputField>() : nullptr);
    }
    values.resize(inputList.size());
}
// Reads again at each appearance, so values that the game changed in the meantime are not shown
// stale.
void AdjustPanel::WhenEnabled() {
    Fill();
}

void AdjustPanel::Fill() {
    if (inputList.empty() || !Find()) return;
    // Asked for only after Find, which renews the references that the places are taken from. The
    // places point into live objects, so they are fetched for each use and never kept.
    std::vector<Row> rows = Rows();
    for (size_t i = 0; i < rows.size(); ++i) {
        values[i] = Read(i, rows[i].place);
        if (inputList[i]) inputList[i]->SetText(ZQ::Utility::NumberText(values[i]));
    }
}
// Writes every row whose text parses, whether it was edited or not. A value that the game changed
// since the last Fill is therefore set back to what the field shows.
void AdjustPanel::OnOK() {
    if (inputList.empty() || !Find()) return;
    std::vector<Row> rows = Rows();
    // Goes upwards through the rows; AdjustCameraPanel::Write relies on that for the rotation.
    for (size_t i = 0; i < rows.size(); ++i)
        if (inputList[i] && engine::Parse(inputList[i]->GetText(), values[i])) Write(i, rows[i].place, values[i]);
}

// --- the camera -----------------------------------------------------------------------------------------------------

static bool Missing(const char* text) {
    GameLog::LogError(text);
    return false;
}
// Fails only when an object or the camera view is missing. The stick's collider, the stick, the
// pan and the camera may still be null afterwards; Rows, Read and ResizeStick check for them. The
// target and the view are certain once this is true, so Read and Write use them unchecked.
bool AdjustCameraPanel::Find() {
    engine::World& world = GetWorld();
    SceneObject* target = world.Find("HP_camera_target");
    if (!target) return Missing("cannot find HP_camera_target");
    targetTransform = &target->GetTransform();
    cameraView = world.FindComponent<CameraView>();
    if (!cameraView) return Missing("cannot find MainCamera");
    cameraMain = cameraView->targetCamera;
    SceneObject* stick = world.Find("JoyStick");
    if (!stick) return Missing("cannot find BoxColliderJoyStick");
    boxColliderJoyStick = stick->GetComponent<engine::BoxCollider>();
    joyStick = stick->GetComponent<Glimora::Panel::JoyStick>();
    SceneObject* pan = world.Find("TouchPan");
    if (!pan) return Missing("cannot find touch pan");
    touchPan = pan->GetComponent<Glimora::Panel::TouchPan>();
    // Taken anew before each reading and each writing. In OnOK an angle whose text doesn't parse
    // thus keeps the view's present value instead of an old one.
    rotation_ = engine::ToEuler(cameraView->targetRotation);
    return true;
}

// Positions in the list that AdjustCameraPanel::Rows returns, counted from 0. A row added or
// removed before one of them shifts it, and these numbers must follow. Example: "TargetY" is the
// fourteenth entry, so 13.
enum CameraRow {
    targetHeight = 13,
    fieldOfView = 14,
    stickWidth = 15,
    stickHeight = 16,
    rotationX = 21,
    rotationZ = 23
};

std::vector<AdjustPanel::Row> AdjustCameraPanel::Rows() {
    CameraView* view = cameraView.Get();
    // Gives null for a missing owner instead of forming an address from it; the base class then
    // shows 0 and writes nothing.
    auto of = [](auto* owner, auto member) { return owner ? &(owner->*member) : nullptr; };
    auto ofView = [&](float CameraView::*member) { return of(view, member); };
    // "TargetY" and the two sizes of the stick's area have no place, because they sit behind
    // setters; Read and Write handle them by number. The three angles point at rotation_, a copy,
    // and not at the view.
    return {{"旋转速率", ofView(&CameraView::maxRotateAngle)},
            {"y 轴速率", ofView(&CameraView::pitchSensitivity)},
            {"x 轴速率", ofView(&CameraView::yawSensitivity)},
            {"最大仰角", ofView(&CameraView::minPitch)},
            {"最大俯角", ofView(&CameraView::maxPitch)},
            {"距离速率", ofView(&CameraView::moveSmoothTime)},
            {"默认距离", ofView(&CameraView::defaultDistance)},
            {"最小距离", ofView(&CameraView::minDistance)},
            {"最大距离", ofView(&CameraView::maxDistance)},
            {"相机移动最小距离", ofView(&CameraView::minDistanceMoveCamera)},
            {"默认视角 x", view ? &view->defaultAngle.x : nullptr},
            {"默认视角 y", view ? &view->defaultAngle.y : nullptr},
            {"默认视角 z", view ? &view->defaultAngle.z : nullptr},
            {"TargetY"},
            {"FOV", of(cameraMain.Get(), &engine::Camera::fieldOfView)},
            {"摇杆热区 x"},
            {"摇杆热区 y"},
            {"摇杆移动区宽度", of(joyStick.Get(), &Glimora::Panel::JoyStick::widthPercent)},
            {"摇杆移动区高度", of(joyStick.Get(), &Glimora::Panel::JoyStick::heightPrecent)},
            {"相机到主角距离", ofView(&CameraView::targetDistance)},
            {"竖屏摇杆占屏百分比"},
            {"当前相机 x", &rotation_.x},
            {"当前相机 y", &rotation_.y},
            {"当前相机 z", &rotation_.z},
            {"屏幕拖拽延迟", ofView(&CameraView::dragDelayTime)},
            {"手指相机缩放", of(touchPan.Get(), &Glimora::Panel::TouchPan::gustureZoomSensitivity)},
            {"鼠标相机缩放", of(touchPan.Get(), &Glimora::Panel::TouchPan::mouseZoomSensitivity)},
            {"最大速度", ofView(&CameraView::maxScaleSpeed)},
            {"位置偏移", ofView(&CameraView::positionOffset)},
            {"位置偏移 y", ofView(&CameraView::positionOffsetY)}};
}

// Expects a successful Find just before, as Fill does it. Row 15 reads the collider's x size and
// row 16 its y size; without a collider both show 0.
float AdjustCameraPanel::Read(size_t row, const float* place) {
    if (row == targetHeight) return targetTransform->LocalPosition().y;
    if (row == stickWidth || row == stickHeight)
        return boxColliderJoyStick ? boxColliderJoyStick->Size()[row == stickWidth ? 0 : 1] : 0;
    return AdjustPanel::Read(row, place);
}
void AdjustCameraPanel::Write(size_t row, float* place, float value) {
    // Sets the whole local position: x and z become 0, whatever they were.
    if (row == targetHeight) return targetTransform->SetLocalPosition({0, value, 0});
    if (row == stickWidth || row == stickHeight) return ResizeStick(row == stickWidth ? 0 : 1, value);
    AdjustPanel::Write(row, place, value);
    if (row == fieldOfView && cameraView->targetFOV > 0) cameraView->targetFOV = value;  // or its view mode undoes it
    // A rotation can't be set one angle at a time, so x and y (rows 21 and 22) wait in rotation_
    // until z (row 23) comes, and the view gets all three at once.
    if (row == rotationZ) cameraView->targetRotation = engine::FromEuler(rotation_);     // of all three rows
}
/// Its left or lower edge stays.
void AdjustCameraPanel::ResizeStick(int axis, float size) {
    if (!boxColliderJoyStick) return;
    vec3 before = boxColliderJoyStick->Size(), center = boxColliderJoyStick->Center(), after(before.x, before.y, 0);
    after[axis] = size;
    // Moving the center by half the growth holds the edge. Example: size 200 around center 100
    // starts at 0; at size 300 the center becomes 150 and it still starts at 0. The old size is
    // needed here, so it is read before SetSize.
    center[axis] += (size - before[axis]) / 2;
    center.z = 0;
    boxColliderJoyStick->SetSize(after);
    boxColliderJoyStick->SetCenter(center);
}

// --- flight ---------------------------------------------------------------------------------------------------------

bool AdjustFlyPanel::Find() {
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    if (!player || !player->playerMotorView()) return Missing("cannot find the main player");
    return player->cameraView ? true : Missing("cannot find the main player's camera");
}

// Called once at creation, when there may be no player yet, so each step down from the player is
// checked for null. The labels come out the same either way, only the places are null.
std::vector<AdjustPanel::Row> AdjustFlyPanel::Rows() {
    using Player = ZQ::Entites::EntityMainPlayer;
    using Motor = ZQ::FwGame::PlayerMotorView;
    Player* player = Player::p.Get();
    Motor* motor = player ? player->playerMotorView() : nullptr;
    CameraView* view = player ? player->cameraView.Get() : nullptr;
    auto ofMotor = [&](float Motor::*member) { return motor ? &(motor->*member) : nullptr; };
    auto ofPlayer = [&](float Player::*member) { return player ? &(player->*member) : nullptr; };
    auto ofView = [&](float CameraView::*member) { return view ? &(view->*member) : nullptr; };
    // Every row here is a plain float of the motor, the player or the camera view, and the base
    // class reads and writes them all. No code refers to these rows by number, so they can be
    // reordered or extended freely, as long as each label stays with its member.
    return {{"直飞最大速度", ofMotor(&Motor::verticalFlyMax)},
            {"直飞加速度", ofMotor(&Motor::verticalFlySpeedUp)},
            {"直飞减速度", ofMotor(&Motor::verticalFlySpeedDown)},
            {"急直飞最大速度", ofMotor(&Motor::verticalBoostMax)},
            {"急飞直飞加速度", ofMotor(&Motor::verticalBoostSpeedUp)},
            {"急飞直飞减速度", ofMotor(&Motor::verticalBoostSpeedDown)},
            {"平飞最大速度", ofMotor(&Motor::forwardFlyMax)},
            {"水平飞行加速度", ofMotor(&Motor::forwardFlySpeedUp)},
            {"水平飞行减速度", ofMotor(&Motor::forwardFlySpeedDown)},
            {"急平飞最大速度", ofMotor(&Motor::forwardBoostMax)},
            {"急平飞加速度", ofMotor(&Motor::forwardBoostSpeedUp)},
            {"急平飞减速度", ofMotor(&Motor::forwardBoostSpeedDown)},
            {"镜头水平转速", ofMotor(&Motor::flyRotateSpeedX)},
            {"镜头垂直转速", ofMotor(&Motor::flyRotateSpeedY)},
            {"飞行转向速度", ofMotor(&Motor::flyAngularSpeed)},
            {"触发陀螺仪最小值(X)", ofPlayer(&Player::gyroMinX)},
            {"触发陀螺仪的最大值（Y向上）", ofPlayer(&Player::gyroUpMaxY)},
            {"触发陀螺仪的最小值(Y向下)", ofPlayer(&Player::gyroDownMinY)},
            {"触发陀螺仪的最大值(Y向下)", ofPlayer(&Player::gyroDownMaxY)},
            {"陀螺仪水平速率", ofPlayer(&Player::gyroX)},
            {"陀螺仪竖直速率", ofPlayer(&Player::gyroY)},
            {"飞行相机延迟", ofView(&CameraView::flyDelay)},
            {"急飞相机延迟", ofView(&CameraView::flyBoostDelay)},
            {"相机水平旋转最小值", ofMotor(&Motor::flyRotateXMin)},
            {"相机水平旋转最大值", ofMotor(&Motor::flyRotateXMax)},
            {"相机竖直旋转最小值", ofMotor(&Motor::flyRotateYMin)},
            {"相机竖直旋转最大值", ofMotor(&Motor::flyRotateYMax)},
            {"直飞相机水平旋转最小值", ofMotor(&Motor::autoFlyRotateXMin)},
            {"直飞相机水平旋转最大值", ofMotor(&Motor::autoFlyRotateXMax)},
            {"直飞相机竖直旋转最小值", ofMotor(&Motor::autoFlyRotateYMin)},
            {"直飞相机竖直旋转最大值", ofMotor(&Motor::autoFlyRotateYMax)}};
}

DESCRIBE(AdjustPanel) {
    type.Base<engine::Component>();
    type.Methods<&AdjustPanel::Fill, &AdjustPanel::OnOK>();
}
DESCRIBE(AdjustCameraPanel) {
    type.Base<AdjustPanel>();
    type.Summary("Tunes the player's camera, the stick and the gestures while playing.");
}
DESCRIBE(AdjustFlyPanel) {
    type.Base<AdjustPanel>();
    type.Summary("Tunes the main player's flight while playing.");
}

GROWS(AdjustPanel::values);
GROWS(AdjustPanel::inputList);
