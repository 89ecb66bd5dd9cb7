#pragma once
#include <string>
#include <string_view>

namespace engine {

/// The line of the script that calls the client right now, "main.lua:41"; empty when none does. For complaints about
/// what a script asked for.
std::string CallingLine();

/// While one lives, `CallingLine` is this line wherever no script calls: for work that a script asked for earlier.
class AskedEarlier {
public:
    explicit AskedEarlier(std::string line);
    ~AskedEarlier();
    AskedEarlier(const AskedEarlier&) = delete;

private:
    std::string outer_;
};

/// A mistake of the script that calls right now, which the client takes all the same: a warning, once for each line.
void WarnScript(std::string_view text);

}  // namespace engine
