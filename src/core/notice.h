#pragma once
#include <string>

#include "engine/scene/component.h"
#include "engine/ui/event_data.h"

/// A strip over everything else for what the player has to know while no panel can tell it: damaged files at the start.
/// It stays through scene changes until it is tapped; a further text joins the first. Each text is a warning in the
/// log, too, and is told once while it is on the screen. Threads: main thread.
/// Example: Notice::Show("Init.scene:7: a comma is missing; install the client again");
namespace ZQ::Core {

class Notice final : public engine::Component, public engine::IPointerClick {
public:
    static void Show(const std::string& text);
    void OnPointerClick(engine::PointerEventData&) override;
};
}  // namespace ZQ::Core
