/*
 * Builds a scrolling list whose rows differ in length, moves it by finger, by content position and
 * by index, and checks that the view stays filled with consecutive rows. The list reports through
 * callbacks: onUpdateItem notes in a map which index a row carries, and the enter and exit
 * callbacks write a log once it is switched on. Seen then measures the rows where they really lie
 * and looks up their indices in that map. Build must come first in a test, and the map has to be
 * cleared before a list is built anew.
 */
#include "ui/controls/adapt_list.h"

#include <map>

#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct AdaptListTest : InterfaceTest {
    using Corner = GridAndLoopAdapt::StartCorner;
    GridAndLoopAdapt* list = nullptr;
    ScrollView* scroll = nullptr;
    // The index that a row was last given. Rows are keyed by address, so entries of a destroyed
    // list could be mistaken for those of a new one.
    std::map<SceneObject*, int> rows;
    std::vector<std::string> told;
    // Counts different rows, not updates: a row that is used again is already in the map and adds
    // nothing.
    int made = 0;
    bool tell = false;

    // The callbacks capture this fixture, so the tree goes while the members they write to still
    // exist.
    ~AdaptListTest() override { DestroyNow(root); }

    // Gives lengths from 20 to 109 that repeat after 90 rows. The first six are 20, 57, 94, 41, 78
    // and 25.
    static float Length(int index) { return float(20 + index * 37 % 90); }
    void Build(Corner corner, int count) {
        bool horizontal = corner == Corner::Left || corner == Corner::Right;
        Image* view = Picture("view", {100, 100, 300, 300}, {0.2f, 0.2f, 0.2f, 1});
        scroll = view->Owner().AddComponent<ScrollView>();
        SceneObject* content = Box("content", {0, 0, 300, 300}, &view->Owner());
        scroll->content = content->Rectangle();
        vec2 edge = corner == Corner::Top      ? vec2(0.5f, 1)
                    : corner == Corner::Left   ? vec2(0, 0.5f)
                    : corner == Corner::Bottom ? vec2(0.5f, 0)
                                               : vec2(1, 0.5f);
        // Pivot and anchors sit on the edge where the list begins, so the content grows away from
        // that edge when its size changes.
        content->Rectangle()->SetPivot(edge), content->Rectangle()->SetAnchorMin(edge),
            content->Rectangle()->SetAnchorMax(edge);
        content->Rectangle()->SetAnchoredPosition(vec2(0));
        scroll->horizontal = horizontal, scroll->vertical = !horizontal;
        // Switched off so that the list finds its range, seed and callbacks in place when it
        // starts.
        view->Owner().SetActive(false);
        list = view->Owner().AddComponent<GridAndLoopAdapt>();
        list->startCorner = corner, list->spacing = 4, list->maxIndex = count;
        list->itemSeed = &Picture("row", {0, 0, 280, 280}, {1, 0.6f, 0.2f, 1}, &view->Owner())->Owner();
        list->onUpdateItem = [this, horizontal](SceneObject* row, int index) {
            if (!rows.count(row)) ++made;
            rows[row] = index;
            row->SetActive(true);
            row->Rectangle()->SetSize(horizontal ? vec2(Length(index), 280) : vec2(280, Length(index)));
        };
        list->onChildEnterViewPort = [this](SceneObject*, int index) {
            if (tell) told.push_back("+" + std::to_string(index));
        };
        list->onChildExitViewPort = [this](SceneObject*, int index) {
            if (tell) told.push_back("-" + std::to_string(index));
        };
        view->Owner().SetActive(true);
    }
    /// What is seen along the view, from where the list begins: "12" or "" for a gap wider than the spacing.
    std::vector<int> Seen(bool& gap) {
        std::vector<std::tuple<float, float, int>> spans;
        bool horizontal = scroll->horizontal,
             back = list->startCorner == Corner::Top || list->startCorner == Corner::Right;
        for (SceneObject* row : scroll->content->Owner().Children()) {
            // A row hidden by a scale of zero is as good as switched off.
            if (!row->ActiveSelf() || row->GetTransform().LocalScale().x == 0) continue;
            vec2 min, max;
            ScrollRestrictor::GetLocalRectMinMax(min, max, *row->Rectangle(), nullptr);
            float low = horizontal ? min.x : min.y, high = horizontal ? max.x : max.y;
            // Mirrors the view's span of 100 to 400 onto itself, so that lists starting at the top
            // or right are also measured from 100 upwards. The pair is complete before low and
            // high are overwritten.
            if (back) std::tie(low, high) = std::pair(500 - high, 500 - low);
            if (high > 100 && low < 400) spans.emplace_back(low, high, rows[row]);
        }
        std::sort(spans.begin(), spans.end());
        std::vector<int> indices;
        float reach = 100;
        gap = spans.empty();
        for (auto& [low, high, index] : spans) {
            // 4.1 is the spacing of 4 with a little room for rounding. The indices must also run
            // on without a jump; a row that was never updated reads as 0 in the map and breaks the
            // run.
            gap |= low > reach + 4.1f || (!indices.empty() && index != indices.back() + 1);
            reach = high;
            indices.push_back(index);
        }
        // The last row must reach the far edge of the view, or come within one spacing of it.
        gap |= reach < 400 - 4.1f;
        return indices;
    }
};

TEST_F(AdaptListTest, TenThousandRowsWithoutAGap) {
    for (Corner corner : {Corner::Top, Corner::Left, Corner::Bottom, Corner::Right}) {
        rows.clear(), made = 0;
        Build(corner, 10000);
        std::string which = Print("{}", corner);
        bool gap;
        EXPECT_EQ(Seen(gap).front(), 0) << which;
        EXPECT_FALSE(gap) << which;
        EXPECT_TRUE(list->CheckScrollInTop()) << which;
        vec2 way = corner == Corner::Top      ? vec2(0, 1)
                   : corner == Corner::Bottom ? vec2(0, -1)
                   : corner == Corner::Left   ? vec2(-1, 0)
                                              : vec2(1, 0);
        for (double frame : {1 / 60.0, 0.1})
            for (int pull = 0; pull < 3; ++pull) {
                // The finger starts 130 before the middle and travels 8 * 30 = 240, so it stays
                // inside the view. For a list from the top that is y = 120 to 360.
                vec2 finger = vec2(250) - way * 130.0f;
                input.FeedTouch(0, TouchPhase::Began, finger), Frame(frame);
                for (int i = 0; i < 8; ++i) {
                    input.FeedTouch(0, TouchPhase::Moved, finger += way * 30.0f), Frame(frame);
                    Seen(gap);
                    ASSERT_FALSE(gap) << which << " drag " << i;
                }
                input.FeedTouch(0, TouchPhase::Ended, finger);
                for (int i = 0; i < 8; ++i) {
                    Frame(frame), Seen(gap);
                    ASSERT_FALSE(gap) << which << " fling " << i;
                }
            }
        // Six pulls move the finger 1440 units. Even the longest row takes 109 + 4 = 113, so more
        // than eight rows fit into that with room to spare.
        EXPECT_GT(Seen(gap).front(), 8) << which;
        EXPECT_FALSE(list->CheckScrollInTop());

        // Jumps: by the content's place, in one step there and back, and by index.
        vec3 start = scroll->content->LocalPosition();
        // A row with its spacing takes 68.5 units on average, so 5000 units pass about 73 rows.
        // The way back is measured from the same start and goes far beyond the first row, where
        // the list must come to rest.
        scroll->content->SetLocalPosition(start + vec3(way * 5000.0f, 0)), Frame(), Frame();
        int far = Seen(gap).front();
        EXPECT_GT(far, 60) << which;
        EXPECT_FALSE(gap) << which;
        scroll->content->SetLocalPosition(start - vec3(way * 9000.0f, 0)), Frame(), Frame();
        EXPECT_EQ(Seen(gap).front(), 0) << which;
        EXPECT_FALSE(gap) << which;
        // 9990 is a multiple of 90, so the last ten rows are as long as the first ten: 605 units
        // and nine gaps of 4 make 641, enough to fill the view.
        list->LocationToRealIndexOnTop(9990), list->CheckWrapContent(), Frame();
        // The inner parentheses make one macro argument of both parts, and the comma sees to it
        // that Seen sets gap before it is read.
        EXPECT_FALSE((Seen(gap), gap)) << which;
        EXPECT_LE(made, 30) << which << ": rows are used again";
        DestroyNow(&scroll->Owner());
    }
}

TEST_F(AdaptListTest, TellsWhoComesAndGoes) {
    Build(Corner::Top, 20);
    EXPECT_EQ(list->ChildCount(), int(scroll->content->Owner().Children().size()));
    tell = true;
    list->CheckWrapContent();
    EXPECT_TRUE(told.empty());
    // Row 0 ends at 20 and leaves. Row 5 begins at 20 + 57 + 94 + 41 + 78 + 5 * 4 = 310, which the
    // view reaches now that it ends at 330.
    scroll->content->SetLocalPosition(scroll->content->LocalPosition() + vec3(0, 30, 0));
    list->CheckWrapContent();
    EXPECT_THAT(told, ElementsAre("-0", "+5"));
    told.clear();
    bool gap;
    int seen = int(Seen(gap).size());
    // The twenty rows end at 1386, so this leaves them all behind. Rows passed on the way may come
    // and go in pairs, which is why the sum is checked and not the lines.
    scroll->content->SetLocalPosition(scroll->content->LocalPosition() + vec3(0, 3000, 0));
    list->CheckWrapContent();  // beyond the end
    int inside = 0;
    for (auto& line : told) inside += line[0] == '+' ? 1 : -1;
    EXPECT_EQ(inside, -seen) << "everything that was seen has left";
    Frame(), Frame();
    EXPECT_TRUE(list->CheckScrollInTrail());
    list->SetContentToCurTop();

    std::vector<int> disposed;
    // With this callback set, destroying the row is its task. ClearChild must hand over each row
    // once, including those out of sight.
    list->onDestroyChildItem = [&](SceneObject* row, int index) { disposed.push_back(index), DestroyNow(row); };
    list->ClearChild();
    EXPECT_EQ(int(disposed.size()), made);
    EXPECT_EQ(list->ChildCount(), 0);
    EXPECT_FALSE(list->CheckScrollInTop());
}

TEST_F(AdaptListTest, EmptyRangesAndEmptySizes) {
    Build(Corner::Top, 0);
    int refreshed = 0;
    list->onRefreshComplete = [&] { ++refreshed; };
    list->CheckWrapContent();
    EXPECT_EQ(refreshed, 0);
    // A row that asks for no height at all still gets 10, so a list cannot pile its rows up on one
    // spot.
    list->onUpdateItem = [](SceneObject* row, int) { row->Rectangle()->SetSize({280, 0}); };
    list->SetWrapLimit(0, 3);
    list->LocationToRealIndexOnTop(0);
    list->CheckWrapContent();
    EXPECT_EQ(refreshed, 1);
    EXPECT_EQ(list->ChildCount(), 3);
    for (auto* row : scroll->content->Owner().Children()) EXPECT_EQ(row->Rectangle()->Size().y, 10);
}

TEST_F(AdaptListTest, AListThatStartsEmptyShowsItsFirstRow) {
    for (Corner corner : {Corner::Top, Corner::Left, Corner::Bottom, Corner::Right}) {
        rows.clear();
        Build(corner, 0);
        Frame();
        EXPECT_TRUE(rows.empty());
        bool gap;
        for (int count : {30, 0, 30}) {  // emptied, and filled again
            rows.clear();
            list->SetWrapLimit(0, count);
            list->CheckWrapContent();
            Frame();
            // Nothing is seen in an empty list, and front() needs at least one index.
            if (count == 0) continue;
            EXPECT_EQ(Seen(gap).front(), 0) << Print("{}", corner);
            EXPECT_FALSE(gap) << Print("{}", corner);
            EXPECT_TRUE(list->CheckScrollInTop());
        }
        DestroyNow(&scroll->Owner());
    }
}
