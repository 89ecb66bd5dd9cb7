#include "engine/script/parameter_names.h"

#include <algorithm>
#include <cctype>

#include "engine/base/files.h"
#include "engine/base/regex.h"
#include "engine/base/text.h"

namespace engine {
namespace {

/// At commas outside of all brackets.
std::vector<std::string> Arguments(std::string_view text) {
    std::vector<std::string> all;
    int depth = 0;
    size_t from = 0;
    for (size_t i = 0; i <= text.size(); ++i) {
        char c = i < text.size() ? text[i] : ',';
        if (c == '<' || c == '(' || c == '{') ++depth;
        if (c == '>' || c == ')' || c == '}') --depth;
        if (c != ',' || (depth > 0 && i < text.size())) continue;
        if (auto one = Trim(text.substr(from, i - from)); !one.empty()) all.emplace_back(one);
        from = i + 1;
    }
    return all;
}

/// "const std::string& path = {}" → "path"; empty for a type alone.
std::string NameOf(std::string argument) {
    argument = Trim(std::string_view(argument).substr(0, argument.find('=')));
    size_t at = argument.size();
    while (at > 0 && (std::isalnum(static_cast<unsigned char>(argument[at - 1])) || argument[at - 1] == '_')) --at;
    bool named = at > 0 && std::string_view(" &*").find(argument[at - 1]) != std::string_view::npos;
    std::string name = argument.substr(at);
    return named && name != "const" ? name : "";
}
}  // namespace

ParameterNames::ParameterNames(const std::string& folder) {
    for (const std::string& file : ListFiles(folder))
        if (file.ends_with(".h") || file.ends_with(".cpp"))
            ReadFile(engine::ReadFile(folder + "/" + file).value_or(""));
}

void ParameterNames::ReadFile(const std::string& text) {
    static const Regex words(R"re(\b(?:class|struct) (?:\[\[\w+\]\] )?(\w+)[^;{(]*\{|DESCRIBE\((?:\w+::)*(\w+)\))re"
                             R"re(|(?:Method|Static)<([^;"]*)>\(\s*"(\w+)"\))re"
                             R"re(|\b(\w+)\(((?:[^;{]|\{\})*?)\)\s*(?:const|noexcept|override|final|\s)*[;{:])re");
    static const Regex functions(R"(&(?:\w+::)*(\w+))");
    std::string inside;
    Regex::Match found;
    for (size_t at = 0; words.Find(text, found, at); at = found.end) {
        auto group = [&](size_t i) { return i < found.groups.size() ? std::string(found.groups[i]) : std::string(); };
        if (std::string name = group(1) + group(2); !name.empty()) {
            inside = name;
        } else if (!group(3).empty()) {
            const std::string behind = group(3);  // "&Read", "&Input::Button", "&OfCurrent<&Input::Button>::Call"
            Regex::Match function;
            for (size_t from = 0; functions.Find(behind, function, from); from = function.end)
                aliases_.emplace(inside + "." + group(4), std::string(function.groups[1]));
        } else {
            std::vector<std::string> names;
            size_t needed = 0;  // those behind it have defaults
            for (const std::string& argument : Arguments(group(6))) {
                names.push_back(NameOf(argument));
                if (argument.find('=') == std::string::npos) needed = names.size();
            }
            if (names.empty() || std::ranges::count(names, "")) continue;  // a call, or a declaration without names
            for (; !names.empty() && names.size() >= needed; names.pop_back())
                for (const std::string& function : {inside + "." + group(5), group(5)})
                    functions_[function].push_back(names);
        }
    }
}

std::string ParameterNames::Named(const std::string& className, const std::string& method,
                                  const std::string& signature) const {
    auto close = signature.find(')');
    if (close == std::string::npos || close < 2) return signature;
    auto types = Split(std::string_view(signature).substr(1, close - 1), ',');
    std::string key = className.substr(className.rfind('.') + 1) + "." + method;
    auto named = [&](const std::string& function, size_t self) {  // free functions take the object first
        auto found = functions_.find(function);
        for (auto& names : found == functions_.end() ? std::vector<std::vector<std::string>>() : found->second) {
            if (names.size() != types.size() + self) continue;
            std::string text = "(";
            for (size_t i = 0; i < types.size(); ++i)
                text += Print("{}{}: {}", i ? ", " : "", names[i + self], Trim(types[i]));
            return text + signature.substr(close);
        }
        return std::string();
    };
    for (auto [alias, end] = aliases_.equal_range(key); alias != end; ++alias)
        for (size_t self : {1, 0})
            if (std::string text = named(alias->second, self); !text.empty()) return text;
    // Classes inside classes hide the outer one's name from the search: then any function of this name will do.
    // A family of numbered methods has the names of the first one.
    const std::string family = method.substr(0, method.find_last_not_of("0123456789") + 1);
    for (const std::string& function : {key, method, family})
        if (std::string text = named(function, 0); !text.empty()) return text;
    return signature;
}
}  // namespace engine
