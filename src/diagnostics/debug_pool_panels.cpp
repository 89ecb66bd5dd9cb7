#include <algorithm>
#include <map>
#include <tuple>

#include "assets/resource_manager.h"
#include "core/app_facade.h"
#include "core/utility/format.h"
#include "diagnostics/debug_panel.h"
#include "diagnostics/object_size.h"
#include "engine/content/spawn_pool.h"
#include "engine/script/type.h"

using engine::Gui;
using Framework::ResourceManager;
using ZQ::AppFacade;
using ZQ::Utility::Format;

/// Instances that are parked to be used again.
class DebugPoolPanel final : public DebugScrollPanel {
    struct Item {
        std::string name;
        int64_t spawned = 0, parked = 0;
    };
    static void Draw(Gui& gui, const std::string& pool, std::vector<Item> items, bool spawned) {
        std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.parked > b.parked; });
        gui.Label(Format("<b>Pool:{0}</b>", pool));
        auto box = gui.Box();
        auto draw = [&](std::string_view name, std::string_view used, std::string_view parked) {
            auto row = gui.Row(spawned ? std::vector<float>{gui.rest, 100, 100} : std::vector<float>{gui.rest, 100});
            gui.Label(name);
            if (spawned) gui.Label(used);
            gui.Label(parked);
        };
        draw("Name", "Spawned", spawned ? "Despawned" : "Count");
        for (const Item& item : items) draw(item.name, std::to_string(item.spawned), std::to_string(item.parked));
    }
    void DrawContent(Gui& gui) override {
        if (gui.Button("Clear Pools")) {
            if (auto* pool = AppFacade::spawnPool()) pool->ClearUnused();
            ResourceManager::ClearPools();
        }
        for (const auto& named : ResourceManager::pools()) {
            std::vector<Item> items;
            for (const auto& parked : named.pool->name2Requests())
                items.push_back({parked.path, 0, int64_t(parked.requests.size())});
            Draw(gui, named.name, std::move(items), false);
        }
        for (engine::SpawnPool* pool : engine::SpawnPool::All()) {
            std::vector<Item> items;
            for (const auto& one : pool->TemplatePools())
                items.push_back({one->name, int64_t(one->Spawned().size()), int64_t(one->Despawned().size())});
            Draw(gui, pool->poolName, std::move(items), true);
        }
    }
};
static const DebugPanelClass<DebugPoolPanel> poolPanel("DebugPoolPanel");

/// What the scripts hold, by name and class: an object that was destroyed and stays here is one that a script forgot.
class DebugObjectTransferPanel final : public DebugScrollPanel {
    struct ObjectInfo {
        std::string name, type;
        int count = 0;
        bool destroyed = false;
    };
    using Groups = std::map<std::pair<std::string, std::string>, ObjectInfo>;

    static ObjectInfo Tell(const engine::Interpreter::Held& held) {
        if (held.slot && !engine::IsLive(held.slot, held.generation)) {  // its memory may be gone
            std::string type = ObjectSize::ShortName(*held.type);
            const std::string name = engine::NameOfEnded(held.slot, held.generation);
            return {(name.empty() ? type : name) + "(Destroyed)", type, 0, true};
        }
        if (!held.instance) return {"null", "null"};
        std::string type = ObjectSize::ShortName(TypeOf(*held.instance));
        auto* object = dynamic_cast<const engine::Object*>(held.instance);
        return {object ? ObjectSize::NameOf(*object) : type, type};
    }
    static void Count(Groups& groups, const ObjectInfo& one) {
        ObjectInfo& group = groups.try_emplace({one.name, one.type}, one).first->second;
        ++group.count;
    }
    static void Draw(Gui& gui, const Groups& groups) {
        std::vector<const ObjectInfo*> infos;
        for (auto& [key, info] : groups) infos.push_back(&info);
        std::stable_sort(infos.begin(), infos.end(), [](const ObjectInfo* a, const ObjectInfo* b) {
            return std::tie(a->count, a->destroyed) > std::tie(b->count, b->destroyed);
        });
        auto draw = [&](std::string_view name, std::string_view type, std::string_view count) {
            auto row = gui.Row({gui.rest, 200, 100}, true);
            gui.Label(name), gui.Label(type), gui.Label(count);
        };
        draw("Name", "Type", "Count");
        for (size_t i = 0; i < std::min<size_t>(infos.size(), 50); ++i) {
            auto color = gui.TextColor(infos[i]->destroyed ? engine::Color{1, 0.92f, 0.016f, 1} : engine::Color());
            draw(infos[i]->name, infos[i]->type, std::to_string(infos[i]->count));
        }
    }
    void DrawContent(Gui& gui) override {
        auto* manager = AppFacade::luaManager();
        engine::Interpreter* lua = manager ? manager->lua() : nullptr;
        if (!lua) return gui.Label("The scripts don't run.");
        Groups slots, objects;
        int64_t held = 0;
        for (size_t i = 1; i < lua->HeldObjects().size(); ++i) {
            const auto& one = lua->HeldObjects()[i];
            ObjectInfo info = Tell(one);
            Count(slots, info);
            if (one.instance || one.slot) ++held, Count(objects, info);
        }
        gui.Label(Format("<b>Objects Count:{0}</b>", int64_t(lua->HeldObjects().size())));
        Draw(gui, slots);
        gui.Label(Format("<b>ObjectsBackMap Count:{0}</b>", held));
        Draw(gui, objects);
    }
};
static const DebugPanelClass<DebugObjectTransferPanel> objectTransferPanel("DebugObjectTransferPanel");
