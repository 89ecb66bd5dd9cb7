/*
 * Ties the interface to the screen and the cameras: it switches orientation, scales the canvas
 * that carries the plates above heads, and converts between pixels, canvas units and world places.
 * SetScreenOrientation changes the scaler's reference resolution, and the canvas conversions read
 * it again on each call, so they follow a switch by themselves. UpdateWorldUIScale works from
 * remembered camera values and does nothing while they hold. Hiding and restoring plates goes
 * through hideTopLogo, which that update also obeys.
 */
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>

#include "core/game_const.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/rectangles.h"
#include "ui/manager/ui_manager.h"
#include "ui/plates/top_logo.h"

namespace ZQ::Mgr {
using Const::GameConst;
using engine::Camera;
using engine::vec2;

// Going to portrait remembers the landscape side, and auto rotation brings it back. If
// LandscapeRight was held, portrait followed by AutoRotation sets LandscapeRight first and then
// AutoRotation; any other held value counts as LandscapeLeft.
void UIManager::SetScreenOrientation(Orientation orientation) {
    auto& screen = engine::Screen::Current();
    // Called for its effect, since the result is dropped; keep it ahead of the use of canvasScaler
    // below.
    uiRootCanvas();
    desiredOrientation = orientation;
    bool portrait = orientation == Orientation::Portrait;
    if (portrait) {
        originOrientation =
            screen.Held() == Orientation::LandscapeRight ? Orientation::LandscapeRight : Orientation::LandscapeLeft;
    } else if (orientation == Orientation::AutoRotation && originOrientation != Orientation::None) {
        // The exchange clears the remembered side, so a second AutoRotation in a row does not
        // force it again.
        screen.SetOrientation(std::exchange(originOrientation, Orientation::None));
    }
    if (canvasScaler)
        canvasScaler->referenceResolution = portrait ? GameConst::DESIGN_PORTRAIT : GameConst::DESIGN_LANDSCAPE;
    screen.SetOrientation(orientation);
}

// Portrait and other states are passed over without touching lastOrientation. Left, portrait, left
// therefore sends nothing new, while left, portrait, right sends one message.
void UIManager::CheckScreenOrientation() {
    Orientation now = engine::Screen::Current().Orientation();
    if ((now != Orientation::LandscapeLeft && now != Orientation::LandscapeRight) || now == lastOrientation) return;
    lastOrientation = now;
    facade()->SendMessageCommand("ON_ORIENTATION_CHANGED", now == Orientation::LandscapeLeft
                                                               ? GameConst::ORIENTATION_LEFT
                                                               : GameConst::ORIENTATION_RIGHT);
}

// The tolerance is a millionth of the larger value, about 0.00006 for a field of view of 60. The
// tiny floor lets two zeros count as equal, which a strict comparison with 0 would not.
static bool NearlyEqual(float a, float b) {
    return std::abs(a - b) < std::max(1e-6f * std::max(std::abs(a), std::abs(b)), 1e-36f);
}

void UIManager::UpdateWorldUIScale() {
    Camera *world = worldCamera(), *ui = uiCamera();
    if (!world || !ui) return;
    const float z = uiRootCanvas()->GetTransform().LocalScale().z;  // another one in a window of another shape
    // All three inputs must be unchanged to skip the work; a change in one is enough to rescale.
    if (NearlyEqual(world->fieldOfView, lastWorldCameraFov) && NearlyEqual(ui->orthographicSize, lastUICameraSize) &&
        NearlyEqual(z, lastCanvasScale_))
        return;
    engine::Canvas* plates = ui3DRoot();
    if (!plates) return;
    // Remembered after the canvas is found. Stored earlier, a call without a canvas would make the
    // next one believe the scale was already applied.
    lastCanvasScale_ = z;
    lastWorldCameraFov = world->fieldOfView;
    lastUICameraSize = ui->orthographicSize;
    plates->Owner().SetActive(!hideTopLogo);
    // The factor turns degrees into radians, and t is half the height of the view at distance 1.
    // Set against the interface camera's size, it gives the scale for a plate one unit from the
    // eye: field of view 60, size 5 and z 1 give 0.577 / 5, about 0.115. Each plate then
    // multiplies this by its own depth.
    const float t = std::tan(world->fieldOfView * 0.017453292f * 0.5f);
    plates->GetTransform().SetLocalScale(engine::vec3(z * t / ui->orthographicSize));
}

// Goes from the world into the clip space of the world camera, then back out through the interface
// camera. With a perspective camera the result has to be divided by its w. If a camera is missing,
// the last matrix stays.
void UIManager::CalculateWorldToUIMatrix() {
    Camera *world = worldCamera(), *ui = uiCamera();
    if (world && ui)
        worldToUIMatrix = glm::inverse(ui->Projection() * ui->View()) * (world->Projection() * world->View());
}

// --- plates above heads ---------------------------------------------------------------------------------------------

void UIManager::HideTopLogo() {
    // A repeated call finds no canvas to work on, so cachedTopLogoSize keeps the value from the
    // first. The flag is set even without a canvas, so that UpdateWorldUIScale hides it once it
    // exists.
    engine::Canvas* plates = hideTopLogo ? nullptr : ui3DRoot();
    hideTopLogo = true;
    if (!plates) return;
    cachedTopLogoSize = plates->GetTransform().LocalScale();
    plates->Owner().SetActive(false);
}
void UIManager::RestoreTopLogo() {
    hideTopLogo = false;
    if (engine::Canvas* plates = ui3DRoot()) plates->Owner().SetActive(true);
    ResetTopLogo(0.65f);
}
void UIManager::ResetTopLogo(float delay) {
    StartRoutine(Panel::TopLogoDepthSort::DelayReSetTopLogo(delay));
}

// --- conversions ----------------------------------------------------------------------------------------------------

float UIManager::GetTransformIsInCameraRightValue(engine::Transform* transform) const {
    if (!transform) return 0;
    engine::vec3 place = transform->Position();
    return GetWorldPosIsInCameraRightValue(place.x, place.y, place.z);
}
// Projects the offset from the camera onto its right axis: positive to the right, negative to the
// left. With the camera at the origin and unturned, (3, 1, 5) gives 3. No camera gives 0, the same
// as a point straight ahead.
float UIManager::GetWorldPosIsInCameraRightValue(float x, float y, float z) const {
    Camera* camera = worldCamera();
    return camera ? glm::dot(engine::vec3(x, y, z) - camera->GetTransform().Position(), camera->GetTransform().Right())
                  : 0;
}
bool UIManager::CheckScreenPointInRectangle(engine::RectTransform& rect, float x, float y) {
    return engine::IsInside(rect, {x, y}, uiCamera());
}
vec2 UIManager::ScreenPointToLocalPoint(engine::RectTransform& rect, float x, float y) {
    vec2 local;
    engine::ScreenToLocal(rect, {x, y}, uiCamera(), local);
    return local;
}
// One ratio, taken from the widths, serves both axes: a screen 2560 wide with a reference width of
// 1280 gives 2 pixels per unit. Without a scaler the landscape design width stands in.
static float PixelsPerCanvasUnit(UIManager& ui) {
    ui.uiRootCanvas();
    float reference = ui.canvasScaler ? ui.canvasScaler->referenceResolution.x : float(GameConst::DESIGN_LAND_W);
    return float(engine::Screen::Current().Width()) / reference;
}
// Pixels to canvas units: at a ratio of 2, (400, 200) becomes (200, 100).
// CanvasPositionToScenePosition is the exact reverse.
vec2 UIManager::ScenePositionToCanvasPosition(float x, float y) {
    return vec2(x, y) / PixelsPerCanvasUnit(*this);
}
vec2 UIManager::CanvasPositionToScenePosition(float x, float y) {
    return vec2(x, y) * PixelsPerCanvasUnit(*this);
}
// Goes through pixels, because that is what the camera's conversion takes. Without a camera both
// this and its reverse give (0, 0).
vec2 UIManager::CanvasPositionToWorldPosition(float x, float y) {
    Camera* camera = uiCamera();
    return camera ? vec2(camera->ScreenToWorld({CanvasPositionToScenePosition(x, y), 0})) : vec2(0);
}
vec2 UIManager::WorldPositionToCanvasPosition(float x, float y) {
    Camera* camera = uiCamera();
    vec2 screen = camera ? vec2(camera->WorldToScreen({x, y, 0})) : vec2(0);
    return ScenePositionToCanvasPosition(screen.x, screen.y);
}
std::vector<engine::UiHit> UIManager::RaycastAll(engine::PointerEventData& data) {
    std::vector<engine::UiHit> hits;
    uiRootCanvas();
    if (eventSystem) eventSystem->RaycastAll(data, hits);
    return hits;
}

/// Into the caller's list, when there is one, and as the result.
static std::vector<engine::UiHit> HitsUnder(UIManager& ui, engine::PointerEventData& data,
                                            const std::optional<engine::LuaTable>& into) {
    std::vector<engine::UiHit> hits = ui.RaycastAll(data);
    if (!into || !*into) return hits;
    const engine::LuaTable& list = *into;
    // Entries left from a longer earlier result are cleared from the end down, so the table stays
    // free of holes: 5 old hits and 2 new ones clear 5, 4, 3.
    for (size_t i = list.Length(); i > hits.size(); --i) list.Set(int64_t(i), engine::Value());
    // Lua lists count from 1, hence the shift.
    for (size_t i = 0; i < hits.size(); ++i) list.Set(int64_t(i) + 1, hits[i]);
    return hits;
}
/// Scripts see matrices as sixteen numbers, row by row.
static std::vector<float> WorldToUINumbers(UIManager& ui) {
    std::vector<float> numbers;
    // The matrix is indexed by column first, so i % 4 is the column and i / 4 the row: number 1
    // comes from column 1 of row 0. The setter uses the same order, so what a script reads it can
    // write back.
    for (int i = 0; i < 16; ++i) numbers.push_back(ui.worldToUIMatrix[i % 4][i / 4]);
    return numbers;
}
static void SetWorldToUINumbers(UIManager& ui, const std::vector<float>& numbers) {
    // Checked before the first write, so a list of the wrong length leaves the matrix whole.
    if (numbers.size() != 16) throw engine::ScriptError("a matrix has 16 numbers, row by row");
    for (int i = 0; i < 16; ++i) ui.worldToUIMatrix[i % 4][i / 4] = numbers[size_t(i)];
}
DESCRIBE(UIManager) {
    type.States<&UIManager::lastOrientation, &UIManager::desiredOrientation, &UIManager::originOrientation,
                &UIManager::lastWorldCameraFov, &UIManager::lastUICameraSize, &UIManager::hideTopLogo,
                &UIManager::cachedTopLogoSize>();
    type.Property<&WorldToUINumbers, &SetWorldToUINumbers>("worldToUIMatrix");
    // The same numbers under a second name, without a setter; scripts write through
    // worldToUIMatrix.
    type.Property<&WorldToUINumbers>("World2UI");
    type.Properties<&UIManager::ScreenAutoRotation>();
    type.Methods<&UIManager::SetScreenOrientation, &UIManager::CheckScreenOrientation, &UIManager::UpdateWorldUIScale,
                 &UIManager::CalculateWorldToUIMatrix, &UIManager::HideTopLogo, &UIManager::RestoreTopLogo,
                 &UIManager::ResetTopLogo, &UIManager::GetTransformIsInCameraRightValue,
                 &UIManager::GetWorldPosIsInCameraRightValue, &UIManager::CheckScreenPointInRectangle,
                 &UIManager::ScreenPointToLocalPoint, &UIManager::ScenePositionToCanvasPosition,
                 &UIManager::CanvasPositionToScenePosition, &UIManager::CanvasPositionToWorldPosition,
                 &UIManager::WorldPositionToCanvasPosition>();
    type.Method<&HitsUnder>("RaycastAll");
}
}  // namespace ZQ::Mgr
