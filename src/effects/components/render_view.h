#pragma once
#include <vector>

#include "engine/graphics/renderer.h"

/// Fades or hides all renderers of an object that stands between the camera and its player.
/// Example: object->GetOrAddComponent<RenderView>()->StartHide(true);
class RenderView final : public engine::Component {
public:
    bool blendMode = true;  // fade through alpha; without it renderers are switched
    float duration = 0.3f;
    std::vector<engine::Ref<engine::Renderer>> renders;  // all of the tree when it is created
    float speed = 0;                                     // of alpha, a second
    float alpha = 1;
    bool finish = true;

    void StartHide(bool hide);
    void WhenCreated() override;
    void EachFrame(float seconds) override;

private:
    void Switch(bool on);
};
