#pragma once
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include "engine/graphics/device/image.h"
#include "support/temporary_folder.h"

/// A screen of its own for a test, by Xvfb; windows open on it until it ends. `Ready` is false where there is no Xvfb.
/// Example: VirtualScreen screen(320, 180); auto window = CreateWindowDevice(...); ... screen.Picture()
namespace engine {

class VirtualScreen {
public:
    VirtualScreen(int width, int height) {
        int ends[2];
        if (pipe(ends) != 0) return;
        std::string size = std::to_string(width) + "x" + std::to_string(height) + "x24", end = std::to_string(ends[1]);
        process_ = fork();
        if (process_ == 0) {
            close(ends[0]);
            execlp("Xvfb", "Xvfb", "-displayfd", end.c_str(), "-screen", "0", size.c_str(), "-fbdir",
                   folder_.path.c_str(), "-nolisten", "tcp", static_cast<char*>(nullptr));
            _exit(1);
        }
        close(ends[1]);
        // It tells its number when it is ready, and closes the pipe when it can't be.
        std::string number;
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) number += c;
        close(ends[0]);
        if (number.empty()) return;
        ready_ = true;
        setenv("DISPLAY", (":" + number).c_str(), 1);
        setenv("SDL_VIDEODRIVER", "x11", 1);
    }
    ~VirtualScreen() {
        if (process_ > 0) kill(process_, SIGTERM), waitpid(process_, nullptr, 0);
        unsetenv("DISPLAY"), unsetenv("SDL_VIDEODRIVER");
    }
    VirtualScreen(const VirtualScreen&) = delete;
    bool Ready() const { return ready_; }

    /// What is to be seen on it now.
    image::Picture Picture() const {
        std::ifstream file(folder_.path + "/Xvfb_screen0", std::ios::binary);
        std::string bytes((std::istreambuf_iterator<char>(file)), {});
        auto at = [&](size_t i) {  // of its header, 25 numbers with the highest byte first
            uint32_t value = 0;
            for (size_t k = 0; k < 4; ++k) value = value << 8 | uint8_t(bytes[i * 4 + k]);
            return size_t(value);
        };
        if (bytes.size() < 100) return {};
        size_t width = at(4), height = at(5), line = at(12), start = at(0) + at(19) * 12;
        image::Picture picture{int(width), int(height), std::vector<uint8_t>(width * height * 4, 255)};
        if (bytes.size() < start + line * height) return {};
        for (size_t y = 0; y < height; ++y)
            for (size_t x = 0; x < width; ++x)
                for (size_t c = 0; c < 3; ++c)
                    picture.pixels[((height - 1 - y) * width + x) * 4 + c] =
                        uint8_t(bytes[start + y * line + x * 4 + 2 - c]);
        return picture;
    }

private:
    TemporaryFolder folder_;
    pid_t process_ = 0;
    bool ready_ = false;
};
}  // namespace engine
