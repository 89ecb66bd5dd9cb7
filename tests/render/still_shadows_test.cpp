/*
 * Both tests build one small sunlit scene, let it rest until its shadows come from the kept map,
 * then change something and watch the next frames. One compares pixels from before and after a
 * rest; the other counts the lines of a recording device, since a needless redraw can't be seen in
 * a picture.
 */
#include "render_test.h"

/// What stands still throws its shadow from a map that is kept, and is drawn again only when it has to be.
namespace engine {
namespace {
class StillShadows : public RenderTest {
protected:
    MeshRenderer* box = nullptr;
    Camera* camera = nullptr;
    // Not done in a constructor, because a test that records has to open its device first. The two
    // pointers are null until then.
    void Build() {
        camera = AddCamera("camera");
        camera->GetTransform().SetPosition({0, 3, -6}), camera->GetTransform().SetEuler({25, 0, 0});
        AddSun();
        Add("floor", Box(), Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR"), {0, -0.5f, 0}, {20, 1, 20});
        box = Add("box", Box(), Paint({1, 1, 1, 1}, -1, "Kalvo/Standard/SimplePBR"), {0, 0.5f, 0});
    }
    // By default half a second of frames, enough for things to count as still.
    void Rest(int frames = 25) {
        for (int i = 0; i < frames; ++i) world.Frame(0.02);
    }
};

TEST_F(StillShadows, LookLikeThoseThatAreDrawnEachFrame) {
    Build();
    // The cases run in this order on one scene, and each starts from what the one before left: "on
    // again" undoes the two changes above it.
    struct Case {
        const char* name;
        std::function<void()> change;
    } cases[] = {{"at rest", [] {}},
                 {"the box moved",
                  [&] {
                      box->GetTransform().SetPosition({1.5f, 0.5f, -1});
                  }},
                 {"another mesh", [&] { box->SetMesh(Square()); }},
                 {"its shadow off", [&] { box->castShadows = false; }},
                 {"on again", [&] { box->castShadows = true, box->SetMesh(Box()); }},
                 {"the camera far away and back",
                  [&] {
                      // Two frames far away, so the shadows are really made for that place before
                      // the camera returns, and not quite to where it was.
                      camera->GetTransform().SetPosition({60, 3, -6}), Rest(2);
                      camera->GetTransform().SetPosition({0.5f, 3, -6});
                  }},
                 {"destroyed", [&] { Destroy(&box->Owner()); }}};
    for (auto& c : cases) {
        Rest();
        c.change();
        // Taken in the first frame after the change. The second picture follows a rest, when the
        // map has been kept again, and must look the same.
        auto moving = Shoot();
        Rest();
        auto still = Shoot();
        // A kept cascade may lie half a texel beside a new one.
        EXPECT_LT(image::CompareTo(moving, still, 40).differing, 40) << c.name;
    }
}

TEST_F(StillShadows, AreDrawnOnce) {
    Record();
    Build();
    Rest();
    // `Trace` runs a frame of its own, and in it no caster may be drawn.
    EXPECT_THAT(Trace({"draw \"Kalvo/Standard/SimplePBR ShadowCaster"}), testing::IsEmpty());
    camera->GetTransform().SetPosition({0.1f, 3, -6});
    EXPECT_THAT(Trace({"draw \"Kalvo/Standard/SimplePBR ShadowCaster"}), testing::IsEmpty()) << "within its margin";
    // The kept map still holds the box at its old place, so it has to be drawn once more without
    // it. The frame after that leaves it alone.
    box->GetTransform().SetPosition({0, 0.6f, 0});
    EXPECT_THAT(Trace({"target none depth _MainLightShadowmapTexture"}), testing::SizeIs(1)) << "it left the kept map";
    EXPECT_THAT(Trace({"target none depth _MainLightShadowmapTexture"}), testing::IsEmpty());
    // The floor stays in the kept map; only what moved is drawn again each frame.
    EXPECT_THAT(Trace({"draw \"Kalvo/Standard/SimplePBR ShadowCaster"}), testing::SizeIs(1)) << "the box alone";
}
}  // namespace
}  // namespace engine
