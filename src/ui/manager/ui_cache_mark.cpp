#include "ui/manager/ui_cache_mark.h"

#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

void UICacheMark::ResetUI() {
    state = UIPoolState::Despawned;
    if (auto told = std::exchange(onDespawn, nullptr)) told();
}
void UICacheMark::WhenDisabled() {
    if (!Dying()) isActive = false;
}
void UICacheMark::WhenDestroyed() {
    if (isActive) ZQ::Utility::GameLog::LogError(ZQ::Utility::Format("{0}销毁了", Owner().name));
}

DESCRIBE(UICacheMark::UIPoolState) {
    type.Value("Spawned", UICacheMark::UIPoolState::Spawned);
    type.Value("Despawned", UICacheMark::UIPoolState::Despawned);
}
DESCRIBE(UICacheMark) {
    type.Base<engine::Component>();
    type.Summary("Marks a panel that was taken from a pool of the interface.");
    type.States<&UICacheMark::path, &UICacheMark::onDespawn, &UICacheMark::state, &UICacheMark::isActive>();
    type.Methods<&UICacheMark::ResetUI>();
}
