#include "engine/scene/routine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {
using testing::ElementsAre;
using testing::IsEmpty;

class RoutineHost : public Component {
public:
    std::function<void()> onFrame;
    void EachFrame(float) override { onFrame ? onFrame() : void(); }
};
DESCRIBE(RoutineHost) {
    type.Base<Component>();
}

static std::vector<std::string> steps;

/// One test for each thing that routines promise.
struct RoutineTest : testing::Test {
    RoutineTest() { steps.clear(); }
    World world;
    RoutineHost* host = world.NewObject("host")->AddComponent<RoutineHost>();
    std::vector<std::string> Steps() { return std::exchange(steps, {}); }
    std::vector<std::string> After(double seconds = 0.01) { return world.Frame(seconds), Steps(); }
};

static Routine Count(std::string name, int frames) {
    for (int i = 0; i < frames; ++i) {
        steps.push_back(name + std::to_string(i));
        co_await NextFrame();
    }
}

TEST_F(RoutineTest, TheFirstStepRunsInsideTheStartAndTheHandleStopsIt) {
    auto run = host->StartRoutine(Count("x", 9));
    EXPECT_THAT(Steps(), ElementsAre("x0"));
    EXPECT_THAT(After(), ElementsAre("x1"));
    run->Stop();
    EXPECT_THAT(After(), IsEmpty());
    EXPECT_TRUE(run->Done());
}

TEST_F(RoutineTest, AnInnerOneBeginsAtOnceAndAFinishedOneCostsNoFrame) {
    static auto outer = [](Ptr<RoutineRun> finished) -> Routine {
        co_await Count("in", 2);
        steps.push_back("after");
        co_await Count("none", 0);
        co_await finished;
        steps.push_back("at once");
    };
    auto finished = host->StartRoutine(Count("", 0));
    auto run = host->StartRoutine(outer(finished));
    EXPECT_THAT(Steps(), ElementsAre("in0"));
    EXPECT_THAT(After(), ElementsAre("in1"));
    EXPECT_THAT(After(), ElementsAre("after", "at once"));  // in the step in which the inner one ends
    EXPECT_TRUE(run->Done());
}

/// A read, a request: something that the engine does beside the frames.
class Operation : public Steppable {
public:
    bool done = false;
    bool Step() override { return !done; }
    bool Over() override { return done; }
    bool Done() const override { return done; }
};
static Routine WaitFor(std::string name, Ptr<Operation> operation) {
    co_await operation;
    steps.push_back(name);
}

TEST_F(RoutineTest, WaitsForOperationsOfTheEngine) {
    auto operation = Make<Operation>();
    host->StartRoutine(WaitFor("loaded", operation));
    EXPECT_THAT(After(), IsEmpty());
    host->onFrame = [&] { operation->done = true; };
    EXPECT_THAT(After(), ElementsAre("loaded"));  // the first frame in which it is done
}

TEST_F(RoutineTest, EachKindOfWaitHasItsClock) {
    static int asked = 0;
    asked = 0;
    static auto until = []() -> Routine {
        co_await Until([] { return ++asked == 4; });
        steps.push_back("until");
    };
    static auto game = [](float seconds) -> Routine {
        co_await Seconds(seconds);
        steps.push_back("game");
    };
    static auto real = [](double seconds) -> Routine {
        co_await RealSeconds(seconds);
        steps.push_back("real");
    };
    static auto moments = []() -> Routine {
        co_await FixedStep();
        steps.push_back("step");
        co_await FrameEnd();
        steps.push_back("end");
    };
    world.At(Stage::Draw, [] { steps.push_back("draw"); });
    host->StartRoutine(until()), host->StartRoutine(game(0.05f)), host->StartRoutine(real(0.05)),
        host->StartRoutine(moments());
    world.clock.timeScale = 0;  // game time and fixed steps stand still
    EXPECT_THAT(After(0.03), ElementsAre("draw"));
    EXPECT_THAT(After(0.03), ElementsAre("real", "draw"));
    world.clock.timeScale = 1;
    EXPECT_THAT(After(0.03), ElementsAre("step", "until", "draw", "end"));  // asked at the start and once a frame
    EXPECT_THAT(After(0.03), ElementsAre("game", "draw"));
    host->StartRoutine(game(0));
    EXPECT_THAT(Steps(), IsEmpty());  // one frame at least
    EXPECT_THAT(After(0), ElementsAre("game", "draw"));
}

TEST_F(RoutineTest, AllWaitsAreJudgedBeforeAnyGoesOn) {
    static auto finish = [](Ptr<Operation> operation) -> Routine {
        co_await NextFrame();
        operation->done = true;
        steps.push_back("finished");
    };
    auto operation = Make<Operation>();
    host->StartRoutine(WaitFor("earlier", operation));
    host->StartRoutine(finish(operation));
    host->StartRoutine(WaitFor("later", operation));
    EXPECT_THAT(After(), ElementsAre("finished"));
    EXPECT_THAT(After(), ElementsAre("earlier", "later"));  // the order of starting doesn't matter
}

TEST_F(RoutineTest, SteppedByHandToItsEndItIsOverForItsHost) {
    static auto slow = []() -> Routine {
        steps.push_back("begin");
        co_await Seconds(100);
        co_await Count("in", 2);
        steps.push_back("end");
    };
    static auto outer = [](Routine inner) -> Routine {
        co_await inner;
        steps.push_back("outer");
    };
    Routine inner = slow();
    auto run = host->StartRoutine(outer(inner));
    EXPECT_THAT(After(), ElementsAre("begin"));
    FinishNow(inner.Shared());
    EXPECT_THAT(Steps(), ElementsAre("in0", "in1", "end"));
    EXPECT_THAT(After(), ElementsAre("outer"));  // whatever it had waited for
    EXPECT_TRUE(run->Done());

    auto whole = host->StartRoutine(slow());
    FinishNow(whole);
    EXPECT_THAT(Steps(), ElementsAre("begin", "in0", "in1", "end"));
    EXPECT_THAT(After(), IsEmpty());
}

TEST_F(RoutineTest, AStoppedOneGoesOnWhereItWas) {
    static auto lengthy = []() -> Routine {
        co_await Count("in", 2);
        steps.push_back("wait");
        co_await Seconds(100);
        steps.push_back("after");
    };
    Routine routine = lengthy();
    auto run = host->StartRoutine(routine);
    run->Stop();
    EXPECT_THAT(After(), ElementsAre("in0"));
    run = host->StartRoutine(routine);
    EXPECT_THAT(Steps(), ElementsAre("in1"));  // inside the inner one
    After();
    run->Stop();
    run = host->StartRoutine(routine);
    EXPECT_THAT(Steps(), ElementsAre("after"));        // its wait is forgotten
    EXPECT_TRUE(host->StartRoutine(routine)->Done());  // one that has ended ends at once
    EXPECT_THAT(Steps(), IsEmpty());
}

TEST_F(RoutineTest, ItMayStopItselfAndLoseItsLastHandle) {
    static Ptr<RoutineRun> run;
    static auto stops = [](std::string text) -> Routine {
        co_await NextFrame();
        run->Stop();
        run = nullptr;
        steps.push_back(text);  // its arguments are there up to the next wait
        co_await NextFrame();
        steps.push_back("never");
    };
    run = host->StartRoutine(stops("a text that is too long to lie in the object itself"));
    EXPECT_EQ(After().size(), 1u);
    EXPECT_THAT(After(), IsEmpty());

    static auto destroys = [](RoutineHost* host) -> Routine {
        co_await NextFrame();
        DestroyNow(&host->Owner());
        steps.push_back("destroyed");
        co_await NextFrame();
        steps.push_back("never");
    };
    host->StartRoutine(destroys(host));
    EXPECT_THAT(After(), ElementsAre("destroyed"));
    EXPECT_THAT(After(), IsEmpty());

    static Routine alone;  // without a host
    static auto drops = [](std::string text) -> Routine {
        alone = Routine();
        steps.push_back(text);
        co_await NextFrame();
    };
    alone = drops("another text that is too long to lie in the object itself");
    alone.Step();
    EXPECT_EQ(Steps().size(), 1u);
}

TEST_F(RoutineTest, ItEndsWithItsComponentAndWithTheObjectsActivity) {
    auto* other = host->Owner().AddComponent<RoutineHost>();
    host->StartRoutine(Count("host", 9));
    other->StartRoutine(Count("other", 9));
    other->SetEnabled(false);
    Steps();
    EXPECT_THAT(After(), ElementsAre("host1", "other1"));                // only the object's activity counts
    host->onFrame = [&] { DestroyNow(std::exchange(other, nullptr)); };  // right before routines go on
    EXPECT_THAT(After(), ElementsAre("host2"));
    host->Owner().SetActive(false);
    host->Owner().SetActive(true);
    EXPECT_THAT(After(), IsEmpty());
    host->Owner().SetActive(false);
    EXPECT_EQ(host->StartRoutine(Count("x", 9)), nullptr);
}

/// Its routine needs it after each wait.
class WorkPart {
public:
    virtual ~WorkPart() = default;
    std::string name = "a name that is too long to lie in the object itself";
    Routine Work() {
        for (int i = 0; i < 3; ++i) {
            steps.push_back(name.substr(0, 6) + std::to_string(i));
            co_await NextFrame();
        }
    }
    Routine WaitToWork() {
        auto named = [this] { return name.empty(); };
        co_await Until(named);
    }
};
class CountedWork : public Counted, public WorkPart {
public:
    ~CountedWork() override { steps.push_back("gone"); }
    Ptr<RoutineRun> run;
};
class WorkHost : public Component, public WorkPart {};
DESCRIBE(WorkHost) {
    type.Base<Component>();
}

TEST_F(RoutineTest, AMethodsObjectIsThereAsLongAsItRuns) {
    host->StartRoutine(Make<CountedWork>()->Work());
    EXPECT_THAT(Steps(), ElementsAre("a name0"));
    EXPECT_THAT(After(), ElementsAre("a name1"));
    EXPECT_THAT(After(), ElementsAre("a name2"));
    EXPECT_THAT(After(), ElementsAre("gone"));

    auto holdsItsRun = Make<CountedWork>();
    holdsItsRun->run = host->StartRoutine(holdsItsRun->Work());
    holdsItsRun = nullptr;
    host->StopRoutines();
    EXPECT_THAT(After(), ElementsAre("a name0", "gone"));

    Routine forScripts = Make<CountedWork>()->Work().KeepOwner();
    host->StartRoutine(forScripts);
    for (int i = 0; i < 3; ++i) After();
    EXPECT_TRUE(forScripts.Done());
    steps.clear();

    CountedWork nobodys;  // belongs to this function
    host->StartRoutine(nobodys.Work());
    host->StopRoutines();
    EXPECT_THAT(After(), ElementsAre("a name0"));
}

TEST_F(RoutineTest, AMethodEndsWithItsObjectWhoeverHostsIt) {
    static auto waiting = [](Routine work) -> Routine {
        co_await work;
        steps.push_back("goes on");
    };
    auto* worker = host->Owner().AddComponent<WorkHost>();
    host->StartRoutine(waiting(worker->Work()));
    host->StartRoutine(waiting(worker->WaitToWork()));
    Routine later = worker->Work();
    DestroyNow(worker);
    EXPECT_THAT(After(), ElementsAre("a name0", "goes on", "goes on"));
    EXPECT_TRUE(host->StartRoutine(later)->Done());
    EXPECT_THAT(Steps(), IsEmpty());
}

TEST_F(RoutineTest, AFailureEndsOneAndWhoWaitsGoesOn) {
    static auto failing = []() -> Routine {
        co_await NextFrame();
        throw std::runtime_error("broken");
    };
    static auto waiting = []() -> Routine {
        co_await failing();
        steps.push_back("goes on");
    };
    int id = AddLogListener([](const LogLine& line) { steps.push_back(line.text); });
    host->StartRoutine(waiting());
    EXPECT_THAT(After(), ElementsAre("a routine ended: broken", "goes on"));

    static auto asking = [](bool& late) -> Routine {
        auto fails = [&late] { return late ? throw std::runtime_error("unanswered") : false; };
        co_await Until(fails);
        steps.push_back("never");
    };
    bool late = false;
    host->StartRoutine(asking(late));
    host->StartRoutine(Count("other", 9));
    Steps();
    late = true;  // now its host asks, and the frame goes on for the others
    EXPECT_THAT(After(), ElementsAre("a routine ended: unanswered", "other1"));
    EXPECT_THAT(After(), ElementsAre("other2"));

    struct Broken : Operation {
        bool Over() override { throw std::runtime_error("no answer"); }
    };
    host->StartRoutine(WaitFor("goes on", Make<Broken>()));
    EXPECT_THAT(After(), ElementsAre("host:engine.RoutineHost: no answer", "other3", "goes on"));
    RemoveLogListener(id);
}
}  // namespace engine
