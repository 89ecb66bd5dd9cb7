/*
 * Builds a recycling grid inside a scroll view and checks which index appears at which place while
 * it fills, jumps and is dragged. Build configures everything under an inactive panel and then
 * wakes it; Listen records the index given to each item, and SeenAt finds an item by place and
 * returns that record. Places are measured from the corner where the list begins, so one set of
 * expectations serves all corners and both directions.
 */
#include "ui/controls/grid_list_dynamic.h"

#include <map>

#include "engine/ui/interface_test.h"

using namespace engine;
using testing::IsEmpty;

struct DynamicGridTest : InterfaceTest {
    ScrollView* scroll = nullptr;
    GridAndLoopDynamic* grid = nullptr;
    std::map<SceneObject*, int> shown;
    int calls = 0;

    ~DynamicGridTest() override { DestroyNow(root); }  // its callbacks speak of this fixture

    /// A view of 450 x 450 with cells of 100 x 100, three in a line.
    template <class F>
    void Build(bool horizontal, F&& set) {
        SceneObject* panel = world.NewObject("panel", root, true);
        panel->Rectangle()->Stretch();
        panel->SetActive(false);
        Image* view = Picture("view", {100, 50, 450, 450}, {0.2f, 0.2f, 0.2f, 1}, panel);
        scroll = view->Owner().AddComponent<ScrollView>();
        SceneObject* content = Box("content", {0, 0, 100, 100}, &view->Owner());
        scroll->content = content->Rectangle();
        scroll->horizontal = horizontal, scroll->vertical = !horizontal;
        grid = content->AddComponent<GridAndLoopDynamic>();
        grid->ConstraintCount = 3;
        grid->arrangeType = horizontal ? RecyclingGrid::ArrangeType::Vertical : RecyclingGrid::ArrangeType::Horizontal;
        grid->maxIndex = 300;
        grid->firstLoopItem = &Picture("model", {0, 0, 90, 90}, {1, 0.5f, 0, 1}, content)->Owner();
        set();
        // Odd corner numbers lie on the right, 0 and 1 at the top: 1 gives the anchor 1, 1 and 2
        // gives 0, 0.
        bool right = int(grid->startConner) % 2, up = int(grid->startConner) < 2;
        vec2 corner{right ? 1 : 0, up ? 1 : 0};
        content->Rectangle()->SetAnchorMin(corner), content->Rectangle()->SetAnchorMax(corner);
        content->Rectangle()->SetPivot(corner), content->Rectangle()->SetAnchoredPosition(vec2(0));
        panel->SetActive(true);
        Listen();
    }
    void Listen() {
        // Disabling the grid empties this callback, so it has to be set again afterwards.
        grid->onInitializeItem = [this](SceneObject* item, int, int index) { shown[item] = index, ++calls; };
    }
    int Items() {
        int items = 0;
        for (SceneObject* item : grid->Owner().Children()) items += item != grid->firstLoopItem.Get();
        return items;
    }
    /// The index seen at a place of the view, counted from the corner where the list begins; -1: none.
    int SeenAt(vec2 fromStart) {
        vec2 corner{int(grid->startConner) % 2 ? 1 : 0, int(grid->startConner) < 2 ? 1 : 0};
        // The offset is turned to point inwards: from the upper right corner, 50, 50 becomes 500,
        // 450 for a view at 100, 50 with a side of 450.
        vec2 point = vec2(100, 50) + corner * 450.0f + fromStart * (vec2(1) - corner * 2.0f);
        for (SceneObject* item : grid->Owner().Children()) {
            vec2 local(item->Rectangle()->PointToLocal(vec3(point, 0)));
            // Items are 90 wide in cells of 100, so 45 is half a side and a point in the gap
            // between them finds nothing.
            if (item->GetTransform().LocalScale().x == 1 && std::abs(local.x) <= 45 && std::abs(local.y) <= 45)
                return shown[item];
        }
        return -1;
    }
};

TEST_F(DynamicGridTest, MakesALineAFrameAndUsesThemAgain) {
    Build(false, [&] { grid->isCacheItem = true; });
    EXPECT_EQ(grid->ChildCount(), 18);
    EXPECT_EQ(Items(), 0);
    // One line of three is made per frame; the 18 items are complete after six frames, and a
    // seventh adds no call.
    for (int line = 1; line <= 6; ++line) {
        Frame();
        EXPECT_EQ(Items(), line * 3);
    }
    Frame();
    EXPECT_EQ(calls, 18);
    auto before = grid->Owner().Children();
    grid->SetEnabled(false);
    EXPECT_FALSE(grid->onInitializeItem);
    grid->SetEnabled(true);
    Listen();
    for (int i = 0; i < 8; ++i) Frame();
    EXPECT_EQ(grid->Owner().Children(), before);
    // The same 18 objects serve again, but each is initialised a second time, so the calls double.
    EXPECT_EQ(calls, 36);

    grid->isCacheItem = false;
    std::vector<std::string> given;
    grid->destroyChildItem = [&](SceneObject* item) { given.push_back(item->name); };
    grid->customNewChildItem = [&](int slot) {
        return &Picture(std::to_string(slot), {0, 0, 90, 90}, {}, &grid->Owner())->Owner();
    };
    grid->SetEnabled(false);
    EXPECT_EQ(given.size(), 18u);
    given.clear();
    grid->SetEnabled(true);
    // Two frames make only two of the six lines, so clearing returns just slots 0 to 5, in order.
    Frame(), Frame();
    grid->ClearChild();
    EXPECT_THAT(given, testing::ElementsAre("0", "1", "2", "3", "4", "5"));
}

TEST_F(DynamicGridTest, JumpsShowTheIndexFirstAndDragsLeaveNoGap) {
    for (bool horizontal : {false, true})
        for (int corner = 0; corner < 4; ++corner) {
            Build(horizontal, [&] { grid->startConner = RecyclingGrid::StartConner(corner), grid->overLine = 2; });
            std::string which = Print("{} {}", horizontal, corner);
            for (int i = 0; i < 8; ++i) Frame();
            EXPECT_EQ(SeenAt({50, 50}), 0) << which;
            for (int index : {30, 31, 3}) {
                // The argument counts from 1. For index 31 the line begins at 31 / 3 * 3 = 30, and
                // the third cell of the third line holds 30 + 8 = 38.
                grid->WrapChildPosWithRealIndex(index + 1);
                for (int i = 0; i < 3; ++i) Frame();
                int line = index / 3 * 3;
                EXPECT_EQ(SeenAt({50, 50}), line) << which;
                EXPECT_EQ(SeenAt({250, 250}), line + 8) << which;
            }
            // On along the list, by a finger.
            vec2 way = horizontal ? vec2(corner % 2 ? 1 : -1, 0) : vec2(0, corner < 2 ? 1 : -1),
                 finger = vec2(325, 275) - way * 150.0f;
            input.FeedTouch(0, TouchPhase::Began, finger), Frame();
            // Eight moves of 40 carry the finger from 150 before the view's middle to 170 past it,
            // still within the half side of 225.
            for (int i = 0; i < 8; ++i) {
                input.FeedTouch(0, TouchPhase::Moved, finger += way * 40.0f), Frame();
                for (float along : {5.0f, 105.0f, 205.0f, 305.0f, 405.0f}) {
                    vec2 at = horizontal ? vec2(along, 150) : vec2(150, along),
                         next = at + (horizontal ? vec2(20, 0) : vec2(0, 20));
                    // The two points are 20 apart and gaps are 10 wide, so one may fall between
                    // items; both missing means a line is absent.
                    EXPECT_FALSE(SeenAt(at) < 0 && SeenAt(next) < 0) << which << " " << i << " at " << along;
                }
            }
            input.FeedTouch(0, TouchPhase::Ended, finger), Frame();
            DestroyNow(root->Find("panel"));
        }
}
