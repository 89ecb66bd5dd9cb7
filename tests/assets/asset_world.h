/*
 * Gives asset tests a world, a temporary folder and a record of warnings and errors. A test writes
 * its sources, calls Build to make and mount the package, then advances time with Frames or waits
 * with Finish.
 */
#pragma once
#include <gmock/gmock.h>

#include "assets/resource_manager.h"
#include "engine/base/log.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/content_files.h"

namespace Framework {

/// A world with a built package, whose loader is kept up each frame.
class AssetWorld : public testing::Test {
protected:
    AssetWorld() {
        // Listening begins before the world exists and ends after it has gone, so warnings from
        // its start and end are caught too.
        listener = engine::AddLogListener([this](const engine::LogLine& line) {
            if (line.level != engine::LogLevel::Info) lines.push_back(line.text);
        });
        world.emplace();
        world->At(engine::Stage::Pointer, [] { ResourceManager::Update(); });
    }
    ~AssetWorld() override {
        world.reset();
        engine::RemoveLogListener(listener);
    }
    void Write(const std::string& name, const std::string& text) { folder.Write("content/" + name, text); }
    void Build() {
        auto report = engine::BuildPackage(folder / "content", folder / "package");
        // A failed ASSERT leaves Build alone, not the test that called it.
        ASSERT_THAT(report.errors, testing::ElementsAre());
        ResourceManager::bundleExt = ".bundle";
        ResourceManager::getBundlePathFunc = [this](const std::string& name) {
            return folder / ("package/bundles/" + name);
        };
        ResourceManager::Init("bundles");
    }
    void Frames(int count, double seconds = 0.02) {
        for (int i = 0; i < count; ++i) world->Frame(seconds);
    }
    /// Runs frames of no game time until it is done.
    void Finish(const Ptr<BaseRequest>& request) {
        // The sleeps give loading threads time; the limit of 100000 rounds, at least 5 seconds,
        // turns a hang into a failure.
        for (int i = 0; i < 100000 && !request->isDone(); ++i) {
            world->Frame(0);
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        }
        ASSERT_TRUE(request->isDone());
    }

    engine::TestFolder folder;
    std::vector<std::string> lines;  // warnings and errors
    int listener = 0;
    std::optional<engine::World> world;
};
}  // namespace Framework
