/*
 * Runs numbered pieces with several thread counts and checks that results don't depend on how the
 * work is split. Workers takes a count and a function of an index; ParallelStage puts such pieces
 * between a prepare and a finish step and runs its works by their order number.
 */
#include "engine/base/workers.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <stdexcept>

namespace engine {

TEST(Workers, DoEachPieceOnceAndGiveTheSameNumbersWithAnyNumberOfThreads) {
    std::vector<float> alone;
    for (int threads : {1, 2, 5}) {
        Workers workers(threads);
        for (int round = 0; round < 300; ++round) {
            // Counts start at 0 and stay below 401; round 57 gives 399 pieces, since 57 * 7 = 399.
            size_t count = size_t(round * 7 % 401);
            std::vector<int> calls(count);
            std::vector<float> values(count);
            workers.StayAwake(round % 3 == 0);
            workers.Each(count, size_t(round % 5), [&](size_t i) {
                // Plain increments suffice because an index belongs to one piece and the counts
                // are read after Each returns.
                ++calls[i];
                values[i] = std::sin(float(i)) / float(i + 1);
            });
            EXPECT_EQ(std::count(calls.begin(), calls.end(), 1), int64_t(count));
            if (round == 57) {
                if (threads == 1) alone = values;
                EXPECT_EQ(values, alone);
            }
        }
        workers.StayAwake(false);
    }
}

TEST(Workers, ThrowWhatAPieceThrewAndGoOn) {
    Workers workers(3);
    std::atomic<int> done = 0;
    auto piece = [&](size_t i) {
        ++done;
        if (i == 40) throw std::runtime_error("forty");
        workers.Each(3, 1, [&](size_t) { ++done; });  // inside a piece: a plain loop
    };
    EXPECT_THROW(workers.Each(100, 1, piece), std::runtime_error);
    done = 0;
    workers.Each(10, 1, piece);
    // Ten pieces count themselves and three inner ones: 10 * 4 = 40.
    EXPECT_EQ(done, 40);
}

TEST(ParallelStage, PreparesComputesAndFinishesInOrder) {
    ParallelStage stage;
    std::vector<int> order;
    std::vector<int> sums(500);
    auto work = [&](int number) {
        return ParallelStage::Work{.order = number,
                                   .prepare = [&, number] { return order.push_back(number), sums.size(); },
                                   .piece = [&, number](size_t i) { sums[i] = sums[i] * 2 + number; },
                                   .finish = [&, number] { order.push_back(-number); },
                                   .microseconds = 10};
    };
    stage.Add(work(2));
    int id = stage.Add(work(1));
    stage.Run();
    EXPECT_EQ(order, (std::vector{1, -1, 2, -2}));
    // Work 1 makes 0 * 2 + 1 = 1, then work 2 makes 1 * 2 + 2 = 4; the reverse order would give 5.
    EXPECT_EQ(sums, std::vector(500, 4));
    stage.Remove(id);
    stage.Run();
    EXPECT_EQ(order.size(), 6u);
}
}  // namespace engine
