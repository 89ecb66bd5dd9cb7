#pragma once
#include <vector>

#include "engine/scene/scene_object.h"

/// On the collider of a roof: what fades while it stands between the camera and the player.
class NeedHideObjList : public engine::Component {
public:
    std::vector<engine::Ref<engine::SceneObject>> hideList;
};
