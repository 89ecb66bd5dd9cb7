#pragma once
#include <algorithm>

#include "engine/base/random.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/world.h"

/// What nearly every controller does with the parts of its effect. Missing parts are passed over.
namespace effects {

inline void Show(engine::SceneObject* object, bool shown) {
    if (object) object->SetActive(shown);
}
inline void Show(engine::Transform* place, bool shown) {
    if (place) place->Owner().SetActive(shown);
}
template <class T>
void Show(const engine::Ref<T>& part, bool shown) {
    Show(part.Get(), shown);
}

template <class T>
void PutAt(const engine::Ref<T>& part, engine::vec3 localPosition) {
    if (T* object = part.Get()) {
        if constexpr (std::is_same_v<T, engine::SceneObject>)
            object->GetTransform().SetLocalPosition(localPosition);
        else
            object->SetLocalPosition(localPosition);
    }
}
/// Where its template left it.
template <class T>
void PutBack(const engine::Ref<T>& part) {
    PutAt(part, engine::vec3(0));
}
inline void ResetLocal(engine::Transform& place) {
    place.SetLocal(engine::vec3(0), engine::identity, engine::vec3(1));
}

/// A bone of who has gone lies in its pool, asleep.
inline void ForgetSleeper(engine::Ref<engine::Transform>& bone) {
    if (bone && !bone->Owner().Active()) bone = nullptr;
}

/// A count by chance: both ends can come, the first one where the last is less.
inline int OneOf(int first, int last) {
    return engine::TheRandom().Int(first, int(std::min<int64_t>(int64_t(std::max(first, last)) + 1, INT32_MAX)));
}

/// Game time in seconds.
inline double Now(const engine::Component& component) {
    return component.GetWorld().clock.time;
}
}  // namespace effects
