/*
 * Stores values, opens the file again and checks that kinds, bytes and deletions come back.
 * Changes live in memory until SaveChanges or Save writes them. The second test counts warnings
 * through a log listener, since a bad file should be reported once and never stop the program from
 * using its values.
 */
#include "engine/base/preferences.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "support/temporary_folder.h"

namespace engine {

TEST(Preferences, OutliveTheProgramWithTheirKinds) {
    TemporaryFolder folder;
    std::string file = folder.path + "/new/preferences.json";
    float infinite = std::numeric_limits<float>::infinity();
    {
        Preferences store;
        store.Open(file);
        // Kinds are kept apart: the whole number 1 stored as a float is no Int later, so Int gives
        // its fallback of 7.
        store.Set("whole", 1.0f);
        store.Set("number", -5);
        // These bytes aren't valid UTF-8 and hold a zero, so the length has to be given.
        store.Set("bytes", std::string_view("\xFF\0\"", 3));
        store.Set("gone", "x");
        store.Set("infinite", infinite);
        store.SaveChanges();  // as at a frame's end; then the program is killed
        // The name was already written by SaveChanges, so the deletion has to be stored too, or
        // the old value would come back.
        store.Delete("gone");
        EXPECT_TRUE(store.Save());
        // Nothing saves after this, and the store's end doesn't do it either, so the value is
        // lost.
        store.Set("late", 1);
    }
    Preferences store;
    store.Open(file);
    EXPECT_EQ(store.Float("whole", 7), 1);
    EXPECT_EQ(store.Int("whole", 7), 7);
    EXPECT_EQ(store.Int("number"), -5);
    EXPECT_EQ(store.Text("number", "none"), "none");
    EXPECT_EQ(store.Text("bytes"), std::string("\xFF\0\"", 3));
    EXPECT_EQ(store.Float("infinite"), infinite);
    EXPECT_FALSE(store.Has("gone"));
    EXPECT_FALSE(store.Has("late"));
    store.DeleteAll();
    EXPECT_TRUE(store.Save());
    store.Open(file);
    EXPECT_FALSE(store.Has("number"));
}

TEST(Preferences, DamagedFileIsKeptAsideWithOneWarning) {
    TemporaryFolder folder;
    std::string file = folder.path + "/preferences.json", half = "{\"int\": {\"a\": 1, \"b";
    WriteFile(file, half);
    std::vector<std::string> lines;
    int id = AddLogListener([&](const LogLine& line) { lines.push_back(line.text); });
    Preferences store;
    // The text breaks off inside a name. The store starts empty, and the bytes are kept beside it
    // under another name before a save can replace them.
    store.Open(file);
    EXPECT_FALSE(store.Has("a"));
    store.Set("a", 2);
    EXPECT_TRUE(store.Save());
    EXPECT_EQ(ReadFile(file + ".damaged"), half);
    store.Open(file);
    EXPECT_EQ(store.Int("a"), 2);
    EXPECT_EQ(lines.size(), 1u);

    // A file that can't be written warns once, not in each frame.
    store.Open("/proc/none/preferences.json");
    // No folder can be made under /proc, so each save fails; the values still count in memory, and
    // the last one is 2.
    for (int i = 0; i < 3; ++i) store.Set("a", i), store.SaveChanges();
    EXPECT_FALSE(store.Save());
    EXPECT_EQ(store.Int("a"), 2);
    // One warning came from the damaged file and one from all the failed saves together.
    EXPECT_EQ(lines.size(), 2u);
    // The listener refers to the local lines, so it must go before they do.
    RemoveLogListener(id);
}
}  // namespace engine
