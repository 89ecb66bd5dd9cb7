#pragma once
#include <string>

#include "engine/base/object.h"

/// What comes from files or is made at run time and is shared by many: templates, pictures, meshes, materials, sounds.
/// One that was unloaded reads as missing; its renderers must cope.
namespace engine {

class Asset : public NamedObject {
public:
    std::string path;  // of its source, lower case; empty for those made at run time
    std::string Describe() const override { return path.empty() ? name : path; }
};
}  // namespace engine
