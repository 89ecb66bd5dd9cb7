#pragma once
#include "core/ui_page.h"
#include "engine/graphics/camera.h"
#include "engine/script/callback.h"

/// The plates above heads: names, bars and icons that float over players, monsters, people and things that were
/// dropped. The scripts make one below `UIManager::ui3DRoot`, fill it, and bind it to an entity or to a place. From
/// then on the sorter on that root places it once a frame: over its anchor, turned as the camera is, and as large on
/// the screen at any distance.
///
///     local root = ZQ.AppFacade.uiManager.ui3DRoot.transform
///     local plate = Framework.ResourceManager.Instantiate("gui/plates/figure.prefab", root, false)
///     plate:AddComponent(ZQ.Panel.MonsterTopLogo):Init(monster, false)   -- its field "topLogoOffset" is the height
///
/// The placement owns whether the plate's object is active; who wants it hidden for good sets `visible` to false and
/// hides it, or calls `Unregister`. Threads: main thread.
namespace ZQ::Entites {
class DisplayEntity;
class EntityMonster;
class EntityPlayer;
}  // namespace ZQ::Entites
namespace ZQ::Panel {

class TopLogo : public Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using Entity = Entites::DisplayEntity;
    using Transform = engine::Transform;
    using vec3 = engine::vec3;
    vec3 offset{0}, offsetExtra{0};  // from the anchor
    /// Metres from the main player: hidden up to the first, and from the second on unless `visibleInFar`.
    float visibleNear = 0.5f, visibleFar = 30, truelySightDistance = 40;
    bool visibleInFar = true;
    bool visible = true;  // false: placement leaves it as it is
    /// Units of the interface. Above 0 its child "Scaler", so wide, is moved up where it would cover a nearer one's;
    /// else that child is the scripts'.
    float stackWidth = 0;
    float scaleByDistance = 0, offsetByDistance = 0.3f;
    static inline Ref<engine::Camera> worldCamera;
    Ref<engine::Camera> uiCamera;
    bool isTalking = false;
    Ref<Transform> holdTransform, topLogoTransform, scalerTransform, entityTransform;
    vec3 prevPos{0}, topLogoPosition{0};
    bool topMost = false;
    engine::Callback<void()> onUpdatePosition;

    virtual Entity* entity() const;
    virtual void SetEntity(Entity* entity);
    /// False when it was bound to this one already.
    virtual bool Init(Entity* entity, bool topMost);
    virtual void SetLuaProperty(const engine::LuaTable& table) {}
    void UpdateToplogoPosition();
    virtual void Update3DToplogoPosition();
    virtual void SetLocalScale() {}
    void SetTopLogoHoldPosition(const std::string& boneName);
    void Unregister();

    void WhenDestroyed() override;

protected:
    friend class TopLogoDepthSort;
    Ref<Entity> entity_;
    float lift_ = 0;  // how far it stands above its place, to leave a nearer one readable
    void TakePlaces(bool topMost);
    void FollowTable(const engine::LuaTable& table);  // its "trans" and "topLogoOffset"
};

class AvatarTopLogo : public TopLogo {
public:
    Ref<Entites::EntityPlayer> entityAvatar;
    Entity* entity() const override;
    void SetEntity(Entity* entity) override;  // keeps players only
    void SetLocalScale() override;
    void SetLuaToplogoHeight(const engine::LuaTable& table);
};

class MonsterTopLogo : public TopLogo {};

class NpcTopLogo : public TopLogo {
public:
    Ref<Entites::EntityMonster> entityMonster;
    vec3 modelCameraOne{10.6f};
    Entity* entity() const override;
    void SetEntity(Entity* entity) override;  // keeps monsters and people only
    bool Init(Entity* entity, bool topMost) override;
    void SetLocalScale() override;
};

/// Places all plates, after everything has moved, and stacks those that ask for it and would cover one another: the
/// nearest stands lowest. On the plates' root; made at first use.
class TopLogoDepthSort : public Core::UIPage {
public:
    std::vector<engine::Ref<TopLogo>> topLogoList;
    engine::vec3 MainPlayerLocal{0};  // the scale of the main player's plate

    /// None while there is no root for plates.
    static TopLogoDepthSort* instance();
    static void RegisterTopLogo(TopLogo* logo);
    static void UnregisterTopLogo(TopLogo* logo);
    void AddTopLogo(TopLogo* logo);
    void RemoveTopLogo(TopLogo* logo);
    /// Requests to sort again: nothing needs it, as all are placed every frame.
    static void ReSetTopLogo() {}
    static engine::Routine DelayReSetTopLogo(float delay);

    void EachLateFrame(float seconds) override;

private:
    struct Shown {
        TopLogo* logo;
        float x, y, depth;  // in the interface's units from the middle of the picture; metres ahead of the camera
    };
    void StackPlates(float seconds);
    std::vector<Shown> shown_;
    static inline engine::Ref<TopLogoDepthSort> instance_;
};
}  // namespace ZQ::Panel

/// Over an actor of a cutscene, or whatever transform the table names as "trans".
class CutsceneTopLogo : public ZQ::Panel::TopLogo {
public:
    bool Init(Entity* entity, bool topMost) override;
    void SetLuaProperty(const engine::LuaTable& table) override;
};

/// The same over a thing that was dropped.
class DropItemTopLogo : public ZQ::Panel::TopLogo {
public:
    engine::LuaTable itemproxy;
    bool Init(Entity* entity, bool topMost) override;
    void SetLuaProperty(const engine::LuaTable& table) override;
    void WhenDestroyed() override;
};
