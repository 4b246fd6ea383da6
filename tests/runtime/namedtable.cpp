#include "objmgr/namedtable.h"

#include <thread>

#include "../../runtime/objmgr/types/declared.h"
#include "sections.h"
#include "testsession.h"

namespace {

class table_of_names {
  public:
    explicit table_of_names(COB_THIS* session, std::initializer_list<const char16_t*> names = {})
        : session_(session) {
        ob_init_looksym(session, &table, 8, 4, 50, 0);
        for (const char16_t* name : names) declare(name);
    }
    ~table_of_names() { ob_del_looksym(session_, &table); }

    ob_index declare(const char16_t* name, std::uint16_t flags = value_word::inline16,
                     std::uint16_t type = type_int) {
        std::uint32_t error = 9;
        ob_index index = ob_var_declare(session_, &table, name, flags, 0, type, &error);
        EXPECT_EQ(error, 0u);
        return index;
    }
    ob_index find(const char16_t* name) { return ob_looksym_reference(session_, &table, name); }

    ob_looksym table;

  private:
    COB_THIS* session_;
};

std::vector<std::byte> written(COB_THIS* session, ob_looksym* table) {
    return written_section(session, [&] { return ob_looksym_write(session, table); });
}

std::uint32_t read(COB_THIS* session, const std::vector<std::byte>& bytes, ob_looksym* table,
                   looksym_use use = looksym_use::variables, shr_subpool subpool = 0) {
    return read_section(session, bytes, [&] { return ob_looksym_read(session, table, subpool, use); });
}

}  // namespace

TEST(NamedTable, FindsNamesInAnyCase) {
    test_session session;
    table_of_names names(session);
    for (int i = 0; i < 500; ++i)
        EXPECT_EQ(names.declare((u"Név" + std::u16string(1, char16_t(0x4E00 + i))).c_str()), i);
    EXPECT_EQ(names.find(u"NÉV\x4E07"), 7);
    EXPECT_EQ(names.find(u"nev\x4E07"), no_index);
    EXPECT_EQ(names.declare(u"név\x4E07"), 7) << "declared already";
    EXPECT_FALSE(names.table.names->entries[names.table.names->count].is_declared());

    session->declared->refuse_duplicate_symbols = 1;
    std::uint32_t status;
    EXPECT_EQ(ob_looksym_declare(session, &names.table, u"név\x4E07", &status), no_index);
    EXPECT_EQ(status, looksym_duplicate);
}

TEST(NamedTable, LookupTakesNoMemory) {
    test_session session;
    table_of_names names(session, {u"a", u"b"});
    shr_fail_allocation(1);
    EXPECT_EQ(names.find(u"b"), 1);
    EXPECT_EQ(names.find(u"c"), no_index);
    EXPECT_EQ(shr_fail_allocation(0), 1u);
}

TEST(NamedTable, KeepsEqualNamesSideBySide) {
    test_session session;
    table_of_names names(session, {u"f", u"g"});
    std::uint32_t status;
    EXPECT_EQ(ob_looksym_declare_routine(session, &names.table, u"F", &status), 2);
    EXPECT_EQ(ob_looksym_declare_routine(session, &names.table, u"f", &status), 3);
    EXPECT_EQ(names.find(u"f"), 0);
    EXPECT_EQ(objmgr::next_of_name(session, &names.table, u"f", 0), 2);
    EXPECT_EQ(objmgr::next_of_name(session, &names.table, u"f", 2), 3);
    EXPECT_EQ(objmgr::next_of_name(session, &names.table, u"f", 3), no_index);

    EXPECT_EQ(ob_looksym_rename(session, &names.table, 2, u"h"), looksym_ok);
    EXPECT_EQ(names.find(u"h"), 2);
    EXPECT_EQ(objmgr::next_of_name(session, &names.table, u"f", 0), 3);
    ob_looksym_delete_routine(session, &names.table, 0);
    EXPECT_EQ(names.find(u"f"), 3);
    EXPECT_EQ(ob_looksym_delete(session, &names.table, 3), looksym_ok);
    EXPECT_EQ(names.find(u"f"), no_index);
    EXPECT_EQ(ob_looksym_rename(session, &names.table, 3, u"i"), looksym_absent);
}

TEST(NamedTable, DeletedNamesGiveWayToDeclaredOnes) {
    test_session session;
    table_of_names names(session, {u"x", u"y"});
    ob_looksym_delete(session, &names.table, 0);
    ob_looksym_delete(session, &names.table, 1);
    EXPECT_EQ(names.declare(u"x"), 2);
    std::vector<std::byte> bytes = written(session, &names.table);
    ob_looksym copy;
    ASSERT_EQ(read(session, bytes, &copy), 0u);
    EXPECT_EQ(ob_looksym_reference(session, &copy, u"x"), 2);
    EXPECT_EQ(ob_looksym_reference(session, &copy, u"y"), 1);
    ob_del_looksym(session, &copy);
}

TEST(NamedTable, ReadsWhatWasWritten) {
    test_session session;
    table_of_names names(session);
    names.declare(u"small", value_word::inline64, type_longptr);
    names.declare(u"wide", value_word::inline64, type_longptr);
    names.declare(u"text", value_word::heap, type_string);
    std::uint16_t bounds[] = {0x4001, 0, 1, 0, 10, 0};
    std::uint32_t error;
    EXPECT_EQ(ob_array_declare(session, &names.table, u"array", 0x2D00, 0, type_long,
                               reinterpret_cast<const ob_arraydef*>(bounds), &error),
              3);
    ob_lookup_entry* entries = names.table.names->entries;
    entries[0].value.bits = static_cast<std::uint64_t>(-5);
    entries[1].value.bits = 0x123456789A;
    entries[2].value.set_pointer(&session);
    std::vector<std::byte> bytes = written(session, &names.table);
    entries[2].value.bits = 0;

    ob_looksym copy;
    ASSERT_EQ(read(session, bytes, &copy), 0u);
    EXPECT_FALSE(copy.pool->symbols.load()) << "costs nothing until it is searched";
    EXPECT_EQ(copy.entry(0)->value.as_longptr(), -5);
    EXPECT_EQ(copy.entry(1)->value.as_longptr(), 0x123456789A);
    EXPECT_EQ(copy.entry(2)->value.bits, 0u);
    EXPECT_EQ(copy.entry(3)->data_offset, entries[3].data_offset);
    EXPECT_EQ(ob_looksym_reference(session, &copy, u"array"), 3);
    EXPECT_EQ(written(session, &copy), bytes);
    ob_del_looksym(session, &copy);
}

TEST(NamedTable, TakesFunctionsOfFieldsFromFilesAlone) {
    test_session session;
    table_of_names names(session, {u"field"});
    ob_lookup_entry& field = names.table.names->entries[0];
    field.attributes = 2;
    field.value = {16, value_word::heap, type_string};
    std::vector<std::byte> bytes = written(session, &names.table);
    for (looksym_use use : {looksym_use::fields, looksym_use::variables}) {
        ob_looksym copy;
        ASSERT_EQ(read(session, bytes, &copy, use), 0u);
        EXPECT_EQ(copy.entry(0)->value.bits, use == looksym_use::fields ? 16u : 0u);
        ob_del_looksym(session, &copy);
    }
}

TEST(NamedTable, RefusesWhatHasNoRoomInAnEntry) {
    test_session session;
    table_of_names names(session);
    for (int i = 1; i <= 3276; ++i) names.declare(std::u16string(1, char16_t(i + 0x4E00)).c_str());
    EXPECT_FALSE(written(session, &names.table).empty());
    names.declare(u"one more");
    EXPECT_TRUE(written(session, &names.table).empty()) << "a part must not be stored";
}

TEST(NamedTable, RefusesDamagedSections) {
    test_session session;
    table_of_names names(session, {u"a", u"b"});
    std::vector<std::byte> whole = written(session, &names.table);
    ob_looksym copy;
    for (std::size_t size = 0; size < whole.size(); ++size) {
        EXPECT_EQ(read(session, {whole.begin(), whole.begin() + size}, &copy), 1u) << size;
        ob_del_looksym(session, &copy);
    }
    constexpr std::size_t entry_size = 20, name_at = 8;
    for (auto [place, value] : {std::pair{name_at, 0x7F}, {name_at, 1}, {name_at + 3, 0x7F}}) {
        std::vector<std::byte> damaged = whole;
        damaged[whole.size() - entry_size + place] = static_cast<std::byte>(value);
        EXPECT_EQ(read(session, damaged, &copy), 1u) << place;
        ob_del_looksym(session, &copy);
    }
}

TEST(NamedTable, SurvivesLackOfMemory) {
    test_session session;
    table_of_names names(session, {u"a", u"b"});
    std::vector<std::byte> bytes = written(session, &names.table);
    for (std::uint64_t nth = 1;; ++nth) {
        ob_looksym copy;
        shr_fail_allocation(nth);
        std::uint32_t status = read(session, bytes, &copy);
        ob_index found = status == 0 ? ob_looksym_reference(session, &copy, u"b") : no_index;
        bool untouched = shr_fail_allocation(0) != 0;
        EXPECT_TRUE(!untouched || found == 1);
        ob_del_looksym(session, &copy);
        if (untouched) break;
    }
}

TEST(NamedTableThreads, ShareOneHash) {
    constexpr int count = 300, thread_count = 4;
    auto name = [](int i) { return std::u16string(1, static_cast<char16_t>(0x4E00 + i)); };
    test_session owner;
    table_of_names names(owner);
    for (int i = 0; i < count; ++i) names.declare(name(i).c_str());
    ob_looksym shared;
    shr_heap* group_heap = shr_heap_create(0);
    ASSERT_EQ(read(owner, written(owner, &names.table), &shared, looksym_use::variables,
                   shr_subpool_create(group_heap)),
              0u);

    std::atomic<int> ready{0};
    auto search = [&] {
        shr_heap* heap = shr_heap_create(0);
        COB_THIS session{};
        session.heap = heap;
        session.run_mode = mode_run;
        ob_looksym copy = shared;
        copy.names = ob_lookup_copy(&session, shared.names, shr_subpool_create(heap));
        for (++ready; ready < thread_count;) std::this_thread::yield();
        for (int i = 0; i < count; ++i) EXPECT_EQ(ob_looksym_reference(&session, &copy, name(i).c_str()), i);
        shr_heap_destroy(heap);
    };
    std::vector<std::jthread> threads;
    for (int i = 0; i < thread_count; ++i) threads.emplace_back(search);
    threads.clear();
    EXPECT_TRUE(shared.pool->symbols.load());
    shr_heap_destroy(group_heap);
}
