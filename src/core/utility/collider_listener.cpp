/*
 * Describes the three trigger actions of ColliderListener to the script layer, so that scripts can
 * set a function for each.
 */
#include "core/utility/collider_listener.h"

#include "engine/script/describe.h"

namespace ZQ::Utility {

DESCRIBE(ColliderListener) {
    type.Base<engine::Component>();
    type.Summary("Hands trigger contacts of its object on to the actions that scripts set.");
    type.States<&ColliderListener::actionTriggerEnter, &ColliderListener::actionTriggerStay,
                &ColliderListener::actionTriggerExit>();
}
}  // namespace ZQ::Utility
