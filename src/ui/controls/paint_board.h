#pragma once
#include "engine/graphics/mesh.h"
#include "engine/physics/collider.h"
#include "engine/script/callback.h"
#include "engine/ui/event_data.h"
#include "engine/ui/image.h"

/// A board to paint on with a finger. On the panel, with the children "PaintBoard" (an image whose pivot is its upper
/// right corner) and "Background", whose size the shown picture has.
///
///     board.brushSize, board.paintColor = 6, { r = 0.2, g = 0.1, b = 0.5, a = 1 }
///     board.actionRelease = function() board:SetShowPic() end     -- the middle, all in `showColor`, into `showPic`
///     local file = board:GetPaintPicToPNG()
///
/// Points are pixels from the lower left corner. One finger paints at a time. Threads: main thread.
class PaintBoard : public engine::Component,
                   public engine::IPointerDown,
                   public engine::IPointerUp,
                   public engine::IPointerExit,
                   public engine::IDrag {
public:
    using Color = engine::Color;
    using vec2 = engine::vec2;
    using Pointer = engine::PointerEventData;

    engine::Ref<engine::RectTransform> paintBoardTransform, showArea;
    engine::Ref<engine::Image> paintPic, showPic;
    int32_t paintWidth = 0, paintHeight = 0, showWidth = 0, showHeight = 0;
    std::vector<uint8_t> pixels;  // as textures have them
    engine::Ref<engine::Texture> paintText, showText;
    Color clearColor{0, 0, 0, 0}, paintColor{0, 0, 0, 0}, showColor{0, 0, 0, 0};
    int32_t brushSize = 0;  // radius
    engine::Ptr<Pointer> currentPointer;
    vec2 lastPos{0};
    engine::Ref<engine::MeshCollider> paintCollider;
    engine::Ref<engine::Camera> uiCamera;
    engine::Callback<void(vec2)> actionPress;  // this and the next are the scripts' own
    engine::Callback<void(vec2, vec2)> actionDrag;
    engine::Callback<void()> actionRelease;  // a stroke has ended

    void ClearBoard();
    void SetShowPic();
    void DrawCircle(vec2 point);
    void DrawLine(vec2 start, vec2 end);
    /// The shown part as a file, whose path is answered; an empty text when it can't be written.
    std::string GetPaintPicToPNG();

    void OnPointerDown(Pointer& data) override;
    void OnPointerUp(Pointer& data) override;
    void OnPointerExit(Pointer& data) override;
    void OnDrag(Pointer& data) override;
    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void WhenDisabled() override { currentPointer = nullptr; }  // its release won't come
    void WhenDestroyed() override;
    void WhenEnded() override;

private:
    void MakeCollider();
    bool ScreenToPaint(vec2 screenPoint, vec2& pixel);
    void Stamp(int32_t x, int32_t y);
    void Upload();
    /// The middle of the painting, as large as the show area.
    std::vector<uint8_t> ShownPart() const;
    void EndStroke();
    engine::Ref<engine::Mesh> mesh_;
    bool changed_ = false;
};
