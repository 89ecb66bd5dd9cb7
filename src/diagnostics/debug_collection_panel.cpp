/*
 * Counts the entries of the containers linked from WalkedCollection::first and shows how far each
 * has grown since a chosen moment. RefreshCollections takes the first counts and fills
 * m_Collections; from then on DrawContent counts again at each draw, sorts, and lists the result.
 * A container inside a component is reached through a plain pointer, which is used only while the
 * engine::Ref beside it is still set. Until "Refresh Collections" is pressed for the first time
 * the list is empty.
 */
#include <algorithm>
#include <typeindex>
#include <unordered_map>

#include "core/facade.h"
#include "diagnostics/debug_panel.h"
#include "engine/scene/walked_collections.h"

using engine::WalkedCollection;

/// The debug window's "Profiler/Collection": finds what grows for ever. "Refresh Collections" counts the containers of
/// all running components, managers and subsystems; from then on each line shows how much its container has grown.
/// Nothing is kept alive: one whose owner is gone has 0 entries, and no line.
namespace {
class DebugCollectionPanel final : public DebugScrollPanel {
public:
    // One container with its count at the last refresh and at the last draw. With 40 entries then
    // and 65 now, increaseCount() gives 25; it is negative for a container that has shrunk.
    struct CollectionInfo {
        std::string name;
        const WalkedCollection* collection;
        engine::Ref<engine::Component> component;  // that has it; none for others
        const void* owner;                         // the same, as its class; valid while the component lives
        int initCount, currentCount;
        int increaseCount() const { return currentCount - initCount; }
        // The owner of a container outside components is asked for anew each time, so the pointer
        // kept from the refresh is not used for it. If there is none now, the empty component
        // reference leads to 0.
        int Now() const {
            if (!collection->ofComponents)
                if (const void* here = collection->owner(nullptr)) return int(collection->count(here));
            return component ? int(collection->count(owner)) : 0;
        }
    };
    void DrawContent(engine::Gui& gui) override;

private:
    using Info = CollectionInfo;
    using Order = std::tuple<int, int>;
    /// The largest first; by name among equals.
    template <Order (*keys)(const Info&)>
    static bool SortBy(const Info& a, const Info& b) {
        // Tuples compare by their first number and then by the second, so the second key decides
        // among equal first ones. IncreaseKeys puts (25, 40) before (25, 10), and two entries with
        // the same pair follow their names upwards.
        Order left = keys(a), right = keys(b);
        return left != right ? left > right : a.name < b.name;
    }
    static Order InitKeys(const Info& info) { return {info.initCount, info.increaseCount()}; }
    static Order IncreaseKeys(const Info& info) { return {info.increaseCount(), info.initCount}; }
    static Order CurrentKeys(const Info& info) { return {info.currentCount, info.increaseCount()}; }

    void RefreshCollections();
    void Add(std::string name, const WalkedCollection& collection, engine::Component* component);

    std::vector<CollectionInfo> m_Collections;
    bool (*m_CompareFunc)(const Info&, const Info&) = &SortBy<&IncreaseKeys>;
};
const DebugPanelClass<DebugCollectionPanel> collectionPanel("DebugCollectionPanel");

void DebugCollectionPanel::Add(std::string name, const WalkedCollection& collection, engine::Component* component) {
    const void* owner = collection.owner(component);
    // No owner means that there is nothing to count now, so the container gets no entry until a
    // later refresh finds one.
    if (!owner) return;
    int count = int(collection.count(owner));
    m_Collections.push_back({std::move(name), &collection, component, owner, count, count});
}

void DebugCollectionPanel::RefreshCollections() {
    m_Collections.clear();
    std::unordered_map<std::type_index, std::vector<const WalkedCollection*>> ofClass;
    auto visit = [&](engine::Component& component) {
        // Which containers a class has is looked up for its first component and then reused for
        // the others of that class, so the whole linked list is not gone through again for each
        // component.
        auto [known, isNew] = ofClass.try_emplace(typeid(component));
        if (isNew)
            for (auto* collection = WalkedCollection::first; collection; collection = collection->next)
                if (collection->ofComponents && collection->owner(&component)) known->second.push_back(collection);
        for (const WalkedCollection* collection : known->second)
            Add(engine::Print("{}({}).{}", ZQ::Core::Facade::SimpleName(engine::TypeOf(component)),
                              component.Owner().name, collection->Name()),
                *collection, &component);
    };
    if (engine::World::Exists())
        engine::World::Current().EachRoot([&](engine::SceneObject& root) {
            return root.Walk(
                [&](engine::SceneObject& object) {
                    for (engine::Component* component : object.Components())
                        if (component->ActiveAndEnabled()) visit(*component);
                    return false;
                },
                false);
        });
    for (auto* collection = WalkedCollection::first; collection; collection = collection->next)
        if (!collection->ofComponents)
            Add(engine::Print("{}.{}", collection->ClassName(), collection->Name()), *collection, nullptr);
}

void DebugCollectionPanel::DrawContent(engine::Gui& gui) {
    if (gui.Button("Refresh Collections")) return RefreshCollections();
    // All entries are counted before the sort, as any of them may have moved into the part that is
    // shown.
    for (CollectionInfo& info : m_Collections) info.currentCount = info.Now();
    size_t shown = std::min<size_t>(m_Collections.size(), 100);
    // Puts just the first 100 in order; what follows them stays unsorted. Lines skipped below for
    // being empty still take up places among these 100.
    std::partial_sort(m_Collections.begin(), m_Collections.begin() + ptrdiff_t(shown), m_Collections.end(),
                      m_CompareFunc);
    const std::vector<float> cells{gui.rest, 100, 100, 100};
    {
        auto header = gui.Row(cells, true);
        gui.Label("<b>Name</b>");
        // The sort has already run in this draw, so a press on a heading changes the order from
        // the next one.
        if (gui.RowButton("<b>Init</b>")) m_CompareFunc = &SortBy<&InitKeys>;
        if (gui.RowButton("<b>Increase</b>")) m_CompareFunc = &SortBy<&IncreaseKeys>;
        if (gui.RowButton("<b>Current</b>")) m_CompareFunc = &SortBy<&CurrentKeys>;
    }
    for (size_t i = 0; i < shown; ++i) {
        const CollectionInfo& info = m_Collections[i];
        if (info.currentCount <= 0) continue;
        auto row = gui.Row(cells, true);
        gui.Label(info.name);
        for (int count : {info.initCount, info.increaseCount(), info.currentCount})
            gui.Label(engine::Print("{}", count));
    }
}
}  // namespace
