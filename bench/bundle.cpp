// Bundles against the bare work they stand for. Prints ratios of one run; `bench_bundle` takes no arguments.
#include <zlib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <random>
#include <thread>

#include "assets/resource_manager.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/content/bundle_file.h"
#include "engine/content/file_list.h"
#include "engine/content/manifest.h"
#include "engine/content/picture_data.h"
#include "engine/content/read_queue.h"
#include "engine/scene/world.h"
#include "measure.h"

// Runs four measures one after another in a temporary folder. FindBundles looks up many paths in a
// large manifest and counts allocations; ReadManifest and ReadPictures set the engine's formats
// beside a plain parse and beside PNG; ReadPackage sets the read queue beside zlib. Each writes
// the files it needs before its clock starts. The random numbers come from fixed seeds, so the
// content is the same from run to run.
COUNT_ALLOCATIONS

namespace {
using namespace engine;
using bench::allocations, bench::Best, bench::Seconds, bench::Verdict;

/// Half noise, half repetition: packs to about 60 %, as game content does.
std::string ContentOf(size_t size, std::mt19937& random) {
    std::string out(size, '\0');
    // Of 16 bytes the first eight are noise. The others hold i / 256, cut to a byte, and so repeat
    // within a stretch of 256: byte 520 is 2.
    for (size_t i = 0; i < size; ++i) out[i] = static_cast<char>(i % 16 < 8 ? random() : i / 256);
    return out;
}

void ReadPackage(const std::string& folder) {
    std::mt19937 random(1);
    std::string error;
    std::vector<std::shared_ptr<const BundleFile>> bundles;
    uint64_t packed = 0, full = 0;
    // Writes bundles until their files reach 200 MB. Of 60 assets six have 3,000,000 bytes and the
    // others 4,000 to 203,999, so large and small ones are mixed.
    for (int b = 0; packed < 200'000'000; ++b) {
        BundleWriter writer;
        for (int i = 0; i < 60; ++i)
            writer.Add(Print("a{}", i), Print("x/a{}.txt", i), "text",
                       BytesOf(ContentOf(i % 10 ? 4000 + random() % 200'000 : 3'000'000, random)));
        auto path = Print("{}/{}.bundle", folder, b);
        if (!writer.Write(path, error)) std::printf("%s\n", error.c_str()), std::exit(1);
        bundles.push_back(BundleFile::Open(path, error));
        packed += std::filesystem::file_size(path);
    }
    // Points into bundles, which outlives it. The packed bytes are copied out in advance, so the
    // zlib side reads no file while it is timed.
    struct Blob {
        const BundleFile* bundle;
        const BundleAsset* asset;
        std::string bytes;
    };
    std::vector<Blob> blobs;
    for (auto& bundle : bundles) {
        std::string whole;
        ReadWhole(bundle->Path(), whole);
        for (auto& asset : bundle->Assets())
            blobs.push_back({bundle.get(), &asset, whole.substr(asset.offset, asset.packedSize)}),
                full += asset.fullSize;
    }
    constexpr unsigned threads = 4;
    auto spread = [&](auto work) {
        std::atomic<size_t> next = 0;
        std::vector<std::thread> workers;
        for (unsigned t = 0; t < threads; ++t)
            workers.emplace_back([&] {
                // next hands out each index once, so the threads need no lock, and one that is
                // busy with a large asset doesn't hold up the others. An index past the end stops
                // a thread.
                for (size_t i; (i = next++) < blobs.size();) work(blobs[i]);
            });
        for (auto& worker : workers) worker.join();
    };
    std::atomic<size_t> faults = 0;
    auto [bare, ours] = Best(
        5,
        [&] {
            spread([&](Blob& blob) {
                Bytes out(blob.asset->fullSize);
                uLongf size = out.size();
                if (blob.asset->packed)
                    faults += uncompress(out.data(), &size, reinterpret_cast<const Bytef*>(blob.bytes.data()),
                                         blob.bytes.size()) != Z_OK;
                else
                    std::memcpy(out.data(), blob.bytes.data(), out.size());
            });
        },
        [&] {
            // Made anew in each round and inside the timed part, as the threads of the other side
            // are.
            ReadQueue queue(threads);
            std::vector<Pending<Bytes>> reads;
            for (auto& bundle : bundles)
                for (auto& asset : bundle->Assets()) reads.push_back(queue.Read(bundle, asset));
            // As a game does: what has arrived is used and let go.
            for (size_t done = 0; done < reads.size(); ++done) {
                // Reads are awaited in the order they were asked for. This thread calls Collect
                // itself between looks, and the short sleep leaves the cores to the readers.
                while (!reads[done].Done())
                    queue.Collect(), std::this_thread::sleep_for(std::chrono::microseconds(200));
                // The smallest asset has 4,000 bytes, so an empty result can't be a proper one and
                // counts as a fault.
                faults += reads[done].Value().size() == 0;
                reads[done] = {};
            }
        });
    std::printf("package: %.0f MB in %zu assets, %.0f MB unpacked; %zu faults\n", packed / 1e6, blobs.size(),
                full / 1e6, faults.load());
    std::printf("  zlib alone %.0f ms, read queue %.0f ms, %u threads\n", bare * 1e3, ours * 1e3, threads);
    Verdict("reading all assets against inflating them with zlib", ours / bare, 1.3);
}

std::string ManifestOfSize(size_t count) {
    std::mt19937 random(2);
    std::vector<std::pair<std::string, std::vector<std::string>>> names;
    for (size_t i = 0; i < count; ++i) names.push_back({Print("character/{}/prefabs/part_{}.bundle", i % 700, i), {}});
    // A second pass, as a dependency may be any name of the full list. It can hit the same name
    // twice, or the bundle itself.
    for (auto& name : names)
        for (int i = 0; i < 4; ++i) name.second.push_back(names[random() % count].first);
    return WriteManifest(names);
}

/// As the loader does it for each asset.
void FindBundles(const std::string& folder) {
    using Framework::BundleManager, Framework::ResourceManager;
    std::string error;
    BundleWriter writer;
    writer.Add(manifestAsset, "", manifestKind, BytesOf(ManifestOfSize(100'000)));
    writer.Write(folder + "/bundles", error);
    World world;
    ResourceManager::CheckLife();
    ResourceManager::bundleExt = ".bundle";
    ResourceManager::getBundlePathFunc = [&](const std::string& name) { return folder + "/" + name; };
    ResourceManager::Init("bundles");
    std::vector<std::string> paths;
    // Steps of seven give 14,286 paths. They are capitalised and go on below the bundle's name, so
    // a lookup has to disregard case and match the front of the path.
    for (size_t i = 0; i < 100'000; i += 7)
        paths.push_back(Print("Character/{}/Prefabs/Part_{}/Body/Skin.png", i % 700, i));
    // The first lookup runs before the counter is read, so what it allocates is left out. If it
    // succeeds it adds 1 to found, which the division by 20 drops: (20 * 14,286 + 1) / 20 =
    // 14,286.
    size_t found = BundleManager::FindBundle(paths.back()).size() > 0, before = allocations;
    double time = 1e9;
    for (int round = 0; round < 20; ++round)
        time = std::min(time, Seconds([&] {
                            for (auto& path : paths) found += BundleManager::FindBundle(path).ends_with(".bundle");
                        }));
    std::printf("finding the bundle of a path among 100,000: %.0f ns, %zu allocations, %zu of %zu found\n",
                time / paths.size() * 1e9, allocations - before, found / 20, paths.size());
    LogToConsole(false);
    // The same missing path 40 times, each timed alone, to set the first miss beside the last.
    std::vector<double> missing;
    for (int i = 0; i < 40; ++i)
        missing.push_back(Seconds([] { BundleManager::FindBundle("character/9/prefabs/prt_9/skin.png"); }));
    LogToConsole(true);
    std::printf("one that isn't there: %.1f ms at first, %.4f ms when many are missing\n", missing[0] * 1e3,
                missing.back() * 1e3);
}

void ReadManifest(const std::string& folder) {
    std::string text = ManifestOfSize(20'000), error;
    BundleWriter writer;
    writer.Add(manifestAsset, "", manifestKind, BytesOf(text));
    writer.Write(folder + "/bundles", error);
    WriteWhole(folder + "/plain", text, error);
    size_t sum = 0;
    auto [plain, ours] = Best(
        50,
        [&] {  // the bytes from a file, then every name as a text and every number
            std::string bytes;
            ReadWhole(folder + "/plain", bytes);
            ByteReader in(BytesOf(bytes));
            auto count = in.Number<uint32_t>();
            std::vector<uint32_t> ends, counts(count), dependencies, byName;
            in.Array(ends);
            for (auto& number : counts) number = in.Number<uint32_t>();
            in.Array(dependencies);
            in.Array(byName);
            auto characters = in.Text();
            std::vector<std::string> names;
            // ends[i] is where name i stops and the next begins: ends of 5 and 9 give characters 0
            // to 4 and 5 to 8. The step moves begin and i together.
            for (uint32_t i = 0, begin = 0; i < count; begin = ends[i++])
                names.emplace_back(characters.substr(begin, ends[i] - begin));
            // Both sides add to sum, which is printed, so their results stay in use and the work
            // can't be optimised away.
            sum += names.size();
        },
        [&] { sum += Manifest::Load(folder + "/bundles", error)->Bundles().size(); });
    std::printf("manifest of 20,000 bundles: plain %.2f ms, ours %.2f ms (%zu)\n", plain * 1e3, ours * 1e3, sum);
    Verdict("reading the manifest against a plain read and parse", ours / plain, 2);
}

void ReadPictures(const std::string& folder) {
    constexpr int side = 1024;
    std::mt19937 random(3);
    std::vector<uint8_t> pixels(side * side * 4);
    for (size_t i = 0; i < pixels.size(); ++i) {  // soft shapes with some grain
        size_t x = i / 4 % side, y = i / 4 / side;
        // The two waves reach 60 each way, so a value lies between 128 - 120 = 8 and 128 + 120 + 3
        // = 251 and fits a byte. i % 4 shifts the three colours apart; the fourth byte is alpha.
        pixels[i] =
            i % 4 == 3
                ? 255
                : static_cast<uint8_t>(128 + 60 * std::sin(x * 0.02 + i % 4) + 60 * std::cos(y * 0.015) + random() % 4);
    }
    std::string error;
    auto png = image::WritePng(side, side, pixels);
    image::PictureFile picture;
    // The bundle is made from the decoded PNG, so both sides start from the same pixels.
    image::ReadPictureFile(png, picture, error);
    BundleWriter writer;
    writer.Add("p", "p.png", "texture", BytesOf(WritePicture(picture)));
    writer.Write(folder + "/p.bundle", error);
    auto bundle = BundleFile::Open(folder + "/p.bundle", error);
    size_t sum = 0;
    auto [decoding, ours] = Best(
        20,
        [&] {
            image::PictureFile decoded;
            image::ReadPictureFile(png, decoded, error), sum += decoded.pixels.size();
        },
        [&] {
            PictureData picture;
            ReadPicture(bundle->Read(*bundle->MainAsset(), error), picture), sum += picture.Pixels().size();
        });
    std::printf("picture of %d x %d: PNG %.1f ms (%.0f KB), ours %.1f ms (%.0f KB)\n", side, side, decoding * 1e3,
                png.size() / 1e3, ours * 1e3, bundle->MainAsset()->packedSize / 1e3);
}
}  // namespace

int main() {
    // mkdtemp writes the real name over the X's, so it needs a string that it can change.
    auto pattern = (std::filesystem::temp_directory_path() / "bench-bundle-XXXXXX").string();
    std::string folder = mkdtemp(pattern.data());
    LogToConsole(false);
    FindBundles(folder);
    ReadManifest(folder);
    ReadPictures(folder);
    ReadPackage(folder);
    std::filesystem::remove_all(folder);
}
