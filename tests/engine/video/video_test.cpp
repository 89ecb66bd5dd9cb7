/*
 * Writes a short film, reads it back and plays it on the clock of a World. Film produces three
 * pictures through FilmWriter, FilmFile hands them out one by one until Next returns false, and a
 * VideoPlayer shows the one that fits the time World::Frame has added up since Play. The last test
 * feeds both readers missing, cut and damaged files.
 */
#include <gmock/gmock.h>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "engine/video/video_player.h"
#include "support/temporary_folder.h"

namespace engine {
namespace {

std::vector<uint8_t> Plain(int width, int height, uint8_t red, uint8_t green, uint8_t blue) {
    std::vector<uint8_t> pixels;
    for (int i = 0; i < width * height; ++i) pixels.insert(pixels.end(), {red, green, blue, 255});
    return pixels;
}
/// Ten pictures a second: red, green, blue; the lowest row of each is white.
std::string Film(const TemporaryFolder& folder) {
    const std::string path = folder.path + "/film.ogv";
    FilmWriter film(path, 50, 34, 10, 60);
    for (int i = 0; i < 3; ++i) {
        auto pixels = Plain(50, 34, i == 0 ? 255 : 0, i == 1 ? 255 : 0, i == 2 ? 255 : 0);
        // Row 0 is the bottom of the picture, so these bytes are its lowest eight rows. They
        // differ from the rest so that a picture turned upside down is noticed.
        std::fill_n(pixels.begin(), 50 * 8 * 4, uint8_t(255));
        film.Add(pixels);
    }
    EXPECT_TRUE(film.Finish());
    return path;
}

TEST(Video, AFilmIsReadAsItWasWritten) {
    TemporaryFolder folder;
    std::string error;
    auto film = FilmFile::Open(Film(folder), error);
    ASSERT_TRUE(film) << error;
    EXPECT_EQ(film->Width(), 50);
    EXPECT_EQ(film->Height(), 34);
    EXPECT_NEAR(film->FrameSeconds(), 0.1, 1e-6);
    std::vector<uint8_t> pixels;
    for (int i = 0; i < 3; ++i) {
        ASSERT_TRUE(film->Next(pixels)) << i;
        // A pixel of row 33, at the top, and one of row 0. The tolerance of 12 allows for what the
        // compression loses.
        const uint8_t *top = &pixels[(33 * 50 + 25) * 4], *low = &pixels[25 * 4];
        for (int part = 0; part < 3; ++part) {
            EXPECT_NEAR(top[part], part == i ? 255 : 0, 12) << "picture " << i;
            EXPECT_NEAR(low[part], 255, 12) << "picture " << i;
        }
    }
    EXPECT_FALSE(film->Next(pixels));
}

TEST(Video, APlayerKeepsTheFilmsTime) {
    TemporaryFolder folder;
    World world;
    auto* player = world.NewObject("film")->AddComponent<VideoPlayer>();
    player->url = "file://" + Film(folder);
    int told = 0;
    player->prepareCompleted = [&] { ++told; };
    player->Prepare();
    // Prepare just starts the work; the player is ready after a frame.
    EXPECT_FALSE(player->IsPrepared());
    world.Frame(0.01);
    ASSERT_TRUE(player->IsPrepared());
    auto strongest = [&] {
        // Row 30 lies above the white rows, where the red part alone would pass for "red".
        const Color color = player->Picture()->GetPixel(25, 30);
        return color.r > 0.5f ? "red" : color.g > 0.5f ? "green" : "blue";
    };
    world.Frame(0.5);
    EXPECT_STREQ(strongest(), "red") << "nobody has started it";
    player->Play();
    // Each picture lasts 0.1 seconds and the clock starts with Play: 0.05 is red, 0.11 green, 0.21
    // blue, and 0.31 is past the end.
    world.Frame(0.05);
    EXPECT_STREQ(strongest(), "red");
    world.Frame(0.06);
    EXPECT_STREQ(strongest(), "green");
    world.Frame(0.1);
    EXPECT_STREQ(strongest(), "blue");
    world.Frame(0.1);
    EXPECT_FALSE(player->IsPlaying()) << "it has ended";
    player->Play();
    world.Frame(0.01);
    EXPECT_STREQ(strongest(), "red") << "it begins again";
    // Playing again from the start doesn't prepare the film a second time.
    EXPECT_EQ(told, 1);
}

TEST(Video, WhatIsNoFilmIsToldOfAndNeverPlays) {
    TemporaryFolder folder;
    const std::string whole = *ReadFile(Film(folder)), path = folder.path + "/bad.ogv";
    std::string error;
    EXPECT_FALSE(FilmFile::Open(folder.path + "/none.ogv", error));
    for (const std::string& bytes :
         {std::string(), std::string("OggS"), std::string(70000, 'x'), whole.substr(0, 300)}) {
        WriteFile(path, bytes);
        EXPECT_FALSE(FilmFile::Open(path, error)) << bytes.size();
        EXPECT_FALSE(error.empty());
    }
    // Damage behind the beginning costs pictures at most.
    for (size_t at = whole.size() / 2; at < whole.size(); at += 37) {
        std::string bytes = whole;
        bytes[at] = char(~bytes[at]);
        WriteFile(path, bytes);
        if (auto film = FilmFile::Open(path, error))
            for (std::vector<uint8_t> pixels; film->Next(pixels);) {
            }
    }
    World world;
    auto* player = world.NewObject("film")->AddComponent<VideoPlayer>();
    player->url = folder.path + "/none.ogv";
    // Play is called while the film is still being prepared; when that fails, the wish to play
    // must be dropped too.
    player->Prepare(), player->Play();
    world.Frame(0.1);
    EXPECT_FALSE(player->IsPrepared());
    EXPECT_FALSE(player->IsPlaying());
}
}  // namespace
}  // namespace engine
