/*
 * Delivers numbered messages to the callbacks registered for them. Each number has one entry, a
 * variant that is untyped at first and then holds a list for one argument type, fixed by the first
 * real listener. Add and Remove check that type and log a mismatch instead of touching the list.
 * When the last listener leaves, the entry is erased, and the number is free for another type.
 */
#include "crowd/messager.h"

#include <algorithm>

#include "core/game_log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using ZQ::Utility::GameLog;

/// By the place in the variant.
static const char* const kinds[] = {"", "MCallback<LuaMowData>", "MCallback<LuaTable>", "MCallback<long>"};
// These numbers must match the order of the alternatives in the variant and of `kinds`.
template <class T>
static constexpr size_t kindOf = std::is_same_v<T, int64_t>            ? 3
                                 : std::is_same_v<T, engine::LuaTable> ? 2
                                                                       : 1;

template <class T>
bool Messager::OnListenerAdding(int64_t t, const MCallback<T>& h) {
    // The lookup creates an untyped entry for a new number, even when the handler is empty.
    Entry& entry = eventDic[t];
    if (!h || entry.index() == 0 || entry.index() == kindOf<T>) return true;
    GameLog::LogError(
        engine::Print("{} 消息参数{}类型不一致, 应该为： {}\n", t, kinds[entry.index()], kinds[kindOf<T>]));
    return false;
}
template <class T>
void Messager::Add(int64_t type, const MCallback<T>& handler) {
    // An empty handler passes the type check, so it needs its own test here.
    if (!OnListenerAdding(type, handler) || !handler) return;
    Entry& entry = eventDic[type];
    if (entry.index() == 0) entry = Listeners<T>();
    std::get<Listeners<T>>(entry).push_back(handler);
}

template <class T>
bool Messager::OnListenerRemoving(int64_t inName, const MCallback<T>& inDelegate) {
    auto found = eventDic.find(inName);
    // An unknown number is refused silently, so removing twice does no harm.
    if (found == eventDic.end()) return false;
    if (found->second.index() == 0) {
        GameLog::LogWarning(engine::Print("{} 消息没有回调方法! \n", inName));
        return false;
    }
    if (!inDelegate || found->second.index() == kindOf<T>) return true;
    GameLog::LogError(engine::Print("{} 消息回调参数类型不一致，应该为：{}\n", inName, kinds[kindOf<T>]));
    return false;
}
template <class T>
void Messager::Remove(int64_t type, const MCallback<T>& handler) {
    if (!OnListenerRemoving(type, handler) || !handler) return;
    // The checks above ensure that the entry holds this type, so std::get cannot throw.
    auto& listeners = std::get<Listeners<T>>(eventDic[type]);
    auto last = std::find(listeners.rbegin(), listeners.rend(), handler);
    // Of equal handlers the one added last goes. In A, B, A the search stops at index 2; a reverse
    // iterator's base lies one further on, so next() brings it back to 2.
    if (last != listeners.rend()) listeners.erase(std::next(last).base());
    if (listeners.empty()) OnListenerRemoved(type);
}
void Messager::OnListenerRemoved(int64_t inName) {
    eventDic.erase(inName);
}

template <class T>
void Messager::Broadcast(int64_t type, const T& message) {
    auto found = eventDic.find(type);
    if (found == eventDic.end()) return;
    // Null for an untyped entry as well as for a list of another type.
    auto* listeners = std::get_if<Listeners<T>>(&found->second);
    if (!listeners) return GameLog::LogWarning(engine::Print("Message LogError: {} 消息的回调方法为空!\n", type));
    if (listeners->size() == 1) {
        MCallback<T> only = listeners->front();  // it may take itself out
        return only(message);
    }
    // Runs over a copy, as listeners may add or remove others. Such changes count from the next
    // broadcast; one removed during this round is still called.
    for (auto& listener : Listeners<T>(*listeners)) listener(message);
}

DESCRIBE(LuaMowData) {
    type.Base<engine::Counted>();
    type.Summary("A monster that the crowd made.");
    type.Fields<&LuaMowData::id, &LuaMowData::obj>();
    type.Methods<&LuaMowData::setup>();
}
DESCRIBE(Messager) {
    using M = Messager;
    type.Summary("Numbered messages between the crowd and the scripts.");
    type.Statics<&M::AddLuaMowData, &M::AddLuaTable, &M::AddMeshAnimator, &M::RemoveLuaMowData, &M::RemoveLuaTable,
                 &M::RemoveMeshAnimator, &M::BroadcastLuaMowData, &M::BroadcastLuaTable, &M::BroadcastMeshAnimator,
                 &M::Clear>();
}

GROWS(Messager::eventDic);
