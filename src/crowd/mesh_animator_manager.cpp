/*
 * Runs a crowd of monsters that scripts create, hit, kill and remove through numbered messages.
 * Init registers the handlers; until then a fixed step does nothing. Create fills two static
 * lists, `monsters` and `animators`, which must keep the same order and length, because Tap goes
 * from one to the other by index. Each fixed step advances a monster's clip, lets the shared
 * behaviour tree decide, and then moves its body. Handlers may run in the middle of that loop, so
 * a removed monster is held in `leaving_` until the loop is over.
 */
#include "crowd/mesh_animator_manager.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <limits>

#include "assets/resource_manager.h"
#include "core/game_const.h"
#include "crowd/crowd_tree.h"
#include "engine/base/random.h"
#include "engine/graphics/camera.h"
#include "engine/input/input.h"
#include "engine/physics/rigid_body.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "entities/script_fields.h"

using namespace engine;
using ZQ::ReadField;

using Manager = MeshAnimatorManager;
constexpr const char* residentModel = "35102";
// Paired by position with the operations in Init, so both lists must change together.
constexpr int64_t eventIds[] = {35, 37, 38, 39, 9527};

// --- monsters -------------------------------------------------------------------------------------------------------

MowAttr MowAttr::Read(const LuaTable& table) {
    auto read = [&](const char* key) { return ReadField<int32_t>(table, key); };
    auto tenth = [&](const char* key) { return float(read(key)) * 0.1f; };
    MowAttr a;
    // Stays in tenths here, unlike the fight distances: the constructor of MonsterData scales it,
    // so 85 becomes 8.5 there.
    a.warngDis = read("warngDis");
    a.fightDisMin = tenth("fightDisMin"), a.fightDisMax = tenth("fightDisMax");
    a.nokSpeed = read("nokSpeed"), a.forwardSpeed = read("forwardSpeed"), a.speed = read("speed");
    a.backTimeMin = tenth("backTimeMin"), a.backTimeMax = tenth("backTimeMax");
    a.backSpeedMin = read("backSpeedMin"), a.backSpeedMax = read("backSpeedMax");
    a.moveSpeedMin = tenth("wmoveSpeedMin"), a.moveSpeedMax = tenth("wmoveSpeedMax");
    a.moveTimeMin = tenth("moveTimeMin"), a.moveTimeMax = tenth("moveTimeMax");
    a.colliderRat = tenth("colliderRatio"), a.blockAngle = read("blockAngle");
    return a;
}

// The fight range is drawn once and kept, so monsters of one model can differ. The model's
// attributes must be in `attrs` by then, or the range is the fallback of 3.
MonsterData::MonsterData(int64_t id, int32_t modelID, int32_t warngDis)
    : modelID(modelID),
      id(id),
      warngDis(float(warngDis) * 0.1f),
      fightDis(Manager::Instance()->GetFightRange(modelID)) {}
void MonsterData::Move(float time, float pace, bool forward) {
    // Column 2 of the world matrix is the object's own z axis. The step is added to `way` and the
    // transform stays as it is, so several calls in one step add up.
    if (entityTranform) Move(vec3(entityTranform->ToWorld()[2]) * (forward ? 1.0f : -1.0f), time, pace);
}

Monster::Monster(int64_t id, SceneObject& object, MAnimator& animator, int32_t modelID, int32_t warngDis)
    : GBID(id), obj(&object), data(id, modelID, warngDis) {
    // The data points back at the Monster that holds it, so a Monster must not change its address.
    // Create allocates it by make_shared, and a growing list moves just the pointers.
    data.entity = this, data.entityTranform = &object.GetTransform(), data.animator = &animator;
}

// --- the manager ----------------------------------------------------------------------------------------------------

Manager* Manager::Instance() {
    if (!instance) instance = World::Current().NewObject("mowingma")->AddComponent<Manager>();
    return instance.Get();
}
/// Not every game has a crowd: asking the loader would warn of what is missing.
static bool GameHas(const std::string& model) {
    auto* all = Framework::BundleManager::manifest.Get();
    return all && all->manifest && std::ranges::any_of(all->manifest->Bundles(), [&](std::string_view bundle) {
               return bundle.starts_with("character/" + model);
           });
}
void Manager::Init() {
    // A second call returns here, otherwise every message would be handled twice.
    if (std::exchange(init, true)) return;
    lay = ZQ::Const::LayerDefine::LAYER_MOWING;
    tree = MakeCrowdTree();
    void (Manager::*const operations[])(LuaTable) = {&Manager::Create, &Manager::Hitted, &Manager::Died,
                                                     &Manager::Destroym, &Manager::LeaveMap};
    for (size_t i = 0; i < std::size(eventIds); ++i) {
        // The callback is kept in a member because taking it out again needs an equal one. It
        // captures `this`, so WhenDestroyed has to unregister it.
        listeners_[i] = [this, operation = operations[i]](LuaTable table) { (this->*operation)(table); };
        Messager::AddLuaTable(eventIds[i], listeners_[i]);
    }
    Owner().KeepAcrossScenes();
    // Keeps the model loaded while no monster lives.
    if (!GameHas(residentModel)) return;
    auto path = Print("character/{}/{}.prefab", residentModel, residentModel);
    if (SceneObject* resident = Framework::ResourceManager::Instantiate(path)) {
        resident->GetOrAddComponent<MAnimator>();
        resident->SetParent(&Owner(), false);
        resident->name = Print("temp_{}", residentModel);
        resident->SetActive(false);
    }
}
void Manager::WhenDestroyed() {
    for (size_t i = 0; i < std::size(eventIds); ++i)
        if (init) Messager::RemoveLuaTable(eventIds[i], listeners_[i]);
    // Both lists are static and would outlive the component.
    monsters.clear(), animators.clear();
}

/// The player may be made anew at any time.
void Manager::FindPlayer() {
    if (Player) return;
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    SceneObject* body = player ? player->Owner().Find("PlayerBody") : nullptr;
    Player = body ? &body->GetTransform() : nullptr;
}

void Manager::Create(LuaTable table) {
    auto id = ReadField<int64_t>(table, "id");
    auto model = ReadField<int32_t>(table, "modelId");
    // The first table of a model wins: try_emplace leaves an existing entry alone, though the new
    // table is still read. This comes before the Monster is made, since its constructor looks the
    // attributes up.
    const MowAttr& attr = attrs.try_emplace(model, MowAttr::Read(table)).first->second;
    FindPlayer();
    if (!root) root = GetWorld().NewObject("entity", &Owner());
    SceneObject* made = Framework::ResourceManager::Instantiate(Print("character/{}/{}.prefab", model, model));
    if (!made) return;  // the loader has said why
    made->SetParent(root.Get(), false);
    // Positions come in hundredths: 250 becomes 2.5. A missing key counts as 0.
    auto metres = [&](const char* key) { return ReadField(table, key, 0.0f) * 0.01f; };
    Transform& place = made->GetTransform();
    place.SetPosition({metres("x"), metres("y"), metres("z")});
    place.SetEuler({0, ReadField(table, "w", 0.0f), 0});
    made->name = std::to_string(id);
    auto* animator = made->GetOrAddComponent<MAnimator>();
    animator->colliders.reserve(16);
    animator->SetEnabled(true);
    animator->speed = animator->tempSpeed = float(attr.speed);
    animator->blockAngle = float(attr.blockAngle), animator->gbid = id;
    // Both lists grow together, after the last early return, so a failed load leaves neither of
    // them longer.
    animators.push_back(animator);
    monsters.push_back(std::make_shared<Monster>(id, *made, *animator, model, attr.warngDis));
    for (auto* capsule : made->GetComponents<CapsuleCollider>())
        if (capsule->IsTrigger()) capsule->SetRadius(animator->reach = attr.colliderRat);
    monsters.back()->body.Take(*made);
    tree->Prepare(monsters.back()->data);
    auto message = Make<LuaMowData>();
    message->setup(id, made);
    // Sent last, when the monster is complete and listed, so a listener can answer at once with a
    // message for this id.
    Messager::BroadcastLuaMowData(36, message);
}

// --- what a model does ----------------------------------------------------------------------------------------------

const MowAttr* Manager::Attributes(int32_t model) const {
    // The pointer leads into the map. Adding other models does not invalidate it, as an
    // unordered_map keeps its elements in place when it grows.
    auto found = attrs.find(model);
    return found == attrs.end() ? nullptr : &found->second;
}
/// Scripts may have turned a range round.
static float Between(float a, float b) {
    return TheRandom().Float(std::min(a, b), std::max(a, b));
}
float Manager::GetFightRange(int32_t model) {
    // A model without attributes gets the fixed value; the other getters do the same with their
    // own.
    auto* a = Attributes(model);
    return a ? Between(a->fightDisMin, a->fightDisMax) : 3;
}
int32_t Manager::GetnokSpeed(int32_t model) {
    auto* a = Attributes(model);
    return a ? a->nokSpeed : 8;
}
int32_t Manager::GetforwardSpeed(int32_t model) {
    auto* a = Attributes(model);
    return a ? a->forwardSpeed : 6;
}
float Manager::GetbackTime(int32_t model) {
    auto* a = Attributes(model);
    return a ? Between(a->backTimeMin, a->backTimeMax) : 0.3f;
}
int32_t Manager::GetbackSpeed(int32_t model) {
    auto* a = Attributes(model);
    return a ? TheRandom().Int(std::min(a->backSpeedMin, a->backSpeedMax), std::max(a->backSpeedMin, a->backSpeedMax))
             : 3;
}
float Manager::GetmoveSpeed(int32_t model) {
    auto* a = Attributes(model);
    return a ? Between(a->moveSpeedMin, a->moveSpeedMax) : 2;
}
float Manager::GetmoveTime(int32_t model) {
    auto* a = Attributes(model);
    return a ? Between(a->moveTimeMin, a->moveTimeMax) : 5;
}

// --- steps ----------------------------------------------------------------------------------------------------------

/// A press counts once, however many steps its frame has.
void Manager::EachFrame(float) {
    Input& input = GetWorld().Get<Input>();
    // The press is kept until the next fixed step, since a frame may pass without one. Of several
    // presses in between the first wins, and touches are looked at before the mouse.
    for (const Touch& touch : input.Touches())
        if (touch.phase == TouchPhase::Began && !tapped_) tapped_ = true, tap_ = touch.position;
    if (input.ButtonDown(0) && !tapped_) tapped_ = true, tap_ = input.MousePosition();
}
void Manager::EachFixedStep(float seconds) {
    if (!init) return;
    if (!monsters.empty()) FindPlayer();
    const double time = GetWorld().clock.time;
    Physics& physics = GetWorld().Get<Physics>();
    bodies_.Begin(physics, physics.LayersMeeting(lay), seconds);
    // All that one does at once, while the processor has it at hand. What they tell may remove any of them.
    for (size_t i = monsters.size(); i-- > 0;) {
        // Going backwards, removing the present monster does not shift those still to come. If
        // LeaveMap empties the list at i = 5, the indices 4 to 0 are skipped here. A monster
        // created meanwhile lands at the end and waits for the next step.
        if (i >= monsters.size()) continue;
        // The reference outlives a removal in mid-step because `leaving_` still owns the monster.
        Monster& monster = *monsters[i];
        // The animator is tested before each stage, as the stage before may have destroyed the
        // object.
        if (monster.data.animator) monster.data.animator->UpdateTick(time);
        if (monster.data.animator) Run(monster, seconds);
        if (monster.data.animator) bodies_.Move(monster);
    }
    bodies_.Meet();
    // No reference into a monster is in use any more, so the removed ones can be freed.
    leaving_.clear();
    if (std::exchange(tapped_, false)) Tap();
}
/// Upright, to a level direction of length 1.
static quat Facing(vec2 way) {
    // `way` holds the sine and cosine of the angle about y, and the half-angle formulas give the
    // quaternion without trigonometry. For (1, 0) both w and y are 0.707, a quarter turn. Straight
    // backwards w nears 0 and the division would fail, hence the fixed half turn. The max catches
    // a rounding just below 0.
    float w = std::sqrt(std::max(0.0f, (1 + way.y) / 2));
    return w > 1e-3f ? quat(w, 0, way.x / (2 * w), 0) : quat(0, 0, 1, 0);
}
/// From one direction a small part of the way to another one; none when that is hardly seen.
static std::optional<quat> Turn(vec2 from, vec2 to, float part) {
    const float aside = to.x * from.y - to.y * from.x, ahead = glm::dot(from, to);
    // 0.003 is about 0.17 degrees. With the target behind, `ahead` is negative and the test
    // passes, even at exactly half a turn. A zero vector gives 0 > 0 and so no turn.
    if (!(std::abs(aside) > 0.003f * ahead)) return {};  // also when one of them is no direction
    // Neither vector needs length 1, as atan2 depends on the ratio alone, and it picks the shorter
    // side. From (0, 1) to (1, 0) with part 0.04 it is 90 degrees times 0.04, or 3.6.
    const float angle = std::atan2(aside, ahead) * part;
    // First terms of the series, good for small angles only, so `part` must stay small; the
    // normalize below mends the length.
    const float sine = angle - angle * angle * angle / 6, cosine = 1 - angle * angle / 2;
    return Facing(glm::normalize(vec2(from.x * cosine + from.y * sine, from.y * cosine - from.x * sine)));
}
void Manager::Run(Monster& monster, float seconds) {
    MonsterData& data = monster.data;
    // A monster that is hit or dead makes no decisions; its clip still advances in EachFixedStep.
    if (monster.hitting || monster.died || !data.animator->Enabled()) return;
    // Without a target the distance stays infinite, so no finite range can contain it.
    data.away = std::numeric_limits<float>::infinity();
    if (const Transform* prey = data.animator->prey ? data.animator->prey.Get() : Player.Get()) {
        const mat4& place = data.entityTranform->ToWorld();
        const vec3 way = prey->Position() - vec3(place[3]);
        data.away = glm::length(way);
        // At a step of 0.02 s this is 4 percent of the remaining angle, so the turn slows down as
        // it closes. It is level, while `away` also counts height.
        data.turn = Turn({place[2].x, place[2].z}, {way.x, way.z}, 2 * seconds);
    }
    data.deltaTime = seconds;
    if (tree->CanDoThis(data))
        tree->Update(data);
    else
        tree->Transition(data);
}
void Manager::Tap() {
    Camera* camera = Camera::Main();
    if (!camera || lay < 0) return;
    Ray ray = camera->ScreenRay(tap_);
    RaycastHit hit;
    auto show = [](bool shown) {
        for (auto& monster : monsters)
            if (auto* capsule = monster->body.capsule.Get()) capsule->SetEnabled(shown);
    };
    // The capsules are enabled for this one ray and disabled right after it, before any return.
    show(true);
    GetWorld().Get<Physics>().Raycast(ray.origin, ray.direction, 1000, hit, 1u << lay);
    show(false);
    if (!hit.collider) return;
    auto* animator = hit.collider->Owner().GetComponent<MAnimator>();
    auto found = std::ranges::find(animators, animator, &Ref<MAnimator>::Get);
    // The null test matters: searching for null could match a reference whose animator is gone.
    if (animator && found != animators.end())
        Messager::BroadcastMeshAnimator(41, monsters[size_t(found - animators.begin())]->GBID);
}

// --- what befalls them ----------------------------------------------------------------------------------------------

std::shared_ptr<Monster> Manager::Find(const LuaTable& table) {
    auto id = ReadField<int64_t>(table, "id");
    // Newest first, so with a repeated id the latest monster is meant. The returned pointer keeps
    // it alive while a handler works on it.
    for (size_t i = monsters.size(); i-- > 0;)
        if (monsters[i]->obj && monsters[i]->GBID == id) return monsters[i];
    return nullptr;
}
/// "hit", "hit1" or "hit2" by the skill's last digit.
void Manager::PlayEnd(const std::shared_ptr<Monster>& monster, const LuaTable& table, const std::string& clip) {
    // 1043 ends in 3 and plays the plain clip, 1048 adds "1" and 1050 adds "2". Deaths choose by
    // the same rule.
    int32_t n = ReadField<int32_t>(table, "skillId") % 10;
    MAnimator* animator = monster->data.animator.Get();
    if (!animator) return;
    if (Player) {
        vec3 way = Player->Position() - monster->data.entityTranform->Position();
        // The height is dropped so that the monster stays upright.
        monster->data.entityTranform->SetRotation(LookRotation({way.x, 0, way.z}));
    }
    animator->Play(clip + (n == 0 ? "2" : n < 7 ? "" : "1"));
    if (!monster->finished)
        monster->finished = [held = std::weak_ptr<Monster>(monster)](std::string name) {
            auto it = held.lock();
            MAnimator* shown = it ? it->data.animator.Get() : nullptr;
            if (!shown) return;
            // Takes itself out first, because the event fires again at each further end of a clip.
            shown->OnAnimationFinished.Remove(it->finished);
            if (name.find("die") != name.npos) {
                shown->speed = 0;  // lies as it fell
                shown->OnAnimationFinished.RemoveAll();
            } else {
                shown->Play("idle3");
                // Lets Run decide for it again.
                it->hitting = false;
            }
        };
    animator->OnAnimationFinished.Add(monster->finished);
}
void Manager::Hitted(LuaTable table) {
    auto monster = Find(table);
    if (!monster || monster->died) return;
    monster->hitting = true;
    PlayEnd(monster, table, "hit");
}
void Manager::Died(LuaTable table) {
    auto monster = Find(table);
    if (!monster || monster->died) return;
    // It stays in both lists until a removal message comes; the flag keeps later hits and deaths
    // out.
    monster->died = true;
    MAnimator* animator = monster->data.animator.Get();
    if (animator && animator->shadow) animator->shadow->SetActive(false);
    // The loop below asks for a capsule until none is left, so each must be destroyed at once; a
    // delayed removal would find the same one forever.
    if (auto* body = monster->obj->GetComponent<Rigidbody>()) DestroyNow(body);
    while (auto* capsule = monster->obj->GetComponent<CapsuleCollider>()) DestroyNow(capsule);
    // At speed 0 the death clip would stand still and its end would never be reported.
    if (animator) animator->speed = std::max(animator->speed, 1.0f);
    PlayEnd(monster, table, "die");
}
void Manager::Destroym(LuaTable table) {
    auto monster = Find(table);
    auto found = std::ranges::find(monsters, monster);
    if (!monster || found == monsters.end()) return;
    // The index is taken from `monsters`, so this must come before the erase there.
    animators.erase(animators.begin() + (found - monsters.begin()));
    leaving_.push_back(monster);
    monsters.erase(found);
    DestroyNow(monster->obj.Get());
}
/// No monster is left behind in a map that is gone.
void Manager::LeaveMap(LuaTable) {
    animators.clear();
    leaving_.insert(leaving_.end(), monsters.begin(), monsters.end());
    // The list is emptied before the objects go, so code that runs during their destruction finds
    // no half-removed crowd. `attrs` is kept, so a model has the same values in the next map.
    for (auto& monster : std::exchange(monsters, {}))
        if (monster->obj) DestroyNow(monster->obj.Get());
}

DESCRIBE(MeshAnimatorManager) {
    type.Base<Component>();
    type.Summary("The crowd of cheap monsters round the player.");
    type.StaticProperty<&Manager::Instance>("Instance");
    type.Methods<&Manager::Init>();
}

GROWS(MeshAnimatorManager::monsters);
GROWS(MeshAnimatorManager::animators);
GROWS(MeshAnimatorManager::attrs);
GROWS(MeshAnimatorManager::leaving_);
