/*
 * Checks which classes and members scripts can't reach, by comparing a wanted list with the
 * engine's type records and a fresh interpreter. MissingFromList turns text into that list for
 * MissingForScripts.
 */
#include "support/script_surface.h"

#include <algorithm>
#include <sstream>

#include "engine/script/interpreter.h"
#include "engine/script/type.h"

std::vector<std::string> MissingForScripts(
    const std::vector<std::pair<std::string, std::vector<std::string>>>& wanted) {
    std::vector<std::string> missing;
    engine::Interpreter lua;  // the class must have its name there, too
    for (auto& [name, members] : wanted) {
        const engine::Type* type = engine::FindType(name);
        // An absent class is reported once by its name, without its members.
        if (!type || lua.Find(name).IsNone()) {
            missing.push_back(name);
            continue;
        }
        for (const std::string& member : members) {
            const engine::Field* field = type->FindField(member);
            bool isValue = std::any_of(type->values.begin(), type->values.end(),
                                       [&](auto& value) { return value.first == member; });
            // "()" stands for making an object, by a constructor or by the type's `make`.
            bool isMade = member == "()" && (!type->constructors.empty() || type->make);
            if (!(field && field->scripts) && type->FindMethods(member).empty() && !isValue && !isMade)
                missing.push_back(name + "." + member);
        }
    }
    return missing;
}

std::vector<std::string> MissingFromList(std::string_view wanted) {
    std::vector<std::pair<std::string, std::vector<std::string>>> classes;
    std::istringstream words{std::string(wanted)};
    // "A: x () B:" gives A with x and (), and B with no members. The text must begin with a class,
    // since members join the last one.
    for (std::string word; words >> word;) {
        if (word.back() == ':')
            classes.push_back({word.substr(0, word.size() - 1), {}});
        else
            classes.back().second.push_back(word);
    }
    return MissingForScripts(classes);
}
