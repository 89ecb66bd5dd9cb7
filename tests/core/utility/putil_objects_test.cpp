/*
 * Exercises the scene helpers on small hand-made worlds: searching, moving, adding and destroying
 * objects, anchoring rectangles, projecting points, drawing lines, dumping tables, copying members
 * and editing material lists. The fixture supplies a fresh world and interpreter per test. Many
 * checks run twice, once from C++ and once through Lua, since the scripts have rules of their own
 * for missing objects and several results. Destruction is partly delayed until the next world
 * frame, so the tests that look for it run one first.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/utility/putil.h"
#include "core/utility/renderer_ex.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/line_renderer.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace ZQ::Utility {
using testing::ElementsAre;

// Members are destroyed in reverse order, so the interpreter, whose globals refer to scene
// objects, goes before the world.
struct PUtilObjectsTest : testing::Test {
    engine::World world;
    engine::Interpreter lua;
    engine::SceneObject* New(const std::string& name, engine::SceneObject* parent = nullptr, bool rect = false) {
        return world.NewObject(name, parent, rect);
    }
    // The text is any Lua expression that yields a table. It is evaluated first and the resulting
    // table is dumped.
    std::string Dump(const char* table, int indent, bool h5) {
        return PUtil::DumpLuaTable(lua.DoString(std::string("return ") + table)[0].Table(), 0, indent, h5, "");
    }
};

TEST_F(PUtilObjectsTest, SearchOrders) {
    auto* a = New("a");
    auto* first = New("first", a);
    auto* deep = New("b", first);
    auto* b = New("b", a);
    EXPECT_EQ(PUtil::FindByName(a->GetTransform(), "a"), &a->GetTransform());
    // This search starts with the transform itself and goes down a branch before it turns to the
    // next sibling, so the b below "first" is found before the direct child b.
    EXPECT_EQ(PUtil::FindByName(a->GetTransform(), "b"), &deep->GetTransform());
    // Here the name is a path from the parent: "b" is the direct child and "first/b" the deeper
    // one. The parent itself, an empty name and a null parent all give null.
    EXPECT_EQ(PUtil::FindChildByName(&a->GetTransform(), "b"), &b->GetTransform());
    EXPECT_EQ(PUtil::FindChildByName(&a->GetTransform(), "first/b"), &deep->GetTransform());
    EXPECT_EQ(PUtil::FindChildByName(&a->GetTransform(), "a"), nullptr);
    EXPECT_EQ(PUtil::FindChildByName(&a->GetTransform(), ""), nullptr);
    EXPECT_EQ(PUtil::FindChildByName(nullptr, "b"), nullptr);
    PUtil::Children children;
    PUtil::GetChildrenDict(a->GetTransform(), children);
    // Four transforms share three names, the start included. Of the two named b the later one, the
    // direct child, stays in the table.
    EXPECT_EQ(children.size(), 3u);
    EXPECT_EQ(children["b"], &b->GetTransform());
    EXPECT_THROW(PUtil::FindComponent(a->GetTransform(), "none", &engine::TypeFor<engine::Transform>()),
                 engine::ScriptError);
    // UIButtn is undefined and so nil in Lua. A misspelled type must raise an error, as a quiet
    // nil would look like a missing component.
    lua.Globals().Set("a", a);
    EXPECT_THROW(lua.DoString("a:GetComponent(UIButtn)"), engine::ScriptError);
    EXPECT_THROW(lua.DoString("ZQ.Utility.PUtil.FindComponent(a.transform, 'b', UIButtn)"), engine::ScriptError);
}

TEST_F(PUtilObjectsTest, GettersOfMissingTransforms) {
    // The script keeps this transform in t while its object is destroyed below, so t then refers
    // to something that is gone.
    lua.Globals().Set("t", &New("gone")->GetTransform());
    auto* object = New("o");
    object->GetTransform().SetLocalPosition({1, 2, 3});
    object->GetTransform().SetLocalEuler({0, 0, 90});  // right is up, up is left
    lua.Globals().Set("o", &object->GetTransform());
    engine::DestroyNow(world.Find("gone"));
    // On a missing transform these three setters do nothing, while SetLocalScaleXYZ raises an
    // error, as the pcall at the end shows. The getters answer with fixed values, and for the
    // local position and the transformed point x is -10000.
    auto results = lua.DoString(R"(
        local u = ZQ.Utility.PUtil
        local function all(f, ...) return table.concat({f(...)}, ",") end
        u.SetLocalPositionXYZ(t, 1, 2, 3); u.SetRotationXYZW(t, 0, 0, 0, 1); u.SetVisible(t, true)
        return all(u.GetLocalPositionXYZ, t), all(u.GetLocalScaleXYZ, t), all(u.GetRotationXYZW, t), all(u.GetTransformUpXYZ, nil),
               all(u.GetSizeDeltaXY, nil), all(u.GetInverseTransformDirectionXY, t, 1, 1), all(u.GetLocalPositionXYZ, o),
               (pcall(u.SetLocalScaleXYZ, t, 1, 1, 1)))");
    EXPECT_EQ(results, (std::vector<engine::Value>{"-10000,0,0", "0,0,0", "0,0,0,0", "0,0,0", "0,0", "-10000,0,0",
                                                   "1,2,3", false}));
    // The result is the local point (10, 1) in world space. Turned by 90 degrees it becomes (-1,
    // 10), and adding the position (1, 2) gives (0, 12).
    auto [x, y, z] = PUtil::GetInverseTransformDirectionXY(&object->GetTransform(), 10, 1);
    EXPECT_NEAR(x, 0, 1e-5);
    EXPECT_NEAR(y, 12, 1e-5);
}

TEST_F(PUtilObjectsTest, ChildrenComeAndGo) {
    auto* parent = New("parent");
    parent->GetTransform().SetPosition({5, 5, 5});
    auto* prefab = New("prefab", nullptr, true);
    prefab->GetTransform().SetLocalPosition({9, 9, 9});
    prefab->Rectangle()->SetSizeDelta({30, 40});
    prefab->Rectangle()->SetAnchorMin({0, 0});
    // This variant keeps the size and anchors of the prefab. AddChild further down sets the local
    // position to zero, whatever the prefab had.
    engine::SceneObject* made = PUtil::AddChildKeepRectTransformData(parent, *prefab);
    EXPECT_EQ(made->Rectangle()->SizeDelta(), engine::vec2(30, 40));
    EXPECT_EQ(made->Rectangle()->AnchorMin(), engine::vec2(0));
    EXPECT_EQ(PUtil::AddChild(parent, *prefab)->GetTransform().LocalPosition(), engine::vec3(0));
    EXPECT_EQ(PUtil::AddChild(nullptr, *prefab), nullptr);
    // The object ends up on its new parent at (5, 5, 5) and does not keep its old offset of 9.
    EXPECT_EQ(PUtil::SetParent(*parent, *prefab)->GetTransform().Position(), engine::vec3(5));
    engine::Ref<engine::SceneObject> held = made;
    PUtil::DestroyChildren(parent->GetTransform());
    // The children leave the list at once but are destroyed only in the next frame. Until then
    // held still finds its object.
    EXPECT_TRUE(parent->Children().empty());
    EXPECT_TRUE(held);
    world.Frame(0.01);
    EXPECT_FALSE(held);
    // Hiding works through a scale of zero. The object stays active, so code that tests Active()
    // sees no change.
    PUtil::SetVisible(parent, false);
    EXPECT_EQ(parent->GetTransform().LocalScale(), engine::vec3(0));
    EXPECT_TRUE(parent->Active());
}

/// Sweeps its surroundings when it goes.
class Sweeper : public engine::Component {
public:
    // Runs while the parent is already destroying its children, so DestroyChildren meets a list
    // that is being worked on.
    void WhenDestroyed() override { PUtil::DestroyChildren(Owner().Parent()->GetTransform()); }
};
DESCRIBE(Sweeper) {
    type.Base<engine::Component>();
}

TEST_F(PUtilObjectsTest, ChildrenAreDestroyedWhileTheyGo) {
    auto* parent = New("parent");
    New("before", parent);
    // The sweeper sits between two siblings, so its call comes with neighbours on both sides of it
    // in the list.
    New("sweeper", parent)->AddComponent<Sweeper>();
    New("after", parent);
    DestroyNow(parent);
    // The sweep may have left objects waiting for destruction, and a frame lets that finish before
    // the names are looked up.
    world.Frame(0.01);
    for (const char* name : {"parent", "before", "sweeper", "after"}) EXPECT_FALSE(world.Find(name)) << name;
}

TEST_F(PUtilObjectsTest, AnchorsKeepTheSize) {
    auto* parent = New("parent", nullptr, true);
    parent->Rectangle()->SetSizeDelta({200, 100});
    auto* child = New("child", parent, true);
    struct Case {
        int type;
        engine::vec2 anchor;
    };
    // Types 0 to 8 each name a point of the parent, with 0 as the middle. The values 9 and -1 lie
    // outside and leave the position as it was.
    for (auto& [type, anchor] : {Case{1, {0, 0.5f}},
                                 {2, {0.5f, 1}},
                                 {3, {1, 0.5f}},
                                 {4, {0.5f, 0}},
                                 {5, {0, 1}},
                                 {6, {1, 1}},
                                 {7, {1, 0}},
                                 {8, {0, 0}},
                                 {0, {0.5f, 0.5f}},
                                 {9, {0.5f, 0.5f}},
                                 {-1, {0.5f, 0.5f}}}) {
        // Every round starts from the same state, otherwise the anchors of the previous type could
        // hide a call that did nothing.
        child->Rectangle()->SetAnchorMin(engine::vec2(0.5f));
        child->Rectangle()->SetAnchorMax(engine::vec2(0.5f));
        child->Rectangle()->SetAnchoredPosition({1, 1});
        child->Rectangle()->SetSizeDelta({30, 40});
        PUtil::SetAnchorPosition(*child, FwGame::AnchorType(type), {7, -8});
        EXPECT_EQ(child->Rectangle()->AnchorMin(), anchor) << type;
        EXPECT_EQ(child->Rectangle()->AnchorMax(), anchor) << type;
        // With both anchors on the same point the size equals the size delta, so the parent's 200
        // by 100 does not enter into it.
        EXPECT_EQ(child->Rectangle()->Size(), engine::vec2(30, 40)) << type;
        EXPECT_EQ(child->Rectangle()->AnchoredPosition(),
                  type >= 0 && type <= 8 ? engine::vec2(7, -8) : engine::vec2(1))
            << type;
    }
    // An object without a rectangle cannot be anchored, and that is an error.
    EXPECT_THROW(PUtil::SetAnchorPosition(*New("plain"), FwGame::AnchorType::Left, 1, 2), engine::ScriptError);
}

TEST_F(PUtilObjectsTest, PointsSeenByCameras) {
    auto* look = New("look")->AddComponent<engine::Camera>();
    // With 90 degrees and aspect 1 the view reaches as far to each side as it is deep: 4 units at
    // depth 4. The numbers below rest on this.
    look->fieldOfView = 90, look->SetAspect(1);
    auto* ui = New("ui")->AddComponent<engine::Camera>();
    ui->orthographic = true, ui->orthographicSize = 10, ui->SetAspect(1);
    // At depth 4 the point (2, 1) lies at 0.5 and 0.25 of the half view. The flat camera reaches
    // 10 units each way, which gives 5 and 2.5. The result is homogeneous and has to be divided by
    // w.
    engine::vec4 seen = PUtil::WorldToUI(look, ui, 2, 1, 4);
    EXPECT_NEAR(seen.x / seen.w, 5, 1e-3);
    EXPECT_NEAR(seen.y / seen.w, 2.5, 1e-3);
    EXPECT_EQ(PUtil::WorldToUI(nullptr, ui, 2, 1, 4), engine::vec4(0));
    // The angle lies between the two projected points as seen from the middle of the view, so (1,
    // 0) and (0, 1) are 90 degrees apart. Depth alone changes nothing: (1, 1, 4) and (2, 2, 8)
    // fall on the same spot.
    EXPECT_NEAR(PUtil::WorldToUICalculateAngelNGC(1, 0, 4, 0, 1, 4, look, ui), 90, 1e-2);
    EXPECT_NEAR(PUtil::WorldToUICalculateAngelNGC(1, 0, 4, -1, 0, 9, look, ui), 180, 1e-2);
    EXPECT_NEAR(PUtil::WorldToUICalculateAngelNGC(1, 1, 4, 2, 2, 8, look, ui), 0, 0.05);
    // Without cameras there is nothing to project with, and the answer is 0.
    EXPECT_EQ(PUtil::WorldToUICalculateAngelNGC(1, 0, 4, 0, 1, 4), 0);
    // The edge itself is outside: at depth 4 an x of 3.9 is seen and 4 is not. A point behind the
    // camera is never seen, even on its axis.
    for (auto& [point, inside] : std::initializer_list<std::pair<engine::vec3, bool>>{
             {{0, 0, 4}, true}, {{3.9f, 0, 4}, true}, {{4, 0, 4}, false}, {{0, -5, 4}, false}, {{0, 0, -4}, false}})
        EXPECT_EQ(PUtil::InVisualField(point, look), inside) << point.x << " " << point.z;
    EXPECT_FALSE(PUtil::InVisualField({0, 0, 4}, nullptr));
    lua.Globals().Set("look", look);
    lua.Globals().Set("ui", ui);
    // The sixteen numbers are the matrix row by row. For the point (1, 1, 1) the first row gives 1
    // + 5 = 6 and the last gives w = 2, which is not divided out.
    EXPECT_EQ(
        lua.DoString(
            "local u = ZQ.Utility.PUtil; local p = u.WorldToUI({1,0,0,5, 0,1,0,6, 0,0,1,7, 0,0,0,2}, {x=1,y=1,z=1}) "
            "return p.x, p.w, u.WorldToUI(look, ui, 0, 0, 4).x, u.InVisualFieldNOGC(0, 0, 4, look), "
            "u.WorldToUICalculateAngelNGC(1, 0, 4, 0, 1, 4)"),
        (std::vector<engine::Value>{6.0, 2.0, 0.0, true, 0.0}));
}

TEST_F(PUtilObjectsTest, LinesAndArcs) {
    auto* line = New("line")->AddComponent<engine::LineRenderer>();
    // The arc runs from (3, 1) to (1, 3) around (1, 1), a quarter circle of radius 2. Its 31
    // points are 3 degrees apart, so point 15 is at 45 degrees.
    PUtil::DrawFanShapedLine(*line, 3, 1, 1, 3, 1, 1);
    ASSERT_EQ(line->PointCount(), 31);
    for (int i : {0, 15, 30}) {
        float angle = engine::pi / 60 * float(i);
        EXPECT_NEAR(line->Point(i).x, 1 + 2 * std::cos(angle), 1e-4);
        EXPECT_NEAR(line->Point(i).y, 1 + 2 * std::sin(angle), 1e-4);
    }
    // A line that already has points keeps their number, and the end is written to point 1.
    PUtil::DrawLine(*line, 1, 2, 3, 4);
    EXPECT_EQ(line->Point(1), engine::vec3(3, 4, 0));
    EXPECT_EQ(line->PointCount(), 31);
    // Without points to overwrite, the line must be given exactly two.
    line->SetPoints({});
    PUtil::DrawLine(*line, 1, 2, 3, 4);
    EXPECT_EQ(line->Points(), (std::vector<engine::vec3>{{1, 2, 0}, {3, 4, 0}}));
}

TEST_F(PUtilObjectsTest, TablesAsText) {
    EXPECT_EQ(PUtil::DumpLuaTable({}, 0, 0, true, ""), "{}");
    EXPECT_EQ(Dump("{}", 0, false), "{}");
    EXPECT_EQ(Dump("{}", 0, true), "[]");
    // A plain list is written without keys, and quotes inside a string are not escaped.
    EXPECT_EQ(Dump("{1, 'a\"b', true}", 0, false), "{1, \"a\"b\", true }");
    // One named key is enough to make the numbered entries show their keys too.
    EXPECT_EQ(Dump("{1, 2, x = 3.5}", 0, false), "{[1] = 1, [2] = 2, [\"x\"] = 3.5 }");
    // Keys are ordered without regard to case, so a comes before B. The function has no text, and
    // only its separator remains.
    EXPECT_EQ(Dump("{B = 1, a = 2, c = 3, _ = 4, [7] = print}", 0, false),
              "{[\"_\"] = 4, , [\"a\"] = 2, [\"B\"] = 1, [\"c\"] = 3 }");
    // In the other notation the first number under the key "position" changes its sign, while
    // "other" is written unchanged.
    EXPECT_EQ(Dump("{position = {1, 2, 3}, other = {1, 2}}", 0, true),
              "{\"other\" : [1, 2 ], \"position\" : [-1, 2, 3 ] }");
    // An indent of 1 breaks the outer table into lines, and the table inside it stays on one.
    EXPECT_EQ(Dump("{{x = 1}, 2}", 1, false), "{\n    {[\"x\"] = 1 }, \n    2 \n}");
    // A table met again inside itself is written as {}, which ends the recursion.
    EXPECT_EQ(Dump("(function() local t = {1}; t[2] = t; return t end)()", 0, false), "{1, {} }");
    // Thirty friends who all know each other.
    size_t before = std::exchange(PUtil::mostDumpedEntries, 2000);
    // Each of the thirty tables holds all thirty, so following every path without repeats would
    // grow beyond any bound of use. The limit of 2000 entries has to stop it, and 20000 characters
    // is a loose ceiling for that.
    EXPECT_LT(Dump("(function() local all = {} for i = 1, 30 do all[i] = {} end "
                   "for _, a in ipairs(all) do for i, b in ipairs(all) do a[i] = b end end return all end)()",
                   0, false)
                  .size(),
              20000u);
    // The limit is static and would otherwise stay lowered for the tests that follow.
    PUtil::mostDumpedEntries = before;
}

// Shares range and title with LiveLight. The field extra exists here alone, just as spare exists
// only there, and such members must be passed over.
struct StoredLight {
    float range = 3;
    std::string title = "stored";
    int32_t extra = 1;
};
class LiveLight : public engine::Component {
public:
    float range = 0;
    int32_t spare = 7;
    std::string Title() const { return title; }
    // The added mark tells a call of the setter apart from a direct write to the field.
    void SetTitle(const std::string& text) { title = text + "!"; }
    std::string title;
};
// Has the right name with the wrong type, int32_t where LiveLight has a float.
struct WrongLight {
    int32_t range = 5;
};
DESCRIBE(StoredLight) {
    type.Fields<&StoredLight::range, &StoredLight::title, &StoredLight::extra>();
}
DESCRIBE(LiveLight) {
    type.Base<engine::Component>();
    type.Fields<&LiveLight::range, &LiveLight::spare>();
    // The title is reached through its getter and setter, so copying has to match a plain field on
    // one side with a property on the other.
    type.Property<&LiveLight::Title, &LiveLight::SetTitle>("title");
}
DESCRIBE(WrongLight) {
    type.Fields<&WrongLight::range>();
}

TEST_F(PUtilObjectsTest, MembersOfTheSameNameAreCopied) {
    auto* light = New("light")->AddComponent<LiveLight>();
    PUtil::Mapper(StoredLight(), *light);
    EXPECT_EQ(light->range, 3);
    EXPECT_EQ(light->spare, 7);
    // The mark proves that the value went through SetTitle. On the way back the plain field takes
    // it as it is, without a second mark.
    EXPECT_EQ(light->title, "stored!");
    StoredLight back;
    light->range = 8;
    PUtil::Mapper(*light, back);
    EXPECT_EQ(back.range, 8);
    EXPECT_EQ(back.title, "stored!");
    // A shared name with different types is refused rather than converted, and the range keeps its
    // 8.
    EXPECT_THROW(PUtil::Mapper(WrongLight(), *light), engine::ScriptError);
    EXPECT_EQ(light->range, 8);
}

TEST_F(PUtilObjectsTest, MaterialsOfARenderer) {
    auto* line = New("line")->AddComponent<engine::LineRenderer>();
    std::vector<engine::Ref<engine::Material>> materials;
    // Removing "N" has to take the first two, the name itself and the name with " (Instance)". The
    // others merely begin that way and must stay.
    for (auto name : {"N", "N (Instance)", "Nx", "N (Instance)x"}) {
        materials.push_back(new engine::Material);
        materials.back()->name = name;
    }
    line->SetSharedMaterials(materials);
    RendererEx::RemoveMaterialByName(*line, "N");
    EXPECT_THAT(line->SharedMaterials(), ElementsAre(materials[2], materials[3]));
    // Index 2 is just past the two materials left, and such a replacement is ignored. A negative
    // index throws, as the end of the test shows.
    RendererEx::ReplaceMaterial(*line, 2, materials[0].Get());
    EXPECT_THAT(line->SharedMaterials(), ElementsAre(materials[2], materials[3]));
    // From materials 2 and 3 the list becomes 2, 0, then 2, 0, 1 after adding, and 0, 1 once the
    // first is removed.
    RendererEx::ReplaceMaterial(*line, 1, materials[0].Get());
    RendererEx::AddMaterial(*line, materials[1].Get());
    RendererEx::RemoveMaterialAt(*line, 0);
    EXPECT_THAT(line->SharedMaterials(), ElementsAre(materials[0], materials[1]));
    EXPECT_THROW(RendererEx::RemoveMaterialAt(*line, 2), std::out_of_range);
    EXPECT_THROW(RendererEx::ReplaceMaterial(*line, -1, nullptr), std::out_of_range);
    // The test made these materials with new and destroys them itself, after the last use of the
    // renderer.
    for (auto& material : materials) engine::DestroyNow(material.Get());
}

}  // namespace ZQ::Utility
