#include "effects/view/effect_view.h"

/// What an instance's own controllers want to know of the description, in a fixed order.
namespace ZQ::FwGame {
void EffectView::RunHooks(EffectData& effect, engine::Transform& instance) {}
void EffectView::UpdateParticlesFlyInfo(int64_t id, const engine::LuaTable& table) {}
}  // namespace ZQ::FwGame
