#include "presentation/shadow_view.h"

#include "engine/script/describe.h"

namespace ZQ::FwGame {

const Core::MessageTable& ShadowView::Handlers() const {
    static const Core::MessageTable table{{"dispalyQuality", &ShadowView::OnDisplayQuality}};
    return table;
}
DESCRIBE(ShadowView) {
    type.Base<Core::UIPage>();
}
}  // namespace ZQ::FwGame
