#pragma once
#include <string>
#include <vector>

#include "engine/base/maths.h"
#include "engine/graphics/device/device.h"
#include "engine/scene/asset.h"

/// Pictures that shaders read: from files, made pixel by pixel, or drawn into by cameras.
/// Rows count from the lowest one. The device's copy is made when something first draws with it; one of a closed bundle
/// reads as missing, and materials with it show the white stand-in.
/// Example:
///     auto* board = Texture::Make(256, 256);
///     board->SetPixel(3, 4, {1, 0, 0, 1});
///     board->Apply();
namespace engine {

class Texture : public Asset {
public:
    /// Four bytes a pixel, sRGB unless `linear`; made at run time and owned by the caller.
    static Texture* Make(int width, int height, bool linear = false);
    /// Takes over as many bytes as `Make` would have.
    static Texture* FromPixels(int width, int height, std::vector<uint8_t> pixels, bool linear = false);
    /// Six square sides, one after another: +x, -x, +y, -y, +z, -z, each seen from inside with its top row first.
    static Texture* CubeFromPixels(int size, std::vector<uint8_t> pixels, bool linear = false);
    /// A height map: a value of two bytes a pixel, linear. `GetPixel` gives it in red, green and blue.
    static Texture* FromHeights(int width, int height, std::vector<uint8_t> pixels);
    /// PNG or JPEG bytes; none with `error` filled when they are no picture.
    static Texture* FromPicture(const std::string& bytes, std::string& error, bool linear = false);
    /// A target that cameras and command buffers draw into. Keeps no pixels of its own.
    static Texture* MakeTarget(const gpu::TextureDesc& desc);

    int Width() const { return desc_.width; }
    int Height() const { return desc_.height; }
    const gpu::TextureDesc& Description() const { return desc_; }
    bool IsTarget() const { return target_; }

    Color GetPixel(int x, int y) const;  // clear outside, and for targets
    void SetPixel(int x, int y, Color color);
    const std::vector<uint8_t>& Pixels() const { return pixels_; }
    void SetPixels(std::vector<uint8_t> pixels);  // as many bytes as there are
    /// Changed pixels are seen from the next draw on.
    void Apply() { ++version_; }

    gpu::Filter Filter() const { return desc_.filter; }
    void SetFilter(gpu::Filter filter);
    gpu::Wrap Wrap() const { return desc_.wrap; }
    void SetWrap(gpu::Wrap wrap);
    bool mipmaps = false;  // before the first draw

    /// The device's copy, up to date; for who draws.
    gpu::TextureId Gpu();

protected:
    void MakeTargetOf(const gpu::TextureDesc& desc);

private:
    friend class Graphics;
    gpu::TextureDesc desc_;
    std::vector<uint8_t> pixels_;
    gpu::Owned<gpu::TextureId> id_;
    uint32_t version_ = 1, shown_ = 0;
    bool target_ = false;
};

/// A piece of a texture as the interface shows it.
class Sprite : public Asset {
public:
    Ref<Texture> texture;
    Rect area;         // pixels from the bottom left corner
    vec2 pivot{0.5f};  // 0 to 1 of the area
    vec4 border{0};    // left, bottom, right, top: kept unstretched
    float pixelsPerUnit = 100;
    static Sprite* Whole(Texture* texture, vec2 pivot = vec2(0.5f));
    vec2 Size() const { return {area.width, area.height}; }
    /// Corners of the area in the texture: left, bottom, right, top from 0 to 1.
    vec4 Uv() const;
};
}  // namespace engine
