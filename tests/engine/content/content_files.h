/*
 * Gives a test its own directory under the system's temporary one, with helpers that write, read
 * and look for files by paths relative to it.
 */
#pragma once
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

namespace engine {
/// A temporary folder that goes with the test.
class TestFolder {
public:
    TestFolder() {
        // mkdtemp writes the chosen name over the X's, so it needs a string it can change.
        auto pattern = (std::filesystem::temp_directory_path() / "content-XXXXXX").string();
        path = mkdtemp(pattern.data());
    }
    ~TestFolder() { std::filesystem::remove_all(path); }
    // A copy's destructor would delete the folder while the first object still uses it.
    TestFolder(const TestFolder&) = delete;

    std::string operator/(const std::string& name) const { return path + "/" + name; }
    void Write(const std::string& name, const std::string& content) const {
        // Missing parent folders are made first, because an ofstream doesn't create them.
        std::filesystem::create_directories(std::filesystem::path(*this / name).parent_path());
        std::ofstream(*this / name, std::ios::binary) << content;
    }
    std::string Read(const std::string& name) const {
        std::stringstream out;
        out << std::ifstream(*this / name, std::ios::binary).rdbuf();
        return out.str();
    }
    bool Has(const std::string& name) const { return std::filesystem::exists(*this / name); }

    std::string path;
};
}  // namespace engine
