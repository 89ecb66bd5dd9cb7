/*
 * Reads camera modes from script tables and carries the view from the old mode to the new one.
 * SetCameraModeData sorts the modes into a list, ChangeCameraMode picks one by index, and
 * SetCameraParameter copies its numbers and either jumps there or records start values and goals.
 * While changeViewMode is set, UpdateViewMode blends from those starts to the goals by elapsed
 * time, and clears the flag on arrival. Single placements from scripts bypass the list.
 */
#include <charconv>
#include <glm/gtc/quaternion.hpp>

#include "camera/camera_tools.h"
#include "camera/camera_view.h"
#include "core/utility/prefs_util.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"

/// The scripts' settings for each way of looking at the player, and the timed change from one to the next.
namespace ZQ::FwGame {
using engine::vec3;

void CameraView::SetCameraParameter(const LuaTable& settings) {
    LuaTable data = ReadField(settings, "cameraData", LuaTable(), this);
    // Leaves before anything is written, so the former mode stays whole.
    if (!data) return engine::Warn("{}: camera settings without a table \"cameraData\"; left out", Owner().Describe());
    gameViewMode = ReadField(data, "id", gameViewMode, this);
    // These hold references to the members, and each member is its own fallback: a key that the
    // table lacks keeps the value of the mode before.
    const std::pair<const char*, float&> numbers[] = {
        {"positionOffset", positionOffset},
        {"positionOffsetY", positionOffsetY},
        {"maxRotateAngle", maxRotateAngle},
        {"pitchSensitivity", pitchSensitivity},
        {"yawSensitivity", yawSensitivity},
        {"minPitch", minPitch},
        {"maxPitch", maxPitch},
        {"moveSmoothTime", moveSmoothTime},
        {"defaultDistance", defaultDistance},
        {"minDistance", minDistance},
        {"maxDistance", maxDistance},
        {"minDistanceMoveCamera", minDistanceMoveCamera},
        {"autoRotateAngle", autoRotateAngle},
        {"autoRotateStartAngle", autoRotateStartAngle},
        {"naviRotateAngle", naviRotateAngle},
        {"naviRotateStartAngle", naviRotateStartAngle},
        {"naviRotateStartTime", naviRotateStartTime},
        {"nearModeMaxDistance", nearModeMaxDistance},
    };
    for (auto& [key, number] : numbers) number = ReadNumber(data, key, number, this);
    defaultAngle = ReadVector(data, "defaultAngle", vec3(0), this);
    defaultRotation = engine::FromEuler(defaultAngle);
    targetFOV = ReadFov(data, "FOV", targetCamera ? targetCamera->fieldOfView : targetFOV);
    // Unlike the numbers above, these fall back to fixed values, so nothing carries over from the
    // former mode.
    curveDistance = ReadNumber(data, "curveDistance", 0, this);
    accelerationSpeed = ReadNumber(data, "acceleration", 0, this);
    accelerationMin = ReadNumber(data, "accelerationMin", 0, this);
    accelerationMax = ReadNumber(data, "accelerationMax", 0, this);
    dragDelayTime = ReadNumber(data, "dragDelayTime", 0, this);
    nearModeDist1 = ReadNumber(data, "nearModeDefaultDistance", 2.6f, this);

    bool isMoveTo = ReadField(settings, "isMoveTo", false, this);
    float height = lookAtTransform ? lookAtTransform->LocalPosition().y : targetY;
    // Both heights are set together, because the flight code derives its own goal from luaTargetY
    // and comes back to it.
    targetY = luaTargetY = ReadNumber(settings, "realTargetY", height, this);
    if (lookAtTransform) SetLookAtHeight(targetY);

    vec3 angle = defaultAngle;
    if (!isMoveTo) {
        vec3 change = ReadVector(data, "changeAngle", vec3(0), this), now = engine::ToEuler(targetRotation);
        // A 0 in changeAngle means "keep": a change of (30, 0, 0) on a present (10, 90, 0) gives
        // (30, 90, 0). With isMoveTo the default angle is taken whole.
        for (int i = 0; i < 3; ++i) angle[i] = change[i] != 0 ? change[i] : now[i];
    }
    originEulerX = angle.x;

    // Needs the limits read above. A locked view starts from the mode's default distance, a free
    // one from the saved distance, cut to the new range: 12 in a range of 3 to 8 becomes 8.
    float distance = Limit(isLockedView ? defaultDistance : currentSavedDistance(), minDistance, maxDistance);
    SetCurrentSavedDistance(distance);
    // One of 0 or less would never get there.
    auto multiplier = [&](const char* key) {
        float value = ReadNumber(data, key, 1, this);
        return value > 0 ? value : 1;
    };
    disScaleTimeInCVM = multiplier("disScaleTimeInCVM");
    posScaleTimeInCVM = multiplier("posScaleTimeInCVM");
    rotateAngleScaleTimeInCVM = multiplier("rotateAngleScaleTimeInCVM");

    if (ReadField(settings, "immediate", false, this)) {
        // Ends a timed change that may still be running, or it would go on moving the camera after
        // the jump.
        changeViewMode = false;
        SetCameraPositionImmediately(angle.x, angle.y, angle.z, distance);
    } else {
        targetRotation = engine::FromEuler(angle);
        targetDistance = distance;
        // Only a change without isMoveTo is blended by UpdateViewMode; the other kind sets the
        // goals and asks for the field of view to be adjusted.
        changeViewMode = !isMoveTo;
        if (isMoveTo) isAdjustFov = true;
    }
    // The starts are taken last, so after an immediate jump they describe the new place.
    // UpdateViewMode measures from them, not from the previous frame.
    startTimeInCVM = GetWorld().clock.time;
    startDisInCVM = currentDistance;
    startPosInCVM = targetPosition;
    startRotationInCVM = GetTransform().Rotation();
    startFOV = targetCamera ? targetCamera->fieldOfView : targetFOV;
}

/// A camera shows nothing at 0 degrees and the wrong way round at 180.
float CameraView::ReadFov(const LuaTable& table, const char* key, float fallback) const {
    return Limit(ReadNumber(table, key, fallback, this), 1, 170);
}

void CameraView::UpdateViewMode() {
    if (!lookAtTransform) return;
    float passed = float(GetWorld().clock.time - startTimeInCVM);
    auto progress = [passed](const Curve& curve, float multiplier) {  // a curve that isn't there has arrived
        // The multiplier speeds up the reading of the curve: with 2, a curve that ends at 1 second
        // is through after half a second. Time beyond the last key is held there.
        return curve.keys.empty() ? 1 : curve.Evaluate(std::min(passed * multiplier, curve.LastTime()));
    };
    if (targetCamera)
        targetCamera->fieldOfView =
            engine::Lerp(startFOV, targetFOV, progress(cameraData->fov2TimeInCVM, fovScaleTimeInCVM));
    currentDistance =
        engine::Lerp(startDisInCVM, targetDistance, progress(cameraData->dis2TimeInCVM, disScaleTimeInCVM));
    vec3 lookAt = lookAtTransform->Position();
    // The goal is read afresh at each call, so a player who walks during the change is still met
    // at the end.
    targetPosition = engine::Lerp(startPosInCVM, lookAt, progress(cameraData->pos2TimeInCVM, posScaleTimeInCVM));
    UpdateFraming();
    quat turn = engine::Lerp(startRotationInCVM, targetRotation,
                             progress(cameraData->rotateAngle2TimeInCVM, rotateAngleScaleTimeInCVM));
    cachedTransform->SetRotation(turn);
    vec3 euler = cachedTransform->LocalEuler();
    // The roll is taken out after the blend, so the picture stays level throughout.
    cachedTransform->SetLocalEuler({euler.x, euler.y, 0});
    Place();
    StopAtWalls();

    // The turn is compared before its roll went: a wanted roll would keep the change running for good.
    bool turned = std::abs(glm::dot(turn, targetRotation)) > 0.999999f;
    // Distance, position and turn must all have arrived; the field of view is not waited for.
    if (std::abs(currentDistance - targetDistance) >= 1e-4f || !engine::Near(targetPosition, lookAt) || !turned) return;
    currentDistance = targetDistance;
    targetPosition = lookAt;
    changeViewMode = false;
}

void CameraView::SetCameraModeData(const LuaTable& modes) {
    cameraDataList.clear();
    if (modes) {
        // By their numbers, whatever the order of the table's own storage; names come last.
        std::map<std::pair<double, std::string>, LuaTable> sorted;
        modes.ForEach([&](lua_State* L, int key, int value) {
            if (!lua_istable(L, value)) return;
            bool numbered = lua_type(L, key) == LUA_TNUMBER;
            // Names get infinity as their number and so sort after the numbered modes, in
            // alphabetical order among themselves. Keys 10, 2 and "far" come out as 2, 10, "far".
            sorted[{numbered ? lua_tonumber(L, key) : INFINITY, numbered ? "" : engine::Read<std::string>(L, key)}] =
                LuaTable(L, value);
        });
        for (auto& [key, mode] : sorted) cameraDataList.push_back(mode);
    }
    // Without a stored choice the index is 1. It counts from 0 over the sorted list, whatever the
    // keys were, so 1 is the second entry.
    currentDataIndex = Utility::PrefsUtil::GetInt("cameraDistanceMode", 1);
    isLockCameraMode = Utility::PrefsUtil::GetBool("cameraDistanceLock");
    ChangeCameraMode();
}
void CameraView::ChangeCameraMode() {
    // An index outside the list changes nothing, and the camera keeps its present settings.
    if (currentDataIndex >= 0 && size_t(currentDataIndex) < cameraDataList.size())
        SetCameraParameter(LuaTable(cameraDataList[size_t(currentDataIndex)]));
}
void CameraView::OnChangeMode(Core::IMessage& message) {
    std::string text = message.body().Text();
    int index = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), index);
    // The whole text must be a number: "2" passes, while "2x", " 2" and an empty text are refused
    // with a warning.
    if (error != std::errc() || end != text.data() + text.size())
        return engine::Warn("CAMERA_CHANGE_MODE wants the number of a mode, not \"{}\"", text);
    // 0 does not select the first entry here; it asks for the near mode by message and leaves
    // currentDataIndex as it was.
    if (index == 0) return void(facade()->SendMessageCommand("CHECK_ENTER_NEAR_MODE"));
    currentDataIndex = index;
    ChangeCameraMode();
}
void CameraView::OnSetTempCameraMode(const LuaTable& settings) {
    if (!settings) return;
    // With a cameraData table this is a full change of mode; otherwise only the wanted angle and
    // distance move, and a missing distance means maxDistance.
    if (settings.Has("cameraData")) return SetCameraParameter(settings);
    targetRotation = engine::FromEuler(defaultAngle);
    targetDistance = ReadNumber(settings, "distance", maxDistance, this);
}
void CameraView::OnSetPosition(const LuaTable& place) {
    // Whatever the table leaves out comes from the current mode's defaults.
    vec3 angle = ReadVector(place, "angle", defaultAngle, this);
    float distance = ReadNumber(place, "distance", defaultDistance, this);
    if (ReadField(place, "immediate", false, this))
        SetCameraPositionImmediately(angle.x, angle.y, angle.z, distance);
    else
        SetCameraPosition(angle.x, angle.y, angle.z, distance);
}
}  // namespace ZQ::FwGame
