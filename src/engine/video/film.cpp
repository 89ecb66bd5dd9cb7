/*
 * Reads and writes Theora films in Ogg, turning YCbCr planes into RGBA pixels and back. Reading
 * pulls: a picture asks for packets, packets ask for pages, and pages ask for pieces of the file,
 * so the film is never loaded whole. Writing gathers: the constructor makes the headers, each
 * added picture goes through the encoder, and the pages pile up in memory until `Finish` stores
 * them. Both directions turn the rows over, because the planes start at the top and the pixels at
 * the bottom.
 */
#include "engine/video/film.h"

#include <theora/theoradec.h>
#include <theora/theoraenc.h>

#include <algorithm>
#include <fstream>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace engine {

// --- reading --------------------------------------------------------------------------------------------------------

struct FilmFile::Reader {
    std::ifstream file;
    ogg_sync_state sync;
    ogg_stream_state stream;
    // Set once `stream` belongs to the film. The destructor clears `stream` only then, since
    // `Begin` has already cleared the ones it turned down.
    bool hasStream = false;
    th_info info;
    th_comment comment;
    th_setup_info* setup = nullptr;
    th_dec_ctx* decoder = nullptr;

    Reader() {
        ogg_sync_init(&sync);
        th_info_init(&info);
        th_comment_init(&comment);
    }
    ~Reader() {
        if (decoder) th_decode_free(decoder);
        if (setup) th_setup_free(setup);
        if (hasStream) ogg_stream_clear(&stream);
        th_comment_clear(&comment);
        th_info_clear(&info);
        ogg_sync_clear(&sync);
    }

    // Gives the next whole page, whichever stream it belongs to, feeding the file in pieces of 64
    // KiB until one is complete. The last piece may be shorter: that read fails, but its bytes
    // still count, and only a read of nothing ends the file.
    bool NextPage(ogg_page& page) {
        while (ogg_sync_pageout(&sync, &page) != 1) {
            constexpr size_t piece = 1 << 16;
            char* room = ogg_sync_buffer(&sync, piece);
            if (!room || !file.read(room, piece).gcount()) return false;
            ogg_sync_wrote(&sync, long(file.gcount()));
        }
        return true;
    }
    /// Of the film's own stream; others, such as sound, are passed over.
    bool NextPacket(ogg_packet& packet) {
        // A packet can stretch over several pages, so pages are added until one is whole.
        while (ogg_stream_packetout(&stream, &packet) != 1) {
            ogg_page page;
            if (!NextPage(page)) return false;
            ogg_stream_pagein(&stream, &page);
        }
        return true;
    }

    // Finds the film's stream, reads its three headers and makes the decoder that `Decode` needs.
    // The text is empty on success, otherwise it is the reason.
    std::string Begin() {
        ogg_packet packet;
        while (!hasStream) {
            ogg_page page;
            // Ogg puts the first pages of all streams before any other page, so a page that
            // doesn't begin a stream ends the search.
            if (!NextPage(page) || !ogg_page_bos(&page)) return "there is no Theora film in it";
            if (ogg_stream_init(&stream, ogg_page_serialno(&page)) != 0) return "out of memory";
            ogg_stream_pagein(&stream, &page);
            hasStream =
                ogg_stream_packetout(&stream, &packet) == 1 && th_decode_headerin(&info, &comment, &setup, &packet) > 0;
            if (!hasStream) ogg_stream_clear(&stream);
        }
        // The search took the first header; the comment and the setup tables follow. Zero here
        // means that picture data came where a header was due.
        for (int i = 0; i < 2; ++i)
            if (!NextPacket(packet) || th_decode_headerin(&info, &comment, &setup, &packet) <= 0)
                return "its beginning is damaged";
        // The limit is on the coded frame, which can be larger than the visible picture and is
        // what the decoder has to hold.
        if (info.pic_width < 1 || info.pic_height < 1 || info.frame_width > most || info.frame_height > most)
            return Print("{} x {} pixels are too many", info.frame_width, info.frame_height);
        decoder = th_decode_alloc(&info, setup);
        return decoder ? "" : "its beginning is damaged";
    }
    // Zero and the positive `TH_DUPFRAME` both count as a picture, because a repeated one still
    // takes its time on the screen. False means the packets have run out.
    bool Decode() {
        ogg_packet packet;
        while (NextPacket(packet))  // a damaged picture is left out
            if (th_decode_packetin(decoder, &packet, nullptr) >= 0) return true;
        return false;
    }
};

FilmFile::FilmFile(std::unique_ptr<Reader> reader) : reader_(std::move(reader)) {}
FilmFile::~FilmFile() = default;

std::unique_ptr<FilmFile> FilmFile::Open(const std::string& path, std::string& error) {
    auto reader = std::make_unique<Reader>();
    reader->file.open(path, std::ios::binary);
    error = reader->file ? reader->Begin() : "there is no such file";
    if (!error.empty()) return nullptr;
    // The constructor is private, so `std::make_unique` can't call it.
    return std::unique_ptr<FilmFile>(new FilmFile(std::move(reader)));
}
int FilmFile::Width() const {
    return int(reader_->info.pic_width);
}
int FilmFile::Height() const {
    return int(reader_->info.pic_height);
}
// Example: 30000 / 1001 pictures a second give 1001 / 30000, about 0.033 seconds. A rate with a
// zero in it counts as 25 a second. The result stays above zero, which the countdown in
// `VideoPlayer::EachFrame` relies on.
double FilmFile::FrameSeconds() const {
    const th_info& info = reader_->info;
    if (!info.fps_numerator || !info.fps_denominator) return 1 / 25.0;
    return std::clamp(double(info.fps_denominator) / info.fps_numerator, 1 / 240.0, 10.0);
}
bool FilmFile::Skip() {
    return reader_->Decode();
}

bool FilmFile::Next(std::vector<uint8_t>& pixels) {
    if (!reader_->Decode()) return false;
    const th_info& info = reader_->info;
    th_ycbcr_buffer planes;
    if (th_decode_ycbcr_out(reader_->decoder, planes) != 0) return false;
    const int width = Width(), height = Height();
    // Used as shifts into the colour planes: 4:2:0 halves both directions, 4:2:2 only the width,
    // 4:4:4 neither.
    const int halfX = info.pixel_fmt != TH_PF_444, halfY = info.pixel_fmt == TH_PF_420;
    pixels.resize(size_t(width) * size_t(height) * 4);
    // Takes away the 8 bits of fraction, rounded. Example: light 235 without colour gives 298 *
    // 219 = 65262, and (65262 + 128) >> 8 = 255. Strong colours can overshoot, hence the clamp.
    auto whole = [](int value) { return uint8_t(std::clamp((value + 128) >> 8, 0, 255)); };
    for (int row = 0; row < height; ++row) {
        // The planes hold the whole frame; `pic_x` and `pic_y` lead to its visible part.
        const int y = int(info.pic_y) + row;
        const unsigned char* light = planes[0].data + y * planes[0].stride;
        const unsigned char* blue = planes[1].data + (y >> halfY) * planes[1].stride;
        const unsigned char* red = planes[2].data + (y >> halfY) * planes[2].stride;
        uint8_t* out = &pixels[size_t(height - 1 - row) * size_t(width) * 4];
        for (int x = int(info.pic_x); x < int(info.pic_x) + width; ++x, out += 4) {
            const int l = 298 * (light[x] - 16), b = blue[x >> halfX] - 128, r = red[x >> halfX] - 128;
            out[0] = whole(l + 409 * r), out[1] = whole(l - 100 * b - 208 * r), out[2] = whole(l + 516 * b);
            out[3] = 255;
        }
    }
    return true;
}

// --- writing --------------------------------------------------------------------------------------------------------

struct FilmWriter::Work {
    // `bytes` is the whole file to be, growing with every finished page.
    std::string path, bytes;
    int width, height;
    th_info info;
    th_enc_ctx* encoder = nullptr;
    ogg_stream_state stream;
    std::vector<unsigned char> planes[3];

    // Without `all` only pages that are full leave the stream; with it the rest is forced out as a
    // shorter page.
    void Write(bool all) {
        ogg_page page;
        while (all ? ogg_stream_flush(&stream, &page) : ogg_stream_pageout(&stream, &page)) {
            bytes.append(reinterpret_cast<char*>(page.header), size_t(page.header_len));
            bytes.append(reinterpret_cast<char*>(page.body), size_t(page.body_len));
        }
    }
    // Moves the finished packets from the encoder to the stream. `last` lets the encoder mark the
    // final packet as the end of the film.
    void Take(bool last) {
        ogg_packet packet;
        while (th_encode_packetout(encoder, last, &packet) > 0) ogg_stream_packetin(&stream, &packet);
        Write(last);
    }
};

FilmWriter::FilmWriter(std::string path, int width, int height, int framesPerSecond, int quality)
    : work_(std::make_unique<Work>()) {
    Work& work = *work_;
    work.path = std::move(path), work.width = width, work.height = height;
    th_info_init(&work.info);
    th_info& info = work.info;
    info.pic_width = ogg_uint32_t(width), info.pic_height = ogg_uint32_t(height);
    // Theora codes blocks of 16 x 16, so the frame is rounded up: 1080 rows become 1088, while
    // `pic_height` stays 1080.
    info.frame_width = (info.pic_width + 15) & ~15u, info.frame_height = (info.pic_height + 15) & ~15u;
    info.fps_numerator = ogg_uint32_t(framesPerSecond), info.fps_denominator = 1;
    info.aspect_numerator = info.aspect_denominator = 1;
    info.pixel_fmt = TH_PF_420, info.quality = quality;
    work.encoder = th_encode_alloc(&info);
    ENSURE(work.encoder, "no film can have {} x {} pixels", width, height);
    ogg_stream_init(&work.stream, 1);
    th_comment comment;
    th_comment_init(&comment);
    ogg_packet packet;
    for (bool first = true; th_encode_flushheader(work.encoder, &comment, &packet) > 0; first = false) {
        ogg_stream_packetin(&work.stream, &packet);
        if (first) work.Write(true);  // alone on its page
    }
    // The other headers are flushed too, so that picture data starts on a fresh page.
    work.Write(true);
    th_comment_clear(&comment);
    // One full plane for light and two of a quarter for colour, made once and filled again by each
    // `Add`.
    for (int i = 0; i < 3; ++i)
        work.planes[i].resize(size_t(info.frame_width) * info.frame_height / (i ? 4 : 1), i ? 128 : 16);
}

void FilmWriter::Add(const std::vector<uint8_t>& pixels) {
    Work& work = *work_;
    ENSURE(pixels.size() == size_t(work.width) * size_t(work.height) * 4, "{} bytes", pixels.size());
    const int wide = int(work.info.frame_width), high = int(work.info.frame_height);
    // Beyond the edge its pixels go on: nothing sharp has to be stored there.
    auto at = [&](int x, int y) {
        // Example with 1080 rows: y = 0 is the top and reads row 1079; y = 1085 is held at 1079
        // and reads row 0.
        const int row = work.height - 1 - std::min(y, work.height - 1);
        return &pixels[(size_t(row) * size_t(work.width) + size_t(std::min(x, work.width - 1))) * 4];
    };
    auto sum = [](const uint8_t* p, int r, int g, int b) { return r * p[0] + g * p[1] + b * p[2]; };
    // The weights add up to 220, so white gives 16 + ((56100 + 128) >> 8) = 235 and black 16, the
    // range `FilmFile::Next` expects.
    for (int y = 0; y < high; ++y)
        for (int x = 0; x < wide; ++x)
            work.planes[0][size_t(y * wide + x)] = uint8_t(16 + ((sum(at(x, y), 66, 129, 25) + 128) >> 8));
    for (int y = 0; y < high; y += 2)
        for (int x = 0; x < wide; x += 2) {
            // Colour is the mean of 2 x 2 pixels: the shift by 10 is 8 bits of fraction and 2 for
            // the four pixels. The weights add up to zero, so grey gives 128. Pure blue gives 128
            // + 112 = 240, and no clamp is needed.
            int blue = 0, red = 0;
            for (int i = 0; i < 4; ++i) {
                const uint8_t* pixel = at(x + i % 2, y + i / 2);
                blue += sum(pixel, -38, -74, 112), red += sum(pixel, 112, -94, -18);
            }
            const auto place = size_t(y / 2 * (wide / 2) + x / 2);
            work.planes[1][place] = uint8_t(128 + ((blue + 512) >> 10));
            work.planes[2][place] = uint8_t(128 + ((red + 512) >> 10));
        }
    th_ycbcr_buffer buffer;
    for (int i = 0; i < 3; ++i) {
        const int part = i ? 2 : 1;
        buffer[i] = {wide / part, high / part, wide / part, work.planes[i].data()};
    }
    work.Take(false);  // the last one is kept back until it is known whether it ends the film
    th_encode_ycbcr_in(work.encoder, buffer);
}

// Fetches the picture kept back by the last `Add`, closes the stream and only then touches the
// disk.
bool FilmWriter::Finish() {
    work_->Take(true);
    return WriteFile(work_->path, work_->bytes);
}

FilmWriter::~FilmWriter() {
    ogg_stream_clear(&work_->stream);
    th_encode_free(work_->encoder);
    th_info_clear(&work_->info);
}
}  // namespace engine
