// Sources: src/tools/archive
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

constexpr void (*plain[])(SerializeText&) = {ThereAndBack<bool>,
                                             ThereAndBack<uint8_t>,
                                             ThereAndBack<int16_t>,
                                             ThereAndBack<int32_t>,
                                             ThereAndBack<float>,
                                             ThereAndBack<double>,
                                             ThereAndBack<std::string>,
                                             ThereAndBack<engine::vec3>,
                                             ThereAndBack<engine::quat>,
                                             ThereAndBack<engine::Rect>,
                                             ThereAndBack<std::vector<int32_t>>,
                                             ThereAndBack<std::vector<std::string>>};

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const size_t part = size / 4;
    SerializeText in(SerializeType::read, std::span(data + part, size - part));
    for (size_t i = 0; i < part && i < 64; ++i) {
        const unsigned what = data[i] % 15;
        if (what < std::size(plain)) plain[what](in);
        switch (what) {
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
    }
    return 0;
}
