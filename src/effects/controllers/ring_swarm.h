#pragma once
#include <string>
#include <vector>

#include "effects/components/mat_alpha_out.h"
#include "engine/graphics/mesh.h"

/// Swarms that fly from a disc into one point: `EffectXiFengCi` draws copies of a small mesh with one call,
/// `EffectXifengciHelper` flies real objects. The disc lies in the effect's x-y plane, the point on its z axis.

/// How high the effect stands when it looks between two yaws.
struct XifengciData {
    float minAngle = 0, maxAngle = 0, yHeight = 0;
    /// The first rule that fits the object's yaw.
    static void Apply(const std::vector<XifengciData>& rules, engine::Transform& place);
};

namespace Framework {

class EffectXiFengCi final : public engine::Component {
public:
    /// Two kinds of one effect: the simple one releases by frames and fades from where it is, again and again.
    bool simple = false;
    float radius = 2, angle = 12, speed = 20;
    float clip = 10;  // what has less alpha, of 255, is cut away
    engine::Ref<engine::Mesh> mesh;
    int totalCount = 0, initPerFrame = 0, intervalFrame = 1;
    float startRotationY = 0;
    engine::vec3 size{1};
    engine::Ref<engine::Material> material;
    engine::Ref<engine::Texture> texture;
    engine::Color TintColor;
    float defaultStartAlpha = 1, defaultEndAlpha = 0;
    bool isOpenFadeOut = false;
    float fadeStartTime = 0, fadeOutTime = 0, startAlpha = 1, endAlpha = 0;
    std::string _shaderName = "SRP/Effect/XiFengCiRender";
    std::vector<XifengciData> xifengciDatas;
    std::vector<MatAlphaOutData> matAlphaOutDatas;

    /// The turn of a copy that flies from one place to another; the scalar part first.
    static engine::vec4 LookAt(engine::vec3 from, engine::vec3 to, engine::vec3 compare);

    void WhenCreated() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override { isStart = false; }
    void WhenEnded() override;

    /// What the shader gets, an entry for each copy.
    std::vector<engine::vec4> propertyPos, propertyAngle;
    std::vector<float> propertyAlpha;

private:
    struct XiFengCiInspectorInfo {
        engine::vec4 angle{0};
        engine::vec3 pos{0};
        bool isInited = false, isFinished = false, isAlphaOver = false;
        float fadeStartTime = 0, curFadeStartTime = 0, fadeOutTime = 0, curFadeOutTime = 0;
        float curAlpha = 0, startAlpha = 0, endAlpha = 0;
        size_t curMatAlphaOutIndex = 0;
        void InitAlpha(const MatAlphaOutData& step);
        void UpdateAlpha(float seconds);
        void UpdateSimpleAlpha(float seconds);
    };
    void TakePlace();
    void Release();
    float AlphaOf(XiFengCiInspectorInfo& copy, float seconds);
    void Draw();
    engine::vec3 piovtPoint{0};
    bool isStart = false, isFirst = true;
    int showCurFrame = 0, curShowCount = 0;
    std::vector<XiFengCiInspectorInfo> propertyInfo;  // as many as there were to be when it began
    int Count() const { return int(propertyInfo.size()); }
    engine::Ref<engine::Material> drawn_;
    std::vector<engine::mat4> places_;
};
}  // namespace Framework

class EffectXifengciHelper final : public engine::Component {
public:
    engine::vec3 startOffset{0};
    bool isUseFlyTargetPos = false;
    engine::vec3 targetPos{0};
    float radius = 3, angle = 12, flyTime = 0.3f;
    int totalCount = 30, initPerFrame = 1, intervalFrame = 1;
    engine::Ref<engine::SceneObject> effectObj;
    std::vector<XifengciData> xifengciDatas;

    void WhenCreated() override;
    void WhenEnabled() override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

private:
    struct Data {
        engine::Ref<engine::SceneObject> go;
        bool isInited = false, isFinished = false;
        float curTime = 0;
        engine::vec3 startPos{0};
    };
    void UpdatePos(Data& data, float seconds);
    engine::vec3 goal_{0};
    std::vector<Data> effectDatas;
    int showCurFrame = 0, curShowCount = 0;
    bool isFirst = true;
};
