#pragma once
#include <functional>
#include <memory>

#include "core/ui_page.h"
#include "engine/graphics/renderer.h"

/// Material effects of one figure: dissolve, a short flash, a tint, X-ray, transparency.
/// The model loaders register the figure's renderers; each then shows a private copy of its material, so no other
/// figure of its kind changes. The render manager advances the effects and ends them. Example:
/// entity->shaderView->PlayHighLight(0.1f);
namespace ZQ::Mgr {
class RenderManager;
}
namespace ZQ::FwGame {

using RendererList = std::vector<engine::Ref<engine::Renderer>>;

struct materialData {
    engine::Ref<engine::Material> oldMaterial, newMaterial;  // as it came, and the copy that is shown instead
    void SetData(engine::Material* old, engine::Material* copy) { oldMaterial = old, newMaterial = copy; }
};

/// The renderers are the view's own list as it stands at the time: who leaves the figure leaves the effect, too.
struct dissolveData {
    float duration = 0;  // seconds
    bool revert = false;
    float percent = 0;  // seconds gone by
    engine::vec4 dissolveColor{0};
    std::shared_ptr<RendererList> renderers;
};
struct highlightData {
    float duration = 0, percent = 0;
    bool playing = false;
    std::shared_ptr<RendererList> renderers;
    std::function<void()> ended;
};
struct specialStateData {
    engine::Color originColor, newColor;
    float duration = 0, percent = 0;
    std::shared_ptr<RendererList> renderers;
    /// What each renderer showed when it began; kept with the renderer, as the list may change meanwhile.
    std::vector<std::pair<engine::Ref<engine::Renderer>, engine::Ref<engine::Material>>> originMaterials;
    friend bool operator==(const specialStateData&, const specialStateData&) = default;
};

class CommonShaderView final : public Core::UIPage {
public:
    /// `needRegister`: renderers get private copies. Clears earlier registrations.
    void InitShaderView(int64_t entityId, bool needRegister);
    void RegisterRenderer(engine::Renderer* renderer);
    void UnregisterRenderer(engine::Renderer* renderer);
    /// The material that a registration copies: the only one, or the first with a "_PBRTex".
    engine::Material* CheckMoreMaterials(engine::Renderer& renderer) const;
    void ClearShaderView();
    void SetShadwCastingMode(int32_t mode) { scm = mode; }

    void PlayDissolve(float duration, bool revert);
    void PlayHighLight(float duration);
    void PlayUnusualState(engine::Color color, float time);
    void PlayXRay(bool enable);
    void PlayTransparent(bool enable);

    int64_t entityID = 0;
    bool needRegisterRenderer = false, isMainPlayer = false;
    int32_t scm = 0;
    const std::shared_ptr<RendererList>& Renderers() const { return renderers; }

    const Core::MessageTable& Handlers() const override;
    void WhenDestroyed() override;

private:
    struct Registered {
        engine::Ref<engine::Renderer> renderer;
        materialData data;
        int place = 0;     // among the renderer's materials
        bool own = false;  // the copy is this figure's
    };
    Registered* Find(const engine::Renderer* renderer);
    bool Shown() const;
    /// Gives the renderer a copy of its own of what it shows now; none when it shows nothing.
    engine::Material* Own(Registered& registered);
    void PutBack(Registered& registered);
    void DropCopy(Registered& registered, bool toPool);
    void EndHighLight();
    bool ForMe(Core::IMessage& message, engine::LuaTable& body) const;
    void OnHighLight(Core::IMessage& message);
    void OnSlowDown(Core::IMessage& message);
    void OnGlow() {}

    static inline bool cRed = false;
    std::vector<Registered> selfRendererDic;
    std::shared_ptr<RendererList> renderers = std::make_shared<RendererList>();
    engine::Ref<engine::Material> sharedMaterial;
    dissolveData dsdata;
    std::shared_ptr<highlightData> hldata;
    specialStateData spdata;
    bool changedLook_ = false;  // X-ray or transparent: its copies stay its own
};
}  // namespace ZQ::FwGame
