/*
 * Checks areas that catch touches without being drawn, taps on objects in the world, and a
 * flipbook of sprites. HitAt asks the interface what lies foremost at a point, which tells an area
 * that catches from one that lets the point through to the ground. The other two tests run frames
 * and watch a click counter or the sprite of an image.
 */
#include "ui/controls/hit_areas.h"

#include "engine/physics/collider.h"
#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct HitAreasTest : InterfaceTest {
    std::string HitAt(vec2 point) {
        std::vector<UiHit> hits;
        ui.RaycastAll(point, hits);
        return hits.empty() ? "" : hits.front().object->name;
    }
};

TEST_F(HitAreasTest, AreCaughtButNotSeen) {
    Picture("ground", {0, 0, 800, 600}, {0, 0, 1, 1});
    Box("hot", {0, 0, 100, 100})->AddComponent<HotArea>();
    SceneObject* triangle = Box("triangle", {200, 0, 100, 100});
    // The points count from the middle of the box, (250, 50). So (220, 20) is (-30, -30) and
    // inside, while (280, 80) is (30, 30), beyond the slanting edge, and falls through to the
    // ground.
    triangle->AddComponent<PolygonArea>()->points = {{-50, -50}, {50, -50}, {-50, 50}};
    triangle->AddComponent<PolygonHotArea>();
    Box("no polygon", {400, 0, 100, 100})->AddComponent<PolygonHotArea>();
    Frame();
    EXPECT_EQ(HitAt({50, 50}), "hot");
    EXPECT_EQ(HitAt({220, 20}), "triangle");
    EXPECT_EQ(HitAt({280, 80}), "ground");
    EXPECT_EQ(HitAt({450, 50}), "ground");
    // Of all these only the ground is drawn.
    EXPECT_EQ(ui.Elements(nullptr, {800, 600}).size(), 1u);
}

TEST_F(HitAreasTest, TapsGoThroughTheGivenCamera) {
    auto* lamp = world.NewObject("lamp");
    lamp->tag = "Lamp";
    lamp->AddComponent<BoxCollider>();
    lamp->GetTransform().SetPosition({100, 0, 5});
    world.NewObject("main")->AddComponent<Camera>()->Owner().tag = "MainCamera";
    auto* taps = world.NewObject("other")->AddComponent<UIRayDetection>();
    // The lamp is straight ahead of this camera but 100 aside of the main one, so a tap in the
    // middle of the screen meets it only through rayCame.
    taps->GetTransform().SetPosition({100, 0, 0});
    taps->rayCame = taps->Owner().AddComponent<Camera>(), taps->tagName = "Lamp";
    int clicks = 0;
    taps->actionClick = [&] { ++clicks; };
    Tap({400, 300});
    EXPECT_EQ(clicks, 1);
    Tap({40, 300});
    EXPECT_EQ(clicks, 1);
}

TEST_F(HitAreasTest, FlipbookRunsWhileItIsOpen) {
    Image* image = Picture("gif", {0, 0, 10, 10});
    auto* gif = image->Owner().AddComponent<PlayImageGif>();
    for (int i = 0; i < 4; ++i) {
        auto* sprite = new Sprite;
        sprite->name = std::to_string(i);
        gif->addSprite(sprite);
    }
    // Runs frames of 0.06 seconds and lists the sprite names seen, a name that stays being listed
    // once; "" means no sprite.
    auto run = [&](int frames) {
        std::vector<std::string> seen;
        for (int i = 0; i < frames; ++i) {
            Frame(0.06);
            std::string now = image->GetSprite() ? image->GetSprite()->name : "";
            if (seen.empty() || seen.back() != now) seen.push_back(now);
        }
        return seen;
    };
    EXPECT_THAT(run(5), ElementsAre(""));
    gif->isOpen = true;
    EXPECT_THAT(run(10), ElementsAre("", "0", "1", "2", "3", "0"));
    // Ten frames brought five changes before. Now five frames bring none: after being switched off
    // and on, it rests on the sprite seen last.
    gif->SetEnabled(false), gif->SetEnabled(true);
    EXPECT_THAT(run(5), ElementsAre("0"));
}
