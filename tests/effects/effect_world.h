#pragma once
#include "assets/resource_manager.h"
#include "effects/view/effect_view.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/spawn_pool.h"
#include "launch/start_up.h"
#include "support/game_test.h"

/// A game with a spawn pool, small effect templates and a view that plays them.
namespace ZQ::FwGame {
using engine::LuaTable;
using engine::SceneObject;
using engine::Transform;
using engine::vec3;

class EffectWorld : public testing::Test {
protected:
    EffectWorld() {
        engine::TheFolders().package = game.folder.path + "/package";
        engine::TheFolders().data = game.folder.path + "/data";
        game.Add("engine.SpawnPool");
        game.world.At(engine::Stage::Pointer, [] { Framework::ResourceManager::Update(); });
        owner = game.world.NewObject("owner");
        agent = game.world.NewObject("agent", owner);
        hand = game.world.NewObject("hand", agent);
        hand->GetTransform().SetLocalPosition({0, 1.5f, 0.5f});
        view = owner->AddComponent<EffectView>();
        view->InitEffect(
            &agent->GetTransform(), nullptr,
            [this](const std::string& name) { return name == "hand" ? &hand->GetTransform() : nullptr; }, nullptr);
        view->onDestroyEffect = [this](const std::string& key, int64_t id) {
            ended.push_back(key + std::to_string(id));
        };
    }
    void Effect(const std::string& name, const std::string& json) {
        engine::WriteFile(game.folder.path + "/content/effect/prefabs/" + name + ".prefab", json);
    }
    void Build() {
        auto report = engine::BuildPackage(game.folder.path + "/content", game.folder.path + "/package");
        ASSERT_THAT(report.errors, testing::ElementsAre());
        Framework::ResourceManager::bundleExt = ".bundle";
        Framework::ResourceManager::getBundlePathFunc = [this](const std::string& name) {
            return game.folder.path + "/package/bundles/" + name;
        };
        Framework::ResourceManager::Init("bundles");
        game.StartScripts("function Table(text) return loadstring('return ' .. text)() end");
    }
    LuaTable Table(const std::string& text) { return game.Lua().CallFunction<LuaTable>("Table", text); }
    Transform* Play(const std::string& key, const std::string& more = "") {
        return view->PlayEffect(key, Table("{ effect = 'spark', path = 'spark', " + more + " }"));
    }
    void Frames(int count, double seconds = 0.1) { game.Frames(count, seconds); }
    size_t Parked() {
        auto* copies = AppFacade::spawnPool()->Find("effect/prefabs/spark.prefab");
        return copies ? copies->Despawned().size() : 0;
    }
    std::vector<std::string> ended;  // outlives the game, whose end ends effects
    GameTest game;
    SceneObject *owner, *agent, *hand;
    EffectView* view;
};
}  // namespace ZQ::FwGame
