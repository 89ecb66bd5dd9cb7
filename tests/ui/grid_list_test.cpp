/*
 * Checks a grid that reuses a few items for a long range of indexes. Build makes a scroll view
 * with the grid in it, and the grid's callback notes in shown, told and highest which index an
 * item was given. The tests move the content, directly or by touches, run a frame and ask Gaps
 * whether the places in view show their index. Where a test builds in a loop, it clears shown and
 * destroys the old panel, because the names come again.
 */
#include "ui/controls/grid_list.h"

#include <map>

#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;
using testing::IsEmpty;

struct GridListTest : InterfaceTest {
    ScrollView* scroll = nullptr;
    GridAndLoop* grid = nullptr;
    std::map<std::string, int> shown;  // index told last, by item
    // In the order of the calls. Build empties it at its end, so a test sees just what came after
    // the start.
    std::vector<int> told;
    // Build does not reset it, so it includes what was told at the start.
    int highest = 0;

    /// A view of 300 x 300 with cells of 50 x 50; `set` changes the list before it begins.
    template <class F>
    void Build(bool horizontal, int items, F&& set) {
        SceneObject* panel = world.NewObject("panel", root, true);
        panel->Rectangle()->Stretch();
        // Off until all is set: the items, the callback and the changes of `set` must be in place
        // when SetActive(true) below lets the grid begin.
        panel->SetActive(false);
        Image* view = Picture("view", {100, 100, 300, 300}, {0.2f, 0.2f, 0.2f, 1}, panel);
        scroll = view->Owner().AddComponent<ScrollView>();
        SceneObject* content = Box("content", {0, 0, 100, 100}, &view->Owner());
        scroll->content = content->Rectangle();
        scroll->horizontal = horizontal, scroll->vertical = !horizontal;
        scroll->movementType = MovementType::Clamped;
        grid = content->AddComponent<GridAndLoop>();
        grid->cell_x = grid->cell_y = 50;
        grid->arrangeType = horizontal ? GridAndLoop::ArrangeType::Vertical : GridAndLoop::ArrangeType::Horizontal;
        grid->onInitializeItem = [this](SceneObject* item, int, int index) {
            shown[item->name] = index;
            told.push_back(index);
            highest = std::max(highest, index);
        };
        for (int i = 0; i < items; ++i)
            Picture("item " + std::to_string(i), {0, 0, 50, 50}, {1, float(i % 3) / 2, 0, 1}, content);
        set();
        // Odd corners are right, those below 2 are up: 0 is upper left, 3 lower right. Anchors and
        // pivot go to that corner, so position 0 lays it on the same corner of the view. This must
        // follow `set`, which may choose the corner.
        bool right = int(grid->startConner) % 2, up = int(grid->startConner) < 2;
        vec2 corner{right ? 1 : 0, up ? 1 : 0};
        content->Rectangle()->SetAnchorMin(corner), content->Rectangle()->SetAnchorMax(corner);
        content->Rectangle()->SetPivot(corner), content->Rectangle()->SetAnchoredPosition(vec2(0));
        panel->SetActive(true);
        told.clear();
    }
    /// Cells inside the view whose index should be seen there and is not, as texts.
    std::vector<std::string> Gaps(int columns) {
        std::vector<std::string> gaps;
        RectTransform* rect = grid->Owner().Rectangle();
        // Probes lie at 110, 145 and so on up to 390. The step of 35 is less than a cell of 50, so
        // no cell that is wholly in view is missed.
        for (float x = 110; x < 400; x += 35)
            for (float y = 110; y < 400; y += 35) {
                vec3 place = rect->PointToLocal({x, y, 0});
                int index = grid->getRealIndex(place);
                // Distance from the pivot across the way of scrolling. With 3 columns a probe at
                // 150 or more lies beside the list and counts as no gap, nor does one whose index
                // is out of range.
                float across = scroll->horizontal ? std::abs(place.y) : std::abs(place.x);
                if (across >= float(columns * 50) || index < grid->minIndex || index >= grid->maxIndex) continue;
                bool found = false;
                for (SceneObject* item : grid->Owner().Children()) {
                    vec2 local(item->Rectangle()->PointToLocal({x, y, 0}));
                    // Spare items are hidden by scale 0, so only those at scale 1 count. Local 0
                    // is the item's middle, and 25 each way is its cell.
                    if (item->GetTransform().LocalScale().x == 1 && std::abs(local.x) <= 25 && std::abs(local.y) <= 25)
                        found |= shown[item->name] == index;
                }
                if (!found) gaps.push_back(Print("{} at {}, {}", index, x, y));
            }
        return gaps;
    }
};

TEST_F(GridListTest, NoGapAfterItWentBackUnseen) {
    Build(false, 12, [&] { grid->maxIndex = 200; });
    SceneObject* panel = scroll->Owner().Parent();
    for (bool whileHidden : {true, false}) {  // or in the frame in which it is shown again
        // Ten cells on. The way back to 0 then happens unseen, and a single frame must be enough
        // to fill the view again.
        scroll->content->SetAnchoredPosition({0, 500});
        Frame();
        ASSERT_THAT(Gaps(1), IsEmpty());
        panel->SetActive(false);
        if (whileHidden) scroll->content->SetAnchoredPosition({0, 0});
        Frame();
        panel->SetActive(true);
        if (!whileHidden) scroll->content->SetAnchoredPosition({0, 0});
        Frame();
        EXPECT_THAT(Gaps(1), IsEmpty()) << whileHidden;
    }
}

TEST_F(GridListTest, NoGapAfterALeapOfManyLengths) {
    for (bool horizontal : {false, true}) {
        shown.clear();
        Build(horizontal, 3 * 8, [&] { grid->ConstraintCount = 3, grid->maxIndex = 3000; });
        grid->RefreshChildData();  // makes room for all
        // The 24 items make 8 lines, and each leap is longer than that. 3000 indexes are 1000
        // lines, of which the view shows 6, so 994 is the last line that can stand at its start.
        for (int line : {500, 993, 12, 994, 0, 21}) {
            told.clear();
            scroll->content->SetAnchoredPosition(horizontal ? vec2(-line * 50, 0) : vec2(0, line * 50));
            Frame();
            EXPECT_THAT(Gaps(3), IsEmpty()) << horizontal << line;
            EXPECT_LE(told.size(), 24u) << "each is told once";
        }
        DestroyNow(root->Find("panel"));
    }
}

TEST_F(GridListTest, NoGapWhileAFingerDragsAndFlings) {
    for (bool horizontal : {false, true})
        for (int corner = 0; corner < 4; ++corner)
            for (double frame : {1 / 60.0, 0.1}) {
                shown.clear(), highest = 0;
                Build(horizontal, 3 * 12, [&] {
                    grid->startConner = GridAndLoop::StartConner(corner);
                    grid->ConstraintCount = 3;
                    grid->maxIndex = 200;
                });
                std::string which = Print("{} {} {}", horizontal, corner, frame);
                EXPECT_THAT(Gaps(3), IsEmpty()) << which;
                // Against the way in which the list grows, there and a piece back.
                vec2 way = horizontal ? vec2(corner % 2 ? 1 : -1, 0) : vec2(0, corner < 2 ? 1 : -1);
                for (float back : {1.0f, 1.0f, 1.0f, -1.0f}) {
                    // Eight moves of 30 make 240: a forward drag along a positive way goes from
                    // 130 to 370 and so stays inside the view, which reaches from 100 to 400.
                    vec2 finger = vec2(250) - way * 120.0f * back;
                    input.FeedTouch(0, TouchPhase::Began, finger), Frame(frame);
                    for (int i = 0; i < 8; ++i) {
                        finger += way * 30.0f * back;
                        input.FeedTouch(0, TouchPhase::Moved, finger), Frame(frame);
                        ASSERT_THAT(Gaps(3), IsEmpty()) << which << " drag " << i;
                    }
                    input.FeedTouch(0, TouchPhase::Ended, finger);
                    for (int i = 0; i < 10; ++i) {
                        Frame(frame);
                        ASSERT_THAT(Gaps(3), IsEmpty()) << which << " fling " << i;
                    }
                }
                // The 36 items start with 0 to 35, so an index above 42 shows that the drags made
                // the grid reuse them.
                EXPECT_GT(highest, 3 * 14) << which;
                DestroyNow(root->Find("panel"));
            }
}

TEST_F(GridListTest, RowsMoveDownWhenTheViewHasPassedThem) {
    Build(false, 9, [&] { grid->ConstraintCount = 3, grid->maxIndex = 100, grid->cullContent = false; });
    EXPECT_EQ(shown["item 8"], 8);
    RectTransform* content = scroll->content.Get();
    scroll->Owner().Rectangle()->SetSize({300, 50});
    content->SetAnchoredPosition({0, 74});  // the middle is 74 below the top row's centre
    Frame();
    EXPECT_THAT(told, IsEmpty());
    // Three rows are 150 long. Once the middle of the view is more than half of that, 75, below
    // the top row's centre, this row goes to the end: items 0 to 2 become 9 to 11.
    content->SetAnchoredPosition({0, 76});
    Frame();
    EXPECT_THAT(told, ElementsAre(9, 10, 11));
    grid->maxIndex = 10, told.clear();
    grid->RefreshChildData();
    // The last index is now 9. Item 0 keeps it, items 1 and 2 would show 10 and 11 and are hidden,
    // and the others are told theirs again.
    EXPECT_THAT(told, ElementsAre(9, 3, 4, 5, 6, 7, 8));
    EXPECT_EQ(grid->Owner().Find("item 1")->GetTransform().LocalScale(), vec3(0));
    EXPECT_EQ(content->SizeDelta(), vec2(150, 500));
}

TEST_F(GridListTest, JumpsKeepTheColumns) {
    Build(false, 3 * 8, [&] { grid->ConstraintCount = 3, grid->maxIndex = 300; });
    grid->RefreshChildData();  // makes room for all
    for (int index : {100, 101, 31, 5, 0}) {
        // The content goes to the line of the index, for 101 to 101 / 3 * 50 = 1650, but the grid
        // gets the index itself, which lies in the third column. The items must still stand on the
        // column centres 25, 75 and 125.
        scroll->content->SetAnchoredPosition({0, float(index / 3 * 50)});
        Frame();
        grid->WrapChildPosWithRealIndex(index);
        EXPECT_THAT(Gaps(3), IsEmpty()) << index;
        for (SceneObject* item : grid->Owner().Children()) {
            float x = item->GetTransform().LocalPosition().x;
            EXPECT_TRUE(x == 25 || x == 75 || x == 125) << index << ": " << x;
        }
    }
    // With 24 items, -25 goes round once and leaves -1; the sign stays, as with % in C++.
    EXPECT_EQ(grid->getIndexWithRealIndex(-25), -1);
    grid->isLoopMode = true, grid->minIndex = -100;
    scroll->movementType = MovementType::Unrestricted;
    // Three rows before the start. Of the 8 rows 6 are in view and one waits at each end, so the
    // first is row -4, and -4 * 3 = -12 is the lowest index.
    scroll->content->SetAnchoredPosition({0, -150});
    Frame();
    EXPECT_THAT(Gaps(3), IsEmpty()) << "endless both ways";
    EXPECT_EQ(*std::min_element(told.begin(), told.end()), -12);
    // With no items left there is no count to go round by, and both questions must still be
    // answered with zero.
    grid->ClearChild();
    EXPECT_EQ(grid->getRealShouldPos(9), vec3(0));
    EXPECT_EQ(grid->getIndexWithRealIndex(9), 0);
}

TEST_F(GridListTest, WithoutARangeNothingIsShown) {
    // Only minIndex is given here; RePosition is expected to put it back to 0 and to hide the
    // items.
    Build(false, 4, [&] { grid->minIndex = 5; });
    grid->RePosition();
    EXPECT_THAT(told, IsEmpty());
    EXPECT_EQ(grid->minIndex, 0);
    EXPECT_EQ(grid->ConstraintCount, 1);
    for (SceneObject* item : grid->Owner().Children()) EXPECT_EQ(item->GetTransform().LocalScale(), vec3(0));
}
