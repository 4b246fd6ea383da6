/*
 * Checks the operators that work on values whose types are known only at run time. Most tests are
 * tables of operands written as text, such as "int 32767"; the fixture makes values of them, calls
 * the operator and describes the result with its type, behind the number of a raised error. The
 * left slot is both operand and result. After each run nothing may remain allocated, so the tables
 * also check who frees the operands. Two tests leave this path: arrays need values built by hand,
 * and the types of sums are asked for directly.
 */
#include <gtest/gtest.h>

#include "testobjects.h"
#include "testvalues.h"
#include "values/any.h"
#include "values/arrays.h"

namespace {

using binary = std::uint32_t (*)(COB_THIS*, expr_stack_slot*, value_record*, value_record*);
using unary = std::uint32_t (*)(COB_THIS*, expr_stack_slot*, value_record*);

// Turns a call of an operator into a string that a table can hold. An error is not a failed call:
// the operators return 1 in the error cases too, and the error waits in the session until error()
// takes it.
class AnyValues : public testing::Test {
  protected:
    // Returns the result as text, behind the number of an error.
    std::string run(binary operation, const char* a, const char* b) {
        // The operator gets the left slot as its result and that slot's value as its first
        // operand, so the result replaces the operand. The right slot is not freed here, which
        // makes finish() notice an operator that leaves it behind.
        expr_stack_slot left, right;
        session.make(left, a);
        session.make(right, b);
        EXPECT_EQ(operation(session, &left, &left.value, &right.value), 1u);
        return finish(left);
    }
    std::string run(unary operation, const char* a) {
        expr_stack_slot slot;
        session.make(slot, a);
        EXPECT_EQ(operation(session, &slot, &slot.value), 1u);
        return finish(slot);
    }
    // The text is made before the value is freed, and the count is taken after it, since a text or
    // decimal result owns memory of its own.
    std::string finish(expr_stack_slot& result) {
        std::string text = error() + session.text(result.value);
        ot_free_out_node(session, &result.value);
        EXPECT_EQ(session.live(), 0u);
        return text;
    }
    // Takes the pending error out of the session, so the next call starts without one, and keeps
    // its text in message. Numbers are stored without their base: 40 becomes "20540 ". Without an
    // error the string is empty, and the result stands alone.
    std::string error() {
        told_error raised = session.take_error();
        message = session.narrow(raised.text);
        return raised.number ? std::to_string(raised.number + 20500) + " " : "";
    }

    test_values session;
    // Text of the error that error() took last; each call replaces it, so a test must read it
    // before the next run.
    std::string message;
};

}  // namespace

// The type of a result follows from the types of the operands, not from the size of the value. Two
// ints give a long, so 32767 + 1 is 32768, but a long stays a long and wraps: -2147483648 - 1
// gives 2147483647. A null operand makes a null of the result's type. The remainder takes the sign
// of the left operand, so -7 and 3 give -1, and the lowest long with -1 must give 0, although the
// plain division would overflow in C++.
TEST_F(AnyValues, Arithmetic) {
    // A number before the result is the error raised. The value left beside it differs by
    // operator: division by zero leaves a zero, the remainder by zero a null, and a text plus a
    // number a null text.
    struct {
        binary operation;
        const char *a, *b, *result;
    } const cases[] = {
        {ot_add_any, "int 32767", "int 1", "long 32768"},
        {ot_add_any, "uint 65535", "uint 1", "long 65536"},
        {ot_add_any, "ulong 4294967295", "ulong 1", "longlong 4294967296"},
        {ot_sub_any, "long -2147483648", "byte 1", "long 2147483647"},
        {ot_add_any, "longlong 9223372036854775807", "int 1", "longlong -9223372036854775808"},
        {ot_mul_any, "longlong 4294967296", "longlong 4294967297", "longlong 4294967296"},
        {ot_add_any, "null int", "int 5", "null long"},
        {ot_mul_any, "double 2", "null real", "null double"},
        {ot_add_any, "decimal 0.1", "decimal 0.20", "decimal 0.30"},
        {ot_add_any, "decimal 1.5", "long 2", "decimal 3.5"},
        {ot_add_any, "decimal 0.5", "real 0.25", "double 0.75"},
        {ot_mul_any, "decimal 100000000000000000000", "decimal 100000000000000000000", "20525 decimal 0"},
        {ot_add_any, "double 1e308", "double 1e308", "double inf"},
        {ot_sub_any, "double 1.7976931348623157e308", "double 1", "20525 double 1.79769313486232e+308"},
        {ot_mul_any, "null real", "real 2", "null double"},
        {ot_add_any, "ulong 1", "longptr 4294967296", "longlong 4294967297"},
        // Texts
        {ot_add_any, "string ab", "string cd", "string abcd"},
        {ot_add_any, "string ", "string ", "string "},
        {ot_add_any, "string ab", "null string", "null string"},
        {ot_add_any, "blob ab", "blob cd", "blob abcd"},
        {ot_add_any, "null blob", "blob cd", "null blob"},
        {ot_add_any, "string ab", "char c", "string abc"},
        {ot_add_any, "char a", "char b", "string ab"},
        {ot_add_any, "null char", "string b", "null string"},
        {ot_add_any, "string ab", "int 1", "20540 null string"},
        {ot_sub_any, "date 2026-12-26", "int 1", "20540 null date"},
        // Division
        {ot_div_any, "int 7", "int 2", "double 3.5"},
        {ot_div_any, "long 7", "long 0", "20501 double 0"},
        {ot_div_any, "real 1", "real 0", "20501 double 0"},
        {ot_div_any, "decimal 1", "decimal 8", "decimal 0.125"},
        {ot_div_any, "decimal 1", "decimal 0.00", "20501 decimal 0"},
        {ot_div_any, "long 7", "null long", "null double"},
        {ot_mod_any, "int -7", "int 3", "long -1"},
        {ot_mod_any, "int 7", "int 0", "20501 null long"},
        {ot_mod_any, "long -2147483648", "long -1", "long 0"},
        {ot_mod_any, "longlong -9223372036854775808", "int -1", "longlong 0"},
        {ot_mod_any, "double 7.5", "int 2", "double 1.5"},
        {ot_mod_any, "decimal 7.5", "decimal 0", "20501 null decimal"},
        {ot_mod_any, "string ab", "string c", "string ab"},
        // Powers
        {ot_pow_any, "int 2", "int 10", "double 1024"},
        {ot_pow_any, "int 2", "int -1", "double 0.5"},
        {ot_pow_any, "double -8", "double 0.333", "20527 double 0"},
        {ot_pow_any, "decimal 1.5", "decimal 2", "decimal 2.25"},
        {ot_pow_any, "decimal -8", "decimal 0.5", "20527 decimal 0"},
        // The smaller and the larger
        {ot_min_any, "int 3", "long -4", "long -4"},
        {ot_max_any, "real 3", "double 4.5", "double 4.5"},
        {ot_max_any, "decimal 3.10", "decimal 3.2", "decimal 3.2"},
        {ot_min_any, "real nan", "real 1", "double 1"},
        {ot_max_any, "int 3", "null int", "null long"},
    };
    // The operands are printed on failure, because the result alone would not tell which row it
    // belongs to.
    for (const auto& expected : cases)
        EXPECT_EQ(run(expected.operation, expected.a, expected.b), expected.result)
            << expected.a << ", " << expected.b;
}

// Values are widened before they are changed, so the lowest int, -32768, has a positive
// counterpart in long. A longlong has no wider type and wraps at its end. Rounding up goes towards
// positive infinity, so -1.5 becomes -1. A null passes through without an error.
TEST_F(AnyValues, OneNumber) {
    // Adapts an operator that takes only the slot to the signature of the table. The lambda must
    // capture nothing, or it would not convert to a function pointer.
    auto add_one = [](COB_THIS* context, expr_stack_slot* slot, value_record*) {
        return ot_incr_any(context, slot);
    };
    auto take_one = [](COB_THIS* context, expr_stack_slot* slot, value_record*) {
        return ot_decr_any(context, slot);
    };
    struct {
        unary operation;
        const char *value, *result;
    } const cases[] = {
        {ot_neg_any, "int -32768", "long 32768"},
        {ot_neg_any, "byte 1", "long -1"},
        {ot_neg_any, "decimal 1.50", "decimal -1.50"},
        {ot_neg_any, "longptr 5", "longlong -5"},
        {ot_neg_any, "null double", "null double"},
        {ot_neg_any, "string ab", "20541 null string"},
        {ot_abs_any, "int -32768", "long 32768"},
        {ot_abs_any, "longlong -5", "longlong 5"},
        {ot_abs_any, "ulong 4294967295", "longlong 4294967295"},
        {ot_ceiling_any, "real -1.5", "double -1"},
        {ot_ceiling_any, "decimal 12345678901234567890.1", "decimal 12345678901234567891"},
        {ot_ceiling_any, "decimal -1.5", "decimal -1"},
        {add_one, "int 32767", "long 32768"},
        {add_one, "null string", "null string"},
        {add_one, "decimal 0.5", "decimal 1.5"},
        {add_one, "string ab", "20541 null string"},
        {take_one, "uint 0", "long -1"},
        {take_one, "longlong -9223372036854775808", "longlong 9223372036854775807"},
        {take_one, "double 0.5", "double -0.5"},
    };
    for (const auto& expected : cases) EXPECT_EQ(run(expected.operation, expected.value), expected.result);
}

// Each row has the operands, then the answers to = <> > < >= <=: t true, f false, n null, e an error, l left
// as it was.
TEST_F(AnyValues, Comparison) {
    // The order must be that of the letters in the answers, since both are read with the same
    // index.
    constexpr binary operations[] = {ot_eq_any, ot_ne_any, ot_gt_any, ot_lt_any, ot_ge_any, ot_le_any};
    // Numbers are compared by value: long -1 is less than ulong 4294967295, though both have the
    // same 32 bits, and decimals 1.0 and 1.00 are equal. A NaN differs even from itself, so only
    // <> is true. Fractions of a second count in a datetime but not in a time. Booleans and blobs
    // know only = and <>; the other four operators leave the left operand as it was.
    struct {
        const char *a, *b, *answers;
    } const cases[] = {
        {"int 3", "real 3", "tffftt"},
        {"int 3", "real 3.5", "ftftft"},
        {"long -1", "ulong 4294967295", "ftftft"},
        {"longptr 4294967296", "int 0", "fttftf"},
        {"double nan", "double nan", "ftffff"},
        {"decimal 1.0", "decimal 1.00", "tffftt"},
        {"int 3", "null int", "nnnnnn"},
        {"string b", "string B", "ftftft"},
        {"string b", "string a", "fttftf"},
        {"string b", "null string", "nnnnnn"},
        {"char a", "string ab", "ftftft"},
        {"string ab", "char a", "fttftf"},
        {"string b", "char a", "fttftf"},
        {"char B", "char a", "fttftf"},
        {"date 2026-12-26", "date 2026-12-27", "ftftft"},
        {"time 10:00:00.5", "time 10:00:00", "tffftt"},
        {"datetime 2026-12-26 10:00:00.5", "datetime 2026-12-26 10:00:00", "fttftf"},
        {"boolean true", "boolean true", "tfllll"},
        {"blob ab", "blob ab", "tfllll"},
        {"blob ab", "blob abc", "ftllll"},
        {"string 1", "int 1", "eeeeee"},
        {"boolean true", "int 1", "eeeeee"},
    };
    for (const auto& [a, b, answers] : cases)
        for (std::size_t i = 0; i < std::size(operations); ++i) {
            // The operands are made anew for each operator, because the one before has replaced or
            // freed them.
            std::string result = run(operations[i], a, b);
            // For two true booleans, "boolean true" can be an answer or the untouched left
            // operand. The string cannot tell which, so the expected letter decides. Only error
            // 20540 counts as e; whatever matches none of the tests becomes l.
            char answer = result == "boolean true" && answers[i] != 'l' ? 't'
                          : result == "boolean false"                   ? 'f'
                          : result == "null boolean"                    ? 'n'
                          : result.starts_with("20540")                 ? 'e'
                                                                        : 'l';
            EXPECT_EQ(answer, answers[i]) << a << ", " << b << ", operation " << i << ": " << result;
        }
}

// Null wins even where the other operand would settle the answer: false and null give null, as do
// true or null. An operand that is no boolean raises an error and leaves the left value in place,
// with 20540 from "and" but 20541 from "or".
TEST_F(AnyValues, Logic) {
    struct {
        binary operation;
        const char *a, *b, *result;
    } const cases[] = {
        {ot_and_any, "boolean true", "boolean true", "boolean true"},
        {ot_and_any, "boolean true", "boolean false", "boolean false"},
        {ot_and_any, "boolean false", "null boolean", "null boolean"},
        {ot_or_any, "boolean false", "boolean true", "boolean true"},
        {ot_or_any, "boolean true", "null boolean", "null boolean"},
        {ot_and_any, "boolean true", "string ab", "20540 boolean true"},
        {ot_or_any, "boolean true", "string ab", "20541 boolean true"},
    };
    for (const auto& expected : cases)
        EXPECT_EQ(run(expected.operation, expected.a, expected.b), expected.result);
    EXPECT_EQ(run(ot_not_any, "boolean false"), "boolean true");
    EXPECT_EQ(run(ot_not_any, "null boolean"), "null boolean");
    // The refused value stays as it was; its type is described by the longer name, integer.
    EXPECT_EQ(run(ot_not_any, "int 1"), "20541 integer 1");
}

// A mismatch names both types in the order of the operands, while an illegal operand is named
// alone: for true or a date, only the date appears.
TEST_F(AnyValues, ErrorsNameTheTypes) {
    // The returned string is dropped, since the run has already put the error's text into message.
    run(ot_add_any, "string a", "int 1");
    EXPECT_EQ(message, "Mismatched ANY datatypes in expression: string, integer");
    run(ot_or_any, "boolean true", "date 2026-12-26");
    EXPECT_EQ(message, "Illegal ANY datatype in expression: date");
}

// The operators free texts, but leave arrays to the caller.
TEST_F(AnyValues, Arrays) {
    // The slots that session.make() does not fill start as zeros.
    expr_stack_slot chars{}, numbers{}, text, other, result{};
    session.make(text, "string abc");
    ot_create_chararray_from_string(session, text.value.pointer<char16_t>(), &chars.value);
    // An array of integers without items, made by hand because it must differ from the characters
    // in its item type. The flags and the type have to be set beside the pointer for the value to
    // count as an array.
    numbers.value.set_pointer(ot_array_create_unbounded(session, class_handle(no_index, type_int), 0));
    numbers.value.flags = value_word::array;
    numbers.value.type = type_int;

    // An array of characters is compared as if it were a text, so a, b, c equals "abc".
    EXPECT_EQ(ot_eq_any(session, &result, &chars.value, &text.value), 1u);
    EXPECT_EQ(session.text(result.value), "boolean true");
    // The text operand has been used up by the comparison, while the array is used again below.
    EXPECT_TRUE(text.value.is_null());
    session.make(other, "string abb");
    // The third letter decides: b comes before c.
    EXPECT_EQ(ot_lt_any(session, &result, &other.value, &chars.value), 1u);
    EXPECT_EQ(session.text(result.value), "boolean true");
    // The same array may stand on both sides, because neither operand is freed.
    EXPECT_EQ(ot_eq_any(session, &result, &chars.value, &chars.value), 1u);
    EXPECT_EQ(session.text(result.value), "boolean true");
    // Arrays of different item types are unequal, which is an answer and not an error.
    EXPECT_EQ(ot_ne_any(session, &result, &chars.value, &numbers.value), 1u);
    EXPECT_EQ(session.text(result.value), "boolean true");
    EXPECT_EQ(error(), "");

    for (binary refused : {ot_lt_any, ot_add_any, ot_mod_any, ot_and_any}) {
        // Ordering, sums, remainders and logic refuse these arrays. Only the error is checked
        // here, not the returned number.
        refused(session, &result, &chars.value, &numbers.value);
        EXPECT_EQ(error(), "20529 ");
    }
    // Freeing just the two arrays must bring the count to zero, so neither the texts nor the
    // results have left anything.
    for (value_record* array : {&chars.value, &numbers.value}) ot_free_out_node(session, array);
    EXPECT_EQ(session.live(), 0u);
}

TEST_F(AnyValues, TypesOfSums) {
    // Gives the order of both the rows and the columns in the table below.
    constexpr std::uint16_t types[] = {type_int,  type_long,  type_real,    type_double,   type_decimal,
                                       type_uint, type_ulong, type_longptr, type_longlong, type_byte};
    // The type of each sum: l long, d double, c decimal, g longlong.
    constexpr const char* sums[] = {"llddclgggl", "llddclgggl", "dddddddddd", "dddddddddd", "ccddcccccc",
                                    "llddclgggl", "ggddcggggg", "ggddcggggg", "ggddcggggg", "llddclgggl"};
    // The place of a letter here is the index of its type in named: d is at 1, which is
    // type_double.
    constexpr std::string_view letters = "ldcg";
    constexpr std::uint16_t named[] = {type_long, type_double, type_decimal, type_longlong};
    // Both orders of each pair are looked up. Row 0, column 4 is c, so int and decimal give
    // decimal; row 4, column 2 is d, so decimal and real give double.
    for (std::size_t a = 0; a < std::size(types); ++a)
        for (std::size_t b = 0; b < std::size(types); ++b)
            EXPECT_EQ(ot_math_type_convert(types[a], types[b]), named[letters.find(sums[a][b])])
                << types[a] << ", " << types[b];
    // An ANY on the left or a missing class on the right adds nothing, and the type of the other
    // side is the answer.
    EXPECT_EQ(ot_math_type_convert(type_any, type_int), type_int);
    EXPECT_EQ(ot_math_type_convert(type_date, no_class), type_date);
}
