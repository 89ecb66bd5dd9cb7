#include <cstdio>

#include "engine/base/files.h"
#include "engine/script/manual.h"

/// scriptmanual FILE SOURCES: writes what scripts can reach, as docs/scripting.md, with the names that parameters have
/// in the sources. The build runs it; a file that is current stays.
int main(int count, char** words) {
    if (count != 3) {
        std::fprintf(stderr, "scriptmanual FILE SOURCES\n");
        return 2;
    }
    std::string manual = engine::ScriptManual(words[2]);
    if (engine::ReadFile(words[1]) == manual) return 0;
    if (engine::WriteFile(words[1], manual)) return 0;
    std::fprintf(stderr, "can't write %s\n", words[1]);
    return 1;
}
