/*
 * Builds packages out of small source trees and checks the bundles, lists, manifest, script
 * archives and messages that come out. A test writes sources with TestFolder, calls BuildPackage,
 * and reads the result back through ListOf, BundleFile or Manifest. The output folder carries
 * state from one build to the next, so the order of changes and builds inside a test matters. Some
 * tests lay two packages side by side: one built upon older output against one built from nothing,
 * or an old against a new one to make a server's tree.
 */
#include <gmock/gmock.h>
#include <stb_image_write.h>

#include <chrono>
#include <map>
#include <random>

#include "engine/base/codec.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/bundle_file.h"
#include "engine/content/clip_data.h"
#include "engine/content/content_files.h"
#include "engine/content/file_list.h"
#include "engine/content/manifest.h"
#include "engine/content/picture_data.h"
#include "engine/content/shader_sources.h"

namespace engine {
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
/// Four by two pixels that all differ.
std::string PngOf(uint8_t seed) {
    std::string out;
    std::vector<uint8_t> pixels;
    // 4 * 2 pixels of 4 bytes make 32 bytes. With seed 1 the first pixel is 1, 8, 15, 22 and the
    // last byte 218, which a reader can work out again from the index alone.
    for (int i = 0; i < 32; ++i) pixels.push_back(static_cast<uint8_t>(seed + i * 7));
    stbi_write_png_to_func(
        [](void* to, void* data, int size) {
            static_cast<std::string*>(to)->append(static_cast<char*>(data), static_cast<size_t>(size));
        },
        &out, 4, 2, 4, pixels.data(), 16);
    return out;
}

// The paths mix upper and lower case, so UI/Icons and ui/icons are two folders on a case-sensitive
// disk yet end in one bundle. Six bundles come of this tree; the script goes into the archives
// instead.
void WriteSampleContent(const TestFolder& folder) {
    folder.Write("in/UI/Icons/Bag.png", PngOf(1));
    // A picture's settings lie beside it under its full name plus .json; they come back as the
    // asset of kind "sprite".
    folder.Write("in/UI/Icons/Bag.png.json", R"({"border":[1,1,1,1]})");
    folder.Write("in/UI/panel.prefab",
                 "{\"children\": [\n  {\"comment\": [\"UI/Icons/Bag.png\",\n   \"ui/icons/click.txt\"]}]}");
    folder.Write("in/ui/icons/click.txt", "click");
    // "a/b" looks like a path but names no asset; it must not bring a warning, since the first
    // test expects none.
    folder.Write("in/Level/Town/Town.lvl", R"({"comment": ["ui/panel.prefab", "a/b"]})");
    folder.Write("in/menda/Core.patch.bytes", "patch");
    folder.Write("in/menda/other.bytes", "other");
    folder.Write("in/root.txt", "root");
    folder.Write("in/scripts/main.lua", "print(1)");
}

std::vector<std::string> NamesOf(const FileList& list) {
    std::vector<std::string> out;
    for (auto& [name, file] : list) out.push_back(name);
    return out;
}

FileList ListOf(const TestFolder& folder, const std::string& name) {
    FileList list;
    std::string error;
    EXPECT_TRUE(ReadFileList(folder / name, list, error)) << error;
    return list;
}
}  // namespace

TEST(PackageBuilder, MakesBundlesManifestAndLists) {
    TestFolder folder;
    WriteSampleContent(folder);
    auto report = BuildPackage(folder / "in", folder / "out");
    EXPECT_THAT(report.errors, IsEmpty());
    EXPECT_THAT(report.warnings, IsEmpty());
    auto list = ListOf(folder, "out/res_files.json");
    EXPECT_THAT(NamesOf(list),
                ElementsAre("bundles", "level/town.bundle", "menda.bundle", "menda/core.patch.bytes.bundle",
                            "root.txt.bundle", "ui.bundle", "ui/icons.bundle"));
    // The manifest named "bundles" is listed like a bundle and lies in the same folder, so this
    // loop checks its digest and size too.
    for (auto& [name, file] : list) {
        auto content = folder.Read("out/bundles/" + name);
        EXPECT_EQ(file, (ListedFile{Md5Hex(content), content.size()})) << name;
    }
    EXPECT_TRUE(folder.Has("out/lua64.zip") && folder.Has("out/lua.zip"));

    std::string error;
    auto manifest = Manifest::Load(folder / "out/bundles/bundles", error);
    ASSERT_TRUE(manifest) << error;
    // Direct dependencies alone are given: the level needs ui.bundle, and that ui.bundle needs
    // ui/icons.bundle has to be asked for separately.
    EXPECT_THAT(manifest->Dependencies("level/town.bundle"), ElementsAre("ui.bundle"));
    EXPECT_THAT(manifest->Dependencies("ui.bundle"), ElementsAre("ui/icons.bundle"));

    auto icons = BundleFile::Open(folder / "out/bundles/ui/icons.bundle", error);
    ASSERT_TRUE(icons) << error;
    PictureData picture;
    // Lookup ignores case: the asset is stored as "Bag", as the references below show.
    ASSERT_TRUE(ReadPicture(icons->Read(*icons->Find("bag", "texture"), error), picture));
    EXPECT_EQ(picture.width, 4u);
    for (size_t i = 0; i < 32; ++i) EXPECT_EQ(picture.Pixels()[i], static_cast<uint8_t>(1 + i * 7));
    EXPECT_EQ(icons->Read(*icons->Find("Bag", "sprite"), error).Text(), R"({"border":[1,1,1,1]})");
    auto ui = BundleFile::Open(folder / "out/bundles/ui.bundle", error);
    EXPECT_THAT(ui->Find("panel", "template")->references, ElementsAre(AssetReference{"ui/icons.bundle", "Bag", ""},
                                                                       AssetReference{"ui/icons.bundle", "click", ""}));
}

TEST(PackageBuilder, MakesAgainOnlyWhatChanged) {
    TestFolder folder;
    WriteSampleContent(folder);
    // Six bundles are made; the manifest isn't counted among them.
    EXPECT_EQ(BuildPackage(folder / "in", folder / "out").made, 6u);
    auto first = folder.Read("out/res_files.json");
    // The steps build on one another, so their order is part of the test. Moving click.txt makes
    // three bundles: ui/icons without it, the new one with it, and ui, whose panel must now refer
    // to another bundle. Removing menda takes away two bundles and makes none.
    struct {
        std::string what;
        std::function<void()> change;
        size_t made, removed;
    } steps[] = {
        {"nothing", [] {}, 0, 0},
        {"same content again", [&] { folder.Write("in/root.txt", "root"); }, 0, 0},
        {"one file", [&] { folder.Write("in/root.txt", "rooT"); }, 1, 0},
        {"a picture's settings", [&] { folder.Write("in/UI/Icons/Bag.png.json", "{}"); }, 1, 0},
        {"settings gone", [&] { std::filesystem::remove(folder / "in/UI/Icons/Bag.png.json"); }, 1, 0},
        {"a bundle lost", [&] { std::filesystem::remove(folder / "out/bundles/ui.bundle"); }, 1, 0},
        {"an asset that another refers to moves into a bundle of its own",
         [&] { folder.Write("in/bundles.json", R"({"rules": [{"pattern": "**/click.txt", "bundle": "asset"}]})"); }, 3,
         0},
        {"a folder gone", [&] { std::filesystem::remove_all(folder / "in/menda"); }, 0, 2},
    };
    for (auto& step : steps) {
        step.change();
        auto report = BuildPackage(folder / "in", folder / "out");
        EXPECT_THAT(report.errors, IsEmpty()) << step.what;
        EXPECT_EQ(report.made, step.made) << step.what;
        EXPECT_EQ(report.removed, step.removed) << step.what;
    }
    EXPECT_FALSE(folder.Has("out/bundles/menda"));

    // The same sources give the same package, wherever and whenever it is made.
    TestFolder other;
    WriteSampleContent(other);
    BuildPackage(other / "in", other / "out", {.jobs = 1});
    // The comparison is with the list of the first build, since the steps have changed this
    // folder's sources since then. The script archive can be compared as it stands now: no step
    // touched a script.
    EXPECT_EQ(other.Read("out/res_files.json"), first);
    EXPECT_EQ(Md5Hex(other.Read("out/lua64.zip")), Md5Hex(folder.Read("out/lua64.zip")));
}

/// What every game needs lies below the game's own files.
TEST(PackageBuilder, LaysTheGameOverOtherFolders) {
    TestFolder folder;
    folder.Write("base/ui/a.txt", "below");
    folder.Write("base/ui/b.txt", "below");
    folder.Write("base/ui/c.txt", "below");
    folder.Write("base/bundles.json", R"({"rules": [{"pattern": "**.txt", "bundle": "asset"}]})");
    folder.Write("base/scripts/kit.lua", "return 1");
    folder.Write("base/scripts/old.lua", "return 1");
    // UI/B.txt takes the place of ui/b.txt below although the case differs; its text "above" is
    // what the bundle holds later.
    folder.Write("game/UI/B.txt", "above");
    // An empty file in the upper folder hides the one beneath it, so c.txt gets no bundle.
    folder.Write("game/ui/c.txt", "");
    folder.Write("game/ui/d.txt", "above");
    // The game's rules go before those below: d.txt also fits "**.txt", which would give it a
    // bundle of its own, but it lands in ui.bundle.
    folder.Write("game/bundles.json", R"({"rules": [{"pattern": "**/d.txt", "bundle": "folder"}]})");
    folder.Write("game/scripts/main.lua", "return 2");
    folder.Write("game/scripts/old.lua", "");
    auto build = [&] { return BuildPackage(folder / "game", folder / "out", {.below = {folder / "base"}}); };
    EXPECT_THAT(build().errors, IsEmpty());
    EXPECT_THAT(NamesOf(ListOf(folder, "out/res_files.json")),
                ElementsAre("bundles", "ui.bundle", "ui/a.txt.bundle", "ui/b.txt.bundle"));
    std::string error;
    auto b = BundleFile::Open(folder / "out/bundles/ui/b.txt.bundle", error);
    ASSERT_TRUE(b) << error;
    EXPECT_EQ(b->Read(*b->Find("b"), error).Text(), "above");
    EXPECT_EQ(build().made, 0u);
}

TEST(PackageBuilder, TellsOfScriptsThatCannotBeParsedAndOfMisspelledNames) {
    TestFolder folder;
    folder.Write("in/scripts/main.lua", "return 1");
    folder.Write("in/ui/panel.prefab", R"({"name": "A", "children": [
        {"name": "B", "rect": {"sise": [1, 2]}, "components": [
            {"type": "Camra"},
            {"type": "engine.Camera", "farPlan": 10, "enabled": true}, {"type": "engine.Light", "kind": "Point"}]},
        {"parts": {"C/D": {"postion": [0, 0, 0]}}},
        {"tag": "MainCamra", "rect": {"size": 200}, "components": [
            {"type": "engine.Text", "fontSize": "big", "font": "fonts/of the next update.ttf"}]}]})");
    auto report = BuildPackage(folder / "in", folder / "out");
    EXPECT_THAT(report.errors, IsEmpty());
    EXPECT_THAT(report.warnings,
                ElementsAre(HasSubstr("ui/panel.prefab:2: a rectangle has no \"sise\""),
                            HasSubstr("ui/panel.prefab:3: no component type \"Camra\""),
                            "ui/panel.prefab:4: engine.Camera has no field \"farPlan\" (did you mean \"farPlane\"?); "
                            "left out",
                            HasSubstr("ui/panel.prefab:5: an object has no \"postion\" (did you mean"),
                            "ui/panel.prefab:6: a rectangle's size is written as [x, y]; left out",
                            HasSubstr("ui/panel.prefab:6: the tag \"MainCamra\" makes no main camera"),
                            "ui/panel.prefab:7: engine.Text.fontSize wants a number, not a text",
                            "ui/panel.prefab:7: there is no asset \"fonts/of the next update.ttf\""));

    const std::string before = folder.Read("out/lua64.zip");
    folder.Write("in/scripts/main.lua", "return 2");
    folder.Write("in/scripts/features/bag.lua", "local a = {\n  1,\nlocal b\n");
    report = BuildPackage(folder / "in", folder / "out");
    EXPECT_THAT(report.errors, ElementsAre(HasSubstr("scripts/features/bag.lua:3: unexpected symbol near 'local'")));
    // main.lua changed as well, but one script that can't be parsed holds back the whole archive.
    EXPECT_EQ(folder.Read("out/lua64.zip"), before) << "installed clients keep what runs";

    std::filesystem::remove(folder / "in/scripts/features/bag.lua");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out", {.firstScript = "main.lua"}).errors, IsEmpty());
    std::filesystem::rename(folder / "in/scripts/main.lua", folder / "in/scripts/Main.lua");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out", {.firstScript = "main.lua"}).errors,
                ElementsAre(HasSubstr("in/scripts/main.lua: there is no such file")));
}

/// Everything in a package but the tool's own notes.
static std::map<std::string, std::string> PackageOf(const std::string& folder) {
    std::map<std::string, std::string> files;
    for (auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        auto name = entry.path().lexically_relative(folder).string();
        if (!entry.is_regular_file() || name == ".build/digests.json") continue;
        EXPECT_TRUE(ReadWhole(entry.path().string(), files[name]));
    }
    return files;
}

/// Whatever happened to the sources since the last time: the package is byte for byte what a first build makes of them.
/// CONTENT_BUILD_ROUNDS makes it a longer hunt, CONTENT_BUILD_SEED another one.
TEST(PackageBuilder, EndsWhereAFirstBuildWouldEnd) {
    const char *rounds = std::getenv("CONTENT_BUILD_ROUNDS"), *seed = std::getenv("CONTENT_BUILD_SEED");
    std::mt19937 random(seed ? uint32_t(std::atoi(seed)) : 3);
    auto pick = [&](auto& list) { return list[random() % std::size(list)]; };
    const std::string names[] = {
        "a/one.txt",      "a/two.txt",   "a/one.txt.json", "a/Deep/one.prefab", "b/one.prefab",
        "b/two.mat",      "b/x.png",     "b/X.PNG.json",   "b/slices.json",     "c.txt",
        "c/paint.shader", "c/near.glsl", "a/three.json",   "scripts/main.lua",  "scripts/ui/bag.lua"};
    // The first two texts have the same length and differ in the name they mention, so swapping
    // them leaves a file's size unchanged.
    const std::string texts[] = {R"({"x": "a/one.txt"})",
                                 R"({"x": "a/two.txt"})",
                                 R"({"x": "b/word"})",
                                 R"({"x": "a/deep/word", "y": "c/paint.shader"})",
                                 "{}",
                                 R"({"x": [1, 1, 1, 1]})"};
    const std::string rules[] = {
        "{}", R"({"rules": [{"pattern": "a/**", "bundle": "a"}]})",
        R"({"rules": [{"pattern": "a/**", "bundle": "asset"}]})", R"({"packages": [["a/**"]]})",
        R"({"rules": [{"pattern": "**/one.*", "bundle": "none"}], "packages": [["b"], ["a"]]})"};
    // Written files get one and the same time. Together with texts of equal length this means that
    // neither time nor size need tell of a change; the build has to notice it some other way.
    std::filesystem::file_time_type day{std::chrono::hours(24)};
    TestFolder folder;
    size_t sound = 0;
    for (int round = 0, count = rounds ? std::atoi(rounds) : 60; round < count; ++round) {
        std::string story;
        for (int n = int(random() % 4); n >= 0; --n) {
            std::string file = pick(names), other = pick(names), path = folder / ("in/" + file);
            std::error_code code;
            switch (random() % 6) {
                case 0:
                    std::filesystem::remove(path, code), story += "remove " + file;
                    break;
                case 1:
                    // Moves stay within one extension, so that a picture's bytes don't land under
                    // a text's name. A missing source sets the error code instead of throwing and
                    // changes nothing.
                    if (std::filesystem::path(file).extension() == std::filesystem::path(other).extension())
                        std::filesystem::rename(path, folder / ("in/" + other), code);
                    story += "move " + file + " " + other;
                    break;
                case 2:
                    folder.Write("in/bundles.json", pick(rules)), story += "rules";
                    break;
                default:
                    // The shader includes near.glsl, which may be gone in that round; a build with
                    // errors is then a proper outcome.
                    folder.Write("in/" + file, file.ends_with(".png")      ? PngOf(uint8_t(random() % 3))
                                               : file.ends_with(".shader") ? "pass\n#include \"near.glsl\""
                                                                           : pick(texts));
                    std::filesystem::last_write_time(path, day);  // as out of an archive
                    story += "write " + file;
            }
            story += "\n";
        }
        // No text in the pool is a Lua program, so a script written above makes builds fail until
        // it is gone. Clearing the folder now and then lets rounds succeed again.
        if (random() % 8 == 0) std::filesystem::remove_all(folder / "in/scripts"), story += "no scripts\n";
        std::filesystem::create_directories(folder / "in");
        // "out" lives through the rounds and gathers their history, while "first" is deleted at
        // the end of a round and starts empty.
        auto report = BuildPackage(folder / "in", folder / "out", {.jobs = 1}),
             first = BuildPackage(folder / "in", folder / "first", {.jobs = 1});
        ASSERT_EQ(report.errors, first.errors) << round << "\n" << story;
        ASSERT_EQ(report.warnings, first.warnings) << round << "\n" << story;
        // With errors "out" keeps the last good package, so its files needn't match the present
        // sources; the messages have been compared above.
        if (report.errors.empty()) {
            ++sound;
            auto now = PackageOf(folder / "out"), wanted = PackageOf(folder / "first");
            // count comes first so that operator[] doesn't add an empty entry for a missing file.
            // With the equal sizes checked next, this also shows that nothing is left over.
            for (auto& [name, content] : wanted)
                ASSERT_TRUE(now.count(name) && now[name] == content) << name << " in round " << round << "\n" << story;
            ASSERT_EQ(now.size(), wanted.size()) << round << "\n" << story;
        }
        std::filesystem::remove_all(folder / "first");
    }
    // Without this the test would pass even if nearly every round ended in errors. It needs more
    // than ten error-free rounds, so a setting of ten rounds or fewer can't pass.
    EXPECT_GT(sound, 10u);
}

TEST(PackageBuilder, ACutOffBuildAndAFullDiskLeaveNothingWrong) {
    TestFolder folder;
    folder.Write("in/a/x.txt", "one");
    folder.Write("in/b/x.txt", "one");
    BuildPackage(folder / "in", folder / "out");
    auto before = PackageOf(folder / "out");
    // It had made one bundle of other sources, and was killed before it took notes; then they were put back.
    TestFolder other;
    other.Write("in/a/x.txt", "two");
    BuildPackage(other / "in", other / "out");
    // The bundle now holds "two" while the sources and the notes from the last build say "one";
    // the build must notice that this isn't the bundle it noted and make it again.
    std::filesystem::copy_file(other / "out/bundles/a.bundle", folder / "out/bundles/a.bundle",
                               std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(BuildPackage(folder / "in", folder / "out").made, 1u);
    EXPECT_EQ(PackageOf(folder / "out"), before);

    folder.Write("in/a/x.txt", "three");
    // A bundle is first written under its name plus .new. The link leads that write to /dev/full,
    // where Linux answers with "No space left", so the disk needn't really be full.
    std::filesystem::create_symlink("/dev/full", folder / "out/bundles/a.bundle.new");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out").errors,
                ElementsAre(HasSubstr("a.bundle can't be written: No space left")));
    EXPECT_EQ(PackageOf(folder / "out"), before);
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out").errors, IsEmpty());
    EXPECT_NE(PackageOf(folder / "out"), before);
    folder.Write("in/a/x.txt", "one");
    for (const char* list : {"out/res_files.json", "out/lua.zip"}) {
        std::filesystem::create_symlink("/dev/full", folder / (std::string(list) + ".new"));
        folder.Write("in/scripts/main.lua", "print(1)");
        EXPECT_THAT(BuildPackage(folder / "in", folder / "out").errors, ElementsAre(HasSubstr("can't be written")))
            << list;
    }
}

TEST(PackageBuilder, NamesFileAndPlaceOfFaults) {
    // A case is tried alone on top of a good package. The number after a path is the line within
    // the content: in the first, the third line holds "b" without a colon. An empty error marks
    // content that must build, such as the empty c.txt.
    struct {
        std::string file, content, error;
    } cases[] = {
        {"in/a/x.prefab", "{\n \"a\": 1,\n \"b\" 2}", "a/x.prefab:3: a ':' is expected after a member's name"},
        {"in/a/x.mat", "{\n/* old */}", "a/x.mat:2: a member's name in double quotes is expected here"},
        {"in/a/b:c.txt", "1", "a/b:c.txt: nobody can ask for it"},
        {"in/a/x.png", "no picture", "a/x.png: is no PNG or JPEG picture"},
        {"in/a/x.ttf", "no font", "a/x.ttf: is no font file"},
        {"in/a/x.glb", "glTF....", "a/x.glb: can't be read as a glTF 2.0 file"},
        {"in/a/x.anim", R"({"curves": [{"property": "alpha", "keys": [[0, 1], [1, 2, 3]]}]})",
         "a/x.anim: a key of \"alpha\""},
        {"in/a/Good.txt", "", "a/Good.txt and a/good.txt differ in case only"},
        {"in/a/good.json", "{}", "gives a second text \"good\" to a.bundle, beside a/good.json"},
        {"in/a/x.shader", "pass\n#include \"none.glsl\"",
         "a/x.shader:2: no file \"none.glsl\" beside this one or in shader/include/"},
        {"in/bundles.json", "{\"rules\": [}", "bundles.json:1: "},
        {"in/bundles.json", R"({"rules": [{"pattern": "a/*", "bundle": "other/lib"}]})",
         "puts it into other/lib.bundle, but the client looks for it in none"},
        {"in/a/b/c.txt", "", ""},
    };
    for (auto& one : cases) {
        TestFolder folder;
        folder.Write("in/a/good.txt", "1");
        BuildPackage(folder / "in", folder / "out");
        auto before = folder.Read("out/res_files.json");
        folder.Write(one.file, one.content);
        // This second change is in order, yet it must not reach the list either: one error holds
        // back the whole package.
        folder.Write("in/b/new.txt", "2");
        auto report = BuildPackage(folder / "in", folder / "out");
        if (one.error.empty()) {
            EXPECT_THAT(report.errors, IsEmpty());
            continue;
        }
        EXPECT_THAT(report.errors, ElementsAre(HasSubstr(one.error)));
        EXPECT_EQ(folder.Read("out/res_files.json"), before);
    }
    EXPECT_THAT(BuildPackage("/none", "/none/out").errors, ElementsAre("there is no folder /none"));

    TestFolder folder;
    folder.Write("in/a/bag.txt", "1");
    folder.Write("in/a/x.prefab",
                 "[\n\"a/bug.txt\", \"a/bag.txt\", \"a:bag\", \"either/or\", \"http://a/b.png\", \"a/{0}.png\"]");
    folder.Write("in/a/x.psd", "?");
    folder.Write("in/a/y.wav", "?");
    folder.Write("in/a/z.tmp", "?");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out").warnings,
                ElementsAre("a/x.prefab:2: there is no asset \"a/bug.txt\"; did you mean \"a/bag.txt\"?",
                            HasSubstr("a/x.psd: nothing reads \".psd\" files, use .png; left out"),
                            HasSubstr("a/y.wav: nothing reads \".wav\" files, use .ogg; left out"),
                            HasSubstr("a/z.tmp: nothing reads \".tmp\" files; left out")));
}

/// In a bundle of several models a clip's own name goes to the first; the others have their files'.
TEST(PackageBuilder, ClipsAreFoundByTheFileAndByTheirOwnName) {
    TestFolder folder;
    auto model = [&](const std::string& name, const std::string& clip) {
        folder.Write("in/models/" + name + ".gltf",
                     R"({"asset":{"version":"2.0"},"nodes":[{"name":"a"}],"animations":[{"name":")" + clip +
                         R"(","samplers":[],"channels":[]}]})");
    };
    // Inside models/moves the names compete: run.gltf holds a clip "walk", which is also a file's
    // name, and two files hold a clip "take". Unlike the two texts named "good" above, this gives
    // no error.
    model("fox", "run"), model("moves/walk", "take"), model("moves/take", "take"), model("moves/run", "walk");
    folder.Write("in/bundles.json", R"({"rules": [{"pattern": "models/moves/**", "bundle": "models/moves"}]})");
    folder.Write(
        "in/a.prefab",
        "[\n\"models/fox.gltf:fox\", \"models/fox.gltf:run\",\n\"models/fox.gltf:rnu\", \"models/moves:walk\"]");
    auto report = BuildPackage(folder / "in", folder / "out");
    EXPECT_THAT(report.errors, IsEmpty());
    EXPECT_THAT(
        report.warnings,
        ElementsAre("a.prefab:3: there is no asset \"models/fox.gltf:rnu\"; did you mean \"models/fox.gltf:run\"?"));
}

TEST(PackageBuilder, MakesTheServersTree) {
    TestFolder folder;
    // Between the two packages a stays the same, b changes, gone disappears and ice is new; the
    // lists below are checked against these four cases.
    folder.Write("in/a/1.txt", "same");
    folder.Write("in/b/1.txt", "old");
    folder.Write("in/gone/1.txt", "gone");
    folder.Write("in/scripts/ui/main.lua", "print(1)");
    folder.Write("in/scripts/ui/feast.lua", "print('feast')");
    BuildPackage(folder / "in", folder / "old");
    std::filesystem::remove(folder / "in/scripts/ui/feast.lua");
    folder.Write("in/b/1.txt", "new");
    folder.Write("in/ice/x/1.txt", "later");
    // No file fits the first group and ice fits the second, so the number 2 shows up below in "|2"
    // and res_files_2.json, while the first group's list is the empty "{}".
    folder.Write("in/bundles.json", R"({"packages": [["none/**"], ["ice/**"]]})");
    std::filesystem::remove_all(folder / "in/gone");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "new").errors, IsEmpty());
    EXPECT_FALSE(folder.Has("new/bundles/ice"));
    EXPECT_THAT(NamesOf(ListOf(folder, "new/res_files_diff_info.json")), ElementsAre("ice/x.bundle"));

    std::string error;
    ASSERT_TRUE(BuildUpdate(folder / "old", folder / "new", folder / "web", {"102", 2}, error)) << error;
    auto list = ListOf(folder, "web/patchinfo/res_files_diff_info.json");
    EXPECT_THAT(NamesOf(list), ElementsAre("a.bundle", "b.bundle", "bundles", "ice/x.bundle"));
    EXPECT_THAT(list["ice/x.bundle"].md5, testing::EndsWith("|2"));
    auto second = ListOf(folder, "web/patchinfo/res_files_2.json");
    EXPECT_EQ(second["ice/x.bundle"].md5, Md5Hex(folder.Read("web/patchinfo/SmallBundles/ice/x.bundle")));
    EXPECT_EQ(folder.Read("web/patchinfo/res_files_1.json"), "{}");
    auto patch = ListOf(folder, "web/patchinfo/res_102/diff_info.json");
    // The patch names differences: a.bundle is missing because it is equal in both packages, and
    // gone.bundle stays listed though it has no file in the new one.
    EXPECT_THAT(NamesOf(patch), ElementsAre("b.bundle", "bundles", "gone.bundle", "ice/x.bundle"));
    EXPECT_EQ(patch["gone.bundle"].md5, "") << "to be deleted";
    EXPECT_EQ(folder.Read("web/patchinfo/res_102/b.bundle"), folder.Read("new/bundles/b.bundle"));
    EXPECT_THAT(folder.Read("web/patchinfo/patch_list.json"), HasSubstr(R"("buildVer":"102")"));
    EXPECT_EQ(folder.Read("web/patchlua/lua64patch/ui/main.lua"), "print(1)");
    auto scripts = ListOf(folder, "web/patchlua/lua64_files.json");
    EXPECT_EQ(scripts["ui/main.lua"].md5, Md5Hex("print(1)"));
    // The removed script is replaced by one that begins with a Lua comment, and the list carries
    // the digest of that text.
    const std::string gone = folder.Read("web/patchlua/lua64patch/ui/feast.lua");
    EXPECT_THAT(gone, testing::StartsWith("--")) << "players have it: it runs no more";
    EXPECT_EQ(scripts["ui/feast.lua"].md5, Md5Hex(gone));

    // What a maker adds to the server's configuration outlives the next update.
    folder.Write("old/version.json", R"({"buildVer": "7"})");
    ASSERT_TRUE(PublishUpdate(folder / "old", folder / "new", folder / "site", "http://one", error)) << error;
    const std::string config = "site/cfg/update_android/stab.json";
    // The file is rewritten by hand between two updates: the second one has to bring appVersion
    // from 6 to 7, the buildVer written above, and leave apkVersion as it is.
    folder.Write(config, R"({"appVersion": "6", "apkVersion": "1.1.0"})");
    ASSERT_TRUE(PublishUpdate(folder / "old", folder / "new", folder / "site", "http://two", error)) << error;
    EXPECT_THAT(folder.Read(config), testing::AllOf(HasSubstr(R"("appVersion": "7")"), HasSubstr("1.1.0")));

    folder.Write("new/bundles/a.bundle", "damaged");
    EXPECT_FALSE(BuildUpdate(folder / "old", folder / "new", folder / "web", {}, error));
    EXPECT_THAT(error, HasSubstr("bundles/a.bundle doesn't match the package's list"));
}

TEST(PackageBuilder, PatternsKeepToTheirFolder) {
    struct {
        std::string path, pattern;
        bool fits;
    } cases[] = {
        {"ui/a.png", "ui/*.png", true},
        {"ui/b/a.png", "ui/*.png", false},
        {"ui/b/a.png", "UI/**.png", true},
        {"ui/b/a.png", "**/a.png", true},
        {"a.png", "**a.png", true},
        {"ui/b/a.png", "ui/*/a.png", true},
        {"ui/b/c/a.png", "ui/*/a.png", false},
        {"ui/", "ui/**", true},
        {"ui", "ui/**", false},
        {"ui/aab/x", "**/*ab/x", true},
        {"ui/ab/c/ab/x", "ui/*b/**/a*/x", true},
        {"", "**", true},
    };
    for (auto& [path, pattern, fits] : cases) EXPECT_EQ(FitsPattern(path, pattern), fits) << path << " " << pattern;
}

TEST(PackageBuilder, ShadersTakeTheirIncludesAlong) {
    TestFolder folder;
    folder.Write("in/shader/ui/text.shader", "#include \"ui.part\"\n  #include \"near.glsl\"");
    // The file includes itself, so a file taken in once must not be followed again, or the search
    // would not end.
    folder.Write("in/shader/ui/near.glsl", "#include \"near.glsl\"\nnear");
    folder.Write("in/shader/include/ui.part", "#include \"deep.glsl\"");
    folder.Write("in/shader/include/deep.glsl", "deep");
    auto report = BuildPackage(folder / "in", folder / "out");
    EXPECT_THAT(report.errors, IsEmpty());
    EXPECT_EQ(report.bundles, 1u);
    std::string error;
    auto bundle = BundleFile::Open(folder / "out/bundles/shader/ui.bundle", error);
    ASSERT_TRUE(bundle) << error;
    ShaderSources sources;
    ASSERT_TRUE(ReadShaderSources(bundle->Read(*bundle->Find("text", "shader"), error).Span(), sources));
    EXPECT_EQ(sources.files[0].path, "shader/ui/text.shader");
    // The four are the shader, ui.part, near.glsl and deep.glsl, the last reached through ui.part;
    // near.glsl counts once.
    EXPECT_EQ(sources.files.size(), 4u);
    EXPECT_EQ(*sources.Find("shader/include/deep.glsl"), "deep");
    // deep.glsl is two includes away from the shader, yet its change must make the bundle again.
    folder.Write("in/shader/include/deep.glsl", "deeper");
    EXPECT_EQ(BuildPackage(folder / "in", folder / "out").made, 1u);
}

TEST(PackageBuilder, ReadsClipsWrittenByHand) {
    TestFolder folder;
    // A key is its time followed by the values, so localScale has four numbers and alpha two. The
    // events are out of order here; OnA at 0.5 comes first after reading.
    folder.Write("in/a/pop.anim", R"({"loop": true, "curves": [
        {"path": "icon", "property": "localScale", "keys": [[0, 0, 0, 0], [1, 2, 2, 2], [2, 0, 0, 0]]},
        {"property": "CanvasGroup.alpha", "smooth": false, "keys": [[0, 0], [2, 1]]},
        {"property": "Image.frame", "hold": true, "keys": [[0, 3], [1, 4]]}],
        "events": [{"time": 1.5, "function": "OnB"}, {"time": 0.5, "function": "OnA", "text": "x", "number": 3}]})");
    EXPECT_THAT(BuildPackage(folder / "in", folder / "out").errors, IsEmpty());
    std::string error;
    auto bundle = BundleFile::Open(folder / "out/bundles/a.bundle", error);
    auto bytes = bundle->Read(*bundle->Find("pop", "clip"), error);
    ClipData clip;
    ASSERT_TRUE(ReadClip(bytes.Span(), clip));
    EXPECT_TRUE(clip.loop);
    EXPECT_EQ(clip.length, 2);
    EXPECT_EQ(clip.events[0].function, "OnA");
    auto at = [&](size_t curve, float time, size_t i) {
        float value[4];
        clip.curves[curve].Sample(time, value);
        return value[i];
    };
    EXPECT_EQ(at(0, 1, 2), 2);
    EXPECT_EQ(at(0, 0.5f, 0), 1);
    // Time 9 is past the last key and gives that key's value, although the clip loops. Sample
    // doesn't wrap the time: wrapped by the length 2 it would be 1 and give 2.
    EXPECT_EQ(at(0, 9, 0), 0);
    // A straight line from 0 to 1 over 2 seconds gives 0.5 / 2 = 0.25.
    EXPECT_EQ(at(1, 0.5f, 0), 0.25f);
    EXPECT_EQ(at(2, 0.99f, 0), 3);
    // Each shorter beginning of the bytes, from none at all to one byte less than the whole, must
    // be refused.
    for (size_t i = 0; i < bytes.size(); ++i) EXPECT_FALSE(ReadClip(bytes.Span().first(i), clip)) << i;
}
}  // namespace engine
