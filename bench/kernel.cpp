// What the object kernel costs beside the plainest C++ that does the same. Prints ratios of one run, best of many rounds.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <random>

#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

class Walker : public Component {
public:
    float way = 0;
    void EachFrame(float seconds) override { way += seconds; }
};
DESCRIBE(Walker) { type.Base<Component>(); }
class Plain : public Component {};
DESCRIBE(Plain) { type.Base<Component>(); }
/// As large as a usual component.
class Usual : public Component {
public:
    float parts[(160 - sizeof(Component)) / sizeof(float)] = {};
};
DESCRIBE(Usual) { type.Base<Component>(); }
static_assert(sizeof(Usual) == 160);

/// The shortest times of both, taken in turn so that a busy machine disturbs them alike.
template <class F, class G> static std::pair<double, double> Best(int rounds, F&& ours, G&& plain) {
    std::pair<double, double> best{1e9, 1e9};
    auto measure = [](double& least, auto& work) {
        auto start = std::chrono::steady_clock::now();
        work();
        least = std::min(least, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    };
    for (int round = 0; round < rounds; ++round) measure(best.first, ours), measure(best.second, plain);
    return best;
}

static void Frames() {
    World world;
    SceneObject* holder = world.NewObject("holder");
    std::vector<Component*> all;
    for (int i = 0; i < 10000; ++i) all.push_back(holder->AddComponent<Walker>());
    world.Frame(0.01);
    auto [frame, loop] = Best(500, [&] { world.Frame(0.001); }, [&] { for (Component* component : all) component->EachFrame(0.001f); });
    std::printf("frame with 10,000 components: %.1f us, bare virtual loop %.1f us, ratio %.2f (at most 1.3)\n", frame * 1e6, loop * 1e6, frame / loop);
}

static void Handles() {
    constexpr int count = 100000;
    std::vector<std::unique_ptr<Usual>> owned;
    for (int i = 0; i < count; ++i) owned.push_back(std::make_unique<Usual>());
    std::shuffle(owned.begin(), owned.end(), std::mt19937(7));
    std::vector<Usual*> pointers;
    std::vector<Ref<Usual>> handles;
    for (auto& object : owned) pointers.push_back(object.get()), handles.push_back(object.get());
    float sum = 0;
    auto [handle, pointer] = Best(1000, [&] { for (auto& each : handles) if (Usual* p = each.Get()) sum += p->parts[0]; },
                                  [&] { for (Usual* p : pointers) sum += p->parts[0]; });
    std::printf("reading a handle: %.2f ns, a pointer %.2f ns, ratio %.2f (at most 2)  [%g]\n", handle / count * 1e9, pointer / count * 1e9, handle / pointer, double(sum));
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
    std::printf("object with three components made and destroyed: %.0f ns, four new and delete %.0f ns, ratio %.2f (at most 4)\n", ours * 1e6, plain * 1e6, ours / plain);
}
}  // namespace engine

int main(int count, char**) {
    if (count == 1) engine::Frames(), engine::Handles();
    engine::Making();   // alone with any argument, for a profiler
}
