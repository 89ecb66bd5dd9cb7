/*
 * Plays a film by counting down the seconds to its next picture. `Prepare` only leaves a request;
 * the next `EachFrame` opens the film, shows the first picture and calls `prepareCompleted`, after
 * which `Play` has an effect.
 */
#include "engine/video/video_player.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"

namespace engine {

void VideoPlayer::Prepare() {
    preparing_ = true;
    prepared_ = playing_ = false;
}

bool VideoPlayer::Open() {
    std::string path = url, error = RefusalInGame(url, false);
    if (path.starts_with("file://")) path.erase(0, 7);
    film_ = error.empty() ? FilmFile::Open(path, error) : nullptr;
    if (!film_) Warn("the film {} can't be played: {}", path, error);
    ended_ = false, due_ = 0;
    return bool(film_) && ShowNext();
}

bool VideoPlayer::ShowNext() {
    std::vector<uint8_t> pixels;
    if (!film_->Next(pixels)) return false;
    due_ += film_->FrameSeconds();
    // The texture is kept while the size fits, so whoever shows it keeps a valid one, also when
    // the film loops.
    if (picture_ && (picture_->Width() != film_->Width() || picture_->Height() != film_->Height()))
        Destroy(picture_.Get()), picture_ = nullptr;
    if (!picture_) {
        picture_ = Texture::FromPixels(film_->Width(), film_->Height(), std::move(pixels));
        picture_->SetWrap(gpu::Wrap::Clamp);
        return true;
    }
    picture_->SetPixels(std::move(pixels));
    picture_->Apply();
    return true;
}

void VideoPlayer::Play() {
    if (!prepared_) return;
    playing_ = !ended_ || Open();
}

void VideoPlayer::EachFrame(float seconds) {
    // The request is cleared first, so a `Prepare` from inside `prepareCompleted` holds for the
    // next frame.
    if (std::exchange(preparing_, false)) {
        prepared_ = Open();
        if (prepared_ && prepareCompleted) prepareCompleted();
        return;
    }
    if (!playing_) return;
    // Passes over pictures that are late by more than their own time. Example: 0.04 a picture,
    // `due_` 0.01, a frame of 0.1: -0.09, skip, -0.05, skip, -0.01, then the third is shown.
    for (due_ -= double(seconds); due_ < -film_->FrameSeconds() && film_->Skip();) due_ += film_->FrameSeconds();
    if (due_ > 0 || ShowNext()) return;
    ended_ = true;
    playing_ = isLooping && Open();
}

DESCRIBE(VideoPlayer) {
    type.Base<Component>();
    type.Summary("Plays a film into a texture.");
    using V = VideoPlayer;
    type.Fields<&V::url, &V::isLooping>();
    type.States<&V::prepareCompleted>();
    type.Properties<&V::IsPrepared, &V::IsPlaying, &V::Picture>();
    type.Methods<&V::Prepare, &V::Play, &V::Pause>();
}
}  // namespace engine
