/*
 * Decodes PNG and JPEG bytes into rows of pixels with libpng and libjpeg, and encodes pixels as
 * PNG. ReadPictureFile chooses the decoder by the first bytes; ReadPng and ReadJpeg own the
 * library's objects, while DecodePng and DecodeJpeg do the steps that may fail. A fault leaves the
 * library by longjmp, lands in the setjmp of the Decode function and comes back as false, after
 * which the Read function frees the library's objects and words the error. The pixels are
 * allocated after the size has been checked.
 */
#include "engine/graphics/device/picture_file.h"

#include <png.h>
// Wants what png.h includes.
#include <jpeglib.h>

#include <algorithm>
#include <bit>
#include <csetjmp>
#include <cstdio>
#include <cstring>

#include "engine/base/text.h"

namespace engine::image {
namespace {

constexpr uint32_t kMostSide = 16384;
constexpr uint64_t kMostPixels = 1 << 26;

// Takes 64 bits, so the product can't overflow. 16384 x 4096 is exactly 1 << 26 and passes; 16384
// x 16384 keeps to the side but is refused for its total.
bool CheckSize(uint64_t width, uint64_t height, std::string& error) {
    if (width == 0 || height == 0) return error = "has no pixels", false;
    if (width <= kMostSide && height <= kMostSide && width * height <= kMostPixels) return true;
    error = Print("is {} x {} pixels large; {} a side and {} million in all are the most", width, height, kMostSide,
                  kMostPixels / 1000000);
    return false;
}

/// What the libraries' callbacks share. They jump out of the library on a fault, past no destructor: the caller of
/// `setjmp` keeps its objects outside.
struct Reading {
    std::span<const uint8_t> file;
    size_t at = 0;
    // As long as libjpeg's format_message needs it; the PNG side cuts its text to fit.
    char fault[JMSG_LENGTH_MAX] = "";
    std::jmp_buf out;
};

// --- PNG -------------------------------------------------------------------------------------------------------------

void PngFault(png_structp png, png_const_charp text) {
    auto* reading = static_cast<Reading*>(png_get_error_ptr(png));
    std::snprintf(reading->fault, sizeof reading->fault, "%s", text);
    // libpng requires that its error function does not return.
    std::longjmp(reading->out, 1);
}
void PngRead(png_structp png, png_bytep to, size_t size) {
    auto* reading = static_cast<Reading*>(png_get_io_ptr(png));
    // Compared with what is left, since adding size to the position could overflow.
    if (size > reading->file.size() - reading->at) png_error(png, "it is cut off");
    std::memcpy(to, reading->file.data() + reading->at, size);
    reading->at += size;
}

/// False with `fault` filled, or with a size that is refused.
bool DecodePng(png_structp png, png_infop info, Reading& reading, PictureFile& picture, std::vector<png_bytep>& rows,
               std::string& error) {
    // Each fault in the calls below comes out here a second time, with a value other than 0.
    if (setjmp(reading.out)) return false;
    png_set_read_fn(png, &reading, &PngRead);
    png_read_info(png, info);
    uint32_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    if (!CheckSize(width, height, error)) return false;
    int bits = png_get_bit_depth(png, info), kind = png_get_color_type(png, info);
    picture.wide = bits == 16 && kind == PNG_COLOR_TYPE_GRAY;
    if (picture.wide) {
        // PNG stores samples of 16 bits with the high byte first.
        if (std::endian::native == std::endian::little) png_set_swap(png);
    } else {
        if (bits == 16) png_set_scale_16(png);
        png_set_expand(png);  // palettes, few bits, and a colour that stands for "clear"
        if (!(kind & PNG_COLOR_MASK_COLOR)) png_set_gray_to_rgb(png);
        // Adds an opaque alpha where there is none; a picture that has its own keeps it.
        png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
    }
    png_set_interlace_handling(png);
    png_read_update_info(png, info);
    size_t row = png_get_rowbytes(png, info);
    // The row pointers below are spaced by this length, and readers of the picture count on 2 or 4
    // bytes a pixel.
    if (row != size_t(width) * (picture.wide ? 2 : 4))
        png_error(png, "its rows have another length than its size says");
    // Deflate makes a thousand bytes of one at most.
    if (row * height / 1100 > reading.file.size()) png_error(png, "it is cut off");
    picture.width = int32_t(width), picture.height = int32_t(height);
    picture.pixels = Bytes(row * height);
    rows.resize(height);
    for (uint32_t y = 0; y < height; ++y) rows[y] = picture.pixels.data() + y * row;
    png_read_image(png, rows.data());
    return true;
}

bool ReadPng(std::span<const uint8_t> file, PictureFile& picture, std::string& error) {
    Reading reading{.file = file};
    std::vector<png_bytep> rows;
    // The last argument drops libpng's warnings.
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &reading, &PngFault, [](auto, auto) {});
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    // A header that says 20,000 a side gets past libpng and is refused by CheckSize with its size
    // in the text. Above 262,144 a side libpng raises its own fault.
    png_set_user_limits(png, kMostSide * 16, kMostSide * 16);  // for a message of ours
    bool good = info && DecodePng(png, info, reading, picture, rows, error);
    // Reached after a fault too, and does nothing when png is null.
    png_destroy_read_struct(&png, &info, nullptr);
    // An error that is filled already comes from CheckSize and says more.
    if (!good && error.empty()) error = Print("is damaged ({})", reading.fault);
    return good;
}

// --- JPEG ------------------------------------------------------------------------------------------------------------

struct JpegReading : jpeg_error_mgr {
    // Sits behind the library's own struct, so that the callbacks get from jpeg->err back to it
    // with a cast.
    Reading reading;
};
void JpegFault(j_common_ptr jpeg) {
    auto* errors = static_cast<JpegReading*>(jpeg->err);
    errors->format_message(jpeg, errors->reading.fault);
    std::longjmp(errors->reading.out, 1);
}
/// Warnings: an early end is a fault, the rest shows at worst as a wrong block.
void JpegMessage(j_common_ptr jpeg, int level) {
    if (level < 0 && std::strstr(jpeg->err->jpeg_message_table[jpeg->err->msg_code], "Premature end")) JpegFault(jpeg);
}
/// Thousands of scans over one small picture would take minutes.
void JpegProgress(j_common_ptr jpeg) {
    if (reinterpret_cast<j_decompress_ptr>(jpeg)->input_scan_number > 200) {
        std::strcpy(static_cast<JpegReading*>(jpeg->err)->reading.fault, "it has too many scans");
        std::longjmp(static_cast<JpegReading*>(jpeg->err)->reading.out, 1);
    }
}

bool DecodeJpeg(jpeg_decompress_struct& jpeg, JpegReading& errors, PictureFile& picture, std::string& error) {
    if (setjmp(errors.reading.out)) return false;
    jpeg_create_decompress(&jpeg);
    jpeg_progress_mgr progress{};
    progress.progress_monitor = &JpegProgress;
    jpeg.progress = &progress;
    jpeg_mem_src(&jpeg, errors.reading.file.data(), errors.reading.file.size());
    jpeg_read_header(&jpeg, TRUE);
    if (!CheckSize(jpeg.image_width, jpeg.image_height, error)) return false;
    // An extension of libjpeg-turbo, which sets the fourth byte to 255.
    jpeg.out_color_space = JCS_EXT_RGBA;
    jpeg_start_decompress(&jpeg);
    picture.width = int32_t(jpeg.output_width), picture.height = int32_t(jpeg.output_height);
    size_t row = size_t(jpeg.output_width) * 4;
    picture.pixels = Bytes(row * jpeg.output_height);
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW to = picture.pixels.data() + row * jpeg.output_scanline;
        // Moves output_scanline on, which ends the loop and places the next row.
        jpeg_read_scanlines(&jpeg, &to, 1);
    }
    jpeg_finish_decompress(&jpeg);
    return true;
}

bool ReadJpeg(std::span<const uint8_t> file, PictureFile& picture, std::string& error) {
    // Zeroed, so that it can be destroyed even if creating it failed.
    jpeg_decompress_struct jpeg{};
    JpegReading errors{};
    errors.reading.file = file;
    // Fills in the whole struct, so our own callbacks have to be set after it.
    jpeg.err = jpeg_std_error(&errors);
    errors.error_exit = &JpegFault, errors.emit_message = &JpegMessage;
    bool good = DecodeJpeg(jpeg, errors, picture, error);
    // The progress struct was a local of DecodeJpeg and is gone by now.
    jpeg.progress = nullptr;
    jpeg_destroy_decompress(&jpeg);
    if (!good && error.empty()) error = Print("is damaged ({})", errors.reading.fault);
    return good;
}
}  // namespace

bool ReadPictureFile(std::span<const uint8_t> file, PictureFile& picture, std::string& error) {
    error.clear();
    static constexpr uint8_t png[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'}, jpeg[] = {0xff, 0xd8, 0xff};
    auto begins = [&](std::span<const uint8_t> with) {
        return file.size() >= with.size() && std::ranges::equal(file.first(with.size()), with);
    };
    bool good = false;
    if (begins(png))
        good = ReadPng(file, picture, error);
    else if (begins(jpeg))
        good = ReadJpeg(file, picture, error);
    else
        error = "is no PNG or JPEG picture";
    // Drops rows that were decoded before the fault, so a failure leaves an empty picture.
    if (!good) picture = {};
    return good;
}

// The pixels must hold width x height x 4 bytes without gaps between rows. The buffer starts at
// libpng's upper bound and shrinks to the size written; a failure gives an empty vector.
std::vector<uint8_t> WritePng(int32_t width, int32_t height, std::span<const uint8_t> pixels) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = uint32_t(width), image.height = uint32_t(height);
    image.format = PNG_FORMAT_RGBA;
    image.flags = PNG_IMAGE_FLAG_FAST;
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> out(size);
    if (!png_image_write_to_memory(&image, out.data(), &size, 0, pixels.data(), 0, nullptr)) size = 0;
    png_image_free(&image);
    out.resize(size);
    return out;
}
}  // namespace engine::image
