#include "tools/archive/text_archive.h"

#include <map>

#include "engine/base/log.h"
#include "tools/archive/sprite_info.h"

/// The first quarter of the input says what is read, the rest is the archive. What was read is written and read again,
/// and from then on it has to stay the same: the first writing may lose blanks.
template <class T>
static void ThereAndBack(SerializeText& in) {
    T value{};
    in.ReadWriteValue("a", value);
    std::string before;
    for (int round = 0; round < 3; ++round) {
        SerializeText out(SerializeType::write);
        out.Write("a", value);
        out.Write("after", int32_t(77));
        const std::string text(out.GetBuffer());
        ENSURE(round < 2 || text == before, "\"{}\" became \"{}\"", before, text);
        before = text;
        SerializeText again(SerializeType::read, std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()));
        again.Read("a", value);
        int32_t after = 0;
        again.Read("after", after);
        ENSURE(after == 77, "\"{}\" took the next line with it", text);
    }
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const size_t part = size / 4;
    SerializeText in(SerializeType::read, std::span(data + part, size - part));
    for (size_t i = 0; i < part && i < 64; ++i) switch (data[i] % 15) {
            case 0:
                ThereAndBack<bool>(in);
                break;
            case 1:
                ThereAndBack<uint8_t>(in);
                break;
            case 2:
                ThereAndBack<int16_t>(in);
                break;
            case 3:
                ThereAndBack<int32_t>(in);
                break;
            case 4:
                ThereAndBack<float>(in);
                break;
            case 5:
                ThereAndBack<double>(in);
                break;
            case 6:
                ThereAndBack<std::string>(in);
                break;
            case 7:
                ThereAndBack<engine::vec3>(in);
                break;
            case 8:
                ThereAndBack<engine::quat>(in);
                break;
            case 9:
                ThereAndBack<engine::Rect>(in);
                break;
            case 10:
                ThereAndBack<std::vector<int32_t>>(in);
                break;
            case 11:
                ThereAndBack<std::vector<std::string>>(in);
                break;
            case 12: {
                std::vector<std::string> texts;
                in.SerializeArray("list", texts, "key");
                break;
            }
            case 13: {
                std::map<std::string, int32_t> map;
                in.SerializeDictionary("map", map, [](SerializeText& ar, std::string& key, int32_t& value) {
                    ar.ReadWriteValue("key", key), ar.ReadWriteValue("value", value);
                });
                break;
            }
            case 14: {
                UISpriteInfo record;
                in.SetVersion(1);
                record.SerializeToTxt(in);
                break;
            }
        }
    return 0;
}
