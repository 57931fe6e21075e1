#include "platform/handle_table.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

using platform::HandleTable;

TEST(HandleTable, NumbersAreNeverZeroNorReusedSoon) {
    HandleTable<int> table(0xFFFFFFFF);
    std::uint32_t last = table.add(std::make_shared<int>(1));
    std::uint32_t wrapped = table.add(std::make_shared<int>(2));
    EXPECT_EQ(last, 0xFFFFFFFFu);
    EXPECT_EQ(wrapped, 1u);

    table.remove(wrapped);
    EXPECT_NE(table.add(std::make_shared<int>(3)), wrapped);
    EXPECT_EQ(table.find(wrapped), nullptr);
    EXPECT_EQ(table.find(0), nullptr);
    EXPECT_EQ(*table.find(last), 1);
}

TEST(HandleTable, AnObjectOutlivesItsHandleWhileACallHoldsIt) {
    HandleTable<std::atomic<int>> table;
    std::uint32_t handle = table.add(std::make_shared<std::atomic<int>>(0));
    auto call = table.find(handle);
    std::thread closer([&] { table.remove(handle); });
    closer.join();
    EXPECT_EQ(++*call, 1);
    EXPECT_EQ(table.remove(handle), nullptr);
}
