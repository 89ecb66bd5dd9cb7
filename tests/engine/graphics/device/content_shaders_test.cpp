#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/graphics/device/program.h"

namespace engine::gpu {

/// Every shader that we ship compiles: each pass without keywords, with each one alone, with all, instanced and
/// skinned.
TEST(ContentShaders, AllVariantsCompile) {
    std::string warnings;
    int listener = AddLogListener([&](const LogLine& line) {
        if (line.level != LogLevel::Info) warnings += line.text + "\n";
    });
    {
        // The inner scope ends the shaders and then the device while the listener still hears what
        // they log.
        auto device = CreateHeadlessDevice();
        ASSERT_TRUE(device);
        Shaders shaders(*device);
        // Without this, a folder that was not found would pass with nothing compiled.
        EXPECT_GT(shaders.AddFolder("base/shader"), 20u);
        for (auto& name : shaders.Names()) {
            auto* shader = shaders.Find(name);
            EXPECT_FALSE(shader->IsStandIn()) << name;
            auto& passes = shader->file().passes;
            for (int32_t pass = 0; pass < int32_t(passes.size()); pass++) {
                KeywordSet all;
                // Starts with one empty set. Keywords A and B give {}, {A}, {B} and {A, B}; three
                // keywords give five sets and not all eight combinations.
                std::vector<KeywordSet> sets(1);
                for (auto keyword : passes[size_t(pass)].keywords) {
                    all.Set(keyword, true);
                    KeywordSet one;
                    one.Set(keyword, true);
                    sets.push_back(one);
                }
                sets.push_back(all);
                for (auto& set : sets) EXPECT_FALSE(shader->Get(pass, set, {}).IsStandIn()) << name << " pass " << pass;
                EXPECT_FALSE(shader->Get(pass, all, {}, LightsOnObject(4)).IsStandIn())
                    << name << " pass " << pass << " with lights";
                // Compute passes and shaders without instancing have no variants for the draws
                // below.
                if (!passes[size_t(pass)].compute.empty() || !shader->file().instancing) continue;
                EXPECT_FALSE(shader->Get(pass, all, {}, kInstanced).IsStandIn())
                    << name << " pass " << pass << " instanced";
                EXPECT_FALSE(shader->Get(pass, {}, {}, kIndirect).IsStandIn())
                    << name << " pass " << pass << " indirect";
                EXPECT_FALSE(shader->Get(pass, {}, {}, kSkinned).IsStandIn()) << name << " pass " << pass << " skinned";
            }
        }
    }
    RemoveLogListener(listener);
    EXPECT_EQ(warnings, "");
}
}  // namespace engine::gpu
