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
/// The pictures stand in "Data/displayedPicture", with a film from the package's folder "videos", if there is one:
///     {"images": [{"image": "town.png", "desc": "..."}], "time": 3, "moveDuration": "0.5", "dragDis": "10",
///      "audioName": "event:/...", "videoName": "film.ogv", "introduceImage": "film.png"}
/// Its sound comes from the bank "InitScene/launcher" of the resources: those of the bundles aren't there yet.
namespace engine {
class Image;
class RawImage;
class RectTransform;
class Slider;
class Text;
class VideoPlayer;
}  // namespace engine
namespace Glimora::Panel {
class TouchPan;
}
namespace ZQ::FwGame {
class AudioPlayer;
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
    Ref<engine::VideoPlayer> videoPlayer;
    Ref<ZQ::FwGame::AudioPlayer> audioPlayer;
    Ref<engine::RawImage> disPlayImage;
    Ref<UIButton> playButton, rePlayButton;
    std::string audioPath;     // the film's sound event
    int32_t audioFmodId = -1;  // its playing sound; -1: none
    Ref<engine::Image> introduceImage;
    int32_t imageSub = 0;
    float intervalTime = 0, dragDis = 0;  // since the last change of the picture, or the start
    int32_t changeImageTime = 3;
    float touchDragDis = 10;
    bool stopAudioFlag = false;  // the sound was stopped because all is loaded
    bool isPlaying = false;      // the film was started
    bool isShowImage = true;     // the film hides its introduction, once

    void OnCreate() override;
    void EachFrame(float seconds) override;
    void ShowProgress();
    void UpdateProcessShow();
    void ScaleImportentMessageLabel(bool show);

    void LeftBtnClick();
    void RightBtnClick();
    void TouchPanDrag(float x, float y);
    void TouchPanRelease();

    // --- the film ---
    /// Prepares it; then it takes the place of the pictures, with its introduction and a button to play it.
    void InitVideoPlayerPanel();
    void InitVideo();
    void InitAudio();
    void PlayVideo();
    void PlayVideoClick();
    void RePlayVideoClick();
    void VideoTabClick() {}
    void ImageTabClick() { StopVideoAudio(); }
    void StopVideoAudio();

private:
    void FindPanelObjects();
    void BindControls();
    void ReadPictures();
    void ShowPicture(int32_t index);
    engine::Routine PauseVideo();
    void PlayWithSound();
    void ShowFilm(bool film);
    void CheckShowRePlayBtn();
    void ShowIntroduceImag();
};
