/*
 * Exercises the pieces of the crowd one at a time: the message bus, the neighbour checks, the
 * behaviour tree and the playback of vertex clips. The tree tests tick shared nodes with separate
 * agents and compare the diary that the leaves write into each agent. The clip tests move the
 * clock by hand and read the frame back from the shown mesh, since a clip's single vertex stands
 * at x equal to its frame number. The bus keeps its listeners in static state, so its test clears
 * them at both ends.
 */
#include <gtest/gtest.h>

#include "crowd/behaviour_tree.h"
#include "crowd/mesh_animator_manager.h"
#include "engine/scene/world.h"

using engine::LuaTable;
using engine::vec3;

// --- the bus --------------------------------------------------------------------------------------------------------

TEST(Messager, KeepsOneKindANumber) {
    Messager::Clear();
    std::string heard;
    // Both listeners append to one string, so the expected text checks the order of delivery as
    // well as the ids.
    MCallback<int64_t> first = [&](int64_t id) { heard += "a" + std::to_string(id); };
    MCallback<int64_t> second = [&](int64_t id) { heard += "b" + std::to_string(id); };
    Messager::BroadcastMeshAnimator(41, 1);  // without a listener: silence
    Messager::AddMeshAnimator(41, first), Messager::AddMeshAnimator(41, second);
    // The number already carries int64_t listeners, so this one of another type isn't added, and
    // the table sent next reaches nobody.
    Messager::AddLuaTable(41, MCallback<LuaTable>([&](LuaTable) { heard += "table"; }));  // refused
    Messager::BroadcastLuaTable(41, {});
    // An id of 2^60 shows that the value isn't cut to 32 bits on its way.
    Messager::BroadcastMeshAnimator(41, int64_t(1) << 60);
    EXPECT_EQ(heard, "a1152921504606846976b1152921504606846976");
    // The number gives up its type once both of its listeners are gone.
    Messager::RemoveMeshAnimator(41, first), Messager::RemoveMeshAnimator(41, second);
    Messager::AddLuaTable(41, MCallback<LuaTable>([&](LuaTable) { heard = "table"; }));  // free again
    Messager::BroadcastLuaTable(41, {});
    EXPECT_EQ(heard, "table");
    Messager::Clear();
}

// --- neighbours -----------------------------------------------------------------------------------------------------

TEST(MAnimator, IsBlockedUpToTwoMetresAndPushedBelowOne) {
    engine::World world;
    auto* animator = world.NewObject("monster")->AddComponent<MAnimator>();
    // The edges differ: a neighbour at exactly 2 still blocks, while one at exactly 1 no longer
    // pushes.
    for (auto [away, blocked, pushed] :
         {std::tuple(0.99f, true, true), {1.0f, true, false}, {2.0f, true, false}, {2.01f, false, false}}) {
        animator->colliders = {{0, 0, away}};
        EXPECT_EQ(animator->isBlocked(), blocked) << away;
        EXPECT_EQ(animator->blockAway(), pushed) << away;
    }
}

// --- the tree -------------------------------------------------------------------------------------------------------

namespace {
// What differs between agents lives here and not in the nodes, which is why one tree can serve
// several of them. The leaves below cast to this type unchecked, so their trees may only be ticked
// with an Agent.
struct Agent : BTData {
    bool may[2] = {};
    std::string diary;
};
struct May final : BTrunk_Leaf {
    explicit May(int i) : which(i) {}
    int which;
    bool IsTrue(BTData& data) override { return static_cast<Agent&>(data).may[which]; }
};
// Leaves a trace of each call: "+a" for entering, "a" for an update, "-a" for leaving when
// finished and "!a" for leaving with another status.
struct Deed final : BTLeaf {
    Deed(std::string n, bool at) : name(std::move(n)), atOnce(at) {}
    std::string name;
    // When false, the leaf keeps executing until something else ends it.
    bool atOnce;
    std::string& Diary(BTData& data) { return static_cast<Agent&>(data).diary; }
    void OnEnter(BTData& data) override { Diary(data) += "+" + name; }
    NodeStatus OnUpdate(BTData& data) override {
        Diary(data) += name;
        return atOnce ? NodeStatus::Finished : NodeStatus::Executing;
    }
    void OnExit(BTData& data, NodeStatus status) override {
        Diary(data) += (status == NodeStatus::Finished ? "-" : "!") + name;
    }
};
// Asks CanDoThis first, because a tree that can't run needs Transition to let its running leaf
// exit. The space closes the tick, so a tick in which nothing happens still shows.
void Tick(BTree& tree, Agent& agent) {
    if (tree.CanDoThis(agent))
        tree.Update(agent);
    else
        tree.Transition(agent);
    agent.diary += " ";
}
}  // namespace

TEST(BehaviourTree, ServesManyAgentsAtOnce) {
    auto root = std::make_shared<BTree_Prior>();
    // Child 0 is "a", which never finishes by itself and needs may[0]; child 1 is "b", which
    // finishes at once and needs may[1].
    for (int i = 0; i < 2; ++i)
        root->AddChild(std::make_shared<Deed>(i ? "b" : "a", i == 1)
                           ->SetTrunk(std::make_shared<BTrunk_Yes>(std::make_shared<May>(i))));
    Agent one, two;
    one.may[0] = true, two.may[1] = true;
    for (int i = 0; i < 2; ++i) Tick(*root, one), Tick(*root, two);
    one.may[0] = false, one.may[1] = true;  // a's exit comes before b begins, in the same tick
    for (int i = 0; i < 3; ++i) Tick(*root, one), Tick(*root, two);
    one.may[1] = false;  // none can: the running one is left
    Tick(*root, one);
    EXPECT_EQ(one.diary, "+a a !a+b b -b  ");
    // Five ticks: enter, update, exit, and then b begins again. The other agent's ticks in between
    // leave no mark.
    EXPECT_EQ(two.diary, "+b b -b +b b ");
    EXPECT_EQ(root->GetChild<Deed>(-1), nullptr);
    BTrunk_Not only(std::make_shared<May>(0));
    // The node takes a single child, so the second one isn't added.
    only.AddChild(std::make_shared<May>(1));
    EXPECT_EQ(only.ChildCount(), 1);
}

TEST(BehaviourTree, RunsASequenceInOrder) {
    auto order = std::make_shared<BTree_Order>();
    order->AddChild(std::make_shared<Deed>("a", true)).AddChild(std::make_shared<Deed>("b", true));
    Agent agent;
    NodeStatus last = NodeStatus::Idle;
    // Four updates at most, so a sequence that never ends fails the test instead of hanging it.
    for (int i = 0; i < 4 && order->CanDoThis(agent); ++i) last = order->Update(agent);
    // No "-" appears: neither deed's exit is written within these updates.
    EXPECT_EQ(agent.diary, "+aa+bb");
    EXPECT_EQ(last, NodeStatus::Finished);
}

// --- clips ----------------------------------------------------------------------------------------------------------

namespace {
struct Slime {
    // Stands before `object`, whose initializer uses it; members are built in the order they are
    // declared.
    engine::World world;
    engine::SceneObject* object = world.NewObject("Slime");
    MAnimator* animator = nullptr;
    std::vector<std::string> ends;

    /// Clips of one vertex that stands at its frame's number.
    Slime(std::initializer_list<std::pair<const char*, int>> clips) {
        auto* data = object->AddComponent<MAnimatorData>();
        for (auto& [name, frames] : clips) {
            std::vector<std::vector<vec3>> places;
            for (int i = 0; i < frames; ++i) places.push_back({vec3(float(i), 0, 0)});
            auto* clip = new MAnimationData(places, {}, {});
            clip->name = name;
            data->animations.push_back(clip);
        }
        data->default_animation = data->animations[0];
        engine::MeshData mesh;
        mesh.positions = {vec3(0)};
        data->baseMesh = engine::Mesh::Make("dot", mesh);
        animator = object->AddComponent<MAnimator>();
        world.Frame(0.01);
        // Listens only after the first frame, so `ends` starts empty whatever that frame did.
        animator->OnAnimationFinished.Add([this](std::string name) { ends.push_back(name); });
    }
    float X() { return animator->insMesh()->data.positions[0].x; }
    // Steps the animator alone, without a world frame, so a test decides the exact time.
    void Tick(double seconds) { world.clock.time += seconds, animator->UpdateTick(world.clock.time); }
};
}  // namespace

TEST(MeshAnimator, PlaysFramesAndTellsOfTheEnd) {
    Slime slime({{"run", 30}, {"die", 30}});
    slime.animator->Play("run");
    // 1.41 s at 20 frames a second gives 28.2, hence frame 28.
    slime.Tick(1.41);
    EXPECT_EQ(slime.animator->currentFrame, 28);
    EXPECT_EQ(slime.animator->Progress(), 1);
    EXPECT_EQ(slime.X(), 28);
    slime.Tick(0.05);  // at 20 frames a second the last one comes after 1.45 s
    EXPECT_EQ(slime.ends, std::vector<std::string>{"run"});
    EXPECT_EQ(slime.animator->currentFrame, 0);
    slime.animator->Play("die");
    // A step of 5 s is longer than the clip, yet reports its end once; the next step reports it
    // again, because "die" rests on its last frame where "run" starts over.
    slime.Tick(5), slime.Tick(0.1);
    EXPECT_EQ(slime.ends, (std::vector<std::string>{"run", "die", "die"}));
    EXPECT_EQ(slime.animator->Progress(), 0);
    EXPECT_TRUE(slime.animator->Rests());
    slime.animator->speed = 0;
    slime.Tick(1);
    EXPECT_EQ(slime.animator->currentFrame, 29);
}

TEST(MeshAnimator, FadesInNineTicksFromWhatIsShown) {
    Slime slime({{"run", 30}, {"idle", 30}});
    slime.animator->Play("run");
    // 18.02 frames: the small surplus keeps rounding from landing on frame 17.
    slime.Tick(0.901);
    ASSERT_EQ(slime.X(), 18);
    slime.animator->Crossfade("idle", 0.3f);
    std::vector<int> places;
    // The place is noted before each tick, so the first is the unfaded 18. Each tick then takes a
    // ninth of the way to 0, which is 2.
    for (int i = 0; i < 9; ++i) places.push_back(int(std::lround(slime.X()))), slime.Tick(0.02);
    EXPECT_EQ(places, (std::vector<int>{18, 16, 14, 12, 10, 8, 6, 4, 2}));
    slime.Tick(0.02);
    EXPECT_EQ(slime.animator->currentFrame, 0);
    // Counted from the crossfade, 0.26 s would already give frame 5.
    slime.Tick(0.06);
    EXPECT_EQ(slime.animator->currentFrame, 1);  // without a jump over what the fade took
}
