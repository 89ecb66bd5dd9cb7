#include <cstdio>

#include "engine/base/log.h"
#include "tools/scene_tool.h"

/// The designers' tools; `scenetool --help` lists them.
int main(int count, char** words) {
    engine::MarkMainThread();
    std::string said;
    int code = tools::RunSceneTool({words + 1, words + count}, said);
    std::fputs(said.c_str(), code ? stderr : stdout);
    return code;
}
