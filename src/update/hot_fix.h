#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/script/value.h"

/// Members of described classes by their names, for callers that know only what an object is called: states of
/// animators call the methods of their figure so. Threads: main thread. Example:
///     HotFix::InvokeComponent(monster, "EnterState", {"run"});
namespace ZQ::Utility {

class HotFix {
public:
    /// False when the object is gone or has no such method; else calls it, whatever it answers.
    static bool InvokeComponent(engine::Instance* object, const std::string& methodName,
                                const std::vector<engine::Value>& arguments = {});
    /// Calls a static method that takes a text and a position; false when there is no such class.
    static bool Invoke(const std::string& className, const std::string& methodName, const std::string& text,
                       engine::vec3 position);
    /// Adds a component of the class with this name.
    static engine::Component* LoadType(engine::SceneObject& object, const std::string& typeName);
    /// Empty for a value that is none.
    static std::string GetPropertyValue(const std::string& propertyName, engine::Instance* object);
    /// Texts are converted to what the member is.
    static bool SetFieldValue(const std::string& fieldName, const std::string& value, engine::Instance* object);
    /// The same, and false for what can't be set.
    static bool SetPropertyValue(const std::string& propertyName, const std::string& value, engine::Instance* object);

    static void WriteABToLocal(const std::string& path, const std::string& bytes);
    static std::optional<std::string> LoadStringFromFile(const std::string& path);
};
}  // namespace ZQ::Utility
