#include "foundation/containers/shared_table.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <memory>
#include <stdexcept>
#include <thread>
#include <vector>

#include "foundation/containers/list_table.h"

using table::tree::TPROTECTEDTREE;

namespace {

struct Holder {
    int id = 0;
    int sum = 0; // the sum of the numbers in the list
    table::linlist::TLINTABLE<int> numbers{};
    int key() const { return id; }

    void add(int number) {
        numbers.Add(number);
        sum += number;
    }
    bool is_whole() const {
        int found = 0;
        for (const int number : numbers) found += number;
        return found == sum;
    }
};

} // namespace

TEST(ProtectedTree, ThreadsLoseNoChange) {
    constexpr int writers = 8, rounds = 300, common = -1;
    TPROTECTEDTREE<Holder> tree;
    tree.Insert({.id = common});
    std::atomic<int> at_work = writers, removed = 0, torn = 0;

    std::vector<std::jthread> threads;
    for (int writer = 0; writer < writers; ++writer) {
        threads.emplace_back([&, writer] {
            for (int round = 0; round < rounds; ++round) {
                const int own = writer * rounds + round;
                tree.Insert({.id = own});
                tree.Iterate([&](Holder& holder) {
                    if (holder.id == own || holder.id == common) holder.add(1);
                });
                // Two threads try to remove the same element. Only one of them may succeed.
                if (round % 2 == 1) {
                    for (const int other : {own, (own + rounds) % (writers * rounds)})
                        removed += tree.Remove(other).has_value();
                }
            }
            --at_work;
        });
    }
    for (int walker = 0; walker < 2; ++walker) {
        threads.emplace_back([&] {
            while (at_work > 0) {
                tree.Iterate([&](const Holder& holder) { torn += !holder.is_whole(); });
                std::this_thread::yield();
            }
        });
    }
    threads.clear();

    EXPECT_EQ(torn, 0);
    EXPECT_EQ(tree.Find(common)->sum, writers * rounds);
    EXPECT_EQ(tree.Find(common)->numbers.Count(), std::size_t{writers * rounds});
    EXPECT_EQ(tree.Count(), static_cast<std::size_t>(1 + writers * rounds - removed));
}

TEST(ProtectedTree, AWalkMayAskAndItsFailureFreesTheLock) {
    TPROTECTEDTREE<Holder> tree;
    tree.Insert({.id = 1});
    EXPECT_THROW(tree.Iterate([&](Holder& holder) {
        holder.sum = static_cast<int>(tree.Count()) + tree.Find(1)->id;
        throw std::runtime_error("visit");
    }),
                 std::runtime_error);
    int sum = 0;
    std::jthread([&] { tree.Iterate([&](Holder& holder) { sum = holder.sum; }); }).join();
    EXPECT_EQ(sum, 2);
}

// The destructor of an element's content may take other locks, so it must not run while the table's lock is held.
TEST(ProtectedTree, ElementsEndOutsideTheLock) {
    struct Guarded {
        std::shared_ptr<void> detail;
        int key() const { return 1; }
    };
    TPROTECTEDTREE<Guarded> tree;
    int ended = 0;
    const auto detail = [&] {
        return std::shared_ptr<void>(&tree, [&](void*) {
            std::jthread([&] { tree.Count(); }).join(); // would wait forever if this thread held the lock
            ++ended;
        });
    };
    tree.Insert({detail()});
    tree.Insert({detail()});
    EXPECT_EQ(ended, 1);
    tree.Remove(1);
    EXPECT_EQ(ended, 2);
    tree.Insert({detail()});
    tree.Clear();
    EXPECT_EQ(ended, 3);
    EXPECT_TRUE(tree.Is_Empty());
}
