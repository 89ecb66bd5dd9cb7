#pragma once
#include <vector>

#include "engine/base/object.h"

/// Everything that lives, for developers' panels: scene objects, components and assets, hidden and inactive ones too.
/// The pointers hold for the call. Threads: main thread.
namespace engine {
std::vector<Object*> LiveObjects();
}
