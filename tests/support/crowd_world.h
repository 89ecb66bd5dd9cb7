/*
 * Packs chosen game files into bundles, points the resource manager at them, and builds a world
 * with wavy ground, a player object and an initialised crowd manager. A test then sends numbered
 * events as Lua tables and steps the world with Frames to let time pass. The constructor makes the
 * bundles reachable and sets the player before it calls the manager's Init. The player and the
 * resource settings are static, so a later instance replaces those of an earlier one.
 */
#pragma once
#include <cmath>
#include <filesystem>
#include <initializer_list>
#include <string>

#include "assets/resource_manager.h"
#include "crowd/mesh_animator_manager.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/graphics.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "game_files.h"

/// Hills with a player on them, and the crowd of the sample game; packed once and kept in the build folder.
/// Example:
///     CrowdWorld crowd;
///     crowd.Come(7, {3, 0, 5});
///     crowd.Frames(50);
///     crowd.Send(38, {{"id", 7}});
struct CrowdWorld {
    using Manager = MeshAnimatorManager;
    engine::World world;
    engine::Interpreter lua;
    engine::HeightGrid* hills = new engine::HeightGrid;
    // Points at the transform of the world's "PlayerBody" object, which the manager gets as its
    // player, too.
    engine::Transform* player;

    /// Further files and folders of the sample game may be packed, too. `seen`: pictures go to a device of no cost.
    explicit CrowdWorld(const std::string& name = "crowd", std::initializer_list<const char*> more = {},
                        bool seen = false) {
        if (seen) world.Get<engine::Graphics>().Open(std::make_unique<engine::gpu::RecordingDevice>(false), 1334, 750);
        OpenContent("build/" + name, more);
        world.At(engine::Stage::Pointer, [] { Framework::ResourceManager::Update(); });
        // 101 points at a distance of 2 span 200 units, and the ground's offset of -100 centres
        // them on the origin. Heights go in row by row with x running fastest, and stay between -2
        // and 2.
        hills->columns = hills->rows = 101, hills->cell = 2;
        for (int z = 0; z < 101; ++z)
            for (int x = 0; x < 101; ++x)
                hills->heights.push_back(2 * std::sin(float(x) * 0.35f) * std::cos(float(z) * 0.3f));
        engine::SceneObject* ground = world.NewObject("Ground");
        ground->GetTransform().SetPosition({-100, 0, -100});
        ground->AddComponent<engine::GroundCollider>()->SetGrid(hills);
        player = &world.NewObject("PlayerBody")->GetTransform();
        Manager::Player = player;
        Manager::Instance()->Init();
    }
    // Runs before the members are destroyed, so the world shuts down while `lua` still exists.
    ~CrowdWorld() { world.Shutdown(); }

    // Adding 100 undoes the ground's offset: the world's origin is asked for as (100, 100) in the
    // grid.
    float Height(engine::vec3 at) const { return hills->At(at.x + 100, at.z + 100); }
    void Frames(int count, double seconds = 0.02) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
    void Send(int64_t event, std::initializer_list<std::pair<const char*, double>> fields) {
        engine::LuaTable table = lua.NewTable();
        for (auto& [key, value] : fields) table.Set(key, value);
        Messager::BroadcastLuaTable(event, table);
    }
    /// With the manners of the sample game's horde.
    void Come(int64_t id, engine::vec3 at) {
        // Positions go out multiplied by 100, so {3, 0, 5} is sent as 300, 0, 500.
        Send(35, {{"id", double(id)},    {"x", at.x * 100},   {"y", at.y * 100},   {"z", at.z * 100},
                  {"modelId", 35102},    {"speed", 24},       {"warngDis", 60},    {"fightDisMin", 18},
                  {"fightDisMax", 24},   {"nokSpeed", 4},     {"forwardSpeed", 4}, {"backTimeMin", 4},
                  {"backTimeMax", 9},    {"backSpeedMin", 2}, {"backSpeedMax", 4}, {"wmoveSpeedMin", 8},
                  {"wmoveSpeedMax", 16}, {"moveTimeMin", 10}, {"moveTimeMax", 30}, {"colliderRatio", 9},
                  {"blockAngle", 60}});
    }

private:
    static void OpenContent(const std::string& folder, std::initializer_list<const char*> more) {
        CopyGameFiles(folder + "/content",
                      {"character/35102", "models/creatures/horde_slime.glb", "models/textures/brush.png",
                       "pictures/particles/shadow.png", "models/effects/quad.glb"});
        CopyGameFiles(folder + "/content", {more.begin(), more.end()});
        // Comes after both copies, so that the files in `more` are in the package, too.
        engine::BuildPackage(folder + "/content", folder + "/package", {.jobs = 2});
        Framework::ResourceManager::bundleExt = ".bundle";
        // The lambda holds its own copy of `folder`, because it is called after this function has
        // returned.
        Framework::ResourceManager::getBundlePathFunc = [folder](const std::string& name) {
            return folder + "/package/bundles/" + name;
        };
        Framework::ResourceManager::Init("bundles");
    }
};
