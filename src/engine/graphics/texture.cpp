/*
 * Keeps a picture's pixels in main memory and makes or refreshes the device's copy on demand. The
 * makers set size, format and byte buffer, though targets have no buffer. Pixel writes change just
 * that buffer; raising `version_` through `Apply` marks the device's copy as stale, and the next
 * `Gpu` call creates or uploads it and notes the number in `shown_`. Sprites point at a rectangle
 * of a texture and turn it into texture coordinates. Both types are bound for scripts here, whose
 * pictures share one memory budget.
 */
#include "engine/graphics/texture.h"

#include <algorithm>
#include <cmath>

#include "engine/base/log.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace engine {

/// What can't be is a pixel, so that a slip can't fill the memory.
static void CheckTextureSize(int& width, int& height) {
    constexpr int most = 16384;
    if (width >= 1 && height >= 1 && width <= most && height <= most) return;
    Warn("no picture has {} x {} pixels, only 1 to {} a side; a single white one stands in", width, height, most);
    width = height = 1;
}

Texture* Texture::Make(int width, int height, bool linear) {
    int w = width, h = height;
    CheckTextureSize(w, h);
    auto* texture = new Texture;
    texture->desc_.width = w;
    texture->desc_.height = h;
    texture->desc_.format = linear ? gpu::Format::RGBA8 : gpu::Format::SRGB8_A8;
    // The size was refused, so four bytes of 255 fill the one pixel that is left.
    if (w != width || h != height) return texture->pixels_.assign(4, 255), texture;
    // New bytes are zero, so the picture starts out as transparent black.
    texture->pixels_.resize(size_t(texture->desc_.width) * size_t(texture->desc_.height) * 4);
    return texture;
}

Texture* Texture::FromPixels(int width, int height, std::vector<uint8_t> pixels, bool linear) {
    CheckTextureSize(width, height);
    auto* texture = new Texture;
    texture->desc_.width = width;
    texture->desc_.height = height;
    texture->desc_.format = linear ? gpu::Format::RGBA8 : gpu::Format::SRGB8_A8;
    texture->pixels_ = std::move(pixels);
    // A short buffer is filled up with zeros and a long one cut, because pixel access and uploads
    // reckon with exactly this many bytes.
    texture->pixels_.resize(size_t(width) * size_t(height) * 4);
    return texture;
}

Texture* Texture::FromHeights(int width, int height, std::vector<uint8_t> pixels) {
    // Used for its size check; the buffer of four bytes a pixel that it makes is replaced below by
    // one of two.
    Texture* texture = FromPixels(width, height, {}, true);
    texture->desc_.format = gpu::Format::R16;
    texture->pixels_ = std::move(pixels);
    texture->pixels_.resize(size_t(texture->Width()) * size_t(texture->Height()) * 2);
    return texture;
}

Texture* Texture::CubeFromPixels(int size, std::vector<uint8_t> pixels, bool linear) {
    Texture* texture = FromPixels(size, size, {}, linear);
    // Read back, as the size check may have turned it into 1.
    size = texture->Width();
    texture->desc_.kind = gpu::TextureKind::Cube;
    texture->pixels_ = std::move(pixels);
    texture->pixels_.resize(size_t(size) * size_t(size) * 4 * 6);
    return texture;
}

Texture* Texture::FromPicture(const std::string& bytes, std::string& error, bool linear) {
    auto picture = image::Decode({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, error);
    if (picture.empty()) return nullptr;
    Texture* texture = Make(picture.width, picture.height, linear);
    texture->pixels_ = std::move(picture.pixels);
    return texture;
}

Texture* Texture::MakeTarget(const gpu::TextureDesc& desc) {
    auto* texture = new Texture;
    texture->MakeTargetOf(desc);
    return texture;
}
// Leaves `pixels_` alone. In a new texture it is empty, which makes `GetPixel` answer clear,
// `SetPixel` do nothing and `Gpu` create the device's texture without data.
void Texture::MakeTargetOf(const gpu::TextureDesc& desc) {
    name = desc.name;
    desc_ = desc;
    CheckTextureSize(desc_.width, desc_.height);
    target_ = true;
}

Color Texture::GetPixel(int x, int y) const {
    if (x < 0 || y < 0 || x >= Width() || y >= Height() || pixels_.empty()) return {0, 0, 0, 0};
    size_t place = size_t(y) * size_t(Width()) + size_t(x);
    if (desc_.format == gpu::Format::R16) {
        // The low byte comes first: 0x34, 0x12 is 0x1234, so 4660 / 65535 or about 0.071.
        float value = float(pixels_[place * 2] | pixels_[place * 2 + 1] << 8) / 65535;
        return {value, value, value, 1};
    }
    const uint8_t* p = &pixels_[place * 4];
    return {float(p[0]) / 255, float(p[1]) / 255, float(p[2]) / 255, float(p[3]) / 255};
}

// Changes main memory alone; without a later `Apply` an existing device copy keeps the old
// picture.
void Texture::SetPixel(int x, int y, Color color) {
    if (x < 0 || y < 0 || x >= Width() || y >= Height() || pixels_.empty()) return;
    size_t place = size_t(y) * size_t(Width()) + size_t(x);
    if (desc_.format == gpu::Format::R16) {
        // A height map stores red and drops the other parts. Red 0.5 gives 32767.5, rounded to
        // 32768 and stored as the bytes 0x00, 0x80.
        auto value = uint32_t(std::lround(std::clamp(color.r, 0.0f, 1.0f) * 65535));
        pixels_[place * 2] = uint8_t(value), pixels_[place * 2 + 1] = uint8_t(value >> 8);
        return;
    }
    uint8_t* p = &pixels_[place * 4];
    const float parts[] = {color.r, color.g, color.b, color.a};
    // Clamped first, since a value beyond 255 would wrap around in a byte. 0.5 becomes 128 and
    // reads back as about 0.502.
    for (int i = 0; i < 4; ++i) p[i] = uint8_t(std::lround(std::clamp(parts[i], 0.0f, 1.0f) * 255));
}

void Texture::SetPixels(std::vector<uint8_t> pixels) {
    // A wrong count leaves the old pixels in place. A target has no bytes, so it refuses whatever
    // is not empty.
    if (pixels.size() != pixels_.size())
        return Warn("{}: {} bytes of pixels for a picture that has {}", Describe(), pixels.size(), pixels_.size());
    pixels_ = std::move(pixels);
    Apply();
}

void Texture::SetFilter(gpu::Filter filter) {
    desc_.filter = filter;
    // Before the device's copy exists it is enough to change `desc_`, which `Gpu` hands over when
    // it creates the copy.
    if (id_) Graphics::Current().Device().SetSampling(id_, desc_.filter, desc_.wrap);
}
void Texture::SetWrap(gpu::Wrap wrap) {
    desc_.wrap = wrap;
    if (id_) Graphics::Current().Device().SetSampling(id_, desc_.filter, desc_.wrap);
}

gpu::TextureId Texture::Gpu() {
    // A failed creation counts as tried, so it isn't repeated in each draw, but only after `Apply`
    // has raised the version.
    if (shown_ == version_ && id_.Tried()) return id_;  // none when the driver refused it
    gpu::Device& device = Graphics::Current().Device();
    if (!id_) {
        desc_.name = Describe();
        desc_.levels = mipmaps ? 0 : desc_.levels;
        id_ = {device, device.CreateTexture(desc_, pixels_.empty() ? nullptr : pixels_.data())};
    } else if (!pixels_.empty()) {
        // Bytes of one layer. A flat picture gives one round of the loop, a cube six: with sides
        // of 64 pixels at four bytes, 98304 / 16384 = 6.
        size_t side = size_t(Width()) * size_t(Height()) * gpu::PixelSize(desc_.format);
        for (int i = 0; i < int(pixels_.size() / side); ++i)
            device.UpdateTexture(id_, {{0, 0, Width(), Height()}, 0, i}, pixels_.data() + side * size_t(i));
        // The uploads wrote level 0 alone; the smaller levels would still show the old picture.
        if (mipmaps) device.MakeMipmaps(id_);
    }
    shown_ = version_;
    return id_;
}

Sprite* Sprite::Whole(Texture* texture, vec2 pivot) {
    auto* sprite = new Sprite;
    sprite->texture = texture;
    sprite->pivot = pivot;
    if (texture) {
        sprite->name = texture->name;
        sprite->path = texture->path;
        sprite->area = {0, 0, float(texture->Width()), float(texture->Height())};
    }
    return sprite;
}

vec4 Sprite::Uv() const {
    Texture* whole = texture.Get();
    if (!whole) return {0, 0, 1, 1};
    float width = float(whole->Width()), height = float(whole->Height());
    // An area at x 32, y 0 of 64 x 128 pixels in a 256 x 128 texture gives 0.125, 0, 0.375, 1.
    return {area.x / width, area.y / height, (area.x + area.width) / width, (area.y + area.height) / height};
}

static void SetTexturePixel(Texture& texture, int x, int y, Color color) {
    texture.SetPixel(x, y, color);
}
/// Pictures live until they are destroyed: a script that makes one a frame and forgets them would fill the memory.
static Texture* MakeTextureFor(int width, int height) {
    constexpr int most = 4096;
    if (width > most || height > most)
        throw ScriptError(
            Print("{} x {} pixels are too many for a script's picture: {} x {} at most", width, height, most, most));
    constexpr size_t mostBytes = size_t(1) << 30, around = 1000;  // what a picture takes besides its pixels
    // Shared by all calls. An entry whose texture was destroyed tests as empty, and stays in the
    // list until the next clearing.
    static std::vector<Ref<Texture>> made;
    static size_t bytes = 0;  // of them, those that were destroyed lately included
    auto size = [](int w, int h) { return around + size_t(std::max(w, 1)) * size_t(std::max(h, 1)) * 4; };
    // `bytes` only grows between recounts, so it may be too high. Just when the limit seems
    // reached are dead entries dropped and the living added up anew, which spares most calls the
    // walk.
    if (bytes + size(width, height) > mostBytes) {
        std::erase_if(made, [](auto& texture) { return !texture; });
        bytes = 0;
        for (auto& texture : made) bytes += size(texture->Width(), texture->Height());
    }
    // Still too much after the recount, so living pictures really fill the budget. With 4096 x
    // 4096 pixels, 67109864 bytes each by this reckoning, 15 fit and the 16th throws.
    if (bytes + size(width, height) > mostBytes)
        throw ScriptError(
            Print("the {} pictures that scripts made take a gigabyte: destroy those that nobody sees", made.size()));
    Texture* texture = Texture::Make(width, height);
    made.push_back(texture);
    bytes += size(width, height);
    return texture;
}
DESCRIBE(Texture) {
    type.Base<Asset>();
    type.Summary("A picture that shaders read.");
    type.Property<&Texture::Width>("width");
    type.Property<&Texture::Height>("height");
    type.Methods<&Texture::GetPixel>();
    type.Method<&SetTexturePixel>("SetPixel");
    type.Methods<&Texture::Apply>();
    type.Static<&MakeTextureFor>("Make");
}
// A function pointer carries no default arguments, so this fills in the middle as pivot for
// scripts.
static Sprite* MakeWholeSprite(Texture* texture) {
    return Sprite::Whole(texture);
}
DESCRIBE(Sprite) {
    type.Base<Asset>();
    type.Summary("A piece of a texture as the interface shows it.");
    type.Fields<&Sprite::texture, &Sprite::area, &Sprite::pivot, &Sprite::border, &Sprite::pixelsPerUnit>();
    type.Static<&MakeWholeSprite>("Whole");
}
}  // namespace engine
