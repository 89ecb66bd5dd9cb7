#include "engine/ui/image.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/canvas.h"

namespace engine {

template <class T>
void Image::Change(T& field, const T& value) {
    if (field == value) return;
    field = value;
    if (Awake()) SetVerticesDirty();
}
void Image::SetSprite(Sprite* sprite) {
    if (sprite_ == sprite) return;
    sprite_ = sprite;
    if (Awake()) SetAllDirty();
}
void Image::SetOverrideSprite(Sprite* sprite) {
    if (override_ == sprite) return;
    override_ = sprite;
    if (Awake()) SetAllDirty();
}
void Image::SetType(ImageType type) {
    Change(type_, type);
}
void Image::SetPreserveAspect(bool preserve) {
    Change(preserveAspect_, preserve);
}
void Image::SetFillCenter(bool fill) {
    Change(fillCenter_, fill);
}
void Image::SetFillMethod(FillMethod method) {
    Change(fillMethod_, method);
}
void Image::SetFillAmount(float amount) {
    Change(fillAmount_, amount > 0 ? std::min(amount, 1.0f) : 0.0f);
}
void Image::SetFillClockwise(bool clockwise) {
    Change(fillClockwise_, clockwise);
}
void Image::SetFillOrigin(int origin) {
    Change(fillOrigin_, std::clamp(origin, 0, 3));
}
Texture* Image::MainTexture() const {
    return ShownSprite() ? ShownSprite()->texture.Get() : nullptr;
}
void Image::SetNativeSize() {
    if (Sprite* sprite = ShownSprite()) Rectangle().SetSize(sprite->Size());
}

void Image::FillMesh(UiMesh& mesh) {
    Rect area = Rectangle().Rectangle();
    const Sprite* sprite = ShownSprite();
    if (sprite && preserveAspect_ && (type_ == ImageType::Simple || type_ == ImageType::Filled) &&
        sprite->area.width > 0 && sprite->area.height > 0) {
        float wanted = sprite->area.width / sprite->area.height;
        vec2 pivot = Rectangle().Pivot(), size(area.width, area.height);
        if (area.width > area.height * wanted)
            size.x = area.height * wanted;
        else
            size.y = area.width / wanted;
        area = {area.x + (area.width - size.x) * pivot.x, area.y + (area.height - size.y) * pivot.y, size.x, size.y};
    }
    if (area.width <= 0 || area.height <= 0) return;
    vec4 uv = sprite ? sprite->Uv() : vec4(0, 0, 1, 1);
    if (type_ == ImageType::Filled)
        FillPart(mesh, uv, area);
    else if (type_ == ImageType::Sliced && sprite && sprite->border != vec4(0))
        FillSliced(mesh, *sprite, area);
    else if (type_ == ImageType::Tiled && sprite)
        FillTiled(mesh, *sprite, area);
    else
        AppendRectangle(mesh, area, uv);
}

/// The border's thickness on the rectangle: shrunk where two edges would cross.
static vec4 BorderFor(const Sprite& sprite, const Rect& area) {
    vec4 border = sprite.border;
    float width = border.x + border.z, height = border.y + border.w;
    if (width > area.width && width > 0) border.x *= area.width / width, border.z *= area.width / width;
    if (height > area.height && height > 0) border.y *= area.height / height, border.w *= area.height / height;
    return border;
}
static vec4 InnerUv(const Sprite& sprite) {
    vec4 uv = sprite.Uv(), border = sprite.border;
    vec2 texel =
        sprite.area.width > 0 && sprite.area.height > 0 ? vec2(uv.z - uv.x, uv.w - uv.y) / sprite.Size() : vec2(0);
    return {uv.x + border.x * texel.x, uv.y + border.y * texel.y, uv.z - border.z * texel.x, uv.w - border.w * texel.y};
}

namespace {
/// A sliced picture along one axis: pieces with their places on the rectangle and in the texture.
struct Slices {
    struct Piece {
        float from, to, uvFrom, uvTo;
        bool middle;
    };
    static constexpr float most = 64;
    Piece pieces[int(most) + 2];
    Piece middle;  // as one piece
    int count = 0;

    Slices(float from, float length, float low, float high, vec4 uv, float texels)
        : middle{from + low, from + length - high, uv.y, uv.z, true} {
        Add({from, from + low, uv.x, uv.y, false});
        const float room = length - low - high, lost = texels - room;
        // A squeezed edge would be drawn from a smaller mipmap than the corners, with what lies around the picture mixed
        // into it. Small pieces in their own size show the same: where one pixel is left out at a time, beads and stitches
        // stay apart.
        const int parts = lost > 4 ? int(std::clamp(std::min(lost, room), 1.0f, most)) : 1;
        const float step = room / float(parts), uvStep = (uv.z - uv.y) / float(parts),
                    cut = lost > 0 ? uvStep * (1 - room / texels) / 2 : 0;
        for (int i = 0; i < parts; ++i)
            Add({from + low + step * float(i), from + low + step * float(i + 1), uv.y + uvStep * float(i) + cut,
                 uv.y + uvStep * float(i + 1) - cut, true});
        Add({from + length - high, from + length, uv.z, uv.w, false});
    }
    void Add(const Piece& piece) {
        if (piece.to > piece.from) pieces[count++] = piece;
    }
    const Piece* begin() const { return pieces; }
    const Piece* end() const { return pieces + count; }
};
}  // namespace

void Image::FillSliced(UiMesh& mesh, const Sprite& sprite, Rect area) {
    const vec4 border = BorderFor(sprite, area), outer = sprite.Uv(), inner = InnerUv(sprite);
    const vec2 texels = sprite.Size() - vec2(sprite.border.x + sprite.border.z, sprite.border.y + sprite.border.w);
    const Slices columns(area.x, area.width, border.x, border.z, {outer.x, inner.x, inner.z, outer.z}, texels.x),
        rows(area.y, area.height, border.y, border.w, {outer.y, inner.y, inner.w, outer.w}, texels.y);
    auto add = [&](const Slices::Piece& row, const Slices::Piece& column) {
        if (row.to > row.from && column.to > column.from)
            AppendRectangle(mesh, {column.from, row.from, column.to - column.from, row.to - row.from},
                            {column.uvFrom, row.uvFrom, column.uvTo, row.uvTo});
    };
    for (auto& row : rows)
        for (auto& column : columns)
            if (!row.middle || !column.middle) add(row, column);
    if (fillCenter_) add(rows.middle, columns.middle);  // whole: it may have a drawing in it
}

void Image::FillTiled(UiMesh& mesh, const Sprite& sprite, Rect area) {
    vec4 border = BorderFor(sprite, area), outer = sprite.Uv(), inner = InnerUv(sprite);
    vec2 tile = sprite.Size() - vec2(sprite.border.x + sprite.border.z, sprite.border.y + sprite.border.w);
    Rect middle{area.x + border.x, area.y + border.y, area.width - border.x - border.z,
                area.height - border.y - border.w};
    if (tile.x <= 0) tile.x = std::max(middle.width, 1.0f);
    if (tile.y <= 0) tile.y = std::max(middle.height, 1.0f);
    // A tiny tile on a huge rectangle would be millions of quads.
    constexpr float mostTiles = 16000;
    float count = std::ceil(middle.width / tile.x) * std::ceil(middle.height / tile.y);
    if (count > mostTiles) tile *= std::sqrt(count / mostTiles) * 1.01f;
    auto lay = [&](Rect space, vec2 step, vec4 uv) {
        if (space.width <= 0 || space.height <= 0) return;
        for (float y = 0; y < space.height - 0.001f; y += step.y)
            for (float x = 0; x < space.width - 0.001f; x += step.x) {
                vec2 size(std::min(step.x, space.width - x), std::min(step.y, space.height - y));
                AppendRectangle(
                    mesh, {space.x + x, space.y + y, size.x, size.y},
                    {uv.x, uv.y, uv.x + (uv.z - uv.x) * size.x / step.x, uv.y + (uv.w - uv.y) * size.y / step.y});
            }
    };
    if (fillCenter_) lay(middle, tile, inner);
    float right = middle.x + middle.width, top = middle.y + middle.height;
    lay({area.x, middle.y, border.x, middle.height}, {std::max(border.x, 1.0f), tile.y},
        {outer.x, inner.y, inner.x, inner.w});
    lay({right, middle.y, border.z, middle.height}, {std::max(border.z, 1.0f), tile.y},
        {inner.z, inner.y, outer.z, inner.w});
    lay({middle.x, area.y, middle.width, border.y}, {tile.x, std::max(border.y, 1.0f)},
        {inner.x, outer.y, inner.z, inner.y});
    lay({middle.x, top, middle.width, border.w}, {tile.x, std::max(border.w, 1.0f)},
        {inner.x, inner.w, inner.z, outer.w});
    auto corner = [&](Rect space, vec4 uv) {
        if (space.width > 0 && space.height > 0) AppendRectangle(mesh, space, uv);
    };
    corner({area.x, area.y, border.x, border.y}, {outer.x, outer.y, inner.x, inner.y});
    corner({right, area.y, border.z, border.y}, {inner.z, outer.y, outer.z, inner.y});
    corner({area.x, top, border.x, border.w}, {outer.x, inner.w, inner.x, outer.w});
    corner({right, top, border.z, border.w}, {inner.z, inner.w, outer.z, outer.w});
}

void Image::FillPart(UiMesh& mesh, vec4 uv, Rect area) {
    if (fillAmount_ <= 0) return;
    if (fillAmount_ >= 1) return AppendRectangle(mesh, area, uv);
    if (fillMethod_ == FillMethod::Horizontal || fillMethod_ == FillMethod::Vertical) {
        int axis = fillMethod_ == FillMethod::Vertical;
        float from = fillOrigin_ == 1 ? 1 - fillAmount_ : 0, to = fillOrigin_ == 1 ? 1 : fillAmount_;
        vec2 low(axis == 0 ? from : 0, axis == 1 ? from : 0), high(axis == 0 ? to : 1, axis == 1 ? to : 1);
        vec2 size(area.width, area.height), span(uv.z - uv.x, uv.w - uv.y);
        return AppendRectangle(
            mesh,
            {area.x + low.x * size.x, area.y + low.y * size.y, (high.x - low.x) * size.x, (high.y - low.y) * size.y},
            {uv.x + low.x * span.x, uv.y + low.y * span.y, uv.x + high.x * span.x, uv.y + high.y * span.y});
    }
    // A fan round a corner, the middle of an edge, or the middle. Points lie from 0 to 1; angles run clockwise from up.
    vec2 center(0.5f);
    float start = 0, span = 360;
    if (fillMethod_ == FillMethod::Radial90) {
        constexpr float corners[4][3] = {{0, 0, 0}, {0, 1, 90}, {1, 1, 180}, {1, 0, 270}};
        center = {corners[fillOrigin_][0], corners[fillOrigin_][1]};
        start = corners[fillOrigin_][2], span = 90;
    } else if (fillMethod_ == FillMethod::Radial180) {
        constexpr float edges[4][3] = {{0.5f, 0, 270}, {0, 0.5f, 0}, {0.5f, 1, 90}, {1, 0.5f, 180}};
        center = {edges[fillOrigin_][0], edges[fillOrigin_][1]};
        start = edges[fillOrigin_][2], span = 180;
    } else {
        constexpr float starts[4] = {180, 90, 0, 270};
        start = starts[fillOrigin_];
    }
    float begin = fillClockwise_ ? start : start + span * (1 - fillAmount_), end = begin + span * fillAmount_;
    // The ring runs over the edge of the unit square, with a point at each corner. The angle is that of the square's
    // own proportions for corners and edges, so that half of it is half of the picture.
    vec2 reach(std::max(center.x, 1 - center.x), std::max(center.y, 1 - center.y));
    auto point = [&](float degrees) {
        float a = degrees * pi / 180;
        vec2 way(std::sin(a) * reach.x, std::cos(a) * reach.y);
        float t = 1e9f;
        if (std::abs(way.x) > 1e-6f) t = std::min(t, std::max(((way.x > 0 ? 1 : 0) - center.x) / way.x, 0.0f));
        if (std::abs(way.y) > 1e-6f) t = std::min(t, std::max(((way.y > 0 ? 1 : 0) - center.y) / way.y, 0.0f));
        return center + way * t;
    };
    glm::u8vec4 color;
    {
        UiMesh one;
        AppendRectangle(one, area, uv);
        color = one.Get(0).color;
    }
    auto add = [&](vec2 p) {
        return mesh.Append({{area.x + p.x * area.width, area.y + p.y * area.height, 0},
                            color,
                            {uv.x + p.x * (uv.z - uv.x), uv.y + p.y * (uv.w - uv.y)}});
    };
    int middle = add(center), last = add(point(begin));
    for (float corner = std::floor(begin / 45) * 45 + 45; corner < end; corner += 45) {  // all corners lie at multiples
        int next = add(point(corner));
        mesh.AppendTriangle(middle, last, next);
        last = next;
    }
    int next = add(point(end));
    mesh.AppendTriangle(middle, last, next);
}

void RawImage::SetTexture(Texture* texture) {
    if (texture_ == texture) return;
    texture_ = texture;
    if (Awake()) SetAllDirty();
}
void RawImage::SetUvRect(Rect rect) {
    if (rect == uvRect_) return;
    uvRect_ = rect;
    if (Awake()) SetVerticesDirty();
}
void RawImage::SetNativeSize() {
    if (texture_) Rectangle().SetSize({float(texture_->Width()), float(texture_->Height())});
}
void RawImage::FillMesh(UiMesh& mesh) {
    AppendRectangle(mesh, Rectangle().Rectangle(),
                    {uvRect_.x, uvRect_.y, uvRect_.x + uvRect_.width, uvRect_.y + uvRect_.height});
}
}  // namespace engine
