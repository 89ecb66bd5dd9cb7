/*
 * Holds the script side of the engine to a fixed list of names. The lists are handed to
 * MissingFromList as text, and a test passes when nothing comes back as missing. For the engine
 * types a game is then started, and a script reads a folder path and asks to quit, so that two of
 * the listed members are also seen to reach the running game. For the constants the names alone
 * are checked.
 */
#include "support/script_surface.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/game_test.h"

/// What the scripts call by name must be there under exactly these names; the facades: facade_test.cpp.
namespace ZQ::Core {

TEST(ScriptSurface, TheEngine) {
    // One type stands before each colon and its members follow, parted by spaces. A member renamed
    // or dropped on the engine side has to change here and in the scripts together.
    EXPECT_THAT(MissingFromList(R"(
engine.SceneObject: name active SetActive transform rectangle parent children Find AddComponent GetComponent New Instantiate Destroy
engine.Transform: position localPosition eulerAngles localScale parent LookAt Translate Rotate Find
engine.RectTransform: anchorMin anchorMax pivot anchoredPosition sizeDelta size
engine.Camera: main fieldOfView WorldToViewport WorldToScreen ScreenRay
engine.Time: time delta realTime frame scale
engine.Input: touchCount GetTouch mousePosition GetKey
engine.Application: version platform packageFolder dataFolder cacheFolder reachability Quit)"),
                testing::IsEmpty());
    // The calls below need a live game behind the interpreter, so the scripts are started before
    // Lua() is used.
    GameTest game;
    game.StartScripts();
    // DoString gives back a list of results, and [0] is the one value returned here. It must equal
    // the folder of this very game.
    EXPECT_EQ(game.Lua().DoString("return engine.Application.dataFolder")[0].Text(), game.folder.path);
    // Quit leaves a request that the world can be asked about. The test process goes on running,
    // which is why the next line can check it.
    game.Lua().DoString("engine.Application.Quit()");
    EXPECT_TRUE(game.world.QuitAsked());
}

TEST(ScriptSurface, TheConstants) {
    // A member list may run over several indented lines until the next type with its colon. The
    // spelling is part of the check: PORTAIT and LYAER_STATIC_NOT_PASS_WALL have to stay as they
    // are.
    EXPECT_THAT(MissingFromList(R"(
ZQ.Const.GameConst: PORTAIT LANDSCAPE_3D LANDSCAPE_25D_NEAR LANDSCAPE_25D LANDSCAPE_25D_FAR DESIGN_LAND_W
    DESIGN_LAND_H DESIGN_LANDSCAPE DESIGN_PORTRAIT ORIENTATION_LEFT ORIENTATION_RIGHT SCREEN_BRIGHTNESS
    originScreenWidth originScreenHeight ROOT_CANVAS_TEMPLATE ROOT_CANVAS_OBJ_NAME ROOT_3D_CANVAS_TEMPLATE
    ROOT_3D_CANVAS_NAME DOWNLOAD_EX_NAME UI_ATLAS_MAIN UI_ATLAS_HUD UI_ATLAS_COMMON UI_ATLAS_EXPRESSION
    UI_ATLAS_SKILL_ICON_SCHOOL UI_ATLAS_GAME_HUD UI_ATLAS_TOPLOGO UI_OPEN_DONOTHING UI_OPEN_DESTROY UI_OPEN_HIDE
    UI_OPEN_FIXED UI_LOAD_SYNC UI_LOAD_ASYNC UI_PANEL_NORMAL UI_PANEL_HIDE UI_PANEL_BEHIDE LOWEST_PANEL_DEPTH
    HIGHEST_PANEL_DEPTH RES_CHARACTER_ROOT RES_ITEM_ROOT RES_SCENE_ROOT RES_LEVEL_ROOT RES_EFFECT_ROOT RES_UI_ROOT
    MODEL_ROOT ANIMATOR_NPC_FMT ANIMATOR_PLAYER_FMT ANIMATOR_NPC_RES_CHECK_FMT PATH_FORMAT_JUMP_MOVE_CLIP
    BUNDLE_PATH_SIMPLE_FMT BUNDLE_PATH_ITEM BUNDLE_PATH_EFFECT ACTOR_PATH_FMT HIERARCHY_NODEITEM
    EQUIP_MODEL_PRIMARY_WEAPON EQUIP_MODEL_SECONDARY_WEAPON MAX_EQUIP_COUNT TRIGGER_INVALID_RANGE MONSTER_TYPE_PASSIVE
    DEFAULT_DROP_ITEM_MODEL_ID TRIGGER_DROP_ITEM_TYPE DROP_ITEM_SPAWN_ANIM DROP_ITEM_COLLIDER_RADIUS
    DROP_ITEM_COLLIDER_HEIGHT DEFAULT_CAPSULECOLLIDER_RADIUS DEFAULT_CAPSULECOLLIDER_HEIGHT NET_MAX_VARIANCE
    CAMERA_EPS AUDIO_HEIGHT_PARAM_NAME AUDIO_HEIGHT_RESET_OFFSET ASSET_TYPE_OTHER ASSET_TYPE_LEVEL ASSET_TYPE_UI
    LOG_UPLOAD_URL charactorShader _Cull _SrcBlend _DstBlend _StencilComp _Stencil _StencilWriteMask _StencilReadMask
    _LightIntensity LANGUAGES tmpFlag
ZQ.Const.LayerDefine: LAYER_DEFAULT LAYER_TRANSPARENT_FX LAYER_IGNORE_RAYCAST LAYER_WATER LAYER_UI LAYER_UI_TOPLOGO
    LAYER_UI_3D_MODEL LAYER_GROUND LAYER_CAMERA_COLLIDER LAYER_SKYBOX LAYER_AIR_WALL LAYER_BOSS
    LAYER_MAINPLAYERTRIGGER LAYER_MAIN_PLAYER LAYER_PLAYER LAYER_NPC LAYER_TRIGGER LAYER_DROP_ITEM LAYER_MOWING
    LAYER_CUTSCENE LYAER_STATIC_NOT_PASS_WALL LAYER_DYNAMIC_WALL LAYER_MAINPLAYER_EFFECT MoveColliderLayers
    MoveSkillCheckLayers MapHeightColliderLayers DynamicColliderLayers NotMoveWallLayers)"),
                testing::IsEmpty());
}

}  // namespace ZQ::Core
