#include <cstdio>

#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/graphics/device/image.h"
#include "engine/video/film.h"

/// filmmake OUT.ogv RATE FOLDER: makes a film of the folder's PNG pictures in order of their names, all of one size,
/// with so many a second.
int main(int count, char** words) {
    int32_t rate = 0;
    if (count != 4 || !engine::Parse(words[2], rate) || rate < 1 || rate > 120) {
        std::fprintf(stderr, "filmmake OUT.ogv RATE FOLDER\n");
        return 2;
    }
    std::unique_ptr<engine::FilmWriter> film;
    int width = 0, height = 0;
    for (const std::string& name : engine::ListFiles(words[3], false)) {
        if (!name.ends_with(".png")) continue;
        const auto picture = engine::image::Load(words[3] + ("/" + name));
        if (!film && picture.width) {
            width = picture.width, height = picture.height;
            film = std::make_unique<engine::FilmWriter>(words[1], width, height, rate);
        }
        if (!film || picture.width != width || picture.height != height) {
            std::fprintf(stderr, "%s is no picture of the first one's size\n", name.c_str());
            return 1;
        }
        film->Add(picture.pixels);
    }
    if (!film) return std::fprintf(stderr, "%s has no pictures\n", words[3]), 1;
    if (!film->Finish()) return std::perror(words[1]), 1;
    return 0;
}
