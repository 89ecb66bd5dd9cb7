#pragma once
#include <map>
#include <variant>
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"

/// What the scripts and the crowd tell each other, by number. Each number carries one kind of message at a time.
///
///     35 create, 37 hit, 38 kill, 39 remove a monster; 9527 the map is left     tables, from the scripts
///     36 a monster was made                                                     LuaMowData
///     40 its animator went, 41 the player tapped it, 42 it began to attack      its id
///
/// Listeners hear at once, in the order of adding. Threads: main thread. Example, in a script:
///     Messager.AddMeshAnimator(42, function(id) hurt(id) end)
///     Messager.BroadcastLuaTable(35, { id = 7, modelId = 35102, x = 150, z = -250, speed = 20 })

class LuaMowData final : public engine::Counted {
public:
    int64_t id = 0;
    engine::Ref<engine::SceneObject> obj;
    void setup(int64_t newId, engine::SceneObject* object) { id = newId, obj = object; }
};

template <class T>
using MCallback = engine::Callback<void(T)>;

class Messager {
public:
    using MowData = engine::Ptr<LuaMowData>;
    using Table = engine::LuaTable;

    static void AddLuaMowData(int64_t type, MCallback<MowData> handler) { Add(type, handler); }
    static void AddLuaTable(int64_t type, MCallback<Table> handler) { Add(type, handler); }
    static void AddMeshAnimator(int64_t type, MCallback<int64_t> handler) { Add(type, handler); }
    static void RemoveLuaMowData(int64_t t, MCallback<MowData> h) { Remove(t, h); }
    static void RemoveLuaTable(int64_t t, MCallback<Table> h) { Remove(t, h); }
    static void RemoveMeshAnimator(int64_t t, MCallback<int64_t> h) { Remove(t, h); }
    static void BroadcastLuaMowData(int64_t inName, MowData arg1) { Broadcast(inName, arg1); }
    static void BroadcastLuaTable(int64_t inName, Table arg1) { Broadcast(inName, arg1); }
    static void BroadcastMeshAnimator(int64_t inName, int64_t arg1) { Broadcast(inName, arg1); }
    static void Clear() { eventDic.clear(); }

private:
    template <class T>
    using Listeners = std::vector<MCallback<T>>;
    using Entry = std::variant<std::monostate, Listeners<MowData>, Listeners<Table>, Listeners<int64_t>>;
    template <class T>
    static void Add(int64_t type, const MCallback<T>& handler);
    template <class T>
    static void Remove(int64_t type, const MCallback<T>& handler);
    template <class T>
    static void Broadcast(int64_t type, const T& message);
    template <class T>
    static bool OnListenerAdding(int64_t t, const MCallback<T>& h);
    template <class T>
    static bool OnListenerRemoving(int64_t inName, const MCallback<T>& inDelegate);
    static void OnListenerRemoved(int64_t inName);
    static inline std::map<int64_t, Entry> eventDic;
};
