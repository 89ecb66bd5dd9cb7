// What a message costs beside a lookup in a hash map and a virtual call. Prints ratios of one run, best of many rounds.
#include <cstdio>
#include <unordered_map>

#include "core/facade.h"
#include "core/ui_page.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "measure.h"

struct BenchListener : ZQ::Core::UIPage {
    int got = 0;
    std::vector<std::string> messages() override { return {"ON_BAG_OPEN"}; }
    void OnMessage(ZQ::Core::IMessage& message) override { got += message.handled() ? 2 : 1; }
};
DESCRIBE(BenchListener) {
    type.Base<ZQ::Core::UIPage>();
}

static constexpr int calls = 10000;
template <class F>
static auto Repeated(F& work) {
    return [&work] {
        for (int i = 0; i < calls; ++i) work();
    };
}

int main() {
    engine::World world;
    auto facade = engine::Make<ZQ::Core::Facade>();
    auto* listener = world.NewObject("listener")->AddComponent<BenchListener>();
    std::unordered_map<std::string, ZQ::Core::IView*> plain{{"ON_BAG_OPEN", listener}};
    for (int i = 0; i < 200; ++i) {  // as many names as a game has
        std::string name = engine::Print("ON_PANEL_{}", i);
        plain.emplace(name, listener);
        ZQ::Core::Controller::instance().RegisterViewCommand(*listener, {name});
    }
    ZQ::Core::Message message("ON_BAG_OPEN");
    const std::string name = "ON_BAG_OPEN";  // both begin with a ready text
    auto send = [&] { facade->SendMessageCommand(name); };
    auto look = [&] { plain.find(name)->second->OnMessage(message); };
    auto [sent, looked] = bench::Best(500, Repeated(send), Repeated(look));
    std::printf("message to one listener: %.1f ns, hash map and virtual call %.1f ns, ratio %.2f (at most 4)\n",
                sent * 1e9 / calls, looked * 1e9 / calls, sent / looked);
    for (int i = 1; i < 100; ++i) world.NewObject("listener")->AddComponent<BenchListener>();
    std::printf("message to 100 listeners: %.1f ns\n", bench::Best(20, Repeated(send)) * 1e9 / calls);
}
