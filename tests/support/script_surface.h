#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// What scripts must be able to reach, by the exact names: fields, properties, methods, statics, constants, values.
/// Gives one line for everything that is missing; a test expects none.
/// Example:
///     EXPECT_THAT(MissingForScripts({{"ZQ.Core.Facade", {"SendMessageCommand", "AddManager"}}}), IsEmpty());
/// "()" among the members asks for a constructor.
std::vector<std::string> MissingForScripts(const std::vector<std::pair<std::string, std::vector<std::string>>>& wanted);
/// The same with a line for each class: "ZQ.Core.Facade: SendMessageCommand AddManager". A line without a ":" goes on
/// with the class before it.
std::vector<std::string> MissingFromList(std::string_view wanted);
