#pragma once
#include <memory>
#include <string>
#include <vector>

#include "diagnostics/debug_panel.h"
#include "engine/base/object.h"

/// Snapshots of all assets and scene objects, and what came and went between two of them: what a visit to the shop
/// leaves behind stands here by name. Snapshots are kept for the run, and can be saved as a readable file.
class DebugObjectProfilerPanel final : public DebugPanel {
public:
    struct Sample {
        std::string name, desc;
        int count = 0;
        int64_t size = 0;
    };
    struct TypeSample {
        const engine::Type* type = nullptr;
        int count = 0;
        int64_t size = 0;
        std::vector<Sample> samples;
    };
    struct TimeSample {
        int time = 0;  // seconds since the start
        int count = 0;
        int64_t size = 0;
        std::vector<TypeSample> typeSamples;
    };

    void OnPanelGUI(engine::Gui& gui) override;
    void TakeSample();
    static std::string SaveTimeSample(const TimeSample& sample, bool compare);
    static bool IsObjectShow(const engine::Object& object);
    /// What the later one has more, or less.
    static TimeSample CompareTimeSample(const TimeSample& earlier, const TimeSample& later);

private:
    void DrawSample(engine::Gui& gui, const TimeSample& sample);
    void DrawType(engine::Gui& gui, const TypeSample& sample);

    std::vector<std::unique_ptr<TimeSample>> m_TimeSamples, m_CompareTimeSamples;
    size_t m_SelecedTimeSample = 0;
    bool m_Compare = true;
    const engine::Type* m_SelectedType = nullptr;
    engine::vec2 m_ListPosition{0}, m_ContentPosition{0};
};
