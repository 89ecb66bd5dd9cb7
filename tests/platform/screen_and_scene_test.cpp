/*
 * Tests the game manager where it touches the screen, the scene, the phone and the web. The
 * fixture starts from empty preferences and makes the manager only on request, because some tests
 * must store preferences or prepare the phone before it starts. Pictures are checked by reading
 * pixels back, reports by the server's log, and scene changes by the components they leave behind.
 * Work that takes several frames is driven by Frames or, when requests are involved, by Arrive.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/resources_manager.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "core/utility/putil_state.h"
#include "core/utility/settings.h"
#include "engine/base/files.h"
#include "engine/content/bundle_builder.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/http/http.h"
#include "engine/phone/phone.h"
#include "engine/physics/collider.h"
#include "engine/script/describe.h"
#include "platform/game_manager.h"
#include "scene/scene_records.h"
#include "support/game_test.h"
#include "support/http_server.h"

namespace ZQ::Mgr {
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using Utility::PrefsUtil;

// A page that asks for the one message sent after a screen capture and keeps its answers in order,
// true for a saved picture and false for a refused one.
class CaptureListener : public Core::UIPage {
public:
    std::vector<bool> heard;
    std::vector<std::string> messages() override { return {"CAPTURE_SCREEN_CALL_BACK"}; }
    void OnMessage(Core::IMessage& message) override { heard.push_back(message.body().Bool()); }
};
DESCRIBE(CaptureListener) {
    type.Base<Core::UIPage>();
}

struct ScreenAndSceneTest : testing::Test {
    ScreenAndSceneTest() { engine::ThePreferences().DeleteAll(); }
    GameManager& Manager() { return dynamic_cast<GameManager&>(*game.Add("ZQ.Mgr.GameManager")); }
    // Turns frames until no request was open before them or is open after them, so that a retry or
    // a follow-up request is waited for too.
    void Arrive() {
        for (bool open = true; open;) {
            open = engine::Http::Open() > 0;
            engine::Http::Collect();
            game.Frames(2);
            open |= engine::Http::Open() > 0;
        }
    }
    GameTest game;
};

TEST_F(ScreenAndSceneTest, ThePictureGetsSmaller) {
    auto& graphics = game.world.Get<engine::Graphics>();
    graphics.SetSize(1920, 1080);
    auto& manager = Manager();
    manager.SetScreenScale(75);
    // 75 percent of 1920 x 1080 is 1440 x 810.
    EXPECT_EQ(graphics.Width(), 1440);
    EXPECT_EQ(graphics.Height(), 810);
    // Scales out of range must change neither the screen nor the stored value, which would
    // otherwise come back at the next start.
    for (int scale : {0, -5, 2000000}) manager.SetScreenScale(scale);
    EXPECT_EQ(PrefsUtil::GetInt("_SCREEN_SCALE"), 75);
    manager.SetScreenScale(100);
    // The scale applies to the size the screen had at first, not to the current one: 100 percent
    // of 1440 would never lead back to 1920.
    EXPECT_EQ(graphics.Width(), 1920);
    manager.SetResolution(0.5f);  // without a main camera
    EXPECT_EQ(graphics.Width(), 1920);
    // Without a main camera this call has nothing to work on and must simply return.
    manager.BlitFrameBuffer(10, 10);
    game.world.NewObject("Camera")->AddComponent<engine::Camera>()->Owner().tag = "MainCamera";
    manager.SetResolution(0.5f);
    EXPECT_EQ(graphics.Width(), 960);
    manager.BlitFrameBuffer(10, 10);
    // A mask of -1 has every bit set, so the camera still draws all layers after the copy.
    EXPECT_EQ(manager.camera->cullingMask, -1);
    EXPECT_EQ(manager.camera->farPlane, 1000);
}

TEST_F(ScreenAndSceneTest, TheAlbumGetsWhatIsOnTheScreen) {
    game.world.Get<engine::Graphics>().SetSize(64, 32);
    auto* listener = game.world.NewObject("Listener")->AddComponent<CaptureListener>();
    auto* camera = game.world.NewObject("Camera")->AddComponent<engine::Camera>();
    camera->clear = engine::CameraClear::SolidColor, camera->background = {1, 0, 0, 1};
    auto& manager = Manager();
    // Draws the red background once before the capture is asked for.
    game.Frames(1);
    manager.CaptureScreenAndSaveToAlbum("town");
    game.Frames(2);
    const std::string album = game.world.Get<engine::Phone>().PicturesFolder();
    const auto files = engine::ListFiles(album);
    ASSERT_EQ(files.size(), 1u);
    // The name serves twice, as the folder and as the start of the file name, and digits follow it
    // to keep pictures apart.
    EXPECT_THAT(files[0], testing::MatchesRegex("town/town_[0-9]+\\.png"));
    const auto picture = engine::image::Load(album + "/" + files[0]);
    EXPECT_EQ(picture.width, 64);
    // The clear color {1, 0, 0, 1} becomes 255, 0, 0, 255 in the stored picture.
    EXPECT_EQ(picture.At(5, 5), (std::array<uint8_t, 4>{255, 0, 0, 255}));
    // A name that leads out of the album is refused, and the listener must hear of it as false.
    // The empty name that follows is accepted and gives a file name of just an underscore and
    // digits.
    manager.CaptureScreenAndSaveToAlbum("../out");
    game.Frames(2);
    manager.CaptureScreenAndSaveToAlbum("");
    game.Frames(2);
    EXPECT_THAT(listener->heard, ElementsAre(true, false, true));
    EXPECT_THAT(engine::ListFiles(album, false), Contains(testing::MatchesRegex("_[0-9]+\\.png")));
}

TEST_F(ScreenAndSceneTest, PicturesComeFromTheWeb) {
    HttpServer server;
    // Two pixels of four bytes each make the 8 bytes.
    const auto png = engine::image::Picture{2, 1, std::vector<uint8_t>(8, 255)}.Png();
    server.Script("/face.png", {.body = std::string(png.begin(), png.end())});
    auto& manager = Manager();
    std::vector<int> widths;
    // The action is called for a failed download too, then with a null picture, which is noted
    // here as width 0.
    auto take = [&](engine::Texture* picture) { widths.push_back(picture ? picture->Width() : 0); };
    for (const char* path : {"/face.png", "/none.png"}) {
        manager.VrakLoadHttpsPicture(server.Address() + path, ScreenCapture::TakePicture(take));
        Arrive();
    }
    EXPECT_THAT(widths, ElementsAre(2, 0));
}

TEST_F(ScreenAndSceneTest, StoredReportsGoOutAtEachStart) {
    HttpServer server;
    server.Script("/report", {.body = ""});
    server.Script("/busy", {.status = 503, .body = ""});
    // Entries are separated by a bar and their parts by an underscore. This has to be stored
    // before the manager is made, as the reports go out when it starts.
    PrefsUtil::SetString(
        "save_event_tracking",
        Utility::Format("url={0}/report_flag=2_type=7_name=你好&co|url={0}/report_flag=x_type=1|flag=3_type=3|"
                        "url={0}/busy_flag=4_type=4|url={0}/report?a=b_flag=5_type=5",
                        server.Address()));
    // The first launch of an installation would forget all preferences meanwhile.
    game.world.Get<engine::Phone>().Load(
        engine::Json::Parse(R"({"later": {"initSDK": {"method": "OnFunc_SDKInit", "after": 1000}}})", "phone"),
        "phone");
    Manager();
    Arrive();
    const auto log = server.Log();
    // Of the five entries only two lead to a request; an entry that can't be used must not keep
    // the others from being sent.
    ASSERT_EQ(log.size(), 2u);
    // The name is sent as escaped UTF-8 and its & as %26, since a bare & would begin a new field.
    // The bag and edition fields are added by the client.
    EXPECT_EQ(log[0].body, "name=%E4%BD%A0%E5%A5%BD%26co&bag=client.sample&edition=1.0.0");
    // The mark's key is built from flag 2 and type 7. The entry for /busy, whose answer is 503,
    // gets no such mark.
    EXPECT_EQ(PrefsUtil::GetInt("event_tracking_2_7"), 1);
    EXPECT_EQ(PrefsUtil::GetInt("event_tracking_4_4"), 0);
}

TEST_F(ScreenAndSceneTest, AReportIsTriedFourTimes) {
    HttpServer server;
    server.Script("/oper", {.status = 500, .body = ""});
    auto& manager = Manager();
    manager.SetUpLoadSomeInfo(13, "a&b", 1, 11, 2);
    // The two routines differ only in their second argument. Together they may make no more than
    // four requests, although the server fails each time.
    manager.StartRoutine(manager.StartUpload(server.Address() + "/oper?x=1", 1, 5, 1));
    manager.StartRoutine(manager.StartUpload(server.Address() + "/oper?x=1", 2, 5, 1));
    Arrive();
    const auto log = server.Log();
    ASSERT_EQ(log.size(), 4u);
    // The address already has a query, so the fields follow with & and not with a second question
    // mark. The user a&b is escaped to a%26b to stay one value.
    EXPECT_EQ(
        log[0].target,
        "/oper?x=1&operId=13&platformID=2&buriedId=5&signUp=client.sample&Version=1.0.0&userId=a%26b&serverid=11");
}

TEST_F(ScreenAndSceneTest, AScenesLightIsReplaced) {
    auto& manager = Manager();
    // The innermost call runs first, which gives the path root/light/mainlight, with the sun below
    // it.
    auto* lights = game.world.NewObject("mainlight", game.world.NewObject("light", game.world.NewObject("root")));
    auto* sun = game.world.NewObject("sun", lights)->AddComponent<engine::Light>();
    TemplateLightmapData data;
    // The sun is matched by its name. No object is called moon, so that entry has to be passed
    // over without harm.
    data.directLightDatas = {{.name = "sun", .color = {1, 0, 0, 1}, .intensity = 3}, {.name = "moon"}};
    data.lightSettingData.fog = true;
    data.lightSettingData.ambientSkyColor = {0, 0, 1, 1};
    manager.UpdateLightmaps(nullptr, "town", &data);
    EXPECT_EQ(sun->intensity, 3);
    EXPECT_TRUE(engine::RenderSettings::Current().fog);
    EXPECT_EQ(engine::RenderSettings::Current().ambientSky.b, 1);
    // An empty or unknown scene name is answered with false instead of an exception.
    EXPECT_FALSE(manager.SetActiveScene(""));
    EXPECT_FALSE(manager.SetActiveScene("nowhere"));
}

TEST_F(ScreenAndSceneTest, AnotherSetOfBakedLightIsSeen) {
    const std::string content = game.folder.path + "/content";
    engine::TheFolders().package = game.folder.path + "/package";
    // The asset gives only the picture's file name; its folder has to be worked out from the name
    // cellar when the light is set.
    engine::WriteFile(content + "/scene/level/cellar/cellar_lightmap.asset",
                      R"({"type": "TemplateLightmapData", "lightMapPathes": ["Lightmap-0_comp_light.png"]})");
    const engine::image::Picture red{2, 2, {255, 0, 0, 255, 255, 0, 0, 255, 255, 0, 0, 255, 255, 0, 0, 255}};
    const auto png = red.Png();
    engine::WriteFile(content + "/level/cellar/cellar/Lightmap-0_comp_light.png", std::string(png.begin(), png.end()));
    // The package must be built before the resources manager starts, because it reads from there.
    ASSERT_THAT(engine::BuildPackage(content, engine::TheFolders().package).errors, testing::IsEmpty());
    auto* resources = dynamic_cast<ResourcesManager*>(game.Add("ZQ.Mgr.ResourcesManager"));
    game.StartScripts();
    resources->InitResourcesManager();

    auto& graphics = game.world.Get<engine::Graphics>();
    graphics.SetSize(32, 32);
    auto* camera = game.world.NewObject("Camera")->AddComponent<engine::Camera>();
    camera->clear = engine::CameraClear::SolidColor, camera->background = {0, 0, 0, 1};
    engine::MeshData wall;
    // The wall is 10 units wide and high and stands 3 units in front of the camera, so it covers
    // the middle of the picture. Its two triangles share the diagonal from corner 0 to corner 2.
    wall.positions = {{-5, -5, 0}, {-5, 5, 0}, {5, 5, 0}, {5, -5, 0}};
    wall.normals.assign(4, {0, 0, -1});
    wall.uv0 = wall.uv1 = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    wall.indices = {0, 1, 2, 0, 2, 3};
    auto* renderer = game.world.NewObject("Wall")->AddComponent<engine::MeshRenderer>();
    renderer->GetTransform().SetPosition({0, 0, 3});
    renderer->SetMesh(engine::Mesh::Make("wall", wall));
    renderer->SetSharedMaterial(engine::Material::Make("Kalvo/Standard/SimplePBR"));
    renderer->lightmapIndex = 0;
    // One empty entry gives the wall's lightmap index 0 something to point to until the real light
    // is set.
    engine::RenderSettings::Current().lightmaps = {{}};
    // Draws a new frame each time, so that the pixel shows the current light and not the last
    // picture.
    auto middle = [&] {
        game.Frames(1);
        return engine::image::Picture{32, 32, graphics.ReadScreen()}.At(16, 16);
    };
    const auto before = middle();
    game.world.NewObject("root");
    Manager().SetLightMap("cellar");
    const auto after = middle();
    // Red must stand out clearly only after the change. The wide margins leave room for shading
    // and rounding.
    EXPECT_GT(after[0], after[1] + 60);
    EXPECT_LT(before[0], before[1] + 10);
}

TEST_F(ScreenAndSceneTest, CollidersCanBeSeen) {
    auto& manager = Manager();
    auto* wall = game.world.NewObject("Wall");
    wall->tag = "Collider";
    wall->GetTransform().SetPosition({5, 0, 0});
    wall->AddComponent<engine::BoxCollider>()->SetSize({2, 4, 6});
    auto* below = game.world.NewObject("Below", wall);
    manager.ShowColliderInScene(true);
    auto* renderer = wall->GetComponent<engine::MeshRenderer>();
    ASSERT_TRUE(renderer && renderer->GetMesh());
    // The shown box has the collider's own size, wherever the wall stands.
    EXPECT_EQ(renderer->GetBounds().Size(), engine::vec3(2, 4, 6));
    // The child has neither the tag nor a collider, yet it is shown along with its parent.
    EXPECT_TRUE(below->GetComponent<engine::MeshRenderer>());
    manager.ShowColliderInScene(false);
    // Hiding only switches the renderer off; the component stays on the wall.
    EXPECT_FALSE(renderer->Enabled());
}

TEST_F(ScreenAndSceneTest, APersonAnswersThePhone) {
    auto& phone = game.world.Get<engine::Phone>();
    // With a person at the phone, calls wait as questions until Decide answers them.
    phone.SetPerson(true);
    GameManager::platFormID = 3;
    auto& manager = Manager();
    manager.OnLoginByPlatform("");
    phone.Call("BraskSDKPay", {"6", "", "item", "Sword"});
    ASSERT_EQ(phone.Questions().size(), 2u);
    // A question shows the call with its arguments in quotes and in order, the empty one included.
    EXPECT_EQ(phone.Questions()[1].Text(), "BraskSDKPay(\"6\", \"\", \"item\", \"Sword\")");
    phone.Decide(false), phone.Decide(true), phone.Decide(true);
    EXPECT_TRUE(phone.Questions().empty());
}
}  // namespace ZQ::Mgr
