#pragma once
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <vector>

#include "engine/base/log.h"

/// One tree of behaviours for many agents: the nodes remember nothing, each agent keeps a context a node.
/// Selectors try their children in order, sequences run one after another, leaves enter, update and exit; a trunk is
/// what must be true before its node may run. Who owns an agent asks `CanDoThis`, then `Update`, or `Transition` when
/// it can't. Threads: one at a time. Example:
///     BTree_Prior root;
///     root.AddChild(std::make_shared<Flee>()->SetTrunk(std::make_shared<BTrunk_Yes>(std::make_shared<IsHurt>())));

enum class NodeStatus { Idle = 0, Transition = 1, Executing = 2, Finished = 3 };

/// Two lists that are searched from the front: an agent knows a handful of nodes.
template <class K, class V>
class DictionaryWrap {
public:
    std::vector<K> keys;
    std::vector<V> values;
    V* Find(const K& key) {
        for (size_t i = 0; i < keys.size(); ++i)
            if (keys[i] == key) return &values[i];
        return nullptr;
    }
    bool ContainsKey(const K& key) { return Find(key) != nullptr; }
    void Add(K key, V value) {
        if (V* there = Find(key)) return void(*there = std::move(value));
        keys.push_back(std::move(key)), values.push_back(std::move(value));
    }
    V& Get(const K& key) {
        V* there = Find(key);
        if (!there) throw std::out_of_range(engine::Print("Dictionary does not contain key: {}\n", key));
        return *there;
    }
};

struct BTContext {
    virtual ~BTContext() = default;
};
struct Context_Pri final : BTContext {
    int curSelectedIndex = -1, lasSelectedIndex = -1;  // chosen by this step's test; running
};
struct Context_Order final : BTContext {
    int curSelectedIndex = -1;
};
struct Context_Leaf final : BTContext {
    NodeStatus curStatus = NodeStatus::Idle;
    bool needExit = false;  // it was entered and not left
    std::shared_ptr<void> userData;
};

/// An agent's record.
class BTData {
public:
    virtual ~BTData() = default;
    DictionaryWrap<int32_t, std::unique_ptr<BTContext>> dic;
    void Add(int32_t id, std::unique_ptr<BTContext> context) { dic.Add(id, std::move(context)); }
    BTContext* GetValue(int32_t id) {
        auto* found = dic.Find(id);
        return found ? found->get() : nullptr;
    }
    bool ContainKey(int32_t id) { return dic.ContainsKey(id); }
};

class BTNodeBase {
public:
    explicit BTNodeBase(int maxChildCount);
    virtual ~BTNodeBase() = default;
    int maxChildCount;  // -1: as many as come
    std::vector<std::shared_ptr<BTNodeBase>> childrenList;

    /// Ignores what is too many. Gives the parent.
    BTNodeBase& AddChild(std::shared_ptr<BTNodeBase> node);
    int ChildCount() const { return int(childrenList.size()); }
    bool HasChild(int index) const { return index >= 0 && index < ChildCount(); }
    /// None outside; a child of another type is an error.
    template <class T>
    T* GetChild(int index) const {
        return HasChild(index) ? &dynamic_cast<T&>(*childrenList[size_t(index)]) : nullptr;
    }
};

/// A condition.
class BTrunk : public BTNodeBase {
public:
    using BTNodeBase::BTNodeBase;
    virtual bool IsTrue(BTData& data) = 0;
};
class BTrunk_Leaf : public BTrunk {
public:
    BTrunk_Leaf() : BTrunk(0) {}
};
class BTrunkOne : public BTrunk {
public:
    explicit BTrunkOne(std::shared_ptr<BTrunk> condition) : BTrunk(1) { AddChild(std::move(condition)); }

protected:
    bool Inner(BTData& data) const { return static_cast<BTrunk&>(*childrenList[0]).IsTrue(data); }
};
class BTrunk_Not final : public BTrunkOne {
public:
    using BTrunkOne::BTrunkOne;
    bool IsTrue(BTData& data) override { return !Inner(data); }
};
class BTrunk_Yes final : public BTrunkOne {
public:
    using BTrunkOne::BTrunkOne;
    bool IsTrue(BTData& data) override { return Inner(data); }
};

class BTree : public BTNodeBase, public std::enable_shared_from_this<BTree> {
public:
    explicit BTree(int maxChildCount = -1) : BTNodeBase(maxChildCount), ID(GenID()) {}
    int32_t ID;
    std::shared_ptr<BTrunk> trunk;
    static inline int32_t UNIQUEKEY = 0;
    static int32_t GenID();

    std::shared_ptr<BTree> SetTrunk(std::shared_ptr<BTrunk> condition);
    bool CanDoThis(BTData& data) { return (!trunk || trunk->IsTrue(data)) && OnCanDoThis(data); }
    NodeStatus Update(BTData& data) { return OnReflesh(data); }
    void Transition(BTData& data) { OnTransition(data); }

    /// Makes the contexts of an agent that comes, so that its steps have none to make.
    virtual void Prepare(BTData& data) {
        for (int i = 0; i < ChildCount(); ++i) Child(i)->Prepare(data);
    }
    virtual bool OnCanDoThis(BTData&) { return true; }
    virtual NodeStatus OnReflesh(BTData&) { return NodeStatus::Finished; }
    virtual void OnTransition(BTData&) {}

    /// Of this node in an agent's record; made when it has none.
    template <class T>
    T& GetContext(BTData& data) const {
        if (BTContext* there = data.GetValue(ID)) return static_cast<T&>(*there);
        auto made = std::make_unique<T>();
        T& context = *made;
        data.Add(ID, std::move(made));
        return context;
    }

protected:
    BTree* Child(int index) const {
        return HasChild(index) ? static_cast<BTree*>(childrenList[size_t(index)].get()) : nullptr;
    }
};

/// Runs the first child that can.
class BTree_Prior final : public BTree {
public:
    void Prepare(BTData& data) override { GetContext<Context_Pri>(data), BTree::Prepare(data); }
    bool OnCanDoThis(BTData& data) override;
    NodeStatus OnReflesh(BTData& data) override;
    void OnTransition(BTData& data) override;
};
/// Runs them one after another.
class BTree_Order final : public BTree {
public:
    void Prepare(BTData& data) override { GetContext<Context_Order>(data), BTree::Prepare(data); }
    bool OnCanDoThis(BTData& data) override;
    NodeStatus OnReflesh(BTData& data) override;
    void OnTransition(BTData& data) override;
};

class BTLeaf : public BTree {
public:
    BTLeaf() : BTree(0) {}
    void Prepare(BTData& data) final { GetContext<Context_Leaf>(data); }
    NodeStatus OnReflesh(BTData& data) final;
    void OnTransition(BTData& data) final;
    virtual void OnEnter(BTData& data) = 0;
    virtual NodeStatus OnUpdate(BTData& data) = 0;
    virtual void OnExit(BTData& data, NodeStatus status) = 0;
};
