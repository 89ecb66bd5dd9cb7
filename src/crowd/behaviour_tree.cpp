/*
 * Chooses and runs behaviours for one agent at a time, with all progress kept in the agent's
 * BTData and none in the nodes. A step has two halves: CanDoThis walks down and notes the chosen
 * child in the contexts, then Update runs what was noted and leaves the child that ran before. An
 * Update is therefore only as fresh as the CanDoThis before it. Transition goes down to whatever
 * still runs and makes it exit.
 */
#include "crowd/behaviour_tree.h"

#include <algorithm>
#include <limits>

BTNodeBase::BTNodeBase(int count) : maxChildCount(std::max(count, -1)) {
    // Only a positive count may be reserved: -1 stands for no limit and would become a huge
    // size_t.
    if (maxChildCount > 0) childrenList.reserve(size_t(maxChildCount));
}
BTNodeBase& BTNodeBase::AddChild(std::shared_ptr<BTNodeBase> node) {
    if (maxChildCount < 0 || ChildCount() < maxChildCount) childrenList.push_back(std::move(node));
    return *this;
}

int32_t BTree::GenID() {
    // The first node gets 1. At the largest value it starts again at 0, as adding 1 would
    // overflow; contexts are found by this number alone.
    return UNIQUEKEY = UNIQUEKEY == std::numeric_limits<int32_t>::max() ? 0 : UNIQUEKEY + 1;
}
std::shared_ptr<BTree> BTree::SetTrunk(std::shared_ptr<BTrunk> condition) {
    trunk = std::move(condition);
    // Needs a node that a shared_ptr already owns, else shared_from_this throws.
    return shared_from_this();
}

// --- the first that can ---------------------------------------------------------------------------------------------

bool BTree_Prior::OnCanDoThis(BTData& data) {
    auto& context = GetContext<Context_Pri>(data);
    context.curSelectedIndex = -1;
    for (int i = 0; i < ChildCount(); ++i)
        if (Child(i)->CanDoThis(data)) {
            context.curSelectedIndex = i;
            return true;
        }
    return false;
}
NodeStatus BTree_Prior::OnReflesh(BTData& data) {
    auto& context = GetContext<Context_Pri>(data);
    if (context.curSelectedIndex != context.lasSelectedIndex) {
        // There is no child at -1, so nothing is left on the first run or after a child finished
        // by itself.
        if (BTree* before = Child(context.lasSelectedIndex)) before->Transition(data);
        context.lasSelectedIndex = context.curSelectedIndex;
    }
    BTree* running = Child(context.lasSelectedIndex);
    if (!running) return NodeStatus::Finished;
    NodeStatus status = running->Update(data);
    if (status == NodeStatus::Finished) context.lasSelectedIndex = -1;
    return status;
}
void BTree_Prior::OnTransition(BTData& data) {
    auto& context = GetContext<Context_Pri>(data);
    if (BTree* running = Child(context.lasSelectedIndex)) running->Transition(data);
    context.lasSelectedIndex = -1;
}

// --- one after another ----------------------------------------------------------------------------------------------

bool BTree_Order::OnCanDoThis(BTData& data) {
    auto& context = GetContext<Context_Order>(data);
    int candidate = HasChild(context.curSelectedIndex) ? context.curSelectedIndex : 0;
    if (!HasChild(candidate) || !Child(candidate)->CanDoThis(data)) return false;
    context.curSelectedIndex = candidate;
    return true;
}
NodeStatus BTree_Order::OnReflesh(BTData& data) {
    auto& context = GetContext<Context_Order>(data);
    BTree* running = Child(context.curSelectedIndex);
    if (!running) return NodeStatus::Finished;
    NodeStatus status = running->Update(data);
    if (status != NodeStatus::Finished) return status;
    if (!HasChild(context.curSelectedIndex + 1)) return NodeStatus::Finished;
    ++context.curSelectedIndex;
    // Executing keeps a parent from dropping this node between two children; the next one starts
    // in the next step.
    return NodeStatus::Executing;
}
void BTree_Order::OnTransition(BTData& data) {
    auto& context = GetContext<Context_Order>(data);
    if (BTree* running = Child(context.curSelectedIndex)) running->Transition(data);
    context.curSelectedIndex = -1;
}

// --- leaves ---------------------------------------------------------------------------------------------------------

NodeStatus BTLeaf::OnReflesh(BTData& data) {
    auto& context = GetContext<Context_Leaf>(data);
    switch (context.curStatus) {
        case NodeStatus::Idle:
            OnEnter(data);
            context.needExit = true, context.curStatus = NodeStatus::Executing;
            break;
        case NodeStatus::Executing:
            if (OnUpdate(data) == NodeStatus::Finished) context.curStatus = NodeStatus::Finished;
            break;
        default:
            // Reached in the update after the one that finished: a leaf that finishes in step 5
            // exits in step 6 if it is run again, and is entered anew in step 7.
            if (context.needExit) OnExit(data, NodeStatus::Finished);
            context.curStatus = NodeStatus::Idle, context.needExit = false;
    }
    return context.curStatus;
}
void BTLeaf::OnTransition(BTData& data) {
    auto& context = GetContext<Context_Leaf>(data);
    // Exit follows each entry once: needExit is already false if the leaf left by itself.
    if (context.needExit) OnExit(data, NodeStatus::Transition);
    context.curStatus = NodeStatus::Idle, context.needExit = false;
}
