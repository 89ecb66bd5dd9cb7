// Sources: src/tools/archive
#include "tools/archive/binary_archive.h"

#include <map>

#include "engine/base/log.h"
#include "tools/archive/sprite_info.h"

/// The first half of the input says what is read, the second half is the archive. What was read is written and read
/// again, and has to be the same.
template <class T>
static void ThereAndBack(CSerialize& in) {
    T value{};
    in.ReadWriteValue(value);
    CSerialize out(SerializeType::write);
    out.Write(value);
    const std::vector<uint8_t> bytes(out.Written().begin(), out.Written().end());
    CSerialize again(SerializeType::read, bytes);
    T second{};
    again.Read(second);
    CSerialize last(SerializeType::write);
    last.Write(second);  // bytes are compared: a NaN equals nothing
    ENSURE(std::ranges::equal(bytes, last.Written()), "{} bytes came back as {}", bytes.size(), last.Written().size());
}

constexpr void (*plain[])(CSerialize&) = {ThereAndBack<bool>,
                                          ThereAndBack<uint8_t>,
                                          ThereAndBack<int16_t>,
                                          ThereAndBack<int32_t>,
                                          ThereAndBack<int64_t>,
                                          ThereAndBack<float>,
                                          ThereAndBack<double>,
                                          ThereAndBack<std::string>,
                                          ThereAndBack<engine::vec3>,
                                          ThereAndBack<engine::quat>,
                                          ThereAndBack<Color32>,
                                          ThereAndBack<std::vector<uint8_t>>,
                                          ThereAndBack<std::vector<int32_t>>,
                                          ThereAndBack<std::vector<float>>,
                                          ThereAndBack<std::vector<std::string>>,
                                          ThereAndBack<std::vector<engine::vec3>>,
                                          ThereAndBack<std::vector<Color32>>};

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const size_t half = size / 2;
    CSerialize in(SerializeType::read, std::span(data + half, size - half));
    for (size_t i = 0; i < half && i < 64; ++i) {
        const auto width = int32_t(data[i] >> 5) * 7 - 3;
        const unsigned what = data[i] % 27;
        if (what < std::size(plain)) plain[what](in);
        switch (what) {
            case 17: {
                std::string text;
                in.ReadStringUTF8(text, width);
                break;
            }
            case 18: {
                std::string text;
                in.ReadStringUTF32(text, width);
                break;
            }
            case 19: {
                std::vector<uint8_t> bytes;
                in.ReadArray(bytes, width);
                break;
            }
            case 20: {
                std::vector<std::string> texts;
                in.SerializeBaseArray(texts);
                break;
            }
            case 21: {
                std::map<std::string, int32_t> map;
                in.SerializeDictionary(map, [](CSerialize& ar, std::string& key, int32_t& value) {
                    ar.ReadWriteValue(key), ar.ReadWriteValue(value);
                });
                break;
            }
            case 22: {
                UISpriteInfo record;
                in.SetVersion(width);
                record.Serailize(in);
                break;
            }
            case 23:
                in.Stream().Seek(width * 5, CSerialzieStream::Origin::Begin);
                break;
            case 24:
                in.Stream().Seek(width * 5, CSerialzieStream::Origin::Current);
                break;
            case 25:
                in.Stream().Seek(width * 5, CSerialzieStream::Origin::End);
                break;
            case 26:
                in.Stream().SetLength(width * 5);
                break;
        }
    }
    return 0;
}
