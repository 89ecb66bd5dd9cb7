#pragma once
#include <cmath>
#include <memory>
#include <optional>
#include <unordered_map>

#include "crowd/behaviour_tree.h"
#include "crowd/crowd_bodies.h"
#include "crowd/mesh_animator.h"
#include "crowd/messager.h"

/// Hundreds of cheap monsters round the player: no entities, no skeletons, one behaviour tree for all. The scripts
/// create, hit, kill and remove them by number, see crowd/messager.h. They live on the object "mowingma" and on the
/// layer "mowing", and move in the physics steps. Threads: main thread.
/// They may come once there is a main player, or a script has called MeshAnimatorManager.Instance:Init().

/// How a model behaves: from the table of the first monster that has it.
struct MowAttr {
    int32_t warngDis = 0;                    // tenths of a metre
    float fightDisMin = 0, fightDisMax = 0;  // metres
    int32_t nokSpeed = 0, forwardSpeed = 0;  // metres a second
    int32_t speed = 0;                       // frames a second
    float backTimeMin = 0, backTimeMax = 0;
    int32_t backSpeedMin = 0, backSpeedMax = 0;
    float moveSpeedMin = 0, moveSpeedMax = 0, moveTimeMin = 0, moveTimeMax = 0;
    float colliderRat = 0;
    int32_t blockAngle = 0;
    static MowAttr Read(const engine::LuaTable& table);
};

struct Monster;

/// What the behaviours know of a monster.
class MonsterData final : public BTData {
public:
    MonsterData(int64_t id, int32_t modelID, int32_t warngDis);
    int32_t modelID;
    int64_t id;
    Monster* entity = nullptr;
    engine::Ref<engine::Transform> entityTranform;
    engine::Ref<MAnimator> animator;
    float deltaTime = 0, away = 0;  // metres to the player in this step
    bool wasBorn = false;
    float warngDis;
    bool targetted = false, attacked = false;
    float fightDis, moveTime = 0, backTime = 0;
    engine::vec3 dir{0};  // of the step aside; zero: it stands
    float speed = 0;
    int32_t nockSpeed = 0, fowardSpeed = 0, backSpeed = 0;
    bool firstBorn = false;  // it has moved once

    engine::vec3 way{0};               // of this step; its body goes it, see CrowdBodies
    std::optional<engine::quat> turn;  // after this step

    void Move(float time, float speed, bool forward);
    void Move(engine::vec3 direction, float time, float speed) { way += direction * std::abs(time) * speed; }
};

struct Monster {
    Monster(int64_t id, engine::SceneObject& object, MAnimator& animator, int32_t modelID, int32_t warngDis);
    int64_t GBID;
    engine::Ref<engine::SceneObject> obj;
    MonsterData data;
    bool hitting = false, died = false;
    CrowdBody body;
    engine::Callback<void(std::string)> finished;  // at the end of a hit or a death
};

class MeshAnimatorManager final : public engine::Component {
public:
    static inline engine::Ref<MeshAnimatorManager> instance;
    static inline std::vector<std::shared_ptr<Monster>> monsters;
    static inline std::vector<engine::Ref<MAnimator>> animators;  // of the monster at the same place
    static inline engine::Ref<engine::Transform> Player;          // their body; none while there is no player
    int32_t lay = -1;
    engine::Ref<engine::SceneObject> root;
    bool init = false;
    std::shared_ptr<BTree> tree;
    std::unordered_map<int64_t, MowAttr> attrs;

    static MeshAnimatorManager* Instance();
    void Init();

    // --- of a model; some are drawn anew at each call ---
    float GetFightRange(int32_t model);
    int32_t GetnokSpeed(int32_t model);
    int32_t GetforwardSpeed(int32_t model);
    float GetbackTime(int32_t model);
    int32_t GetbackSpeed(int32_t model);
    float GetmoveSpeed(int32_t model);
    float GetmoveTime(int32_t model);

    void EachFrame(float seconds) override;
    void EachFixedStep(float seconds) override;
    void WhenDestroyed() override;

private:
    void Create(engine::LuaTable table);
    void Hitted(engine::LuaTable table);
    void Died(engine::LuaTable table);
    void Destroym(engine::LuaTable table);
    void LeaveMap(engine::LuaTable table);
    const MowAttr* Attributes(int32_t model) const;
    static std::shared_ptr<Monster> Find(const engine::LuaTable& table);
    static void FindPlayer();
    void PlayEnd(const std::shared_ptr<Monster>& monster, const engine::LuaTable& table, const std::string& clip);
    void Run(Monster& monster, float seconds);
    void Tap();
    MCallback<engine::LuaTable> listeners_[5];
    std::vector<std::shared_ptr<Monster>> leaving_;  // one may have been told to go in the middle of its step
    CrowdBodies bodies_;
    engine::vec2 tap_{0};
    bool tapped_ = false;
};
