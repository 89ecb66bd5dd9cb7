/*
 * Finds what the ground is made of at a point and which sound a step there makes. InitSceneInfo
 * gives the picture of the ground and the corners of its area, InitFootstepsInfo the record for
 * each surface, and WhenStarted turns the table of colours round. A lookup then goes from a place
 * to a pixel, from its colour to a code, from the code to a surface name and from there to the
 * record. Each link has to be filled before a step can find its own surface.
 */
#include "entities/footsteps_manager.h"

#include <cmath>

#include "core/utility/format.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Mgr {
using engine::Color;
using engine::LuaTable;
using engine::vec2;

// Each of these needs a code of its own from CodeOf. Grass is 6, stone 18, sand 24, snow 8, ocean
// 2, wood 20, slate 26 and null 0.
std::map<std::string, Color> FootstepsManager::colorDic{
    {"grass", {0, 1, 0, 1}}, {"stone", {1, 0, 0, 1}}, {"sand", {1, 0.9215686f, 0.01568628f, 1}},
    {"snow", {0, 1, 1, 1}},  {"ocean", {0, 0, 1, 1}}, {"wood", {1, 0, 1, 1}},
    {"slate", {1, 1, 1, 1}}, {"null", {0, 0, 0, 1}}};

/// Each part in three levels, so that colours which a picture's packing has changed a bit are known again.
static int CodeOf(const Color& color) {
    auto level = [](float part) { return part < 0.25f ? 0 : part < 0.75f ? 1 : 2; };
    // Three digits of base 3, so codes run from 0 to 26. A washed-out green (0.1, 0.9, 0.2) has
    // the levels 0, 2, 0 and gives 6, which is grass.
    return 9 * level(color.r) + 3 * level(color.g) + level(color.b);
}

void FootstepsManager::WhenStarted() {
    // Copied once: a colour added to colorDic later is not recognized until this runs again.
    for (auto& [surface, color] : colorDic) color2MaterialDic[CodeOf(color)] = surface;
}

void FootstepsManager::InitFootstepsInfo(const LuaTable& records, const std::string& eventName) {
    records.ForEach([&](lua_State* L, int, int value) {
        auto record = engine::Read<LuaTable>(L, value);
        auto made = engine::Make<Footsteps>();
        made->material = record.Get("surfaceMaterial", "");
        made->surface = record.Get("soundEffect", 0.0f);
        made->sound = Utility::Format(videoEventFormat, eventName);
        // A second record for the same material replaces the first. All records of one call share
        // a sound and differ in their surface number.
        FootstepsDic[made->material] = made;
    });
    bInitFootsteps = true;
}

void FootstepsManager::InitSceneInfo(const LuaTable& scene, engine::Texture* texture) {
    // Without a scene the picture is dropped, and GetMaterial then finds no surface anywhere. The
    // old corners stay but are not used.
    tex = scene ? texture : nullptr;
    if (!scene) return;
    auto corner = [&](const char* name) {
        auto place = scene.Get<LuaTable>(name);
        // The script's array counts from 1, so 1 is x and 3 is z. From here on the y of a corner
        // holds z.
        return vec2(place.Get(1, 0.0f), place.Get(3, 0.0f));
    };
    minCoor = corner("min"), maxCoor = corner("max");
}

std::string FootstepsManager::GetMaterial(float x, float z) const {
    const engine::Texture* map = tex.Get();
    // Written as a negated test so that a place that is not a number fails as well. An area
    // without width or depth holds no point, so the divisions below never get a zero.
    if (!map || !(x >= minCoor.x && x < maxCoor.x && z >= minCoor.y && z < maxCoor.y)) return {};
    // Halves go to the even one, as the processor rounds.
    auto column = int(std::nearbyint((x - minCoor.x) / (maxCoor.x - minCoor.x) * float(map->Width())));
    auto row = int(std::nearbyint((z - minCoor.y) / (maxCoor.y - minCoor.y) * float(map->Height())));
    // Rounding can reach the full width. In an area from 0 to 100 with 64 columns, 99.9 gives 63.9
    // and so 64, while the last column is 63.
    Color pixel = map->GetPixel(std::min(column, map->Width() - 1), std::min(row, map->Height() - 1));
    auto found = color2MaterialDic.find(CodeOf(pixel));
    return found == color2MaterialDic.end() ? "" : found->second;
}

FootstepsManager::Footsteps* FootstepsManager::getFootstepInfo(float x, float z) {
    std::string surface = GetMaterial(x, z);
    // Places off the map and unknown colours share the record named null. If that is missing too,
    // the caller gets no record.
    auto found = FootstepsDic.find(surface.empty() ? "null" : surface);
    if (found == FootstepsDic.end()) return nullptr;
    // Written into the shared record, so the sound stays with this surface and is not meant for
    // this one step alone.
    if (!curFootstepSound.empty()) found->second->sound = curFootstepSound;
    return found->second.Get();
}

void FootstepsManager::SetCurFootstepSound(const std::string& soundName) {
    // Goes through the same format as the sounds of the records, and takes effect at the next
    // getFootstepInfo.
    curFootstepSound = Utility::Format(videoEventFormat, soundName);
}

DESCRIBE(FootstepsManager::Footsteps) {
    type.Name("ZQ.Mgr.FootstepsManager.Footsteps");
    type.Base<engine::Counted>();
    type.Fields<&FootstepsManager::Footsteps::material, &FootstepsManager::Footsteps::sound,
                &FootstepsManager::Footsteps::surface>();
}
DESCRIBE(FootstepsManager) {
    type.Base<Core::UIPage>();
    type.Summary("What the ground is made of, and how a step on it sounds.");
    // GetMaterial is not listed, so scripts get at a surface through the record that
    // getFootstepInfo returns.
    type.Methods<&FootstepsManager::InitFootstepsInfo, &FootstepsManager::InitSceneInfo,
                 &FootstepsManager::getFootstepInfo, &FootstepsManager::SetCurFootstepSound>();
    type.States<&FootstepsManager::bInitFootsteps>();
    type.StaticProperty<&FootstepsManager::OceanMat>("OCEAN_MAT");
    type.Statics<&FootstepsManager::colorDic>();
}
}  // namespace ZQ::Mgr

GROWS(ZQ::Mgr::FootstepsManager::colorDic);
GROWS(ZQ::Mgr::FootstepsManager::FootstepsDic);
GROWS(ZQ::Mgr::FootstepsManager::color2MaterialDic);
