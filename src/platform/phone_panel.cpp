/*
 * Puts the phone's pending questions to the player one at a time. EachFrame takes the first in the
 * queue, has Question word it and opens a box whose buttons pass the answer to Decide. While that
 * box stands, no other is opened, and escape counts as its left button.
 */
#include "platform/phone_panel.h"

#include "core/app_facade.h"
#include "engine/input/input.h"
#include "engine/phone/phone.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "platform/init_scene_ui_manager.h"
#include "ui/controls/button.h"
#include "ui/manager/message_box.h"

namespace ZQ::Mgr {

static std::string Question(const engine::PhoneCall& call) {
    if (auto payment = call.Payment())
        return engine::Print("{}\nPay {} in money for it?", payment->product, payment->amount);
    // Without its first letter the word matches both "Login" and "login".
    if (call.method.find("ogin") != std::string::npos) return "Log in?";
    return call.method == "requestLocatePermission" ? "May the game know where you are?"
                                                    : "May the game use the phone's functions?";
}

void PhonePanel::EachFrame(float) {
    auto& phone = GetWorld().Get<engine::Phone>();
    auto& input = engine::Input::Current();
    auto* asks = box ? box->GetComponent<Panel::MessageBox>() : nullptr;
    if (asks && asks->btnL && input.KeyDown("escape")) {
        input.TakeKeyDown("escape");
        asks->btnL->actionClick();  // the left one is "No"
    }
    if (box || phone.Questions().empty() || !AppFacade::uiManager()) return;
    // Runs long after this call: yes is copied, while the phone is held by reference and must
    // outlive the box.
    const auto answer = [&phone](bool yes) { return engine::Callback<void()>([&phone, yes] { phone.Decide(yes); }); };
    box = &InitSceneUIManager::ShowBox("Phone", Question(phone.Questions().front()), "No", answer(false), "Yes",
                                       answer(true))
               ->Owner();
}

DESCRIBE(PhonePanel) {
    type.Base<engine::Component>();
}
}  // namespace ZQ::Mgr
