#pragma once
#include <array>
#include <optional>

#include "engine/base/shapes.h"
#include "engine/graphics/texture.h"
#include "engine/scene/component.h"
#include "engine/script/callback.h"

/// Cameras look along their +z. Those with a lower depth are drawn first; later ones draw over them.
/// A camera draws into its target texture, or onto the screen within its viewport rectangle.
/// Points: world; viewport (0,0 lower left to 1,1); screen (pixels from the lower left corner). z is the distance
/// ahead. Example:
///     Camera* camera = world.NewObject("Camera")->AddComponent<Camera>();
///     camera->Owner().tag = "MainCamera";
///     vec3 place = camera->WorldToScreen(hero->GetTransform().Position());   // place.z < 0: behind the camera
namespace engine {

class Graphics;

enum class CameraClear { Skybox = 1, SolidColor = 2, Depth = 3, Nothing = 4 };

class Camera : public Component {
public:
    Camera();
    /// The first enabled one tagged "MainCamera".
    static Camera* Main();
    /// All enabled ones, in order of creation.
    static std::vector<Camera*> All();

    float fieldOfView = 60;  // vertical degrees
    bool orthographic = false;
    float orthographicSize = 5;  // half the height of what is seen
    float nearPlane = 0.3f, farPlane = 1000;
    Rect viewport{0, 0, 1, 1};
    float depth = 0;
    CameraClear clear = CameraClear::Skybox;
    Color background{0.19f, 0.3f, 0.47f, 0};
    int cullingMask = -1;  // a bit for each layer
    Ref<Texture> target;
    /// By layer: renderers further away are not drawn; 0 is the far plane.
    std::array<float, 32> layerDistances{};
    void SetLayerDistance(int layer, float distance);
    bool invertCulling = false;  // for mirrored projections
    Rect wanted{0, 0, 1, 1};     // the part of its picture that anything reads; what lies beside it may be missing
    float blur = 1;              // so many pixels of its picture flow into one where it is shown: coarser meshes do
    int depthTextureMode = 0;    // which depth textures it should leave behind: 1 depth, 2 normals, 4 motion
    Ref<Transform> focus;        // what it looks at: materials that dissolve near the eye do so before this, too

    /// Width by height of the picture unless it is set; 0 or less sets it back.
    float Aspect() const;
    void SetAspect(float aspect) { aspect_ = aspect; }
    /// Whole pixels on the screen or target texture.
    Rect PixelRect() const;

    /// Clip space as in OpenGL. An override holds until it is reset; it doesn't follow the fields above.
    mat4 Projection() const;
    void SetProjection(const mat4& projection) { projection_ = projection; }
    void ResetProjection() { projection_.reset(); }
    /// World to camera space, looking down -z there.
    mat4 View() const;
    void SetView(const mat4& view) { view_ = view; }
    void ResetView() { view_.reset(); }

    vec3 WorldToViewport(vec3 point) const;
    vec3 WorldToScreen(vec3 point) const;
    vec3 ViewportToWorld(vec3 point) const;
    vec3 ScreenToWorld(vec3 point) const;
    vec3 ScreenToViewport(vec3 point) const;
    vec3 ViewportToScreen(vec3 point) const;
    Ray ViewportRay(vec2 point) const;  // from the near plane on
    Ray ScreenRay(vec2 point) const;

    /// Draws it now, whether it is enabled or not; all that was set before stays as it was.
    void Render();

    /// Around its drawing, with itself as argument; after the calls of `CameraPart` components on its object.
    Event<Camera*> beforeCull, beforeRender, afterRender;

    void WhenEnabled() override;
    void WhenDisabled() override;

private:
    std::optional<mat4> projection_, view_;
    float aspect_ = 0;
};

/// A component beside a camera that takes part in its drawing, when it is enabled.
class CameraPart {
public:
    virtual ~CameraPart() = default;
    /// Both come before it is culled, one after the other; view, projection and target may be changed in them.
    virtual void BeforeCull(Camera&) {}
    virtual void BeforeRender(Camera&) {}
    /// Its target texture has the finished picture; a picture for the screen is still on its way there.
    virtual void AfterRender(Camera&) {}
    /// Image effects: draw `from`, the finished picture, into `to`, of the same size and format. In order of
    /// components.
    virtual bool HasEffect() const { return false; }
    virtual void ApplyEffect(Camera&, gpu::TextureId from, gpu::TextureId to) {}
};
}  // namespace engine
