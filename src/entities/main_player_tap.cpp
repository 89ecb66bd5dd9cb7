// Taps on the world, and how the local player flies.
#include <algorithm>

#include "camera/camera_view.h"
#include "camera/movement/player_motor_view.h"
#include "camera/movement/trigger_view.h"
#include "core/app_facade.h"
#include "core/game_const.h"
#include "engine/graphics/camera.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "engine/ui/rectangles.h"
#include "entities/entity_main_player.h"
#include "launch/start_up.h"
#include "platform/game_manager.h"
#include "scene/map_cfg_mgr.h"

namespace ZQ::Entites {

using namespace FwGame;
using engine::Physics;
using engine::RaycastHit;

using Layer = Const::LayerDefine;
static constexpr uint32_t boothLabels = Const::LayerMask(Layer::LAYER_UI_TOPLOGO);
// What a tap can pick. Together with `ground` it forms the mask of the second ray in
// `OnClickGameWorld`.
static constexpr uint32_t entities = Const::LayerMask(Layer::LAYER_BOSS, Layer::LAYER_MAIN_PLAYER, Layer::LAYER_PLAYER,
                                                      Layer::LAYER_NPC, Layer::LAYER_DROP_ITEM);
static constexpr uint32_t ground = Const::LayerMask(Layer::LAYER_WATER, Layer::LAYER_GROUND);

// A tap is a label, an entity or a place to walk to, tried in this order. Near mode, a moving
// joystick or a missing camera drops it.
void EntityMainPlayer::OnClickGameWorld(vec2 at) {
    if (GetField("isCameraNearMode", false) || GetField("isJoystickMove", false)) return;
    engine::Camera* camera = cameraView ? cameraView->targetCamera.Get() : nullptr;
    if (!camera) return;
    engine::Ray ray = camera->ScreenRay(at);
    Physics& physics = Physics::Current();
    RaycastHit hit;
    // The labels get a ray of their own, so a label wins even if something stands before it. A hit
    // on that layer with another tag falls through to the second ray.
    if (physics.Raycast(ray.origin, ray.direction, INFINITY, hit, boothLabels) && hit.collider &&
        hit.collider->Owner().tag == "OfflineBoothUI")
        return CallLua("clickTopLogo", &hit.collider->Owner());
    // Entities and ground share one ray: the nearest hit decides, so ground in front of an entity
    // hides it.
    if (!physics.Raycast(ray.origin, ray.direction, INFINITY, hit, entities | ground) || !hit.collider) return;
    // The shift binds before the `&`: this reads the bit of the hit object's layer. For layer 9
    // the mask moves right by 9 and its lowest bit is tested.
    if (entities >> hit.collider->Owner().Layer() & 1)
        PickEntities(ray, hit.distance);
    else
        WalkTo(hit.point, ray.direction);
}

/// All that stand close behind the first one: the scripts let the player choose.
void EntityMainPlayer::PickEntities(const engine::Ray& ray, float nearest) {
    constexpr float behind = 1;
    RaycastHit hits[50];
    // With the first hit at 12, everything up to 13 along the ray is a candidate, as far as the 50
    // places reach.
    int count = Physics::Current().RaycastAll(ray.origin, ray.direction, nearest + behind, hits, entities);
    std::vector<std::string> ids;
    for (const RaycastHit& hit : std::span(hits, size_t(count)))
        if (auto* view = hit.collider ? hit.collider->Owner().GetComponent<TriggerView>() : nullptr)
            ids.push_back(std::to_string(view->entityId()));
    // One id goes out as a string, several go as a list to another script function. If no collider
    // hit has a `TriggerView`, nothing is called.
    if (ids.size() == 1) CallLua("clickLockTarget", ids[0]);
    if (ids.size() > 1) CallLua("clickMutiple", ids);
}

void EntityMainPlayer::WalkTo(vec3 point, vec3 direction) {
    constexpr float step = 0.25f;
    constexpr int steps = 100;
    auto* game = AppFacade::gameManager();
    // The setting counts as on when it is missing, so only an explicit false stops walking by
    // taps.
    if (!canClick(point) || !game || !ReadField(game->gameSetting(), "playerMoveByClick", true)) return;
    float height = point.y;
    auto* map = dynamic_cast<MapCfgMgr*>(GlobalGenerator::mapCfgMgr.Get());
    if (map && map->isInit) {  // the ray may have hit below the ground that is walked on: back towards the camera
        // At most 100 steps of 0.25, which is 25 units along a direction of length 1. With the
        // point at height 2 and the map at 3 it steps back until the map is no higher than the
        // point. The bound ends the search where that never happens.
        for (int i = 0; i < steps; ++i) {
            height = map->GetHeight(point.x, point.y, point.z);
            if (height <= point.y) break;
            point -= direction * step;
        }
    }
    if (auto* motor = playerMotorView()) motor->HandleClickMove(point);
    // The scripts get the map's height, the motor the point itself. Without an initialised map
    // both are the same.
    CallLua("clickMove", point.x, height, point.z);
}

bool EntityMainPlayer::canClick(vec3 point) {
    // Looked up at the first use and kept. As long as the first one is missing, all three are
    // sought again at each call.
    if (!limitRecta) {
        limitRecta = GetWorld().Find("UICanvas/limitRecta");
        limitRectb = GetWorld().Find("UICanvas/limitRectb");
        limitRectc = GetWorld().Find("UICanvas/limitRectc");
    }
    engine::Camera* camera = cameraView ? cameraView->targetCamera.Get() : nullptr;
    if (!camera) return true;
    // The point goes back to the screen, because the limits are rectangles of the interface.
    // Without a camera nothing can be compared and the point is allowed.
    vec2 at(camera->WorldToScreen(point));
    for (auto* limit : {&limitRecta, &limitRectb, &limitRectc}) {
        engine::RectTransform* rect = *limit ? (*limit)->Rectangle() : nullptr;
        if (rect && engine::IsInside(*rect, at, uiCamera.Get())) return false;
    }
    return true;
}

// --- flight ---------------------------------------------------------------------------------------------------------

void EntityMainPlayer::ChangeFlyState(bool fly) {
    EntityPlayer::ChangeFlyState(fly);
    if (fly) return;
    // Cleared at the end of a flight, so that the next one doesn't start with the old speed or a
    // button still held.
    verticalFlySpeed = 0;
    forwardFlySpeed = vec3(0);
    flyVertBtnSt = VerticalBtnState::None;
}
void EntityMainPlayer::SetFlyMode(FlyMode mode) {
    // Set before the message, so that whoever hears it already reads the new mode.
    flyMode = mode;
    AppFacade::instance()->SendMessageCommand("ON_FLY_MODE_CHANGE");
}
bool EntityMainPlayer::HasRotateStartCamera() const {
    auto* motor = playerMotorView();
    return motor && motor->HasRotateStartCamera();
}
void EntityMainPlayer::OnFlyUpDown(bool pressed, bool up) {
    if (auto* motor = playerMotorView()) motor->OnFlyUpDown(pressed, up);
}
void EntityMainPlayer::InitFlyParams(const LuaTable& parameters) {
    if (auto* motor = playerMotorView()) motor->InitFlyParams(parameters);
    // The present value is the default: a key that the table lacks keeps what was set before.
    // These are read even without a motor.
    gyroMinX = ReadField(parameters, "gyroMinX", gyroMinX);
    gyroUpMaxY = ReadField(parameters, "gyroUpMaxY", gyroUpMaxY);
    gyroDownMinY = ReadField(parameters, "gyroDownMinY", gyroDownMinY);
    gyroDownMaxY = ReadField(parameters, "gyroDownMaxY", gyroDownMaxY);
    gyroX = ReadField(parameters, "gyroX", gyroX);
    gyroY = ReadField(parameters, "gyroY", gyroY);
}
void EntityMainPlayer::InitFlyMaxY(float height) {
    if (auto* motor = playerMotorView()) motor->InitFlyMaxY(height);
}
void EntityMainPlayer::SetFlyProperty(const LuaTable& properties) {
    if (auto* motor = playerMotorView()) motor->SetFlyProperty(properties);
}
void EntityMainPlayer::SetFlySound(const std::string& sound, const std::string& boostSound) {
    flySound = sound, boostFlySound = boostSound;
}
}  // namespace ZQ::Entites
