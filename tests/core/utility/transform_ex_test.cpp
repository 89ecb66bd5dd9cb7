#include "core/utility/transform_ex.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "engine/script/interpreter.h"

namespace ZQ::Utility {

struct TransformExTest : testing::Test {
    engine::World world;
    engine::SceneObject* New(const std::string& name, engine::SceneObject* parent = nullptr, bool rect = false) {
        return world.NewObject(name, parent, rect);
    }
};

TEST_F(TransformExTest, TheNextSiblingWinsOverADeeperMatch) {
    auto* a = New("a");
    auto* b = New("b", a);
    auto* deep = New("x", b);
    auto* c = New("x", a);
    EXPECT_EQ(TransformEx::FindRecursive(&a->GetTransform(), "x"), &c->GetTransform());
    c->name = "c";
    New("x", c);
    auto* d = New("x", a);
    EXPECT_EQ(TransformEx::FindRecursive(&a->GetTransform(), "x"), &deep->GetTransform());
    EXPECT_EQ(TransformEx::FindRecursive(&d->GetTransform(), "x"), nullptr);
    EXPECT_EQ(TransformEx::FindRecursive(nullptr, "x"), nullptr);
    EXPECT_EQ(Framework::TransformEx::FindByName(d->GetTransform(), "x"), &d->GetTransform());
    EXPECT_EQ(Framework::TransformEx::FindByName(a->GetTransform(), "x"), &deep->GetTransform());

    b->SetActive(false), c->SetActive(false);
    EXPECT_EQ(TransformEx::GetChildObject(*a, "x"), d);
    EXPECT_EQ(TransformEx::GetChildObject(*a, "a"), a);
    TransformEx::ChangeLayersRecursively(a->GetTransform(), 9);
    EXPECT_EQ(deep->Layer(), 9);
}

TEST_F(TransformExTest, PathsAndLookUps) {
    auto* a = New("A");
    auto* b = New("B", a);
    auto* c = New("C", b);
    using Framework::TransformEx;
    EXPECT_EQ(TransformEx::GetPath(&a->GetTransform(), nullptr), "");
    EXPECT_EQ(TransformEx::GetPath(&c->GetTransform(), &a->GetTransform()), "B/C");
    EXPECT_EQ(TransformEx::GetPath(&c->GetTransform(), nullptr), "A/B/C");
    EXPECT_EQ(TransformEx::GetPath(&c->GetTransform(), &c->GetTransform()), "");
    EXPECT_EQ(TransformEx::Find<engine::Transform>(&a->GetTransform(), ""), &a->GetTransform());
    EXPECT_EQ(TransformEx::Find<engine::SceneObject>(&a->GetTransform(), "B/C"), c);
    EXPECT_EQ(TransformEx::Find<engine::RectTransform>(&a->GetTransform(), "B/C"), nullptr);
    EXPECT_EQ(TransformEx::Find<engine::SceneObject>(&a->GetTransform(), "C"), nullptr);
    EXPECT_TRUE(TransformEx::IsOrIsChildOf(c->GetTransform(), a->GetTransform()));
    EXPECT_FALSE(TransformEx::IsOrIsChildOf(a->GetTransform(), c->GetTransform()));
}

TEST_F(TransformExTest, DirectionsOfATarget) {
    auto& self = New("self")->GetTransform();
    auto& target = New("target")->GetTransform();
    self.SetPosition({5, 5, 5});
    self.SetEuler({0, 90, 0});  // looks along +x, its right is -z
    for (auto& [way, measures] :
         std::initializer_list<std::pair<engine::vec3, engine::vec3>>{{{3, 0, 0}, {0, 1, 0}},
                                                                      {{0, 0, -3}, {1, 0, 0}},
                                                                      {{0, 3, 0}, {0, 0, 1}},
                                                                      {{-3, 0, 0}, {0, -1, 0}},
                                                                      {{2, 0, -2}, {0.5f, 0.5f, 0}}}) {
        target.SetPosition(self.Position() + way);
        engine::vec3 found = ExtendTransform::RelativePosition(self, target);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(found[i], measures[i], 1e-3) << way.x << way.y << way.z << " " << i;
    }
    EXPECT_NEAR(ExtendTransform::relativePositionx, 45, 1e-2);
    EXPECT_EQ(ExtendTransform::Measure(0.00005f), 0);
    EXPECT_EQ(ExtendTransform::Measure(0), 1);
}

TEST_F(TransformExTest, ScriptsReadAndWritePlainNumbers) {
    auto* object = New("o");
    engine::Interpreter lua;
    lua.Globals().Set("t", &object->GetTransform());
    lua.Globals().Set("r", New("r", nullptr, true)->Rectangle());
    auto results = lua.DoString(R"(
        local ex, rect = ZQ.Utility.TransformEx, ZQ.Utility.RectTransformEx
        ex.SetLocalScale(t, 2); ex.SetLocalPosition(t, 1, 2, 3); ex.SetLocalRotation(t, 0, 1, 0, 0)
        rect.SetSizeDelta(r, 30, 40); rect.SetAnchorMin(r, 0, 0.25)
        local x, y, z = ex.GetPosition(t); local s = ex.GetLocalScale(t); local w, h = rect.GetRectSize(r); local _, angle = ex.GetEulerAngles(t)
        local ok, why = pcall(ex.SetPosition, nil, 1, 2, 3)
        return x + y * 10 + z * 100, s, w, h, angle, select(2, rect.GetAnchorMin(r)), ok, why)");
    results.back() = results.back().Text().find("ZQ.Utility.TransformEx.SetPosition") != std::string::npos;
    EXPECT_EQ(results, (std::vector<engine::Value>{321.0, 2.0, 30.0, 40.0, 180.0, 0.25, false, true}));
}

}  // namespace ZQ::Utility
