/*
 * Runs the launcher's screen: progress of the update, a row of pictures to leaf through and, if
 * the package names one, a film with separate sound. OnCreate finds the widgets, then reads the
 * picture data, then binds the controls; the film is set up last because its names come from the
 * same data. After that EachFrame copies the updater's values into the widgets and looks after the
 * film's buttons once it is prepared. Pictures are addressed by index through parallel containers
 * for names, descriptions and positions, with imageSub as the current one. Widgets may be absent
 * from the layout, so most uses test them first.
 */
#include "update/init_ui_view.h"

#include <algorithm>
#include <cmath>

#include "core/app_facade.h"
#include "core/game_const.h"
#include "core/utility/format.h"
#include "core/utility/putil_state.h"
#include "engine/audio/bank.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle.h"
#include "engine/scene/template.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "engine/ui/image.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "engine/video/video_player.h"
#include "platform/game_manager.h"
#include "presentation/audio_view.h"
#include "ui/controls/button.h"
#include "ui/controls/tabs.h"
#include "ui/controls/tweens.h"
#include "ui/hud/touch_pan.h"

using ZQ::Utility::Format;
using ZQ::Utility::PUtilState;

// --- widgets --------------------------------------------------------------------------------------------------------

/// Hidden by its size: what lies in it goes on.
static void SetShown(engine::Component* part, bool show) {
    if (part) part->GetTransform().SetLocalScale(engine::vec3(show ? 1 : 0));
}
// Labels may be null when the layout lacks them; the text is then dropped.
static void SetText(const engine::Ref<engine::Text>& label, const std::string& text) {
    if (label) label->SetText(text);
}

// The type of the field decides what is fetched from the object at the path: the object itself,
// its rectangle or a component. A path that isn't found leaves null, which later code has to test
// for.
void InitUIView::FindPanelObjects() {
    auto find = [this]<class T>(Ref<T>& part, const char* path) {
        engine::SceneObject* object = Owner().Find(path);
        if constexpr (std::is_same_v<T, engine::SceneObject>)
            part = object;
        else if constexpr (std::is_same_v<T, engine::RectTransform>)
            part = object ? object->Rectangle() : nullptr;
        else
            part = object ? object->GetComponent<T>() : nullptr;
    };
    find(messageLabel, "Message");
    find(importentMessageLabel, "ImportentMessage");
    find(progressBar, "ProgressBar");
    find(progressFillArea, "ProgressBar/Fill Area");
    find(effPos, "ProgressBar/Fill Area/EffConent/EffPos");
    find(fillImage, "ProgressBar/Fill Area/Fill");
    find(precent, "ProgressBar/Precent");
    find(rotateIcon, "ProgressBar/Precent/RotateIcon");
    find(imagePanel, "PanelGroup/ImagePanel");
    find(imageContent, "PanelGroup/ImagePanel/ImageScroll/View/ImageContent");
    // The same object as imageContent, taken a second time for its tween: one field positions the
    // row directly, the other moves it smoothly.
    find(imageContentTween, "PanelGroup/ImagePanel/ImageScroll/View/ImageContent");
    find(subPointContent, "PanelGroup/ImagePanel/SubPointContent");
    find(lButton, "PanelGroup/ImagePanel/DirectionBtn/LeftBtn");
    find(rButton, "PanelGroup/ImagePanel/DirectionBtn/RightBtn");
    find(touchPan, "PanelGroup/ImagePanel/TouchPan");
    find(downloadSpeed, "DownloadSpeed");
    find(downloadTime, "DownloadTime");
    find(versionLable, "VersionLabel");
    find(backStageTip, "BackStageTip");
    find(tipDescTxt, "PanelGroup/ImagePanel/TipDesc/TipDescTxt");
    find(webGameContain, "WebGame/webContain");
    find(imageTab, "TabGroup/ImageTab");
    find(videoTab, "TabGroup/VideoTab");
    find(videoPlayer, "PanelGroup/VideoPanel/VideoPlayer");
    // The one component that is added when lacking; the others must already be in the layout.
    if (auto* speaker = Owner().Find("PanelGroup/VideoPanel/AudioPlayer"))
        audioPlayer = speaker->GetOrAddComponent<ZQ::FwGame::AudioPlayer>();
    find(disPlayImage, "PanelGroup/VideoPanel/DisPlayImage");
    find(playButton, "PanelGroup/VideoPanel/PlayButton");
    find(rePlayButton, "PanelGroup/VideoPanel/RePlayButton");
    find(introduceImage, "PanelGroup/VideoPanel/IntroduceImage");
    SetText(messageLabel, "");
    SetText(importentMessageLabel, "");
    // Measured once. UpdateProcessShow scales it to place the effect, so a later change of the
    // bar's width would need a new measurement.
    if (progressFillArea) progressWith = progressFillArea->Rectangle().width;
}

void InitUIView::OnCreate() {
    // State from an earlier creation is cleared before anything is read, because ReadPictures
    // appends to the lists and takes the next index from their size.
    imageSub = 0;
    intervalTime = dragDis = 0;
    // -1 means that no sound is running; StopVideoAudio tests for it.
    audioFmodId = -1;
    imageList.clear(), descList.clear(), subPointList.clear(), imageSubPos.clear();
    FindPanelObjects();
    // Has to come before the look at "videoName" below, as it fills jsonData.
    ReadPictures();
    BindControls();
    auto& texts = ZQ::Const::GameConst::LANGUAGES;
    if (auto tip = texts.find("VERSION_TIP"); tip != texts.end())
        SetText(versionLable, Format(tip->second, PUtilState::GetClientVertion()));
    // Stays inactive until PauseVideo finds the film prepared, so a package without a film never
    // offers the tab from here.
    if (videoTab) videoTab->Owner().SetActive(false);
    // Hidden until ShowProgress is called, so no empty bar or label stands on the screen before
    // there is progress to tell.
    for (engine::Component* part :
         std::initializer_list<engine::Component*>{progressBar.Get(), importentMessageLabel.Get(), messageLabel.Get(),
                                                   precent.Get(), downloadSpeed.Get(), downloadTime.Get()})
        SetShown(part, false);
    if (!jsonData["videoName"].Text().empty()) InitVideoPlayerPanel();
    if (auto* game = ZQ::AppFacade::gameManager()) game->UpLoadPlayerInfo(2, 2);
}

// Joins the controls to the methods below. Controls missing from the layout are skipped.
void InitUIView::BindControls() {
    if (touchPan) {
        touchPan->actionDrag = engine::While(this, [this](engine::vec2 way) { TouchPanDrag(way.x, way.y); });
        touchPan->actionRelease = engine::While(this, [this] { TouchPanRelease(); });
    }
    auto on = [this](const auto& control, auto click) {
        if (control) control->actionClick = engine::While(this, click);
    };
    on(lButton, [this] { LeftBtnClick(); });
    on(rButton, [this] { RightBtnClick(); });
    // Two steps for each click: the method named after the button changes what is visible,
    // PlayVideo starts film and sound. Calling only the first from elsewhere plays nothing.
    on(playButton, [this] { PlayVideoClick(), PlayVideo(); });
    on(rePlayButton, [this] { RePlayVideoClick(), PlayVideo(); });
    on(imageTab, [this] { ImageTabClick(), ShowFilm(false); });
    on(videoTab, [this] { VideoTabClick(), ShowFilm(true); });
}

// The important message appears even when the bar and its labels are kept hidden by
// isHideProgerssBar.
void InitUIView::ShowProgress() {
    if (!PUtilState::isHideProgerssBar)
        for (engine::Component* part : std::initializer_list<engine::Component*>{
                 progressBar.Get(), messageLabel.Get(), precent.Get(), downloadSpeed.Get(), downloadTime.Get()})
            SetShown(part, true);
    ScaleImportentMessageLabel(true);
}
void InitUIView::ScaleImportentMessageLabel(bool show) {
    SetShown(importentMessageLabel.Get(), show);
}

// intervalTime runs on through all frames and goes back to 0 when the pictures are leafed by
// button or drag; ShowIntroduceImag compares it. The film's checks wait for IsPrepared, since
// before that a film that isn't playing hasn't ended.
void InitUIView::EachFrame(float seconds) {
    intervalTime += seconds;
    if (updaterModel) UpdateProcessShow();
    if (!videoPlayer || !videoPlayer->IsPrepared()) return;
    CheckShowRePlayBtn();
    ShowIntroduceImag();
}

// Pulls everything from updaterModel, so the updater needs no knowledge of the widgets. Also
// callable by scripts, hence its own test for null.
void InitUIView::UpdateProcessShow() {
    if (!updaterModel) return;
    const float progress = updaterModel->progress();
    SetText(messageLabel, updaterModel->message());
    SetText(importentMessageLabel, updaterModel->importentMessage());
    if (progressBar) progressBar->SetValue(progress);
    // Rounded down and capped: 0.567 shows 56%, 1.2 shows 100%. So 100% doesn't appear before the
    // progress has really reached 1.
    SetText(precent, updaterModel->showProcess ? Format("{0}%", std::min(int(std::floor(progress * 100)), 100)) : "");
    // Keeps the effect at the moving end of the bar: a width of 600 and a fill of 0.25 put it at x
    // = 150.
    if (effPos && fillImage) effPos->SetLocalPosition({progressWith * fillImage->FillAmount(), 0, 0});
    // Speed and time are blanked rather than left standing while the updater has its flag down.
    const bool told = updaterModel->updateFlag();
    SetText(downloadTime, told ? updaterModel->downloadTimeStr() : "");
    SetText(downloadSpeed, told ? updaterModel->downloadSpeedStr() : "");
    // The flag is exchanged only once progress is at 1, so the sound is stopped a single time.
    // Without it each further frame would silence a film started after the update was done.
    if (progress >= 1 && !std::exchange(stopAudioFlag, true)) StopVideoAudio();
}

// --- pictures to look at --------------------------------------------------------------------------------------------

static engine::Sprite* LauncherSprite(const std::string& name) {
    return engine::Resources::Load<engine::Sprite>("InitScene/Sprites/" + name);
}

// Reads timing, texts and picture names from the package and builds one item per picture. A
// missing or damaged file is only warned of, and the lists stay empty.
void InitUIView::ReadPictures() {
    auto* file = engine::Resources::Load<engine::TextAsset>("Data/displayedPicture");
    if (!file) return engine::Warn("there are no launcher pictures in the package: Data/displayedPicture");
    try {
        jsonData = engine::Json::Parse(file->text, "Data/displayedPicture", engine::JsonRules::Written);
    } catch (const engine::JsonError& error) {
        return engine::Warn("{}", error.what());
    }
    // The present value is the fallback, so a file without "time" keeps the default. The two
    // numbers below behave alike: a text that can't be parsed changes nothing.
    changeImageTime = int32_t(jsonData["time"].Int(changeImageTime));
    double number;  // both are written as texts
    if (engine::Parse(jsonData["dragDis"].Text(), number)) touchDragDis = float(number);
    if (imageContentTween && engine::Parse(jsonData["moveDuration"].Text(), number))
        imageContentTween->_duration = float(number);

    auto* original = engine::Resources::Load<engine::Template>("InitScene/Templates/DisplayedPic");
    // Timing is read before this return, and so holds even if the layout or the template for the
    // items is lacking.
    if (!imageContent || !original || !original->Root()) return;
    for (auto& picture : jsonData["images"]) {
        engine::SceneObject* item = engine::Instantiate(*original->Root(), &imageContent->Owner());
        if (auto* image = item->GetComponent<engine::Image>()) {
            engine::Sprite* sprite = LauncherSprite(picture["image"].Text());
            if (!sprite)
                engine::Warn("Data/displayedPicture:{}: the launcher has no picture \"{}\"", picture.line,
                             picture["image"].Text());
            // A picture that can't be found is switched off but keeps its item, so indexes,
            // positions and descriptions still match.
            image->SetSprite(sprite);
            image->SetEnabled(sprite != nullptr);
        }
        const float width = item->Rectangle()->Rectangle().width;
        const auto index = int32_t(imageList.size());
        // The row's x at which this picture's centre lies on the origin. With a width of 800 the
        // first gets -400, the second -1200. It multiplies the item's own width by the index, so
        // it relies on items of equal width without gaps.
        imageSubPos[index] = -(width * float(index) + width * 0.5f);
        imageList.push_back(picture["image"].Text());
        descList.push_back(picture["desc"].Text());
    }
    // Must come before the next two lines, which take element 0.
    if (imageList.empty()) return SetShown(imagePanel.Get(), false);
    // Placed directly, without the tween, so the screen opens with the first picture already in
    // place.
    imageContent->SetLocalPosition({imageSubPos[0], 0, 0});
    SetText(tipDescTxt, descList[0]);
}

// Each change of picture goes through here. The early return also protects the clamp, whose upper
// bound would be -1 for an empty list. With three pictures an index of 7 becomes 2.
void InitUIView::ShowPicture(int32_t index) {
    if (descList.empty()) return;
    imageSub = std::clamp(index, 0, int32_t(descList.size()) - 1);  // scripts write it, too
    if (imageContentTween) {
        // Starts from where the row is now, not from the old picture's position, so a click during
        // a move carries on without a jump.
        imageContentTween->from = imageContent->LocalPosition();
        imageContentTween->to = {imageSubPos[imageSub], 0, 0};
        imageContentTween->Play();
    }
    if (!descList[size_t(imageSub)].empty()) SetText(tipDescTxt, descList[size_t(imageSub)]);
}
void InitUIView::LeftBtnClick() {
    intervalTime = 0;
    // Stops at the first picture instead of wrapping round; RightBtnClick does the same at the
    // last.
    if (imageSub > 0) ShowPicture(imageSub - 1);
}
void InitUIView::RightBtnClick() {
    intervalTime = 0;
    if (imageSub < int32_t(imageList.size()) - 1) ShowPicture(imageSub + 1);
}
// Gathers sideways movement between releases, with its sign; the vertical part is ignored.
void InitUIView::TouchPanDrag(float x, float) {
    dragDis += x;
}
void InitUIView::TouchPanRelease() {
    if (std::abs(dragDis) < touchDragDis) return;
    // With a threshold of 50, a sum of 70 goes to the previous picture and -70 to the next. Going
    // through the button methods brings their end stops and the reset of intervalTime along.
    dragDis > 0 ? LeftBtnClick() : RightBtnClick();
    dragDis = 0;
}

// --- the film --------------------------------------------------------------------------------------------------------

static void Activate(engine::Component* part, bool active) {
    // Switches the object off altogether, unlike SetShown, which only scales it.
    if (part) part->Owner().SetActive(active);
}

// Needs jsonData to be read. Prepare is started before InitVideo, whose routine waits for it to
// finish.
void InitUIView::InitVideoPlayerPanel() {
    InitAudio();
    if (!videoPlayer) return;
    videoPlayer->url = Format("{0}/{1}/{2}", engine::TheFolders().package, "videos", jsonData["videoName"].Text());
    videoPlayer->Prepare();
    if (introduceImage) introduceImage->SetSprite(LauncherSprite(jsonData["introduceImage"].Text()));
    InitVideo();
}
// Returns at once; the rest of the setup happens in PauseVideo when the film is ready. With
// isPlaying false, the waiting film isn't taken for one that has ended.
void InitUIView::InitVideo() {
    isPlaying = false;
    Activate(rePlayButton.Get(), false);
    StartRoutine(PauseVideo());
}
void InitUIView::InitAudio() {
    audioPath = jsonData["audioName"].Text();
    // Registers the events of the launcher's bank with the world's audio. Without the bank
    // audioPath is still set, but nothing is registered here.
    if (auto* bank = engine::Resources::Load<engine::BankAsset>("InitScene/launcher"))
        for (auto& event : bank->events) GetWorld().Get<engine::Audio>().AddEvent(event);
}
// Holds back tabs, play button and introduction picture until the film is prepared, then leaves it
// paused for the player to start. The test for the player is part of the condition, so it can be
// used without a check right after the wait.
engine::Routine InitUIView::PauseVideo() {
    auto prepared = [this] { return videoPlayer && videoPlayer->IsPrepared(); };
    co_await engine::Until(prepared);
    videoPlayer->Pause();
    if (disPlayImage) disPlayImage->SetTexture(videoPlayer->Picture());
    Activate(imageTab.Get(), true), Activate(videoTab.Get(), true);  // now there is a choice
    ShowFilm(true);
    Activate(playButton.Get(), true);
    Activate(introduceImage.Get(), true);
}

/// Or the pictures in its place.
void InitUIView::ShowFilm(bool film) {
    // Exactly one of the two areas has full size. This only scales them and doesn't itself halt
    // the film or its sound.
    SetShown(imagePanel.Get(), !film);
    SetShown(videoPlayer ? videoPlayer->GetTransform().Parent() : nullptr, film);
    // A tab that is already on isn't set again, as happens when the call comes from its own click.
    if (auto& tab = film ? videoTab : imageTab; tab && !tab->IsOn()) tab->Set(true);
}

// Plays at once when the film is prepared, otherwise prepares it and plays on completion.
// isPlaying is set in both cases and means that playing was asked for, not that it has begun.
void InitUIView::PlayVideo() {
    if (!videoPlayer) return;
    isPlaying = true;
    if (videoPlayer->IsPrepared()) return PlayWithSound();
    // Set before Prepare is called, so that the completion can't come ahead of its handler.
    videoPlayer->prepareCompleted = engine::While(this, [this] {
        PlayWithSound();
        Activate(introduceImage.Get(), true);
        SetShown(imagePanel.Get(), false);
    });
    videoPlayer->Prepare();
}
void InitUIView::PlayWithSound() {
    // audioFmodId holds a single id. Starting a second sound without stopping the first would lose
    // the means to stop it, and a replay would sound twice.
    StopVideoAudio();
    if (audioPlayer && !audioPath.empty()) audioFmodId = audioPlayer->PlayAudio(audioPath, {}, false);
    videoPlayer->Play();
}
// Resetting the id makes a repeated call do nothing, so callers needn't know whether a sound is
// running.
void InitUIView::StopVideoAudio() {
    if (audioPlayer && audioFmodId != -1) audioPlayer->StopAudioById(audioFmodId);
    audioFmodId = -1;
}
void InitUIView::PlayVideoClick() {
    Activate(playButton.Get(), false);
}
void InitUIView::RePlayVideoClick() {
    Activate(rePlayButton.Get(), false);
    Activate(introduceImage.Get(), false);
}
// Playing was asked for but the player isn't running: the film is over. The replay button follows
// this every frame, so it goes away by itself once the film runs again. Pausing the film elsewhere
// without clearing isPlaying would look like an end here.
void InitUIView::CheckShowRePlayBtn() {
    const bool ended = isPlaying && !videoPlayer->IsPlaying();
    Activate(rePlayButton.Get(), ended);
    if (ended) Activate(introduceImage.Get(), true);
}
void InitUIView::ShowIntroduceImag() {
    // The 2.5 seconds count from the screen's creation or the last leafing, not from the film's
    // start. A film started at second 1 keeps the picture until 2.5; one started at second 10
    // loses it in the next frame.
    if (intervalTime < 2.5f || !isShowImage || !videoPlayer->IsPlaying()) return;
    Activate(introduceImage.Get(), false);
    // Makes this happen once; for replays RePlayVideoClick hides the picture itself.
    isShowImage = false;
}

DESCRIBE(InitUIView) {
    type.Base<ZQ::Core::UIView>();
    type.Summary("The launcher's screen.");
    // Scripts may write these, so values such as imageSub can't be taken as in range; ShowPicture
    // clamps for that reason. jsonData and imageSubPos aren't in the list.
    type.States<
        &InitUIView::messageLabel, &InitUIView::importentMessageLabel, &InitUIView::precent, &InitUIView::downloadSpeed,
        &InitUIView::progressBar, &InitUIView::effPos, &InitUIView::progressFillArea, &InitUIView::rotateIcon,
        &InitUIView::imagePanel, &InitUIView::fillImage, &InitUIView::progressWith, &InitUIView::updaterModel,
        &InitUIView::imageContent, &InitUIView::subPointContent, &InitUIView::imageList, &InitUIView::descList,
        &InitUIView::subPointList, &InitUIView::imageContentTween, &InitUIView::lButton, &InitUIView::rButton,
        &InitUIView::touchPan, &InitUIView::downloadTime, &InitUIView::versionLable, &InitUIView::backStageTip,
        &InitUIView::tipDescTxt, &InitUIView::videoTab, &InitUIView::imageTab, &InitUIView::webGameContain,
        &InitUIView::disPlayImage, &InitUIView::playButton, &InitUIView::rePlayButton, &InitUIView::introduceImage,
        &InitUIView::imageSub, &InitUIView::intervalTime, &InitUIView::dragDis, &InitUIView::changeImageTime,
        &InitUIView::touchDragDis, &InitUIView::videoPlayer, &InitUIView::audioPlayer, &InitUIView::audioPath,
        &InitUIView::audioFmodId, &InitUIView::stopAudioFlag, &InitUIView::isPlaying, &InitUIView::isShowImage>();
    // Helpers such as ShowPicture, ShowFilm and PlayWithSound are left out; scripts reach them
    // through the methods given here.
    type.Methods<&InitUIView::ShowProgress, &InitUIView::UpdateProcessShow, &InitUIView::ScaleImportentMessageLabel,
                 &InitUIView::LeftBtnClick, &InitUIView::RightBtnClick, &InitUIView::TouchPanDrag,
                 &InitUIView::TouchPanRelease, &InitUIView::ImageTabClick, &InitUIView::VideoTabClick,
                 &InitUIView::InitVideoPlayerPanel, &InitUIView::InitVideo, &InitUIView::InitAudio,
                 &InitUIView::PlayVideo, &InitUIView::PlayVideoClick, &InitUIView::RePlayVideoClick,
                 &InitUIView::StopVideoAudio>();
}

// The four containers that OnCreate empties. ReadPictures adds to all of them but subPointList.
GROWS(InitUIView::imageList);
GROWS(InitUIView::descList);
GROWS(InitUIView::subPointList);
GROWS(InitUIView::imageSubPos);
