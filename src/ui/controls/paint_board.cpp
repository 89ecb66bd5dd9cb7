/*
 * Lets one finger paint on a pixel buffer and shows it through a texture. Pointer events are
 * turned into pixel places by a ray against a flat mesh collider laid over the board, then stamped
 * as discs along a line. Painting changes only the buffer and marks it; the frame method uploads
 * it, so many stamps cost one upload. Clearing and recolouring upload at once. The middle of the
 * board, as large as the "Background" child, can be shown in another image or written as a PNG.
 * Everything depends on the setup at creation, which stops early if there is no board or it has no
 * size.
 */
#include "ui/controls/paint_board.h"

#include <array>
#include <cmath>

#include "engine/base/files.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/device/image.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"

static std::array<uint8_t, 4> BytesOf(engine::Color color) {
    // Adding a half rounds to the nearest byte: 0.5 gives 127.5 + 0.5 = 128. Parts outside 0 to 1
    // are clamped first, as they wouldn't fit a byte.
    auto byte = [](float part) { return uint8_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
    return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}
static void ShowOn(const engine::Ref<engine::Image>& image, engine::Texture* texture) {
    // An image that already shows this texture is left alone, so repeated calls don't make a new
    // sprite each time.
    if (!image || !texture || (image->ShownSprite() && image->ShownSprite()->texture == texture)) return;
    image->SetOverrideSprite(engine::Sprite::Whole(texture));
}

// --- the board -------------------------------------------------------------------------------------------------------

void PaintBoard::WhenCreated() {
    // A board larger than any screen isn't worth the memory.
    auto take = [this](const char* child, auto& rect, int32_t& width, int32_t& height) {
        engine::SceneObject* object = Owner().Find(child);
        rect = object ? object->Rectangle() : nullptr;
        // A missing child leaves its size as it was.
        if (!rect) return;
        width = int32_t(std::clamp(rect->Size().x, 0.0f, 4096.0f));
        height = int32_t(std::clamp(rect->Size().y, 0.0f, 4096.0f));
    };
    take("PaintBoard", paintBoardTransform, paintWidth, paintHeight);
    take("Background", showArea, showWidth, showHeight);
    if (!paintBoardTransform || !paintWidth || !paintHeight) return;
    if (auto* root = GetWorld().Find("UICanvas")) {
        // Without this canvas or its camera no screen point can be turned into a pixel, and
        // fingers paint nothing.
        if (auto* canvas = root->GetComponent<engine::Canvas>()) uiCamera = canvas->WorldCamera();
        paintBoardTransform->Owner().SetLayer(root->Layer());  // apart from the world's colliders
    }
    paintPic = paintBoardTransform->Owner().GetComponent<engine::Image>();
    // Four bytes for each pixel, row after row; at the largest size, 4096 by 4096, that is 64 MiB.
    pixels.resize(size_t(paintWidth) * size_t(paintHeight) * 4);
    paintText = engine::Texture::Make(paintWidth, paintHeight);
    if (showWidth && showHeight) showText = engine::Texture::Make(showWidth, showHeight);
    ClearBoard();
    ShowOn(paintPic, paintText.Get());
    MakeCollider();
}
void PaintBoard::MakeCollider() {
    const float w = float(paintWidth), h = float(paintHeight);
    mesh_ = engine::Mesh::Make("paint board");
    // The rectangle reaches left and down from the object's origin, so it covers the picture when
    // the pivot is at the upper right corner. The texture coordinates run from 0 at the lower left
    // to 1 at the upper right, which makes row 0 of the buffer the bottom one.
    mesh_->data.positions = {{-w, -h, 0}, {-w, 0, 0}, {0, 0, 0}, {0, -h, 0}};
    mesh_->data.uv0 = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    mesh_->data.indices = {0, 1, 2, 0, 2, 3};
    mesh_->Changed();
    paintCollider = paintBoardTransform->Owner().AddComponent<engine::MeshCollider>();
    paintCollider->SetMesh(mesh_.Get());
}
bool PaintBoard::ScreenToPaint(vec2 screenPoint, vec2& pixel) {
    pixel = vec2(0);
    if (!uiCamera || !paintCollider) return false;
    const engine::Ray ray = uiCamera->ScreenRay(screenPoint);
    engine::RaycastHit hit;
    // The interface stands in the middle of the world, whose houses and people hide no paper.
    const uint32_t own = 1u << paintBoardTransform->Owner().Layer();
    if (!GetWorld().Get<engine::Physics>().Raycast(ray.origin, ray.direction, 1e5f, hit, own)) return false;
    // Another collider on the same layer that lies in front blocks the board.
    if (hit.collider != paintCollider.Get()) return false;
    // On a board of 400 by 300, a hit at (0.75, 0.75) is pixel (300, 225). A hit on the far edge
    // gives 400, one past the last column; `Stamp` clips it.
    pixel = hit.TextureCoordinate() * vec2(paintWidth, paintHeight);
    return true;
}

void PaintBoard::Upload() {
    changed_ = false;
    if (!paintText) return;
    paintText->SetPixels(pixels);
    paintText->Apply();
}
void PaintBoard::EachFrame(float) {
    if (changed_) Upload();
}
void PaintBoard::WhenDestroyed() {
    actionPress = nullptr, actionDrag = nullptr, actionRelease = nullptr;
}
void PaintBoard::WhenEnded() {
    // These were made by the board itself, so it has to destroy them.
    for (engine::Asset* made :
         {(engine::Asset*)paintText.Get(), (engine::Asset*)showText.Get(), (engine::Asset*)mesh_.Get()})
        engine::Destroy(made);
}

// --- painting --------------------------------------------------------------------------------------------------------

void PaintBoard::ClearBoard() {
    const auto clear = BytesOf(clearColor);
    // `i % 4` picks the channel, as the buffer repeats red, green, blue, alpha.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = clear[i % 4];
    Upload();
}

void PaintBoard::Stamp(int32_t x, int32_t y) {
    const auto color = BytesOf(paintColor);
    // A radius of 0 or less paints nothing, 1 paints a single pixel, and 2 paints a square of 3 by
    // 3, because the distance must be strictly smaller than the radius.
    const int64_t r = std::clamp(brushSize, 0, 8192);
    // The bounds are cut to the board beforehand, so a centre outside it still paints the part
    // that reaches in, and no index leaves the buffer.
    for (int64_t row = std::max<int64_t>(y - r, 0); row < std::min<int64_t>(y + r, paintHeight); ++row) {
        for (int64_t column = std::max<int64_t>(x - r, 0); column < std::min<int64_t>(x + r, paintWidth); ++column) {
            const int64_t dx = column - x, dy = row - y;
            // Overwrites the pixel, alpha included; nothing is blended.
            if (dx * dx + dy * dy < r * r)
                std::copy(color.begin(), color.end(), pixels.begin() + (row * paintWidth + column) * 4);
        }
    }
    changed_ = true;
}
/// Far outside, and without a number, it stays harmless.
static int32_t WholePixel(float place) {
    // Fractions are cut off: 12.9 is 12. Something that isn't a number fails every comparison and
    // ends at -20000. The limit also keeps a line to about 40,000 steps and its error term well
    // inside an int.
    return place > -20000 && place < 20000 ? int32_t(place) : place > 0 ? 20000 : -20000;
}
void PaintBoard::DrawCircle(vec2 point) {
    Stamp(WholePixel(point.x), WholePixel(point.y));
}
void PaintBoard::DrawLine(vec2 start, vec2 end) {
    int32_t x = WholePixel(start.x), y = WholePixel(start.y);
    const int32_t endX = WholePixel(end.x), endY = WholePixel(end.y);
    const int32_t dx = std::abs(endX - x), dy = std::abs(endY - y), stepX = endX > x ? 1 : -1,
                  stepY = endY > y ? 1 : -1;
    // A brush of 20 gives 5, so every sixth pixel of the line is stamped, and the discs overlap
    // widely. Below 4 it is every pixel.
    const int32_t spacing = brushSize >> 2;
    for (int32_t error = dx - dy, counter = 0;;) {
        if (++counter > spacing) Stamp(x, y), counter = 0;
        // The end is stamped whatever the counter says, so that the next piece of the stroke joins
        // on without a gap.
        if (x == endX && y == endY) return Stamp(endX, endY);
        // Bresenham's line: both tests must use the same doubled error, taken before either
        // changes it. From (0, 0) to (4, 2) the steps are (1, 0), (2, 1), (3, 1), (4, 2).
        const int32_t twice = 2 * error;
        if (twice > -dy) error -= dy, x += stepX;
        if (twice < dx) error += dx, y += stepY;
    }
}

// --- fingers ---------------------------------------------------------------------------------------------------------

void PaintBoard::OnPointerDown(Pointer& data) {
    // The first finger keeps the board until its stroke ends; others are ignored. It is recognised
    // by the address of its event data, so that object must stay the same through the stroke.
    if (currentPointer) return;
    currentPointer = &data;
    vec2 at;
    if (!ScreenToPaint(data.position, at)) return;
    DrawCircle(at);
    lastPos = at;
}
void PaintBoard::OnDrag(Pointer& data) {
    vec2 at;
    if (currentPointer != &data || !ScreenToPaint(data.position, at)) return;
    DrawLine(lastPos, at);
    lastPos = at;
}
void PaintBoard::OnPointerUp(Pointer& data) {
    if (currentPointer != &data) return;
    vec2 at;
    // The last piece is drawn before the release is told, so a listener finds the stroke complete
    // in the buffer.
    if (ScreenToPaint(data.position, at)) DrawLine(lastPos, at);
    EndStroke();
}
void PaintBoard::OnPointerExit(Pointer& data) {
    // Leaving the board ends the stroke. The pointer is forgotten then, so lifting the finger
    // later doesn't report a second release.
    if (currentPointer == &data) EndStroke();
}
void PaintBoard::EndStroke() {
    // Cleared before the call, so that the board is already free for a new stroke when the script
    // runs.
    currentPointer = nullptr;
    actionRelease();
}

// --- the picture -----------------------------------------------------------------------------------------------------

std::vector<uint8_t> PaintBoard::ShownPart() const {
    std::vector<uint8_t> part(size_t(showWidth) * size_t(showHeight) * 4);
    // The part is centred. A board 500 wide with 300 shown starts at column 100. With 300 and 500
    // it is -100: columns 100 to 399 of the part are filled and the rest stays transparent.
    const int32_t left = (paintWidth - showWidth) / 2, bottom = (paintHeight - showHeight) / 2;
    for (int32_t y = std::max(0, -bottom); y < showHeight && y + bottom < paintHeight; ++y) {
        for (int32_t x = std::max(0, -left); x < showWidth && x + left < paintWidth; ++x) {
            const auto from = pixels.begin() + (int64_t(y + bottom) * paintWidth + x + left) * 4;
            std::copy(from, from + 4, part.begin() + (int64_t(y) * showWidth + x) * 4);
        }
    }
    return part;
}
void PaintBoard::SetShowPic() {
    const auto color = BytesOf(showColor);
    for (size_t i = 0; i < pixels.size(); i += 4)
        if (pixels[i + 3]) std::copy(color.begin(), color.end(), pixels.begin() + ptrdiff_t(i));
    Upload();
    if (!showText) return;
    showText->SetPixels(ShownPart());
    showText->Apply();
    ShowOn(showPic, showText.Get());
}
std::string PaintBoard::GetPaintPicToPNG() {
    const engine::image::Picture picture{showWidth, showHeight, ShownPart()};
    // Without a shown area there is nothing to write, and the result is empty, just as when
    // writing fails.
    if (picture.empty()) return {};
    const std::vector<uint8_t> png = picture.Png();
    // The path is the same for every picture, so a caller who wants to keep one has to copy it
    // before the next call.
    const std::string file = engine::TheFolders().data + "/MakeWish/MakeWishPic.png";
    return engine::WriteFile(file, {reinterpret_cast<const char*>(png.data()), png.size()}) ? file : "";
}

DESCRIBE(PaintBoard) {
    using Self = PaintBoard;
    type.Base<engine::Component>();
    type.Summary("A board to paint on with a finger.");
    type.Fields<&Self::showPic, &Self::clearColor, &Self::paintColor, &Self::showColor, &Self::brushSize>();
    type.States<&Self::actionPress, &Self::actionDrag, &Self::actionRelease>();
    type.Methods<&Self::ClearBoard, &Self::SetShowPic, &Self::DrawCircle, &Self::DrawLine, &Self::GetPaintPicToPNG,
                 &Self::OnPointerDown, &Self::OnPointerUp, &Self::OnPointerExit, &Self::OnDrag>();
}
