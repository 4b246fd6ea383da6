/*
 * Checks how arrays change their shape, their item type and their place of storage. The fixture
 * builds arrays from texts, and its tests convert them between bounded and unbounded and compare
 * the items as one string. Two further tests use a session with a group: one stores arrays as
 * constants and takes them out again, the other makes objects out of arrays. Sources and results
 * are freed separately, and the closing counts show whether a conversion kept or lost anything.
 */
#include "testobjects.h"
#include "testvalues.h"
#include "values/arrays.h"

namespace {

// The count is checked in the destructor, while the session still exists, so a test has to free
// each array that it makes or receives.
struct ArrayConversions : testing::Test {
    test_values session;
    ~ArrayConversions() override { EXPECT_EQ(session.live(), 0u); }

    // Makes an array with one item for each text. A bounded array gets one dimension from 1 to the
    // number of texts; an unbounded one starts empty.
    ob_array* make(bool unbounded, std::uint16_t type, const std::vector<const char*>& texts) {
        auto count = static_cast<std::uint32_t>(texts.size());
        std::uint32_t handle = class_handle(no_index, type);
        ob_array_bound bounds{1, static_cast<std::int32_t>(count)};
        ob_array* array = unbounded ? ot_array_create_unbounded(session, handle, 0)
                                    : ot_array_create_bounded(session, count, handle, 0, 1, &bounds);
        for (std::uint32_t i = 0; i < count; ++i) {
            // A new item may already own a value, such as an empty text, which is freed before it
            // is overwritten. In an unbounded array, asking for the item also creates it.
            ot_free_out_node(session, array_item(array, i));
            *array_item(array, i) = session.make(texts[i]);
        }
        return array;
    }
    std::string outline(ob_array* array) {
        std::string text;
        // Stays below size(), because asking for an item beyond the end would make an unbounded
        // array grow.
        for (std::uint32_t i = 0; i < array->size(); ++i)
            text += (i ? ", " : "") + session.text(*array_item(array, i));
        return text;
    }
};

}  // namespace

// Items are converted one by one in their order, and nulls stay null. Places without a source item
// get the initial value of the new type, such as "decimal 0.00" or an empty text, and surplus
// items are dropped. A longlong of 300 keeps only its low byte as a byte: 300 - 256 = 44.
TEST_F(ArrayConversions, ItemsTakeTheTypeWhateverTheShapes) {
    struct {
        std::uint16_t source;
        std::vector<const char*> items;
        std::uint16_t target;
        std::string all, first, more;  // in an unbounded array, in one of 1 item, in one of 4
    } const cases[] = {
        {type_int,
         {"int 1", "null int"},
         type_decimal,
         "decimal 1, null decimal",
         "decimal 1",
         "decimal 1, null decimal, decimal 0.00, decimal 0.00"},
        {type_string,
         {"string a", "string b"},
         type_string,
         "string a, string b",
         "string a",
         "string a, string b, string , string "},
        {type_char,
         {"char a", "null char"},
         type_string,
         "string a, null string",
         "string a",
         "string a, null string, string , string "},
        {type_double,
         {"double 1.5", "double -2"},
         type_longptr,
         "longptr 1, longptr -2",
         "longptr 1",
         "longptr 1, longptr -2, longptr 0, longptr 0"},
        {type_longlong, {"longlong 300"}, type_byte, "byte 44", "byte 44", "byte 44, byte 0, byte 0, byte 0"},
        {type_any,
         {"int 1", "double 2"},
         type_long,
         "long 1, long 2",
         "long 1",
         "long 1, long 2, long 0, long 0"},
        {type_date, {"date 2026-12-26"}, type_any, "date 2026-12-26", "date 2026-12-26", ""},
    };
    for (const auto& expected : cases) {
        for (bool from_unbounded : {false, true}) {
            SCOPED_TRACE(expected.all);
            ob_array* source = make(from_unbounded, expected.source, expected.items);
            // Kept to show that three conversions leave the source as it was.
            std::string before = outline(source);
            // The bounds start at 0, while those of a bounded source start at 1. Items must
            // therefore be matched by position and not by index.
            auto bounded = [&](std::int32_t count) {
                ob_array_bound bounds{0, count - 1};
                auto items = static_cast<std::uint32_t>(count);
                return values::to_bounded(session, source, expected.target, items, 1, &bounds);
            };
            ob_array* all = values::to_unbounded(session, source, expected.target);
            ob_array *first = bounded(1), *more = bounded(4);
            EXPECT_EQ(outline(source), before);
            // The source is freed before the results are read, so they must own their items.
            ob_free_array(session, source);
            ASSERT_TRUE(all && first && more);
            EXPECT_EQ(outline(all), expected.all);
            EXPECT_EQ(all->item_type, expected.target);
            EXPECT_EQ(outline(first), expected.first);
            // An empty string means that the padded array is not compared, as for items of type
            // ANY.
            if (!expected.more.empty()) {
                EXPECT_EQ(outline(more), expected.more);
            }
            // The converted array grows by items of its new type.
            std::uint16_t grown = array_item(all, 20)->type;
            EXPECT_EQ(grown, expected.target);
            for (ob_array* array : {all, first, more}) ob_free_array(session, array);
        }
    }
}

// A conversion takes the value out of the ANY, whether it succeeds or not. Each step runs for both
// target shapes.
TEST_F(ArrayConversions, AnyGivesUpWhatItHolds) {
    ob_array_bound bounds{1, 3};
    auto convert = [&](value_record& value, std::uint16_t type, bool to_bounded) {
        return to_bounded ? ot_convert_any_to_bounded(session, &value, type, 3, 1, &bounds)
                          : ot_convert_any_to_unbounded(session, &value, type);
    };
    for (bool to_bounded : {false, true}) {
        value_record mixed{0, value_word::array, type_any};
        // The source gets the shape opposite to the target, so the shape changes along with the
        // items.
        mixed.set_pointer(make(!to_bounded, type_any, {"int 1", "string a"}));
        // The first item fits and the second does not. The whole conversion fails, and the array
        // must be gone from the record even so.
        EXPECT_EQ(convert(mixed, type_int, to_bounded), nullptr);
        EXPECT_TRUE(session.raised(20540));
        EXPECT_EQ(mixed.bits, 0u);

        // A null ANY is no error: it gives an array of initial values, three for the bounds from 1
        // to 3 and none without bounds.
        value_record null{0, value_word::heap | value_flag::null, type_any};
        ob_array* made = convert(null, type_string, to_bounded);
        EXPECT_EQ(outline(made), to_bounded ? "string , string , string " : "");
        ob_free_array(session, made);

        // A plain number is neither an array nor null, and is refused with an error of its own.
        value_record number = session.make("int 1");
        EXPECT_EQ(convert(number, type_int, to_bounded), nullptr);
        EXPECT_TRUE(session.raised(20547));
    }
    // A text can become an array of characters. With "ab" in three places, item 1 is b. The text
    // is not freed here, so the conversion has to do it.
    value_record text = session.make("string ab");
    ob_array* chars = convert(text, type_char, true);
    EXPECT_EQ(chars->size(), 3u);
    EXPECT_EQ(array_item(chars, 1)->bits, u'b');
    ob_free_array(session, chars);

    // A missing source array raises an error instead of giving an empty array.
    EXPECT_EQ(values::to_unbounded(session, nullptr, type_int), nullptr);
    EXPECT_TRUE(session.raised(20609));
}

// Arrays go into the group's pool and back, bounded and unbounded.
TEST(ArrayConstants, KeepShapeAndItems) {
    object_session session;
    session->current_group = session.group;
    // The semicolon behind each item makes empty ones visible: a, an empty text and b give
    // "a;;b;".
    auto texts = [](const value_record& record) {
        std::u16string text;
        auto* array = record.pointer<ob_array>();
        for (std::uint32_t i = 0; i < array->size(); ++i)
            text.append(array_item(array, i)->pointer<char16_t>()).append(u";");
        return text;
    };
    for (bool unbounded : {false, true}) {
        constexpr ob_array_bound bounds{0, 2};
        constexpr std::uint32_t strings = class_handle(no_index, type_string);
        ob_array* array = unbounded ? ot_array_create_unbounded(session, strings, 0)
                                    : ot_array_create_bounded(session, 3, strings, 0, 1, &bounds);
        value_record record{0, value_word::array, type_string};
        record.set_pointer(array);
        // Item 1 is left alone and keeps its initial empty text. In the unbounded array, asking
        // for item 2 creates it on the way.
        for (std::uint32_t i : {0, 2}) {
            ot_free_out_node(session, array_item(array, i));
            array_item(array, i)->set_pointer(ob_dup_string(session, i ? u"b" : u"a"));
        }
        // Makes an allocation fail, so the first attempt to store returns 0. The record must still
        // hold the complete array, because the second attempt uses it.
        shr_fail_allocation(1);
        EXPECT_EQ(ob_store_array_as_const(session, session.group, &record), 0u);
        EXPECT_EQ(texts(record), u"a;;b;");
        ASSERT_EQ(ob_store_array_as_const(session, session.group, &record), 1u);
        EXPECT_EQ(record.kind(), storage_kind::constant);

        // Turns the constant back into an array on the heap, which the record then owns.
        ob_init_array_field(session, &record, session.group->id);
        ASSERT_EQ(record.kind(), storage_kind::heap);
        // The record points to another array now, so the pointer has to be read again.
        array = record.pointer<ob_array>();
        EXPECT_EQ(array->is_unbounded(), unbounded);
        EXPECT_EQ(texts(record), u"a;;b;");
        if (!unbounded) {
            EXPECT_EQ(array->bounds()->upper, 2);
        }
        ot_free_array(session, &record);
    }
    // The stored constants remain in the group, but no block is left on the side of the values:
    // neither the arrays first made nor those taken out again.
    EXPECT_EQ(shr_subpool_stats(session->heap, session->value_subpool).live_blocks, 0u);
}

// An array of arrays becomes an array of objects, whose fields take the inner items.
TEST(ObjectsFromArrays, TakeTheItemsAsFields) {
    object_session session;
    session->current_group = session.group;
    // The fields have the order of the inner items: item 0 goes to the long and item 1 to the
    // text. The items below hold an int, so the first one is also converted.
    const value_record fields[] = {{0, value_word::inline32, type_long}, {0, value_word::heap, type_string}};
    ob_class_id point = session.declare(session.group, u"point");
    session.set_image(session.group, point, fields, 2);
    ob_array* rows = ot_array_create_unbounded(session, class_handle(no_index, type_any), 0);
    // Builds rows {0, "name"}, {1, "name"} and {2, "name"}. Each inner array belongs to the outer
    // one once its pointer is set there.
    for (std::uint32_t i = 0; i < 3; ++i) {
        ob_array* row = ot_array_create_unbounded(session, class_handle(no_index, type_any), 0);
        *array_item(row, 0) = {i, value_word::inline16, type_int};
        *array_item(row, 1) = {0, value_word::heap, type_string};
        array_item(row, 1)->set_pointer(ob_dup_string(session, u"name"));
        *array_item(rows, i) = {0, value_word::array, type_any};
        array_item(rows, i)->set_pointer(row);
    }
    ob_array* points = values::to_unbounded(session, rows, point);
    ASSERT_TRUE(points);
    // One object for each row; the last one must hold the number 2.
    EXPECT_EQ(session.objects(), 3u);
    auto* last = array_item(points, 2)->pointer<OB_OBJECT>();
    EXPECT_EQ(ob_get_long_field(session, last, 0), 2);
    EXPECT_EQ(static_cast<char16_t*>(ob_get_ptr_field(session, last, 1)), std::u16string(u"name"));
    ob_free_array(session, points);

    auto* row = array_item(rows, 1)->pointer<ob_array>();
    // Converts a single row without the outer array. The row stays in its place and is used again
    // below.
    object_variable object(session, ot_convert_array_to_object(session, row, point));
    ASSERT_TRUE(object.get());
    EXPECT_EQ(ob_get_long_field(session, object.get(), 0), 1);
    object.reset();
    // Called only for its effect: the row grows to three items, one more than the class has
    // fields, and no longer fits.
    array_item(row, 2);
    EXPECT_EQ(ot_convert_array_to_object(session, row, point), nullptr);
    EXPECT_TRUE(session.session.raised(20548));
    // One row that does not fit makes the whole conversion fail, with another error than for the
    // row alone. The count below shows that no object is left from the rows that do fit.
    EXPECT_EQ(values::to_unbounded(session, rows, point), nullptr);
    EXPECT_TRUE(session.session.raised(20549));
    EXPECT_EQ(session.objects(), 0u);
    // The rows were only read by the conversions, so the test still owns them and frees them last.
    ob_free_array(session, rows);
}
