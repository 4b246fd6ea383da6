#include "objmgr/constantpool.h"

#include "sections.h"
#include "testsession.h"

namespace {

std::uint32_t add_text(COB_THIS* session, ob_conpool* pool, std::u16string text) {
    auto size = static_cast<std::uint32_t>((text.size() + 1) * sizeof(char16_t));
    return ob_add_const_data(session, pool, text.c_str(), conpool_text, 1, size);
}

std::uint32_t add_blob(COB_THIS* session, ob_conpool* pool, std::string_view bytes) {
    auto length = static_cast<std::uint32_t>(bytes.size());
    std::string blob(reinterpret_cast<const char*>(&length), sizeof length);
    blob.append(bytes).push_back(0);
    return ob_add_const_data(session, pool, blob.data(), conpool_text, 1,
                             static_cast<std::uint32_t>(blob.size()));
}

std::vector<std::byte> written(COB_THIS* session, ob_conpool* pool) {
    return written_section(session, [&] { return ob_const_write(session, pool); });
}

ob_conpool* read(COB_THIS* session, const std::vector<std::byte>& bytes) {
    return read_section(session, bytes, [&] { return ob_const_read(session, 100, 0, true); });
}

}  // namespace

TEST(ConstantPool, SharesEqualTextsAndBlobsAlone) {
    test_session session;
    ob_conpool* pool = ob_init_conpool(session, 32, 0);
    EXPECT_EQ(add_text(session, pool, u"       "), 0u);
    std::uint32_t text = add_text(session, pool, u"ab");
    EXPECT_EQ(text, 16u);
    double number = 2.5;
    EXPECT_EQ(ob_add_const_data(session, pool, &number, 4, 1, sizeof number), 24u);
    EXPECT_EQ(add_text(session, pool, u"ab"), text);
    EXPECT_NE(add_text(session, pool, u"AB"), text);
    EXPECT_NE(add_text(session, pool, u"a"), text);

    std::uint32_t blob = add_blob(session, pool, "one");
    EXPECT_EQ(add_blob(session, pool, "one"), blob);
    EXPECT_NE(add_blob(session, pool, "two"), blob) << "equal length is not equality";
    EXPECT_EQ(ob_add_const_data(session, pool, &number, 24, 1, sizeof number), no_offset);
    ob_del_conpool(session, pool);
}

TEST(ConstantPool, KeepsItemsWhileGrowing) {
    test_session session;
    ob_conpool* pool = ob_init_conpool(session, 10, 0);
    std::vector<std::uint32_t> offsets;
    for (int i = 0; i < 2000; ++i) {
        // The added text lies in the pool's own memory, which may move while the pool grows.
        std::uint32_t offset =
            add_text(session, pool, u"item " + std::u16string(i % 50, u'x') + char16_t(i + 1));
        offsets.push_back(ob_add_const_data(session, pool, pool->text(offset) + 5, conpool_text, 1,
                                            (i % 50 + 2) * sizeof(char16_t)));
    }
    for (int i = 0; i < 2000; ++i)
        EXPECT_EQ(pool->text(offsets[i]), std::u16string(i % 50, u'x') + char16_t(i + 1));
    ob_del_conpool(session, pool);
}

TEST(ConstantPool, ReadsWhatWasWritten) {
    test_session session;
    ob_conpool* pool = ob_init_conpool(session, 32, 0);
    std::uint32_t text = add_text(session, pool, u"name");
    std::uint16_t throws[] = {1, 2, 3};
    ob_add_const_data(session, pool, throws, conpool_throws, 3, sizeof throws);
    std::vector<std::byte> bytes = written(session, pool);

    ob_conpool* copy = read(session, bytes);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->text(text | group_pool_reference), std::u16string(u"name"));
    EXPECT_EQ(copy->mapping[0].count, 3);
    EXPECT_EQ(written(session, copy), bytes);
    EXPECT_NE(add_text(session, copy, u"name"), add_text(session, copy, u"name"));
    EXPECT_TRUE(copy->holds_text(text));
    EXPECT_FALSE(copy->holds_text(text + 1));
    EXPECT_FALSE(copy->holds_text(copy->used));
    ob_del_conpool(session, copy);
    ob_del_conpool(session, pool);
}

TEST(ConstantPool, ReadsOlderForms) {
    test_session session;
    ob_conpool* pool = read_section(session, bytes_of({4, 0, 0, 0, 'a', 0, 0, 0}),
                                    [&] { return ob_old_const_read(session, 10, 0); });
    ASSERT_TRUE(pool);
    EXPECT_EQ(pool->text(0), std::u16string(u"a"));
    ob_del_conpool(session, pool);

    pool = read_section(session, bytes_of({2, 0, 0, 0, 8, 0, 0, 0, 7, 0, 1, 0, 2, 0, 0, 0, 5, 0}),
                        [&] { return ob_const_read_chg(session, 10, 0); });
    ASSERT_TRUE(pool);
    EXPECT_EQ(pool->mapping[0].kind, 1);
    EXPECT_EQ(pool->mapping[0].offset, 2u);
    EXPECT_EQ(pool->mapping[0].count, 5);
    ob_del_conpool(session, pool);
}

TEST(ConstantPool, RefusesDamagedSections) {
    test_session session;
    const std::vector<std::byte> damaged[] = {
        bytes_of({2, 0, 0, 0}),
        bytes_of({4, 0, 0, 0, 0, 0, 0, 0, 'a', 0}),
        bytes_of({0xFF, 0xFF, 0xFF, 0xFF, 0, 0, 0, 0, 'a', 0}),
        bytes_of({2, 0, 0, 0, 4, 0, 0, 0, 'a', 0, 0, 0, 0, 0}),
        bytes_of({2, 0, 0, 0, 8, 0, 0, 0, 'a', 0, 9, 0, 0, 0, 1, 0, 1, 0}),
    };
    for (const auto& bytes : damaged) EXPECT_FALSE(read(session, bytes));
}

TEST(ConstantPool, StoresValuesWithoutPointers) {
    int cell = 0;
    auto address = reinterpret_cast<std::uint64_t>(&cell);
    struct {
        value_record value, loaded;
    } cases[] = {
        {{5, value_word::inline16, type_int}, {5, value_word::inline16, type_int}},
        {{0xFFFFFFFF, value_word::inline32, type_long}, {0xFFFFFFFF, value_word::inline32, type_long}},
        {{~0ull, value_word::inline64, type_longptr}, {~0ull, value_word::inline64, type_longptr}},
        {{0x80000010, 0x1000, type_string}, {0x80000010, 0x1000, type_string}},
        {{0, value_word::heap, type_string}, {0, value_word::heap, type_string}},
        {{address, value_word::heap, type_string}, {0, value_word::heap | value_flag::null, type_string}},
        {{address, value_word::array | 0x0C00, type_int}, {0, value_word::array | 0x0C00, type_int}},
    };
    for (const auto& [value, loaded] : cases) {
        value_record result = objmgr::stored_value(value).load();
        EXPECT_EQ(result.bits, loaded.bits);
        EXPECT_EQ(result.flags, loaded.flags);
        EXPECT_EQ(result.type, loaded.type);
    }
    objmgr::stored_value pointer(value_record{0, value_word::heap, type_string});
    pointer.bits = 0x1000;
    EXPECT_EQ(pointer.load().bits, 0u) << "a file names no memory";
    EXPECT_TRUE(pointer.load().is_null());
}

TEST(ConstantPool, KnowsWhichConstantsItHolds) {
    test_session session;
    ob_conpool* pool = ob_init_conpool(session, 32, 0);
    std::uint32_t blob = add_blob(session, pool, "four");
    std::uint32_t end = pool->used;
    std::uint32_t lying = 1000;
    std::uint32_t false_blob = ob_add_const_data(session, pool, &lying, 20, 1, sizeof lying);
    ob_array_constant head{no_index, type_string, 0, 0, 1, 12, 1, {}};
    std::string array(reinterpret_cast<const char*>(&head), sizeof head);
    array.append(8, '\0');
    value_record item{blob, value_word::constant, type_blob};
    array.append(reinterpret_cast<const char*>(&item), sizeof item);
    std::uint32_t good = ob_add_const_data(session, pool, array.data(), conpool_array, 1, array.size());
    array[8] = 2;  // a count of one item more than there are
    std::uint32_t bad = ob_add_const_data(session, pool, array.data(), conpool_array, 1, array.size());

    struct {
        std::uint32_t offset;
        std::uint16_t type;
        std::uint16_t flags;
        bool fits;
    } cases[] = {
        {blob, type_blob, 0, true},
        {false_blob, type_blob, 0, false},
        {end, type_decimal, 0, true},
        {pool->used - 8, type_decimal, 0, false},
        {pool->used, type_string, 0, false},
        {0x7FFFFFFF, type_int, 0, false},
        {good, type_blob, value_flag::array, true},
        {bad, type_blob, value_flag::array, false},
        {0, type_cursor, 0, true},
        {pool->used - 8, type_cursor, 0, false},
    };
    for (const auto& [offset, type, flags, fits] : cases) {
        value_record value{offset, static_cast<std::uint16_t>(value_word::constant | flags), type};
        EXPECT_EQ(objmgr::constant_fits(value, nullptr, pool), fits) << offset << " of type " << type;
    }
    value_record shared{blob | group_pool_reference, value_word::constant, type_blob};
    EXPECT_TRUE(objmgr::constant_fits(shared, pool, nullptr));
    EXPECT_FALSE(objmgr::constant_fits(shared, nullptr, pool));
    ob_del_conpool(session, pool);
}
