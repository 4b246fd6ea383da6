// Makes values for tests, and describes them as text.
#pragma once

#include <gtest/gtest.h>

#include "gridlet/rows/column.h"

namespace tests {

using gridlet::type;
using gridlet::value;

inline value number(std::int64_t given) {
    value made{type::int64};
    made.integer = given;
    return made;
}
inline value real(double given) {
    value made{type::double_};
    made.number = given;
    return made;
}
inline value text(std::u16string_view given) {
    value made{type::text};
    made.text = given;
    return made;
}
inline value decimal(const char* given) {
    value made{type::decimal};
    EXPECT_TRUE(shr_dec_from_ansi(&made.decimal, given));
    return made;
}
inline value moment(type kind, shr_datetime given) {
    value made{kind};
    made.moment = given;
    return made;
}

inline std::string shown(const value& given) {
    char16_t room[shr_dec_text_size];
    if (given.is_null) return "null";
    const shr_datetime& at = given.moment;
    switch (given.type) {
        case type::text: return {given.text.begin(), given.text.end()};
        case type::real:
        case type::double_: return testing::PrintToString(given.number);
        case type::decimal: {
            const std::uint32_t length = shr_dec_to_string(room, &given.decimal);
            return {room, room + length};
        }
        case type::date:
        case type::time:
        case type::datetime: {
            std::string all;
            for (const long part : {at.year + 0L, at.month + 0L, at.day + 0L, at.hour + 0L, at.minute + 0L,
                                    at.second + 0L, static_cast<long>(at.microsecond)})
                all += std::to_string(part) + " ";
            return all;
        }
        default: return std::to_string(given.integer);
    }
}

}  // namespace tests
