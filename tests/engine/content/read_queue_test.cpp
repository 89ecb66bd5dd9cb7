/*
 * Checks how reads pass from a worker thread to the thread that owns the queue. Start hands work
 * to a worker, Collect makes finished reads visible, and asking for a value early either runs the
 * read on the spot or hurries it along. SlowRead holds a read open through atomic flags, so the
 * tests choose the moment to look.
 */
#include "engine/content/read_queue.h"

#include <gmock/gmock.h>

#include "engine/content/content_files.h"

namespace engine {
namespace {
/// A read whose end the test decides.
struct SlowRead {
    std::atomic<bool> go = false, begun = false, ended = false;
    auto Work() {
        // The work keeps a pointer to its SlowRead, so that must outlive the read; the tests
        // declare it before the queue, which is destroyed first. Besides `go`, a dropped read
        // (stop) or a waiting caller (hurry) ends the loop.
        return [this](int& value, ReadJob& job) {
            begun = true;
            job.progress.total = 10, job.progress.done = 4;
            while (!go && !job.progress.stop && !job.progress.hurry) std::this_thread::yield();
            value = 7;
            ended = true;
        };
    }
};
void WaitUntil(std::atomic<bool>& flag) {
    while (!flag) std::this_thread::yield();
}
}  // namespace

TEST(ReadQueue, ReadsArriveWhenCollected) {
    SlowRead slow;
    ReadQueue queue(1);
    auto read = queue.Start<int>(slow.Work());
    // `begun` is set before the progress, so seeing it isn't enough: the next line waits for the
    // numbers, 4 of 10, as well.
    WaitUntil(slow.begun);
    while (read.Progress() == 0) std::this_thread::yield();
    EXPECT_NEAR(read.Progress(), 0.4f, 0.001f);
    EXPECT_EQ(queue.Unfinished(), 1u);
    slow.go = true;
    WaitUntil(slow.ended);
    EXPECT_FALSE(read.Done()) << "only a frame's Collect makes it done";
    while (queue.Collect() == 0) std::this_thread::yield();
    EXPECT_TRUE(read.Done());
    EXPECT_EQ(read.Progress(), 1);
    EXPECT_EQ(read.Value(), 7);
    EXPECT_EQ(queue.Unfinished(), 0u);
}

TEST(ReadQueue, FinishNowHelpsOrWaits) {
    SlowRead running, waiting;
    ReadQueue queue(1);
    auto first = queue.Start<int>(running.Work());
    auto second = queue.Start<int>(waiting.Work());
    WaitUntil(running.begun);
    // Nobody sets `go` for either read, so both values arrive only because asking for them hurries
    // the work.
    EXPECT_EQ(second.Value(), 7) << "its only thread is busy: the caller reads";
    EXPECT_FALSE(running.ended);
    EXPECT_EQ(first.Value(), 7);
}

TEST(ReadQueue, DroppedReadsEndAndAreFreedByTheMainThread) {
    SlowRead slow;
    auto held = std::make_shared<int>(1);
    std::weak_ptr<int> watch = held;
    ReadQueue queue(1);
    {
        auto read = queue.Start<int>(
            [work = slow.Work(), held = std::move(held)](int& value, ReadJob& job) mutable { work(value, job); });
        // Handles are destroyed in reverse order, so this one is dropped before the stop of `read`
        // frees the only thread.
        auto never = queue.Start<int>([](int&, ReadJob&) { ADD_FAILURE() << "a dropped read must not begin"; });
        WaitUntil(slow.begun);
    }
    WaitUntil(slow.ended);
    EXPECT_EQ(queue.Unfinished(), 0u);
    // The captured pointer shows when the work itself is freed: not on the worker at its end, but
    // in a later Collect, which doesn't count dropped reads.
    EXPECT_FALSE(watch.expired());
    while (!watch.expired()) EXPECT_EQ(queue.Collect(), 0u);
}

TEST(ReadQueue, OpensBundlesAndReportsFaults) {
    TestFolder folder;
    std::string error;
    BundleWriter writer;
    writer.Add("a", "a.txt", "text", BytesOf("hello"));
    ASSERT_TRUE(writer.Write(folder / "a.bundle", error));
    ReadQueue queue;
    auto open = queue.Open(folder / "a.bundle"), missing = queue.Open(folder / "b.bundle");
    auto bundle = open.Value();
    ASSERT_TRUE(bundle) << open.Error();
    EXPECT_EQ(queue.Read(bundle, *bundle->Find("a")).Value().Text(), "hello");
    EXPECT_FALSE(missing.Value());
    EXPECT_THAT(missing.Error(), testing::HasSubstr("b.bundle can't be opened"));
    auto throws = queue.Start<int>([](int&, ReadJob&) { throw std::runtime_error("broken"); });
    // The exception doesn't leave the read; its text ends up in Error.
    throws.Finish();
    EXPECT_THAT(throws.Error(), testing::HasSubstr("broken"));
}
}  // namespace engine
