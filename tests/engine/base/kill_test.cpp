/*
 * Checks that files stay whole when their writer is killed at any moment or when several threads
 * write at once. A child process writes one number at both ends of each file without pause; the
 * parent reads along, kills it and compares the two ends. Each round goes on from the number the
 * last one saved, so progress can be checked as well. The second test lets three threads replace
 * one file while it is read.
 */
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <ctime>
#include <thread>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/preferences.h"
#include "support/temporary_folder.h"

namespace engine {

/// Writes without end, each time the same number everywhere.
[[noreturn]] static void WriteUntilKilled(const std::string& folder) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // a failed test leaves no process behind
    Preferences store;
    store.Open(folder + "/preferences.json");
    // Counting goes on from the stored number, so that each round ends above the one before.
    for (int number = store.Int("first") + 1;; ++number) {
        store.Set("first", number);
        for (int i = 0; i < 50; ++i) store.Set(Print("text {}", i), std::string(size_t(number % 997), 'x'));
        store.Set("last", number);
        // Each third number is saved with Save and the others with SaveChanges, so a kill can hit
        // either way of writing.
        number % 3 ? store.SaveChanges() : void(store.Save());
        // The length changes from 0 to 120000 dots, so a mix of an old and a new file would show
        // different numbers at its ends.
        WriteFile(folder + "/list", Print("{} {} {}", number, std::string(size_t(number % 7) * 20000, '.'), number),
                  number % 5 == 0);
    }
}

TEST(Killed, FilesArePreservedWhole) {
    TemporaryFolder folder;
    const std::string file = folder.path + "/preferences.json";
    Preferences store;
    int reached = 0;
    for (int round = 0; round < 100; ++round) {
        pid_t writer = fork();
        ASSERT_GE(writer, 0);
        // The child never returns from this call, so it can't run on into the test's own code.
        if (writer == 0) WriteUntilKilled(folder.path);
        // A reader finds a whole file meanwhile, too.
        for (int i = 0; i < 20000 && (store.Open(file), store.Int("first") <= reached); ++i) {
            ASSERT_EQ(store.Int("last"), store.Int("first"));
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        // The delay runs from 0 to 2999 microseconds and differs between rounds, for example 0,
        // 271 and 542, so the kills fall on different points of the writing.
        std::this_thread::sleep_for(std::chrono::microseconds(round * 271 % 3000));
        kill(writer, SIGKILL);
        int status = 0;
        ASSERT_EQ(waitpid(writer, &status, 0), writer);
        // The child must have ended by this signal and not by a crash of its own.
        ASSERT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL);

        store.Open(file);
        int now = store.Int("first");
        ASSERT_EQ(store.Int("last"), now);
        ASSERT_GT(now, reached);
        reached = now;
        ASSERT_EQ(store.Text("text 49").size(), size_t(now % 997));
        // The list may not exist yet if the first kill came before it was written.
        if (auto list = ReadFile(folder.path + "/list")) {
            std::string number = list->substr(0, list->find(' '));
            ASSERT_TRUE(list->ends_with(" " + number)) << list->size();
        }
        // At most one remainder for each file, and the next write uses it up.
        ASSERT_LE(ListFiles(folder.path).size(), 4u);
    }
    store.Set("first", 0);
    EXPECT_TRUE(store.Save() && WriteFile(folder.path + "/list", ""));
    EXPECT_EQ(ListFiles(folder.path), (std::vector<std::string>{"list", "preferences.json"}));
}

TEST(Files, TwoWritersOfOneFileLeaveOneOfTheirContents) {
    TemporaryFolder folder;
    std::string path = folder.path + "/shared";
    WriteFile(path, "");
    std::vector<std::thread> writers;
    for (char c : {'a', 'b', 'c'}) {
        writers.emplace_back([&path, c] {
            // Each text is a single letter repeated, 1 to 29901 times, so a second letter in what
            // is read would mean that two writes were mixed.
            for (size_t i = 0; i < 300; ++i) EXPECT_TRUE(WriteFile(path, std::string(1 + i * 100, c), false));
        });
    }
    for (int i = 0; i < 300; ++i) {
        std::string text = ReadFile(path).value_or("?");
        EXPECT_EQ(text.find_first_not_of(text.empty() ? 'a' : text[0]), std::string::npos);
    }
    for (auto& writer : writers) writer.join();
    EXPECT_EQ(ListFiles(folder.path), std::vector<std::string>{"shared"});
}
}  // namespace engine
