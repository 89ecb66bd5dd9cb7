/*
 * Registers pages with the Controller under the names that `messages` gives and takes them out
 * again. UIPage does so in final hooks, Page_opt in virtual ones, so a class that overrides those
 * must call them.
 */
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

static const MessageTable noMessages;
const MessageTable& UIPage::Handlers() const {
    return noMessages;
}
const MessageTable& Page_opt::Handlers() const {
    return noMessages;
}

void UIPage::BeforeCreated() {
    SubscribePage(*this);
}
void UIPage::AfterDestroyed() {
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
    // The derived part is gone by now and `messages` would use the empty base table, so the view
    // is removed as a whole. This also covers an owner that left out WhenDestroyed.
    if (subscribed_) Controller::instance().RemoveView(*this);
}

DESCRIBE(UIPage) {
    type.Base<engine::Component>();
    type.Summary("A component that receives messages.");
    type.Properties<&UIPage::facade, &UIPage::messages>();
    type.Methods<&UIPage::OnMessage>();
}
DESCRIBE(Page_opt) {
    type.Base<engine::Counted>();
    type.States<&Page_opt::transform, &Page_opt::sceneObject>();
}
}  // namespace ZQ::Core
