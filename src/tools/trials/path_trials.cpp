/*
 * Three separate trials, each set up when enabled and moved on by EachFrame. The first carries an
 * object along curve points, either through a world tween or by looking up timed points each
 * frame. The second computes the fall and rise of a bomb from the time since it last turned, and
 * casts a ray at the ground to decide when to turn or stop. The third lends pooled copies of a
 * weapon to its child points one after the other, fades them and takes them back.
 */
#include "tools/trials/path_trials.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "engine/base/log.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/input/input.h"
#include "engine/particles/particle_system.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/tween/world_tweens.h"
#include "tools/number_text.h"

using engine::SceneObject;
using engine::vec3;

// --- along a curve ---------------------------------------------------------------------------------------------------

void TestPath::WhenCreated() {
    if (curve3DMeshBuilder) paths = curve3DMeshBuilder->GetMovePathLuaPoints();
}
void TestPath::Face(vec3 point) {
    // The points are relative to the parent while LookAt is given a world position. Adding the
    // parent's position is enough as long as the parent is neither turned nor scaled.
    engine::Transform* parent = effectTra->Parent();
    effectTra->LookAt((parent ? parent->Position() : vec3(0)) + point);
}
void TestPath::WhenEnabled() {
    // Stays true on the early return and in tween mode, so that EachFrame leaves the object alone.
    isOver = true;
    if (!effectTra || paths.size() < 2) return;
    effects::PutBack(effectTra);
    // A lastIndex of -1 means that no stretch has begun, which makes EachFrame take its first
    // start from the object itself.
    last = vec3(0), lastIndex = -1, curPathIndex = 0, begun_ = effects::Now(*this);
    if (!isTween) {
        points = GetPathDatas<vec3>(paths, duration);
        isOver = false;
        return;
    }
    tween.Kill(true);
    engine::Ref<TestPath> me = this;
    engine::PathOptions options;
    options.onWaypoint = [me](int) {
        // The first call raises curPathIndex from 0 to 1 and turns the object to paths[1]. Once
        // the counter reaches the number of points there is nothing left to face.
        if (me && me->effectTra && ++me->curPathIndex < int(me->paths.size()))
            me->Face(me->paths[size_t(me->curPathIndex)]);
    };
    engine::Ref<engine::Transform> place = effectTra;
    tween = GetWorld().Get<engine::WorldTweens>().Path([place] { return place->LocalPosition(); },
                                                       [place](const vec3& at) { place->SetLocalPosition(at); }, paths,
                                                       duration, options);
    // The getter and setter use the transform without a check, so the tween is given a test of
    // whether it still exists.
    tween.SetAlive([place] { return bool(place); }).SetEase(engine::Ease::Linear);
}
int TestPath::GetNextIndex() const {
    // Point 0 is just the start, so the search begins at 1 and goes one beyond the last point
    // whose time is over. If points 1 to 3 end at 0.5, 1 and 2 seconds, 0.7 gives 2, and 2.5 gives
    // 4, which is cut to 3. Without points the result is -1.
    int next = 1;
    for (int i = 1; i < int(points.size()); ++i)
        if (points[size_t(i)].startTime + points[size_t(i)].durationTime < curTime) next = i + 1;
    return std::min(next, int(points.size()) - 1);
}
void TestPath::EachFrame(float) {
    auto& input = GetWorld().Get<engine::Input>();
    auto again = [&](const char* key, const engine::Ref<SceneObject>& object) {
        if (input.KeyDown(key)) effects::Show(object, false), effects::Show(object, true);
    };
    // The keys are read before the return below, so they also work in tween mode and after a run
    // has ended.
    again("a", tweenTrans), again("s", doPathTrans);
    if (isTween || isOver || !effectTra) return;

    curTime = float(effects::Now(*this) - begun_);
    int index = GetNextIndex();
    const auto& target = points[size_t(index)];
    if (index != lastIndex) {
        // The first stretch starts where the object stands. Later ones start at the exact point of
        // the stretch just left, not at the place the last frame happened to reach.
        startPos = lastIndex < 0 ? effectTra->LocalPosition() : points[size_t(lastIndex)].point;
        lastIndex = index;
        Face(target.point);
    }
    // A stretch without duration counts as done, which avoids a division by zero. One that starts
    // at 0.5 and lasts 0.5 is half done at 0.75.
    float part = target.durationTime > 0 ? (curTime - target.startTime) / target.durationTime : 1;
    vec3 place = engine::Lerp(startPos, target.point, part);
    effectTra->SetLocalPosition(place);
    // The exchange stores the new place and yields the former one, so this is the distance covered
    // in this frame.
    float way = glm::distance(place, std::exchange(last, place));
    if (way < 0.06f) engine::Log("index:{},{}", index, tools::NumberText(way));
    // Checked after the move, so the frame that passes the duration still places the object.
    isOver = curTime > duration;
}

// --- the bouncing bomb -----------------------------------------------------------------------------------------------

void WendiniCtrl_Test::WhenEnabled() {
    bombTime = effects::Now(*this) + double(durationTime);
    curHTime = curVTime = curHSpeed = curVSpeed = curX = downToUpSpeed = lastHeight = 0;
    isBomb = isFirstDownToUp = isOver = false, isDown = true;
    curStateStartHeight = startHeight;
    effects::PutAt(wendiniEffectTra, {0, startHeight, 0});
    effects::Show(bombObj, false), effects::Show(wendiniEffectTra, true);
}
void WendiniCtrl_Test::Bomb(vec3 position) {
    // Lets the explosion happen once until the next enabling, whether the timer or an outside
    // caller comes first.
    if (std::exchange(isBomb, true)) return;
    if (bombObj) bombObj->GetTransform().SetPosition(position);
    effects::Show(bombObj, true), effects::Show(wendiniEffectTra, false);
}
void WendiniCtrl_Test::EachFrame(float seconds) {
    if (isBomb || !wendiniEffectTra) return;
    // Comes before the check of isOver, so a bomb that has stopped moving still goes off in time.
    if (effects::Now(*this) >= bombTime) return Bomb(GetEffectPos());
    if (isOver) return;
    curHTime += seconds, curVTime += seconds;
    curHSpeed = hStartSpeed + a * curHTime;
    // Computed from the whole time instead of summed up by frame, so the path doesn't depend on
    // the frame rate. With a start speed of 10 and an acceleration of -3, one second gives a speed
    // of 7 and a distance of 8.5.
    curX = hStartSpeed * curHTime + 0.5f * a * curHTime * curHTime;
    isDown ? Downward() : Upward();
    // Past this moment the formula would carry the bomb backwards. With the default values it
    // comes after 10 / 3 seconds.
    if (curHSpeed <= 0) isOver = true;
}
bool WendiniCtrl_Test::OverGround(engine::RaycastHit& hit) const {
    // The ray goes along the effect's own down direction. The mask has one bit, 1024 for layer 10,
    // and the & 31 keeps the shift within the 32 bits for which it is defined.
    return GetWorld().Get<engine::Physics>().Raycast(GetEffectPos(), -wendiniEffectTra->Up(), 1e5f, hit,
                                                     1u << (ground & 31));
}
void WendiniCtrl_Test::PutAtHeight(float height) {
    vec3 here = GetEffectPos();
    wendiniEffectTra->SetPosition({here.x, height, here.z});
}
void WendiniCtrl_Test::Downward() {
    lastPos = GetEffectPos();
    // Positive means downwards here, but upwards in Upward. CloseDownStartUp relies on this value
    // for the rebound, so it has to be set before that call.
    curVSpeed = g * curVTime;
    wendiniEffectTra->SetLocalPosition({0, curStateStartHeight - 0.5f * g * curVTime * curVTime, curX});
    engine::RaycastHit hit;
    bool over = OverGround(hit);
    // With the default distances the bomb turns between 0.1 and 0.2 above the ground and falls on
    // while higher. A long frame can skip that band; then the ground height of an earlier frame,
    // if there is one, serves for the turn.
    if (over && hit.distance > overDownDiss) {
        if (hit.distance <= switchDownToUpDiss) CloseDownStartUp();
        // Written after CloseDownStartUp, which clears it, so that the height found in this frame
        // is kept.
        lastHeight = hit.point.y;
    } else if (lastHeight > 0) {
        PutAtHeight(lastHeight);
        CloseDownStartUp();
    } else {
        // There is no earlier height to turn at. Without ground below, this step is taken back;
        // otherwise the bomb is set to its least height, and the motion ends either way.
        isOver = true;
        if (!over) return wendiniEffectTra->SetPosition(lastPos);
        vec3 place = wendiniEffectTra->LocalPosition();
        wendiniEffectTra->SetLocalPosition({place.x, overDownDiss, place.z});
        lastHeight = hit.point.y;
    }
}
void WendiniCtrl_Test::Upward() {
    // Just the first step up keeps the place before it, so that it can be taken back if no ground
    // lies below. Later steps without ground stop where they are.
    if (isFirstDownToUp) lastPos = GetEffectPos();
    float height = curStateStartHeight + downToUpSpeed * curVTime - 0.5f * g * curVTime * curVTime;
    curVSpeed = downToUpSpeed - g * curVTime;
    wendiniEffectTra->SetLocalPosition({0, height, curX});
    // The peak is reached. The ground check still runs in this frame and may make the same switch
    // again, which writes the same values.
    if (curVSpeed <= 0) CloseUpStartDown();
    engine::RaycastHit hit;
    if (OverGround(hit)) {
        if (hit.distance <= overUpDiss)
            isOver = true;
        else if (hit.distance <= switchUpToDownDiss)
            CloseUpStartDown();
        lastHeight = hit.point.y;
    } else {
        if (isFirstDownToUp) wendiniEffectTra->SetPosition(lastPos);
        isOver = true;
    }
    isFirstDownToUp = false;
}
void WendiniCtrl_Test::CloseDownStartUp() {
    curStateStartHeight = wendiniEffectTra->LocalPosition().y;
    curVTime = lastHeight = 0;
    isDown = false, isFirstDownToUp = true;
    // Landing at 4 with an elastic of 0.5 starts the rise at 2. Height goes with the square of the
    // speed, so it gets a quarter as high.
    downToUpSpeed = curVSpeed * elastic;
}
void WendiniCtrl_Test::CloseUpStartDown() {
    curStateStartHeight = wendiniEffectTra->LocalPosition().y;
    // Time starts again at 0, so the fall begins without speed from the height just stored.
    curVTime = 0, isDown = true;
}

// --- the whirling weapon ---------------------------------------------------------------------------------------------

void PilihuixuanzhanCtrl_Test::WhenCreated() {
    // The order of the children is the order of showing. The hidden template is added below the
    // same owner later and so doesn't become a point.
    for (SceneObject* child : Owner().Children()) pointDatas.push_back({child});
}
void PilihuixuanzhanCtrl_Test::WhenEnabled() {
    curTime = 0, showIndex = 0;
    RecycleAll();
}
void PilihuixuanzhanCtrl_Test::WhenDestroyed() {
    DropCopies();
    engine::Destroy(weaponGo.Get());
}
void PilihuixuanzhanCtrl_Test::Open(int id, SceneObject* weapon, bool realSkill) {
    isOpen = true, isRealSkill = realSkill;
    RefreshWeaponInfo(id, weapon);
}
void PilihuixuanzhanCtrl_Test::RefreshWeaponInfo(int id, SceneObject* weapon) {
    // Ids have to differ from 0: that is the initial value, and EachFrame takes it for no weapon.
    if (id == weaponId) return;
    weaponId = id;
    // The copies were made from the old weapon, so they go before the template is replaced.
    DropCopies();
    engine::Destroy(weaponGo.Get());
    weaponGo = weapon ? engine::Instantiate(*weapon, &Owner()) : nullptr;
    if (!weaponGo) return;
    // Switched off in the template, so that the copies are made from one whose particles are
    // already off.
    for (auto* system : weaponGo->GetComponentsBelow<engine::ParticleSystem>(true)) system->Owner().SetActive(false);
    weaponGo->SetActive(false);
}
void PilihuixuanzhanCtrl_Test::EachFrame(float seconds) {
    if (weaponId == 0 || !weaponGo) return;
    // Runs whether open or not, so copies that are out when Close is called still fade and are
    // taken back.
    for (PointData& point : pointDatas) {
        if (point.weapon < 0) continue;
        if (effects::Now(*this) >= point.closeTime)
            Recycle(point);
        else
            Fade(weaponInfoDatas[size_t(point.weapon)], seconds);
    }
    // Shows one point a frame at most, and the count restarts at 0. With frames of 0.016 and an
    // interval of 0.02, each second frame shows one.
    if (!isOpen || (curTime += seconds) < showIntervalTime) return;
    curTime = 0;
    if (showIndex < pointDatas.size())
        Show(pointDatas[showIndex++]);
    else
        isOpen = false;
}
void PilihuixuanzhanCtrl_Test::Show(PointData& point) {
    if (!point.pointGo) return;
    // Has to come before the reference to the copy below: it may add to the vector, which can move
    // the elements.
    point.weapon = GetNoUseWeaponInfoData();
    point.closeTime = effects::Now(*this) + double(fadeOutTime);
    point.pointGo->SetActive(true);
    WeaponInfoData& copy = weaponInfoDatas[size_t(point.weapon)];
    copy.isUse = true;
    for (MatData& data : copy.matDatas) {
        // Set anew at each showing, because the last fade has lowered the alpha of curColor.
        data.curColor = isRealSkill ? realSkillColor : data.originalColor;
        if (data.mat) data.mat->SetColor("_Color", data.curColor);
    }
    copy.weaponGo->SetParent(point.pointGo.Get());
    effects::ResetLocal(copy.weaponGo->GetTransform());
    copy.weaponGo->SetActive(true);
}
void PilihuixuanzhanCtrl_Test::Fade(WeaponInfoData& copy, float seconds) {
    if (fadeOutTime <= 0) return;
    copy.fadeCurTime += seconds;
    for (MatData& data : copy.matDatas) {
        // Starts from the alpha already lowered, with a growing share, so it falls faster than a
        // straight line. With a fade of 0.2 and frames of 0.05, 1 goes to 0.75, 0.375, 0.09375 and
        // 0.
        data.curColor.a = engine::Lerp(data.curColor.a, 0.0f, copy.fadeCurTime / fadeOutTime);
        if (data.mat) data.mat->SetColor("_Color", data.curColor);
    }
}
void PilihuixuanzhanCtrl_Test::Recycle(PointData& point) {
    // The index is cleared at once, so recycling a point twice does no harm.
    int weapon = std::exchange(point.weapon, -1);
    effects::Show(point.pointGo, false);
    if (weapon < 0) return;
    WeaponInfoData& copy = weaponInfoDatas[size_t(weapon)];
    copy.isUse = false, copy.fadeCurTime = 0;
    effects::Show(copy.weaponGo, false);
    for (MatData& data : copy.matDatas)
        if (data.mat) data.mat->SetColor("_Color", data.originalColor);
}
void PilihuixuanzhanCtrl_Test::RecycleAll() {
    for (PointData& point : pointDatas) Recycle(point);
}
void PilihuixuanzhanCtrl_Test::DropCopies() {
    // The points hold indices into weaponInfoDatas, so they have to let go before it is emptied.
    RecycleAll();
    for (WeaponInfoData& copy : weaponInfoDatas) engine::Destroy(copy.weaponGo.Get());
    weaponInfoDatas.clear();
}
int PilihuixuanzhanCtrl_Test::GetNoUseWeaponInfoData() {
    // Gives an index, since a pointer could go stale when the vector grows. The pool becomes as
    // large as the number shown at once: a fade of 0.2 and an interval of 0.02 need about ten.
    for (size_t i = 0; i < weaponInfoDatas.size(); ++i)
        if (!weaponInfoDatas[i].isUse && weaponInfoDatas[i].weaponGo) return int(i);
    WeaponInfoData copy{engine::Instantiate(*weaponGo), {}};
    static constexpr const char* shader = "SRP/Effect/SimpleParticle";
    auto* renderer = copy.weaponGo->GetComponentBelow<engine::SkinnedMeshRenderer>(true);
    // A copy without a skinned renderer gets no materials here, so it is shown and hidden without
    // a fade.
    for (auto& material : renderer ? renderer->OwnMaterials() : std::vector<engine::Ref<engine::Material>>()) {
        if (!material) continue;
        if (!engine::Shader::Find(shader)) {
            engine::Error("shader:{},没有找到", shader);
            continue;
        }
        material->SetShader(shader);
        material->SetFloat("_BlendDst", 10);  // what is behind it shows as far as it has faded
        // curColor is left unset, as Show fills it before Fade reads it.
        copy.matDatas.push_back({material, material->GetColor("_Color"), {}});
    }
    weaponInfoDatas.push_back(std::move(copy));
    return int(weaponInfoDatas.size()) - 1;
}

DESCRIBE(TestPath) {
    type.Base<engine::Component>();
    type.Fields<&TestPath::tweenTrans, &TestPath::doPathTrans, &TestPath::effectTra, &TestPath::curve3DMeshBuilder,
                &TestPath::duration, &TestPath::isTween>();
}
DESCRIBE(WendiniCtrl_Test) {
    using T = WendiniCtrl_Test;
    type.Base<engine::Component>();
    type.Fields<&T::wendiniEffectTra, &T::bombObj, &T::durationTime, &T::ground, &T::elastic, &T::startHeight, &T::g,
                &T::a, &T::hStartSpeed, &T::switchDownToUpDiss, &T::switchUpToDownDiss, &T::overDownDiss,
                &T::overUpDiss>();
}
DESCRIBE(PilihuixuanzhanCtrl_Test) {
    using T = PilihuixuanzhanCtrl_Test;
    type.Base<engine::Component>();
    type.Fields<&T::showIntervalTime, &T::fadeOutTime, &T::realSkillColor>();
    type.Methods<&T::Open, &T::Close, &T::RefreshWeaponInfo>();
}

GROWS(TestPath::paths);
GROWS(TestPath::points);
GROWS(PilihuixuanzhanCtrl_Test::pointDatas);
GROWS(PilihuixuanzhanCtrl_Test::weaponInfoDatas);
