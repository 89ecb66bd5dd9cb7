#pragma once
#include <map>
#include <string>
#include <vector>

/// What the operations of the described classes call their parameters, read from the sources: the compiler doesn't keep
/// it. For the manual only; what isn't found has no names there.
namespace engine {

class ParameterNames {
public:
    ParameterNames() = default;
    /// Reads all headers and sources below a folder.
    explicit ParameterNames(const std::string& folder);
    /// "(text, id?) -> boolean" becomes "(name: text, id: id?) -> boolean".
    std::string Named(const std::string& className, const std::string& method, const std::string& signature) const;

private:
    void ReadFile(const std::string& file, const std::string& text);
    /// By "Class.Function" and "Function"; free ones by "file.cpp.Function", too.
    std::map<std::string, std::vector<std::vector<std::string>>> functions_;
    std::multimap<std::string, std::string> aliases_;  // "Class.ScriptName" → the functions behind it
};
}  // namespace engine
