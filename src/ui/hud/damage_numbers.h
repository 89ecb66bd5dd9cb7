#pragma once
#include <map>

#include "assets/load_task.h"
#include "core/ui_page.h"
#include "engine/animation/clip_player.h"
#include "engine/ui/text.h"

/// Damage numbers on the interface, each over the point of the world where a blow landed. Those that one attacker deals
/// to one target in quick succession push each other up.
///
///     local number = object:GetComponent(ZQ.Panel.DamageNumberItem)
///     local seconds = number:Play { posX = at.x, posY = at.y, posZ = at.z, damageStr = "128",
///                                   collision = true, sourceId = me.id, targetId = foe.id }
///     -- after that time, or at once when it is 0:
///     number:ClearItem()
///
/// What a play doesn't set stays as the last one left it. Threads: main thread.
namespace ZQ::Panel {

class DamageNumberItem : public Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    using vec3 = engine::vec3;
    Ref<engine::Text> text;
    Ref<engine::Transform> trans;
    vec3 holdPos{0};
    Ref<engine::Transform> animTrans;  // what the adjustments below change, after its clip
    Ref<engine::ClipPlayer> animation;
    vec3 offset{0};  // on the interface
    float time = 1;  // seconds that it is shown
    bool adjustActive = false;
    float adjustXAmount = 1, adjustYAmount = 1;
    bool adjustScale = false;
    float fontScale = 1;
    float animAdjust = 1;    // -1 flies to the other side
    bool collision = false;  // pushes others, and is pushed
    float playStartTime = 0;
    int64_t sourceId = 0, targetId = 0;
    engine::LuaTable tableInfo;
    std::string curFontPath;
    static inline engine::LuaTable itemInfo;  // of the next `Play` without one
    static inline bool luatableInfoInit = false;

    static void SetItemInfo(const engine::LuaTable& table);
    /// Answers how long it is to be shown; 0 when there is nothing to see.
    float Play();
    float Play(const engine::LuaTable& table);
    void Init();
    void SetScale(float scale) { fontScale = scale, adjustScale = true; }
    void SetFont(const std::string& fontPath);
    float GetScreenX(float x, float y, float z) const;
    /// Before it is put away.
    void ClearItem();

    void EachFrame(float seconds) override;
    void EachLateFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    bool Place();
    engine::Ptr<Framework::BaseRequest> fontRequest_;
};

/// The numbers that may push each other, by source and target.
class DamageNumberContainer {
public:
    using Items = std::vector<engine::Ref<DamageNumberItem>>;  // in order of their start
    void AddItem(DamageNumberItem* item);
    void RmItem(DamageNumberItem* item);
    Items* GetItems(DamageNumberItem* item);
    bool IsEmpty() const { return sources_.empty(); }

private:
    std::map<int64_t, std::map<int64_t, Items>> sources_;
};

/// The rules of pushing; the main player's script function "getDamageNumberConfig" may change them once a run.
class DamageNumberManager {
public:
    static inline float collisionTime = 0.5f;  // seconds between two starts
    static inline int32_t collisionX = 0, collisionY = 50;
    static inline bool init = false;
    static inline DamageNumberContainer container;

    static void Init();
    static void AddItem(DamageNumberItem* item);
    static void RmItem(DamageNumberItem* item) { container.RmItem(item); }
    static void CheckCollision(DamageNumberItem* item);
    static bool NeedCollision(DamageNumberItem* newItem, DamageNumberItem* oldItem);
};
}  // namespace ZQ::Panel
