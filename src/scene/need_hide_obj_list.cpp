/*
 * Registers a plain data component with the engine; its one field, hideList, holds references to
 * scene objects.
 */
#include "scene/need_hide_obj_list.h"

#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

DESCRIBE(NeedHideObjList) {
    type.Base<engine::Component>();
    type.Summary("What fades while this stands between the camera and the player.");
    type.Fields<&NeedHideObjList::hideList>();
}

GROWS(NeedHideObjList::hideList);
