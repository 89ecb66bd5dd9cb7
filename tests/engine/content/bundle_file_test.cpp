/*
 * Writes bundles with BundleWriter and reads them back through BundleFile: whole, from several
 * threads at once, and after bytes were changed. ReadEverything is the common reader: it opens a
 * file, looks up and reads its assets, and returns the first error or an empty text. The tests
 * with changed files look at that text, so a damaged file has to end in a message and not in a
 * crash.
 */
#include "engine/content/bundle_file.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <thread>

#include "engine/content/content_files.h"

namespace engine {
using testing::HasSubstr;

namespace {
std::string NoiseOf(size_t size, unsigned seed) {
    // The same seed gives the same bytes, so a test can make the expected content again. Noise
    // hardly compresses, which keeps the stored data nearly as long as the content.
    std::mt19937 random(seed);
    std::string out(size, '\0');
    for (auto& c : out) c = static_cast<char>(random());
    return out;
}

// The order of the assets counts: the first is the main asset and the one found when no kind is
// given, and another test reaches "noise" and "Bag" by their distance from the file's end.
BundleWriter SampleBundle() {
    BundleWriter writer;
    writer.Add("Bag", "ui/bag.png", "texture", BytesOf(std::string(700'000, 'a') + NoiseOf(300'000, 1)),
               {{"", "Bag", "sprite"}, {"shader/lib.bundle", "flat", "shader"}});
    writer.Add("Bag", "ui/bag.png", "sprite", BytesOf("{}"));
    writer.Add("noise", "ui/noise.bytes", "text", BytesOf(NoiseOf(5000, 2)));
    writer.Add("town", "ui/town.lvl", "scene", BytesOf(""));
    writer.AddDependency("shader/lib.bundle");
    return writer;
}

/// Opens, looks up and reads everything: what a client may do with a file.
std::string ReadEverything(const std::string& path) {
    std::string error;
    auto bundle = BundleFile::Open(path, error);
    if (!bundle) return error;
    for (auto& asset : bundle->Assets()) {
        // The result isn't used; the lookup just has to survive names that a damaged header may
        // give.
        for (auto& reference : asset.references) bundle->Find(reference.name, reference.kind);
        if (bundle->Find(asset.name) == nullptr) return "lost: " + std::string(asset.name);
        bundle->Read(asset, error);
        if (!error.empty()) return error;
    }
    return {};
}
}  // namespace

TEST(BundleFile, GivesBackWhatWasWritten) {
    TestFolder folder;
    std::string error;
    ASSERT_TRUE(SampleBundle().Write(folder / "deep/er/a.bundle", error)) << error;
    EXPECT_EQ(SampleBundle().Finish(), folder.Read("deep/er/a.bundle")) << "equal content, equal bytes";
    auto bundle = BundleFile::Open(folder / "deep/er/a.bundle", error);
    ASSERT_TRUE(bundle) << error;
    EXPECT_TRUE(bundle->Verify(error)) << error;
    EXPECT_EQ(bundle->MainAsset()->source, "ui/bag.png");
    EXPECT_EQ(bundle->Scenes().at(0)->name, "town");
    EXPECT_EQ(bundle->Dependencies()[0], "shader/lib.bundle");

    auto* sprite = bundle->Find("bAG", "sprite");
    ASSERT_TRUE(sprite);
    EXPECT_EQ(bundle->Read(*sprite, error).Text(), "{}");
    EXPECT_EQ(bundle->Find("bag")->kind, "texture") << "any kind: the first";
    EXPECT_EQ(bundle->FindSource("UI/bag.png", "sprite"), sprite);
    EXPECT_EQ(bundle->Find("bag", "mesh"), nullptr);
    EXPECT_EQ(bundle->Find("bags"), nullptr);
    EXPECT_EQ(bundle->Find("bag")->references[1], (AssetReference{"shader/lib.bundle", "flat", "shader"}));

    // Replacing the file leaves its holders alone; several threads may read at once.
    ASSERT_TRUE(BundleWriter().Write(folder / "deep/er/a.bundle", error));
    std::vector<std::thread> readers;
    for (int i = 0; i < 4; ++i)
        readers.emplace_back([&] {
            // Each reader has its own error text, as a shared one could be written by several
            // threads at once.
            std::string fault;
            for (int n = 0; n < 5; ++n) {
                EXPECT_EQ(bundle->Read(*bundle->Find("noise"), fault).Text(), NoiseOf(5000, 2)) << fault;
                EXPECT_EQ(bundle->Read(*bundle->Find("bag"), fault).Text(),
                          std::string(700'000, 'a') + NoiseOf(300'000, 1));
            }
        });
    for (auto& reader : readers) reader.join();
}

TEST(BundleFile, LongAssetsShowTheirProgressAndCanBeStopped) {
    TestFolder folder;
    std::string error, content = NoiseOf(5'000'000, 4) + std::string(3'000'000, 'b') + NoiseOf(5'000'000, 4);
    BundleWriter writer;
    writer.Add("long", "", "text", BytesOf(content));
    writer.Write(folder / "x.bundle", error);
    auto bundle = BundleFile::Open(folder / "x.bundle", error);
    EXPECT_TRUE(bundle->MainAsset()->packed);
    ReadProgress progress;
    std::atomic<bool> ended = false;
    std::set<uint64_t> seen;
    std::thread watcher([&] {
        while (!ended) seen.insert(progress.done);
    });
    EXPECT_EQ(bundle->Read(*bundle->MainAsset(), error, &progress).Text(), content);
    ended = true;
    // seen belongs to the watcher until it is joined; reading its size earlier would be a data
    // race.
    watcher.join();
    EXPECT_GT(seen.size(), 2u) << "nothing between its beginning and its end";
    EXPECT_EQ(progress.done, progress.total);
    progress.stop = true;
    EXPECT_EQ(bundle->Read(*bundle->MainAsset(), error, &progress).size(), 0u);
    EXPECT_THAT(error, HasSubstr("dropped"));

    auto bad = folder.Read("x.bundle");
    bad[bad.size() / 3] ^= 1;
    folder.Write("bad.bundle", bad);
    EXPECT_THAT(ReadEverything(folder / "bad.bundle"), HasSubstr("asset \"long\" is damaged"));
}

TEST(BundleFile, SaysWhatIsWrongWithAFile) {
    TestFolder folder;
    auto good = SampleBundle().Finish();
    // The bytes replace as many old ones, so the file keeps its length and a case differs from the
    // good file just at that place.
    auto changed = [&](size_t at, std::string_view bytes) {
        return std::string(good).replace(at, bytes.size(), bytes);
    };
    // "\x0c" at 8 is read as format 12; the four bytes at 12 make a header length of 2147483647;
    // place 60 lies in the header, which starts at 48. Counted from the end, 2000 falls into the
    // 5000 bytes of "noise" and 100000 into the noise part of "Bag".
    struct {
        std::string content, error;
    } cases[] = {
        {"PK\x03\x04 somebody else's", "is no bundle"},
        {"", "cut off after 0 bytes"},
        {good.substr(0, 30), "cut off after 30 bytes"},
        {good.substr(0, good.size() - 1), "instead of"},
        {good + "x", "instead of"},
        {changed(8, "\x0c"), "has format 12, this client reads 1: build the content again"},
        {changed(60, "\xff\xff"), "the header's checksum is wrong"},
        {changed(12, "\xff\xff\xff\x7f"), "the header is longer than the file"},
        {changed(good.size() - 2000, "\xff\xff"), "asset \"noise\" is damaged"},
        {changed(good.size() - 100'000, "\x01\x02\x03\x04"), "asset \"Bag\" is damaged"},
    };
    for (auto& [content, error] : cases) {
        folder.Write("x.bundle", content);
        EXPECT_THAT(ReadEverything(folder / "x.bundle"), HasSubstr(error));
        // exchange reads the flag and clears it, so the next case has to set it by itself.
        EXPECT_TRUE(BundleFile::metDamage.exchange(false)) << error;
    }
    EXPECT_THAT(ReadEverything(folder / "none.bundle"), HasSubstr("none.bundle can't be opened: No such file"));
    EXPECT_THAT(ReadEverything(folder / ""), HasSubstr("is not a file"));
}

// Headers whose checksum is right but whose numbers lie. BUNDLE_FUZZ_ROUNDS makes it a longer hunt.
TEST(BundleFile, SurvivesLyingHeaders) {
    TestFolder folder;
    BundleWriter writer;
    writer.Add("a", "x/a.txt", "text", BytesOf(std::string(3000, 'a')), {{"", "b", ""}});
    writer.Add("b", "x/b.txt", "text", BytesOf("b"), {{"", "a", ""}});
    writer.AddDependency("x.bundle");
    auto good = writer.Finish();
    uint32_t headerSize;
    std::memcpy(&headerSize, good.data() + 12, 4);
    std::mt19937 random(7);
    auto rounds = std::getenv("BUNDLE_FUZZ_ROUNDS") ? std::atoi(std::getenv("BUNDLE_FUZZ_ROUNDS")) : 3000;
    int refused = 0;
    for (int round = 0; round < rounds; ++round) {
        auto bad = good;
        for (int n = random() % 3; n >= 0; --n) {
            // Places start at 48, behind the fixed part. Three in four fall into the header and
            // the others anywhere up to the last byte, so asset data is hit as well.
            size_t at = 48 + random() % (random() % 4 ? headerSize : good.size() - 48);
            switch (random() % 4) {
                case 0:
                    bad[at] = static_cast<char>(random());
                    break;
                case 1:
                    bad[at] = '\xff';
                    break;
                case 2:
                    bad[at] = static_cast<char>(bad[at] + 1);
                    break;
                default: {
                    uint32_t edges[] = {0, 1, 0x7fffffff, 0x80000000, 0xffffffff, static_cast<uint32_t>(good.size())};
                    if (at + 4 <= bad.size()) std::memcpy(bad.data() + at, &edges[random() % 6], 4);
                }
            }
        }
        // The checksum covers the header's bytes from 48 on and is stored at 24. Without computing
        // it anew, changed headers would be refused at once and the reading of their numbers would
        // go untested.
        auto sum = static_cast<uint32_t>(crc32(0, reinterpret_cast<const Bytef*>(bad.data()) + 48, headerSize));
        std::memcpy(bad.data() + 24, &sum, 4);
        folder.Write("x.bundle", bad);
        refused += !ReadEverything(folder / "x.bundle").empty();
    }
    // More than a quarter must be refused; a lower count would suggest that the changes seldom
    // reach what the reader checks.
    EXPECT_GT(refused, rounds / 4);
}
}  // namespace engine
