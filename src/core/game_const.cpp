/*
 * Makes the client's constants and settings known to scripts by name, names four scene layers and
 * looks up launcher texts. The two descriptions pair each script name with a member of GameConst
 * or LayerDefine: compile-time constants go in by value, the static objects by address through
 * Statics. The naming of layers runs when the statics of this file are initialised, with no call
 * from elsewhere. LauncherText reads LANGUAGES at each call, so its answers follow whatever the
 * map holds then.
 */
#include "core/game_const.h"

#include "engine/scene/layers.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

namespace ZQ::Const {

std::string LauncherText(const std::string& text) {
    // find is used because the index operator would add an empty entry for a missing key. While
    // the map has no BTN_OK, the answer is "BTN_OK" itself; an entry with an empty text gives an
    // empty text.
    auto found = GameConst::LANGUAGES.find(text);
    return found == GameConst::LANGUAGES.end() ? text : found->second;
}

DESCRIBE(GameConst) {
    type.Summary("Constants that the client shares with its scripts.");
    // The string is the name that scripts use, and nothing ties it to the member beside it.
    // Renaming the member leaves scripts alone, while changing the string breaks those that ask
    // for the old one.
    type.Constant("PORTAIT", GameConst::PORTAIT);
    type.Constant("LANDSCAPE_3D", GameConst::LANDSCAPE_3D);
    type.Constant("LANDSCAPE_25D_NEAR", GameConst::LANDSCAPE_25D_NEAR);
    type.Constant("LANDSCAPE_25D", GameConst::LANDSCAPE_25D);
    type.Constant("LANDSCAPE_25D_FAR", GameConst::LANDSCAPE_25D_FAR);
    type.Constant("DESIGN_LAND_W", GameConst::DESIGN_LAND_W);
    type.Constant("DESIGN_LAND_H", GameConst::DESIGN_LAND_H);
    // These are vector objects, so they are given by address. DESIGN_LAND_W and DESIGN_LAND_H
    // repeat the landscape size, 1334 by 750, and must change along with them.
    type.Statics<&GameConst::DESIGN_LANDSCAPE, &GameConst::DESIGN_PORTRAIT>();
    type.Constant("ORIENTATION_LEFT", GameConst::ORIENTATION_LEFT);
    type.Constant("ORIENTATION_RIGHT", GameConst::ORIENTATION_RIGHT);
    type.Constant("SCREEN_BRIGHTNESS", GameConst::SCREEN_BRIGHTNESS);
    // Given by address because they change at run time: both are 0 at first, so a ratio taken from
    // them too early would divide by zero.
    type.Statics<&GameConst::originScreenWidth, &GameConst::originScreenHeight>();
    type.Constant("ROOT_CANVAS_TEMPLATE", GameConst::ROOT_CANVAS_TEMPLATE);
    type.Constant("ROOT_CANVAS_OBJ_NAME", GameConst::ROOT_CANVAS_OBJ_NAME);
    type.Constant("ROOT_3D_CANVAS_TEMPLATE", GameConst::ROOT_3D_CANVAS_TEMPLATE);
    type.Constant("ROOT_3D_CANVAS_NAME", GameConst::ROOT_3D_CANVAS_NAME);
    type.Constant("DOWNLOAD_EX_NAME", GameConst::DOWNLOAD_EX_NAME);
    type.Constant("UI_ATLAS_MAIN", GameConst::UI_ATLAS_MAIN);
    type.Constant("UI_ATLAS_HUD", GameConst::UI_ATLAS_HUD);
    type.Constant("UI_ATLAS_COMMON", GameConst::UI_ATLAS_COMMON);
    type.Constant("UI_ATLAS_EXPRESSION", GameConst::UI_ATLAS_EXPRESSION);
    type.Constant("UI_ATLAS_SKILL_ICON_SCHOOL", GameConst::UI_ATLAS_SKILL_ICON_SCHOOL);
    type.Constant("UI_ATLAS_GAME_HUD", GameConst::UI_ATLAS_GAME_HUD);
    type.Constant("UI_ATLAS_TOPLOGO", GameConst::UI_ATLAS_TOPLOGO);
    // The opening and loading modes count from 1, while the panel states count from 0: a field
    // left at 0 means UI_PANEL_NORMAL but matches no UI_OPEN or UI_LOAD value.
    type.Constant("UI_OPEN_DONOTHING", GameConst::UI_OPEN_DONOTHING);
    type.Constant("UI_OPEN_DESTROY", GameConst::UI_OPEN_DESTROY);
    type.Constant("UI_OPEN_HIDE", GameConst::UI_OPEN_HIDE);
    type.Constant("UI_OPEN_FIXED", GameConst::UI_OPEN_FIXED);
    type.Constant("UI_LOAD_SYNC", GameConst::UI_LOAD_SYNC);
    type.Constant("UI_LOAD_ASYNC", GameConst::UI_LOAD_ASYNC);
    type.Constant("UI_PANEL_NORMAL", GameConst::UI_PANEL_NORMAL);
    type.Constant("UI_PANEL_HIDE", GameConst::UI_PANEL_HIDE);
    type.Constant("UI_PANEL_BEHIDE", GameConst::UI_PANEL_BEHIDE);
    type.Constant("LOWEST_PANEL_DEPTH", GameConst::LOWEST_PANEL_DEPTH);
    type.Constant("HIGHEST_PANEL_DEPTH", GameConst::HIGHEST_PANEL_DEPTH);
    type.Constant("RES_CHARACTER_ROOT", GameConst::RES_CHARACTER_ROOT);
    type.Constant("RES_ITEM_ROOT", GameConst::RES_ITEM_ROOT);
    type.Constant("RES_SCENE_ROOT", GameConst::RES_SCENE_ROOT);
    type.Constant("RES_LEVEL_ROOT", GameConst::RES_LEVEL_ROOT);
    type.Constant("RES_EFFECT_ROOT", GameConst::RES_EFFECT_ROOT);
    type.Constant("RES_UI_ROOT", GameConst::RES_UI_ROOT);
    type.Constant("MODEL_ROOT", GameConst::MODEL_ROOT);
    type.Constant("ANIMATOR_NPC_FMT", GameConst::ANIMATOR_NPC_FMT);
    // The one argument is used twice: "101" gives character/101/ani/101_ani.controller. The NPC
    // format above takes two, the folder and the controller's own name.
    type.Constant("ANIMATOR_PLAYER_FMT", GameConst::ANIMATOR_PLAYER_FMT);
    type.Constant("ANIMATOR_NPC_RES_CHECK_FMT", GameConst::ANIMATOR_NPC_RES_CHECK_FMT);
    type.Constant("PATH_FORMAT_JUMP_MOVE_CLIP", GameConst::PATH_FORMAT_JUMP_MOVE_CLIP);
    type.Constant("BUNDLE_PATH_SIMPLE_FMT", GameConst::BUNDLE_PATH_SIMPLE_FMT);
    type.Constant("BUNDLE_PATH_ITEM", GameConst::BUNDLE_PATH_ITEM);
    type.Constant("BUNDLE_PATH_EFFECT", GameConst::BUNDLE_PATH_EFFECT);
    type.Constant("ACTOR_PATH_FMT", GameConst::ACTOR_PATH_FMT);
    type.Constant("HIERARCHY_NODEITEM", GameConst::HIERARCHY_NODEITEM);
    type.Constant("EQUIP_MODEL_PRIMARY_WEAPON", GameConst::EQUIP_MODEL_PRIMARY_WEAPON);
    type.Constant("EQUIP_MODEL_SECONDARY_WEAPON", GameConst::EQUIP_MODEL_SECONDARY_WEAPON);
    type.Constant("MAX_EQUIP_COUNT", GameConst::MAX_EQUIP_COUNT);
    type.Constant("TRIGGER_INVALID_RANGE", GameConst::TRIGGER_INVALID_RANGE);
    type.Constant("MONSTER_TYPE_PASSIVE", GameConst::MONSTER_TYPE_PASSIVE);
    type.Constant("TRIGGER_DROP_ITEM_TYPE", GameConst::TRIGGER_DROP_ITEM_TYPE);
    // This identifier is a text, unlike the numbers above it: "21002", not 21002.
    type.Constant("DEFAULT_DROP_ITEM_MODEL_ID", GameConst::DEFAULT_DROP_ITEM_MODEL_ID);
    type.Constant("DROP_ITEM_SPAWN_ANIM", GameConst::DROP_ITEM_SPAWN_ANIM);
    // The floats are widened, and 0.2f becomes about 0.200000003 as a double, so a test for
    // equality with the double 0.2 fails. 0.5f and 2.0f are exact.
    type.Constant("DROP_ITEM_COLLIDER_RADIUS", double(GameConst::DROP_ITEM_COLLIDER_RADIUS));
    type.Constant("DROP_ITEM_COLLIDER_HEIGHT", double(GameConst::DROP_ITEM_COLLIDER_HEIGHT));
    type.Constant("DEFAULT_CAPSULECOLLIDER_RADIUS", double(GameConst::DEFAULT_CAPSULECOLLIDER_RADIUS));
    type.Constant("DEFAULT_CAPSULECOLLIDER_HEIGHT", double(GameConst::DEFAULT_CAPSULECOLLIDER_HEIGHT));
    type.Constant("NET_MAX_VARIANCE", GameConst::NET_MAX_VARIANCE);
    type.Constant("CAMERA_EPS", GameConst::CAMERA_EPS);
    type.Constant("AUDIO_HEIGHT_PARAM_NAME", GameConst::AUDIO_HEIGHT_PARAM_NAME);
    type.Constant("AUDIO_HEIGHT_RESET_OFFSET", double(GameConst::AUDIO_HEIGHT_RESET_OFFSET));
    type.Constant("ASSET_TYPE_OTHER", GameConst::ASSET_TYPE_OTHER);
    type.Constant("ASSET_TYPE_LEVEL", GameConst::ASSET_TYPE_LEVEL);
    type.Constant("ASSET_TYPE_UI", GameConst::ASSET_TYPE_UI);
    type.Statics<&GameConst::LOG_UPLOAD_URL, &GameConst::charactorShader, &GameConst::_Cull, &GameConst::_SrcBlend,
                 &GameConst::_DstBlend, &GameConst::_StencilComp, &GameConst::_Stencil, &GameConst::_StencilWriteMask,
                 &GameConst::_StencilReadMask, &GameConst::_LightIntensity, &GameConst::LANGUAGES,
                 &GameConst::tmpFlag>();
}
/// Files, shaders and scripts may ask for these by name, and that before the first frame.
static const bool layersNamed = [] {
    // Just the first pair spells out its type; the braces after it take the same. Layer 5 becomes
    // UI, 8 UIToplogo, 10 Ground and 25 mowing. The numbers are compile-time constants, so this
    // list doesn't depend on the order in which other statics are initialised.
    for (auto [layer, name] : {std::pair(LayerDefine::LAYER_UI, "UI"),
                               {LayerDefine::LAYER_UI_TOPLOGO, "UIToplogo"},
                               {LayerDefine::LAYER_GROUND, "Ground"},
                               {LayerDefine::LAYER_MOWING, "mowing"}})
        engine::NameLayer(layer, name);
    // The value carries nothing: initialising a static is what makes the lambda run.
    return true;
}();
DESCRIBE(LayerDefine) {
    type.Summary("Layers of scene objects.");
    // These are layer numbers, not masks: where bits are wanted, 1 must be shifted by the number,
    // so layer 10 is 1024.
    type.Constant("LAYER_DEFAULT", LayerDefine::LAYER_DEFAULT);
    type.Constant("LAYER_TRANSPARENT_FX", LayerDefine::LAYER_TRANSPARENT_FX);
    type.Constant("LAYER_IGNORE_RAYCAST", LayerDefine::LAYER_IGNORE_RAYCAST);
    type.Constant("LAYER_WATER", LayerDefine::LAYER_WATER);
    type.Constant("LAYER_UI", LayerDefine::LAYER_UI);
    type.Constant("LAYER_UI_TOPLOGO", LayerDefine::LAYER_UI_TOPLOGO);
    type.Constant("LAYER_UI_3D_MODEL", LayerDefine::LAYER_UI_3D_MODEL);
    type.Constant("LAYER_GROUND", LayerDefine::LAYER_GROUND);
    type.Constant("LAYER_CAMERA_COLLIDER", LayerDefine::LAYER_CAMERA_COLLIDER);
    type.Constant("LAYER_SKYBOX", LayerDefine::LAYER_SKYBOX);
    type.Constant("LAYER_AIR_WALL", LayerDefine::LAYER_AIR_WALL);
    type.Constant("LAYER_BOSS", LayerDefine::LAYER_BOSS);
    type.Constant("LAYER_MAINPLAYERTRIGGER", LayerDefine::LAYER_MAINPLAYERTRIGGER);
    type.Constant("LAYER_MAIN_PLAYER", LayerDefine::LAYER_MAIN_PLAYER);
    type.Constant("LAYER_PLAYER", LayerDefine::LAYER_PLAYER);
    type.Constant("LAYER_NPC", LayerDefine::LAYER_NPC);
    type.Constant("LAYER_TRIGGER", LayerDefine::LAYER_TRIGGER);
    type.Constant("LAYER_DROP_ITEM", LayerDefine::LAYER_DROP_ITEM);
    type.Constant("LAYER_MOWING", LayerDefine::LAYER_MOWING);
    type.Constant("LAYER_CUTSCENE", LayerDefine::LAYER_CUTSCENE);
    type.Constant("LYAER_STATIC_NOT_PASS_WALL", LayerDefine::LYAER_STATIC_NOT_PASS_WALL);
    type.Constant("LAYER_DYNAMIC_WALL", LayerDefine::LAYER_DYNAMIC_WALL);
    type.Constant("LAYER_MAINPLAYER_EFFECT", LayerDefine::LAYER_MAINPLAYER_EFFECT);
    // From here on the values are masks with a bit for each layer. Layers 0, 4, 10, 16, 18 and 30
    // give 1074070545; MoveSkillCheckLayers adds layer 29 and gives 1610941457.
    type.Constant("MoveColliderLayers", LayerDefine::MoveColliderLayers);
    type.Constant("MoveSkillCheckLayers", LayerDefine::MoveSkillCheckLayers);
    // Layers 0, 4, 10 and 16 make 1 + 16 + 1024 + 65536 = 66577. Bosses and dynamic walls are left
    // out, unlike in MoveColliderLayers.
    type.Constant("MapHeightColliderLayers", LayerDefine::MapHeightColliderLayers);
    type.Constant("DynamicColliderLayers", LayerDefine::DynamicColliderLayers);
    // Layers 29 and 30 together make 1610612736, which still fits a signed int; a mask with layer
    // 31 would come out negative.
    type.Constant("NotMoveWallLayers", LayerDefine::NotMoveWallLayers);
}
}  // namespace ZQ::Const

GROWS(ZQ::Const::GameConst::LANGUAGES);
