#include <cstdio>

#include "engine/base/files.h"
#include "engine/script/manual.h"

/// scriptmanual FILE: writes what scripts can reach, as docs/scripting.md. The build runs it; a file that is current
/// stays.
int main(int count, char** words) {
    if (count != 2) {
        std::fprintf(stderr, "scriptmanual FILE\n");
        return 2;
    }
    std::string manual = engine::ScriptManual();
    if (engine::ReadFile(words[1]) == manual) return 0;
    if (engine::WriteFile(words[1], manual)) return 0;
    std::fprintf(stderr, "can't write %s\n", words[1]);
    return 1;
}
