// Reads small inputs that are costly to process, most of them with something repeated a thousand times. Their
// readers must end in time and must not take all memory.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>

#include "folders.h"
#include "patience.h"

namespace tests {

constexpr int thousand = 1000;

inline std::string times(int count, const std::function<std::string(int)>& make) {
    std::string all;
    for (int i = 0; i < count; ++i) all += make(i);
    return all;
}
inline std::string times(int count, std::string_view text) {
    return times(count, [&](int) { return std::string(text); });
}

// Returns the most memory that this process has had at once, since its start or the last call.
inline std::int64_t most_megabytes() {
    const std::string told = read_file("/proc/self/status");
    const std::int64_t kilobytes = std::atoll(told.c_str() + told.find("VmHWM:") + 6);
    write_file("/proc/self/clear_refs", "5");
    return kilobytes / 1024;
}

struct costly {
    const char* name;
    std::function<void()> read;
};

// Runs each costly input as a test of its own.
class Allowance : public testing::TestWithParam<costly> {};

inline std::string name_of(const testing::TestParamInfo<costly>& each) {
    std::string name = each.param.name;
    std::ranges::replace(name, ' ', '_');
    return name;
}

#define COSTLY_INPUTS(cases)                                                                              \
    TEST_P(Allowance, EndsInTime) {                                                                       \
        most_megabytes();                                                                                 \
        const std::int64_t before = most_megabytes(); /* sanitizers keep memory freed by earlier tests */ \
        const auto begin = time_at_work();                                                                \
        GetParam().read();                                                                                \
        EXPECT_LT((time_at_work() - begin).count(), 120);                                                 \
        EXPECT_LT(most_megabytes() - before, 1500);                                                       \
    }                                                                                                     \
    INSTANTIATE_TEST_SUITE_P(, Allowance, testing::ValuesIn(cases), name_of)

}  // namespace tests
