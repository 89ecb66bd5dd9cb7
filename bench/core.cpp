#include <benchmark/benchmark.h>

#include "core/facade.h"
#include "core/ui_page.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

/// What a message costs beside a plain call.
struct BenchListener : ZQ::Core::UIPage {
    int got = 0;
    std::vector<std::string> messages() override { return {"BENCH"}; }
    void OnMessage(ZQ::Core::IMessage& message) override { got += message.handled() ? 2 : 1; }
};
DESCRIBE(BenchListener) { type.Base<ZQ::Core::UIPage>(); }

static void MessageToListeners(benchmark::State& state) {
    engine::World world;
    engine::Ptr<ZQ::Core::Facade> facade = engine::Make<ZQ::Core::Facade>();
    for (int64_t i = 0; i < state.range(0); ++i) world.NewObject("listener")->AddComponent<BenchListener>();
    for (auto _ : state) benchmark::DoNotOptimize(facade->SendMessageCommand("BENCH"));
}
BENCHMARK(MessageToListeners)->Arg(0)->Arg(1)->Arg(100);

BENCHMARK_MAIN();
