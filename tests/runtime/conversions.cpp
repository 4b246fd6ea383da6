#include <gtest/gtest.h>

#include <sstream>

#include "testvalues.h"

namespace {

// Converted to int, uint, byte, long, ulong, longlong, real, double and decimal.
struct {
    const char *value, *converted;
} const number_cases[] = {
    {"int -1", "-1 65535 255 -1 4294967295 -1 -1 -1 -1"},
    {"int -32768", "-32768 32768 0 -32768 4294934528 -32768 -32768 -32768 -32768"},
    {"uint 65535", "-1 65535 255 65535 65535 65535 65535 65535 65535"},
    {"byte 255", "255 255 255 255 255 255 255 255 255"},
    {"long -2147483648", "0 0 0 -2147483648 2147483648 -2147483648 -2.147484e+09 -2147483648 -2147483648"},
    {"long 70000", "4464 4464 112 70000 70000 70000 70000 70000 70000"},
    {"ulong 4294967295", "-1 65535 255 -1 4294967295 4294967295 4.294967e+09 4294967295 4294967295"},
    {"longptr -4294967291", "5 5 5 5 5 -4294967291 -4.294967e+09 -4294967291 -4294967291"},
    {"longlong -9223372036854775808",
     "0 0 0 0 0 -9223372036854775808 -9.223372e+18 -9.22337203685478e+18 -9223372036854775808"},
    {"longlong 9223372036854775807",
     "-1 65535 255 -1 4294967295 9223372036854775807 9.223372e+18 9.22337203685478e+18 9223372036854775807"},
    {"real -3.9", "-3 65533 253 -3 4294967293 -3 -3.9 -3.90000009536743 -3.9"},
    {"real 3e9", "24064 24064 0 -1294967296 3000000000 3000000000 3e+09 3000000000 3000000000"},
    {"real nan", "0 0 0 0 0 0 nan nan 0"},
    {"real inf", "0 0 0 0 0 0 inf inf 0"},
    {"real 3.4028235e38", "0 0 0 0 0 0 3.402823e+38 3.40282346638529e+38 0"},
    {"double 40000.7", "-25536 40000 64 40000 40000 40000 40000.7 40000.7 40000.7"},
    {"double 1e10", "-7168 58368 0 1410065408 1410065408 10000000000 1e+10 10000000000 10000000000"},
    {"double -1e19", "0 0 0 1981284352 1981284352 8446744073709551616 -1e+19 -1e+19 -10000000000000000000"},
    {"double -1e300", "0 0 0 0 0 0 -inf -1e+300 0"},
    {"double nan", "0 0 0 0 0 0 nan nan 0"},
    {"double -inf", "0 0 0 0 0 0 -inf -inf 0"},
    {"double 0.1", "0 0 0 0 0 0 0.1 0.1 0.1"},
    {"decimal -70000.5", "-4464 61072 144 -70000 4294897296 -70000 -70000.5 -70000.5 -70000.5"},
    {"decimal 3000000000", "24064 24064 0 -1294967296 3000000000 3000000000 3e+09 3000000000 3000000000"},
    {"decimal 10000000000000000000000000",
     "0 0 0 1241513984 1241513984 1590897978359414784 1e+25 1e+25 10000000000000000000000000"},
    {"boolean true", "1 0 0 0 0 0 0 0 0"},
    {"null double", "0 0 0 0 0 0 0 0 0"},
};
constexpr std::uint16_t targets[] = {type_int,      type_uint, type_byte,   type_long,   type_ulong,
                                     type_longlong, type_real, type_double, type_decimal};

std::string read_all(test_values& session, const value_record* value) {
    std::ostringstream row;
    auto* decimal = ot_get_dec_value(session, value);
    EXPECT_EQ(decimal != nullptr, !value->is_null());
    row << ot_get_int_value(session, value) << ' ' << ot_get_uint_value(session, value) << ' '
        << +ot_get_byte_value(session, value) << ' ' << ot_get_long_value(session, value) << ' '
        << ot_get_ulong_value(session, value) << ' ' << ot_get_longlong_value(session, value) << ' '
        << session.text(ot_get_float_value(session, value)) << ' '
        << session.text(ot_get_double_value(session, value)) << ' '
        << (decimal && value->type != type_boolean ? session.text(*decimal) : "0");
    EXPECT_EQ(ot_get_longptr_value(session, value), ot_get_longlong_value(session, value));
    ob_free_value(session, decimal);
    return row.str();
}

}  // namespace

TEST(Conversions, NumbersAtTheirLimits) {
    test_values session;
    for (const auto& [text, converted] : number_cases) {
        SCOPED_TRACE(text);
        expr_stack_slot source;
        session.make(source, text);
        EXPECT_EQ(read_all(session, &source.value), converted);

        std::istringstream row(converted);
        for (std::uint16_t target : targets) {
            std::string expected;
            row >> expected;
            ot_conversion convert = values::find_conversion(source.value.type, target);
            if (!convert) continue;
            value_record value = source.value;
            EXPECT_EQ(convert(session, &value), 1u);
            // A longptr that is converted to long keeps its type.
            EXPECT_EQ(value.type, source.value.type == type_longptr ? source.value.type : target);
            EXPECT_EQ(value.is_null(), source.value.is_null());
            expr_stack_slot same;
            session.make(same, session.text(value));
            EXPECT_EQ(value.flags & ~value_flag::declared,
                      same.value.flags & ~value_flag::declared & ~value_flag::detail);
            if (!value.is_null()) {
                EXPECT_EQ(session.text(value).substr(session.text(value).find(' ') + 1), expected);
            }
            ot_free_out_node(session, &value);
        }
    }
    EXPECT_EQ(session.live(), 0u);
}

// Checks which pairs of types have a conversion, and that null stays null and takes no memory.
TEST(Conversions, NullBetweenAllTypes) {
    test_values session;
    constexpr std::uint32_t numbers = 1 << type_int | 1 << type_long | 1 << type_real | 1 << type_double |
                                      1 << type_decimal | 1 << type_uint | 1 << type_ulong |
                                      1 << type_longlong | 1 << type_byte;
    constexpr std::uint32_t themselves = 1 << type_blob | 1 << type_date | 1 << type_time |
                                         1 << type_datetime | 1 << type_cursor | 1 << type_dbproc |
                                         1 << type_basictype | 1 << type_longptr;
    for (std::uint16_t source = 0; source < simple_type_count; ++source)
        for (std::uint16_t target = 0; target < simple_type_count; ++target) {
            SCOPED_TRACE(source * 100 + target);
            bool texts = (source == type_char && target == type_string) ||
                         (source == type_string && target == type_char);
            bool exists = source == target ? themselves >> source & 1
                                           : (numbers >> source & numbers >> target & 1) || texts ||
                                                 (source == type_longptr && target == type_long);
            ot_conversion convert = values::find_conversion(source, target);
            ASSERT_EQ(convert != nullptr, exists);
            if (!convert) continue;
            value_record value{
                0,
                static_cast<std::uint16_t>(ot_flags_for_type(session, class_handle(no_index, source)) |
                                           value_flag::null),
                source};
            EXPECT_EQ(convert(session, &value), 1u);
            EXPECT_TRUE(value.is_null());
            EXPECT_EQ(value.bits, 0u);
            EXPECT_EQ(value.type, source == type_longptr ? source : target);
        }
    EXPECT_EQ(session.live(), 0u);
    EXPECT_EQ(values::find_conversion(type_int, 0x4001), nullptr);
}

TEST(Conversions, TextsCharsAndCharArrays) {
    test_values session;
    expr_stack_slot slot;
    for (auto [from, to] : {std::pair{"string abc", "character a"}, {"char x", "string x"}}) {
        session.make(slot, from);
        value_record value = slot.value;
        values::find_conversion(value.type, value.type == type_char ? type_string : type_char)(session,
                                                                                               &value);
        EXPECT_EQ(session.text(value), to);
        if (slot.value.type == type_string) ot_free_out_node(session, &slot.value);
        ot_free_out_node(session, &value);
    }
    session.make(slot, "string abc");
    value_record value = slot.value;
    EXPECT_EQ(ot_cnv_string_to_chararray(session, &value), 1u);
    EXPECT_TRUE(value.is_array() && value.type == type_char);
    value_record text = value;
    EXPECT_EQ(ot_cnv_chararray_to_string(session, &text), 1u);
    EXPECT_EQ(session.text(text), "string abc");
    for (value_record* owned : {&slot.value, &value, &text}) ot_free_out_node(session, owned);
    EXPECT_EQ(session.live(), 0u);
}

// When there is no memory for the new value, the old one stays.
TEST(Conversions, WithoutMemory) {
    test_values session;
    value_record value{7, value_word::inline32, type_long};
    for (std::uint16_t target : {type_double, type_decimal, type_longlong}) {
        shr_fail_allocation(1);
        EXPECT_EQ(values::find_conversion(type_long, target)(session, &value), 0u);
        EXPECT_EQ(session.text(value), "long 7");
    }
}
