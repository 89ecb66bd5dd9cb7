#pragma once
#include <utility>
#include <vector>

#include "engine/base/maths.h"
#include "engine/scene/component.h"

/// Where an object is: position, rotation and scale inside its parent. Every scene object has exactly one.
/// Left-handed, y up, z forward; Euler angles in degrees, read back in [0, 360).
/// World values are computed when they are asked for. Threads: main thread.
namespace engine {

/// Told at once of every move of a transform or of a parent: by the hundred each frame, so it only takes a note.
class MoveWatcher {
public:
    virtual void PlaceMoved() = 0;

protected:
    ~MoveWatcher() = default;

private:
    friend class Transform;
    MoveWatcher* nextWatcher_ = nullptr;
};

/// Watchers belong to the main thread. Another one that moves transforms keeps them here, to be told afterwards.
/// Example: { MoveNotes::Hold hold(notes); figure.Pose(); }  ...  notes.Tell();   // on the main thread
class MoveNotes {
public:
    void Tell() {
        for (MoveWatcher* watcher : std::exchange(watchers_, {})) watcher->PlaceMoved();
    }
    class Hold {
    public:
        explicit Hold(MoveNotes& notes) : before_(std::exchange(held_, &notes)) {}
        ~Hold() { held_ = before_; }
        Hold(const Hold&) = delete;

    private:
        MoveNotes* before_;
    };

private:
    friend class Transform;
    static inline constinit thread_local MoveNotes* held_ = nullptr;
    std::vector<MoveWatcher*> watchers_;
};

class Transform : public Component {
public:
    virtual vec3 LocalPosition() const { return position_; }
    virtual void SetLocalPosition(vec3 position);
    const quat& LocalRotation() const { return rotation_; }
    void SetLocalRotation(const quat& rotation);
    vec3 LocalScale() const { return scale_; }
    void SetLocalScale(vec3 scale);
    /// All three in one move, for who writes many of them each frame. The rotation has length 1.
    void SetLocal(vec3 position, const quat& rotation, vec3 scale);
    /// For who moves a whole figure and has the matrices anyway: they have to be right, and every node below that is
    /// `Posed` gets its own call afterwards. All others below move along. From any thread, if no other one touches the
    /// tree.
    void SetPose(vec3 position, const quat& rotation, vec3 scale, const mat4& toWorld);
    bool Posed() const { return posed_; }
    void SetPosed(bool posed) { posed_ = posed; }
    vec3 LocalEuler() const { return ToEuler(rotation_); }
    void SetLocalEuler(vec3 degrees) { SetLocalRotation(FromEuler(degrees)); }

    vec3 Position() const;
    void SetPosition(vec3 position);
    quat Rotation() const;
    void SetRotation(const quat& rotation);
    vec3 Euler() const { return ToEuler(Rotation()); }
    void SetEuler(vec3 degrees) { SetRotation(FromEuler(degrees)); }
    /// The scale in the world; exact as long as no parent is scaled unevenly and turned.
    vec3 WorldScale() const;

    vec3 Forward() const { return Rotation() * vec3(0, 0, 1); }
    vec3 Right() const { return Rotation() * vec3(1, 0, 0); }
    vec3 Up() const { return Rotation() * vec3(0, 1, 0); }
    void SetForward(vec3 direction) { SetRotation(LookRotation(direction)); }
    void LookAt(vec3 point, vec3 up = {0, 1, 0});
    void Rotate(vec3 degrees, bool inWorld = false);
    void RotateAround(vec3 point, vec3 axis, float degrees);
    void Translate(vec3 way, bool inWorld = false);

    const mat4& ToWorld() const;
    mat4 ToLocal() const;
    vec3 PointToWorld(vec3 point) const { return vec3(ToWorld() * vec4(point, 1)); }
    vec3 PointToLocal(vec3 point) const;
    vec3 DirectionToWorld(vec3 direction) const { return Rotation() * direction; }  // without scale
    vec3 DirectionToLocal(vec3 direction) const;
    vec3 VectorToWorld(vec3 vector) const { return vec3(ToWorld() * vec4(vector, 0)); }  // with scale
    vec3 VectorToLocal(vec3 vector) const;

    Transform* Parent() const;
    /// Keeps the placement in the world, or the local values.
    void SetParent(Transform* parent, bool keepWorld = true);
    int ChildCount() const;
    Transform* Child(int index) const;  // none outside
    /// By name, or by path "a/b/c"; direct children only at each step, inactive ones too.
    Transform* Find(const std::string& path) const;
    int SiblingIndex() const;
    void SetSiblingIndex(int index);               // past the end: last
    bool IsChildOf(const Transform* other) const;  // itself counts

    /// Raised by every move of it or of a parent; owned by the one class that clears it.
    bool Changed() const { return changed_; }
    void ClearChanged() { changed_ = false; }
    /// Grows with every move of it or of a parent: for several watchers.
    uint32_t MoveCount() const { return moves_; }
    /// The watcher leaves before it ends. One watches one transform.
    void Watch(MoveWatcher& watcher);
    void Unwatch(MoveWatcher& watcher);

    /// On the interface, for who keeps something made from a whole tree. They grow on an object and on all above it:
    /// with every move; and when anything came, went, was switched on or off, or changed places among its siblings.
    uint32_t MovesBelow() const { return movesBelow_; }
    uint32_t TreeChanges() const { return treeChanges_; }
    void TreeChanged();
    /// Grows when it or a direct child did one of that, or got another size or scale: for who lays the children out.
    uint32_t ShapeChanges() const { return shapeChanges_; }
    void ShapeChanged();

protected:
    friend class SceneObject;
    friend class TreeBuilder;
    void Moved();

private:
    void SpreadMove();
    void TellWatchers();
    // Three cache lines: what a component is, the place inside its parent, the place in the world.
    mutable bool stale_ = true;
    bool changed_ = true, posed_ = false;
    vec3 position_{0};
    quat rotation_ = identity;
    vec3 scale_{1};
    MoveWatcher* watchers_ = nullptr;
    uint32_t moves_ = 0, movesBelow_ = 0, treeChanges_ = 0, shapeChanges_ = 0;
    mutable mat4 toWorld_{1};
};

/// A rectangle on the interface, held to its parent's by anchors (0 to 1 of the parent's size).
///   size = parent size x (anchorMax - anchorMin) + sizeDelta
///   anchoredPosition = from the anchors' point to the pivot; local position is seen from the parent's pivot
class RectTransform : public Transform {
public:
    vec3 LocalPosition() const override;
    void SetLocalPosition(vec3 position) override;

    vec2 AnchorMin() const { return anchorMin_; }
    vec2 AnchorMax() const { return anchorMax_; }
    vec2 Pivot() const { return pivot_; }
    vec2 AnchoredPosition() const { return anchoredPosition_; }
    vec2 SizeDelta() const { return sizeDelta_; }
    void SetAnchorMin(vec2 anchor);
    void SetAnchorMax(vec2 anchor);
    void SetPivot(vec2 pivot);
    void SetAnchoredPosition(vec2 position);
    void SetSizeDelta(vec2 delta);
    /// Distance of the lower left corner from the anchors' lower left one, and of the upper right ones.
    vec2 OffsetMin() const { return anchoredPosition_ - sizeDelta_ * pivot_; }
    vec2 OffsetMax() const { return anchoredPosition_ + sizeDelta_ * (vec2(1) - pivot_); }
    void SetOffsetMin(vec2 offset);
    void SetOffsetMax(vec2 offset);
    float Depth() const { return depth_; }
    void SetDepth(float z);

    vec2 Size() const;
    /// In its own space, seen from the pivot.
    Rect Rectangle() const;
    /// Makes it this large whatever the anchors are.
    void SetSize(vec2 size);
    /// Holds it to an edge of the parent: 0 left, 1 right, 2 top, 3 bottom.
    void SetInsetAndSize(int edge, float inset, float size);
    /// Bottom left, top left, top right, bottom right.
    void WorldCorners(vec3 corners[4]) const;
    void Stretch();  // anchors (0,0)-(1,1), no offsets: follows the parent

private:
    vec2 ParentSize() const;
    vec2 AnchorPoint() const;  // of the anchors at the pivot, seen from the parent's pivot
    vec2 anchorMin_{0.5f}, anchorMax_{0.5f}, pivot_{0.5f}, anchoredPosition_{0}, sizeDelta_{100};
    float depth_ = 0;
};
}  // namespace engine
