/*
 * Guards the names under which Lua scripts reach the interface's types and members. One list of
 * types with their members goes to MissingFromList, and the test passes when nothing comes back.
 * Scripts look a name up as a string while they run, so the C++ compiler does not notice when a
 * renamed member breaks them; this list does.
 */
#include "support/script_surface.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

/// What the scripts call by name must be there under exactly these names; the controls: controls_test.cpp.
namespace ZQ::Mgr {

// Spellings such as soucreObjDict, RefreshContenet and precent are part of what scripts use and
// have to stay as they are. GridAndLoop.StartConner and GridAndLoopAdapt.StartCorner are separate
// entries, so making them alike would break one of them. Letter case counts as well, as in
// normalPanel2HidePanel beside hidePanel2normalPanel. A renamed member needs its old name kept for
// the scripts, or scripts and list changed together.
TEST(ScriptSurface, TheInterfacesManager) {
    // Each entry is a type, a colon and its names separated by blanks; a longer one runs on over
    // indented lines. Values of nested types, such as CenterOnChild.CenterMode, are listed like
    // members. The raw string is data up to the closing )", so a C++ comment put inside would
    // become part of the list; the () of MessageBoxInfo does not end it, as no quote follows. On
    // failure the matcher prints the names that came back.
    EXPECT_THAT(MissingFromList(R"(
ZQ.Mgr.UIManager: TAG openedPanelDic needNoCloseList layerParents task_ui_queue oneFrameOpenUICount
    oneFrameOpenUIIndex msgList lastOrientation lastWorldCameraFov lastUICameraSize hideTopLogo cachedTopLogoSize
    worldToUIMatrix rootCanvas canvasScaler uiSpawnPool debuggerTrans profilerOverlay uiPool eventSystem
    isOpenDebugger uiMsgList dicAtlas2Dic dicAtlas2Count desiredOrientation originOrientation dicPath2TemplatePool
    canvases newUIPanelJson newAtlasPathExist newImagePathExist SPECIAL_NAME LOADING_NAME MAX_LIST_NUM panelDepth
    normalPanelList name2NormalPanel normalPanel2HidePanel hidePanel2normalPanel fixedPanelList name2FixedPanel
    soucreObjDict bundlePath imageBundleFormat itemBundleDict msgBoxPanel activedPool deactivedPath deactivedPool
    assetPool weakAssetPool maxTemplateCount uiRootCanvas ui3DRoot worldCamera uiCamera uiLight uiLightActive
    bleedBehavior World2UI DelayDestroyLogo ScreenAutoRotation
    InitScaler InitDebuggerWin SetShowLog InitProfilerOverlay SetProfilerOverlay GetLayerParent
    InitLayerParents HideAllUI RestoreAllUI HideChildCanvasInLoading ShowChildCanvasAfterLoading messages OnMessage
    RegisterUICommand RemoveUICommand SpareFuncA SpareFuncA1 SpareFuncA2 SpareFuncA3 SpareFuncA4 SpareFuncA5
    SpareFuncB SpareFuncB1 SpareFuncB2 SpareFuncB3 SpareFuncB4 SpareFuncB5 SpareFuncC SpareFuncC1 SpareFuncC2
    SpareFuncC3 SpareFuncC4 SpareFuncC5 OpenUIPanel OpenFixedPanel OpenNormalPanel CanOpenFixedPanel
    CanOpenNormalPanel OpenPanel OpenPanelIns Instantiate InsObj SetActive InstantiatePanel OpenFixedPanel_AfterOpen
    OpenNormalPanel_AfterOpen AddNormalPanel GetNormalListLast GetNormalList GetPanelType SetPanelRelation
    ResetPanelRelation RemoveNormalListPanel GetUIPanelAssetBundleName GetUIAtlasAssetBundleName AddAssetToAssetPool
    CloseUIPanel HideUIPanel CloseTopPanel ShowLastUIPanel GetUIVisible CloseAllNormalPanel CloseAllUIPanel
    ClearNotClosePanel InitNoClosedList DestroyUIView Destroy UnloadUIItemBundles KeepNormalListNumLimit
    AdjustUIPanelDepth ResetUIPanelDepth SetFixedPanelDepth InitUIPool StartPreloadUI NewUITemplatePool ClearUIPool
    CacheItem SpawnItem DespawnItem LoadNewUIPanelConfig isUseNewAtlasPath isExistNewAtlasPath isExistNewImagePath
    AddComponent CheckObjectTreeSame TryFreeDeactivedPool TryFreeActivedPool TryFreeAssetPool DestroyAsset DestroyList
    DebugFreeUIPool DebugUIPool GetAtlasBundlePath GetSprite GetSpriteReq GetImageBundlePath LoadSprite LoadSpriteReq
    AddAtlas ClearAtlas ContainsSprite LoadSpriteAsync LoadImage LoadImageAsync GetLoader TextureFromColorMap
    LoadUIItem LoadUIEffect LoadUITemplate ScreenShoot SaveScreenShootToLocal LoadPngByIO GetSpriteReqAndSave
    SendPostToToken SetScreenOrientation CheckScreenOrientation UpdateWorldUIScale CalculateWorldToUIMatrix
    HideTopLogo RestoreTopLogo ResetTopLogo GetTransformIsInCameraRightValue GetWorldPosIsInCameraRightValue
    CheckScreenPointInRectangle ScreenPointToLocalPoint ScenePositionToCanvasPosition CanvasPositionToScenePosition
    CanvasPositionToWorldPosition WorldPositionToCanvasPosition RaycastAll ShowMessageBox WaitMessageBox
ZQ.Mgr.UIInfo: template panel actionAfterOpen openType layer
ZQ.Panel.MessageBoxInfo: () title content btnLActive btnLText btnLAction btnRActive btnRText btnRAction escAction
    autoDelayTimes autoDelayLeft GetMessageInfo
ZQ.Panel.MessageBox: msgBoxInfo titleLabel contentLabel btnGrid btnL btnLLabel btnR btnRLabel escTrigger progressBar
    precent SetMessageBoxInfo RefreshUI RefreshContenet SetProgressBarInfo ShowHideBtn OnEscape OnMessage
ZQ.Mgr.MessageBoxRequest: isDone Resume isLeftButtonClicked isRightButtonClicked
UICacheMark: path onDespawn state ResetUI
UICacheMark.UIPoolState: Spawned Despawned
GridAndLoop.ArrangeType: Horizontal Vertical
GridAndLoop.StartConner: UpLeft UpRight LowLeft LowRight
GridAndLoopAdapt.StartCorner: Top Left Bottom Right
CenterOnChild.CenterMode: centerOnChild centerOnItem centerOnChildDelay
UIRollText.DirType: Horizontal Vertical
ZQ.FwGame.AnchorType: Center Left Top Right Bottom LeftTop RightTop RightBottom LeftBottom)"),
                testing::IsEmpty());
}

}  // namespace ZQ::Mgr
