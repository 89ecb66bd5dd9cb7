#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

/// Film files: Theora pictures in Ogg, without sound. Threads: one at a time for each object.
/// Example:
///     std::string error;
///     auto film = FilmFile::Open(path, error);
///     while (film && film->Next(pixels)) Show(film->Width(), film->Height(), pixels);
namespace engine {

class FilmFile {
public:
    static constexpr int most = 4096;  // pixels of a side
    /// None with `error` filled when there is no such file, or no film in it.
    static std::unique_ptr<FilmFile> Open(const std::string& path, std::string& error);
    ~FilmFile();

    int Width() const;
    int Height() const;
    double FrameSeconds() const;
    /// The next picture: four bytes a pixel, sRGB, the lowest row first. False after the last one.
    bool Next(std::vector<uint8_t>& pixels);
    /// Passes over the next picture, which is cheaper than to look at it.
    bool Skip();

private:
    struct Reader;
    explicit FilmFile(std::unique_ptr<Reader> reader);
    std::unique_ptr<Reader> reader_;
};

class FilmWriter {
public:
    /// `quality` from 0 to 63.
    FilmWriter(std::string path, int width, int height, int framesPerSecond, int quality = 24);
    ~FilmWriter();
    /// Pixels as `FilmFile::Next` gives them.
    void Add(const std::vector<uint8_t>& pixels);
    /// After the last picture; without it there is no file. False when the file can't be written; `errno` tells the
    /// reason.
    bool Finish();

private:
    struct Work;
    std::unique_ptr<Work> work_;
};
}  // namespace engine
