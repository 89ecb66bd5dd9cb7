#pragma once
#include <string>

#include "engine/graphics/texture.h"
#include "engine/scene/component.h"
#include "engine/script/callback.h"
#include "engine/video/film.h"

/// Plays a film into a texture, by the frame's clock; its sound is an event of its own. Threads: main thread.
/// Errors: a film that can't be read is told of once, and is never prepared.
/// Example:
///     player->url = TheFolders().package + "/videos/intro.ogv";
///     player->prepareCompleted = [=] { image->SetTexture(player->Picture()), player->Play(); };
///     player->Prepare();
namespace engine {

class VideoPlayer final : public Component {
public:
    std::string url;  // a path, also as "file://"
    bool isLooping = false;
    Callback<void()> prepareCompleted;

    /// Opens the film; from the next frame on it is prepared and shows its first picture.
    void Prepare();
    bool IsPrepared() const { return prepared_; }
    /// From the beginning when it has ended.
    void Play();
    void Pause() { playing_ = false; }
    bool IsPlaying() const { return playing_; }
    /// Of the film's own size; none before it is prepared.
    Texture* Picture() const { return picture_.Get(); }

    void EachFrame(float seconds) override;
    void WhenEnded() override { Destroy(picture_.Get()); }

private:
    bool Open();
    bool ShowNext();

    std::unique_ptr<FilmFile> film_;
    Ref<Texture> picture_;
    bool preparing_ = false, prepared_ = false, playing_ = false, ended_ = false;
    double due_ = 0;  // seconds until the next picture
};
}  // namespace engine
