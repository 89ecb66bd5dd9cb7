#pragma once
#include <string>
#include <vector>

#include "engine/scene/component.h"
#include "engine/scene/transform.h"

/// A named node of a scene's tree with its components. Threads: main thread.
/// Lifetime: it belongs to its scene, or to the world when it is persistent, until `Destroy(object)`; all references
/// elsewhere are Ref<SceneObject>. A prototype (see template.h) lies in no scene and runs no calls.
/// Example:
///     SceneObject* lamp = world.NewObject("Lamp", town);
///     lamp->AddComponent<MapLamp>()->range = 5;
///     Destroy(lamp);
namespace engine {

class Scene;
class World;

class SceneObject final : public NamedObject {
    // One cache line, with all that a move reads.
    SceneObject* parent_ = nullptr;
    Transform* place_;
    std::vector<SceneObject*> children_;
    World* world_;
    bool activeSelf_ = true;
    bool active_ = false;  // and its components have been called; a tree's turns come one after the other
    bool persistent_ = false, prototype_, dying_ = false, marked_ = false;
    bool flat_;           // its transform is a rectangle
    bool early_ = false;  // it or one below has a routine that began before its turn
    int layer_ = 0;

public:
    ~SceneObject() override;
    std::string tag;

    Transform& GetTransform() const { return *place_; }
    /// None outside the interface.
    RectTransform* Rectangle() const { return flat_ ? static_cast<RectTransform*>(place_) : nullptr; }
    std::string Describe() const override;  // its path: "Town/Lamps/Lamp (3)"
    World& GetWorld() const { return *world_; }
    /// None while it is persistent or a prototype.
    Scene* GetScene() const;

    // --- tree ---
    static constexpr int deepest = 1000;  // the walks over a tree take a piece of the stack for each level
    SceneObject* Parent() const { return parent_; }
    const std::vector<SceneObject*>& Children() const { return children_; }
    /// Moves it under another object, or to the top of a scene. Its activity follows the new place.
    /// Raises an error where the tree would get more than `deepest` levels; so do all calls that make objects.
    void SetParent(SceneObject* parent, bool keepWorld = true);
    SceneObject* Find(std::string_view path) const;       // direct children step by step
    SceneObject* FindBelow(std::string_view name) const;  // depth first, itself not included
    int SiblingIndex() const;
    void SetSiblingIndex(int index);

    // --- activity ---
    bool ActiveSelf() const { return activeSelf_; }
    /// With all its parents. A whole tree counts as active before the first created call in it: that may look for who is.
    bool Active() const { return active_ || (activeSelf_ && AwaitsTurn()); }
    void SetActive(bool active);

    int Layer() const { return layer_; }  // 0 to 31
    void SetLayer(int layer, bool wholeTree = false);
    /// Survives scene loads. Only for objects without a parent; others are moved to the top first.
    void KeepAcrossScenes();
    bool IsPersistent() const { return persistent_; }
    bool IsPrototype() const { return prototype_; }

    // --- components, in order of adding; the transform is the first ---
    const std::vector<Component*>& Components() const { return components_; }
    template <class T>
    T* AddComponent() {
        T* component = new T;
        Attach(component);
        return component;
    }
    /// None when the type can't be made or is no component.
    Component* AddComponent(const Type& type);
    /// The first that is a T, interfaces included.
    template <class T>
    T* GetComponent() const {
        for (Component* component : components_)
            if (T* found = dynamic_cast<T*>(component)) return found;
        return nullptr;
    }
    Component* GetComponent(const Type& type) const;
    template <class T>
    T* GetOrAddComponent() {
        T* found = GetComponent<T>();
        return found ? found : AddComponent<T>();
    }
    template <class T>
    std::vector<T*> GetComponents() const {
        std::vector<T*> all;
        for (Component* component : components_)
            if (T* found = dynamic_cast<T*>(component)) all.push_back(found);
        return all;
    }
    /// Depth first, itself before its children. Without `inactive`, inactive branches are skipped, an inactive root
    /// too.
    template <class T>
    T* GetComponentBelow(bool inactive = false) const {
        T* found = nullptr;
        Walk([&](SceneObject& object) { return (found = object.GetComponent<T>()) != nullptr; }, inactive);
        return found;
    }
    template <class T>
    std::vector<T*> GetComponentsBelow(bool inactive = false) const {
        std::vector<T*> all;
        Walk(
            [&](SceneObject& object) {
                for (Component* component : object.components_)
                    if (T* found = dynamic_cast<T*>(component)) all.push_back(found);
                return false;
            },
            inactive);
        return all;
    }
    template <class T>
    T* GetComponentAbove() const {  // itself first
        for (const SceneObject* object = this; object; object = object->parent_)
            if (T* found = object->GetComponent<T>()) return found;
        return nullptr;
    }
    std::vector<Component*> GetComponentsBelow(const Type& type, bool inactive) const;

    /// Calls a described method on every component that has it; none needs to.
    void Tell(const std::string& method);
    void Tell(const std::string& method, const std::vector<class Value>& arguments);

    /// Visits itself and all below, depth first, until `visit` answers true.
    template <class F>
    bool Walk(F&& visit, bool inactive = true) const {
        if (!inactive && !Active()) return false;
        if (visit(const_cast<SceneObject&>(*this))) return true;
        for (size_t i = 0; i < children_.size(); ++i)
            if (children_[i]->Walk(visit, inactive)) return true;
        return false;
    }

protected:
    void BeDestroyed(bool later) override;

private:
    friend class World;
    friend class Component;
    friend class Transform;
    friend class TreeBuilder;
    friend struct ComponentCalls;
    SceneObject(World& world, std::string name, bool rectangle, bool prototype);
    void Attach(Component* component);
    /// To be asked before `below`, none for a new object, gets this parent.
    static void EnsureRoom(SceneObject* parent, const SceneObject* below);
    int Height() const;
    void LeaveParent();
    bool AwaitsTurn() const;
    void UpdateActive(bool parentActive);
    void EndTree();

    std::vector<Component*> components_;
    Scene* scene_ = nullptr;
    int mostBelow_ = 0;  // levels that it had below itself at most, ever
};
}  // namespace engine
