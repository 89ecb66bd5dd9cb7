#pragma once
#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "engine/base/maths.h"

/// The constants that the client shares with its scripts.
namespace ZQ::Const {

struct GameConst {
    // View modes
    static constexpr int PORTAIT = 1001, LANDSCAPE_3D = 1003, LANDSCAPE_25D_NEAR = 1007, LANDSCAPE_25D = 1008,
                         LANDSCAPE_25D_FAR = 1009;

    // Screen
    static constexpr int DESIGN_LAND_W = 1334, DESIGN_LAND_H = 750;
    static inline const engine::vec2 DESIGN_LANDSCAPE{1334, 750}, DESIGN_PORTRAIT{750, 1334};
    static constexpr int ORIENTATION_LEFT = 0, ORIENTATION_RIGHT = 1, SCREEN_BRIGHTNESS = 160;
    static inline int originScreenWidth = 0, originScreenHeight = 0;  // until the game manager has measured them

    // Roots and atlases of the interface
    static constexpr const char* ROOT_CANVAS_TEMPLATE = "Prefabs/UICanvas";
    static constexpr const char* ROOT_CANVAS_OBJ_NAME = "UICanvas";
    static constexpr const char* ROOT_3D_CANVAS_TEMPLATE = "Prefabs/UI3DCanvas";
    static constexpr const char* ROOT_3D_CANVAS_NAME = "UI3DCanvas";
    static constexpr const char* DOWNLOAD_EX_NAME = "download_ex_panel";
    static constexpr const char* UI_ATLAS_MAIN = "main_atlas";
    static constexpr const char* UI_ATLAS_HUD = "hud_atlas";
    static constexpr const char* UI_ATLAS_COMMON = "common_atlas";
    static constexpr const char* UI_ATLAS_EXPRESSION = "expression_atlas";
    static constexpr const char* UI_ATLAS_SKILL_ICON_SCHOOL = "skill_icon_{0}_atlas";
    static constexpr const char* UI_ATLAS_GAME_HUD = "game_hud_atlas";
    static constexpr const char* UI_ATLAS_TOPLOGO = "main_atlas";

    // How panels open
    static constexpr int UI_OPEN_DONOTHING = 1, UI_OPEN_DESTROY = 2, UI_OPEN_HIDE = 3, UI_OPEN_FIXED = 4;
    static constexpr int UI_LOAD_SYNC = 1, UI_LOAD_ASYNC = 2;
    static constexpr int UI_PANEL_NORMAL = 0, UI_PANEL_HIDE = 1, UI_PANEL_BEHIDE = 2;
    static constexpr int LOWEST_PANEL_DEPTH = 12000, HIGHEST_PANEL_DEPTH = 15000;

    // Resources
    static constexpr const char* RES_CHARACTER_ROOT = "character";
    static constexpr const char* RES_ITEM_ROOT = "Item";
    static constexpr const char* RES_SCENE_ROOT = "scene";
    static constexpr const char* RES_LEVEL_ROOT = "level";
    static constexpr const char* RES_EFFECT_ROOT = "effect";
    static constexpr const char* RES_UI_ROOT = "gui";
    static constexpr const char* MODEL_ROOT = "ModelRoot";
    static constexpr const char* ANIMATOR_NPC_FMT = "character/{0}/ani/{1}.controller";
    static constexpr const char* ANIMATOR_PLAYER_FMT = "character/{0}/ani/{0}_ani.controller";
    static constexpr const char* ANIMATOR_NPC_RES_CHECK_FMT = "Assets/Res/Character/{0}/ani/{1}.controller";
    static constexpr const char* PATH_FORMAT_JUMP_MOVE_CLIP = "Adapter/Ani/JumpMove/{0}.anim";
    static constexpr const char* BUNDLE_PATH_SIMPLE_FMT = "character/{0}/prefabs/{1}.prefab";
    static constexpr const char* BUNDLE_PATH_ITEM = "Item/{0}/prefabs/{1}.prefab";
    static constexpr const char* BUNDLE_PATH_EFFECT = "effect/prefabs/{0}/{1}.prefab";
    static constexpr const char* ACTOR_PATH_FMT = "adapter/actors/{0}.prefab";
    static constexpr const char* HIERARCHY_NODEITEM = "gui/prefabs/hierarchy_panel/node_item.prefab";

    // Entities and the world
    static constexpr int EQUIP_MODEL_PRIMARY_WEAPON = 0, EQUIP_MODEL_SECONDARY_WEAPON = 1, MAX_EQUIP_COUNT = 5;
    static constexpr int TRIGGER_INVALID_RANGE = 1, MONSTER_TYPE_PASSIVE = 1, TRIGGER_DROP_ITEM_TYPE = 22;
    static constexpr const char* DEFAULT_DROP_ITEM_MODEL_ID = "21002";
    static constexpr const char* DROP_ITEM_SPAWN_ANIM = "spawn";
    static constexpr float DROP_ITEM_COLLIDER_RADIUS = 0.2f, DROP_ITEM_COLLIDER_HEIGHT = 0.5f;
    static constexpr float DEFAULT_CAPSULECOLLIDER_RADIUS = 0.5f, DEFAULT_CAPSULECOLLIDER_HEIGHT = 2.0f;

    // Numbers
    static constexpr double NET_MAX_VARIANCE = 0.00001;
    static constexpr double CAMERA_EPS = 0.0001f;
    static constexpr const char* AUDIO_HEIGHT_PARAM_NAME = "height";
    static constexpr float AUDIO_HEIGHT_RESET_OFFSET = 2.0f;
    static constexpr int ASSET_TYPE_OTHER = 0, ASSET_TYPE_LEVEL = 1, ASSET_TYPE_UI = 2;

    /// Where log files are uploaded. Without a host until the settings name one.
    static inline std::string LOG_UPLOAD_URL = "/control/log_upload_download/upload_log_file.php";

    // Shaders
    static inline std::string charactorShader = "SRP/Charactor";
    static inline std::string _Cull = "_Cull", _SrcBlend = "_SrcBlend", _DstBlend = "_DstBlend",
                              _StencilComp = "_StencilComp", _Stencil = "_Stencil",
                              _StencilWriteMask = "_StencilWriteMask", _StencilReadMask = "_StencilReadMask",
                              _LightIntensity = "_LightIntensity";

    // Set while the client runs
    /// The launcher's texts by key; see LauncherText.
    static inline std::map<std::string, std::string> LANGUAGES;
    /// While it is set, even to an empty text, it names the server's configuration instead of the package's flag, and
    /// scripts and resources are checked for updates even when the versions match.
    static inline std::optional<std::string> tmpFlag;
};

/// The bits of some layers, as cameras and casts take them.
constexpr int LayerMask(std::same_as<int> auto... layers) {
    return int(((1u << layers) | ...));
}

/// Layers of scene objects, for drawing and physics. All of the client asks here, so that who changes one changes it for all.
struct LayerDefine {
    static constexpr int LAYER_DEFAULT = 0, LAYER_TRANSPARENT_FX = 1, LAYER_IGNORE_RAYCAST = 2, LAYER_WATER = 4,
                         LAYER_UI = 5, LAYER_UI_TOPLOGO = 8, LAYER_UI_3D_MODEL = 9, LAYER_GROUND = 10,
                         LAYER_CAMERA_COLLIDER = 11, LAYER_SKYBOX = 13, LAYER_AIR_WALL = 16, LAYER_BOSS = 18,
                         LAYER_MAINPLAYERTRIGGER = 19, LAYER_MAIN_PLAYER = 20, LAYER_PLAYER = 21, LAYER_NPC = 22,
                         LAYER_TRIGGER = 23, LAYER_DROP_ITEM = 24, LAYER_MOWING = 25, LAYER_CUTSCENE = 26,
                         LYAER_STATIC_NOT_PASS_WALL = 29, LAYER_DYNAMIC_WALL = 30, LAYER_MAINPLAYER_EFFECT = 31;
    static constexpr int MoveColliderLayers =
        LayerMask(LAYER_DEFAULT, LAYER_WATER, LAYER_GROUND, LAYER_AIR_WALL, LAYER_BOSS, LAYER_DYNAMIC_WALL);
    static constexpr int MoveSkillCheckLayers = MoveColliderLayers | LayerMask(LYAER_STATIC_NOT_PASS_WALL);
    static constexpr int MapHeightColliderLayers = LayerMask(LAYER_DEFAULT, LAYER_WATER, LAYER_GROUND, LAYER_AIR_WALL);
    static constexpr int DynamicColliderLayers = LayerMask(LAYER_BOSS);
    static constexpr int NotMoveWallLayers = LayerMask(LYAER_STATIC_NOT_PASS_WALL, LAYER_DYNAMIC_WALL);
};
/// A text of the launcher as players read it: what the game's language has for it, or the text itself.
std::string LauncherText(const std::string& text);
}  // namespace ZQ::Const
