/*
 * Pins down what the binary and the text archive write, what they make of damaged input, and how
 * the containers behave at their edges. Expected bytes and lines are spelled out in full, so a
 * change of format fails here before it spoils existing files. Values are read back in the order
 * they were written. The last archive test feeds both readers random bytes for a set time, with
 * Lamp's list among the targets.
 */
#include <gmock/gmock.h>

#include <map>
#include <memory>

#include "engine/base/bytes.h"
#include "engine/base/files.h"
#include "engine/base/random.h"
#include "engine/base/text.h"
#include "support/temporary_folder.h"
#include "tools/archive/binary_archive.h"
#include "tools/archive/sprite_info.h"
#include "tools/archive/text_archive.h"
#include "tools/containers.h"

/// Both archives, byte for byte and against damage; and the tools' containers.
namespace {
using engine::BytesOf;
using engine::vec3;

// Two lowercase digits for each byte, the upper half first: 0xc3 becomes "c3".
std::string Hex(const CSerialize& archive) {
    std::string text;
    for (uint8_t byte : archive.Written())
        text += engine::Print("{}{}", "0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]);
    return text;
}
template <class T>
std::string Hex(const T& value) {
    // A new archive for each value, so nothing from an earlier one gets into the result and the
    // pieces can be joined with +.
    CSerialize archive(SerializeType::write);
    archive.Write(value);
    // Both overloads fit here. The one that is no template wins, so this doesn't call itself.
    return Hex(archive);
}

TEST(BinaryArchive, WritesTheFormat) {
    // The fourth component is written first, then the other three in order.
    EXPECT_EQ(Hex(Color32{1, 2, 3, 4}), "04010203");
    // Numbers go lowest byte first. The third and fourth are sums, not width and height: 1 + 3 = 4
    // (0x40800000) and 2 + 4 = 6 (0x40c00000).
    EXPECT_EQ(Hex(engine::Rect{1, 2, 3, 4}),
              "0000803f"
              "00000040"
              "00008040"
              "0000c040")
        << "its four edges";
    EXPECT_EQ(Hex(std::string()), "00000000");
    // The length counts bytes, not letters: this one letter is c3 a4 in UTF-8, so 2.
    EXPECT_EQ(Hex(std::string("ä")), "02000000c3a4");
    EXPECT_EQ(Hex(std::vector<int32_t>{-1}), "01000000ffffffff");
    // One byte for the bool, two for -2 (0xfffe, low byte first), eight for the last.
    EXPECT_EQ(Hex(true) + Hex(int16_t(-2)) + Hex(uint64_t(1)), "01feff0100000000000000");
    CSerialize archive(SerializeType::write);
    std::string letter = "é";
    // Fields of a fixed width carry no length. "ab" is filled up with zeros to 4 bytes, the letter
    // takes four bytes and an empty place follows to make 2, and the array stops after 2 of its 3
    // bytes.
    archive.WriteStringUTF8("ab", 4), archive.ReadWriteStringUTF32(letter, 2), archive.WriteArray({7, 8, 9}, 2);
    EXPECT_EQ(Hex(archive),
              "61620000"
              "e900000000000000"
              "0708");
}

TEST(BinaryArchive, DamageIsReadAsTold) {
    // The first four bytes read as a length of -1. Three more are left for the reads after it.
    const uint8_t bytes[] = {0xff, 0xff, 0xff, 0xff, 5, 6, 7};
    CSerialize archive(SerializeType::read, bytes);
    EXPECT_EQ(archive.ReadString("instead"), "instead") << "a negative length";
    int32_t whole = 9;
    // A read that finds too few bytes must change neither the value nor the position, or the 5
    // would be lost for the next line.
    archive.Read(whole);
    EXPECT_EQ(whole, 9) << "three bytes are no number";
    EXPECT_EQ(archive.ReadByte(), 5) << "and stay there";
    std::vector<uint8_t> field;
    // Only 6 and 7 are left, and zeros make up the width of 4.
    archive.ReadArray(field, 4);
    EXPECT_EQ(field, (std::vector<uint8_t>{6, 7, 0, 0})) << "as wide as asked for";
    std::string text;
    archive.ReadStringUTF8(text, 100);
    // With nothing left, the argument comes back as the answer.
    EXPECT_EQ(archive.ReadByte(1), 1) << "past the end for good";

    // Each count promises far more than the one number behind it, or is negative. Both ways of
    // reading must then empty the list, which is why it starts with an entry.
    for (int32_t count : {1048577, -5, 0x7fffffff}) {
        CSerialize list(SerializeType::write);
        list.Write(count), list.Write(1);
        CSerialize from(SerializeType::read, list.Written());
        std::vector<int32_t> numbers{1};
        from.SerializeBaseArray(numbers);
        EXPECT_TRUE(numbers.empty()) << count;
        from.ResetStream(SerializeType::read, list.Written());
        numbers = {1}, from.Read(numbers);
        EXPECT_TRUE(numbers.empty()) << count;
    }
}

TEST(BinaryArchive, GrowsAndSeeks) {
    CSerialzieStream stream;
    stream.Reset(SerializeType::write);
    std::string data(5000, 'x');
    stream.Write(data.data(), 1);
    EXPECT_EQ(stream.Capacity(), 4096);
    // 1 + 4095 bytes fill the 4096 exactly. The ten after them force the growth to three times
    // that.
    stream.Write(data.data(), 4095), stream.Write(data.data(), 10);
    EXPECT_EQ(stream.Capacity(), 12288);
    // 4106 bytes are written, and 10 back from the end is 4096. A place before the beginning is
    // held at 0 instead.
    EXPECT_EQ(stream.Seek(10, CSerialzieStream::Origin::End), 4096) << "counted backwards";
    EXPECT_EQ(stream.Seek(-5, CSerialzieStream::Origin::Begin), 0);
}

struct Lamp : ISerializable {
    std::string name;
    std::vector<float> lights;
    std::map<std::string, int32_t> prices;
    std::unique_ptr<Lamp> next;
    // One method serves both directions, so the order of the fields here is the order in the file.
    void Serialize(CSerialize& ar) override {
        ar.ReadWriteValue(name), ar.ReadWriteValue(lights);
        ar.SerializeDictionary(prices, [](CSerialize& to, std::string& key, int32_t& value) {
            to.ReadWriteValue(key), to.ReadWriteValue(value);
        });
        // When writing, this tells whether another lamp follows. When reading, the file's value
        // replaces it, and the branch goes by that. The false of the last lamp ends the recursion.
        bool more = next != nullptr;
        ar.ReadWriteValue(more);
        if (more) ar.ReadWriteValue(next);
    }
};
TEST(BinaryArchive, RecordsGoToFilesAndBack) {
    TemporaryFolder folder;
    std::string path = folder.path + "/lamps";
    Lamp lamp, read;
    lamp.name = "灯", lamp.lights = {1, 2.5f}, lamp.prices = {{"oil", 3}};
    lamp.next = std::make_unique<Lamp>(), lamp.next->name = "second";
    {
        CSerialize archive(SerializeType::write, path);
        archive.ReadWriteValue(lamp);
        // The 7 comes after this flush, so it reaches the file only as the archive is destroyed.
        // The block makes that happen before the reading starts.
        archive.Flush();
        archive.Write(int32_t(7));
    }
    CSerialize archive(SerializeType::read, path);
    archive.ReadWriteValue(read);
    EXPECT_EQ(read.name, "灯");
    EXPECT_EQ(read.lights, lamp.lights);
    EXPECT_EQ(read.prices, lamp.prices);
    ASSERT_TRUE(read.next);
    EXPECT_EQ(read.next->name, "second");
    EXPECT_EQ(archive.ReadInt32(), 7) << "added by the second flush";

    // A folder now stands where the file should go, so the flush can't write, and the four bytes
    // must stay in the buffer.
    engine::MakeFolders(folder.path + "/taken/x");
    CSerialize failing(SerializeType::write, folder.path + "/taken");
    failing.Write(int32_t(1));
    failing.Flush();
    EXPECT_EQ(failing.GetBufferSize(), 4) << "kept for another try";
}

TEST(TextArchive, LinesAreForPeople) {
    SerializeText archive(SerializeType::write);
    archive.Write("pos", vec3(1, 2.5f, -3)), archive.Write("turn", engine::quat(1, 0, 0, 0.5f));
    archive.Write("text", std::string("a;b,c http://x  ")), archive.Write("list", std::vector<int32_t>{1, 2, 3});
    archive.Write("none", std::vector<int32_t>{}), archive.Write("on", true), archive.Write("far", 1e7f);
    archive.Write("near", 0.00001), archive.Write("names", std::vector<std::string>{" a,b", "c\n"});
    // The quaternion is built with w first but written x, y, z, w, and ends in a semicolon.
    // Separators within a text get a backslash, as do a blank at its start, a line break, and the
    // second slash of "//", which would otherwise begin a comment.
    EXPECT_EQ(archive.GetBuffer(),
              "pos:1,2.5,-3\r\nturn:0,0,0.5,1;\r\ntext:a\\;b\\,c http:/\\/x  \r\nlist:1,2,3\r\nnone:\r\non:True\r\n"
              "far:1E+07\r\nnear:1E-05\r\nnames:\\ a\\,b,c\\\n\r\n");
    SerializeText back(SerializeType::read, BytesOf(archive.GetBuffer()));
    vec3 place;
    engine::quat turn;
    std::string text;
    // `none` starts with an entry, so that a list read as empty can be told from one never
    // touched.
    std::vector<int32_t> list, none{1};
    bool on = false;
    float far = 0;
    double near = 0;
    std::vector<std::string> names;
    back.Read("", place), back.Read("", turn), back.Read("", text), back.Read("", list), back.Read("", none);
    back.Read("", on), back.Read("", far), back.Read("", near), back.Read("", names);
    EXPECT_EQ(place, vec3(1, 2.5f, -3));
    EXPECT_EQ(turn, engine::quat(1, 0, 0, 0.5f));
    // The blanks at the end were written without a backslash and are cut off. The escaped one at
    // the start of " a,b" survives.
    EXPECT_EQ(text, "a;b,c http://x");
    EXPECT_THAT(list, testing::ElementsAre(1, 2, 3));
    EXPECT_THAT(none, testing::IsEmpty());
    EXPECT_TRUE(on);
    EXPECT_EQ(far, 1e7f);
    EXPECT_EQ(near, 0.00001);
    EXPECT_THAT(names, testing::ElementsAre(" a,b", "c\n"));
}

TEST(TextArchive, ReadsWhatPeopleWrite) {
    // `value` is the text expected for the first entry, `next` the number expected for the one
    // after it, which shows whether the reader stopped in the right place. In "a:5 // note\n6" the
    // comment goes together with its line break, so the value runs on to "5 6".
    struct {
        const char *file, *value;
        int32_t next;
    } cases[] = {{"a:  7  \nb:1", "7", 1},
                 {"a:1 2\r\nb:1", "1 2", 1},
                 {"a:\t5\rb:1", "5", 1},
                 {"a:,,5\nb:1", "5", 1},
                 {"a:5 // note\n6\nb:1", "5 6", 1},
                 {"// a comment\na:5\nb:x1", "5", 0},
                 {"a:\\\t\\//\nb:1", "\t//", 1},
                 {"a:x\\", "x", 0}};
    for (auto& each : cases) {
        SerializeText archive(SerializeType::read, BytesOf(each.file));
        std::string value;
        // Not 0, since the cases with "x1" and with nothing left must set it to 0 rather than
        // leave it alone.
        int32_t next = 5;
        archive.Read("", value), archive.Read("", next);
        EXPECT_EQ(value, each.value) << each.file;
        EXPECT_EQ(next, each.next) << each.file;
    }
}

TEST(Archives, SpritesInBoth) {
    UISpriteInfo sprite, read;
    sprite.name = "bag", sprite.paddingLeft = 0.5f, sprite.m_nAtlasID = 4;
    CSerialize old(SerializeType::write), now(SerializeType::write);
    // The version is set before anything is written. Version 1 adds eight bytes to the record. The
    // 3 stands for the letters of "bag".
    now.SetVersion(1);
    sprite.Serailize(old), sprite.Serailize(now);
    EXPECT_EQ(old.GetBufferSize(), 57 + 3);
    EXPECT_EQ(now.GetBufferSize(), 57 + 3 + 8);
    SerializeText text(SerializeType::write);
    text.SetVersion(1);
    sprite.SerializeToTxt(text);
    EXPECT_EQ(text.GetBuffer(),
              "name:bag\r\nouter:0,0,1,1\r\ninner:0,0,1,1\r\nrotated:False\r\npaddingLeft:0.5\r\npaddingRight:0\r\n"
              "paddingTop:0\r\npaddingBottom:0\r\nAtlasName:\r\nNameID:0\r\nAtlasID:4\r\n");
    SerializeText from(SerializeType::read, BytesOf(text.GetBuffer()));
    from.SetVersion(1);
    read.SerializeToTxt(from);
    EXPECT_EQ(read, sprite);
}

/// Random and damaged bytes: no crash, no memory beyond a few times the file's. ARCHIVE_SECONDS makes it longer.
TEST(Archives, SurviveAnyBytes) {
    // A fixed seed gives the same bytes in the same order every time, so a failure comes back.
    // Only the number of runs depends on the clock.
    engine::Random random(7);
    double seconds = std::getenv("ARCHIVE_SECONDS") ? std::atof(std::getenv("ARCHIVE_SECONDS")) : 0.3;
    auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    int runs = 0;
    for (; std::chrono::steady_clock::now() < end; ++runs) {
        std::vector<uint8_t> bytes(size_t(random.Int(0, 400)));
        // Mostly signs that mean something to the text format, and two bytes that make no valid
        // UTF-8. sizeof counts the closing zero as well, so zero bytes turn up too.
        static const char letters[] = "0123456789:,;\\/\r\n\t -.eE\xff\xc3";
        // Odd runs try the text archive, even ones the binary one.
        bool lines = runs % 2;
        // In the binary case about three bytes in four are below 4, so that lengths are often
        // small enough to be believed and the readers get past the first one.
        for (uint8_t& byte : bytes)
            byte = lines ? uint8_t(letters[random.Int(0, int(sizeof letters))])
                         : uint8_t(random.Int(0, 4) ? random.Int(0, 4) : random.Int(0, 256));
        if (lines) {
            SerializeText archive(SerializeType::read, bytes);
            while (archive.GetBufferSize() && random.Int(0, 40)) {
                std::string text;
                std::vector<int32_t> numbers;
                std::vector<std::string> texts;
                engine::Bounds box;
                double number;
                std::map<int32_t, float> map;
                archive.Read("", text), archive.Read("", numbers), archive.Read("", texts), archive.Read("", box);
                archive.Read("", number);
                ASSERT_LE(text.size() + numbers.size() + texts.size(), bytes.size() * 3);
            }
        } else {
            CSerialize archive(SerializeType::read, bytes);
            // A fixed number of rounds, because a read that fails may leave its bytes in place and
            // the archive would never run empty.
            for (int i = 0; i < 20; ++i) {
                std::string text;
                std::vector<std::string> texts;
                std::vector<vec3> places;
                std::vector<Color32> colours;
                std::vector<double> numbers;
                Lamp lamp;
                archive.ReadWriteValue(text), archive.ReadWriteValue(texts), archive.ReadWriteValue(places);
                archive.ReadWriteValue(colours), archive.ReadWriteValue(numbers);
                archive.ReadStringUTF32(text, random.Int(-2, 9)), archive.ReadStringUTF8(text, random.Int(-2, 9));
                if (archive.GetBufferSize() < int64_t(bytes.size())) archive.ReadWriteValue(lamp.lights);
                // Each element takes at least a byte of the input, so more elements than bytes
                // would mean that a false count was believed.
                ASSERT_LE(texts.size() + places.size() + colours.size() + numbers.size(), bytes.size());
            }
        }
    }
    std::printf("%d runs\n", runs);
}

TEST(Containers, KeepTheirPromises) {
    using Framework::BetterList, Framework::CMyArray;
    BetterList<const char*> list;
    for (int i = 0; i < 33; ++i) list.Add("x");
    EXPECT_EQ(list.buffer.size(), 64u);
    list.Clear();
    // The empty strings become null entries: a, null, b, null, c.
    for (const char* each : {"a", "", "b", "", "c"}) list.Add(*each ? each : nullptr);
    list.ClearNullItem();
    EXPECT_EQ(list.size, 3);
    // The places behind the last entry are cleared too, so no old pointer lingers there.
    EXPECT_EQ(list[3], nullptr);
    // Ten are asked for but two are there: it removes up to the end.
    list.RemoveAt(1, 10);
    EXPECT_EQ(list.size, 1);
    EXPECT_EQ(list[1], nullptr);

    CMyArray<int> array;
    array.push_back(3), array.push_back(1), array.push_front(2);
    // The answer tells whether anything moved: 2, 3, 1 has to be sorted, and the second call finds
    // it done. The third hands its -1 on to the comparison, which turns the order round.
    EXPECT_TRUE(array.Sort([](int a, int b) { return a - b; }));
    EXPECT_FALSE(array.Sort([](int a, int b) { return a - b; }));
    EXPECT_TRUE(array.Sort([](int a, int b, int sign) { return (a - b) * sign; }, -1));
    EXPECT_THAT(array.ToArray(), testing::ElementsAre(3, 2, 1));
    array.FastClear();
    // Setting index 3 of an emptied array makes it four long. The 3, 2, 1 from before must not
    // show up again in front of the 9.
    array.GrowSet(3, 9);
    EXPECT_THAT(array.ToArray(), testing::ElementsAre(0, 0, 0, 9)) << "nothing old shows in the gap";
    EXPECT_EQ(array.FindNextNull(0), 0);

    Framework::CThreadFastList<int> queue;
    // The second argument limits the length, so the fourth push is dropped.
    for (int i = 0; i < 4; ++i) queue.push_back(i, 3);
    Framework::CFastList<int> taken;
    queue.pop_list(taken);
    EXPECT_THAT(std::vector<int>(taken.begin(), taken.end()), testing::ElementsAre(0, 1, 2));
}
}  // namespace
