// Sources: src/engine
#include <algorithm>
#include <cstring>

#include "engine/animation/clip_player.h"
#include "engine/audio/sound_data.h"
#include "engine/base/log.h"
#include "engine/content/asset_reader.h"
#include "engine/navigation/nav_agent.h"
#include "engine/scene/world.h"

/// The first byte says which kind of asset the rest is. It is read as from a bundle, and then used as the game would.
using namespace engine;

namespace {
/// Those that need no graphics device.
constexpr const char* kinds[] = {"audio",   "bank",     "clip", "controller", "data",
                                 "heights", "manifest", "mesh", "navmesh"};

template <class T>
T* Of(T* first, std::string_view kind) {
    while (first && first->kind != kind) first = first->next;
    return first;
}

void Use(World& world, Asset& asset) {
    if (auto* sound = dynamic_cast<SoundAsset*>(&asset); sound && sound->data) {
        int16_t samples[4096 * 2];
        for (auto [from, to] : {std::pair<int64_t, int64_t>(-1, 0), {0, 0}, {1000, 1010}}) {
            SoundStream stream(sound->data, from, to, sound->data->frames / 2);
            for (int i = 0; i < 8; ++i) stream.Read(samples, 4096);
        }
    }
    if (auto* mesh = dynamic_cast<NavMesh*>(&asset)) {
        world.NewObject("Mesh")->AddComponent<NavMeshSurface>()->SetMesh(mesh);
        world.NewObject("Obstacle")->AddComponent<NavMeshObstacle>()->SetCarving(true);
        world.NewObject("Agent")->AddComponent<NavMeshAgent>()->SetDestination({9, 0, 9});
    }
    if (auto* clip = dynamic_cast<ClipAsset*>(&asset)) {
        auto* player = world.NewObject("Player")->AddComponent<ClipPlayer>();
        player->AddClip(clip, "clip");
        player->Play("clip");
    }
    for (int i = 0; i < 4; ++i) world.Frame(0.1);
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    LogToConsole(false);
    if (size < 1) return 0;
    AssetRead read;
    read.name = read.path = "made-up";
    read.kind = kinds[data[0] % std::size(kinds)];
    read.bytes = Bytes(size - 1);
    std::copy(data + 1, data + size, read.bytes.data());
    World world;
    try {
        if (auto* preparer = Of(AssetPreparer::first, read.kind)) preparer->prepare(read);
        read.world = &world;
        if (Asset* asset = Of(AssetReader::first, read.kind)->read(read)) Use(world, *asset);
    } catch (const std::exception&) {  // as bundles take it: the asset gets its stand-in
    }
    return 0;
}
