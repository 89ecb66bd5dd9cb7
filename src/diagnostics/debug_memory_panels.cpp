/*
 * Measures the living objects of one kind when the button is pressed and lists them by size.
 * TakeSample walks through ObjectSize::All(), copies name, type and size of the objects that are
 * of Kind, sorts the copies and marks repeated ones. DrawContent shows those copies in each frame
 * until the next sample, so the objects themselves may be gone by then. At program start
 * memoryPanels adds a panel class for each kind through AddMemoryPanel.
 */
#include <algorithm>
#include <ctime>

#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/audio/sound_data.h"
#include "engine/content/asset_kinds.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/texture.h"
#include "engine/scene/clock.h"
#include "engine/scene/scene_object.h"
#include "engine/script/type.h"
#include "engine/ui/text.h"

using engine::Gui;
using ZQ::Utility::Format;

/// Every object of a kind that lives, the largest first. Neighbours that are alike are probably one thing loaded twice.
template <class Kind>
class DebugMemoryProfilerPanel final : public DebugScrollPanel {
public:
    explicit DebugMemoryProfilerPanel(const char* kind) : kind_(kind) {}
    void DrawContent(Gui& gui) override {
        gui.Label(Format("<b>{0} Runtime Memory Information</b>", kind_));
        auto box = gui.Box();
        // A press takes the sample at once, so the rest of this frame already shows it.
        if (gui.Button(Format("Take Sample for {0}", kind_), 30)) TakeSample();
        // The time serves as the sign that a sample was taken. An empty m_Samples wouldn't do,
        // since a sample may find no object of the kind.
        if (m_SampleTime.empty()) return gui.Label(Format("<b>Please take sample for {0} first.</b>", kind_));
        std::string size = DebugToolUtil::GetSizeString(m_SampleSize);
        int64_t count = int64_t(m_Samples.size());
        gui.Label(m_DuplicateSimpleCount
                      ? Format("<b>{0} {1}s ({2}) obtained at {3}, while {4} {1}s ({5}) might be duplicated.</b>",
                               count, kind_, size, m_SampleTime, m_DuplicateSimpleCount,
                               DebugToolUtil::GetSizeString(m_DuplicateSampleSize))
                      : Format("<b>{0} {1}s ({2}) obtained at {3}.</b>", count, kind_, size, m_SampleTime));
        if (m_Samples.empty()) return;
        DrawRow(gui, Format("<b>{0} Name</b>", kind_), "<b>Type</b>", "<b>Size</b>");
        // Draws at most 300 rows to bound the work in each frame. The totals above still cover the
        // whole sample.
        for (size_t i = 0; i < std::min<size_t>(m_Samples.size(), 300); ++i) {
            const Sample& sample = m_Samples[i];
            auto color = gui.TextColor(sample.highlight ? engine::Color{1, 0.92f, 0.016f, 1} : engine::Color());
            DrawRow(gui, sample.name, sample.type, DebugToolUtil::GetSizeString(sample.size));
        }
    }

private:
    struct Sample {
        std::string name, type;
        int64_t size = 0;
        bool highlight = false;
    };
    static void DrawRow(Gui& gui, std::string_view name, std::string_view type, std::string_view size) {
        auto row = gui.Row({gui.rest, 240, 80});
        gui.Label(name), gui.Label(type), gui.Label(size);
    }
    void TakeSample() {
        // The wall clock counts milliseconds, time_t here seconds.
        std::time_t now = engine::WallClock() / 1000;
        std::tm local{};
        localtime_r(&now, &local);
        char time[32];
        // strftime returns the number of characters written, 19 for this form, which fits the 32
        // with room for the closing zero. So m_SampleTime is no longer empty from here on.
        m_SampleTime.assign(time, std::strftime(time, sizeof time, "%Y-%m-%d %H:%M:%S", &local));
        // The sums are added up anew below; without the reset a second sample would count on top
        // of the first.
        m_SampleSize = m_DuplicateSampleSize = 0, m_DuplicateSimpleCount = 0;
        m_Samples.clear();
        for (const engine::Object* object : ObjectSize::All()) {
            // The cast also accepts classes derived from Kind, so the panel for engine::Object
            // takes every object in the list.
            if (!dynamic_cast<const Kind*>(object)) continue;
            m_Samples.push_back(
                {ObjectSize::NameOf(*object), ObjectSize::ShortName(TypeOf(*object)), ObjectSize::Of(*object)});
            m_SampleSize += m_Samples.back().size;
        }
        // The sizes are swapped between the two sides, so the largest comes first; equal sizes go
        // by type and then name from A to Z. That puts alike objects side by side, which the loop
        // below needs, since it compares neighbours only.
        std::stable_sort(m_Samples.begin(), m_Samples.end(), [](const Sample& a, const Sample& b) {
            return std::tie(b.size, a.type, a.name) < std::tie(a.size, b.type, b.name);
        });
        for (size_t i = 1; i < m_Samples.size(); ++i) {
            Sample &one = m_Samples[i], &before = m_Samples[i - 1];
            // The first of a group stays unmarked, as only the further ones may be superfluous.
            // Three alike of 4 bytes count as 2 duplicates with 8 bytes.
            one.highlight = one.size == before.size && one.type == before.type && one.name == before.name;
            if (one.highlight) m_DuplicateSampleSize += one.size, ++m_DuplicateSimpleCount;
        }
    }

    const char* kind_;
    std::string m_SampleTime;  // empty before the first one
    int64_t m_SampleSize = 0, m_DuplicateSampleSize = 0;
    int m_DuplicateSimpleCount = 0;
    std::vector<Sample> m_Samples;
};

template <class Kind>
static void AddMemoryPanel(const char* kind) {
    // Static, with one string for each Kind, so the pointer from c_str() stays valid after the
    // return. A second call with the same Kind would find the first name still in place.
    static const std::string name = std::string("DebugMemoryProfilerPanel<") + kind + ">";
    // The function makes a new panel at each call. It holds only the pointer kind, so the argument
    // must be a literal or live as long.
    AddDebugPanelClass(name.c_str(), [kind] { return std::make_unique<DebugMemoryProfilerPanel<Kind>>(kind); });
}
// The lambda runs for its effect while statics are set up. The value only gives it a variable to
// initialise, hence the mark against the warning.
[[maybe_unused]] static const bool memoryPanels = [] {
    AddMemoryPanel<engine::Object>("Object");
    AddMemoryPanel<engine::Texture>("Texture");
    AddMemoryPanel<engine::Mesh>("Mesh");
    AddMemoryPanel<engine::Material>("Material");
    AddMemoryPanel<engine::Shader>("Shader");
    AddMemoryPanel<engine::ClipAsset>("AnimationClip");
    AddMemoryPanel<engine::SoundAsset>("AudioClip");
    AddMemoryPanel<engine::Font>("Font");
    AddMemoryPanel<engine::SceneObject>("SceneObject");
    AddMemoryPanel<engine::Component>("Component");
    return true;
}();
