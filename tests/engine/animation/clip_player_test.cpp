/*
 * Plays clips on scene objects through a ClipPlayer and checks what they write into transforms,
 * fields and switches, which events they call, and how clips follow one another. Clips are built
 * in memory, a player is given them by name, and whole frames move the time on. Ear collects the
 * events that a clip calls on its object.
 */
#include "engine/animation/clip_player.h"

#include <gtest/gtest.h>

#include "engine/graphics/light.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {
namespace {

struct Ear : Component, ClipEventReceiver {
    std::vector<std::string> heard;
    bool OnClipEvent(const ClipEvent& event) override {
        // The refused event isn't noted, and a false answer must not keep later events from being
        // told.
        if (event.function == "Secret") return false;
        heard.push_back(event.function + event.text);
        return true;
    }
};
DESCRIBE(Ear) {
    type.Base<Component>();
}

ClipAsset* Clip(std::string name, float length, bool loop = false) {
    auto* clip = new ClipAsset;
    clip->name = std::move(name);
    clip->clip.length = length, clip->clip.loop = loop;
    return clip;
}
}  // namespace

TEST(ClipPlayer, WritesPlacesFieldsPartsOfFieldsAndSwitches) {
    World world;
    SceneObject* lamp = world.NewObject("Lamp");
    SceneObject* bulb = world.NewObject("Bulb", lamp);
    auto* light = bulb->AddComponent<Light>();
    auto* clip = Clip("flicker", 1);
    auto line = [](std::string path, std::string property, float to) {
        return ClipCurve{.path = path, .property = property, .width = 1, .times = {0, 1}, .values = {0, to}};
    };
    // Apart from the switch below, the curves run from 0 to their end value in one second, so a
    // quarter of a second gives 8 / 4 = 2 for the intensity and 0.25 for the green. A component
    // may be named with or without its namespace, and the unknown "wattage" doesn't disturb the
    // rest.
    clip->clip.curves = {line("Bulb", "Light.intensity", 8),
                         line("Bulb", "engine.Light.color.g", 1),
                         line("Bulb", "Light.enabled", 0),
                         line("Bulb", "localPosition.x", 4),
                         line("", "active", 1),
                         line("Bulb", "Light.wattage", 1)};
    // Holds the switch at 1 throughout; a rise from 0 would start with the lamp, which carries the
    // player, switched off.
    clip->clip.curves[4].values = {1, 1};
    auto* player = lamp->AddComponent<ClipPlayer>();
    player->AddClip(clip, "flicker");
    EXPECT_FALSE(player->Play("flacker"));
    ASSERT_TRUE(player->Play("flicker"));
    light->color = {1, 1, 1, 1};
    world.Frame(0.25);
    EXPECT_FLOAT_EQ(light->intensity, 2);
    EXPECT_EQ(light->color, (Color{1, 0.25f, 1, 1}));
    EXPECT_FALSE(light->Enabled());
    EXPECT_EQ(bulb->GetTransform().LocalPosition(), vec3(1, 0, 0));
}

TEST(ClipPlayer, KnowsAnOnlyClipByBothItsNames) {
    World world;
    auto* fox = Clip("fox", 2);
    auto* run = Clip("run", 2);
    fox->path = "models/fox.glb", run->path = "models/fox.glb:run";
    auto* other = Clip("walk", 3);
    // The finder knows "walk" as well, so its refusal below isn't for want of an asset.
    world.findAsset = [&](const std::string& path, const Type&) -> Object* {
        return path == run->path ? run : path == "models/fox.glb:walk" ? other : nullptr;
    };
    auto* player = world.NewObject("Fox")->AddComponent<ClipPlayer>();
    player->clips = {fox};
    EXPECT_TRUE(player->Play("fox"));
    EXPECT_TRUE(player->Play("run") && player->IsPlaying("run"));
    EXPECT_FALSE(player->Play("walk")) << "another clip";
}

TEST(ClipPlayer, CallsEventsOnceInEachLoopAlsoInALongFrame) {
    for (double frame : {0.1, 0.35, 1.3}) {
        World world;
        world.clock.longestDelta = 10;
        SceneObject* door = world.NewObject("Door");
        Ear* ear = door->AddComponent<Ear>();
        auto* clip = Clip("turn", 1, true);
        clip->clip.events = {{0, "A", "", 0}, {0.5f, "B", "x", 0}, {0.5f, "Secret", "", 0}, {1, "C", "", 0}};
        auto* player = door->AddComponent<ClipPlayer>();
        player->AddClip(clip, "turn");
        player->Play("turn");
        while (world.clock.time < 2.55) world.Frame(frame);
        // 2.55 seconds hold two full loops and the third as far as 0.5. Whole frames may run
        // beyond that, so whatever is heard later is cut off before comparing.
        std::vector<std::string> wanted{"A", "Bx", "C", "A", "Bx", "C", "A", "Bx"};
        EXPECT_GE(ear->heard.size(), wanted.size()) << frame;
        ear->heard.resize(wanted.size());
        EXPECT_EQ(ear->heard, wanted) << frame;
    }
}

TEST(ClipPlayer, PlaysTheNextOneWhenTheFirstHasEnded) {
    World world;
    auto* player = world.NewObject("Number")->AddComponent<ClipPlayer>();
    for (const char* name : {"rise", "fall"}) player->AddClip(Clip(name, 0.5f), name);
    EXPECT_EQ(player->ClipNames(), (std::vector<std::string>{"rise", "fall"}));
    player->Play("rise");
    player->PlayNext("fall");
    world.Frame(0.3);
    EXPECT_TRUE(player->IsPlaying("rise"));
    world.Frame(0.3);
    EXPECT_TRUE(player->IsPlaying("fall"));
    player->RemoveClip("fall");
    EXPECT_FALSE(player->IsPlaying());
    // At double speed the half second of clip is over after 0.25 seconds.
    player->SetSpeed(2, "rise");
    player->Play("rise");
    world.Frame(0.26);
    EXPECT_FALSE(player->IsPlaying());
}
}  // namespace engine
