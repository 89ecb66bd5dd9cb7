#pragma once
#include "crowd/behaviour_tree.h"

/// What every crowd monster does, one tree for all: it is born, keeps its distance, stands or steps aside, runs to the
/// player, and now and then comes near, strikes once and retreats.
std::shared_ptr<BTree> MakeCrowdTree();
