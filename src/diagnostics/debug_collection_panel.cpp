#include <algorithm>
#include <functional>

#include "assets/async_request_manager.h"
#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "engine/base/live_objects.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/type.h"

using engine::Gui;
using ZQ::AppFacade;
using ZQ::Utility::Format;

/// Finds lists that grow: those that the classes describe, of all active components and of the classes themselves, and
/// those behind the managers. Counted when it is refreshed and once a second from then on, as counting takes a while.
class DebugCollectionPanel final : public DebugScrollPanel {
    struct CollectionInfo {
        std::string name;
        std::function<int()> count;  // 0 once its owner is gone
        int initCount = 0, currentCount = 0;
        int increaseCount() const { return currentCount - initCount; }
    };
    enum class Order { Init, Increase, Current };

    void Add(std::string name, std::function<int()> count) {
        int now = count();
        m_Collections.push_back({std::move(name), std::move(count), now, now});
    }
    static bool IsCollection(const engine::Field& field) {
        std::string_view kind = field.kind->name();
        return (field.address || field.offset >= 0) && (kind.starts_with("list of ") || kind == "table");
    }
    static int Count(const engine::Field& field, void* owner) {
        engine::References references;
        try {
            return int(field.kind->toJson(field.Address(owner), references).size());
        } catch (const std::exception&) {
            return 0;  // holds what no file can have
        }
    }
    void RefreshCollections() {
        m_Collections.clear();
        for (engine::Object* object : engine::LiveObjects()) {
            auto* component = dynamic_cast<engine::Component*>(object);
            if (!component || !component->ActiveAndEnabled()) continue;
            const engine::Type& type = TypeOf(*component);
            for (const engine::Field* field : type.AllFields())
                if (!field->isStatic && IsCollection(*field))
                    Add(Format("{0}({1}).{2}", type.name, component->Owner().name, field->name),
                        [ref = engine::Ref<engine::Component>(component), field] {
                            return ref ? Count(*field, ref.Get()) : 0;
                        });
        }
        for (const engine::Type* type : engine::AllTypes())
            for (const auto& field : type->fields)
                if (field->isStatic && field->address && IsCollection(*field))
                    Add(type->name + "." + field->name, [field = field.get()] { return Count(*field, nullptr); });
        AddManagers();
    }
    void AddManagers() {
        Add("AssetMananger.taskes", [] { return int(Framework::AssetMananger::Taskes().size()); });
        Add("BundleManager.taskes", [] { return int(Framework::BundleManager::Taskes().size()); });
        Add("ResourceManager.pools", [] {
            size_t parked = 0;
            for (const auto& named : Framework::ResourceManager::pools()) parked += named.pool->ParkedCount();
            return int(parked);
        });
        Add("AsyncRequestManager.requests", [] {
            auto* manager = AppFacade::asyncManager();
            return manager ? int(manager->RequestCount()) : 0;
        });
        Add("LuaManager.HeldObjects", [] {
            auto* manager = AppFacade::luaManager();
            return manager && manager->lua() ? int(manager->lua()->HeldObjects().size()) : 0;
        });
        Add("Rendering.Renderers", [] { return int(engine::Rendering::Current().Renderers().size()); });
        Add("Rendering.Lights", [] { return int(engine::Rendering::Current().Lights().size()); });
        Add("World.Objects", [] { return int(engine::LiveObjectCount()); });
        for (engine::SpawnPool* pool : engine::SpawnPool::All())
            Add("SpawnPool(" + pool->poolName + ").TemplatePools",
                [pool = engine::Ref<engine::SpawnPool>(pool)] { return pool ? int(pool->TemplatePools().size()) : 0; });
    }
    void Sort() {
        auto keys = [this](const CollectionInfo& info) {
            int increase = info.increaseCount();
            return m_Order == Order::Init       ? std::pair(info.initCount, increase)
                   : m_Order == Order::Increase ? std::pair(increase, info.initCount)
                                                : std::pair(info.currentCount, increase);
        };
        std::sort(m_Collections.begin(), m_Collections.end(), [&](const CollectionInfo& a, const CollectionInfo& b) {
            auto first = keys(a), second = keys(b);
            return first != second ? first > second : a.name < b.name;
        });
    }
    void DrawContent(Gui& gui) override {
        double now = engine::Clock::Current().realTime;
        if (gui.Button("Refresh Collections", 30)) {
            RefreshCollections();
            m_LastCount = now;
            Sort();
            return;
        }
        if (now - m_LastCount > 1) {
            for (CollectionInfo& info : m_Collections) info.currentCount = info.count();
            m_LastCount = now;
            Sort();
        }
        {
            auto row = gui.Row({gui.rest, 100, 100, 100}, true);
            gui.Label("<b>Name</b>");
            Order before = m_Order;
            if (gui.RowButton("<b>Init</b>")) m_Order = Order::Init;
            if (gui.RowButton("<b>Increase</b>")) m_Order = Order::Increase;
            if (gui.RowButton("<b>Current</b>")) m_Order = Order::Current;
            if (m_Order != before) Sort();
        }
        for (size_t i = 0; i < std::min<size_t>(m_Collections.size(), 100); ++i) {
            const CollectionInfo& info = m_Collections[i];
            if (info.currentCount <= 0) continue;
            auto row = gui.Row({gui.rest, 100, 100, 100}, true);
            gui.Label(info.name);
            for (int count : {info.initCount, info.increaseCount(), info.currentCount})
                gui.Label(std::to_string(count));
        }
    }

    std::vector<CollectionInfo> m_Collections;
    Order m_Order = Order::Increase;
    double m_LastCount = 0;
};
static const DebugPanelClass<DebugCollectionPanel> collectionPanel("DebugCollectionPanel");
