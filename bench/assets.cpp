// What instances cost beside the same tree built by hand, and how long the frames get while a level loads. Prints one
// run.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "assets/resource_manager.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/texture.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"
#include "measure.h"

namespace engine {

// Measures two things about content made of BenchPart components. Instances builds a small tree by
// hand, makes a prototype of it, and compares the time of copying that with building it again.
// Level writes pictures, prefabs and a level to a temporary folder, packs them, and loads the
// level asynchronously while it runs frames, noting the longest. The prefabs name the type and its
// picture field in text, so a renaming here has to be repeated there.
class BenchPart : public Component {
public:
    float speed = 0;
    int kind = 0;
    std::string label;
    vec3 way{0};
    Ref<Transform> target;
    Ref<Sprite> picture;
};
DESCRIBE(BenchPart) {
    type.Base<Component>();
    type.Fields<&BenchPart::speed, &BenchPart::kind, &BenchPart::label, &BenchPart::way, &BenchPart::target,
                &BenchPart::picture>();
}

using Watch = std::chrono::steady_clock;
static double Since(Watch::time_point start) {
    return std::chrono::duration<double>(Watch::now() - start).count();
}

template <class F>
static double BestOf(int rounds, World& world, F&& make) {
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
        SceneObject* made[50];
        // Fifty trees are timed together and the time is divided by 50. They are destroyed outside
        // the clock, so that rounds don't pile up objects in the scene.
        best = std::min(best, bench::Seconds([&] {
                                  for (auto& object : made) object = make();
                              }) / 50);
        for (auto* object : made) DestroyNow(object);
        world.Frame(0.001);
    }
    return best;
}

/// 20 objects, 40 components: a root, four arms, three parts on each, and one more on three of them.
static SceneObject* BuildByHand(World& world, Sprite* picture) {
    int number = 0;
    Transform* root = nullptr;
    auto object = [&](SceneObject* parent) {
        SceneObject* made = world.NewObject("Part " + std::to_string(number), parent);
        // The first object made becomes the target of every part, its own included, so the tree
        // holds references into itself.
        if (!root) root = &made->GetTransform();
        made->GetTransform().SetLocalPosition(vec3(float(number), 1, 2));
        for (int i = 0; i < 2; ++i) {
            auto* part = made->AddComponent<BenchPart>();
            part->speed = 1.5f, part->kind = number, part->label = "label", part->way = vec3(1, 2, 3),
            part->target = root, part->picture = picture;
        }
        ++number;
        return made;
    };
    SceneObject* top = object(nullptr);
    for (int arm = 0; arm < 4; ++arm) {
        SceneObject* held = object(top);
        for (int i = 0; i < 3; ++i) {
            SceneObject* part = object(held);
            // Adds the last three: 1 + 4 + 12 + 3 makes 20 objects.
            if (i == 2 && arm < 3) object(part);
        }
    }
    return top;
}

static void Instances() {
    World world;
    auto* picture = Sprite::Whole(Texture::Make(4, 4));
    SceneObject* original = CopyAsPrototype(*BuildByHand(world, picture));
    int objects = 0, components = 0;
    // An object holds one component more than the two added, hence the - 1: 20 * (3 - 1) = 40. The
    // false stands last in the comma expression, so it is what the walk receives.
    original->Walk(
        [&](SceneObject& object) { return ++objects, components += int(object.Components().size()) - 1, false; });
    double hand = BestOf(400, world, [&] { return BuildByHand(world, picture); });
    double copy = BestOf(400, world, [&] { return Instantiate(*original); });
    std::printf("instance of %d objects and %d components: %.1f us, built by hand %.1f us, ratio %.2f (at most 3)\n",
                objects, components, copy * 1e6, hand * 1e6, copy / hand);
}

static void Level() {
    std::string folder = (std::filesystem::temp_directory_path() / "bench-assets").string();
    // Clears what a run that broke off may have left, which would otherwise lie among the files to
    // be packed.
    Delete(folder);
    MakeFolders(folder + "/content/pictures");
    for (int i = 0; i < 60; ++i) {
        image::Picture picture{512, 512, std::vector<uint8_t>(512 * 512 * 4)};
        // The product is shifted, not i + 3, so the pictures differ: byte 32 is 96 >> 5 = 3 in the
        // first and 128 >> 5 = 4 in the second.
        for (size_t k = 0; k < picture.pixels.size(); ++k) picture.pixels[k] = uint8_t(k * size_t(i + 3) >> 5);
        picture.Save(Print("{}/content/pictures/p{}.png", folder, i));
    }
    for (int i = 0; i < 100; ++i)
        WriteFile(
            Print("{}/content/props/t{}.prefab", folder, i),
            Print(
                R"({"name": "Prop", "components": [{"type": "engine.BenchPart", "picture": "pictures/p{}.png"}], "children": [{"name": "Inner"}]})",
                i % 60));
    std::string level = R"({"objects": [)";
    for (int i = 0; i < 2000; ++i)
        level += Print(R"({}{"template": "props/t{}.prefab", "position": [{}, 0, 1]})", i ? "," : "", i % 100, i);
    WriteFile(folder + "/content/level/big/big.lvl", level + "]}");
    auto report = BuildPackage(folder + "/content", folder + "/package");
    for (auto& error : report.errors) std::printf("%s\n", error.c_str());

    World world;
    using Framework::ResourceManager;
    ResourceManager::bundleExt = ".bundle";
    ResourceManager::getBundlePathFunc = [&](const std::string& name) { return folder + "/package/bundles/" + name; };
    ResourceManager::Init("bundles");
    auto start = Watch::now();
    auto load = ResourceManager::LoadSceneAsync("level/big/big.lvl", Framework::LoadSceneMode::Single);
    // The call that starts the load is the first candidate for the longest frame, as it holds up
    // the caller just as a frame does.
    double longest = Since(start), longestReading = longest, last = 0;
    int frames = 0;
    while (!load->isDone()) {
        auto begin = Watch::now();
        // Compared with the number of roots after the frame: if it is unchanged, the frame counts
        // towards longestReading too. The frame that brings the level in counts only towards
        // longest.
        size_t before = world.Scenes().size() ? world.ActiveScene().Roots().size() : 0;
        world.Frame(1.0 / 60);
        last = Since(begin);
        longest = std::max(longest, last);
        if (world.ActiveScene().Roots().size() == before) longestReading = std::max(longestReading, last);
        ++frames;
        // Keeps a pace of 60 frames a second: after a frame of 5 ms it sleeps 11.7 ms, after one
        // longer than 16.7 ms not at all.
        std::this_thread::sleep_for(std::chrono::duration<double>(std::max(0.0, 1.0 / 60 - last)));
    }
    int objects = 0;
    for (SceneObject* root : world.ActiveScene().Roots()) root->Walk([&](SceneObject&) { return ++objects, false; });
    std::printf(
        "level of %d objects, 100 templates and 60 pictures: %.2f s, %d frames; longest frame %.1f ms (its objects "
        "appear), before %.1f ms\n",
        objects, Since(start), frames, longest * 1e3, longestReading * 1e3);
    if (load->isError()) std::printf("%s\n", load->error().c_str());
    Delete(folder);
}
}  // namespace engine

int main(int count, char**) {
    engine::LogToConsole(false);
    engine::Instances();
    if (count == 1) engine::Level();  // alone with any argument, for a profiler
}
