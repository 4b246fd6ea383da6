/*
 * Tests how arrays of values are created, grown, copied, reset and freed, and how their bounds
 * turn into indexes and text. Each test runs in a fixture with its own session, and its helpers
 * make arrays from a type handle and optional bounds. Calls that must fail are checked twice, by
 * their result and by the error number the session raised. Where a test compares live() with the
 * count taken at the start, each array it made has to be freed first, or the leak shows as a
 * difference.
 */
#include "objmgr/arrays.h"

#include <gtest/gtest.h>

#include "testsession.h"
#include "values/arrays.h"
#include "values/convert.h"

namespace {

constexpr std::uint32_t ints = class_handle(no_index, type_int),
                        strings = class_handle(no_index, type_string);

struct Arrays : testing::Test {
    test_session session;
    // Has to stay behind session, since members are initialised in order of declaration and live()
    // reads the session's heap.
    std::size_t before = live();

    std::size_t live() { return shr_subpool_stats(session->heap, session->value_subpool).live_blocks; }
    ob_array* unbounded(std::uint32_t type) { return ot_array_create_unbounded(session, type, 0); }
    ob_array* bounded(std::uint32_t type, std::vector<ob_array_bound> bounds) {
        auto dimensions = static_cast<std::uint16_t>(bounds.size());
        return ot_array_create_bounded(session, ob_count_array_items(dimensions, bounds.data()), type, 0,
                                       dimensions, bounds.data());
    }
    // Makes an unbounded and a bounded array of the texts "x", "xx" and so on.
    std::vector<ob_array*> filled(std::uint32_t count) {
        // The bounds 1 to count match the zero-based indexes 0 to count - 1 used below. The caller
        // frees both arrays.
        std::vector<ob_array*> arrays{unbounded(strings), bounded(strings, {{1, static_cast<int>(count)}})};
        for (ob_array* array : arrays)
            for (std::uint32_t i = 0; i < count; ++i) put(array, i, std::u16string(i + 1, u'x').c_str());
        return arrays;
    }
    // Frees the item's old text before storing a duplicate of the new one, as the old pointer
    // would otherwise be lost and show up in live(). The index must be one that array_item can
    // supply, because the result is used unchecked.
    void put(ob_array* array, std::uint32_t index, const char16_t* text) {
        value_record* item = array_item(array, index);
        ot_free_out_node(session, item);
        item->set_pointer(ob_dup_string(session, text));
    }
};

// The view points into the item's own text, so it ends with the next put() at that index or with
// the array.
std::u16string_view text_of(ob_array* array, std::uint32_t index) {
    return array_item(array, index)->pointer<char16_t>();
}

}  // namespace

TEST_F(Arrays, GrowWithoutMovingItems) {
    ob_array* array = unbounded(ints);
    // Asking an unbounded array for an item creates it, so the size becomes index + 1: index 0
    // gives 1 and index 20 gives 21. The pointer is kept to compare it after a million items.
    value_record* first = array_item(array, 0);
    EXPECT_EQ(array->size(), 1u);
    ASSERT_TRUE(array_item(array, 20));
    EXPECT_EQ(array->size(), 21u);
    constexpr std::uint32_t count = 1'000'000;
    for (std::uint32_t i = 0; i < count; ++i) array_item(array, i)->bits = i;
    EXPECT_EQ(array_item(array, 0), first);
    std::uint32_t next = 0, wrong = 0;
    // A run covers some consecutive items from next onwards. It is taken once, before the inner
    // loop moves next, so the following run starts right behind it.
    while (next < count) {
        for (value_record& item : array->run(next)) wrong += item.bits != next++ || item.type != type_int;
    }
    EXPECT_EQ(next, count);
    EXPECT_EQ(wrong, 0u);
    // With 0 as its last argument the lookup adds nothing, so the index just behind the last item
    // gives null.
    EXPECT_EQ(ob_dynarray_index(session, array->elements(), count, 0), nullptr);
    ob_free_array(session, array);
    EXPECT_EQ(live(), before);
}

// Objects have many array fields, most of them empty, so an empty array has to be small.
TEST_F(Arrays, TakeLittleWithoutItems) {
    const auto bytes = [this] { return shr_subpool_stats(session->heap, session->value_subpool).live_bytes; };
    const std::size_t others = bytes();
    ob_array* array = unbounded(ints);
    EXPECT_LE(bytes(), others + 112);
    ob_free_array(session, array);
}

TEST_F(Arrays, RefuseWhatNoMemoryCanHold) {
    ob_array* array = unbounded(ints);
    array_item(array, 3);
    for (std::uint32_t index : {0x7FFFFFFFu, 0xFFFFFFFFu, largest_item_count}) {
        EXPECT_EQ(array_item(array, index), nullptr);
        EXPECT_TRUE(session.raised(20608));
        EXPECT_EQ(array->size(), 4u);
    }
    // A growth that fails for want of memory must give back what it had already taken, so the
    // block count stays the same. The same index then succeeds, which shows that the array is
    // still usable.
    std::size_t blocks = live();
    shr_fail_allocation(2);
    EXPECT_EQ(array_item(array, 1000), nullptr);
    shr_fail_allocation(0);
    EXPECT_TRUE(session.raised(20608));
    EXPECT_EQ(live(), blocks);
    ASSERT_TRUE(array_item(array, 1000));
    ob_free_array(session, array);

    // Bounds that run backwards give 20503, and too many items give 20608. The cases aim at
    // wrapped arithmetic: 65536 * 65536 is 2^32, which is 0 in 32 bits, and the last product is
    // 2^65, which is 0 even in 64 bits.
    struct {
        std::vector<ob_array_bound> bounds;
        std::uint32_t error;
    } const refused[] = {
        {{{5, 1}}, 20503},
        {{{1, 3}, {0, -2}}, 20503},
        {{{INT32_MAX, INT32_MIN}}, 20503},
        {{{1, INT32_MAX}}, 20608},
        {{{1, 65536}, {1, 65536}}, 20608},
        {{{INT32_MIN, INT32_MAX}, {INT32_MIN, INT32_MAX}, {1, 2}}, 20608},
    };
    for (const auto& [bounds, error] : refused) {
        EXPECT_EQ(bounded(ints, bounds), nullptr);
        EXPECT_TRUE(session.raised(error));
    }
    // The bounds 1 to 0 hold 0 - 1 + 1 = 0 items. That is a valid empty array, but even index 0
    // lies outside it.
    ob_array* none = bounded(ints, {{1, 0}});
    EXPECT_EQ(array_item(none, 0), nullptr);
    EXPECT_TRUE(session.raised(20503));
    ob_free_array(session, none);
    EXPECT_EQ(live(), before);
}

TEST_F(Arrays, SubscriptsAndBoundsText) {
    // The first subscript varies fastest. For [3, 2] and the subscripts 2, 2 the index is (2 - 1)
    // + (2 - 1) * 3 = 4, and for [0 TO 3, 5] with 0, 5 it is 0 + 4 * 4 = 16. The text leaves out a
    // lower bound of 1.
    struct {
        std::vector<ob_array_bound> bounds;
        std::vector<std::int32_t> subscripts;
        std::uint32_t index;
        const char16_t* text;
    } const cases[] = {
        {{{1, 3}, {1, 2}}, {2, 2}, 4, u"[3, 2]"},
        {{{1, 3}, {1, 2}}, {1, 1}, 0, u"[3, 2]"},
        {{{-2, 2}}, {2}, 4, u"[-2 TO 2]"},
        {{{0, 3}, {1, 5}}, {0, 5}, 16, u"[0 TO 3, 5]"},
        {{{1, 10}}, {10}, 9, u"[10]"},
        {{{INT32_MIN, INT32_MAX}}, {INT32_MAX}, 0xFFFFFFFF, u"[-2147483648 TO 2147483647]"},
    };
    for (const auto& [bounds, subscripts, index, expected] : cases) {
        auto dimensions = static_cast<std::uint32_t>(bounds.size());
        EXPECT_EQ(ob_array_calc_index(session, dimensions, bounds.data(), subscripts.data()), index);
        char16_t* text = ob_format_array_bounds(session, dimensions, bounds.data(), 0);
        EXPECT_EQ(text, std::u16string(expected));
        ob_free_memory(session, text);
    }
    char16_t* text = ob_format_array_bounds(session, 1, nullptr, 1);
    EXPECT_EQ(text, std::u16string(u"[]"));
    ob_free_memory(session, text);

    // Gives the definition room for a second bound directly behind it, which the two dimensions
    // set below need.
    struct {
        ob_arraydef definition;
        ob_array_bound second;
    } declared{};
    const ob_array_bound bounds[] = {{1, 4}, {0, 2}};
    EXPECT_EQ(ob_get_array_len(session, &declared.definition), 0u);
    ob_set_arraydef(session, &declared.definition, 0, 1, nullptr);
    EXPECT_EQ(ob_get_array_len(session, &declared.definition), 1u);
    // The lengths multiply, 4 * 3 = 12. Dimensions are numbered from 1, so number 2 is the one
    // from 0 to 2.
    ob_set_arraydef(session, &declared.definition, 2, 1, bounds);
    ob_arraydef* copy = nullptr;
    ASSERT_EQ(ob_copy_array_bounds(session, &copy, &declared.definition), 0);
    EXPECT_EQ(ob_get_array_len(session, copy), 12u);
    EXPECT_EQ(ot_get_arraydef_lower_bound(session, copy, 2), 0);
    EXPECT_EQ(ot_get_arraydef_upper_bound(session, copy, 2), 2);
    shr_delete(copy);
}

TEST_F(Arrays, CopiesOwnTheirItems) {
    for (ob_array* array : filled(100)) {
        ob_array* copy = ot_copy_array(session, array);
        ASSERT_TRUE(copy);
        EXPECT_EQ(copy->size(), 100u);
        // The original is changed and then freed before the copy is read, so a text shared by both
        // would be noticed.
        put(array, 99, u"other");
        ob_free_array(session, array);
        EXPECT_EQ(text_of(copy, 99), std::u16string(100, u'x'));
        ob_free_array(session, copy);
    }
    EXPECT_EQ(live(), before);
    EXPECT_EQ(ot_copy_array(session, nullptr), nullptr);
    EXPECT_TRUE(session.raised(20609));
}

TEST_F(Arrays, RemovingTheDataKeepsTheShape) {
    for (ob_array* array : filled(5)) {
        // With 1 as the last argument the array becomes null: an unbounded one loses its items,
        // while a bounded one keeps all five with empty texts.
        ob_remove_array_data(session, array, 1);
        EXPECT_EQ(ob_array_varinfo_nullval(session, array), 1);
        EXPECT_EQ(array->size(), array->is_unbounded() ? 0u : 5u);
        if (!array->is_unbounded()) {
            EXPECT_EQ(text_of(array, 4), u"");
        }
        ob_free_array(session, array);
    }
    ob_array* numbers = bounded(ints, {{1, 3}});
    array_item(numbers, 1)->bits = 7;
    ob_remove_array_data(session, numbers, 0);
    EXPECT_EQ(array_item(numbers, 1)->bits, 7u);
    ob_free_array(session, numbers);
    EXPECT_EQ(live(), before);
}

TEST_F(Arrays, ResetGivesANewArray) {
    value_record record{0, value_word::array, type_string};
    EXPECT_EQ(ot_reset_array(session, &record, 3), 1u);
    EXPECT_TRUE(session.raised(20609));
    // The reset puts a new array of three items into the record and leaves the old one alone, so
    // the test still has to free old itself.
    ob_array* old = unbounded(strings);
    record.set_pointer(old);
    ot_reset_array(session, &record, 3);
    EXPECT_NE(record.pointer<ob_array>(), old);
    std::uint32_t count = 0;
    auto* made = record.pointer<ob_array>();
    EXPECT_EQ(ot_get_array_values(session, &made, &count), made);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(text_of(made, 2), u"");
    ob_free_array(session, old);
    ot_free_array(session, &record);
    EXPECT_EQ(record.bits, 0u);
    EXPECT_EQ(live(), before);
}
