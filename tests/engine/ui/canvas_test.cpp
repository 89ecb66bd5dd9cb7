#include "engine/ui/interface_test.h"

namespace engine {
using testing::ElementsAre;

using Pixel = std::array<uint8_t, 4>;
constexpr Pixel red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, black{0, 0, 0, 0};

struct CanvasTest : InterfaceTest {
    std::vector<std::string> HitsAt(vec2 point) {
        std::vector<UiHit> hits;
        ui.RaycastAll(point, hits);
        std::vector<std::string> names;
        for (auto& hit : hits) names.push_back(hit.object->name);
        return names;
    }
};

TEST_F(CanvasTest, DrawsAndHitsInOrderOfSiblingsAndSorting) {
    Picture("red", {100, 100, 100, 100}, {1, 0, 0, 1});
    Image* second = Picture("green", {150, 100, 100, 100}, {0, 1, 0, 1});
    Frame();
    EXPECT_EQ(Screen().At(120, 150), red);
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_EQ(Screen().At(170, 90), black);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green", "red"));

    second->Owner().SetSiblingIndex(0);
    ClearScreen({0, 0, 0, 0});
    Frame();
    EXPECT_EQ(Screen().At(170, 150), red);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("red", "green"));

    // A canvas of its own lifts it, but only when it overrides the order.
    auto* lifted = second->Owner().AddComponent<Canvas>();
    lifted->SetSortingOrder(5);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("red", "green"));
    lifted->SetOverrideSorting(true);
    ClearScreen({0, 0, 0, 0});
    Frame();
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green", "red"));

    // The outer canvas is off: the inner one goes on.
    canvas->SetEnabled(false);
    ClearScreen({0, 0, 0, 0});
    Frame();
    EXPECT_EQ(Screen().At(120, 150), black);
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green"));
}
}  // namespace engine
