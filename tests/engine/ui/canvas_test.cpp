/*
 * Builds small scenes below a canvas, runs frames over them, and compares the result with expected
 * pixels, hit lists, sizes and work counters. A change to the scene reaches the picture with the
 * next Frame(), so Screen() is read after one. Coordinates start at the lower left and y runs
 * upward; the rectangles given to Picture and Box are x, y, width and height, counted from the
 * parent's lower left corner. The expected numbers follow from that: a child at 50 in a parent at
 * 100 begins at pixel 150.
 */
#include <cmath>

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/graphics/camera.h"
#include "engine/script/describe.h"
#include "engine/ui/interface_test.h"

namespace engine {
using testing::ElementsAre;

using Pixel = std::array<uint8_t, 4>;
// Compared byte for byte, alpha included. Black stands for places where nothing was drawn, so
// these read back with full alpha.
constexpr Pixel red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, black{0, 0, 0, 255};

struct CanvasTest : InterfaceTest {
    // Gives the names in the order RaycastAll reports them, front to back, so the expected lists
    // are the drawing order turned round.
    std::vector<std::string> HitsAt(vec2 point) {
        std::vector<UiHit> hits;
        ui.RaycastAll(point, hits);
        std::vector<std::string> names;
        for (auto& hit : hits) names.push_back(hit.object->name);
        return names;
    }
};

// The two pictures overlap from x 150 to 200, so pixel 170 shows whichever is in front while 120
// belongs to red alone.
TEST_F(CanvasTest, DrawsAndHitsInOrderOfSiblingsAndSorting) {
    Picture("red", {100, 100, 100, 100}, {1, 0, 0, 1});
    Image* second = Picture("green", {150, 100, 100, 100}, {0, 1, 0, 1});
    Frame();
    EXPECT_EQ(Screen().At(120, 150), red);
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_EQ(Screen().At(170, 90), black);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green", "red"));

    // The first sibling is drawn first and so lies under the later ones: green moves behind red
    // without a change of place.
    second->Owner().SetSiblingIndex(0);
    Frame();
    EXPECT_EQ(Screen().At(170, 150), red);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("red", "green"));

    // A canvas of its own lifts it, but only when it overrides the order.
    auto* lifted = second->Owner().AddComponent<Canvas>();
    lifted->SetSortingOrder(5);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("red", "green"));
    lifted->SetOverrideSorting(true);
    Frame();
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green", "red"));

    // The outer canvas is off: the inner one goes on.
    canvas->SetEnabled(false);
    Frame();
    EXPECT_EQ(Screen().At(120, 150), black);
    EXPECT_EQ(Screen().At(170, 150), green);
    EXPECT_THAT(HitsAt({170, 150}), ElementsAre("green"));
}

// The canvas size is the screen size divided by one scale, which matchWidthOrHeight blends from
// the width ratio (0) and the height ratio (1) to the reference resolution. With 667 x 750 and
// match 0 the scale is 667 / 1334 = 0.5, which gives 1334 x 1500.
TEST_F(CanvasTest, ScalesWithTheScreen) {
    auto* scaler = root->AddComponent<CanvasScaler>();
    SceneObject* all = world.NewObject("all", root, true);
    all->Rectangle()->Stretch();
    struct Case {
        int width, height;
        float match;
        vec2 size;
    } cases[] = {{1334, 750, 0, {1334, 750}},
                 {667, 750, 0, {1334, 1500}},
                 {667, 750, 1, {667, 750}},
                 {2668, 750, 0, {1334, 375}},
                 {2668, 3000, 0.5f, {943.28f, 1060.66f}}};
    for (auto& c : cases) {
        world.Get<Graphics>().SetSize(c.width, c.height);
        scaler->matchWidthOrHeight = c.match;
        Frame();
        EXPECT_NEAR(all->Rectangle()->Size().x, c.size.x, 0.1f);
        EXPECT_NEAR(all->Rectangle()->Size().y, c.size.y, 0.1f);
        vec3 corners[4];
        all->Rectangle()->WorldCorners(corners);
        // In world space the canvas still covers the screen in pixels, whatever its own units are:
        // corner 0 is the lower left, corner 2 the upper right.
        EXPECT_NEAR(corners[0].x, 0, 0.01f);
        EXPECT_NEAR(corners[2].y, c.height, 0.1f);
    }
    // What is made now is measured right at once.
    struct Measured : Component {
        vec2 size{0};
        // Runs inside AddComponent, before another frame, so the size has to be worked out on
        // demand. The expected width is that of the last case above.
        void WhenCreated() override { size = Owner().Rectangle()->Size(); }
    };
    SceneObject* fresh = world.NewObject("fresh", all, true);
    fresh->Rectangle()->Stretch();
    EXPECT_NEAR(fresh->AddComponent<Measured>()->size.x, 943.28f, 0.1f);
}

// The canvas takes its place and scale from a camera that is its own child, so each change of the
// canvas could move the camera and feed back into the next frame.
TEST_F(CanvasTest, HitsThroughACameraThatIsItsChild) {
    auto* camera = world.NewObject("Camera", root)->AddComponent<Camera>();
    camera->orthographic = true;
    camera->orthographicSize = 5;
    camera->GetTransform().SetLocalPosition({0, 0, -100});
    canvas->SetMode(RenderMode::Camera);
    canvas->SetWorldCamera(camera);
    // The 800 x 600 screen is twice this resolution, so one canvas unit covers 2 pixels and the
    // box of 100 units ends at pixel 200, between the two hits tried below.
    root->AddComponent<CanvasScaler>()->referenceResolution = {400, 300};
    Picture("box", {0, 0, 100, 100});
    for (int i = 0; i < 3; ++i) Frame();  // the scale doesn't drift
    // An orthographic size of 5 is half the visible height, so 10 world units are spread over the
    // 300 units of the canvas.
    EXPECT_NEAR(root->GetTransform().LocalScale().x, 10.0f / 300, 1e-6f);
    EXPECT_EQ(root->GetTransform().Position().z, 0);
    EXPECT_THAT(HitsAt({199, 199}), ElementsAre("box"));
    EXPECT_THAT(HitsAt({201, 199}), ElementsAre());
    std::vector<DrawItem> items;
    ui.AddItems(*camera, {800, 600}, items);
    EXPECT_EQ(items.size(), 1u);
    DestroyNow(&camera->Owner());  // as after a change of scenes
    EXPECT_FALSE(canvas->WorldCamera());
}

// Two kinds of masks are tried: nested Mask components, which cut by the image they sit on, and a
// RectMask, which cuts by its rectangle.
TEST_F(CanvasTest, MasksCutOffDrawingAndNotMore) {
    Image* hole = Picture("hole", {100, 100, 100, 100}, {1, 1, 1, 1});
    auto* mask = hole->Owner().AddComponent<Mask>();
    // The image goes on cutting its children but isn't seen itself, so (110, 160) stays black
    // inside the hole.
    mask->SetShowGraphic(false);
    Picture("wide", {-50, 20, 200, 20}, {1, 0, 0, 1}, &hole->Owner());
    Image* inner = Picture("inner", {50, 50, 100, 40}, {1, 1, 1, 1}, &hole->Owner());
    inner->Owner().AddComponent<Mask>()->SetShowGraphic(true);
    // Reaches from x 50 to 350 but has to pass both masks: the inner one begins at 150 and the
    // hole ends at 200, so green is left between these two. At (160, 180) it is already below, and
    // the white of the inner mask shows.
    Picture("deep", {-100, 0, 300, 20}, {0, 1, 0, 1}, &inner->Owner());
    Picture("behind", {50, 180, 100, 10}, {0, 0, 1, 1});  // outside the masks
    // Fully transparent, yet its rectangle from 100 to 200 high and 300 to 400 wide still bounds
    // the child.
    Image* window = Picture("window", {300, 100, 100, 100}, {0, 0, 0, 0});
    window->Owner().AddComponent<RectMask>();
    Picture("long", {-50, 20, 200, 20}, {1, 0, 0, 1}, &window->Owner());
    Frame();
    auto screen = Screen();
    struct Case {
        int x, y;
        Pixel color;
    } cases[] = {{90, 130, black},  {110, 130, red},   {190, 130, red},
                 {210, 130, black},  // wide
                 {110, 160, black}, {160, 160, green}, {160, 180, {255, 255, 255, 255}},
                 {210, 160, black},  // the inner mask and what it holds
                 {60, 185, blue},   {290, 130, black}, {310, 130, red},
                 {399, 130, red},   {401, 130, black}};
    for (auto& c : cases) EXPECT_EQ(screen.At(c.x, c.y), c.color) << c.x << ", " << c.y;
}

// The counters tell how much work the frames did: an unchanged scene makes no meshes and joins
// nothing, a new text costs one mesh that is patched into the joined ones, and a move costs no
// mesh.
TEST_F(CanvasTest, OnlyWhatChangedIsMadeAgain) {
    Font* font = ChineseFont();
    std::vector<Text*> texts;
    for (int i = 0; i < 50; ++i) {
        // Pictures and texts alternate as siblings, but their rectangles don't overlap: they are
        // 14 wide at steps of 15, in two separate rows. Drawing the pictures together and then the
        // texts therefore looks the same, which is what lets two draws suffice at the end.
        Picture("picture", {float(i * 15), 100, 14, 30});
        texts.push_back(Box("text", {float(i * 15), 200, 14, 30})->AddComponent<Text>());
        texts.back()->SetFont(font), texts.back()->SetText("7");
    }
    // The first frames do the initial work; the counters are read after it, so that what follows
    // is measured alone.
    Frame(), Frame();
    auto before = ui.counters;
    for (int i = 0; i < 5; ++i) Frame();
    EXPECT_EQ(ui.counters.meshes, before.meshes);
    EXPECT_EQ(ui.counters.joins, before.joins);

    // The new text keeps the number of draws and their order, so the joined mesh is patched in
    // place instead of being joined again.
    texts[3]->SetText("8");
    Frame();
    EXPECT_EQ(ui.counters.meshes, before.meshes + 1);
    EXPECT_EQ(ui.counters.patches, before.patches + 1);
    EXPECT_EQ(ui.counters.joins, before.joins);
    texts[4]->GetTransform().SetLocalPosition(texts[4]->GetTransform().LocalPosition() + vec3(0, 50, 0));
    Frame();
    EXPECT_EQ(ui.counters.meshes, before.meshes + 1);
    // All fifty texts share one draw, and so do the pictures.
    EXPECT_EQ(ui.Elements(nullptr, {800, 600}).size(), 2u);
}

TEST_F(CanvasTest, ForgetsWhatIsDestroyedDeepAmongObjectsWithoutARectangle) {
    Image* picture = Picture("red", {100, 100, 100, 100}, {1, 0, 0, 1});
    // Made without the third argument, these have no rectangle. They lie between a drawn picture
    // and the object destroyed below, so the interface has to notice the loss through objects it
    // doesn't draw.
    SceneObject* deep = world.NewObject("inner", world.NewObject("outer", &picture->Owner()));
    deep = world.NewObject("innermost", deep);
    Frame();
    DestroyNow(deep);
    Frame();
    Transform& place = picture->GetTransform();
    place.SetLocalPosition(place.LocalPosition() + vec3(10, 0, 0));  // all below is placed again
    Frame();
    // The picture now covers x 110 to 210 and is hit once. An entry left over from the destroyed
    // object would have been visited while the move was passed down.
    EXPECT_EQ(HitsAt({170, 150}).size(), 1u);
}

TEST_F(CanvasTest, ALongCanvasLeavesTheOthersOnTheScreen) {
    Picture("red", {100, 100, 100, 100}, {1, 0, 0, 1});
    Frame();
    SceneObject* above = world.NewObject("Long", nullptr, true);
    above->AddComponent<Canvas>()->SetSortingOrder(1);
    // A single canvas with far more pictures than the other tests use. They lie on the same spot,
    // so one pixel tells whether the canvas was drawn at all, and red tells whether the canvas
    // below it survived.
    for (int i = 0; i < 2100; ++i) Picture("green", {300, 100, 100, 100}, {0, 1, 0, 1}, above);
    Frame();  // the very first with it
    EXPECT_EQ(Screen().At(150, 150), red);
    EXPECT_EQ(Screen().At(350, 150), green);
}

TEST_F(CanvasTest, TextsSurviveARebuiltGlyphTexture) {
    Font* font = ChineseFont();
    // Room for a few dozen characters of size 40: 256 x 256 is 65536 pixels, and one such
    // character takes about 1600.
    font->Glyphs().atlasLimit = 256;
    auto* text = Box("text", {100, 100, 200, 60})->AddComponent<Text>();
    text->SetFont(font), text->SetFontSize(40), text->SetText("永久");
    text->SetColor({1, 1, 1, 1});
    Frame();
    auto before = Screen();
    Save("before_rebuild");
    std::string others;
    for (char32_t c = 0x4E00; c < 0x4E00 + 400; ++c) AppendCodePoint(others, c);
    // Each of these characters takes 3 bytes in UTF-8, so 30 bytes are ten whole characters and no
    // cut falls inside one. The 400 characters need about ten times the room of the texture, while
    // the text itself isn't touched and has to find its glyphs again.
    for (size_t i = 0; i + 30 <= others.size(); i += 30) font->RequestCharacters(others.substr(i, 30), 40);
    Frame();
    Save("after_rebuild");
    EXPECT_TRUE(image::CompareTo(before, Screen()).same);
}

/// The texture hardly holds the characters on the screen. Beside them, in each frame: the same from one that holds all.
TEST_F(CanvasTest, ScreenAfterScreenOfNewCharactersIsReadable) {
    Font *tight = ChineseFont(), *roomy = ChineseFont();
    // A full screen is 20 lines of 15 characters of size 24, about 173000 of the 262144 pixels, so
    // the next screen doesn't fit beside the current one.
    tight->Glyphs().atlasLimit = 512;
    std::array<std::pair<Text*, Text*>, 20> lines;
    auto line = [&](float x, float y, Font* font) {
        auto* text = Box("line", {x, y, 400, 30})->AddComponent<Text>();
        text->SetFont(font), text->SetFontSize(24);
        return text;
    };
    for (size_t i = 0; i < lines.size(); ++i)
        lines[i] = {line(0, 30 * float(i), tight), line(400, 30 * float(i), roomy)};
    char32_t next = 0x4E00;
    for (int screen = 0; screen < 15; ++screen) {
        for (size_t i = 0; i < lines.size(); ++i) {
            // On these screens one line in four gets new text. The other fifteen keep theirs, so
            // their glyphs must stay right while others are replaced.
            if (screen % 3 == 1 && i % 4) continue;  // most stay as they are
            std::string text;
            // The counter runs on over lines and screens, so no character comes twice and none can
            // be served from an earlier screen.
            for (int c = 0; c < 15; ++c) AppendCodePoint(text, next++);
            lines[i].first->SetText(text), lines[i].second->SetText(text);
        }
        Frame();
        auto picture = Screen();
        int wrong = 0, lit = 0;
        for (int y = 0; y < 600; ++y)
            for (int x = 0; x < 400; ++x) {
                // The left half uses the tight texture and the right half the roomy one, with the
                // same text at the same height, so pixels 400 apart must be equal.
                wrong += picture.At(x, y) != picture.At(x + 400, y);
                lit += picture.At(x + 400, y)[0] > 128;
            }
        ASSERT_EQ(wrong, 0) << "on screen " << screen;
        // Two empty halves would be equal, too; this makes sure that there is writing to compare.
        ASSERT_GT(lit, 15000);
    }
}

TEST_F(CanvasTest, FilledImagesCoverTheirShare) {
    Image* image = Picture("clock", {0, 0, 200, 200}, {1, 1, 1, 1});
    image->SetType(ImageType::Filled);
    // Draws a frame and gives the lit part of the image's 200 x 200 = 40000 pixels.
    auto share = [&] {
        Frame();
        auto screen = Screen();
        int full = 0;
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 200; ++x) full += screen.At(x, y)[0] > 128;
        return float(full) / 40000;
    };
    for (auto method : {FillMethod::Horizontal, FillMethod::Vertical, FillMethod::Radial90, FillMethod::Radial180,
                        FillMethod::Radial360})
        for (int origin = 0; origin < 4; ++origin)
            for (bool clockwise : {false, true}) {
                SCOPED_TRACE(Print("{} from {} {}", int(method), origin, clockwise));
                image->SetFillMethod(method), image->SetFillOrigin(origin), image->SetFillClockwise(clockwise);
                image->SetFillAmount(0.5f);
                // The tolerance of 0.02 is 800 pixels, which leaves room for those cut by a
                // slanted edge.
                EXPECT_NEAR(share(), 0.5f, 0.02f);
            }
    // Not a number counts as empty, and infinity is limited to full.
    image->SetFillAmount(std::nanf(""));
    EXPECT_EQ(image->FillAmount(), 0);
    EXPECT_EQ(share(), 0);
    image->SetFillAmount(HUGE_VALF);
    EXPECT_EQ(share(), 1);
}

/// Puts its child onto its own first vertex, as texts with pictures between the words do.
struct ChildMover : MeshEffect {
    void ModifyMesh(UiMesh& mesh) override {
        // Runs while the mesh is being made, so the child moves after the frame has begun. Needs
        // at least one child and one vertex.
        Owner().Children()[0]->GetTransform().SetLocalPosition(mesh.Get(0).position);
    }
};
DESCRIBE(ChildMover) {
    type.Base<MeshEffect>();
}

// The height of 32 leaves 32 - 28 = 4 pixels between the two borders of 14. Squeezing 36 rows into
// them calls for a small mipmap, which would blur the two green columns; across, the borders keep
// their size and must stay sharp.
TEST_F(CanvasTest, SqueezedSlicedImagesKeepTheirEdges) {
    // Red with two columns of green at both sides, and nothing around.
    Texture* texture = Texture::Make(64, 64);
    texture->mipmaps = true;
    for (int y = 8; y < 56; ++y)
        for (int x = 8; x < 56; ++x) texture->SetPixel(x, y, x < 10 || x >= 54 ? Color{0, 1, 0, 1} : Color{1, 0, 0, 1});
    Sprite* sprite = Sprite::Whole(texture);
    sprite->border = vec4(14);
    Image* image = Picture("panel", {100, 100, 100, 32});  // 4 pixels for the middle's 36
    image->SetSprite(sprite), image->SetType(ImageType::Sliced);
    Frame();
    const auto screen = Screen();
    for (int y = 110; y < 122; ++y) {
        // Across, the left border is drawn one to one: pixel 107 is the empty column 7, 108 the
        // green column 8, 111 the red column 11. On the right, pixel 191 is column 55.
        EXPECT_EQ(screen.At(107, y), black) << y;
        EXPECT_EQ(screen.At(108, y), green) << y;
        EXPECT_EQ(screen.At(111, y), red) << y;
        EXPECT_EQ(screen.At(191, y), green) << y;
    }
}

TEST_F(CanvasTest, BeadsOnASqueezedEdgeStayApart) {
    Texture* texture = Texture::Make(128, 128);
    texture->mipmaps = true;
    for (int y = 0; y < 128; ++y)  // a bead every 8 pixels, 4 wide
        for (int x = 0; x < 128; ++x)
            texture->SetPixel(x, y, x < 8 && y % 8 < 4 ? Color{0, 1, 0, 1} : Color{1, 0, 0, 1});
    Sprite* sprite = Sprite::Whole(texture);
    sprite->border = vec4(16);
    // The image is as high as the texture at first. At a height of 72 the middle has 40 pixels for
    // its 12 beads, a little over 3 for each bead with its gap.
    Image* image = Picture("panel", {100, 100, 200, 128});
    image->SetSprite(sprite), image->SetType(ImageType::Sliced);
    for (float height : {128.0f, 120.0f, 104.0f, 80.0f, 72.0f}) {
        image->Rectangle().SetSize({200, height});
        Frame();
        Save(Print("beads {}", height));
        const auto screen = Screen();
        int beads = 0;
        // Counts the steps from dark to green going up column 3, one for each bead; beads that run
        // together would lower the count.
        for (int y = 1; y < 300; ++y) beads += screen.At(103, y)[1] > 127 && screen.At(103, y - 1)[1] <= 127;
        EXPECT_EQ(beads, 16) << height;
    }
}

TEST_F(CanvasTest, ADrawingInTheMiddleOfASqueezedSlicedImageStaysWhole) {
    Texture* texture = Texture::Make(64, 64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) texture->SetPixel(x, y, x > y ? Color{0, 1, 0, 1} : Color{1, 0, 0, 1});
    Sprite* sprite = Sprite::Whole(texture);
    sprite->border = vec4(8);
    Image* image = Picture("panel", {100, 100, 64, 40});  // 24 pixels for the middle's 48
    image->SetSprite(sprite), image->SetType(ImageType::Sliced);
    Frame();
    const auto screen = Screen();
    for (int y = 9; y < 31; ++y) {
        // Each pixel row of the middle covers two texture rows, and this is the upper one. For y =
        // 9 these are rows 10 and 11: column 12 is green in both, column 10 red in both, and
        // column 11 is mixed, so it isn't tested.
        const int edge = 8 + 2 * (y - 8) + 1;
        EXPECT_EQ(screen.At(100 + edge + 1, 100 + y), green) << y;
        EXPECT_EQ(screen.At(100 + edge - 1, 100 + y), red) << y;
    }
}

TEST_F(CanvasTest, WhatAMeshHookMovesIsSeenInTheSameFrame) {
    Image* owner = Picture("owner", {100, 100, 100, 100}, {1, 0, 0, 1});
    Picture("child", {0, 0, 20, 20}, {0, 1, 0, 1}, &owner->Owner());
    owner->Owner().AddComponent<ChildMover>();
    Frame();
    // The child is 20 wide and centred on the corner at (100, 200), so it covers 90 to 110 across
    // and 190 to 210 up.
    EXPECT_EQ(Screen().At(95, 205), green);  // over the upper left corner
    // The owner grows from its centre and now reaches from 50 to 250, so its corner, and the child
    // with it, rises by 50.
    owner->Rectangle().SetSizeDelta({100, 200});
    Frame();
    EXPECT_EQ(Screen().At(95, 255), green);
    EXPECT_EQ(Screen().At(95, 205), black);
}

TEST_F(CanvasTest, WhatLiesBelowNoCanvasIsToldOnce) {
    std::vector<std::string> lines;
    const int listener = AddLogListener([&](const LogLine& line) { lines.push_back(line.text); });
    Picture("seen", {100, 100, 100, 100});
    for (const char* name : {"sign", "other"}) world.NewObject(name)->AddComponent<Text>()->SetText("To the mill");
    Frame(), Frame();
    // The listener writes into a local vector and must go before that does.
    RemoveLogListener(listener);
    // Two texts lie outside a canvas during two frames, yet one line is expected, which names the
    // first of them. Nothing may be logged about the picture that has a canvas.
    EXPECT_THAT(lines, ElementsAre(testing::StartsWith("sign:engine.Text isn't drawn: no canvas")));
}

TEST_F(CanvasTest, CamerasDrawTheirCanvases) {
    auto* camera = world.NewObject("Camera", root)->AddComponent<Camera>();
    camera->orthographic = true;
    camera->clear = CameraClear::SolidColor;
    camera->background = {0, 0, 1, 1};
    camera->GetTransform().SetLocalPosition({0, 0, -100});
    canvas->SetMode(RenderMode::Camera);
    canvas->SetWorldCamera(camera);
    Font* font = ChineseFont();
    Picture("below", {100, 100, 200, 200}, {1, 0, 0, 1});
    auto* text = Box("text", {100, 100, 200, 200})->AddComponent<Text>();
    text->SetFont(font), text->SetFontSize(200), text->SetText("口"), text->SetAlignment(TextAnchor::MiddleCenter);
    Image* window = Picture("window", {250, 100, 100, 100}, {0, 1, 0, 1});
    window->Owner().AddComponent<RectMask>();
    Picture("cut", {0, 50, 300, 20}, {1, 1, 0, 1}, &window->Owner());
    Frame(), Frame();
    Save("camera_canvas");
    auto screen = Screen();
    struct Case {
        int x, y;
        Pixel color;
    } cases[] = {{50, 50, blue}, {105, 295, red}, {260, 120, green}, {340, 160, {255, 255, 0, 255}}, {360, 160, blue}};
    for (auto& c : cases)
        for (int part = 0; part < 3; ++part)
            EXPECT_NEAR(screen.At(c.x, c.y)[size_t(part)], c.color[size_t(part)], 3) << c.x << ", " << c.y;
}
}  // namespace engine
