#include "engine/physics/puppet.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

void Puppet::Initialize() {
    if (std::exchange(initialized_, true)) return;
    GetWorld().Get<Physics>().SetLayersMeet(layer, layer, false);
    pieces_ = GetWorld().NewObject("Puppet", &Owner());
    pieces_->SetActive(false);
    for (const std::string& name : bones) {
        SceneObject* bone = Owner().FindBelow(name);
        if (bone)
            AddMuscle(bone->GetTransform(), 1 / float(bones.size()));
        else
            Warn("{}: its puppet has no bone \"{}\"", Owner().Describe(), name);
    }
}

/// A capsule from the bone to the middle of what comes next.
void Puppet::AddMuscle(Transform& bone, float share) {
    vec3 end(0);
    int count = 0;
    for (SceneObject* child : bone.Owner().Children())
        if (std::ranges::find(bones, child->name) != bones.end() || (count == 0 && child->name.starts_with("Bip")))
            end += child->GetTransform().LocalPosition() * bone.WorldScale(), ++count;
    if (count) end /= float(count);
    float length = glm::length(end);

    SceneObject* piece = GetWorld().NewObject(bone.Owner().name, pieces_.Get());
    piece->SetLayer(layer);
    piece->GetTransform().SetPosition(bone.Position());
    piece->GetTransform().SetRotation(bone.Rotation());
    SceneObject* shape = GetWorld().NewObject("Shape", piece);
    shape->SetLayer(layer);
    shape->GetTransform().SetLocalPosition(end * 0.5f);
    if (length > 1e-4f) shape->GetTransform().SetLocalRotation(LookRotation(end / length));
    auto* capsule = shape->AddComponent<CapsuleCollider>();
    capsule->SetDirection(2);
    capsule->SetRadius(thickness);
    capsule->SetHeight(length + thickness);

    PuppetMuscle muscle{&bone, piece->AddComponent<Rigidbody>(), nullptr};
    muscle.rigidbody->mass = mass * share;
    muscle.rigidbody->angularDrag = 0.4f;
    for (Transform* above = bone.Parent(); above && !muscle.joint; above = above->Parent())
        for (PuppetMuscle& other : muscles_)
            if (other.bone == above) {
                muscle.joint = piece->AddComponent<CharacterJoint>();
                muscle.joint->connectedBody = other.rigidbody;
                muscle.joint->lowerLimit = vec3(-give), muscle.joint->upperLimit = vec3(give);
            }
    muscles_.push_back(muscle);
}
PuppetMuscle* Puppet::FindMuscle(const std::string& bone) {
    auto found = std::ranges::find_if(
        muscles_, [&](PuppetMuscle& muscle) { return muscle.rigidbody && muscle.rigidbody->Owner().name == bone; });
    return found == muscles_.end() ? nullptr : &*found;
}

void Puppet::SetMode(PuppetMode mode) {
    mode_ = mode;
    Changed();
}
void Puppet::SetState(PuppetState state) {
    state_ = state;
    Changed();
}
void Puppet::Changed() {
    if (!initialized_ || !pieces_) return;
    bool falls = Falls();
    still_ = false;
    if (falls && !std::exchange(fell_, true)) {
        before_.clear();
        for (PuppetMuscle& muscle : muscles_) {
            if (!muscle.bone || !muscle.rigidbody) continue;
            before_.push_back({muscle.bone, muscle.bone->LocalPosition(), muscle.bone->LocalRotation()});
            muscle.rigidbody->GetTransform().SetPosition(muscle.bone->Position());
            muscle.rigidbody->GetTransform().SetRotation(muscle.bone->Rotation());
            muscle.rigidbody->SetVelocity(vec3(0)), muscle.rigidbody->SetAngularVelocity(vec3(0));
        }
    }
    for (PuppetMuscle& muscle : muscles_)
        if (muscle.rigidbody) muscle.rigidbody->SetKinematic(!falls);
    pieces_->SetActive(mode_ != PuppetMode::Disabled);
}
void Puppet::Restore() {
    for (Place& place : std::exchange(before_, {}))
        if (place.bone) place.bone->SetLocalPosition(place.position), place.bone->SetLocalRotation(place.rotation);
    fell_ = false;
    state_ = PuppetState::Alive, mode_ = PuppetMode::Disabled;
    Changed();
}

void Puppet::EachLateFrame(float) {
    if (!initialized_ || mode_ == PuppetMode::Disabled) return;
    bool falls = Falls(), asleep = true;
    for (PuppetMuscle& muscle : muscles_) {
        if (!muscle.bone || !muscle.rigidbody) continue;
        Transform& piece = muscle.rigidbody->GetTransform();
        Transform& from = falls ? piece : *muscle.bone;
        Transform& to = falls ? *muscle.bone : piece;
        vec3 position = from.Position();
        quat rotation = from.Rotation();
        to.SetPosition(position), to.SetRotation(rotation);
        asleep = asleep && muscle.rigidbody->IsSleeping();
    }
    if (falls && state_ == PuppetState::Frozen && asleep && !std::exchange(still_, true))
        for (PuppetMuscle& muscle : muscles_)
            if (muscle.rigidbody) muscle.rigidbody->SetKinematic(true);
    if (afterMuscles) afterMuscles();
}
void Puppet::WhenDestroyed() {
    if (pieces_) Destroy(pieces_.Get());
}

PuppetProp* PuppetPropHolder::Prop() {
    if (!std::exchange(looked_, true)) {
        prop_ = Owner().GetComponentBelow<PuppetProp>(true);
        if (prop_) {
            Transform& place = prop_->GetTransform();
            prop_->held_ = true;
            prop_->parent_ = place.Parent();
            prop_->position_ = place.LocalPosition(), prop_->rotation_ = place.LocalRotation();
        }
    }
    return prop_.Get();
}
void PuppetPropHolder::SetProp(PuppetProp* prop) {
    if (prop == Prop() && (!prop || prop->held_)) return;
    if (PuppetProp* held = prop_.Get()) {
        held->held_ = false;
        held->GetTransform().SetParent(nullptr, true);
        if (!held->Owner().GetComponent<Collider>()) held->Owner().AddComponent<SphereCollider>()->SetRadius(0.1f);
        held->Owner().GetOrAddComponent<Rigidbody>()->SetKinematic(false);
    }
    prop_ = prop;
    if (!prop) return;
    prop->held_ = true;
    if (auto* body = prop->Owner().GetComponent<Rigidbody>()) body->SetKinematic(true);
    Transform& place = prop->GetTransform();
    place.SetParent(prop->parent_ ? prop->parent_.Get() : &GetTransform(), false);
    place.SetLocalPosition(prop->position_), place.SetLocalRotation(prop->rotation_);
}

DESCRIBE(PuppetMode) {
    type.Value("Active", PuppetMode::Active);
    type.Value("Kinematic", PuppetMode::Kinematic);
    type.Value("Disabled", PuppetMode::Disabled);
}
DESCRIBE(PuppetState) {
    type.Value("Alive", PuppetState::Alive);
    type.Value("Dead", PuppetState::Dead);
    type.Value("Frozen", PuppetState::Frozen);
}
DESCRIBE(Puppet) {
    type.Base<Component>();
    type.Summary("Rigid pieces for a figure's bones, which can take over from the animation.");
    type.Fields<&Puppet::bones, &Puppet::thickness, &Puppet::mass, &Puppet::give, &Puppet::layer>();
    type.Property<&Puppet::Mode, &Puppet::SetMode>("mode");
    type.Property<&Puppet::State, &Puppet::SetState>("state");
    type.Methods<&Puppet::Initialize, &Puppet::Restore>();
}
DESCRIBE(PuppetProp) {
    type.Base<Component>();
    type.Summary("What a figure carries and drops when it falls.");
    type.Fields<&PuppetProp::bone>();
}
DESCRIBE(PuppetPropHolder) {
    type.Base<Component>();
    type.Summary("Holds a prop until its figure falls.");
    type.Property<&PuppetPropHolder::Prop, &PuppetPropHolder::SetProp>("prop");
}
}  // namespace engine

GROWS(engine::Puppet::bones);
GROWS(engine::Puppet::muscles_);
GROWS(engine::Puppet::before_);
