#pragma once
#include <cstdlib>
#include <string>

#include "engine/base/files.h"

/// An empty folder that goes with the object. Example: TemporaryFolder folder; WriteFile(folder.path + "/a", "1");
struct TemporaryFolder {
    TemporaryFolder() {
        std::string name = "/tmp/client-test-XXXXXX";
        if (mkdtemp(name.data())) path = name;
    }
    ~TemporaryFolder() {
        if (!path.empty()) engine::Delete(path);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    std::string path;  // without a slash at the end
};
