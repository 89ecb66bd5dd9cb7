#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "assets/load_task.h"
#include "core/ui_view.h"
#include "engine/content/spawn_pool.h"
#include "engine/graphics/camera.h"
#include "engine/graphics/light.h"
#include "engine/input/screen.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"

/// The screen's interface: its canvases and cameras, the layers, every open panel, and what panels need of pictures and
/// conversions. One component of the object "GameManager"; reached as AppFacade::uiManager().
///
///     ui->OpenUIPanel("bag", GameConst::UI_OPEN_HIDE, GameConst::UI_LOAD_ASYNC, "Common");
///     ui->CloseTopPanel();
///
/// A panel is a template "GUI/prefabs/NAME.prefab" whose object bears the panel's name. It lives below the container of
/// a layer, in one of two lists:
///   fixed panels    stand side by side; while one is open, the top one gets the back key
///   normal panels   follow one another: a new one leaves the last one open, closes it, or hides it for as long
/// Opening: queued or at once → template → instance below its layer → list → OnCreate → OnShow.
/// Closing: OnDestroyUI → the view's owner calls `DestroyUIView` → parked, given back to its pool, or destroyed.
/// Scripts may destroy views in the lists at any time; the manager then forgets them.
/// Threads: main thread.

class BleedBehavior;
namespace Framework {
class AssetLoader;
}
namespace engine {
class SpriteRenderer;
}
namespace ZQ::Panel {
class MessageBoxInfo;
}
namespace ZQ::Mgr {
class MessageBoxRequest;

using ActionAfterOpenPanel = engine::Callback<void(Core::UIView*, int, const std::string&)>;
using UIAction = engine::Callback<void(Core::UIView*)>;

/// A panel that waits to be opened.
class UIInfo final : public engine::Counted {
public:
    engine::Ref<engine::SceneObject> templateObject;  // for the scripts, as "template"
    std::string panel;
    ActionAfterOpenPanel actionAfterOpen;
    int openType = 0;
    std::string layer;
    std::string askedBy;  // the line of a script, for complaints
};

class UIManager final : public Core::UIPage {
public:
    template <class T>
    using Ref = engine::Ref<T>;
    template <class T>
    using Ptr = engine::Ptr<T>;
    using Object = engine::SceneObject;
    using View = Core::UIView;
    using Views = std::vector<Ref<View>>;
    using Orientation = engine::ScreenOrientation;
    struct ById {
        bool operator()(const Ref<View>& a, const Ref<View>& b) const {
            return std::pair(a.Slot(), a.Generation()) < std::pair(b.Slot(), b.Generation());
        }
    };
    using Relations = std::map<Ref<View>, Ref<View>, ById>;

    static constexpr const char* TAG = "UIManager";
    static constexpr const char* SPECIAL_NAME = "message_box";    // several of these may be open
    static constexpr const char* LOADING_NAME = "loading_panel";  // spared when all are closed
    static constexpr const char* msgBoxPanel = "MessageBox";
    static constexpr int MAX_LIST_NUM = 4;
    static constexpr const char* overlayPreference = "profilerOverlay";

    // --- roots, cameras, layers: ui_manager.cpp ---------------------------------------------------------------------
    Ref<engine::Canvas> rootCanvas, _ui3DRoot;
    Ref<engine::CanvasScaler> canvasScaler;
    Ref<engine::EventSystem> eventSystem;
    Ref<engine::Camera> _worldCamera;
    Ref<engine::Light> _uiLight;
    Ref<BleedBehavior> _bleedBehavior;
    Ref<engine::Transform> debuggerTrans, profilerOverlay, uiPool;
    std::map<std::string, Ref<engine::RectTransform>> layerParents;
    std::vector<std::string> msgList{"CHANGE_ORIENTATION_TO_AUTOROTATION",
                                     "CHANGE_ORIENTATION_TO_PORTRAIT",
                                     "IN_LOADING_PANEL",
                                     "OUT_LOADING_PANEL",
                                     "ENTER_BLEED_MODE",
                                     "EXIT_BLEED_MODE"};
    std::set<std::string> uiMsgList;  // names that also reach the scripts
    /// Those that the loading switch turns off; none: the next call looks for them.
    std::optional<std::vector<Ref<engine::Canvas>>> canvases;
    static inline bool isOpenDebugger = true;
    engine::LuaTable keptTables[5];  // that only the scripts use

    /// Found in the scene, or made from the built-in template; again when it was destroyed.
    engine::Canvas* uiRootCanvas();
    /// The canvas in the world that plates above heads lie on.
    engine::Canvas* ui3DRoot();
    /// The one that was set, else the scene's main camera.
    engine::Camera* worldCamera() const;
    /// The plates are drawn by it, too.
    void SetWorldCamera(engine::Camera* camera);
    engine::Camera* uiCamera();
    engine::Light* uiLight();
    bool uiLightActive();
    void SetUILightActive(bool active);
    /// The blood edge on the interface's camera; none while the client has no such effect.
    BleedBehavior* bleedBehavior();

    void InitScaler();
    void InitDebuggerWin();
    void SetShowLog(bool isOpen, int maxShowCount, bool isCollapse);
    void InitProfilerOverlay();
    void SetProfilerOverlay(bool isOpen);

    engine::RectTransform* GetLayerParent(const std::string& key) const;
    /// From the scripts' list UIConst.UI_LAYERS, once. Throws for a layer whose numbers are none.
    void InitLayerParents();
    void HideAllUI();
    void RestoreAllUI();
    void HideChildCanvasInLoading();
    void ShowChildCanvasAfterLoading();
    engine::Routine DelayDestroyLogo();

    std::vector<std::string> messages() override { return msgList; }
    const Core::MessageTable& Handlers() const override;
    void OnMessage(Core::IMessage& message) override;
    void RegisterUICommand(const std::vector<std::string>& names);
    void RemoveUICommand(const std::vector<std::string>& names);
    void WhenCreated() override;
    void EachFrame(float seconds) override;
    void EachLateFrame(float seconds) override;

    // --- opening: panel_opening.cpp ---------------------------------------------------------------------------------
    std::vector<Ptr<UIInfo>> task_ui_queue;
    int oneFrameOpenUICount = 1, oneFrameOpenUIIndex = 0;
    Views normalPanelList, fixedPanelList;  // the top one last
    std::map<std::string, Ref<View>> name2NormalPanel, name2FixedPanel;
    Relations normalPanel2HidePanel, hidePanel2normalPanel;  // who hides whom, from both sides
    std::vector<std::string> needNoCloseList;                // panels that are parked instead of destroyed
    std::map<std::string, Ref<engine::RectTransform>> openedPanelDic;

    void OpenUIPanel(const std::string& name, int openType, int loadType, const std::string& layer);
    void OpenFixedPanel(const std::string& name, int loadType, const std::string& layer);
    void OpenNormalPanel(const std::string& name, int openType, int loadType, const std::string& layer);
    bool CanOpenFixedPanel(const std::string& name);
    bool CanOpenNormalPanel(const std::string& name);
    void OpenPanel(const std::string& name, ActionAfterOpenPanel action, int openType, int loadType,
                   const std::string& layer);
    engine::Routine OpenPanelIns(std::string name, ActionAfterOpenPanel action, int openType, std::string layer);
    Object* Instantiate(const std::string& path, bool batch, bool active);
    Object* InsObj(Object* original);
    void SetActive(Object* object, bool active);  // never deactivates
    void InstantiatePanel(Object* object, const std::string& name, const ActionAfterOpenPanel& action, int openType,
                          const std::string& layer);
    void OpenFixedPanel_AfterOpen(View* view, int openType, const std::string& layer);
    void OpenNormalPanel_AfterOpen(View* view, int openType, const std::string& layer);
    void AddNormalPanel(View* view, int openType);
    View* GetNormalListLast();
    const Views& GetNormalList() const { return normalPanelList; }
    int GetPanelType(View* view) const;
    void SetPanelRelation(View* normalPanel, View* hidePanel);
    void ResetPanelRelation(View* view);
    void RemoveNormalListPanel(View* panel);
    std::string GetUIPanelAssetBundleName(const std::string& name) const;
    std::string GetUIPanelAssetBundleName(View* view) const;  // empty for none
    std::string GetUIAtlasAssetBundleName(const std::string& name) const { return GetUIPanelAssetBundleName(name); }

    // --- closing and depth: panel_closing.cpp -----------------------------------------------------------------------
    int panelDepth = 12000;

    void CloseUIPanel(View* view, bool force);
    void HideUIPanel(View* view, bool force);
    void CloseTopPanel();
    void ShowLastUIPanel();
    bool GetUIVisible(View* view) const;
    void CloseAllNormalPanel();
    void CloseAllUIPanel();
    void ClearNotClosePanel();
    void InitNoClosedList(const engine::LuaTable& names);
    void DestroyUIView(View* view);
    void Destroy(Object* object);
    void KeepNormalListNumLimit();
    void AdjustUIPanelDepth(const std::string& name);
    void ResetUIPanelDepth();
    void SetFixedPanelDepth(const std::string& name, int depth);

    // --- pools: ui_pools.cpp ----------------------------------------------------------------------------------------
    Ref<engine::SpawnPool> uiSpawnPool;
    std::map<std::string, Ptr<engine::TemplatePool>> dicPath2TemplatePool;  // by lower-case path
    std::vector<std::string> newUIPanelJson;
    int maxTemplateCount = 20;

    void InitUIPool();
    engine::Routine StartPreloadUI();
    engine::TemplatePool* NewUITemplatePool(const std::string& path, int preloadAmount, int cullMaxPerPass,
                                            int limitAmount);
    void ClearUIPool();
    void CacheItem(const std::string& name, Object* original, Ptr<Framework::BaseRequest> handle, int count,
                   int cullMaxPerPass = 20);
    Object* SpawnItem(const std::string& name, engine::Transform* parent);
    void DespawnItem(Object* object);
    void LoadNewUIPanelConfig();
    bool isUseNewAtlasPath(const std::string& atlasName) const;
    engine::Component* AddComponent(const std::string& typeName, Object* object);
    bool CheckObjectTreeSame(Object* first, Object* second) const;
    void DebugUIPool();

    // --- pictures: ui_pictures.cpp ----------------------------------------------------------------------------------
    std::string bundlePath = "GUI/atlas/", imageBundleFormat = "GUI/images/{0}/{1}.png";
    using Picture = engine::Component;  // an Image, RawImage or SpriteRenderer

    std::string GetAtlasBundlePath(const std::string& atlasName) const { return bundlePath + atlasName; }
    std::string GetImageBundlePath(const std::string& imageName, const std::string& spriteName) const;
    engine::Sprite* GetSprite(const std::string& atlasName, const std::string& spriteName);
    Ptr<Framework::BaseRequest> GetSpriteReq(const std::string& atlasName, const std::string& spriteName,
                                             float cacheTime);
    engine::Sprite* LoadSprite(View* view, const std::string& imageName, const std::string& spriteName);
    Ptr<Framework::BaseRequest> LoadSpriteReq(View* view, const std::string& imageName, const std::string& spriteName,
                                              float cacheTime);
    void LoadSprite(Picture& target, const std::string& atlasName, const std::string& spriteName, float cacheTime);
    void LoadSpriteAsync(Picture& target, const std::string& atlasName, const std::string& spriteName, float cacheTime,
                         bool setNativeSize);
    void LoadImage(Picture& target, const std::string& imageName, const std::string& spriteName, float cacheTime);
    void LoadImageAsync(Picture& target, const std::string& imageName, const std::string& spriteName, float cacheTime,
                        bool setNativeSize);
    /// The loader on the picture's object. `setNativeSize` counts with the first request only.
    Framework::AssetLoader* GetLoader(Picture& target, bool setNativeSize);
    /// Colours by rows from the lowest one. Throws when there are fewer than the size needs.
    engine::Sprite* TextureFromColorMap(const std::vector<engine::Color>& colors, int width, int height);
    Object* LoadUIItem(View* view, const std::string& assetName);
    Object* LoadUIEffect(View* view, const std::string& assetName);
    Object* LoadUITemplate(View* view, const std::string& bundleName);

    /// Writes the screen to "/Common/ScreenShoot" below the data folder and sends "SCREEN_SHOOT_SUCCESS" with folder,
    /// file and reason. Names must be plain file names, here and for `GetSpriteReqAndSave`.
    void ScreenShoot(const std::string& screenShootName, const std::string& reason);
    void SaveScreenShootToLocal(const std::string& picPath, const std::string& picName);
    void LoadPngByIO(const std::string& savePath, engine::RawImage* rawImage);
    void GetSpriteReqAndSave(const std::string& imageName, const std::string& spriteName, engine::RawImage* rawImage);
    /// Posts JSON; the action gets the answer's text, of a failed post, too.
    void SendPostToToken(const std::string& url, const std::string& sendData,
                         engine::Callback<void(std::string)> action);

    // --- orientation and conversions: ui_screen.cpp -----------------------------------------------------------------
    Orientation lastOrientation = Orientation::AutoRotation, desiredOrientation = Orientation::AutoRotation,
                originOrientation = Orientation::None;
    float lastWorldCameraFov = 0, lastUICameraSize = 0;
    bool hideTopLogo = false;
    engine::vec3 cachedTopLogoSize{0};
    /// Times (world point, 1): x/w and y/w in the interface's space; w is the depth ahead of the world's camera.
    engine::mat4 worldToUIMatrix{1};

    void SetScreenOrientation(Orientation orientation);
    bool ScreenAutoRotation() const { return desiredOrientation == Orientation::AutoRotation; }
    void CheckScreenOrientation();
    void UpdateWorldUIScale();
    void CalculateWorldToUIMatrix();
    engine::mat4 World2UI() const { return worldToUIMatrix; }
    void HideTopLogo();
    void RestoreTopLogo();
    void ResetTopLogo(float delay);
    /// Above 0 to the right of the camera's view.
    float GetTransformIsInCameraRightValue(engine::Transform* transform) const;
    float GetWorldPosIsInCameraRightValue(float x, float y, float z) const;
    bool CheckScreenPointInRectangle(engine::RectTransform& rect, float x, float y);
    engine::vec2 ScreenPointToLocalPoint(engine::RectTransform& rect, float x, float y);
    engine::vec2 ScenePositionToCanvasPosition(float x, float y);
    engine::vec2 CanvasPositionToScenePosition(float x, float y);
    engine::vec2 CanvasPositionToWorldPosition(float x, float y);
    engine::vec2 WorldPositionToCanvasPosition(float x, float y);
    std::vector<engine::UiHit> RaycastAll(engine::PointerEventData& data);

    // --- message boxes: message_box.cpp -----------------------------------------------------------------------------
    void ShowMessageBox(Ptr<Panel::MessageBoxInfo> info);
    Ptr<MessageBoxRequest> WaitMessageBox(const std::string& title, const std::string& content,
                                          const std::optional<std::string>& btnLabel);
    Ptr<MessageBoxRequest> WaitMessageBox(const std::string& title, const std::string& content,
                                          const std::optional<std::string>& btnLLabel,
                                          const std::optional<std::string>& btnRLabel);

    /// Templates that queued opens have loaded, by path.
    std::map<std::string, Object*> soucreObjDict() const;

private:
    void OnAutoRotation();
    void OnPortrait();
    void OnLoadingPanelLeft();
    void OnEnterBleedMode(Core::IMessage& message);
    void OnExitBleedMode();
    void SetBleedMode(bool on);
    using Names = std::map<std::string, Ref<View>>;
    engine::Canvas* FindOrMakeCanvas(const char* name, const char* resource);
    template <class F>
    Object* MakeAside(F&& make);
    void OpenQueued();
    void TellBackKey();
    float lastCanvasScale_ = 0;
    /// Panels whose hider was destroyed without being closed.
    void ShowUncovered();
    static View* Top(Views& list);
    static bool Take(Views& list, View* view);
    static void ForgetName(Names& names, const Views& list, const std::string& name);
    void MakeRoom(View* reopened, int openType);
    /// Shows the panel again that made room for one that doesn't come.
    void DidNotOpen(int openType);
    void CloseAll(Views& list);
    bool TimesOpening() const;
    engine::Routine WriteScreenShoot(std::string name, std::string reason);
    engine::Routine Post(std::string url, std::string data, engine::Callback<void(std::string)> action);

    struct Loaded {
        Ptr<Framework::BaseRequest> request;
    };
    std::map<std::string, Loaded> templates_;  // by path as asked for
    bool layersMade_ = false;
};
}  // namespace ZQ::Mgr
