#pragma once

/// Which object a class's operation is meant for when a script names only the class: "GameManager.GetVersion()". The
/// floor above, which keeps the managers, sets it. None: the script gets the usual error. Threads: main thread.
namespace engine {

class Instance;
class Type;
inline Instance* (*findOnlyInstance)(const Type& type) = nullptr;

}  // namespace engine
