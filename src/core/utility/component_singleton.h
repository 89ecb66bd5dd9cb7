#pragma once
#include "core/utility/format.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"

/// Bases for components of which there is one at a time, found in the scenes or made at first use.
///
///                           Framework::ComponentSingleton      ComponentSingleton
///     made object's name    "Debugger"                         "Singleton of Framework.Debugger"
///     scene loads           survives them                      dies with its scene
///     a second one          is destroyed, with an error        stays and is ignored
///     `Init`                -                                  once, for one that the getter made
///
/// Threads: main thread.
/// Example:
///     class Debugger : public Framework::ComponentSingleton<Debugger> { ... };
///     DESCRIBE(Debugger) { type.Base<engine::Component>(); }
///     Debugger::instance()->Show();
///     if (Debugger::hasInstance()) ...          // at the end of the run, when none should be made any more
namespace Framework {

template <class T>
class ComponentSingleton : public engine::Component {
public:
    static T* instance() {
        CheckInstance();
        return m_Instance.Get();
    }
    static bool hasInstance() { return bool(m_Instance); }
    static void CheckInstance() {
        if (m_Instance) return;
        engine::World& world = engine::World::Current();
        m_Instance = world.FindComponent<T>();
        if (m_Instance) return;
        const std::string& name = engine::TypeFor<T>().name;
        engine::SceneObject* object = world.NewObject(name.substr(name.rfind('.') + 1));
        object->KeepAcrossScenes();
        m_Instance = object->AddComponent<T>();
    }

    /// A class that replaces it calls it.
    void WhenCreated() override {
        if (m_Instance) {
            if (m_Instance == static_cast<T*>(this)) return;
            engine::Error("{}", ZQ::Utility::Format("Instance of {0} already exist, this destroyed!", Owner().name));
            engine::Destroy(this);
            return;
        }
        m_Instance = static_cast<T*>(this);
        if (!Owner().Parent()) Owner().KeepAcrossScenes();
    }

protected:
    static inline engine::Ref<T> m_Instance;
};

}  // namespace Framework

template <class T>
class ComponentSingleton : public engine::Component {
public:
    static T* instance() {
        if (m_Instance) return m_Instance.Get();
        engine::World& world = engine::World::Current();
        m_Instance = world.FindComponent<T>();
        if (!m_Instance) {
            m_Instance = world.NewObject("Singleton of " + engine::TypeFor<T>().name)->template AddComponent<T>();
            m_Instance->Init();
        }
        return m_Instance.Get();
    }
    virtual void Init() {}

    /// A class that replaces one of these calls it.
    void WhenCreated() override {
        if (!m_Instance) m_Instance = static_cast<T*>(this);
    }
    void WhenQuitting() override { m_Instance = nullptr; }

protected:
    static inline engine::Ref<T> m_Instance;
};
