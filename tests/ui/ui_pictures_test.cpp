#include "assets/asset_manager.h"
#include "engine/graphics/device/image.h"
#include "support/http_server.h"
#include "ui/ui_manager_test.h"

namespace ZQ::Mgr {
namespace image = engine::image;

class UIPicturesTest : public UIManagerTest {
protected:
    UIPicturesTest() {
        image::Picture red{4, 2, std::vector<uint8_t>(32, 255)};
        std::string content = game.folder.path + "/content/";
        auto png = red.Png();
        for (const char* file : {"gui/atlas/main_atlas/1001.png", "gui/images/bg/login.png"})
            engine::WriteFile(content + file, {reinterpret_cast<const char*>(png.data()), png.size()});
        engine::BuildPackage(content, engine::TheFolders().package);
        AppFacade::resManager()->InitResourcesManager();
    }
    template <class T>
    T* Show(const char* name) {
        return game.world.NewObject(name, &ui->uiRootCanvas()->Owner(), true)->AddComponent<T>();
    }
    static std::string Wanted(engine::Component& target) {
        return target.Owner().GetComponent<Framework::AssetLoader>()->request->path();
    }
};

TEST_F(UIPicturesTest, SpritesReachTheirPictures) {
    auto *icon = Show<engine::Image>("Icon"), *back = Show<engine::Image>("Back");
    auto* raw = Show<engine::RawImage>("Raw");
    game.Lua().DoString(R"(
        local ui, root = ZQ.AppFacade.uiManager, ZQ.AppFacade.uiManager.uiRootCanvas.object
        ui:LoadSprite(root:Find("Icon"):GetComponent(engine.Image), "main_atlas", 1001, -1)
        ui:LoadImage(root:Find("Back"):GetComponent(engine.Image), "bg", "login", -1)
        ui:LoadSpriteAsync(root:Find("Raw"):GetComponent(engine.RawImage), "main_atlas", "1001", -1, true))");
    EXPECT_EQ(Wanted(*icon), "GUI/atlas/main_atlas:1001");
    EXPECT_EQ(Wanted(*back), "GUI/images/bg/login.png:login");
    EXPECT_TRUE(icon->GetSprite() && back->GetSprite());
    Settle();
    ASSERT_TRUE(raw->GetTexture());
    EXPECT_EQ(raw->Owner().Rectangle()->Size(), engine::vec2(4, 2));
    // The first request on an object decides about the size, and a picture that is gone hinders no other request.
    ui->LoadSpriteAsync(*icon, "main_atlas", "1001", -1, true);
    ui->LoadSpriteAsync(*back, "main_atlas", "1001", -1, true);
    DestroyNow(back);
    Settle();
    EXPECT_EQ(icon->Owner().Rectangle()->Size(), engine::vec2(100));

    auto* sprite = ui->TextureFromColorMap({{1, 0, 0, 1}, {0, 1, 0, 1}}, 1, 2);
    EXPECT_EQ(sprite->texture->GetPixel(0, 1), (engine::Color{0, 1, 0, 1}));
    EXPECT_EQ(sprite->pivot, engine::vec2(0));
    EXPECT_THROW(ui->TextureFromColorMap({{1, 0, 0, 1}}, 100000, 100000), engine::ScriptError);
}

TEST_F(UIPicturesTest, PictureFilesStayInTheirFolders) {
    std::string common = engine::TheFolders().data + "/Common/";
    game.Lua().DoString(R"(
        shots = {}
        ZQ.AppFacade.instance:RegisterLuaCommand({ "SCREEN_SHOOT_SUCCESS" })
        function zq.onMessageOld(name, body) if type(body) == "table" then shots[#shots + 1] = table.concat(body, "|") end end)");
    for (const char* name : {"../out", "a/b", "a\\b", "a\nb"})
        ui->ScreenShoot(name, ""), ui->GetSpriteReqAndSave("bg", name, Show<engine::RawImage>("x"));
    game.Frames(2);
    EXPECT_EQ(game.Logged().size(), 8u);
    EXPECT_THAT(engine::ListFiles(engine::TheFolders().data), testing::Not(testing::Contains(HasSubstr(".png"))));

    ui->ScreenShoot("town", "share"), ui->ScreenShoot("", "");
    game.Frames(1);
    EXPECT_EQ(game.Lua().DoString("return shots[1]")[0].Text(), common + "ScreenShoot|town.png|share");
    EXPECT_THAT(engine::ListFiles(common + "ScreenShoot"),
                ElementsAre(testing::MatchesRegex("lumbrastel1[0-9]+.png"), "town.png"));
    EXPECT_EQ(image::Load(common + "ScreenShoot/town.png").width, 1334);

    // Shared pictures are kept in files; a damaged one is made again.
    auto* raw = Show<engine::RawImage>("Shared");
    std::string file = common + "BigImgShare/login.png";
    ui->GetSpriteReqAndSave("bg", "login", raw);
    EXPECT_EQ(image::Load(file).width, 4);
    engine::Texture* fromBundle = raw->GetTexture();
    ui->GetSpriteReqAndSave("bg", "login", raw);
    EXPECT_NE(raw->GetTexture(), fromBundle);
    engine::WriteFile(file, "half a pict");
    ui->GetSpriteReqAndSave("bg", "login", raw);
    EXPECT_EQ(raw->GetTexture(), fromBundle);
    EXPECT_EQ(image::Load(file).width, 4);
}

TEST_F(UIPicturesTest, PostsTellTheAnswerAndNoSecrets) {
    HttpServer server;
    server.Script("/token", {.status = 500, .body = "secret-answer"});
    std::string answer;
    ui->SendPostToToken("", "{}", [&](std::string) { FAIL(); });
    ui->SendPostToToken(server.Address() + "/token?key=secret-key", "{\"a\": 1}",
                        [&](std::string text) { answer = text; });
    for (int i = 0; i < 500 && answer.empty(); ++i)
        game.Frames(1, 0), std::this_thread::sleep_for(std::chrono::milliseconds(2));
    EXPECT_EQ(answer, "secret-answer");
    ASSERT_EQ(server.Log().size(), 1u);
    EXPECT_EQ(server.Log()[0].Header("Content-Type") + server.Log()[0].body, "application/json{\"a\": 1}");
    auto lines = game.Logged(engine::LogLevel::Info);
    EXPECT_THAT(lines, testing::Contains(HasSubstr("500")));
    EXPECT_THAT(lines, testing::Not(testing::Contains(HasSubstr("secret"))));
}
}  // namespace ZQ::Mgr
