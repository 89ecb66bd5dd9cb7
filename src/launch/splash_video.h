#pragma once
#include <optional>
#include <string>

#include "engine/graphics/texture.h"
#include "engine/scene/component.h"

/// The first scene: reads the launcher configuration, waits while the phone asks for it, shows the splash picture and
/// goes on to the scene "init". Whatever is missing or damaged is logged, and the way goes on.
/// The phone calls `AndroidNotifyStartWait` and `AndroidNotifyEndWait` by name.
/// Needs in its scene: "Canvas/ImageSplash" with an engine.Image.
class SplashVideo final : public engine::Component {
public:
    void WhenCreated() override;
    void AndroidNotifyStartWait();
    void AndroidNotifyEndWait();
    /// Throws when the file can't be read or is no picture.
    engine::Texture* LoadImage(const std::string& path);

    struct Config {
        bool waitAndroid = false;  // wait until the phone says that it goes on
        bool jumpSplash = false;   // without the picture
    };
    bool isAndroidNoticeNoWait = false, needWaitAndroid = false;
    std::optional<Config> myConfigInfo;

private:
    engine::Routine CheckConfig();
    engine::Routine playMovice();
};
