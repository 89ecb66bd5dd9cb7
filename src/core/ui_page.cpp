#include "core/ui_page.h"

#include "engine/script/describe.h"

namespace ZQ::Core {

static bool SubscribePage(IView& view) {
    auto names = view.messages();
    if (!names.empty()) Controller::instance().RegisterViewCommand(view, names);
    return !names.empty();
}
static void UnsubscribePage(IView& view) {
    auto names = view.messages();
    if (!names.empty()) Controller::instance().RemoveViewCommand(view, names);
}

void UIPage::WhenCreated() {
    SubscribePage(*this);
}
void UIPage::WhenDestroyed() {
    UnsubscribePage(*this);
    // Names that were added at run time, or that `messages` no longer tells.
    Controller::instance().RemoveView(*this);
}

void Page_opt::WhenCreated() {
    subscribed_ = SubscribePage(*this);
}
void Page_opt::WhenDestroyed() {
    UnsubscribePage(*this);
}
Page_opt::~Page_opt() {
    if (subscribed_) Controller::instance().RemoveView(*this);
}

DESCRIBE(UIPage) {
    type.Base<engine::Component>();
    type.Summary("A component that receives messages.");
    type.Property<&UIPage::facade>("facade");
    type.Property<&UIPage::messages>("messages");
    type.Method<&UIPage::OnMessage>("OnMessage");
}
DESCRIBE(Page_opt) {
    type.Base<engine::Counted>();
    type.State<&Page_opt::transform>("transform");
    type.State<&Page_opt::sceneObject>("sceneObject");
}
}  // namespace ZQ::Core
