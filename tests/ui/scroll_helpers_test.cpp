/*
 * Tests a restrictor that measures a scroll view's children, rather than the content's own
 * rectangle, and holds them to the view's edges, and a view that reports its drags. Build sets up
 * the view and must come first; Drag leaves the finger down so that a test can look at the held
 * state before it ends the touch itself.
 */
#include "ui/controls/scroll_helpers.h"

#include "engine/ui/interface_test.h"

using namespace engine;

struct ScrollHelpersTest : InterfaceTest {
    ScrollView* scroll = nullptr;
    ScrollRestrictor* restrictor = nullptr;
    RectTransform* content = nullptr;

    /// A view of 200 x 500 whose content's rectangle says nothing about its children.
    template <class T = ScrollView>
    void Build(std::vector<float> heights) {
        Image* view = Picture("view", {100, 50, 200, 500});
        T* made = view->Owner().AddComponent<T>();
        scroll = made;
        content = Box("content", {0, 0, 200, 500}, &view->Owner())->Rectangle();
        scroll->content = content, scroll->horizontal = false;
        float top = 500;
        // The top is lowered before it is used: heights of 100, 100 and 400 give bottoms at 400,
        // 300 and -100.
        for (float height : heights) Picture("child", {0, top -= height, 200, height}, {1, 0, 0, 1}, &content->Owner());
        restrictor = view->Owner().AddComponent<ScrollRestrictor>();
    }
    float Top() {  // above the view's one
        vec2 min, max;
        restrictor->GetContentMinMaxWithInActiveChildren(min, max);
        // 550 is the view's top edge, 50 + 500; a positive result means the children reach above
        // it.
        return content->PointToWorld({0, max.y, 0}).y - 550;
    }
    void Drag(float way) {
        Touch(TouchPhase::Began, {200, 300});
        // The first 11 start the drag without moving the content, so only the way counts.
        Touch(TouchPhase::Moved, {200, 289});
        Touch(TouchPhase::Moved, {200, 289 + way});
    }
};

TEST_F(ScrollHelpersTest, ShownChildrenAreTheContent) {
    Build({100, 100, 400});
    auto& children = content->Owner().Children();
    children[1]->SetActive(false);                       // counts
    children[2]->GetTransform().SetLocalScale(vec3(0));  // does not
    content->SetAnchoredPosition(content->AnchoredPosition() + vec2(0, -70));
    Frame();
    EXPECT_FLOAT_EQ(Top(), 0) << "small ones go to the start edge";
    vec2 min, max;
    restrictor->GetContentMinMaxWithInActiveChildren(min, max);
    EXPECT_EQ(max.y - min.y, 200);
    restrictor->startCorner = ScrollRestrictor::StartCorner::Bottom;
    Frame();
    // The 200 that count lie on the bottom of the 500, which leaves their top 300 lower.
    EXPECT_FLOAT_EQ(Top(), -300);
    children[2]->GetTransform().SetLocalScale(vec3(1));  // 600 in all: large
    restrictor->startCorner = ScrollRestrictor::StartCorner::Top;
    Frame();
    restrictor->SetBottom();
    // 600 in a view of 500: with the bottoms together, 100 stand out at the top.
    EXPECT_FLOAT_EQ(Top(), 100);
    restrictor->SetTop();
    EXPECT_FLOAT_EQ(Top(), 0);

    for (SceneObject* child : children) child->GetTransform().SetLocalScale(vec3(0));
    content->SetAnchoredPosition(content->AnchoredPosition() + vec2(0, 40));
    vec3 before = content->LocalPosition();
    // With no child left to measure, this must leave the content where it is.
    restrictor->SetTop();
    EXPECT_EQ(content->LocalPosition(), before);
    EXPECT_NEAR(restrictor->CalContentBoundOffset().y, -40, 0.01f) << "its own rectangle then";
}

TEST_F(ScrollHelpersTest, HoldsDragsHardOrLikeRubber) {
    Build({800});
    Drag(-100);
    EXPECT_NEAR(Top(), 0, 0.01f);
    Touch(TouchPhase::Ended, {200, 100});
    restrictor->movementType = ScrollRestrictor::MoveMentType::Elastic;
    Drag(-100);
    // A pull of 100 past the edge is damped to less than half, and springs back after the release.
    EXPECT_NEAR(Top(), -45.45f, 0.1f);
    Touch(TouchPhase::Ended, {200, 189});
    EXPECT_LT(Top(), -1);
    for (int i = 0; i < 60; ++i) Frame();
    EXPECT_NEAR(Top(), 0, 0.1f);
    Drag(200);
    EXPECT_NEAR(Top(), 200, 0.1f) << "free inside its bounds";
    Touch(TouchPhase::Ended, {200, 489});
}

TEST_F(ScrollHelpersTest, DragsAreTold) {
    Build<ScrollViewDrag>({800});
    auto* view = static_cast<ScrollViewDrag*>(scroll);
    std::vector<std::string> told;
    view->callBackOnBeginDrag = [&] { told.push_back("begin"); };
    // The first step begins the drag without moving; the second is told after the content has
    // moved, so Top already gives 100.
    view->callBackOnDrag = [&] { told.push_back(Top() == 100 ? "drag 100" : "drag"); };
    view->callBackOnEndDrag = [&] { told.push_back("end"); };
    Drag(100);
    Touch(TouchPhase::Ended, {200, 389});
    EXPECT_THAT(told, testing::ElementsAre("begin", "drag", "drag 100", "end"));
}
