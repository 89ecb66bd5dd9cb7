/*
 * Keeps name plates above heads and stops them from covering each other. A plate is bound by Init
 * or by a script table and registers with one sorter, which sits on the plate canvas and is
 * created when first needed. In each late frame the sorter has every listed plate follow its
 * anchor, then lifts those that overlap a nearer one. The order matters, as stacking reads the
 * places, active states and shared camera that the first step leaves behind.
 */
#include "ui/plates/top_logo.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "core/app_facade.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "entities/entity_monster.h"
#include "ui/manager/ui_manager.h"

namespace ZQ::Panel {
using engine::vec3;
using Entites::EntityMainPlayer;

// --- binding ---------------------------------------------------------------------------------------------------------

Entites::DisplayEntity* TopLogo::entity() const {
    return entity_.Get();
}
void TopLogo::SetEntity(Entity* entity) {
    entity_ = entity;
}

void TopLogo::TakePlaces(bool onTop) {
    topLogoTransform = &GetTransform();
    // StackPlates lifts this child and not the plate itself, whose position is rewritten as it
    // follows its anchor. A plate without a "Scaler" takes no part in stacking.
    scalerTransform = GetTransform().Find("Scaler");
    topMost = onTop;
}
// Returns false and changes nothing when the plate already has this entity, so it can be called
// repeatedly without losing state. That includes null on a plate that has none.
bool TopLogo::Init(Entity* bound, bool onTop) {
    if (entity() == bound) return false;
    SetEntity(bound);
    if (bound) entityTransform = Entites::AgentOf(bound);
    TakePlaces(onTop);
    offset = {0, bound ? bound->GetField("topLogoOffset", 0.0f) : 0, 0};
    prevPos = vec3(0);
    // Registering switches the plate on, and the update after it may switch it off again for
    // distance. The other way round, a plate out of range would show until the next late frame.
    TopLogoDepthSort::RegisterTopLogo(this);
    UpdateToplogoPosition();
    return true;
}
// For plates without an entity: the transform to follow comes from the table. If "trans" is
// missing the plate is listed but stays where it is, and a missing offset counts as 0.
void TopLogo::FollowTable(const engine::LuaTable& table) {
    entityTransform = ReadField(table, "trans", Ref<Transform>(), this);
    offset = {0, ReadField(table, "topLogoOffset", 0.0f, this), 0};
    TopLogoDepthSort::RegisterTopLogo(this);
}
// A bone found here takes precedence over the entity's own transform when the plate is placed.
// Without an entity the earlier choice stays.
void TopLogo::SetTopLogoHoldPosition(const std::string& boneName) {
    if (entity()) holdTransform = entity()->GetBone(boneName);
}
void TopLogo::Unregister() {
    TopLogoDepthSort::UnregisterTopLogo(this);
}
void TopLogo::WhenDestroyed() {
    prevPos = offset = vec3(0);
    Unregister();
    SetEntity(nullptr);
}

// --- placing ---------------------------------------------------------------------------------------------------------

void TopLogo::UpdateToplogoPosition() {
    // entityTransform must be set even when the plate hangs on a bone. While visible is false the
    // plate is not moved, and its active state is left alone.
    if (entityTransform && visible) Update3DToplogoPosition();
}
void TopLogo::Update3DToplogoPosition() {
    auto* player = EntityMainPlayer::p.Get();
    if (!player || !player->positionAgent) return;
    if (Transform* anchor = holdTransform ? holdTransform.Get() : entityTransform.Get())
        topLogoPosition = anchor->Position() + offset;
    // Shared by all plates: the first one placed looks it up for the others and for StackPlates,
    // and an empty reference is looked up again.
    if (!worldCamera) worldCamera = AppFacade::uiManager() ? AppFacade::uiManager()->worldCamera() : nullptr;
    if (!worldCamera) return;
    float fromPlayer = glm::distance(topLogoPosition, player->positionAgent->GetTransform().Position());
    // Both limits belong to the hidden side. With near 1 and far 20, a plate at 1 or at 20 is off
    // and one at 19.9 is on; visibleInFar lifts the far limit but not the near one.
    if (fromPlayer <= visibleNear || (!visibleInFar && fromPlayer >= visibleFar)) return Owner().SetActive(false);
    Transform &camera = worldCamera->GetTransform(), &self = GetTransform();
    // Beside the eye nothing of it is seen; but a collider on it, as on a portal's name, always needs a size.
    float depth = std::max(0.1f, std::abs(glm::dot(topLogoPosition - camera.Position(), camera.Forward())));
    Owner().SetActive(true);
    self.SetPosition(topLogoPosition);
    // Takes the camera's rotation instead of turning towards its position, so all plates lie
    // parallel to the screen and line up in rows.
    self.SetRotation(camera.Rotation());
    // Cancels perspective: at depth 10 the plate is ten times as large and appears a tenth of
    // that, so its size on screen does not change with distance.
    self.SetLocalScale(vec3(depth));
}

// --- players, monsters and people ------------------------------------------------------------------------------------

Entites::DisplayEntity* AvatarTopLogo::entity() const {
    return entityAvatar.Get();
}
// An entity of another kind becomes null here, and the plate then counts as unbound.
void AvatarTopLogo::SetEntity(Entity* entity) {
    entityAvatar = dynamic_cast<Entites::EntityPlayer*>(entity);
}
// The main player's plate leaves its scale in the sorter, where NpcTopLogo::SetLocalScale picks it
// up. Other players' plates do nothing here.
void AvatarTopLogo::SetLocalScale() {
    auto* sorter = entityAvatar && entityAvatar->isMainPlayer() ? TopLogoDepthSort::instance() : nullptr;
    if (sorter) sorter->MainPlayerLocal = GetTransform().LocalScale();
}
void AvatarTopLogo::SetLuaToplogoHeight(const engine::LuaTable& table) {
    offset = {0, ReadField(table, "topLogoOffset", 0.0f, this), 0};
    UpdateToplogoPosition();
}

Entites::DisplayEntity* NpcTopLogo::entity() const {
    return entityMonster.Get();
}
void NpcTopLogo::SetEntity(Entity* entity) {
    entityMonster = dynamic_cast<Entites::EntityMonster*>(entity);
}
bool NpcTopLogo::Init(Entity* entity, bool topMost) {
    bool bound = TopLogo::Init(entity, topMost);
    // Has to follow the base Init, since placing the plate writes the scale as well. It is applied
    // even when the base reports that nothing changed.
    GetTransform().SetLocalScale(modelCameraOne);
    return bound;
}
void NpcTopLogo::SetLocalScale() {
    auto* sorter = TopLogoDepthSort::instance();
    // Zero means that the main player's plate has not left a scale yet, so the plate keeps its
    // own.
    if (sorter && sorter->MainPlayerLocal != vec3(0)) GetTransform().SetLocalScale(sorter->MainPlayerLocal);
}

// --- the sorter ------------------------------------------------------------------------------------------------------

TopLogoDepthSort* TopLogoDepthSort::instance() {
    if (instance_) return instance_.Get();
    auto* ui = AppFacade::uiManager();
    engine::Canvas* root = ui ? ui->ui3DRoot() : nullptr;
    if (root) instance_ = root->Owner().AddComponent<TopLogoDepthSort>();
    return instance_.Get();
}
void TopLogoDepthSort::RegisterTopLogo(TopLogo* logo) {
    if (auto* sorter = instance()) sorter->AddTopLogo(logo);
}
void TopLogoDepthSort::UnregisterTopLogo(TopLogo* logo) {
    // Reads instance_ directly, so that a plate destroyed during shutdown does not create a new
    // sorter just to leave it.
    if (instance_) instance_->RemoveTopLogo(logo);
}
// Switches the plate on even if it is already listed, but lists it once, so it is not placed twice
// in a frame.
void TopLogoDepthSort::AddTopLogo(TopLogo* logo) {
    if (!logo) return;
    logo->Owner().SetActive(true);
    if (std::find(topLogoList.begin(), topLogoList.end(), logo) == topLogoList.end()) topLogoList.push_back(logo);
}
void TopLogoDepthSort::RemoveTopLogo(TopLogo* logo) {
    std::erase(topLogoList, logo);
}
engine::Routine TopLogoDepthSort::DelayReSetTopLogo(float) {
    co_return;
}

// The count is taken at the start, so plates added during the pass wait for the next frame, and
// the check against the current size covers removals: if 5 plates become 3, the loop ends at 3.
void TopLogoDepthSort::EachLateFrame(float seconds) {
    if (!EntityMainPlayer::p) return;
    // An activated plate may take others out of the list.
    for (size_t i = 0, count = topLogoList.size(); i < std::min(count, topLogoList.size()); ++i)
        if (topLogoList[i]) topLogoList[i]->UpdateToplogoPosition();
    StackPlates(seconds);
}

// Works in interface units as seen from the camera, where plates at different depths can be
// compared directly. Nearer plates keep their place and farther ones move up in rows of 44.
void TopLogoDepthSort::StackPlates(float seconds) {
    engine::Camera* camera = TopLogo::worldCamera.Get();
    const float unit = GetTransform().WorldScale().x;  // of the interface, a metre from the camera
    if (!camera || unit <= 0) return;
    constexpr float height = 44;
    constexpr int rows = 8;
    const engine::Transform& eye = camera->GetTransform();
    const vec3 place = eye.Position(), ahead = eye.Forward(), right = eye.Right(), up = eye.Up();
    shown_.clear();
    for (auto& logo : topLogoList) {
        if (!logo || logo->stackWidth <= 0 || !logo->scalerTransform || !logo->Owner().Active()) continue;
        vec3 way = logo->topLogoPosition - place;
        // Dividing by depth times unit turns metres into interface units: with a unit of 0.01, a
        // plate 1 to the right at depth 10 lies at x = 10. Plates behind the eye or within 0.1 of
        // it are left out.
        float depth = glm::dot(way, ahead), size = depth * unit;
        if (depth > 0.1f) shown_.push_back({logo.Get(), glm::dot(way, right) / size, glm::dot(way, up) / size, depth});
    }
    // Who stands above another has to come clearly nearer before they change places.
    auto order = [](const Shown& a) { return a.depth + (a.logo->lift_ > 1 ? 0.5f : 0.0f); };
    // Nearest first. A lifted plate counts as half a metre farther: at depth 10 it sorts as 10.5
    // and stays above a neighbour at 10.3 until it comes nearer than 9.8.
    std::ranges::sort(shown_, {}, order);
    // Each plate is tested only against those before it, whose heights are already settled, so the
    // nearest is never lifted.
    for (size_t i = 0; i < shown_.size(); ++i) {
        Shown& one = shown_[i];
        const float home = one.y;
        // Who was lifted over another stays until they are well apart: figures never stand quite still.
        const float more = one.logo->lift_ > 1 ? 14 : 0;
        // Widths of 100 and 60 overlap when the centres are less than 80 apart, or 94 once this
        // plate is lifted. The 1 taken off the height keeps a plate exactly one row up from
        // counting as covered through rounding.
        auto covers = [&](const Shown& other) {
            const float apart = (one.logo->stackWidth + other.logo->stackWidth) / 2 + more;
            return std::abs(one.x - other.x) < apart && std::abs(one.y - other.y) < height - 1;
        };
        const auto nearer = shown_.begin() + ptrdiff_t(i);
        auto other = std::find_if(shown_.begin(), nearer, covers);
        // Each try sits one row above the plate in the way, then searches again from the nearest.
        // Every try raises y by more than 1, so it cannot go back and forth, and eight tries bound
        // the work.
        for (int row = 0; row < rows && other != nearer; ++row) {
            one.y = other->y + height;
            other = std::find_if(shown_.begin(), nearer, covers);
        }
        if (other != nearer) one.y = home;  // no room: covered, but there
        float& lift = one.logo->lift_;
        const float wanted = one.y - home, before = lift;
        // Eases towards the wanted lift at a pace that does not depend on the frame rate. At 60
        // frames a second about 18% of the gap closes per frame, so from 0 to 44 the first step is
        // near 8. Within half a unit it snaps, as easing alone would never quite arrive.
        lift = std::abs(wanted - lift) < 0.5f ? wanted : glm::mix(wanted, lift, std::exp(-12 * seconds));
        if (lift != before) one.logo->scalerTransform->SetLocalPosition({0, lift, 0});
    }
}

static bool IsTopMost(TopLogo& logo) {
    return logo.topMost;
}
static engine::Ptr<engine::Steppable> DelayForScripts(float delay) {
    return TopLogoDepthSort::DelayReSetTopLogo(delay).Shared();
}

DESCRIBE(TopLogo) {
    using Self = TopLogo;
    type.Base<Core::UIPage>();
    type.Summary("A plate above a head.");
    type.Fields<&Self::offsetExtra, &Self::visibleNear, &Self::truelySightDistance, &Self::visibleFar,
                &Self::visibleInFar, &Self::visible, &Self::stackWidth, &Self::scaleByDistance,
                &Self::offsetByDistance>();
    type.States<&Self::offset, &Self::uiCamera, &Self::isTalking, &Self::holdTransform, &Self::topLogoTransform,
                &Self::scalerTransform, &Self::entityTransform, &Self::prevPos, &Self::topLogoPosition,
                &Self::onUpdatePosition>();
    type.Statics<&Self::worldCamera>();
    // Assigning this changes the binding alone; the transform, offset and registration come from
    // Init, which then sees the same entity and returns false.
    type.Property<&Self::entity, &Self::SetEntity>("entity");
    // Without a setter: scripts choose it through Init.
    type.Property<&IsTopMost>("topMost");
    type.Methods<&Self::Init, &Self::SetLuaProperty, &Self::UpdateToplogoPosition, &Self::Update3DToplogoPosition,
                 &Self::SetTopLogoHoldPosition, &Self::Unregister>();
}
DESCRIBE(AvatarTopLogo) {
    type.Base<TopLogo>();
    type.Summary("The plate of a player.");
    type.States<&AvatarTopLogo::entityAvatar>();
    type.Methods<&AvatarTopLogo::SetLuaToplogoHeight>();
}
DESCRIBE(MonsterTopLogo) {
    type.Base<TopLogo>();
    type.Summary("The plate of a monster.");
}
DESCRIBE(NpcTopLogo) {
    type.Base<TopLogo>();
    type.Summary("The plate of a villager.");
    type.States<&NpcTopLogo::entityMonster, &NpcTopLogo::modelCameraOne>();
}
DESCRIBE(TopLogoDepthSort) {
    using Self = TopLogoDepthSort;
    type.Base<Core::UIPage>();
    type.Summary("Places all plates.");
    type.StaticProperty<&Self::instance>("instance");
    type.States<&Self::MainPlayerLocal, &Self::topLogoList>();
    type.Statics<&Self::RegisterTopLogo, &Self::UnregisterTopLogo, &Self::ReSetTopLogo>();
    type.Static<&DelayForScripts>("DelayReSetTopLogo");
    type.Methods<&Self::AddTopLogo, &Self::RemoveTopLogo>();
}
}  // namespace ZQ::Panel

// --- actors and dropped things ---------------------------------------------------------------------------------------

bool CutsceneTopLogo::Init(Entity*, bool onTop) {
    TakePlaces(onTop);
    return true;
}
void CutsceneTopLogo::SetLuaProperty(const engine::LuaTable& table) {
    FollowTable(table);
}
bool DropItemTopLogo::Init(Entity*, bool onTop) {
    TakePlaces(onTop);
    return true;
}
void DropItemTopLogo::SetLuaProperty(const engine::LuaTable& table) {
    // The whole table is kept as well, so scripts can reach the item's data through the plate;
    // WhenDestroyed releases it.
    itemproxy = table;
    FollowTable(table);
}
void DropItemTopLogo::WhenDestroyed() {
    // The base goes first and takes the plate off the sorter's list before the table is let go.
    TopLogo::WhenDestroyed();
    itemproxy.Release();
}

DESCRIBE(CutsceneTopLogo) {
    type.Base<ZQ::Panel::TopLogo>();
    type.Summary("The plate of an actor in a cutscene.");
}
DESCRIBE(DropItemTopLogo) {
    type.Base<ZQ::Panel::TopLogo>();
    type.Summary("The plate of a thing that lies on the ground.");
    type.States<&DropItemTopLogo::itemproxy>();
}

GROWS(ZQ::Panel::TopLogoDepthSort::topLogoList);
GROWS(ZQ::Panel::TopLogoDepthSort::shown_);
