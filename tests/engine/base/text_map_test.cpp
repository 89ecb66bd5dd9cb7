/*
 * Compares TextMap with std::map over a long random run and checks that values keep their address.
 * The fixed seed makes a failure repeat.
 */
#include "engine/base/text_map.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

using engine::TextMap;

TEST(TextMap, AnswersAsAnOrderedMapWhateverComesAndGoes) {
    std::mt19937 chance(7);
    TextMap<int> map;
    std::map<std::string, int> expected;
    for (int step = 0; step < 20000; ++step) {
        // Short and long names, alike at their beginning or end, one of them empty.
        int number = int(chance() % 300);
        // For example, 41 gives one a, then 41, then 16 times b, and 0 gives the empty name. With
        // 300 names in 20000 steps, each is likely to be set, erased and set again many times.
        std::string name =
            std::string(number % 20, 'a') + (number ? std::to_string(number) : "") + std::string(number % 3 * 8, 'b');
        switch (chance() % 3) {
            case 0:
                map[name] = expected[name] = step;
                break;
            case 1:
                map.Erase(name), expected.erase(name);
                break;
            default: {
                int* found = map.Find(name);
                ASSERT_EQ(found != nullptr, expected.contains(name)) << name;
                if (found) {
                    ASSERT_EQ(*found, expected[name]) << name;
                }
            }
        }
        // The size is compared after each step, so a Find that added a missing name would show at
        // once.
        ASSERT_EQ(map.Size(), expected.size());
    }
}

TEST(TextMap, AValueStaysWhereItIsWhileOthersComeAndGo) {
    TextMap<std::string> map;
    // The reference is held while 1000 names are added and erased, so growing the map must not
    // move its values.
    std::string& kept = map["kept"];
    kept = "here";
    for (int i = 0; i < 1000; ++i) map[std::to_string(i)] = "other";
    for (int i = 0; i < 1000; ++i) map.Erase(std::to_string(i));
    EXPECT_EQ(map.Find("kept"), &kept);
    EXPECT_EQ(kept, "here");
}
