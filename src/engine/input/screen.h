#pragma once
#include "engine/base/maths.h"

/// Which way up the game shows its picture, and how the player holds the device.
/// A picture that doesn't fit the wanted orientation is turned: 1334 x 750 becomes 750 x 1334. Auto-rotation follows
/// the device between the two landscape sides; on a screen that is taller than wide from the start it stays upright.
/// How the device is held at first is "orientation" in the phone's file: "left", "right" or "portrait".
/// Threads: main thread.
/// Example: world.Get<Screen>().SetOrientation(ScreenOrientation::Portrait);
namespace engine {

class World;

enum class ScreenOrientation { None, Portrait, LandscapeLeft, LandscapeRight, AutoRotation };

class Screen {
public:
    explicit Screen(World& world);
    static Screen& Current();

    int Width() const;
    int Height() const;

    /// The side that is up now; never AutoRotation.
    ScreenOrientation Orientation() const;
    void SetOrientation(ScreenOrientation orientation);

    /// Portrait or one of the landscape sides.
    ScreenOrientation Held() const { return held_; }
    void Hold(ScreenOrientation held);

private:
    World& world_;
    ScreenOrientation wanted_ = ScreenOrientation::AutoRotation;
    ScreenOrientation held_ = ScreenOrientation::LandscapeLeft, side_ = ScreenOrientation::LandscapeLeft;
    bool Turned() const;
    int turnedTo_[2] = {};  // the size that turning gave it; another one came from outside
};
}  // namespace engine
