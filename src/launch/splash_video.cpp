/*
 * Shows the splash picture and an animation before the scene "init" is loaded. A coroutine first
 * reads a small configuration from the package, which can make it wait for Android or skip the
 * splash. The two Android notices change the same wait flag from outside, and the end notice is
 * remembered, so it holds even if it comes before the configuration is read. Problems with the
 * configuration or the pictures are logged and passed over, so they don't keep the game from
 * starting.
 */
#include "launch/splash_video.h"

#include "core/utility/putil_state.h"
#include "engine/animation/clip_player.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/http/http.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "engine/ui/image.h"

using engine::Http;
using engine::HttpRequest;
using engine::Seconds;

static const char* TrueOrFalse(bool value) {
    return value ? "True" : "False";
}

void SplashVideo::WhenCreated() {
    StartRoutine(playMovice());
}

void SplashVideo::AndroidNotifyStartWait() {
    engine::Log("收到 Android 等待通知");
    needWaitAndroid = true;
}
void SplashVideo::AndroidNotifyEndWait() {
    engine::Log("收到 Android 不等待通知");
    // Remembered separately because CheckConfig may finish later and set needWaitAndroid again
    // from the file.
    isAndroidNoticeNoWait = true;
    needWaitAndroid = false;
}

engine::Texture* SplashVideo::LoadImage(const std::string& path) {
    // Both failures, an unreadable file and undecodable bytes, are thrown with the path, so the
    // caller can fall back. The caller has to destroy the texture it gets.
    auto bytes = engine::ReadForScripts(path);
    if (!bytes) throw std::runtime_error(engine::Print("{} can't be read", path));
    std::string error;
    engine::Texture* picture = engine::Texture::FromPicture(*bytes, error);
    if (!picture) throw std::runtime_error(engine::Print("{}: {}", path, error));
    return picture;
}

engine::Routine SplashVideo::CheckConfig() {
    HttpRequest request("file://" + engine::TheFolders().package + "/myConfigInfo.json");
    auto read = Http::Send(request);
    auto isRead = [&read] { return read->IsDone(); };
    co_await engine::Until(isRead);
    std::string problem;
    if (!read->Error().empty()) {
        problem = "读取配置失败 (文件可能不存在或权限问题): " + read->Error();
    } else if (read->Body().empty()) {
        problem = "配置文件内容为空";
    } else {
        try {
            engine::Json config = engine::Json::Parse(read->Body(), "myConfigInfo.json");
            ZQ::Utility::PUtilState::myConfigInfoString = read->Body();
            // Assigned only after parsing has succeeded, so after a failure myConfigInfo stays
            // empty and playMovice doesn't skip the splash.
            myConfigInfo = Config{config["waitAndroid"].Bool(), config["jumpSplash"].Bool()};
            needWaitAndroid = myConfigInfo->waitAndroid;
            engine::Log("读取配置成功: {}", TrueOrFalse(needWaitAndroid));
            engine::Log("myConfigInfo: {}", read->Body());
        } catch (const engine::JsonError& error) {
            problem = std::string("读取配置失败: ") + error.what();
        }
    }
    // Without a usable configuration there is no wait, since the loop in playMovice has no time
    // limit.
    if (!problem.empty()) {
        engine::Warn("{}", problem);
        needWaitAndroid = false;
    }
    // Comes last so that an earlier end notice wins over waitAndroid in the file.
    if (isAndroidNoticeNoWait) {
        needWaitAndroid = false;
        engine::Log("android已通知结束不等待状态");
    }
}

engine::Routine SplashVideo::playMovice() {
    co_await CheckConfig();
    engine::Log("是否等待{}", TrueOrFalse(needWaitAndroid));
    while (needWaitAndroid) co_await engine::NextFrame();
    engine::Log("结束等待");
    if (myConfigInfo && myConfigInfo->jumpSplash) {
        engine::Log("跳过闪屏直接进入init");
        GetWorld().LoadScene("init");
        co_return;
    }

    engine::Texture* picture = nullptr;
    // A downloaded picture takes precedence over the one in the package. If neither can be loaded,
    // picture stays null and only the animation is played.
    std::string downloaded = engine::TheFolders().data + "/STAB/bundles/gameSplash_remote.jpg";
    if (engine::FileExists(downloaded)) {
        try {
            picture = LoadImage(downloaded);
        } catch (const std::exception& error) {
            engine::Warn("{}; the built-in picture is shown", error.what());  // else no start would get past here
        }
    }
    if (!picture) {
        try {
            picture = LoadImage(engine::TheFolders().package + "/sp_an.jpg");
        } catch (const std::exception& error) {
            engine::Log("{}", error.what());
        }
    }

    engine::SceneObject* image = GetWorld().Find("Canvas");
    if (image) image = image->Find("ImageSplash");
    auto* shown = image ? image->GetComponent<engine::Image>() : nullptr;
    if (picture && image) {
        // The object may be destroyed during the second of waiting, so it is held by a reference
        // that can be checked afterwards.
        engine::Ref<engine::SceneObject> splash = image;
        engine::Ref<engine::Texture> texture = picture;
        engine::Ref<engine::Sprite> sprite = engine::Sprite::Whole(picture, engine::vec2(10));
        if (shown) shown->SetSprite(sprite.Get());
        image->SetActive(true);
        co_await Seconds(1);
        if (splash) splash->SetActive(false);
        // The sprite goes before the texture it was made from.
        DestroyNow(sprite.Get()), DestroyNow(texture.Get());  // they aren't shown again
    }
    if (auto* clips = Owner().GetComponent<engine::ClipPlayer>()) clips->Play();
    // Gives the animation two seconds; the scene changes then, whether or not a clip player was
    // found.
    co_await Seconds(2);
    GetWorld().LoadScene("init");
}

DESCRIBE(SplashVideo) {
    type.Base<engine::Component>();
    type.Summary("The splash screen.");
    type.Methods<&SplashVideo::AndroidNotifyStartWait, &SplashVideo::AndroidNotifyEndWait>();
}
