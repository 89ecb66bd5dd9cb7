#pragma once
#include <map>

#include "effects/players/timed_player.h"
#include "engine/base/curve.h"
#include "engine/graphics/light.h"
#include "engine/graphics/renderer.h"

/// Timed players of a light and of a place, and a shift of sorting orders.
namespace Framework {

/// A player that shows the values of a moment, and leaves those of its end or, when it is stopped, of its beginning.
class ValuePlayer : public WaitAgaindUpdate {
public:
    virtual void SetValue(float time, bool isDisable) = 0;
    void Over();

    void AgainPlay() override;
    void EndWait() override;
    void Run() override { SetValue(RunningPart(), false); }
    void End() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override { OnUpdate(seconds); }
    void WhenDisabled() override { Over(); }

protected:
    virtual void DrawChance() {}
    bool isStart = false;
};

class CustomPlayLight final : public ValuePlayer {
public:
    engine::Ref<engine::Light> m_light;  // none: the one on this object
    bool isOpenRange = false;
    float initRange = 0;
    engine::Curve valuesRange;
    bool isOpenIntensity = false;
    float initIntensity = 0;
    engine::Curve valuesIntensity;
    bool isOpenColor = false;
    engine::Color initColor;
    engine::Gradient valuesColor;
    void SetValue(float time, bool isDisable) override;
};

class CustomPlayTransform final : public ValuePlayer {
public:
    using Curve = engine::Curve;
    using vec2 = engine::vec2;
    using vec3 = engine::vec3;
    bool isOpenPosition = false;
    vec3 initPosition{0};
    Curve valuesPositionX, valuesPositionY, valuesPositionZ;
    vec2 randomPositionX{0}, randomPositionY{0}, randomPositionZ{0};  // least and most
    bool isOpenRotation = false;
    vec3 initRotation{0};
    Curve valuesRotationX, valuesRotationY, valuesRotationZ;
    vec2 randomRotationX{0}, randomRotationY{0}, randomRotationZ{0};
    bool isOpenScale = false;
    vec3 initScale{1};
    Curve valuesScaleX, valuesScaleY, valuesScaleZ;  // without keys: 1
    vec2 randomScaleX{0}, randomScaleY{0}, randomScaleZ{0};
    void SetValue(float time, bool isDisable) override;

protected:
    void DrawChance() override;

private:
    vec3 randomPosition{0}, randomRotation{0}, randomScale{0};
};

/// Shifts the orders of all renderers below it while it is enabled.
class RendererSortingOrder final : public engine::Component {
public:
    int m_ChangeSortingOrder = 0;
    void EachFrame(float seconds) override;
    void WhenDisabled() override;

private:
    static void Set(engine::Renderer& renderer, int order);
    struct Original {
        engine::Ref<engine::Renderer> renderer;
        int order;
    };
    std::vector<Original> orderOriginallyItem;
};
/// A setting of the content, without behaviour.
class RendererSortingOrderOriginallyItem final : public engine::Component {
public:
    int orderChangeSortingOrder = 0;
};
}  // namespace Framework
