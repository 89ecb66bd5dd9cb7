/*
 * Checks that a manifest keeps its bundles and dependencies through writing and reading, both from
 * memory and from a bundle on disk, and that damaged bytes don't crash the reader. BundleIndex is
 * built on a manifest that was read and finds the bundle for an asset path; SplitAssetPath takes
 * such paths apart.
 */
#include "engine/content/manifest.h"

#include <gmock/gmock.h>

#include <random>

#include "engine/content/bundle_file.h"
#include "engine/content/content_files.h"

namespace engine {
using testing::ElementsAre;

namespace {
// Read takes the bytes over, so the text is copied first and needn't outlive the call. The result
// is null when the bytes are refused.
std::shared_ptr<const Manifest> ManifestFrom(std::string_view text, std::string& error) {
    Bytes bytes(text.size());
    std::copy(text.begin(), text.end(), bytes.data());
    return Manifest::Read(std::move(bytes), error);
}
}  // namespace

TEST(Manifest, KeepsOrderAndCircles) {
    auto bytes = WriteManifest(
        {{"b.bundle", {"a.bundle", "missing.bundle", "c.bundle"}}, {"a.bundle", {"b.bundle"}}, {"c.bundle", {}}});
    TestFolder folder;
    std::string error;
    BundleWriter writer;
    writer.Add(manifestAsset, "", manifestKind, BytesOf(bytes));
    ASSERT_TRUE(writer.Write(folder / "bundles", error));
    auto manifest = Manifest::Load(folder / "bundles", error);
    ASSERT_TRUE(manifest) << error;
    EXPECT_THAT(manifest->Bundles(), ElementsAre("b.bundle", "a.bundle", "c.bundle"));
    // missing.bundle is left out because the manifest doesn't list it. The answer is direct
    // dependencies only: a.bundle names b.bundle and doesn't inherit c.bundle, so the circle
    // between the two can't run on.
    EXPECT_THAT(manifest->Dependencies("b.bundle"), ElementsAre("a.bundle", "c.bundle"));
    EXPECT_THAT(manifest->Dependencies("a.bundle"), ElementsAre("b.bundle"));
    EXPECT_THAT(manifest->Dependencies("B.bundle"), ElementsAre());

    // Cut and changed anywhere: an error or a sound manifest, never a crash.
    std::mt19937 random(3);
    for (size_t i = 0; i < bytes.size(); ++i) {
        EXPECT_FALSE(ManifestFrom(std::string_view(bytes).substr(0, i), error));
        // A changed byte may still give a valid manifest, such as another letter in a name. So no
        // result is demanded here, only that whatever was read can be asked without harm.
        for (char value : {'\xff', '\x01', static_cast<char>(random())}) {
            auto bad = bytes;
            bad[i] = value;
            if (auto read = ManifestFrom(bad, error))
                for (auto name : read->Bundles()) read->Dependencies(name), BundleIndex(read).Find(name);
        }
    }
}

TEST(BundleIndex, FindsTheNearestFolder) {
    std::string error, deep;
    for (int i = 0; i < 40; ++i) deep += "d" + std::to_string(i) + "/";
    auto manifest = ManifestFrom(WriteManifest({{"ui.bundle", {}},
                                                {"ui/icons.bundle", {}},
                                                {"ui/icons/sword.png.bundle", {}},
                                                {"x", {}},
                                                {deep + "end.bundle", {}},
                                                {"d0/d1.bundle", {}}}),
                                 error);
    BundleIndex index(manifest);
    struct {
        std::string path, bundle;
    } cases[] = {
        {"UI/Icons/Sword.png", "ui/icons/sword.png.bundle"},
        {"UI/Icons/Shield.png", "ui/icons.bundle"},
        {"ui/icons", "ui/icons.bundle"},
        {"ui/icons.bundle", "ui/icons.bundle"},
        {"ui/iconsx/a.png", "ui.bundle"},
        {"uix/icons/a.png", ""},
        {"/ui/icons", ""},
        {"x", ""},
        {"", ""},
        {".bundle", ""},
        {deep + "End", deep + "end.bundle"},
        {deep + "end/a/b", deep + "end.bundle"},
        {deep + "other", "d0/d1.bundle"},
    };
    // The path itself is tried first and then its folders upwards, whatever the case of its
    // letters. Shield.png has no bundle of its own and lands in ui/icons.bundle. Folder names must
    // match whole, so ui/iconsx falls back to ui.bundle, and the bundle "x" isn't found since it
    // lacks the ending.
    for (auto& [path, bundle] : cases) EXPECT_EQ(index.Find(path), bundle) << path;
}

TEST(AssetPath, SplitsAtTheColon) {
    EXPECT_EQ(SplitAssetPath("ui/icons:Sword").bundle, "ui/icons");
    EXPECT_EQ(SplitAssetPath("ui/icons:Sword").name, "Sword");
    // Without a colon the whole path is the bundle, and the name is its last part less the last
    // ending.
    EXPECT_EQ(SplitAssetPath("ui/Core.patch.bytes").bundle, "ui/Core.patch.bytes");
    EXPECT_EQ(SplitAssetPath("ui/Core.patch.bytes").name, "Core.patch");
}
}  // namespace engine
