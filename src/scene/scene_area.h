#pragma once
#include <string>
#include <vector>

#include "engine/base/curve.h"
#include "engine/graphics/material.h"
#include "engine/scene/scene_object.h"
#include "engine/script/callback.h"
#include "scene/block_grid.h"

/// Regions of a scene that tell actions beside them who comes and goes: those registered objects that carry the
/// region's own tag; the main player has none. Threads: main thread.
/// Example, in a scene:
///     {"name": "Under the roof", "components": [
///        {"type": "SceneArea", "points": [[-4, -3], [-4, 3], [4, 3], [4, -3]]}, {"type": "SceneFadeEvent", ...}]}
namespace Framework {

using engine::Ref;
using engine::Transform;

class SceneAreaActionBase : public engine::Component {
public:
    virtual void OnObjectEnter(Transform* object) = 0;
    virtual void OnObjectLeave(Transform* object) = 0;
};

class SceneArea : public engine::Component {
public:
    /// Watched by every area. The main player is there by itself.
    static inline std::vector<Ref<Transform>> m_Objects;
    static void AddObject(Transform* object);
    static void RemoveObject(Transform* object);
    static void ClearObjects() { m_Objects.clear(); }

    std::vector<engine::vec2> points;  // the outline, on the object's own level
    float minY = 0, maxY = 1;
    bool Contains(engine::vec3 point) const;
    bool Contains(float x, float z) const { return Contains({x, maxY, z}); }
    virtual void OnObjectEnter(Transform* object);
    virtual void OnObjectLeave(Transform* object);

    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    bool m_IsRect = true;
    float m_RadiusSq = 0;
    std::vector<Ref<SceneAreaActionBase>> m_Actions;
    std::vector<Ref<Transform>> m_CurrentObjects;
};

/// Calls who listens to its events, and what a scene's file names: a method of an object's components, which may take the
/// text, or who came or went and the text.
///     {"type": "SceneAreaAction", "onEnterTarget": "/Gate", "onEnterMethod": "PlayDelay"}
class SceneAreaAction : public SceneAreaActionBase {
public:
    engine::Event<Transform*, std::string> onEnter, onLeave;
    Ref<engine::SceneObject> onEnterTarget, onLeaveTarget;
    std::string onEnterMethod, onLeaveMethod;
    std::string onEnterArgs, onLeaveArgs;
    void OnObjectEnter(Transform* object) override;
    void OnObjectLeave(Transform* object) override;
};

/// Calls functions of the scripts by their names.
class SceneAreaActionLua : public SceneAreaActionBase {
public:
    std::string onEnter, onLeave, onEnterArgs, onLeaveArgs;
    engine::Callback<void(Transform*object, std::string arguments)> onEnterFunc, onLeaveFunc;  // instead of the names
    void OnObjectEnter(Transform* object) override;
    void OnObjectLeave(Transform* object) override;
};

class SceneTileData : public engine::Component {};
}  // namespace Framework

namespace DynamicScenes {

/// Streamed objects that belong together, by a name.
class SceneObjectGroup : public engine::Component {
public:
    struct SceneObjectParameter {
        int id = 0;
        vec3 postion{0};  // inside its block
    };
    std::string groupKey;
    std::vector<SceneObjectParameter> sceneObjectIDList;
    std::vector<Ptr<SceneObject>> sceneObjectList;
    bool inited = false;
    using Hook = engine::Event<SceneObjectGroup*, SceneObject*>;
    Hook onObjectLoaded, onReleaseObject;

    void RegistOnObjectLoaded(Hook::Function handler) { onObjectLoaded.Add(std::move(handler)); }
    void UnregistOnObjectLoaded(Hook::Function handler) { onObjectLoaded.Remove(handler); }
    void RegistOnReleaseObject(Hook::Function handler) { onReleaseObject.Add(std::move(handler)); }
    void UnregistOnReleaseObject(Hook::Function handler) { onReleaseObject.Remove(handler); }
    std::vector<Ref<engine::SceneObject>> GetObjects() const;

    void WhenStarted() override;
    void EachFrame(float seconds) override;
};

class SceneObjectGroupManager : public engine::Component {
public:
    static inline Ref<SceneObjectGroupManager> Instance;
    void RegistGroup(SceneObjectGroup* group);
    SceneObjectGroup* FindGroup(const std::string& key) const;
    void WhenCreated() override { Instance = this; }
    void WhenDestroyed() override;

private:
    std::vector<Ref<SceneObjectGroup>> groupMap;
};
}  // namespace DynamicScenes

/// Fades a group out while a player is in the area beside it: the roof over the player's head.
class SceneFadeEvent : public Framework::SceneAreaActionBase {
public:
    using SceneObject = engine::SceneObject;
    engine::Curve FadeCurve = engine::Curve::Line(0, 1, 1, 0);
    float FadeSpeed = 1;
    std::string referenceObjectGroupKey;
    int srcBlendMode = 5, dstBlendMode = 10;  // source alpha, one minus source alpha
    int RenderQueue = 3000;
    /// Objects that fade beside the group's, for scenes that don't stream.
    std::vector<engine::Ref<SceneObject>> objects;
    float timer = 0, curAlpha = 1;
    bool sampling = false, playForward = false;

    void Fade(bool forward);
    void OnObjectEnter(engine::Transform* object) override;
    void OnObjectLeave(engine::Transform* object) override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override { GiveBack(); }

private:
    struct FadeObject {
        engine::Ref<SceneObject> fadeTarget;
        /// Before it faded.
        struct Look {
            engine::Ref<engine::Material> material;
            float source, target, alpha;
            int queue;
        };
        std::vector<Look> mats;
    };
    void ResetFadeObjects();
    void Add(SceneObject* instance);
    void Release(SceneObject* instance);
    void GiveBack();
    static void SetAlpha(FadeObject& object, float alpha);
    std::vector<FadeObject> fadeObjects;
    engine::Ref<DynamicScenes::SceneObjectGroup> objectGroup;
    DynamicScenes::SceneObjectGroup::Hook::Function loaded_, released_;
};
