#include "engine/scene/scene_object.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/scene/calls.h"
#include "engine/scene/world.h"

namespace engine {

/// Lists of components whose objects are gone, for the next ones.
static std::vector<std::vector<Component*>>& SpareLists() {
    static auto* lists = new std::vector<std::vector<Component*>>;
    return *lists;
}

SceneObject::SceneObject(World& world, std::string objectName, bool rectangle, bool prototype)
    : place_(rectangle ? new RectTransform : new Transform), world_(&world), prototype_(prototype), flat_(rectangle) {
    name = std::move(objectName);
    place_->owner_ = this;
    place_->created_ = place_->started_ = true;  // a transform has no calls of its own
    if (auto& spare = SpareLists(); !spare.empty()) {
        components_ = std::move(spare.back());
        spare.pop_back();
    } else {
        components_.reserve(4);
    }
    components_.push_back(place_);
}

SceneObject::~SceneObject() {
    if (components_.capacity() > 8 || SpareLists().size() >= 4096) return;
    components_.clear();
    SpareLists().push_back(std::move(components_));
}

std::string SceneObject::Describe() const {
    return parent_ ? parent_->Describe() + "/" + name : name;
}

Scene* SceneObject::GetScene() const {
    const SceneObject* root = this;
    while (root->parent_) root = root->parent_;
    return root->scene_;
}

static void TakeOut(std::vector<SceneObject*>& list, SceneObject* object) {
    if (!list.empty() && list.back() == object)
        list.pop_back();
    else
        std::erase(list, object);
}
void SceneObject::LeaveParent() {
    if (parent_)
        TakeOut(parent_->children_, this);
    else if (scene_)
        TakeOut(scene_->roots_, this);
    else if (persistent_)
        TakeOut(world_->persistent_, this);
    parent_ = nullptr;
    scene_ = nullptr;
    persistent_ = false;
}

int SceneObject::Height() const {
    int height = 0;
    for (const SceneObject* child : children_) height = std::max(height, child->Height() + 1);
    return height;
}

void SceneObject::EnsureRoom(SceneObject* parent, const SceneObject* below) {
    int levels = 1, height = below ? below->mostBelow_ : 0;
    for (SceneObject* above = parent; above; above = above->parent_) ++levels;
    if (below && levels + height > deepest) height = below->Height();  // it may have lost some since
    if (levels + height > deepest)
        throw ScriptError(Print("a tree of objects has {} levels at most: \"{}\" can't stand below \"{}\"", deepest,
                                below ? below->name : "a new object", parent ? parent->name : ""));
    for (SceneObject* above = parent; above && above->mostBelow_ < ++height; above = above->parent_)
        above->mostBelow_ = height;
}

void SceneObject::SetParent(SceneObject* parent, bool keepWorld) {
    for (SceneObject* above = parent; above; above = above->parent_) {
        if (above == this) return Warn("{} can't be moved below itself", Describe());
    }
    if (parent && parent->dying_)
        return Warn("{} can't be moved below {}, which is being destroyed", Describe(), parent->Describe());
    // One that survives scene loads stays what it is when it is told to have no parent.
    if (dying_ || (parent && parent == parent_) || (!parent && persistent_)) return;
    EnsureRoom(parent, this);
    mat4 before = place_->ToWorld();
    quat rotation = place_->Rotation();
    place_->TreeChanged();
    LeaveParent();
    parent_ = parent;
    if (parent) {
        parent->children_.push_back(this);
    } else if (!prototype_) {
        scene_ = &world_->ActiveScene();
        scene_->roots_.push_back(this);
    }
    if (keepWorld && !prototype_) {
        mat4 local = parent ? parent->place_->ToLocal() * before : before;
        vec3 position, scale;
        quat turn;
        Decompose(local, position, turn, scale);
        place_->SetLocalScale(scale);
        place_->SetRotation(rotation);
        place_->SetLocalPosition(position);
    }
    place_->Moved();
    place_->TreeChanged();
    UpdateActive(parent ? parent->active_ : true);
}

SceneObject* SceneObject::Find(std::string_view path) const {
    auto slash = path.find('/');
    std::string_view first = path.substr(0, slash);
    for (SceneObject* child : children_) {
        if (child->name != first) continue;
        if (slash == std::string_view::npos) return child;
        if (SceneObject* found = child->Find(path.substr(slash + 1))) return found;
    }
    return nullptr;
}
SceneObject* SceneObject::FindBelow(std::string_view wanted) const {
    for (SceneObject* child : children_) {
        if (child->name == wanted) return child;
        if (SceneObject* found = child->FindBelow(wanted)) return found;
    }
    return nullptr;
}

static std::vector<SceneObject*>* SiblingsOf(const SceneObject& object) {
    if (object.Parent()) return const_cast<std::vector<SceneObject*>*>(&object.Parent()->Children());
    if (object.GetScene()) return const_cast<std::vector<SceneObject*>*>(&object.GetScene()->Roots());
    return nullptr;
}
int SceneObject::SiblingIndex() const {
    auto* siblings = SiblingsOf(*this);
    return siblings ? int(std::find(siblings->begin(), siblings->end(), this) - siblings->begin()) : 0;
}
void SceneObject::SetSiblingIndex(int index) {
    auto* siblings = SiblingsOf(*this);
    if (!siblings || SiblingIndex() == index) return;
    std::erase(*siblings, this);
    index = std::clamp(index, 0, int(siblings->size()));
    siblings->insert(siblings->begin() + index, this);
    place_->TreeChanged();
}

void SceneObject::SetActive(bool active) {
    if (activeSelf_ == active) return;
    activeSelf_ = active;
    place_->TreeChanged();
    UpdateActive(parent_ ? parent_->active_ : true);
}

bool SceneObject::AwaitsTurn() const {
    if (dying_) return false;
    return parent_ ? parent_->Active() : scene_ || persistent_;  // a copy in the making stands nowhere
}

/// The calls, parents first. Below one whose turn is still to come they wait.
void SceneObject::UpdateActive(bool parentActive) {
    bool now = parentActive && activeSelf_ && !prototype_ && !dying_;
    if (now == active_ && (!early_ || Active())) return;
    active_ = place_->running_ = now;
    early_ = false;
    // The calls may add, move and destroy components and children, or switch the object off again. Where one has left
    // its place, all are asked again: who had its calls gets no more.
    for (size_t i = 1; i < components_.size() && active_ == now;) {
        Component* component = components_[i];
        if (now) {
            ComponentCalls::Wake(*component);
        } else {
            ComponentCalls::Sleep(*component);
            component->StopRoutines();
        }
        i = i < components_.size() && components_[i] == component ? i + 1 : 1;
    }
    for (size_t i = 0; i < children_.size() && active_ == now;) {
        SceneObject* child = children_[i];
        child->UpdateActive(now);
        i = i < children_.size() && children_[i] == child ? i + 1 : 0;
    }
}

void SceneObject::SetLayer(int layer, bool wholeTree) {
    if (layer < 0 || layer > 31)
        return Error("{}: there is no layer {}, only 0 to 31; it keeps its own", Describe(), layer);
    layer_ = layer;
    if (wholeTree)
        for (SceneObject* child : children_) child->SetLayer(layer, true);
}

void SceneObject::KeepAcrossScenes() {
    if (persistent_ || prototype_ || dying_) return;
    if (parent_) SetParent(nullptr);
    LeaveParent();
    persistent_ = true;
    world_->persistent_.push_back(this);
}

void SceneObject::Attach(Component* component) {
    component->owner_ = this;
    components_.push_back(component);
    if (active_) ComponentCalls::Wake(*component);
}

Component* SceneObject::AddComponent(const Type& type) {
    if (!type.IsA(TypeFor<Component>()) || type.IsA(TypeFor<Transform>()) || !type.make) {
        Warn("{}: {} is no component that can be added", Describe(), type.name);
        return nullptr;
    }
    auto* component = static_cast<Component*>(type.make());
    Attach(component);
    return component;
}

Component* SceneObject::GetComponent(const Type& type) const {
    for (Component* component : components_)
        if (TypeOf(*component).IsA(type)) return component;
    return nullptr;
}

std::vector<Component*> SceneObject::GetComponentsBelow(const Type& type, bool inactive) const {
    std::vector<Component*> all;
    Walk(
        [&](SceneObject& object) {
            for (Component* component : object.components_)
                if (TypeOf(*component).IsA(type)) all.push_back(component);
            return false;
        },
        inactive);
    return all;
}

void SceneObject::Tell(const std::string& method) {
    Tell(method, {});
}
void SceneObject::Tell(const std::string& method, const std::vector<Value>& arguments) {
    auto components = components_;
    CallScope scope;
    for (Component* component : components) {
        if (!component->Alive() || TypeOf(*component).FindMethods(method).empty()) continue;
        ComponentCalls::Attempt(*component, [&] { CallByName(*component, method, arguments); });
    }
}

void SceneObject::BeDestroyed(bool later) {
    if (dying_) return;
    if (later && !prototype_ && !world_->ShuttingDown()) {
        if (!marked_) world_->MarkForDestruction(this);
        marked_ = true;
        return;
    }
    CallScope scope;
    // All calls of the tree come first: in them, everything in it can still be read.
    Walk([](SceneObject& object) {
        object.dying_ = true;
        object.active_ = false;
        object.place_->dying_ = true;
        for (size_t i = 1; i < object.components_.size(); ++i) {
            Component* component = object.components_[i];
            if (component->dying_) continue;
            component->dying_ = true;
            ComponentCalls::EndCalls(*component);
        }
        return false;
    });
    Walk([](SceneObject& object) {
        for (size_t i = 1; i < object.components_.size(); ++i) ComponentCalls::TellEnd(*object.components_[i]);
        return false;
    });
    place_->TreeChanged();
    EndTree();  // still in its place, for the path in later error messages
    LeaveParent();
}

void SceneObject::EndTree() {
    for (SceneObject* child : children_) child->EndTree();
    for (Component* component : components_) {
        world_->Forget(component);
        component->End();
    }
    End();
}
}  // namespace engine
