#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <random>

#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/content_files.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/template.h"
#include "engine/ui/image.h"
#include "support/game_files.h"

namespace engine {

// Loading a brings in b, which asks for a again. The second a is where the circle is cut, so the
// tree is A with one child B.
TEST(DamagedContent, CirclesOfTemplatesAreCutWithAWarning) {
    TestFolder folder;
    folder.Write("content/a/a.prefab", R"({"name": "A", "children": [{"template": "b/b.prefab"}]})");
    folder.Write("content/b/b.prefab", R"({"name": "B", "children": [{"template": "a/a.prefab"}]})");
    ASSERT_TRUE(BuildPackage(folder / "content", folder / "package").errors.empty());
    World world;
    std::string warned;
    int listener = AddLogListener([&](const LogLine& line) { warned += line.text + "\n"; });
    Bundle* a = Bundle::Open(folder / "package/bundles/a.bundle");
    // Has to be open before a is loaded, or B couldn't be found and there would be no circle.
    Bundle::Open(folder / "package/bundles/b.bundle");
    auto* tree = a->Load<Template>("a");
    // The listener writes into a local string, so it is removed before an ASSERT can leave the
    // function.
    RemoveLogListener(listener);
    ASSERT_TRUE(tree);
    ASSERT_EQ(tree->Root()->Children().size(), 1u);
    EXPECT_EQ(tree->Root()->Children()[0]->name, "B");
    EXPECT_NE(warned.find("a/a.prefab refers to itself"), warned.npos) << warned;
}

TEST(DamagedContent, MissingPicturesAreSeen) {
    TestFolder folder;
    folder.Write("content/a/a.prefab", R"({"name": "A", "rect": {"size": [5]}, "components": [
        {"type": "engine.Image", "sprite": "a/bag.png"},
        {"type": "engine.RawImage", "texture": ""}]})");
    BuildPackage(folder / "content", folder / "package");
    World world;
    std::string warned;
    int listener = AddLogListener([&](const LogLine& line) { warned += line.text + "\n"; });
    auto* tree = Bundle::Open(folder / "package/bundles/a.bundle")->Load<Template>("a");
    RemoveLogListener(listener);
    ASSERT_TRUE(tree);
    EXPECT_EQ(warned,
              "a/a.prefab:1: a rectangle's size is written as [x, y]; left out\n"
              "a/a.prefab:2: there is no engine.Sprite \"a/bag.png\"; a stand-in takes its place\n");
    Sprite* sprite = tree->Root()->GetComponent<Image>()->GetSprite();
    ASSERT_TRUE(sprite);
    EXPECT_EQ(sprite->texture->GetPixel(0, 0), (Color{1, 0, 1, 1}));
    EXPECT_FALSE(tree->Root()->GetComponent<RawImage>()->GetTexture());
}

TEST(DamagedContent, MisspeltLooksAreNamed) {
    TestFolder folder;
    // Mistakes in a material are reported when it is loaded, those in a picture's .json already by
    // the build. That is why the two are checked in different places below.
    folder.Write("content/fx/paint.mat", R"({"shader": "Kalvo/Standard/Unlit", "quene": 3000,
        "values": {"_Colour": [1, 0, 0, 1]},
        "keywords": ["ALPHA_TEST"]})");
    // Two by two pixels of four bytes make the 16 values. The Write above has already made the
    // folder this is saved into.
    image::Picture{2, 2, std::vector<uint8_t>(16, 200)}.Save(folder / "content/fx/dot.png");
    folder.Write("content/fx/dot.png.json", R"({"wrop": "clamp", "linear": 1,
        "border": [1, 2], "pixelsPerUnit": "x"})");
    auto report = BuildPackage(folder / "content", folder / "package");
    // The list must be complete, but its order is free. Only the ends are compared, because what
    // comes before them depends on the temporary folder.
    EXPECT_THAT(report.warnings,
                testing::UnorderedElementsAre(
                    testing::EndsWith("fx/dot.png.json:1: a picture has no \"wrop\" (did you mean \"wrap\"?)"),
                    testing::EndsWith("fx/dot.png.json:1: \"linear\" is true or false"),
                    testing::EndsWith("fx/dot.png.json:2: \"border\" is a list of 4 numbers"),
                    testing::EndsWith("fx/dot.png.json:2: \"pixelsPerUnit\" is a number")));
    World world;
    Graphics graphics(world);
    std::string warned;
    int listener = AddLogListener([&](const LogLine& line) { warned += line.text + "\n"; });
    // Despite three mistakes the material itself still loads.
    EXPECT_TRUE(Bundle::Open(folder / "package/bundles/fx.bundle")->Load<Material>("paint"));
    RemoveLogListener(listener);
    EXPECT_EQ(
        warned,
        "fx/paint.mat:1: materials have no \"quene\" (did you mean \"queue\"?)\n"
        "fx/paint.mat:2: the shader \"Kalvo/Standard/Unlit\" has no property \"_Colour\" (did you mean \"_Color\"?)\n"
        "fx/paint.mat:3: the shader \"Kalvo/Standard/Unlit\" has no keyword \"ALPHA_TEST\" (did you mean "
        "\"ALPHA_TEST_ON\"?)\n");
}

/// Bundles that are whole, but whose assets lie: each kind is damaged, loaded, and put on screen. The game goes on.
/// CONTENT_FUZZ_ROUNDS makes it a longer hunt, CONTENT_FUZZ_SEED another one.
TEST(DamagedContent, NeverStopsTheGame) {
    TestFolder folder;
    namespace fs = std::filesystem;
    CopyGameFiles(folder / "content", {"models/creatures/slime.glb", "models/people/1_101.glb", "pictures/ui/panel.png",
                                       "pictures/ui/slices.json"});
    folder.Write("content/fx/sky.png.json", R"({"cube": true})");
    // Six square faces of 4 by 4 pixels, one above the other, give the 4 by 24 picture that the
    // "cube" setting asks for.
    image::Picture{4, 24, std::vector<uint8_t>(4 * 24 * 4, 200)}.Save(folder / "content/fx/sky.png");
    folder.Write("content/fx/wave.anim",
                 R"({"curves": [{"path": "a/b", "property": "localPosition", "keys": [[0, 1, 2, 3], [1, 2, 3, 4]]}],
        "events": [{"time": 0.5, "function": "Step", "text": "x"}]})");
    folder.Write("content/fx/paint.shader",
                 "shader \"Test/Paint\"\nproperty _Color color 1 1 1 1\nkeywords ON\npass\nvertex\nvoid main() { "
                 "gl_Position = vec4(0); }\nend\n"
                 "fragment\nuniform vec4 _Color;\nout vec4 color;\nvoid main() { color = _Color; }\nend\n");
    folder.Write(
        "content/fx/paint.mat",
        R"({"shader": "Kalvo/Standard/Unlit", "values": {"_Color": [1, 0, 0, 1], "_MainTex": "pictures/ui/panel.png"}, "queue": 3000})");
    folder.Write("content/fx/sky.mat", R"({"shader": "Sky/Cube", "values": {"_Tex": "fx/sky.png"}})");
    folder.Write("content/fx/all.svc", R"({"variants": [{"shader": "Test/Paint", "keywords": ["ON"]}]})");
    folder.Write("content/props/box.prefab",
                 R"({"name": "Box", "components": [{"type": "Light", "kind": "Point", "range": 4}], "children": [
        {"template": "models/creatures/slime.glb", "position": [0, 0, 3], "components": [{"type": "Pose", "clip": "models/creatures/slime.glb:idle", "time": 1}]}]})");
    folder.Write(
        "content/level/a/a.lvl",
        R"({"settings": {"fog": true, "skybox": "fx/sky.mat", "sun": "Box"}, "objects": [{"template": "props/box.prefab"}, {"name": "x", "tag": "y"}]})");
    // A figure in motion: two layers, a blend tree, transitions, clip events and a bone that swings.
    folder.Write("content/fx/moves.controller",
                 R"({"from": "models/creatures/slime.glb", "bools": ["moving"], "floats": {"look": 0.4, "pace": 1},
        "layers": [{"name": "Base", "start": "idle", "states": {
            "idle": {"clip": "idle", "speedFrom": "pace", "to": [{"state": "run", "at": 0.01, "fade": 0.1}]},
            "run": {"clip": "run", "to": [{"state": "idle", "when": ["moving"]}, {"state": "idle", "at": 0.2, "phase": true}]}},
            "any": [{"state": "run", "when": ["look > 2"]}]},
          {"name": "Look", "additive": true, "mask": ["Bip001 Head"], "start": "look", "states": {
            "look": {"blend": ["look"], "clips": [{"clip": "hit", "at": 0}, {"clip": "fx/wave.anim", "at": 1}]}}}]})");
    folder.Write("content/props/walker.prefab",
                 R"({"template": "models/creatures/slime.glb",
        "components": [{"type": "engine.Animator", "controller": "fx/moves.controller"}],
        "parts": {"Bip001 Head": {"components": [{"type": "engine.SpringBone", "damping": 0.2, "endLength": 1}]}}})");
    // The content has to be sound before it is damaged, so that the complaints counted later come
    // from the damage.
    ASSERT_TRUE(BuildPackage(folder / "content", folder / "package").errors.empty());

    // One asset as it was built. The strings are copies of their own, while the references are
    // copied as they are and still need their file.
    struct Kept {
        std::string name, source, kind, bytes;
        std::vector<AssetReference> references;
    };
    std::vector<std::pair<std::string, std::vector<Kept>>> bundles;
    std::vector<std::shared_ptr<const BundleFile>> files;  // what the references point into
    std::string error;
    for (auto& entry : fs::recursive_directory_iterator(folder / "package/bundles")) {
        if (entry.path().extension() != ".bundle") continue;
        auto file = files.emplace_back(BundleFile::Open(entry.path().string(), error));
        // Refers into the vector, so it holds only until the next bundle is added; it is used
        // within this round of the loop only. The relative path kept beside it names the same
        // bundle under both package/bundles and bad.
        auto& kept =
            bundles
                .emplace_back(entry.path().lexically_relative(folder / "package/bundles").string(), std::vector<Kept>())
                .second;
        for (auto& asset : file->Assets()) {
            // Taken over with their length, so zero bytes inside don't cut them short.
            auto bytes = file->Read(asset, error);
            kept.push_back({std::string(asset.name),
                            std::string(asset.source),
                            std::string(asset.kind),
                            {reinterpret_cast<const char*>(bytes.data()), bytes.size()},
                            {asset.references.begin(), asset.references.end()}});
        }
    }

    LogToConsole(false);
    const char *rounds = std::getenv("CONTENT_FUZZ_ROUNDS"), *seed = std::getenv("CONTENT_FUZZ_SEED");
    // Without a seed from outside the generator starts from 5, so it yields the same series of
    // numbers on each run.
    std::mt19937 random(seed ? uint32_t(std::atoi(seed)) : 5);
    World world;
    world.Get<Graphics>().SetSize(32, 18);
    // Each round loads a scene, which would take the camera with it if it weren't kept.
    world.NewObject("Camera")->AddComponent<Camera>()->Owner().KeepAcrossScenes();
    int complaints = 0;
    int listener = AddLogListener([&](const LogLine& line) { complaints += line.level != LogLevel::Info; });
    for (int round = 0, count = rounds ? std::atoi(rounds) : 40; round < count; ++round) {
        auto& [name, assets] = bundles[random() % bundles.size()];
        size_t victim = random() % assets.size();
        // A fresh copy for each round, so damage doesn't pile up over the rounds.
        std::string bad = assets[victim].bytes;
        // Counts down to and including 0: a draw of 0 to 3 makes one to four changes. It stops
        // early once a cut has left nothing, as the remainder by a size of 0 below would be
        // undefined.
        for (int n = int(random() % 4); n >= 0 && !bad.empty(); --n) {
            // Two times in three the place lies within the first 400 bytes, otherwise anywhere.
            size_t at = random() % (random() % 3 ? std::min<size_t>(bad.size(), 400)
                                                 : bad.size());  // the numbers that matter lie in front
            // One time in eight the rest is cut off from here. What remains is split evenly
            // between one random byte and one of six extreme four-byte values. The latter needs
            // room: in 10 bytes it fits at 6, while at 7 nothing is changed.
            if (random() % 8 == 0)
                bad.resize(at);
            else if (random() % 2)
                bad[at] = char(random());
            else if (uint32_t edges[] = {0, 1, 0x7fffffff, 0x80000000, 0xffffffff, 0x7fc00000}; at + 4 <= bad.size())
                std::memcpy(&bad[at], &edges[random() % 6], 4);
        }
        // The whole bundle is written anew with only the victim's bytes exchanged, so names, kinds
        // and references stay right and the damage reaches the code that reads the asset.
        BundleWriter writer;
        for (size_t i = 0; i < assets.size(); ++i)
            writer.Add(assets[i].name, assets[i].source, assets[i].kind, BytesOf(i == victim ? bad : assets[i].bytes),
                       assets[i].references);
        ASSERT_TRUE(writer.Write(folder / ("bad/" + name), error));

        // All bundles are opened, the damaged one in place of its sound twin. With "fx.bundle"
        // chosen, that one comes from bad/ and the others from package/bundles/, so assets
        // elsewhere that refer to the victim meet the damage too.
        for (auto& other : bundles)
            Bundle::Open(folder / ((other.first == name ? "bad/" : "package/bundles/") + other.first));
        // Walks a copy of the list of bundles. Every asset is loaded, and templates are also
        // instanced in front of the camera, so their components run on the damaged data.
        for (Bundle* bundle : std::vector(world.Get<Bundles>().All()))
            for (Asset* asset : bundle->LoadAll(TypeFor<Asset>()))
                if (auto* tree = dynamic_cast<Template*>(asset); tree && tree->Root())
                    Instantiate(*tree->Root(), {0, -0.5f, 3}, identity);
        // Lets 0.4 seconds pass in the world, in which the instances move and are drawn.
        for (int i = 0; i < 4; ++i) world.Frame(0.1);
        world.LoadScene("a")->StepByHand();
        world.Frame(0.02);
        // Closes everything before the files go, so the next round begins without open bundles.
        // The copy keeps the loop off a list that Unload may be changing.
        for (Bundle* bundle : std::vector(world.Get<Bundles>().All())) bundle->Unload(true);
        fs::remove_all(folder / "bad");
    }
    RemoveLogListener(listener);
    LogToConsole(true);
    // The loop itself expects little: getting through it without a crash or a hang is the real
    // test. This only makes sure that the damage was noticed at all.
    EXPECT_GT(complaints, 10) << "nothing was damaged";
}
}  // namespace engine
