#include "platform/phone_panel.h"

#include "core/app_facade.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"
#include "ui/manager/message_box.h"

namespace ZQ::Mgr {

/// For who sits there, above what exactly arrived.
static std::string Question(const engine::PhoneCall& call) {
    auto has = [&call](const char* part) { return call.method.find(part) != std::string::npos; };
    return std::string(has("Pay") ? "Pay for this?" : has("ogin") ? "Log in?" : "Allow this?") + "\n" + call.Text();
}

void PhonePanel::EachFrame(float) {
    auto& phone = GetWorld().Get<engine::Phone>();
    if (box || phone.Questions().empty() || !AppFacade::uiManager()) return;
    const auto answer = [&phone](bool yes) { return engine::Callback<void()>([&phone, yes] { phone.Decide(yes); }); };
    box = &InitSceneUIManager::ShowBox("Phone", Question(phone.Questions().front()), "No", answer(false), "Yes",
                                       answer(true))
               ->Owner();
}

DESCRIBE(PhonePanel) {
    type.Base<engine::Component>();
}
}  // namespace ZQ::Mgr
