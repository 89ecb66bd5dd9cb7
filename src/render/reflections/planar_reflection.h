#pragma once
#include <memory>

#include "engine/graphics/camera.h"
#include "engine/graphics/render_context.h"

/// Still water and polished floors: a second camera draws the world as the plane mirrors it, and shaders read the
/// picture as "_ReflectTexture", in the place where it is seen on the screen. It draws at the end of the frame, when
/// cameras and figures stand where they will be seen. Give its camera a plain profile and only the layers that are
/// worth it. Threads: main thread.
/// Example, in a level: {"type": "PlanarReflection", "reflectCamera": "Mirror", "plane": "../Pond"}
class PlanarReflection final : public engine::Component {
public:
    engine::Ref<engine::Camera> mainCamera;  // none: the main one
    engine::Ref<engine::Camera> reflectCamera;
    engine::Ref<engine::Transform> plane;  // its y is the normal
    engine::Ref<engine::Texture> reflectRT;
    engine::Ref<engine::Material> compute;  // softens the picture; none: it stays sharp
    int num_threads = 16;                   // both kept for templates
    float planeOffset = 0;
    bool useCs = false;  // the device computes, and `compute` is there
    engine::vec4 reflectPlane{0};
    engine::vec3 newPos{0}, oldPos{0};

    void WhenStarted() override;
    void WhenEnabled() override;
    void WhenDisabled() override;
    void WhenDestroyed() override;

private:
    void Mirror();
    void Place(engine::Camera& main);
    int stage_ = 0;
    uint32_t moves_ = ~0u;
    bool drawn_ = false, complained_ = false;
    std::unique_ptr<engine::RenderContext> context_;
};
