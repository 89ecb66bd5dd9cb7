/*
 * Checks how a position on the ground is turned into a footstep sound: the scene's bounds map x
 * and z to a pixel of a picture, whose colour selects a material record. Records and scene have to
 * be set before lookups give a result.
 */
#include "entities/footsteps_manager.h"

#include <gmock/gmock.h>

#include "support/game_test.h"

namespace ZQ::Mgr {

TEST(Footsteps, TheGroundIsReadFromThePicture) {
    GameTest game;
    game.Add("ZQ.Mgr.FootstepsManager");
    game.Frames(1);
    std::vector<uint8_t> pixels(256 * 256 * 4);  // black: nothing special
    auto paint = [&](int x, int y, uint8_t r, uint8_t g, uint8_t b) {
        // Pixels take four bytes each, row after row: (128, 64) starts at byte (64 * 256 + 128) *
        // 4 = 66048.
        uint8_t* pixel = &pixels[size_t(y * 256 + x) * 4];
        pixel[0] = r, pixel[1] = g, pixel[2] = b, pixel[3] = 255;
    };
    paint(128, 64, 204, 204, 25);  // nearly the colour of sand
    paint(0, 128, 0, 0, 255);
    auto* map = engine::Texture::FromPixels(256, 256, pixels, true);
    auto* steps = AppFacade::footstepsManager();
    game.StartScripts(R"(
        records = {{surfaceMaterial = "sand", soundEffect = 2}, {surfaceMaterial = "null", soundEffect = 0},
                   {surfaceMaterial = "ocean", soundEffect = 5}}
        scene = {min = {0, 9, 0}, max = {100, 9, 100}})");
    // Without records the answer is null, so the helper `at` below, which reads through the
    // pointer, may only be used after the setup.
    EXPECT_EQ(steps->getFootstepInfo(1, 1), nullptr);
    steps->InitFootstepsInfo(game.Lua().GetLuaTable("records"), "Boots");
    steps->InitSceneInfo(game.Lua().GetLuaTable("scene"), map);
    auto at = [&](float x, float z) { return steps->getFootstepInfo(x, z)->material; };
    // The scene is 100 wide and the picture 256, so x = 50 falls on column 128 and z = 25 on row
    // 64. At x = 100 the column would be 256, one past the last.
    EXPECT_EQ(at(50, 25), "sand");
    EXPECT_EQ(at(0, 50), "ocean");
    EXPECT_EQ(at(100, 50), "null") << "the far edges lie outside";
    EXPECT_EQ(at(70, 70), "null");
    EXPECT_EQ(steps->getFootstepInfo(50, 25)->sound, "event:/Fx/Character/CharacterFootSteps/Boots");
    EXPECT_EQ(steps->getFootstepInfo(50, 25)->surface, 2);
    steps->SetCurFootstepSound("Snow");
    EXPECT_EQ(steps->getFootstepInfo(50, 25)->sound, "event:/Fx/Character/CharacterFootSteps/Snow");
    // An empty scene table takes the bounds away: the same point now gives the "null" record, not
    // a null pointer.
    steps->InitSceneInfo({}, map);
    EXPECT_EQ(at(50, 25), "null");
    engine::DestroyNow(map);
}
}  // namespace ZQ::Mgr
