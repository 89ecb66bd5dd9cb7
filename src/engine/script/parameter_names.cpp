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

/// Behind the brace that closes the one just before `at`. Those in texts and comments come in pairs.
size_t BehindBrace(std::string_view text, size_t at) {
    for (int depth = 1; at < text.size() && depth > 0; ++at) depth += (text[at] == '{') - (text[at] == '}');
    return at;
}
}  // namespace

ParameterNames::ParameterNames(const std::string& folder) {
    for (const std::string& file : ListFiles(folder))
        if (file.ends_with(".h") || file.ends_with(".cpp"))
            ReadFile(file, engine::ReadFile(folder + "/" + file).value_or(""));
}

void ParameterNames::ReadFile(const std::string& file, const std::string& text) {
    static const Regex words(
        R"re(\b(?:class|struct) (?:\[\[\w+\]\] )?(\w+)[^;{(]*\{|DESCRIBE\((?:\w+::)*(\w+)\)\s*\{)re"
        R"re(|(?:Method|Static)<([^;"]*)>\(\s*"(\w+)"\))re"
        R"re(|\b(?:(\w+)::)?(\w+)\(((?:[^;{]|\{\})*?)\)\s*(?:const|noexcept|override|final|\s)*[;{:])re");
    static const Regex functions(R"(&((?:\w+::)*)(\w+))");
    struct Scope {
        std::string name;
        size_t end;
    };
    std::vector<Scope> scopes;  // classes that are open, the innermost last
    Regex::Match found;
    for (size_t at = 0; words.Find(text, found, at); at = found.end) {
        auto group = [&](size_t i) { return i < found.groups.size() ? std::string(found.groups[i]) : std::string(); };
        while (!scopes.empty() && scopes.back().end <= found.begin) scopes.pop_back();
        const std::string inside = scopes.empty() ? file : scopes.back().name;
        if (std::string name = group(1) + group(2); !name.empty()) {
            scopes.push_back({name, BehindBrace(text, found.end)});
        } else if (!group(3).empty()) {
            const std::string behind = group(3);  // "&Read", "&Input::Button", "&OfCurrent<&Input::Button>::Call"
            Regex::Match function;
            for (size_t from = 0; functions.Find(behind, function, from); from = function.end) {
                std::string owner(function.groups[1]);  // "Mgr::UIManager::"
                owner = owner.empty() ? file : Split(owner, ':').end()[-3];
                if (owner == "Self") owner = inside;
                aliases_.emplace(inside + "." + group(4), owner + "." + std::string(function.groups[2]));
            }
        } else {
            std::vector<std::string> names;
            size_t needed = 0;  // those behind it have defaults
            for (const std::string& argument : Arguments(group(7))) {
                names.push_back(NameOf(argument));
                if (argument.find('=') == std::string::npos) needed = names.size();
            }
            if (names.empty() || std::ranges::count(names, "")) continue;  // a call, or a declaration without names
            const std::string owner = group(5).empty() ? inside : group(5);
            for (; !names.empty() && names.size() >= needed; names.pop_back())
                for (const std::string& function : {owner + "." + group(6), group(6)})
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
    auto named = [&](const std::string& function, size_t self, bool anybodys = false) {
        const std::vector<std::string>* fitting = nullptr;
        auto found = functions_.find(function);
        if (found == functions_.end()) return std::string();
        for (auto& names : found->second) {
            if (names.size() != types.size() + self) continue;
            if (!fitting) fitting = &names;
            if (anybodys && names != *fitting) return std::string();  // whose it is can't be told
        }
        if (!fitting) return std::string();
        std::string text = "(";
        for (size_t i = 0; i < types.size(); ++i)
            text += Print("{}{}: {}", i ? ", " : "", (*fitting)[i + self], Trim(types[i]));
        return text + signature.substr(close);
    };
    for (auto [alias, end] = aliases_.equal_range(key); alias != end; ++alias)
        for (size_t self : {1, 0})                                         // free functions take the object first
            for (size_t from : {size_t(0), alias->second.rfind('.') + 1})  // or it is declared elsewhere
                if (std::string text = named(alias->second.substr(from), self, from > 0); !text.empty()) return text;
    // A family of numbered methods has the names of the first one.
    const std::string family = method.substr(0, method.find_last_not_of("0123456789") + 1);
    for (const std::string& function : {key, key.substr(0, key.find('.') + 1) + family})
        if (std::string text = named(function, 0); !text.empty()) return text;
    // Inherited from a base, mostly.
    for (const std::string& function : {method, family})
        if (std::string text = named(function, 0, true); !text.empty()) return text;
    return signature;
}
}  // namespace engine
