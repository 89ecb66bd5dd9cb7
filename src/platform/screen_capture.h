#pragma once
#include <string>

#include "engine/graphics/camera.h"
#include "engine/graphics/texture.h"
#include "engine/scene/routine.h"
#include "engine/script/callback.h"

/// The size of the picture, what is on it as a texture or in the phone's album, and pictures from the web.
/// A part of the game manager. Threads: main thread. Example:
///     game->SetScreenScale(75);                          // three quarters of the size at the start, kept for good
///     game->CaptureScreenAndSaveToAlbum("town");         // answers with the message "CAPTURE_SCREEN_CALL_BACK"
namespace ZQ::Mgr {

class ScreenCapture {
public:
    virtual ~ScreenCapture() = default;  // so its routines know whose part it is, and end with that
    using TakePicture = engine::Callback<void(engine::Texture*)>;

    static inline int32_t originScreenWidth = 0, originScreenHeight = 0;
    int32_t screenScale = 100;  // percent of the screen at the start
    engine::Ref<engine::Camera> camera;
    engine::Ref<engine::Texture> _renderTexture;

    /// Nothing for what gives no picture.
    void SetScreenScale(int32_t scale);
    void SetResolution(float scaleRate);
    /// Draws `camera` once into a picture of this size beside the screen, without any layer.
    void BlitFrameBuffer(int32_t w, int32_t h);
    engine::Routine ReSetCamera();

    /// At the end of the frame: the whole screen as a texture, which belongs to the caller.
    engine::Routine CaptureScreen(TakePicture onScreenCaptured);
    void CaptureScreenAndSaveToAlbum(const std::string& prefix);
    /// "PREFIX/PREFIX_TIME.png" among the phone's pictures.
    void SaveImageToAlbum(engine::Texture* img, const std::string& prefix);
    void SaveImageToAlbumFinishedCallback(const std::string& error);

    /// The picture belongs to the action; none when there is none.
    void VrakLoadHttpsPicture(const std::string& url, TakePicture action);
    engine::Routine LoadHttpsPicture(std::string url, TakePicture action);

protected:
    void InitScreenScale();
};
}  // namespace ZQ::Mgr
