/*
 * Calls the shader view from Lua, as scripts do, and reads its flags back in C++. The two forms of
 * PlayDissolve raise different flags, and one reset has to clear them together.
 */
#include "presentation/shader_view.h"

#include <gtest/gtest.h>

#include "engine/graphics/mesh_renderer.h"
#include "support/game_test.h"

namespace ZQ::FwGame {

TEST(MonsterShaderView, ScriptsPlayEitherDissolveAndEndBoth) {
    GameTest game;
    game.StartScripts();
    auto* object = game.world.NewObject("golem");
    auto* renderer = object->AddComponent<engine::MeshRenderer>();
    renderer->SetSharedMaterial(engine::Material::Make("SRP/Charactor/PBR"));
    auto* view = object->AddComponent<MonsterShaderView>();
    view->RegisterRenderer(*renderer);
    // The scripts below find the object under this global name, so it is set before the first
    // call.
    game.Lua().lua()->Globals().Set("view", view);
    auto play = [&](const char* call) { game.Lua().lua()->DoString(std::string("view:") + call); };
    play("PlayGlow { strength = 3 }");
    EXPECT_TRUE(view->isInGlow);
    play("PlayDissolve(2)");
    EXPECT_TRUE(view->isMonsterDissolvePlaying);
    // The short form must leave the flag of the other dissolve alone.
    EXPECT_FALSE(view->isInDissolve);
    play("PlayDissolve(ZQ.FwGame.ShaderView.DissolveMode.StoneEffect, 2, false)");
    EXPECT_TRUE(view->isInDissolve);
    play("ResetDissolve()");
    EXPECT_FALSE(view->isInDissolve || view->isDissolvePlaying || view->isMonsterDissolvePlaying);
}
}  // namespace ZQ::FwGame
