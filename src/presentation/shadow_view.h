#pragma once
#include "core/ui_page.h"

/// Listens to the quality of displays, without effect: shadows follow the pipeline's settings.
namespace ZQ::FwGame {

class ShadowView final : public Core::UIPage {
public:
    void InitShadowView(engine::Transform* center) {}
    const Core::MessageTable& Handlers() const override;

private:
    void OnDisplayQuality() {}
};
}  // namespace ZQ::FwGame
