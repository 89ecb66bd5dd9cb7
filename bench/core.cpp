// What a message costs beside a lookup in a hash map and a virtual call. Prints ratios of one run, best of many rounds.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <unordered_map>

#include "core/facade.h"
#include "core/ui_page.h"
#include "engine/base/text.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

struct BenchListener : ZQ::Core::UIPage {
    int got = 0;
    std::vector<std::string> messages() override { return {"ON_BAG_OPEN"}; }
    void OnMessage(ZQ::Core::IMessage& message) override { got += message.handled() ? 2 : 1; }
};
DESCRIBE(BenchListener) { type.Base<ZQ::Core::UIPage>(); }

template <class F> static void Measure(double& least, F&& work) {
    constexpr int calls = 10000;
    auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) work();
    least = std::min(least, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / calls);
}

int main() {
    engine::World world;
    auto facade = engine::Make<ZQ::Core::Facade>();
    auto* listener = world.NewObject("listener")->AddComponent<BenchListener>();
    std::unordered_map<std::string, ZQ::Core::IView*> plain{{"ON_BAG_OPEN", listener}};
    for (int i = 0; i < 200; ++i) {   // as many names as a game has
        std::string name = engine::Print("ON_PANEL_{}", i);
        plain.emplace(name, listener);
        ZQ::Core::Controller::instance().RegisterViewCommand(*listener, {name});
    }
    ZQ::Core::Message message("ON_BAG_OPEN");
    const std::string name = "ON_BAG_OPEN";   // both begin with a ready text
    double sent = 1e9, looked = 1e9, many = 1e9;
    for (int round = 0; round < 500; ++round) {
        Measure(sent, [&] { facade->SendMessageCommand(name); });
        Measure(looked, [&] { plain.find(name)->second->OnMessage(message); });
    }
    std::printf("message to one listener: %.1f ns, hash map and virtual call %.1f ns, ratio %.2f (at most 4)\n", sent, looked, sent / looked);
    for (int i = 1; i < 100; ++i) world.NewObject("listener")->AddComponent<BenchListener>();
    for (int round = 0; round < 20; ++round) Measure(many, [&] { facade->SendMessageCommand(name); });
    std::printf("message to 100 listeners: %.1f ns\n", many);
}
