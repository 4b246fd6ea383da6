/*
 * Checks how the runtime compares typed values, arrays and structures, and which answer it gives
 * when one type is to be assigned to another. Operands are mostly written as text such as "int 5",
 * turned into values by the session and passed to the comparison. That call gives a result and a
 * separate null flag, which the tests fold into one letter. Whatever a table row builds is freed
 * in the same pass of the loop, because the tests of values and arrays end by expecting
 * `session.live()` to be zero.
 */
#include <gtest/gtest.h>

#include "testobjects.h"
#include "testvalues.h"
#include "values/arrays.h"

namespace {

class Equality : public testing::Test {
  protected:
    // Makes an array of values, each written as text.
    ob_array* array(std::uint16_t type, std::initializer_list<const char*> values) {
        ob_array* made = ot_array_create_unbounded(session, class_handle(no_index, type), value_word::heap);
        for (const char* text : values) {
            expr_stack_slot slot;
            session.make(slot, text);
            // The value may point at the slot's own cell, and the slot ends with this pass of the
            // loop while the array keeps the value. Such a value first gets a cell of its own.
            if (slot.value.bits == reinterpret_cast<std::uint64_t>(slot.cell))
                ot_dup_heap_cell(session, &slot.value);
            // The array grows by one before the value is stored, so the new item lies at size() -
            // 1. The whole record is copied, type and flags included, which lets an array of type
            // any hold an int beside a string.
            ob_dynarray_grow(session, made->elements(), made->size() + 1, 0);
            *array_item(made, made->size() - 1) = slot.value;
        }
        return made;
    }
    // Returns y when they are equal, n when not, 0 when the answer is null.
    char compare(ob_array* a, ob_array* b) {
        // Starts at 0, so a call that leaves it alone counts as an answer that isn't null.
        std::uint32_t null = 0;
        std::uint32_t equal = ot_is_array_eq(session, a, b, &null);
        return null ? '0' : equal ? 'y' : 'n';
    }

    test_values session;
};

}  // namespace

// Type and value must both agree: int 5 and long 5 differ. Floating point values are compared as
// numbers, not as bits, so 0 equals -0 and nan differs from itself. The longptr 4294967296 is 2 to
// the power of 32, whose low 32 bits are zero; comparing only those would make it equal to 0.
TEST_F(Equality, OfValues) {
    struct {
        const char *a, *b;
        char answer;
    } const cases[] = {
        {"int 5", "int 5", 'y'},
        {"int 5", "long 5", 'n'},
        {"ulong 5", "ulong 6", 'n'},
        {"double nan", "double nan", 'n'},
        {"real 0", "real -0", 'y'},
        {"longptr 4294967296", "longptr 0", 'n'},
        {"decimal 1.0", "decimal 1.00", 'y'},
        {"string ab", "string ab", 'y'},
        {"string ab", "string aB", 'n'},
        {"blob ab", "blob ac", 'n'},
        {"date 2026-12-26", "date 2026-12-26", 'y'},
        {"time 10:00:00", "time 10:00:01", 'n'},
        {"datetime 2026-12-26 10:00:00.5", "datetime 2026-12-26 10:00:00", 'n'},
        {"null string", "string ab", '0'},
    };
    for (const auto& [a, b, answer] : cases) {
        expr_stack_slot left, right;
        session.make(left, a);
        session.make(right, b);
        std::uint32_t null = 0;
        // The null flag is looked at before the result, so the row with a null string expects 0
        // whatever `equal` holds.
        std::uint32_t equal = ot_is_typed_value_eq(session, &left.value, &right.value, &null);
        EXPECT_EQ(null ? '0' : equal ? 'y' : 'n', answer) << a << ", " << b;
        for (expr_stack_slot* slot : {&left, &right}) ot_free_out_node(session, &slot->value);
    }
    EXPECT_EQ(session.live(), 0u);
}

// Two null pointers are equal, but an empty array differs from a null pointer. A null item answers
// n in an array of strings and 0 in an array of type any.
TEST_F(Equality, OfArrays) {
    struct {
        ob_array *a, *b;
        char answer;
    } const cases[] = {
        {nullptr, nullptr, 'y'},
        {array(type_int, {}), nullptr, 'n'},
        {array(type_int, {"int 1", "int 2"}), array(type_int, {"int 1", "int 2"}), 'y'},
        {array(type_int, {"int 1", "int 2"}), array(type_int, {"int 1"}), 'n'},
        {array(type_string, {"string a"}), array(type_string, {"string b"}), 'n'},
        {array(type_string, {"null string"}), array(type_string, {"string b"}), 'n'},
        {array(type_string, {"string a"}), array(type_int, {"int 1"}), 'n'},
        {array(type_any, {"int 1", "string a"}), array(type_any, {"int 1", "string a"}), 'y'},
        {array(type_any, {"int 1"}), array(type_any, {"long 1"}), 'n'},
        {array(type_any, {"int 1", "null int"}), array(type_any, {"int 1", "int 1"}), '0'},
    };
    int row = 0;
    for (const auto& [a, b, answer] : cases) {
        EXPECT_EQ(compare(a, b), answer) << "row " << row;
        // The operands are swapped as well, since the answer must not depend on their order.
        EXPECT_EQ(compare(b, a), answer) << "row " << row++;
        ob_free_array(session, a);
        ob_free_array(session, b);
    }
    // The memory blocks of an unbounded array are split differently from those of a bounded one.
    ob_array* grown =
        ot_array_create_unbounded(session, class_handle(no_index, type_long), value_word::inline32);
    ob_array_bound bounds{1, 100};
    ob_array* fixed = ot_array_create_bounded(session, 100, class_handle(no_index, type_long),
                                              value_word::inline32, 1, &bounds);
    // Both arrays now have 100 items, and nothing has been stored in either, so they must be equal
    // although one was grown and the other made with bounds.
    ob_dynarray_grow(session, grown->elements(), 100, 1);
    EXPECT_EQ(compare(grown, fixed), 'y');
    // Items are counted from 0 here, so 99 is the item at the upper bound of 100. A difference in
    // the very last item shows that the comparison goes through to the end.
    array_item(fixed, 99)->bits = 1;
    EXPECT_EQ(compare(grown, fixed), 'n');
    for (ob_array* each : {grown, fixed}) ob_free_array(session, each);
    EXPECT_EQ(session.live(), 0u);
}

// Structures are compared by their fields, other objects by identity.
TEST(StructureEquality, LooksAtFields) {
    object_session session;
    ob_class_id point = session.declare(session.group, u"point", no_class, no_class, true);
    const value_record coordinate{0, value_word::inline32, type_long};
    const value_record fields[] = {coordinate, coordinate};
    session.set_image(session.group, point, fields, 2);

    object_variable one(session, session.make(point)), other(session, session.make(point));
    auto compare = [&](OB_OBJECT* a, OB_OBJECT* b, std::uint16_t flags) {
        // The right record is a copy of the left one, so the two differ in nothing but the object
        // they point to.
        value_record left{0, static_cast<std::uint16_t>(value_word::heap | flags), point}, right = left;
        left.set_pointer(a);
        right.set_pointer(b);
        std::uint32_t null = 0;
        std::uint32_t equal = ot_is_typed_value_eq(session, &left, &right, &null);
        return null ? '0' : equal ? 'y' : 'n';
    };
    // This flag in the records, not the class of the objects, decides between fields and identity:
    // the same two objects are equal with it and different without it.
    constexpr std::uint16_t by_value = value_flag::autoinstantiated;
    EXPECT_EQ(compare(one.get(), other.get(), by_value), 'y');
    EXPECT_EQ(compare(one.get(), other.get(), 0), 'n');
    EXPECT_EQ(compare(one.get(), one.get(), 0), 'y');
    // An object against a null pointer answers n, not 0; only a null inside the fields makes the
    // answer null.
    EXPECT_EQ(compare(one.get(), nullptr, by_value), 'n');
    other->fields[1].bits = 5;
    EXPECT_EQ(compare(one.get(), other.get(), by_value), 'n');
    // The bits still hold 5 against the other object's unset field, so the null flag must be
    // looked at before the bits, or the answer would stay n.
    other->fields[1].flags |= value_flag::null;
    EXPECT_EQ(compare(one.get(), other.get(), by_value), '0');
}

// The pairs with type any answer 0, even where just one side is an array. The int array answers 3
// for a single int, 1 for an array of strings and 0 for an array of longs.
TEST_F(Equality, WhatMayBeAssigned) {
    struct {
        const char16_t *target, *value;
        std::uint32_t target_is_array, is_array, answer;
    } const cases[] = {
        {u"int", u"string", 0, 0, 2},  {u"long", u"byte", 0, 0, 0},   {u"date", u"string", 0, 0, 2},
        {u"string", u"char", 0, 0, 0}, {u"boolean", u"int", 0, 0, 2}, {u"blob", u"any", 0, 0, 0},
        {u"any", u"date", 0, 0, 0},    {u"char", u"string", 1, 0, 0}, {u"string", u"char", 0, 1, 0},
        {u"int", u"int", 1, 0, 3},     {u"any", u"int", 0, 1, 0},     {u"int", u"any", 1, 0, 0},
        {u"string", u"char", 1, 1, 0}, {u"int", u"string", 1, 1, 1},  {u"int", u"long", 1, 1, 0},
    };
    // Starts at a value other than the expected 0, so the check after the loop can't pass unless a
    // call has written it.
    std::int32_t relation = 7;
    for (const auto& [target, value, target_is_array, is_array, answer] : cases)
        EXPECT_EQ(ot_check_types(session, nullptr, ot_type_srch(target), target_is_array, nullptr,
                                 ot_type_srch(value), is_array, &relation),
                  answer)
            << session.narrow(target) << ", " << session.narrow(value);
    EXPECT_EQ(relation, 0);
    EXPECT_EQ(ot_check_types(session, nullptr, no_class, 0, nullptr, type_int, 0, &relation), 4u);
    EXPECT_EQ(ot_types_match(session, nullptr, type_int, nullptr, type_int), 1u);
    EXPECT_EQ(ot_types_match(session, nullptr, type_int, nullptr, 0x4001), 0u);
}
