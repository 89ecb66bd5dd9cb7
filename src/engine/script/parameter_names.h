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

    /// "function(number)" becomes "function(clicks: number)", where the field's declaration names what it is given.
    std::string NamedCallback(const std::string& className, const std::string& field, const std::string& kind) const;

    struct Parameter {
        std::string type, name;  // as written
    };

private:
    void ReadFile(const std::string& file, const std::string& text);
    /// By "Class.Function" and "Function"; free ones by "file.cpp.Function", too.
    std::map<std::string, std::vector<std::vector<Parameter>>> functions_;
    std::map<std::string, std::vector<Parameter>> callbacks_;  // by "Class.field"
    struct Function {
        std::string name;
        bool member;
    };
    std::multimap<std::string, Function> aliases_;  // "Class.ScriptName" → the functions behind it
};
}  // namespace engine
