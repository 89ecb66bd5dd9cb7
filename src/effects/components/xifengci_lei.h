#pragma once
#include <vector>

#include "engine/particles/particle_system.h"

/// Particles that come out of the skin of the effect's owner. The owner's model hands its mesh over, see
/// `DisplayEntity::RegisterXiFengCiLeiMesh`; until then nothing is emitted.
class Xifengci_Lei final : public engine::Component {
public:
    enum class SkinEffShape { smdimport, body, head, hand, leg, foot };  // the whole of a simple model, or a part
    SkinEffShape skinEffShape = SkinEffShape::smdimport;
    engine::Ref<engine::SkinnedMeshRenderer> skinnedMeshRenderer;

    void Dispose() { skinnedMeshRenderer = nullptr; }
    void WhenCreated() override;
    void WhenEnabled() override;
    void WhenDisabled() override { Dispose(); }
    void EachFrame(float seconds) override;

private:
    std::vector<engine::Ref<engine::ParticleSystem>> particles;
};
