/*
 * Shows a number over a point of the world from a script's table. `Play` reads the table once and
 * stores the point, and every late frame the point is projected onto the interface again and
 * `offset` is added. Numbers played with `collision` also go into one static container, filed by
 * source and target. There a new number raises the `offset` of those that started shortly before
 * it, and they move when they are next placed. An item must leave the container before its ids
 * change.
 */
#include "ui/hud/damage_numbers.h"

#include "assets/resources_manager.h"
#include "core/app_facade.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Panel {

/// On the interface, not yet divided by its depth; that is 0 while there is no interface.
static engine::vec4 SeenFromUI(engine::vec3 point) {
    auto* ui = AppFacade::uiManager();
    return ui ? ui->worldToUIMatrix * engine::vec4(point, 1) : engine::vec4(0);
}

// --- playing ---------------------------------------------------------------------------------------------------------

void DamageNumberItem::SetItemInfo(const engine::LuaTable& table) {
    itemInfo = table;
    if (table) luatableInfoInit = true;
}
float DamageNumberItem::Play() {
    // The table stays in `itemInfo`, so another call without one shows the same number again.
    if (itemInfo) return Play(engine::LuaTable(itemInfo));
    luatableInfoInit = false;
    return 0;
}

void DamageNumberItem::Init() {
    if (!trans) trans = &GetTransform();
    if (!text) text = Owner().GetComponentBelow<engine::Text>(true);
    if (!animation) animation = Owner().GetComponentBelow<engine::ClipPlayer>(true);
}

float DamageNumberItem::Play(const engine::LuaTable& table) {
    tableInfo = table;
    Init();
    if (!table || !trans) return 0;
    // Must come before the ids are read below, because the container finds the item by its old
    // ones. With new ids the old entry would stay behind.
    if (collision) DamageNumberManager::RmItem(this);  // it was not cleared
    holdPos = {ReadField(table, "posX", 0.0f, this), ReadField(table, "posY", 0.0f, this),
               ReadField(table, "posZ", 0.0f, this)};
    // The point is not in front of the view, so there is nothing to show and the number isn't
    // filed for pushing.
    if (SeenFromUI(holdPos).w <= 0) return 0;
    // Starting from the table's value also drops whatever pushes the last play had gathered.
    offset = ReadField(table, "offset", vec3(0), this);
    if (text) text->SetText(ReadField(table, "prefix", "", this) + ReadField(table, "damageStr", "", this));
    adjustActive = ReadField(table, "adjustActive", false, this);
    if (adjustActive) {
        adjustXAmount = ReadField(table, "adjustXAmount", 1.0f, this);
        adjustYAmount = ReadField(table, "adjustYAmount", 1.0f, this);
    }
    animAdjust = ReadField(table, "animAdjust", 1.0f, this);
    // Without a clip, `time` keeps its earlier value.
    if (animation)
        if (auto* clip = animation->GetClip(animation->clip ? animation->clip->name : "")) time = clip->Length();
    collision = ReadField(table, "collision", false, this);
    // Start time and ids have to be set before `AddItem`, which files by the ids and at once
    // compares the start times.
    if (collision) {
        playStartTime = float(GetWorld().clock.realTime);
        sourceId = ReadField<int64_t>(table, "sourceId", 0, this);
        targetId = ReadField<int64_t>(table, "targetId", 0, this);
        DamageNumberManager::AddItem(this);
    }
    // Placed and adjusted right here, so that the number needn't wait for the next frame to stand
    // where it belongs.
    Place();
    EachFrame(0);
    return time;
}

// Divides by the depth: seen at (600, 300) with depth 2, the number goes to (300, 150). At a depth
// of 0 or less it stays where it was. The position is set anew each time before `offset` is added,
// so the offset doesn't pile up from frame to frame.
bool DamageNumberItem::Place() {
    engine::vec4 seen = SeenFromUI(holdPos);
    if (seen.w <= 0) return false;
    trans->SetPosition({seen.x / seen.w, seen.y / seen.w, 0});
    trans->SetLocalPosition(trans->LocalPosition() + offset);
    return true;
}
// Multiplies what `animTrans` holds, so it counts on the clip writing fresh values before each
// call. On a value left standing, a factor of 2 would turn 10 into 20 and then 40.
void DamageNumberItem::EachFrame(float) {
    if (!trans || !animTrans) return;  // never played
    vec3 at = animTrans->LocalPosition();
    if (adjustActive) at *= vec3(adjustXAmount, adjustYAmount, 1);
    if (animAdjust != 1) at.x *= animAdjust;
    if (adjustActive || animAdjust != 1) animTrans->SetLocalPosition(at);
    if (adjustScale) animTrans->SetLocalScale(animTrans->LocalScale() * fontScale);
}

// Follows the view as it moves, and takes in pushes that newer numbers have added to `offset`
// since.
void DamageNumberItem::EachLateFrame(float) {
    if (trans) Place();  // else it was never played
}

void DamageNumberItem::SetFont(const std::string& fontPath) {
    // An empty or unchanged path is passed over only if the text already has a font.
    if (!text || (text->GetFont() && (fontPath.empty() || fontPath == curFontPath))) return;
    auto* resources = AppFacade::resManager();
    auto request = resources ? resources->LoadAsset(fontPath, &engine::TypeFor<engine::Font>()) : nullptr;
    auto* font = request ? dynamic_cast<engine::Font*>(request->asset()) : nullptr;
    if (!font) {
        // A failed load leaves the present font and its request as they were.
        if (request) request->Dispose();
        return;
    }
    text->SetFont(font);
    curFontPath = fontPath;
    // The earlier request is given up only now that the text no longer uses its font.
    if (auto before = std::exchange(fontRequest_, request)) before->Dispose();
}
float DamageNumberItem::GetScreenX(float x, float y, float z) const {
    return SeenFromUI({x, y, z}).x;
}
void DamageNumberItem::ClearItem() {
    tableInfo.Release();
    if (collision) DamageNumberManager::RmItem(this);
}
void DamageNumberItem::WhenDestroyed() {
    ClearItem();
    if (fontRequest_) fontRequest_->Dispose();
}

// --- pushing ---------------------------------------------------------------------------------------------------------

void DamageNumberContainer::AddItem(DamageNumberItem* item) {
    // Appending keeps the list in order of start, since `Play` stamps the time just before.
    if (item && item->Alive()) sources_[item->sourceId][item->targetId].push_back(item);
}
DamageNumberContainer::Items* DamageNumberContainer::GetItems(DamageNumberItem* item) {
    auto source = item ? sources_.find(item->sourceId) : sources_.end();
    if (source == sources_.end()) return nullptr;
    auto target = source->second.find(item->targetId);
    return target == source->second.end() ? nullptr : &target->second;
}
void DamageNumberContainer::RmItem(DamageNumberItem* item) {
    Items* items = GetItems(item);
    if (!items) return;
    // Entries whose item is gone are swept out along the way.
    std::erase_if(*items, [&](auto& other) { return !other || other.Get() == item; });
    // Empty lists and sources are erased too, so `GetItems` answers null instead of an empty list
    // and `IsEmpty` stays true to its name.
    if (!items->empty()) return;
    auto source = sources_.find(item->sourceId);
    source->second.erase(item->targetId);
    if (source->second.empty()) sources_.erase(source);
}

void DamageNumberManager::Init() {
    // The flag goes up before the player is looked for, so a first call without a player leaves
    // the values as they are.
    if (std::exchange(init, true)) return;
    auto* player = Entites::EntityMainPlayer::p.Get();
    engine::LuaTable config = player ? player->CallLua<engine::LuaTable>("getDamageNumberConfig") : engine::LuaTable();
    collisionTime = ReadField(config, "collisionTime", collisionTime, player);
    collisionX = ReadField(config, "collisionX", collisionX, player);
    collisionY = ReadField(config, "collisionY", collisionY, player);
}
void DamageNumberManager::AddItem(DamageNumberItem* item) {
    Init();
    // Filed first, because `CheckCollision` looks the list up in the container.
    container.AddItem(item);
    CheckCollision(item);
}
// Walks from the newest back, comparing each number with its next younger neighbour and not with
// the newest. With starts at 0, 0.4 and 0.8 s and a limit of 0.5, the third pushes the second and
// that one the first. By then the first has been raised twice, by 100 at the default 50, and the
// second once.
void DamageNumberManager::CheckCollision(DamageNumberItem* item) {
    auto* items = container.GetItems(item);
    if (!items) return;
    DamageNumberItem* above = item;
    for (size_t i = items->size() - 1; i-- > 0;) {
        DamageNumberItem* older = (*items)[i].Get();
        if (!older) continue;
        // The first gap that is too long ends the chain, and everything older stays put.
        if (!NeedCollision(above, older)) return;
        // The sideways push follows the older number's own `animAdjust`: at -1, a `collisionX` of
        // 30 moves it by -30.
        older->offset += engine::vec3(older->animAdjust * float(collisionX), float(collisionY), 0);
        above = older;
    }
}
bool DamageNumberManager::NeedCollision(DamageNumberItem* newItem, DamageNumberItem* oldItem) {
    if (!newItem || !oldItem || newItem == oldItem) return false;
    float after = newItem->playStartTime - oldItem->playStartTime;
    return after >= 0 && after <= collisionTime;
}

DESCRIBE(DamageNumberItem) {
    using Self = DamageNumberItem;
    type.Base<Core::UIPage>();
    type.Summary("A damage number over a point of the world.");
    type.Fields<&Self::animTrans, &Self::time, &Self::adjustActive, &Self::adjustXAmount, &Self::adjustYAmount,
                &Self::adjustScale, &Self::fontScale>();
    type.States<&Self::offset, &Self::animAdjust, &Self::playStartTime, &Self::sourceId, &Self::targetId>();
    type.Statics<&Self::itemInfo, &Self::luatableInfoInit, &Self::SetItemInfo>();
    // The casts choose between the two overloads, as the bare name would be ambiguous.
    type.Method<static_cast<float (Self::*)()>(&Self::Play)>("Play");
    type.Method<static_cast<float (Self::*)(const engine::LuaTable&)>(&Self::Play)>("Play");
    type.Methods<&Self::Init, &Self::SetScale, &Self::SetFont, &Self::GetScreenX, &Self::ClearItem>();
}
}  // namespace ZQ::Panel
