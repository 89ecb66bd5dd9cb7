/*
 * Takes samples of the living objects at the press of a button and shows either a sample or its
 * change since the one before. TakeSample groups objects by type and then by name and description,
 * and appends the result to m_TimeSamples and its comparison to m_CompareTimeSamples. Both lists
 * must grow together, because m_SelecedTimeSample is the index into either. OnPanelGUI picks the
 * list by m_Compare and hands the sample to DrawSample, which passes on the types that
 * m_SelectedType admits to DrawType. SaveTimeSample writes the same sample as a Markdown file,
 * without the limits on rows.
 */
#include "diagnostics/debug_object_profiler_panel.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/utility/format.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/audio/sound_data.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh.h"
#include "engine/graphics/texture.h"
#include "engine/scene/clock.h"
#include "engine/scene/scene_object.h"
#include "engine/script/type.h"
#include "engine/ui/text.h"

using engine::Gui;
using ZQ::Utility::Format;
using Panel = DebugObjectProfilerPanel;
using Key = std::pair<std::string, std::string>;

static const DebugPanelClass<Panel> objectProfilerPanel("DebugObjectProfilerPanel");

// True for objects of the listed kinds and of classes derived from them. Others are left out of
// the samples and so of the totals.
bool Panel::IsObjectShow(const engine::Object& object) {
    // The fold joins one cast per type with "or" and stops at the first that succeeds.
    auto is = [&]<class... T>() { return (dynamic_cast<const T*>(&object) || ...); };
    return is
        .template operator()<engine::ClipAsset, engine::Bundle, engine::SoundAsset, engine::Font, engine::SceneObject,
                             engine::Shader, engine::Material, engine::Mesh, engine::Texture>();
}

// Goes by the amount without its sign, because comparisons hold negative sizes: a loss of 500
// stands before a gain of 300. Equal amounts keep the order they came in.
template <class T>
static void LargestFirst(std::vector<T>& list) {
    std::stable_sort(list.begin(), list.end(),
                     [](const T& a, const T& b) { return std::abs(a.size) > std::abs(b.size); });
}

void Panel::TakeSample() {
    auto taken = std::make_unique<TimeSample>();
    taken->time = int(std::nearbyint(engine::Clock::Current().realTime));
    // Objects of one type with the same name and description share an entry. Three alike of 4
    // bytes become one with count 3 and size 12.
    std::map<const engine::Type*, std::map<Key, Sample>> found;
    for (const engine::Object* object : ObjectSize::All()) {
        if (!IsObjectShow(*object)) continue;
        Key key(ObjectSize::NameOf(*object), ObjectSize::Describe(object));
        // The first object of a key creates the entry, and later ones add to it.
        Sample& sample = found[&TypeOf(*object)][key];
        sample.name = key.first, sample.desc = key.second;
        ++sample.count;
        sample.size += ObjectSize::Of(*object);
    }
    for (auto& [type, samples] : found) {
        TypeSample& kind = taken->typeSamples.emplace_back();
        kind.type = type;
        for (auto& [key, sample] : samples) {
            kind.count += sample.count, kind.size += sample.size;
            // The entry is moved out, as found isn't needed after this loop; its count and size
            // are added to the type's before that.
            kind.samples.push_back(std::move(sample));
        }
        taken->count += kind.count, taken->size += kind.size;
        LargestFirst(kind.samples);
    }
    LargestFirst(taken->typeSamples);
    // Must come before the push below: back() is still the earlier sample here, and taken hasn't
    // been moved away yet. The first sample has none before it, so its comparison is a copy of
    // itself.
    m_CompareTimeSamples.push_back(std::make_unique<TimeSample>(
        m_TimeSamples.empty() ? *taken : CompareTimeSample(*m_TimeSamples.back(), *taken)));
    m_TimeSamples.push_back(std::move(taken));
    // Selects the new sample, which is the last in the list.
    m_SelecedTimeSample = m_TimeSamples.size() - 1;
}

/// An entry whose number is the same is left out, also when it has grown.
static std::vector<Panel::Sample> CompareSamples(const std::vector<Panel::Sample>& earlier,
                                                 const std::vector<Panel::Sample>& later) {
    // Starts from the later entries and subtracts the earlier ones. 5 now and 3 before leave 2; an
    // entry that is gone starts from nothing and ends at -3 if there were 3.
    std::map<Key, Panel::Sample> all;
    for (const auto& sample : later) all[{sample.name, sample.desc}] = sample;
    for (const auto& sample : earlier) {
        auto& entry = all[{sample.name, sample.desc}];
        entry.name = sample.name, entry.desc = sample.desc;
        entry.count -= sample.count, entry.size -= sample.size;
    }
    std::vector<Panel::Sample> changed;
    // The map hands the entries over by name and description, so equal sizes keep that order after
    // the sort.
    for (auto& [key, sample] : all)
        if (sample.count) changed.push_back(std::move(sample));
    LargestFirst(changed);
    return changed;
}
Panel::TimeSample Panel::CompareTimeSample(const TimeSample& earlier, const TimeSample& later) {
    // The totals come from the whole samples. They include growth in entries that CompareSamples
    // leaves out, so the rows need not add up to them.
    TimeSample result{later.time, later.count - earlier.count, later.size - earlier.size, {}};
    // Returns an empty TypeSample rather than a null pointer for a type that isn't there, so the
    // caller can subtract without a test. Its null type tells it from a real one.
    auto find = [](const TimeSample& in, const engine::Type* type) {
        static const TypeSample nothing;
        for (const TypeSample& sample : in.typeSamples)
            if (sample.type == type) return &sample;
        return &nothing;
    };
    auto add = [&](const engine::Type* type) {
        const TypeSample &before = *find(earlier, type), &now = *find(later, type);
        TypeSample change{type, now.count - before.count, now.size - before.size,
                          CompareSamples(before.samples, now.samples)};
        // A type without any changed entry is dropped, even if its size differs.
        if (!change.samples.empty()) result.typeSamples.push_back(std::move(change));
    };
    // First the types that are there now, then those that only the earlier sample has. The test in
    // the second loop keeps a type found in both from being added twice.
    for (const TypeSample& sample : later.typeSamples) add(sample.type);
    for (const TypeSample& sample : earlier.typeSamples)
        if (!find(later, sample.type)->type) add(sample.type);
    LargestFirst(result.typeSamples);
    return result;
}

// Writes a heading with the totals and then a table for each type. Counts and sizes of a
// comparison are differences, and its file name ends in "_Compare" before the extension. Returns
// what SaveFile answers.
std::string Panel::SaveTimeSample(const TimeSample& sample, bool compare) {
    auto size = &DebugToolUtil::GetSizeString;
    std::string text = Format("### Total:{0} Objects ({1}) at {2}s", sample.count, size(sample.size), sample.time);
    for (const TypeSample& kind : sample.typeSamples) {
        text += Format("\n----\n * {0} {1} ({2})\n\n| Name | Desc | Count | Size |\n| - | - | - | - |", kind.count,
                       kind.type->name, size(kind.size));
        for (const Sample& one : kind.samples)
            text += Format("\n| {0} | {1} | {2} | {3} |", one.name, one.desc, one.count, size(one.size));
    }
    return SaveFile("ObjectProfiler_" + TimeForFile() + (compare ? "_Compare" : "") + ".md", text);
}

void Panel::OnPanelGUI(Gui& gui) {
    auto columns = gui.Row({250, gui.rest});
    {
        auto left = gui.Column();
        if (gui.Button("Take Sample", 30)) TakeSample();
        auto list = gui.Scroll("samples", m_ListPosition, 0, true);
        for (size_t i = 0; i < m_TimeSamples.size(); ++i) {
            const TimeSample& sample = *m_TimeSamples[i];
            std::string text = Format("{0} Objects ({1}) at {2}s", sample.count,
                                      DebugToolUtil::GetSizeString(sample.size), sample.time);
            bool pressed;
            // The mark must be alive while the button is drawn, so both branches make the same
            // call.
            if (i == m_SelecedTimeSample) {
                auto marked = gui.Marked();
                pressed = gui.RowButton(text);
            } else {
                pressed = gui.RowButton(text);
            }
            if (pressed) m_SelecedTimeSample = i;
        }
    }
    // Before the first sample the list is empty and no index passes, so the right side stays
    // blank.
    if (m_SelecedTimeSample >= m_TimeSamples.size()) return;
    auto content = gui.Scroll("content", m_ContentPosition);
    // Chosen by m_Compare as it stands before DrawSample draws the switch for it.
    DrawSample(gui, *(m_Compare ? m_CompareTimeSamples : m_TimeSamples)[m_SelecedTimeSample]);
}
void Panel::DrawSample(Gui& gui, const TimeSample& sample) {
    {
        auto row = gui.Row({gui.rest, 80});
        // The switch's answer waits in a local until "Save" has been handled. The sample was
        // chosen by the old m_Compare, and the file name must say which of the two it is.
        bool compare = gui.Toggle("<b>Compare With Previous Sample</b>", m_Compare);
        if (gui.Button("Save")) SaveTimeSample(sample, m_Compare);
        m_Compare = compare;
    }
    // Without a selected type all are drawn, with one only that.
    for (const TypeSample& kind : sample.typeSamples)
        if (!m_SelectedType || kind.type == m_SelectedType) DrawType(gui, kind);
}
void Panel::DrawType(Gui& gui, const TypeSample& kind) {
    // Up to 5 rows for a type while all are shown, up to 300 for a single one. Read before the
    // button below can change the selection, so the number of rows changes with the next frame.
    size_t most = m_SelectedType ? 300 : 5;
    {
        auto row = gui.Row({gui.rest, 80});
        gui.Label(Format("<b>{0} {1} ({2})</b>", kind.count, ObjectSize::ShortName(*kind.type),
                         DebugToolUtil::GetSizeString(kind.size)));
        // One button for both ways: it selects this type or, if one is selected, goes back to all.
        // DrawSample tests the selection for each type, so after a press on "Detail" the types
        // behind this one are skipped in the same frame.
        if (gui.Button(m_SelectedType ? "All" : "Detail")) m_SelectedType = m_SelectedType ? nullptr : kind.type;
    }
    auto box = gui.Box();
    // Headings and entries go through the same function, so their columns have the same widths and
    // line up.
    auto draw = [&](std::string_view name, std::string_view desc, std::string_view count, std::string_view size) {
        auto row = gui.Row({gui.rest, 300, 80, 80});
        gui.Label(name), gui.Label(desc), gui.Label(count), gui.Label(size);
    };
    draw("<b>Name</b>", "<b>Desc</b>", "<b>Count</b>", "<b>Size</b>");
    for (size_t i = 0; i < std::min(most, kind.samples.size()); ++i) {
        const Sample& one = kind.samples[i];
        draw(one.name, one.desc, std::to_string(one.count), DebugToolUtil::GetSizeString(one.size));
    }
}
