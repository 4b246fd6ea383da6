/*
 * Tests how the runtime converts, joins, grows and edits texts that live in the session's value
 * heap. Each test builds strings, character arrays or blobs, changes them through the runtime, and
 * compares the results with literals or with a std::u16string that goes through the same changes.
 * Results are fetched by a helper that also frees them. Most tests therefore end by comparing the
 * number of live blocks with the one at the start, which shows both leaks and missing frees.
 */
#include <gtest/gtest.h>
#include <sys/mman.h>

#include "testsession.h"
#include "values/convert.h"

namespace {

struct Texts : testing::Test {
    test_session session;
    // Needs the session, so it must be declared after it.
    std::size_t before = live();

    std::size_t live() { return shr_subpool_stats(session->heap, session->value_subpool).live_blocks; }
    // The record owns a copy of the text; a test must free it, either by take() or by
    // ot_free_out_node().
    value_record string(const char16_t* text) {
        value_record record{0, value_word::heap, type_string};
        record.set_pointer(ob_dup_string(session, text));
        return record;
    }
    // Copies the text and frees it.
    std::u16string take(char16_t* text) {
        // A null pointer becomes "(none)", so that a test can tell it from an empty text.
        std::u16string copy = text ? text : u"(none)";
        ob_free_value(session, text);
        return copy;
    }
};

// Goes by the size of the array and keeps zero items, which a conversion to a C string would cut
// off.
std::u16string units(ob_array* array) {
    std::u16string text;
    for (std::uint32_t i = 0; i < array->size(); ++i) text += array_item(array, i)->as_uint();
    return text;
}

}  // namespace

TEST_F(Texts, CharArraysAndStringsBecomeEachOther) {
    using namespace std::literals;
    struct {
        const char16_t* text;
        // Both bounds are inclusive: {1, 3} has 3 items and cuts "hello" to "hel", {1, 8} has 8
        // and is filled up with three zeros. A null text gives only zeros.
        ob_array_bound bounds;
        // The suffix s keeps the zeros inside the literal; without it the string would end at the
        // first one.
        std::u16string items;
    } const cases[] = {{u"hello", {1, 3}, u"hel"},
                       {u"hello", {1, 8}, u"hello\0\0\0"s},
                       {u"", {0, 1}, u"\0\0"s},
                       {nullptr, {5, 5}, u"\0"s}};
    for (const auto& [text, bounds, items] : cases) {
        value_record chars;
        ot_create_bounded_chararray_from_string(session, text, &bounds, &chars);
        EXPECT_EQ(chars.flags, 0x2D00);
        EXPECT_EQ(units(chars.pointer<ob_array>()), items);
        // Converts in place: the same record holds the array before and the string after, so only
        // the string is left to free.
        EXPECT_EQ(ob_convert_chararray_to_string(session, &chars), 1u);
        EXPECT_EQ(chars.type, type_string);
        // c_str() cuts the expected text at the first zero, as the conversion does: eight items
        // for "hello" give the five characters back.
        EXPECT_EQ(take(chars.pointer<char16_t>()), items.c_str());
    }
    value_record chars;
    ot_create_chararray_from_string(session, u"twenty characters :-)", &chars);
    // Item 17, counted from 0, is the blank before the smiley. A zero there ends the text after 17
    // characters.
    array_item(chars.pointer<ob_array>(), 17)->bits = 0;
    EXPECT_EQ(take(ot_get_string_value(session, &chars)), u"twenty characters");
    // With the blank back, the full text returns, so reading the string left the array and the
    // items behind the zero untouched.
    array_item(chars.pointer<ob_array>(), 17)->bits = u' ';
    EXPECT_EQ(take(ot_get_string_value(session, &chars)), u"twenty characters :-)"s);
    ot_free_out_node(session, &chars);
    // No array gives an empty text and not a null pointer, for which take() would return "(none)".
    EXPECT_EQ(take(ot_get_string_from_chararray(session, nullptr)), u"");
    EXPECT_EQ(live(), before);
}

TEST_F(Texts, JoinTextsAndBlobs) {
    EXPECT_EQ(take(ot_string_cat(session, u"ab", u"c")), u"abc");
    EXPECT_EQ(take(ot_string_cat(session, nullptr, u"x")), u"x");
    EXPECT_EQ(take(ot_string_cat(session, u"x", nullptr)), u"x");
    // Null comes out only if both sides are null; with one null side the result is the other text.
    EXPECT_EQ(ot_string_cat(session, nullptr, nullptr), nullptr);
    EXPECT_EQ(take(ot_get_string_from_char(session, 0)), u"");

    ob_blob* blob = ob_alloc_blob(session, 3);
    std::memcpy(blob->data, "abc", 3);
    // The same blob on both sides: joining must leave its operands alone, as it is used again
    // below.
    ob_blob* joined = ot_binary_cat(session, blob, blob);
    EXPECT_EQ(joined->length, 6u);
    EXPECT_EQ(std::memcmp(joined->data, "abcabc", 6), 0);
    ob_free_value(session, joined);
    // Only the length is changed, no memory stands behind it. Twice 0x80000000 is 2^32, which
    // wraps to 0 in 32 bits, so the sum has to be checked before anything is allocated or copied.
    blob->length = 0x80000000;
    EXPECT_EQ(ot_binary_cat(session, blob, blob), nullptr);
    ob_free_value(session, blob);

    // The mark 0xFEFF is the same before and after, while 0x4100 becomes 0x0041, which is "A", and
    // 0x4200 becomes "B".
    char16_t swapped[] = {0xFEFF, 0x4100, 0x4200, 0};
    EXPECT_EQ(ot_swap_utf16_bytes(swapped), 0);
    EXPECT_EQ(swapped, std::u16string(u"\uFEFFAB"));
    // Points at the terminating zero, that is, at an empty text.
    EXPECT_EQ(ot_swap_utf16_bytes(swapped + 3), -1);
}

// A text of 2^30 characters, which all map the same megabyte of memory. Takes minutes with sanitizers.
#ifndef __SANITIZE_ADDRESS__
TEST_F(Texts, AJoinPastTheLargestSizeIsRefused) {
    // 2^31 bytes are 2^30 characters of two bytes, made of 2048 mappings of one megabyte.
    constexpr std::size_t bytes = std::size_t{1} << 31, part = 1 << 20;
    int file = memfd_create("text", 0);
    ASSERT_EQ(ftruncate(file, part), 0);
    // The page beyond the text stays anonymous and reads as zeros, which ends the text.
    void* space = mmap(nullptr, bytes + 4096, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(space, MAP_FAILED);
    for (std::size_t at = 0; at < bytes; at += part)
        mmap(static_cast<char*>(space) + at, part, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED, file, 0);
    // Filling the first part fills all of them, since they share the same memory.
    std::memset(space, 'x', part);
    auto* text = static_cast<const char16_t*>(space);
    EXPECT_EQ(ot_string_cat(session, text, text), nullptr);

    value_record record = string(u"x");
    // One character and longest_text more exceed the limit. The refusal must raise the error and
    // leave the old text in the record as it was.
    EXPECT_FALSE(values::append_text(session, &record, text, values::longest_text));
    EXPECT_TRUE(session.raised(20516));
    EXPECT_EQ(take(record.pointer<char16_t>()), u"x");
    munmap(space, bytes + 4096);
    close(file);
}
#endif

TEST_F(Texts, GrowInPlace) {
    value_record record = string(u"");
    constexpr std::uint32_t count = 1'000'000;
    std::u16string expected;
    // Appending one character at a time only works in reasonable time if the text is not copied on
    // each call: copying would move about 10^12 bytes in all.
    for (std::uint32_t i = 0; i < count; ++i) {
        auto unit = static_cast<char16_t>('a' + i % 26);
        expected += unit;
        ASSERT_TRUE(values::append_text(session, &record, &unit, 1));
    }
    EXPECT_EQ(values::text_length(session, record), count);
    EXPECT_EQ(record.pointer<char16_t>(), expected);

    // Appends the text to itself, with and without free room behind it.
    for (int i = 0; i < 3; ++i) {
        expected += expected;
        // Fetched anew in each round, as growing may move the text. The source lies in the very
        // block that grows, so the append must cope with it moving. Three rounds take the length
        // from 1,000,000 to 8,000,000.
        auto* text = record.pointer<char16_t>();
        ASSERT_TRUE(values::append_text(session, &record, text, values::text_length(session, record)));
        ASSERT_EQ(record.pointer<char16_t>(), expected);
    }

    // Other code shortens the text.
    values::forget_length(record.pointer<char16_t>());
    record.pointer<char16_t>()[3] = 0;
    EXPECT_EQ(values::text_length(session, record), 3u);
    ASSERT_TRUE(values::append_text(session, &record, u"def", 3));
    EXPECT_EQ(record.pointer<char16_t>(), std::u16string(u"abcdef"));
    // A text from ob_realloc_string has no stored length.
    record.set_pointer(ob_realloc_string(session, record.pointer<char16_t>(), 3));
    record.pointer<char16_t>()[2] = 0;
    EXPECT_EQ(values::text_length(session, record), 2u);
    ot_free_out_node(session, &record);
    EXPECT_EQ(live(), before);
}

TEST_F(Texts, ChangeInPlace) {
    value_record record = string(u"Hello, world");
    std::u16string expected = u"Hello, world";
    // The text becomes "Hello, old world", "Bye, old world", "Bye, new world", "Bye", an empty
    // text and "ab". Insertion, replacement by shorter and equal lengths, and removal up to the
    // end are all covered.
    const struct {
        std::size_t place, removed;
        std::u16string_view text;
    } changes[] = {{7, 0, u"old "}, {0, 5, u"Bye"}, {5, 3, u"new"}, {3, 11, u""}, {0, 3, u""}, {0, 0, u"ab"}};
    const char16_t* cell = nullptr;
    for (const auto& [place, removed, text] : changes) {
        expected.replace(place, removed, text);
        ASSERT_TRUE(values::replace_part(session, &record, place, removed, text));
        EXPECT_EQ(record.pointer<char16_t>(), expected);
        EXPECT_EQ(values::text_length(session, record), expected.size());
        // The first change may move the text. It also makes it longest, with 16 characters, so
        // every later result fits the same block and must stay there.
        if (!cell) cell = record.pointer<char16_t>();
        EXPECT_EQ(record.pointer<char16_t>(), cell) << "copied for " << place;
    }
    ot_free_out_node(session, &record);
    EXPECT_EQ(live(), before);
}

TEST_F(Texts, ABorrowedTextIsCopiedBeforeItGrows) {
    value_record owner = string(u"a"), borrower = owner;
    values::append_text(session, &owner, u"b", 1);
    // Copied again, because the append may have moved the owner's text and left the first copy
    // with an old pointer.
    borrower = owner;
    // Marks the text as not the borrower's own. An append must then make a new block; growing in
    // place would change the owner's text to "abc" as well.
    borrower.flags |= value_flag::read_only;
    values::append_text(session, &borrower, u"c", 1);
    // Both texts are freed separately, which is only right if they are two blocks.
    EXPECT_EQ(take(owner.pointer<char16_t>()), u"ab");
    EXPECT_EQ(take(borrower.pointer<char16_t>()), u"abc");
    EXPECT_EQ(live(), before);
}
