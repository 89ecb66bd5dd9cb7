#include "diagnostics/walked_collections.h"
#include "tools/curves/curve_builders.h"
#include "tools/curves/draw_lines.h"
#include "tools/curves/move_paths.h"
#include "tools/map_editor.h"
#include "tools/trials/motion_trials.h"
#include "tools/trials/path_trials.h"

/// The tools' containers that may grow; see walked_collections.h.
GROWS(CurveAllBuilder::builders);
GROWS(CurveAllBuilder_Youhun::builders);
GROWS(Framework::CurveDrawLine::controlList);
GROWS(Framework::CurveDrawLine::points);
GROWS(Framework::CurveDrawLineManager::lines);
GROWS(Framework::CurveDrawLineManager::pointsList);
GROWS(CurveAllBuilder_MovePath::datas);
GROWS(Curve3DAllBuilder_MovePath::datas);
GROWS(mapEditor::vertices);
GROWS(mapEditor::indices);
GROWS(AnimationSpeedTest::animationConfigs);
GROWS(AnimationSpeedTest::animations);
GROWS(TestPath::paths);
GROWS(TestPath::points);
GROWS(PilihuixuanzhanCtrl_Test::pointDatas);
GROWS(PilihuixuanzhanCtrl_Test::weaponInfoDatas);
