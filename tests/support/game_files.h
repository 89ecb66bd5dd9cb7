#pragma once
#include <filesystem>
#include <string>
#include <vector>

/// Files and folders of the sample game, and of what every game lies over, for tests that make a package of a part of
/// them. Example: CopyGameFiles(folder.path + "/content", {"shader/materials", "models/creatures/wolf.glb"});
inline void CopyGameFiles(const std::filesystem::path& to, const std::vector<std::string>& parts) {
    namespace fs = std::filesystem;
    for (const fs::path from : {"base", "content"}) {
        for (const std::string& part : parts) {
            if (!fs::exists(from / part)) continue;
            fs::create_directories((to / part).parent_path());
            fs::copy(from / part, to / part, fs::copy_options::recursive | fs::copy_options::update_existing);
        }
    }
}
