#pragma once
#include <string>

#include "engine/scene/component.h"
#include "engine/script/callback.h"

/// Marks a panel that was taken from a pool of the interface, and complains when it is destroyed instead of being given
/// back. Example: panel->GetComponent<UICacheMark>()->onDespawn = [] { ... };   // once, when it goes back
class UICacheMark final : public engine::Component {
public:
    enum class UIPoolState { Spawned = 0, Despawned = 1 };

    std::string path;  // the pool's key
    engine::Callback<void()> onDespawn;
    UIPoolState state = UIPoolState::Spawned;
    bool isActive = true;  // until it is disabled or the game quits

    /// The panel goes back.
    void ResetUI();

    void WhenDisabled() override;
    void WhenQuitting() override { isActive = false; }
    void WhenDestroyed() override;
};
