#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/base/object.h"

/// What engine objects take in memory, and what tells them apart. Threads: main thread.
struct ObjectSize {
    /// Bytes by what the object holds: a texture's pixels with their smaller copies, a mesh's vertices and indices, a
    /// sound's samples, a clip's keys. What belongs to another object isn't counted again.
    static int64_t Of(const engine::Object& object);
    static int64_t Total();
    /// All that live, with an asset for each shader: those are made at their first use.
    static std::vector<engine::Object*> All();
    /// "SRGB8_A8 1024x1024", "312vs", "1.50s"; empty where there is nothing to say.
    static std::string Describe(const engine::Object* object);
    /// The class's name without the names before it.
    static std::string ShortName(const engine::Type& type);
    /// Of an object that is held, whether it lives or not.
    static std::string NameOf(const engine::Object& object);
};
