/*
 * Finds the names of C++ parameters in source text, with regular expressions instead of a parser,
 * and puts them into script signatures that hold only types. The constructor reads a folder and
 * fills three tables: functions with their parameters, script names with the C++ functions bound
 * to them, and callback fields with their parameters. Named goes from script name to function and
 * picks the overload whose types fit best; NamedCallback looks up the field. Where nothing fits,
 * both return the text they were given.
 */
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
    // Goes one step past the end, where a comma is assumed, so that the last argument is closed
    // like the others. Empty pieces are dropped: "()" has no arguments.
    for (size_t i = 0; i <= text.size(); ++i) {
        char c = i < text.size() ? text[i] : ',';
        if (c == '<' || c == '(' || c == '{') ++depth;
        // The arrow of "function(text) -> boolean" is no closing bracket; counted as one, it would
        // upset the depth for what follows.
        if ((c == '>' && i > 0 && text[i - 1] != '-') || c == ')' || c == '}') --depth;
        if (c != ',' || (depth > 0 && i < text.size())) continue;
        if (auto one = Trim(text.substr(from, i - from)); !one.empty()) all.emplace_back(one);
        from = i + 1;
    }
    return all;
}

// Where the word begins that ends at `end`, or `end` itself when no word character stands before
// it.
size_t WordBefore(std::string_view text, size_t end) {
    while (end > 0 && (std::isalnum(static_cast<unsigned char>(text[end - 1])) || text[end - 1] == '_')) --end;
    return end;
}

/// "const std::string& path = {}" → "const std::string&" and "path", which is empty for a type alone.
ParameterNames::Parameter ParameterOf(std::string_view argument) {
    const std::string text(Trim(argument.substr(0, argument.find('='))));
    const size_t at = WordBefore(text, text.size());
    // A name follows a space, "&" or "*". In "std::string" a colon stands before the last word and
    // in "int" nothing does, so both are types alone.
    const bool named = at > 0 && std::string_view(" &*").find(text[at - 1]) != std::string_view::npos &&
                       text.find("...") == std::string::npos;
    const std::string name = text.substr(at);
    return {std::string(Trim(std::string_view(text).substr(0, at))), named && name != "const" ? name : ""};
}

/// Whether a word stands in a text, not as a part of a longer one.
bool HasWord(std::string_view text, std::string_view word) {
    const size_t at = text.find(word), end = at + word.size();
    // Only the first place is looked at. "int" isn't found in "int32_t": the word that reaches one
    // character further still begins at the same place.
    return at != text.npos && WordBefore(text, end) == at && (end == text.size() || WordBefore(text, end + 1) > at);
}

/// How well a parameter written as `type` in the sources fits what the signature calls `wanted`: 0 not at all, 1 perhaps,
/// as there are other names for types, 2 exactly.
int Fit(std::string_view type, std::string wanted) {
    if (wanted.ends_with('?')) wanted.pop_back();
    // The first entry whose word stands in the type decides, and later ones aren't tried.
    static constexpr std::pair<const char*, const char*> words[] = {
        {"vector", "list of "}, {"Callback", "function"}, {"LuaFunction", "function"},
        {"LuaTable", "table"},  {"string", "text"},       {"string_view", "text"},
        {"char", "text"},       {"bool", "boolean"},      {"int64_t", "id"},
        {"int", "integer"},     {"int32_t", "integer"},   {"float", "number"},
        {"double", "number"},   {"vec2", "vector2"},      {"vec3", "vector3"},
        {"vec4", "vector4"},    {"quat", "rotation"},     {"Color", "colour"}};
    constexpr std::string_view optional = "optional<";
    // Looks inside an optional, then only before the next "<": "std::optional<int>" counts as int,
    // and "std::vector<std::string>" as vector, not as string.
    const size_t inner = type.find(optional);
    const std::string_view outer = type.substr(inner == type.npos ? 0 : inner + optional.size());
    for (auto& [word, name] : words) {
        if (!HasWord(outer.substr(0, outer.find('<')), word)) continue;
        if (wanted.starts_with(name)) return 2;
        // A type from the table under another script name doesn't fit: int for "text" gives 0.
        // Those with "vec" in them, vector included, may still stand for a table or a list of
        // numbers, which gives 1.
        return outer.find("vec") != outer.npos && (wanted == "table" || wanted == "list of numbers");
    }
    const bool plain = std::ranges::any_of(words, [&](auto& word) { return wanted == word.second; });
    // An unknown type may be another name for a number, but a pointer to one isn't: "LayerId" for
    // "integer" gives 1, "Texture*" gives 0.
    if (plain && type.ends_with('*')) return 0;
    return HasWord(type, wanted.substr(wanted.rfind('.') + 1)) ? 2 : 1;
}

/// Where the parenthesis closes that a signature begins with.
size_t Closing(std::string_view signature) {
    // Starts behind the first parenthesis with depth 1: in "(f(x), y) -> z" it stops at 8. Gives
    // the length when nothing closes.
    size_t at = 1;
    for (int depth = 1; at < signature.size(); ++at)
        if ((depth += (signature[at] == '(') - (signature[at] == ')')) == 0) break;
    return at;
}

/// "name: text, times: integer"
std::string Joined(const std::vector<std::string>& types, const std::vector<ParameterNames::Parameter>& parameters,
                   size_t first) {
    std::string text;
    // `first` skips the object that a free function takes. Callers have checked that there are
    // names for all types.
    for (size_t i = 0; i < types.size(); ++i)
        text += Print("{}{}: {}", i ? ", " : "", parameters[i + first].name, types[i]);
    return text;
}

/// Behind the brace that closes the one just before `at`. Those in texts and comments come in pairs.
size_t BehindBrace(std::string_view text, size_t at) {
    for (int depth = 1; at < text.size() && depth > 0; ++at) depth += (text[at] == '{') - (text[at] == '}');
    return at;
}
}  // namespace

// A file that can't be read counts as empty. The free ReadFile needs its namespace here, since the
// member of that name hides it.
ParameterNames::ParameterNames(const std::string& folder) {
    for (const std::string& file : ListFiles(folder))
        if (file.ends_with(".h") || file.ends_with(".cpp"))
            ReadFile(file, engine::ReadFile(folder + "/" + file).value_or(""));
}

void ParameterNames::ReadFile(const std::string& file, const std::string& text) {
    // Groups 1 and 2 are a class that opens or is described; 3 and 4 the bound functions and their
    // script name; 5, 6 and 7 a callback's alias, parameters and fields; 8, 9 and 10 a function's
    // class, name and parameters.
    static const Regex words(
        R"re(\b(?:class|struct) (?:\[\[\w+\]\] )?(\w+)[^;{(]*\{|DESCRIBE\((?:\w+::)*(\w+)\)\s*\{)re"
        R"re(|(?:Method|Static)<([^;"]*)>\(\s*"(\w+)"\))re"
        R"re(|(?:\busing (\w+) = )?\b(?:engine::)?Callback<[^();]*\(([^()]*)\)>(?: ([\w, ]+);)?)re"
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
        // Outside of classes the file's name stands for the owner, so a free function is first
        // sought in the file that binds it.
        const std::string inside = scopes.empty() ? file : scopes.back().name;
        if (std::string name = group(1) + group(2); !name.empty()) {
            // The match ends just behind the opening brace, as BehindBrace expects, and the search
            // goes on inside the class.
            scopes.push_back({name, BehindBrace(text, found.end)});
        } else if (!group(3).empty()) {
            const std::string behind = group(3);  // "&Read", "&Input::Button", "&OfCurrent<&Input::Button>::Call"
            Regex::Match function;
            for (size_t from = 0; functions.Find(behind, function, from); from = function.end) {
                std::string owner(function.groups[1]);  // "Mgr::UIManager::"
                // Split has to keep empty pieces: "Mgr::UIManager::" gives "Mgr", "", "UIManager",
                // "", "", and the third from the end is the class.
                owner = owner.empty() ? file : Split(owner, ':').end()[-3];
                if (owner == "Self") owner = inside;
                // Each function named in the brackets becomes a candidate:
                // "&OfCurrent<&Input::Button>::Call" gives OfCurrent of this file and the member
                // Input.Button. Named sorts out which one fits.
                aliases_.emplace(inside + "." + group(4),
                                 Function{owner + "." + std::string(function.groups[2]), !function.groups[1].empty()});
            }
        } else if (!group(6).empty()) {
            std::vector<Parameter> parameters;
            for (const std::string& one : Arguments(group(6))) parameters.push_back(ParameterOf(one));
            auto keep = [&](std::string_view fields) {
                for (const std::string& field : Split(fields, ','))
                    callbacks_[inside + "." + std::string(Trim(field))] = parameters;
            };
            keep(group(7));
            Regex::Match fields;
            // Fields of an alias are sought from the alias to the end of the text and kept under
            // the class in which the alias stands.
            for (size_t from = found.end; !group(5).empty(); from = fields.end) {  // of the type that this one names
                if (!Regex("\\b" + group(5) + " ([\\w, ]+);").Find(text, fields, from)) break;
                keep(fields.groups[1]);
            }
        } else {
            std::vector<Parameter> parameters;
            size_t needed = 0;  // those behind it have defaults
            for (const std::string& argument : Arguments(group(10))) {
                parameters.push_back(ParameterOf(argument));
                if (argument.find('=') == std::string::npos) needed = parameters.size();
            }
            if (parameters.empty() || std::ranges::count(parameters, "", &Parameter::name))
                continue;  // a call, or a declaration without names
            const std::string owner = group(8).empty() ? inside : group(8);
            // Stores one list for each number of arguments a call may have: f(int a, int b = 1,
            // int c = 2) gives a b c, a b, and a. Each goes under the class and also under the
            // bare name, for lookups where the class isn't known.
            for (; !parameters.empty() && parameters.size() >= needed; parameters.pop_back())
                for (const std::string& function : {owner + "." + group(9), group(9)})
                    functions_[function].push_back(parameters);
        }
    }
}

std::string ParameterNames::Named(const std::string& className, const std::string& method,
                                  const std::string& signature) const {
    // The signature must begin with its parenthesis.
    const size_t close = Closing(signature);
    const auto types = Arguments(std::string_view(signature).substr(1, close - 1));
    if (types.empty()) return signature;
    const std::string owner = className.substr(className.rfind('.') + 1), key = owner + "." + method;
    const std::vector<Parameter>* chosen = nullptr;
    size_t behind = 0;  // the object, which free functions take first
    int best = 0;
    auto consider = [&](const std::string& function, size_t self, bool anybodys = false) {
        auto found = functions_.find(function);
        if (found == functions_.end()) return;
        std::vector<const std::vector<Parameter>*> all;
        // The count must match exactly. With `self`, the first parameter has to fit the class;
        // without it, one that names the class is taken for the object and refused, unless the
        // script's first argument names the class too.
        for (auto& parameters : found->second)
            if (parameters.size() == types.size() + self &&
                (self ? Fit(parameters[0].type, owner) > 0
                      : HasWord(types[0], owner) || !HasWord(parameters[0].type, owner)))
                all.push_back(&parameters);
        auto sameNames = [&](auto* one) {
            return std::ranges::equal(*one, *all[0], {}, &Parameter::name, &Parameter::name);
        };
        if (anybodys && !std::ranges::all_of(all, sameNames)) return;  // whose it is can't be told
        for (auto* parameters : all) {
            // Starts at 1 and adds 1 or 2 for each type; a single 0 rules the list out. For "text,
            // integer", (std::string, int) gets 5 and (std::string, LayerId) gets 4. On a tie the
            // earlier one stays.
            int sum = 1;
            for (size_t i = 0; i < types.size() && sum > 0; ++i) {
                const int fit = Fit((*parameters)[i + self].type, types[i]);
                sum = fit > 0 ? sum + fit : 0;
            }
            if (sum > best) chosen = parameters, behind = self, best = sum;
        }
    };
    for (bool member : {true, false}) {  // which may be wrapped in a free function
        if (chosen) break;
        for (auto [alias, end] = aliases_.equal_range(key); alias != end; ++alias) {
            const std::string& name = alias->second.name;
            const bool here = functions_.contains(name);  // or it is declared elsewhere
            // Members are tried first without an object in front, free functions first with one.
            // As a later try must score higher to win, this order settles ties.
            for (size_t self : {size_t(!member), size_t(member)})
                if (alias->second.member == member)
                    consider(here ? name : name.substr(name.rfind('.') + 1), self, !here);
        }
    }
    // A family of numbered methods has the names of the first one. What is found nowhere in the class is inherited, mostly.
    const std::string family = method.substr(0, method.find_last_not_of("0123456789") + 1);
    // From the surest key to the loosest, until one fits. Keys without a dot gather functions of
    // any class, so they count only when all candidates agree on the names.
    for (const std::string& function : {key, owner + "." + family, method, family})
        if (!chosen) consider(function, 0, function.find('.') == std::string::npos);
    if (!chosen) return signature;
    // From `close` on the signature stays as it was: "(text, integer) -> boolean" becomes "(path:
    // text, count: integer) -> boolean".
    return "(" + Joined(types, *chosen, behind) + signature.substr(close);
}

std::string ParameterNames::NamedCallback(const std::string& className, const std::string& field,
                                          const std::string& kind) const {
    auto found = callbacks_.find(className.substr(className.rfind('.') + 1) + "." + field);
    const size_t open = kind.find('(');
    if (found == callbacks_.end() || open == kind.npos) return kind;
    // Closing counts from the parenthesis it is given, so `open` is added: for "function(text,
    // number) -> boolean" that is 8 + 13 = 21.
    const size_t close = open + Closing(std::string_view(kind).substr(open));
    const auto types = Arguments(std::string_view(kind).substr(open + 1, close - open - 1));
    // Types aren't compared here, only their count; one parameter without a name leaves the whole
    // kind as it was.
    if (types.size() != found->second.size() || std::ranges::count(found->second, "", &Parameter::name)) return kind;
    return kind.substr(0, open + 1) + Joined(types, found->second, 0) + kind.substr(close);
}
}  // namespace engine
