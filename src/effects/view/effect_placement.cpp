/*
 * Gives an effect's instance its parent, position, rotation and scale, from the description table
 * and the mount type. UpdateEffectTransform chooses the branch: world effects are finished there,
 * while camera, screen and weapon effects get a parent and then share PlaceInside. The remaining
 * types go through PlaceOnCharacter, which first hangs the instance on a bone or the model root
 * and then lets the mount type move it elsewhere. The branches rely on the roots and bone lookups
 * that InitEffect stores. They run once from SetUp, and again from HangAgain when a lost part has
 * been replaced.
 */
#include "camera/camera_view.h"
#include "core/game_log.h"
#include "core/utility/putil.h"
#include "core/utility/putil_objects.h"
#include "effects/view/effect_view.h"
#include "entities/display_entity.h"
#include "entities/script_fields.h"

/// Where a new instance stands: by the mount type of its description.
namespace ZQ::FwGame {
using engine::LuaTable;
using engine::SceneObject;
using engine::Transform;
using engine::vec2;
using engine::vec3;

/// "position", "rotation" and "scale" inside the parent that it has.
static void PlaceInside(const LuaTable& description, Transform& instance) {
    // The values are local, so the callers settle the parent first.
    instance.SetLocalPosition(ReadField(description, "position", vec3(0)));
    instance.SetLocalEuler(ReadField(description, "rotation", vec3(0)));
    instance.SetLocalScale(ReadField(description, "scale", vec3(1)));
}

void EffectView::UpdateEffectTransform(const LuaTable& description, Transform& instance, EffectMountType mountType) {
    switch (mountType) {
        case EffectMountType::World:
            instance.SetParent(&GetTransform(), false);
            // Position and rotation are world values although the parent is the view; a missing
            // one is taken from the model root as it stands now. The scale stays local.
            instance.SetPosition(ReadField(description, "position", modelRoot ? modelRoot->Position() : vec3(0)));
            instance.SetEuler(ReadField(description, "rotation", modelRoot ? modelRoot->Euler() : vec3(0)));
            instance.SetLocalScale(ReadField(description, "scale", vec3(1)));
            return;
        case EffectMountType::Camera:
            // Without a world camera the instance keeps the parent it has, and the description
            // applies inside that.
            if (engine::Camera* camera = CameraView::worldCamera.Get())
                instance.SetParent(&camera->GetTransform(), false);
            return PlaceInside(description, instance);
        case EffectMountType::UICamera:
            return PlaceOnScreen(description, instance);
        case EffectMountType::HangWeapon:
        case EffectMountType::HangWeapon_Top:
        case EffectMountType::HangWeapon_Center:
        case EffectMountType::HangWeapon_Bottom:
            return PlaceOnWeapon(description, instance, mountType);
        default:
            // Numbers outside the enum arrive here as well, because SetUp casts the table's number
            // unchecked; they end up on the bone or the model root.
            return PlaceOnCharacter(description, instance, mountType);
    }
}

void EffectView::PlaceOnCharacter(const LuaTable& description, Transform& instance, EffectMountType mountType) {
    std::string bone = ReadField(description, "bone", "");
    Transform* attach = nullptr;
    // A missing lookup, an empty name, useHitBone or an unknown bone all lead to the model root.
    if (getBone && !bone.empty() && !ReadField(description, "useHitBone", false)) attach = getBone(bone);
    if (!attach) attach = modelRoot.Get();

    bool inWorld = ReadField(description, "keepWorldPos", false);
    vec3 position = ReadField(description, "position", vec3(0)), scale = ReadField(description, "scale", vec3(1));
    instance.SetLocalScale(scale);
    // Taken before the parent changes and put back after it, so the instance has the same local
    // rotation under its new parent.
    engine::quat turn = instance.LocalRotation();
    if (inWorld) instance.SetPosition(position);
    if (!attach) Utility::GameLog::LogError("targetTransform is null");
    if (attach) instance.SetParent(attach);
    instance.SetLocalRotation(turn);
    vec3 ahead = position;
    // The height is dropped here: (1, 2, 3) becomes (1, 0, 3). A position kept in the world is not
    // affected.
    if (ReadField(description, "EffectSelfMoveBase", false)) ahead.y = 0;
    if (!inWorld) instance.SetLocalPosition(ahead);
    // EachFrame moves the position root only once a frame; without this step the cases below could
    // hang the instance on a stale place.
    if (positionRoot && modelRoot) positionRoot->SetPosition(modelRoot->Position());

    switch (mountType) {
        case EffectMountType::Local:
            instance.SetParent(&GetTransform());
            // Placed once by the model root's pose but hung on the view. With an unturned,
            // unscaled root at (10, 0, 0), position (0, 1, 2) gives (10, 1, 2).
            if (!inWorld && modelRoot) {
                instance.SetPosition(modelRoot->PointToWorld(ahead));
                instance.SetRotation(modelRoot->Rotation());
            }
            break;
        case EffectMountType::FollowPosition:
            instance.SetParent(positionRoot.Get());
            break;
        case EffectMountType::FollowPositionAndRotation:
            instance.SetParent(modelRoot.Get());
            break;
        case EffectMountType::FollowBoneHeight:
            instance.SetParent(positionRoot.Get());
            // Only the height under the position root survives: (0.3, 1.6, -0.2) becomes (0, 1.6,
            // 0), with no turn and scale one.
            instance.SetLocal({0, instance.LocalPosition().y, 0}, engine::identity, vec3(1));
            break;
        case EffectMountType::HangTarget:
            // Without followTarget, a target or its agent, the instance stays on the bone or model
            // root chosen above.
            if (auto* target = ReadField(description, "followTarget", false)
                                   ? ReadField<Entites::DisplayEntity*>(description, "hangTarget")
                                   : nullptr;
                target && target->positionAgent)
                instance.SetParent(&target->positionAgent->GetTransform());
            break;
        default:
            break;
    }
    // Set once more under the final parent, since the steps above may have changed the local
    // scale; FollowBoneHeight, for one, resets it to one.
    if (ReadField(description, "useModelSize", false)) instance.SetLocalScale(scale);
    // A zero rotation counts as none given, so the turn that the mount type left remains.
    if (vec3 rotation = ReadField(description, "rotation", vec3(0)); rotation != vec3(0))
        instance.SetLocalEuler(rotation);
    if (ReadField(description, "faceToSource", false)) {
        vec3 source = ReadField(description, "sourcePosition", vec3(0));
        // The source's height is replaced by the instance's own, so it turns without tilting: from
        // height 1, a source at (5, 9, 0) is looked at as (5, 1, 0). This comes last and overrides
        // the rotation above.
        instance.LookAt({source.x, instance.Position().y, source.z});
    }
}

void EffectView::PlaceOnScreen(const LuaTable& description, Transform& instance) {
    if (Transform* root = modelRoot.Get()) {
        // This scales the model root itself, not the instance, so everything below the root is
        // affected and the latest screen effect decides. The anchor, too, moves the root.
        root->SetLocalScale(ReadField(description, "parentScale", vec3(1, 1, 0)));
        instance.SetParent(root, false);
        if (root->Owner().Rectangle())
            Utility::PUtil::SetAnchorPosition(root->Owner(), AnchorType(ReadField(description, "anchorType", 0)),
                                              ReadField(description, "anchorOffset", vec2(0)));
    }
    PlaceInside(description, instance);
}

void EffectView::PlaceOnWeapon(const LuaTable& description, Transform& instance, EffectMountType mountType) {
    const char* name = mountType == EffectMountType::HangWeapon_Top      ? "Hp_Effect_Hang_Top"
                       : mountType == EffectMountType::HangWeapon_Center ? "Hp_Effect_Hang_Center"
                       : mountType == EffectMountType::HangWeapon_Bottom ? "Hp_Effect_Hang_Bottom"
                                                                         : "Hp_Effect_Hang";
    // The lookup gets the weapon's equipId and the hang point's name; when it finds nothing the
    // effect goes to the model root.
    Transform* attach = getWeaponBone ? getWeaponBone(ReadField(description, "equipId", 0), name) : nullptr;
    if (!attach) attach = modelRoot.Get();
    if (attach) instance.SetParent(attach);
    PlaceInside(description, instance);
}
}  // namespace ZQ::FwGame
