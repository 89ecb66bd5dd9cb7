/*
 * Runs the scroll controls frame by frame with drags and moved content, and checks where the
 * content comes to rest and how its children look. View builds the shared set-up of a view with
 * one content box and leaves it inactive; a test adds its cells and components, sets their fields
 * and only then switches the view on. Later checks within a test build on the position that
 * earlier ones left.
 */
#include "ui/controls/scroll_effects.h"

#include "engine/ui/interface_test.h"

using namespace engine;
using testing::ElementsAre;

struct ScrollEffectsTest : InterfaceTest {
    template <class T = ScrollView>
    T* View(Rect place, bool horizontal, SceneObject*& content) {
        SceneObject* view = &Picture("view", place)->Owner();
        // Stays off until the test switches it on, so that components do not run half set up.
        view->SetActive(false);
        T* scroll = view->AddComponent<T>();
        content = Box("content", {0, 0, place.width, place.height}, view);
        scroll->content = content->Rectangle();
        scroll->horizontal = horizontal, scroll->vertical = !horizontal;
        scroll->movementType = MovementType::Unrestricted;
        return scroll;
    }
};

TEST_F(ScrollEffectsTest, RingsSettleOnCells) {
    SceneObject* content;
    auto* ring = View<AnnularScroll>({0, 0, 200, 500}, false, content);
    auto* layout = content->AddComponent<AnnularLayoutGroup>();
    layout->offsetCurve = Curve::Line(0, 0, 1, 1), layout->startPosY = 0, layout->height = 400;
    content->Rectangle()->SetPivot({0.5f, 1}), content->Rectangle()->SetAnchorMin({0.5f, 1}),
        content->Rectangle()->SetAnchorMax({0.5f, 1});
    for (int i = 0; i < 8; ++i) Picture("cell", {0, 0, 100, 100}, {1, float(i % 2), 0, 1}, content);
    ring->Owner().SetActive(true);
    ring->SetPositionDirectly({0, 0});
    Frame(), Frame();
    // The first one's centre lies 50 below the start height: an eighth of the way.
    EXPECT_NEAR(content->Children()[0]->Rectangle()->AnchoredPosition().x, 12.5f, 0.01f);
    // The centre lies at 350 of the 400: 350 / 400 * 100 = 87.5. The eighth cell's, at 750, is
    // past the height and gets no shift.
    EXPECT_NEAR(content->Children()[3]->Rectangle()->AnchoredPosition().x, 87.5f, 0.01f);
    EXPECT_NEAR(content->Children()[7]->Rectangle()->AnchoredPosition().x, 0, 0.01f);

    auto* data = new PointerEventData;
    Ptr<PointerEventData> keep(data);
    // Released positions go to the nearest multiple of the cells' height of 100: 240 to 200, 260
    // to 300. Eight cells less the view's 500 leave 300 as the far end, so 900 stops there and -80
    // at 0.
    for (auto [released, settles] : {std::pair{240.0f, 200.0f}, {260, 300}, {900, 300}, {-80, 0}}) {
        ring->OnBeginDrag(*data);
        content->Rectangle()->SetAnchoredPosition({0, released});
        ring->OnEndDrag(*data);
        for (int i = 0; i < 100; ++i) Frame();
        EXPECT_NEAR(content->Rectangle()->AnchoredPosition().y, settles, 0.1f) << released;
    }
    // No values are expected from here on; the calls only have to get through a hidden cell and a
    // cell height of zero.
    content->Children()[7]->SetActive(false);
    for (int i = 0; i < 100; ++i) Frame();
    ring->RecalEndPos(), ring->SetPositionToEndPosDirectly();
    ring->cellHeight = 0, ring->RecalEndPos();
}

TEST_F(ScrollEffectsTest, TheNearestChildComesToTheCentre) {
    SceneObject* content;
    ScrollView* scroll = View({0, 0, 300, 100}, true, content);
    for (int i = 0; i < 5; ++i)
        Picture(std::to_string(i), {float(100 * i), 0, 100, 100}, {1, float(i % 2), 0, 1}, content);
    auto* center = scroll->Owner().AddComponent<CenterOnChild>();
    std::vector<std::string> told;
    center->onCenterCallBack = [&](SceneObject* child) { told.push_back("to " + child->name); };
    center->onCenterFinshed = [&](SceneObject* child) { told.push_back("at " + child->name); };
    scroll->Owner().SetActive(true);
    auto drag = [&](float way) {
        Touch(TouchPhase::Began, {200, 50}), Touch(TouchPhase::Moved, {189, 50}),
            Touch(TouchPhase::Moved, {189 + way, 50});
        Touch(TouchPhase::Ended, {189 + way, 50});
    };
    // Child 2 comes from 250 to about 120, nearer to the middle at 150 than its neighbours; "to"
    // is told on release, "at" on arrival.
    drag(-130);
    EXPECT_THAT(told, ElementsAre("to 2"));
    for (int i = 0; i < 100; ++i) Frame();
    EXPECT_THAT(told, ElementsAre("to 2", "at 2"));
    EXPECT_NEAR(content->Children()[2]->GetTransform().Position().x, 150, 0.1f);
    told.clear();

    center->centerMode = CenterOnChild::CenterMode::centerOnItem;
    int changes = 0;
    scroll->onValueChanged.Add([&](vec2) { ++changes; });
    // Passing true finishes within the call: both callbacks come without a frame in between. Child
    // 1 already stood at 50, as child 2 was at 150.
    center->reCenter(true);
    EXPECT_THAT(told, ElementsAre("to 1", "at 1"));
    EXPECT_EQ(changes, 1);
    EXPECT_NEAR(content->Children()[1]->GetTransform().Position().x, 50, 0.1f);
    told.clear();

    // In the delayed mode the content runs out first.
    center->centerMode = CenterOnChild::CenterMode::centerOnChildDelay;
    Touch(TouchPhase::Began, {200, 50});
    for (int i = 1; i < 6; ++i) Touch(TouchPhase::Moved, {200 - 20.0f * float(i), 50});
    Touch(TouchPhase::Ended, {100, 50});
    EXPECT_TRUE(told.empty());
    int frames = 0;
    while (told.empty() && frames < 200) Frame(), ++frames;
    EXPECT_GT(frames, 5);
    for (int i = 0; i < 100; ++i) Frame();
    EXPECT_EQ(told.size(), 2u);
}

TEST_F(ScrollEffectsTest, CarouselsFadeTowardsTheirSides) {
    SceneObject* content;
    ScrollView* scroll = View({0, 0, 400, 100}, true, content);
    SceneObject* parts[3];
    for (int i = 0; i < 3; ++i) {
        SceneObject* item = Box("item", {float(100 * i), 0, 200, 100}, content);  // centres at 100, 200, 300
        parts[i] = Box("Content", {0, 0, 200, 100}, item);
        parts[i]->AddComponent<CanvasGroup>();
    }
    auto* effect = content->AddComponent<ScrollViewEffect>();
    effect->hideOther = true;
    scroll->Owner().SetActive(true);
    Frame();
    scroll->onValueChanged(vec2(0));
    auto alpha = [&](int i) { return parts[i]->GetComponent<CanvasGroup>()->Alpha(); };
    // The middle of the view is 200. The outer items are both 100 away, but the left one fades to
    // 0.5 and rises by 75, while the right one fades to 0.75 and shrinks.
    EXPECT_FLOAT_EQ(alpha(0), 0.5f);
    EXPECT_FLOAT_EQ(alpha(1), 1);
    EXPECT_FLOAT_EQ(alpha(2), 0.75f);
    EXPECT_EQ(parts[0]->GetTransform().LocalPosition(), vec3(0, 75, 0));
    EXPECT_TRUE(Near(parts[2]->GetTransform().LocalScale(), {0.9f, 0.9f, 0.5f}));
    // The first centre goes from 100 to -50, too far out to be shown; its part must come back when
    // the content does.
    content->Rectangle()->SetAnchoredPosition(content->Rectangle()->AnchoredPosition() - vec2(150, 0));
    Frame();
    EXPECT_FALSE(parts[0]->ActiveSelf());
    content->Rectangle()->SetAnchoredPosition(content->Rectangle()->AnchoredPosition() + vec2(150, 0));
    Frame();
    EXPECT_TRUE(parts[0]->ActiveSelf());

    SceneObject* scaled = Box("scaled", {0, 0, 10, 10});
    auto* group = Box("faded", {0, 0, 10, 10})->AddComponent<CanvasGroup>();
    auto* fade = group->Owner().AddComponent<AdjustCanvasAlphaByScale>();
    fade->target = scaled, fade->proportionCurve = Curve::Line(0, 0, 1, 1);
    Frame();
    scaled->GetTransform().SetLocalScale(vec3(0.5f)), Frame();
    EXPECT_FLOAT_EQ(group->Alpha(), 0.5f);
    // A change of 0.005 is too small to be passed on, so the alpha keeps its value.
    scaled->GetTransform().SetLocalScale(vec3(0.505f)), Frame();
    EXPECT_FLOAT_EQ(group->Alpha(), 0.5f);
}
