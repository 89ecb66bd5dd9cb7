#include "crowd/mesh_animator.h"
#include "crowd/mesh_animator_manager.h"
#include "crowd/messager.h"
#include "crowd/vertex_clip.h"
#include "diagnostics/walked_collections.h"

/// The crowd's containers that may grow; see walked_collections.h.
GROWS(MAnimator::animations);
GROWS(MAnimator::colliders);
GROWS(MAnimator::expts_);
GROWS(MeshAnimatorManager::monsters);
GROWS(MeshAnimatorManager::animators);
GROWS(MeshAnimatorManager::attrs);
GROWS(Messager::eventDic);
GROWS(MAnimatorData::animations);
GROWS(VertexFrames::sheets_);
