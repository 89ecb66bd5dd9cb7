#pragma once
#include <map>
#include <string>
#include <vector>

#include "core/ui_view.h"
#include "engine/base/json.h"
#include "update/updater_model.h"

/// The launcher's screen: what the updaters do, as texts and a bar, the version, and pictures to look at meanwhile.
/// Made from "InitScene/Templates/InitUI" by the launcher's panel manager. It reads its model every frame and never
/// talks to the updaters. Threads: main thread.
/// The pictures stand in "Data/displayedPicture":
///     {"images": [{"image": "town.png", "desc": "..."}], "time": 3, "moveDuration": "0.5", "dragDis": "10",
///      "audioName": "...", "videoName": "...", "introduceImage": "..."}
namespace engine {
class Image;
class RawImage;
class RectTransform;
class Slider;
class Text;
}  // namespace engine
namespace Glimora::Panel {
class TouchPan;
}
class PositionTween;
class UIButton;
class UITab;

class InitUIView final : public ZQ::Core::UIView {
public:
    template <class T>
    using Ref = engine::Ref<T>;

    Ref<engine::Text> messageLabel, importentMessageLabel, precent, downloadSpeed;
    Ref<engine::Slider> progressBar;
    Ref<engine::RectTransform> effPos, progressFillArea, rotateIcon, imagePanel;
    Ref<engine::Image> fillImage;
    float progressWith = 0;  // width of the bar's fill area
    engine::Ptr<UpdaterUIModel> updaterModel;
    Ref<engine::RectTransform> imageContent, subPointContent;
    std::vector<std::string> imageList, descList;
    std::vector<Ref<engine::SceneObject>> subPointList;
    std::map<int32_t, float> imageSubPos;  // the content's x for each picture
    Ref<PositionTween> imageContentTween;
    Ref<UIButton> lButton, rButton;
    Ref<Glimora::Panel::TouchPan> touchPan;
    Ref<engine::Text> downloadTime, versionLable;
    Ref<engine::SceneObject> backStageTip;
    Ref<engine::Text> tipDescTxt;
    engine::Json jsonData;
    Ref<UITab> videoTab, imageTab;
    Ref<engine::RectTransform> webGameContain;
    Ref<engine::RawImage> disPlayImage;
    Ref<UIButton> playButton, rePlayButton;
    Ref<engine::Image> introduceImage;
    int32_t imageSub = 0;
    float intervalTime = 0, dragDis = 0;
    int32_t changeImageTime = 3;
    float touchDragDis = 10;

    void OnCreate() override;
    void EachFrame(float seconds) override;
    void ShowProgress();
    void UpdateProcessShow();
    void ScaleImportentMessageLabel(bool show);

    void LeftBtnClick();
    void RightBtnClick();
    void TouchPanDrag(float x, float y);
    void TouchPanRelease();

private:
    void FindPanelObjects();
    void ReadPictures();
    void ShowPicture(int32_t index);
};
