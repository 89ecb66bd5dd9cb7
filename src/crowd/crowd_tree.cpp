/*
 * Builds the one tree that the crowd's monsters run through, from conditions that read a
 * MonsterData and behaviours that change it. They work together through its fields: NOD_Stay draws
 * whether to attack and how long to wait, NOD_Attack sets the length of the retreat, and the
 * conditions pick a branch by them in later steps. Running, retreating and being pushed away never
 * finish by themselves; they last until the parent chooses another child.
 */
#include "crowd/crowd_tree.h"

#include <glm/geometric.hpp>

#include "crowd/mesh_animator_manager.h"
#include "engine/base/random.h"
#include "engine/physics/rigid_body.h"

namespace {
using Manager = MeshAnimatorManager;

// --- conditions -----------------------------------------------------------------------------------------------------

bool WasBorn(MonsterData& d) {
    return d.wasBorn;
}
bool Attacks(MonsterData& d) {
    // NOD_Stay sets moveTime and draws targetted, so an attack waits until that time is up.
    return d.moveTime <= 0 && d.targetted && !d.animator->isBlocked();
}
bool TooNear(MonsterData& d) {
    return d.away < 2 || d.animator->blockAway();
}
/// Without a player, they stay where they are.
bool Stays(MonsterData& d) {
    return d.moveTime > 0 || !Manager::Player || d.away < d.warngDis || d.animator->isBlocked();
}
bool HasAttacked(MonsterData& d) {
    return d.attacked;
}
bool IsBack(MonsterData& d) {
    return d.backTime <= 0;
}
bool HasReached(MonsterData& d) {
    return d.away < d.fightDis;
}
template <bool (*test)(MonsterData& d)>
struct Condition final : BTrunk_Leaf {
    // The tree must be run with a MonsterData: the cast isn't checked.
    bool IsTrue(BTData& data) override { return test(static_cast<MonsterData&>(data)); }
};
using Con_wasBorn = Condition<WasBorn>;
using Con_Attack = Condition<Attacks>;
using Con_PushAway = Condition<TooNear>;
using Con_Stay = Condition<Stays>;
using Con_attacked = Condition<HasAttacked>;
using Con_backed = Condition<IsBack>;
using Con_reached = Condition<HasReached>;

// --- behaviours -----------------------------------------------------------------------------------------------------

constexpr float fade = 0.3f;

bool Shows(MonsterData& d, const char* clip) {
    MAnimationData* now = d.animator->currentAnimation();
    return now && now->name.find(clip) != now->name.npos;
}
/// The first move of its life begins at once.
void StartClip(MonsterData& d, const char* clip) {
    if (!std::exchange(d.firstBorn, true))
        d.animator->Play(clip);
    else if (!Shows(d, clip))
        d.animator->Crossfade(clip, fade);
}

struct Behaviour : BTLeaf {
    void OnEnter(BTData& data) final { Enter(static_cast<MonsterData&>(data)); }
    NodeStatus OnUpdate(BTData& data) final {
        return Continue(static_cast<MonsterData&>(data)) ? NodeStatus::Executing : NodeStatus::Finished;
    }
    // The status is dropped: Leave does the same whether the behaviour finished or was cut short,
    // so a broken-off attack counts as made.
    void OnExit(BTData& data, NodeStatus) final { Leave(static_cast<MonsterData&>(data)); }
    virtual void Enter(MonsterData& d) = 0;
    virtual bool Continue(MonsterData& d) = 0;  // false: it is through
    virtual void Leave(MonsterData&) {}
};

struct NOD_Born final : Behaviour {
    void Enter(MonsterData& d) override {
        d.animator->speed = 24;
        d.animator->Play("spawn");
    }
    // Progress is 1 on the last frame but one only, which a long tick can skip; Rests then catches
    // the end.
    bool Continue(MonsterData& d) override { return d.animator->Progress() != 1 && !d.animator->Rests(); }
    void Leave(MonsterData& d) override {
        // Set only on leaving: until then the guard in MakeCrowdTree still picks this branch,
        // which gives the leaf the further update in which it exits.
        d.wasBorn = true;
        d.animator->speed = d.animator->tempSpeed;
        // From here on CrowdBodies::Move takes it as loose, so it falls and can be pushed.
        if (auto* body = d.animator->Owner().GetComponent<engine::Rigidbody>())
            body->useGravity = true, body->SetKinematic(false);
    }
};
struct NOD_Forward final : Behaviour {
    void Enter(MonsterData& d) override {
        StartClip(d, "run");
        d.fowardSpeed = Manager::Instance()->GetforwardSpeed(d.modelID);
    }
    bool Continue(MonsterData& d) override { return d.Move(d.deltaTime, float(d.fowardSpeed), true), true; }
};
struct Nod_Moveback final : Behaviour {
    void Enter(MonsterData& d) override {
        StartClip(d, "walk");
        d.backSpeed = Manager::Instance()->GetbackSpeed(d.modelID);
    }
    bool Continue(MonsterData& d) override {
        d.Move(d.deltaTime, float(d.backSpeed), false);
        d.backTime -= d.deltaTime;
        return true;
    }
    // However the retreat ends, the attack is over with it; the next one needs a new draw in
    // NOD_Stay.
    void Leave(MonsterData& d) override { d.targetted = false, d.backTime = 0; }
};
struct NOD_NokAway final : Behaviour {
    void Enter(MonsterData& d) override { d.nockSpeed = Manager::Instance()->GetnokSpeed(d.modelID); }
    bool Continue(MonsterData& d) override {
        d.Move(-d.animator->GetTransform().Forward(), d.deltaTime, float(d.nockSpeed));
        return true;
    }
};
struct NOD_Attack final : Behaviour {
    void Enter(MonsterData& d) override {
        if (!Shows(d, "skill")) d.animator->Crossfade("skill1", fade);
        Messager::BroadcastMeshAnimator(42, d.id);
    }
    bool Continue(MonsterData& d) override { return d.animator->Progress() != 1 && !d.animator->Rests(); }
    void Leave(MonsterData& d) override {
        d.attacked = true;
        d.fightDis = Manager::Instance()->GetFightRange(d.modelID);
        // While this is above 0, Nod_Moveback comes before running and striking.
        d.backTime = Manager::Instance()->GetbackTime(d.modelID);
    }
};
struct NOD_Stay final : Behaviour {
    void Enter(MonsterData& d) override {
        // If another branch cut the stay short, it goes on with what is left of its time and with
        // the same direction and speed.
        if (d.moveTime > 0) return;
        MAnimator& animator = *d.animator;
        // Has to come before the clip is chosen, since it also sets animator.right.
        d.dir = animator.stay_dir();
        d.moveTime = Manager::Instance()->GetmoveTime(d.modelID);
        d.speed = Manager::Instance()->GetmoveSpeed(d.modelID);
        if (!animator.isBlocked()) {
            // Only draws above 20 count, so attacks are rare. A new one clears attacked, which
            // would otherwise bar NOD_Attack.
            d.targetted = engine::TheRandom().Int(1, 22) > 20;
            if (d.targetted && d.attacked) d.attacked = false;
        }
        const char* clip = d.dir == engine::vec3(0) ? "idle1" : animator.right ? "right" : "left";
        MAnimationData* now = animator.currentAnimation();
        bool first = !std::exchange(d.firstBorn, true), shown = now && now->name == clip;
        // Side steps start at once and idling is faded in; after the first move, a clip already
        // shown isn't restarted.
        if (first || (!shown && d.dir != engine::vec3(0)))
            animator.Play(clip);
        else if (!shown)
            animator.Crossfade(clip, fade);
    }
    bool Continue(MonsterData& d) override {
        d.moveTime -= d.deltaTime;
        if (d.dir != engine::vec3(0)) d.Move(d.dir, d.deltaTime, d.speed);
        return d.moveTime > 0;
    }
};

template <class Guard, class Test, class Node>
std::shared_ptr<BTree> When() {
    auto order = std::make_shared<BTree_Order>();
    order->AddChild(std::make_shared<Node>());
    return order->SetTrunk(std::make_shared<Guard>(std::make_shared<Test>()));
}
using Not = BTrunk_Not;
using Yes = BTrunk_Yes;
}  // namespace

std::shared_ptr<BTree> MakeCrowdTree() {
    // The order of children is their priority. With a fightDis of 3, a monster 10 away runs,
    // strikes at 2.5 and then retreats while backTime lasts. NOD_Stay has no guard, so this branch
    // can always do something.
    auto attacktree = std::make_shared<BTree_Prior>();
    attacktree->AddChild(When<Yes, Con_PushAway, NOD_NokAway>())
        .AddChild(When<Not, Con_backed, Nod_Moveback>())
        .AddChild(When<Not, Con_reached, NOD_Forward>())
        .AddChild(When<Not, Con_attacked, NOD_Attack>())
        .AddChild(std::make_shared<NOD_Stay>());
    auto attacks = std::make_shared<BTree_Order>();
    attacks->AddChild(attacktree);
    auto root = std::make_shared<BTree_Prior>();
    // Birth comes before all else, and NOD_Forward at the end has no guard, so the root never
    // refuses. The NOD_NokAway here is another node than the one in attacktree, with a context of
    // its own.
    root->AddChild(When<Not, Con_wasBorn, NOD_Born>())
        .AddChild(attacks->SetTrunk(std::make_shared<Yes>(std::make_shared<Con_Attack>())))
        .AddChild(When<Yes, Con_PushAway, NOD_NokAway>())
        .AddChild(When<Yes, Con_Stay, NOD_Stay>())
        .AddChild(std::make_shared<NOD_Forward>());
    return root;
}
