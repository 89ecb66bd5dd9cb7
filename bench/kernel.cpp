// What the object kernel costs beside the plainest C++ that does the same. Prints ratios of one run, best of many
// rounds.
#include <algorithm>
#include <cstdio>
#include <memory>
#include <random>

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "measure.h"

namespace engine {

class Walker : public Component {
public:
    float way = 0;
    void EachFrame(float seconds) override { way += seconds; }
};
DESCRIBE(Walker) {
    type.Base<Component>();
}
class Plain : public Component {};
DESCRIBE(Plain) {
    type.Base<Component>();
}
using bench::Best;

static void Frames() {
    World world;
    SceneObject* holder = world.NewObject("holder");
    std::vector<Component*> all;
    for (int i = 0; i < 10000; ++i) all.push_back(holder->AddComponent<Walker>());
    world.Frame(0.01);
    auto [frame, loop] = Best(
        500, [&] { world.Frame(0.001); },
        [&] {
            for (Component* component : all) component->EachFrame(0.001f);
        });
    std::printf("frame with 10,000 components: %.1f us, bare virtual loop %.1f us, ratio %.2f (at most 1.3)\n",
                frame * 1e6, loop * 1e6, frame / loop);
}

template <size_t size>
class Sized : public Component {
public:
    int parts[(size - sizeof(Component)) / sizeof(int)] = {1};
};
/// 100,000 objects in an order that has nothing to do with their places in memory. A handle costs one more read, from a
/// small table. The farther away the objects themselves lie, the less that weighs: the limit was set for 160 bytes, so
/// the smallest component that holds anything and a big one stand beside it. All three must keep it.
template <size_t size>
static void Handles() {
    constexpr int count = 100000;
    std::vector<std::unique_ptr<Sized<size>>> owned;
    for (int i = 0; i < count; ++i) owned.push_back(std::make_unique<Sized<size>>());
    std::shuffle(owned.begin(), owned.end(), std::mt19937(7));
    std::vector<Sized<size>*> pointers;
    std::vector<Ref<Sized<size>>> handles;
    for (auto& object : owned) pointers.push_back(object.get()), handles.push_back(object.get());
    int64_t sum = 0;
    auto [handle, pointer] = Best(
        1000,
        [&] {
            for (auto& each : handles)
                if (auto* p = each.Get()) sum += p->parts[0];
        },
        [&] {
            for (auto* p : pointers) sum += p->parts[0];
        });
    std::printf("reading a handle on %zu bytes: %.2f ns, a pointer %.2f ns, ratio %.2f (at most 2)  [%lld]\n", size,
                handle / count * 1e9, pointer / count * 1e9, handle / pointer, static_cast<long long>(sum));
}

struct Node {
    virtual ~Node() = default;
    char room[160];
};
static void Making() {
    World world;
    SceneObject* parent = world.NewObject("parent");
    auto make = [&] {
        for (int i = 0; i < 1000; ++i) {
            SceneObject* object = world.NewObject("x", parent);
            object->AddComponent<Plain>(), object->AddComponent<Plain>(), object->AddComponent<Plain>();
            DestroyNow(object);
        }
        world.Frame(0.001);
    };
    auto makePlain = [&] {
        Node* volatile nodes[4];
        for (int i = 0; i < 1000; ++i) {
            for (auto& node : nodes) node = new Node;
            for (auto& node : nodes) delete node;
        }
    };
    auto [ours, plain] = Best(500, make, makePlain);
    std::printf(
        "object with three components made and destroyed: %.0f ns, four new and delete %.0f ns, ratio %.2f (at most "
        "4)\n",
        ours * 1e6, plain * 1e6, ours / plain);
}

class Shown : public Component {
public:
    int times = 0;
    void WhenEnabled() override { ++times; }
    void WhenDisabled() override { ++times; }
};
DESCRIBE(Shown) {
    type.Base<Component>();
}
/// What a switch needs at least: each node's flag, and the call of its part.
struct PlainTree {
    explicit PlainTree(int levels) : part(new Shown) {
        for (int i = 0; levels && i < 10; ++i) below.push_back(std::make_unique<PlainTree>(levels - 1));
    }
    void Show(bool now) {
        if (shown == now) return;
        shown = now;
        now ? part->WhenEnabled() : part->WhenDisabled();
        for (auto& each : below) each->Show(now);
    }
    bool shown = true;
    Component* part;
    std::vector<std::unique_ptr<PlainTree>> below;
};
static void Grow(SceneObject* object, int levels) {
    object->AddComponent<Shown>();
    for (int i = 0; levels && i < 10; ++i) Grow(object->GetWorld().NewObject("x", object), levels - 1);
}
static void Showing() {
    World world;
    SceneObject* top = world.NewObject("top");
    Grow(top, 3);
    PlainTree plainTop(3);
    auto [ours, plain] = Best(
        2000, [&] { top->SetActive(false), top->SetActive(true); }, [&] { plainTop.Show(false), plainTop.Show(true); });
    std::printf("tree of 1,111 objects hidden and shown: %.1f us, plain tree %.1f us, ratio %.2f (at most 6)\n",
                ours * 1e6, plain * 1e6, ours / plain);
}
}  // namespace engine

int main(int count, char**) {
    if (count == 1)
        engine::Frames(), engine::Handles<128>(), engine::Handles<160>(), engine::Handles<320>(), engine::Showing();
    engine::Making();  // alone with any argument, for a profiler
}
