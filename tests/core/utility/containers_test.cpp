/*
 * Pins down the edges of three small helpers: a text buffer of fixed capacity, a reference counter
 * and removal from an array by swapping. The tests are independent of each other and share no
 * state. They look mostly at limits, such as the longest number that fits or a count that drops
 * below zero.
 */
#include <gtest/gtest.h>

#include "core/utility/native_array_ex.h"
#include "core/utility/reference_count.h"
#include "core/utility/speed_string.h"

TEST(SpeedString, NumbersWithinTheCapacity) {
    // INT32_MIN is the longest value, ten digits and a sign, and fills the capacity of 11 exactly.
    for (auto& [value, text] : std::initializer_list<std::pair<int32_t, const char*>>{{0, "0"},
                                                                                      {-7, "-7"},
                                                                                      {10, "10"},
                                                                                      {99, "99"},
                                                                                      {100, "100"},
                                                                                      {INT32_MAX, "2147483647"},
                                                                                      {INT32_MIN, "-2147483648"}}) {
        SpeedString label(11);
        label.Append(value);
        EXPECT_EQ(label.Text(), text);
        label.Clear();
        EXPECT_EQ(label.Text(), "");
    }
    SpeedString label(4);
    label.Append("12");
    // Two of four places are taken and 345 needs three. The failed call must leave the text alone,
    // so -5 still fits behind "12".
    EXPECT_THROW(label.Append(345), std::out_of_range);
    label.Append(-5);
    EXPECT_EQ(label.Text(), "12-5");
    label.Clear();
    // Capacity counts UTF-16 units: one for the first character, two for the emoji and one for 7
    // make four, so nothing more fits.
    label.Append("剩😀");
    label.Append(7);
    EXPECT_THROW(label.Append("秒"), std::out_of_range);
    EXPECT_EQ(label.Text(), "剩😀7");
    char buffer[3] = {};
    // Written from index 1, the digits take places 1 and 2 of the three. From index 2 the second
    // digit would fall outside.
    EXPECT_EQ(SpeedString::ToCharArray(42, buffer, 1), 2);
    EXPECT_THROW(SpeedString::ToCharArray(42, buffer, 2), std::out_of_range);
}

TEST(ReferenceCount, CountsBelowZero) {
    ZQ::Utility::ReferenceCount<int> a(5);
    ZQ::Utility::ReferenceCount<const char*> b("x");
    a.DecRef();
    EXPECT_FALSE(a.HasRef());
    a.DecRef();
    // Copy takes over the count, here 1 - 2 = -1, and leaves the object of b alone, so the two
    // types may differ.
    b.Copy(a);
    EXPECT_EQ(b.refCount, -1);
    EXPECT_STREQ(b.refObj, "x");
}

TEST(NativeArrayEx, GrowsAndClosesHoles) {
    std::vector<int> array{1, 2, 3, 4};
    // The last argument is the number of live elements. Index 2 is already the last of three and
    // index 3 lies beyond them, so nothing moves and the answer is false.
    EXPECT_FALSE(Framework::NativeArrayEx::RemoveAtSwapBack(array, 2, 3));
    EXPECT_FALSE(Framework::NativeArrayEx::RemoveAtSwapBack(array, 3, 3));
    // The last live element, 3 at index 2, is copied over index 0. The vector keeps its length,
    // and Resize then appends zeros.
    EXPECT_TRUE(Framework::NativeArrayEx::RemoveAtSwapBack(array, 0, 3));
    Framework::NativeArrayEx::Resize(array, 6);
    EXPECT_EQ(array, (std::vector<int>{3, 2, 3, 4, 0, 0}));
}
