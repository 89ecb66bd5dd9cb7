#include "platform/screen_capture.h"

#include <cerrno>
#include <cmath>
#include <cstring>
#include <ctime>

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/game_log.h"
#include "core/utility/format.h"
#include "core/utility/prefs_util.h"
#include "engine/base/files.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/http/http.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "platform/game_manager.h"

namespace ZQ::Mgr {
using engine::Graphics;
using engine::Texture;
using Utility::Format;
using Utility::GameLog;
using Utility::PrefsUtil;

// --- size -----------------------------------------------------------------------------------------------------------

static bool SetSizeBy(double rate) {
    constexpr double largest = 16384;  // a side of a texture
    const double width = std::round(ScreenCapture::originScreenWidth * rate);
    const double height = std::round(ScreenCapture::originScreenHeight * rate);
    if (!(width >= 1 && height >= 1 && width <= largest && height <= largest)) return false;
    Graphics::Current().SetSize(int(width), int(height));
    return true;
}

void ScreenCapture::InitScreenScale() {
    auto& graphics = Graphics::Current();
    Const::GameConst::originScreenWidth = originScreenWidth = graphics.Width();
    Const::GameConst::originScreenHeight = originScreenHeight = graphics.Height();
    screenScale = PrefsUtil::GetInt("_SCREEN_SCALE", 100);
    if (screenScale <= 0) screenScale = 100;
}

void ScreenCapture::SetScreenScale(int32_t scale) {
    if (!SetSizeBy(scale * 0.01)) return GameLog::LogError(Format("the screen has no scale {0}", scale));
    screenScale = scale;
    PrefsUtil::SetInt("_SCREEN_SCALE", scale);
}

void ScreenCapture::SetResolution(float scaleRate) {
    camera = engine::Camera::Main();
    if (camera && !SetSizeBy(double(scaleRate))) GameLog::LogError(Format("the screen has no scale {0}", scaleRate));
}

void ScreenCapture::BlitFrameBuffer(int32_t w, int32_t h) {
    if (!camera) return GameLog::LogError("BlitFrameBuffer: SetResolution has found no camera yet");
    if (w < 1 || h < 1 || w > 16384 || h > 16384) return GameLog::LogError(Format("no picture is {0} x {1}", w, h));
    const int mask = camera->cullingMask;
    const float distance = camera->farPlane;
    const auto target = camera->target;
    Texture* picture = Texture::MakeTarget({.width = w, .height = h, .name = "blit"});
    camera->cullingMask = 0, camera->farPlane = 5, camera->target = picture;
    camera->Render();
    camera->cullingMask = mask, camera->farPlane = distance, camera->target = target;
    Destroy(picture);
}

engine::Routine ScreenCapture::ReSetCamera() {
    co_await engine::NextFrame();
}

// --- what is on it --------------------------------------------------------------------------------------------------

engine::Routine ScreenCapture::CaptureScreen(TakePicture onScreenCaptured) {
    co_await engine::FrameEnd();
    if (!onScreenCaptured) co_return;
    auto& graphics = Graphics::Current();
    std::vector<uint8_t> pixels = graphics.ReadScreen();
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
    onScreenCaptured(Texture::FromPixels(graphics.Width(), graphics.Height(), std::move(pixels)));
}

void ScreenCapture::CaptureScreenAndSaveToAlbum(const std::string& prefix) {
    GameManager* game = AppFacade::gameManager();
    if (!game) return;
    game->StartRoutine(CaptureScreen([game, prefix](Texture* texture) {
        if (!texture) return GameLog::LogError("Capture Screen Error!");
        game->SaveImageToAlbum(texture, prefix);
        Destroy(texture);
    }));
}

void ScreenCapture::SaveImageToAlbum(Texture* img, const std::string& prefix) {
    const std::string pictures = engine::World::Current().Get<engine::Phone>().PicturesFolder();
    const auto folder = prefix.empty()                          ? std::optional(pictures)
                        : prefix.find('/') == std::string::npos ? engine::SafeJoin(pictures, prefix)
                                                                : std::nullopt;
    if (!img || !folder)
        return SaveImageToAlbumFinishedCallback(img ? "an album can't be named \"" + prefix + '"' : "no picture");
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char stamp[16];
    std::strftime(stamp, sizeof stamp, "%Y%m%d%H%M%S", &local);
    GameLog::Log("SaveImage " + *folder);
    const std::vector<uint8_t> png = engine::image::Picture{img->Width(), img->Height(), img->Pixels()}.Png();
    const std::string path = Format("{0}/{1}_{2}.png", *folder, prefix, stamp);
    const bool written =
        !png.empty() && engine::WriteFile(path, {reinterpret_cast<const char*>(png.data()), png.size()});
    SaveImageToAlbumFinishedCallback(written       ? "!SUCCEED"
                                     : png.empty() ? "the picture has no pixels"
                                                   : path + ": " + std::strerror(errno));
}

void ScreenCapture::SaveImageToAlbumFinishedCallback(const std::string& error) {
    if (error.empty()) return GameLog::LogError("Save Image To Album UNKNOW Error!");
    const bool good = error == "!SUCCEED";
    AppFacade::instance()->SendMessageCommand("CAPTURE_SCREEN_CALL_BACK", good);
    if (good)
        GameLog::Log("Save Image To Album Succeed!");
    else
        GameLog::LogError(error);
}

// --- from the web ---------------------------------------------------------------------------------------------------

void ScreenCapture::VrakLoadHttpsPicture(const std::string& url, TakePicture action) {
    if (GameManager* game = AppFacade::gameManager()) game->StartRoutine(LoadHttpsPicture(url, std::move(action)));
}

engine::Routine ScreenCapture::LoadHttpsPicture(std::string url, TakePicture action) {
    engine::HttpRequest request(url);
    request.totalSeconds = 60;
    const auto transfer = engine::Http::Send(std::move(request));
    auto arrival = engine::Http::Arrival(transfer);
    co_await arrival;
    std::string error = transfer->Error();
    Texture* picture = error.empty() ? Texture::FromPicture(transfer->Body(), error) : nullptr;
    if (!picture) GameLog::LogError(Format("the picture from {0} can't be shown: {1}", url, error));
    action(picture);
}
}  // namespace ZQ::Mgr
