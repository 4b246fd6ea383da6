#include "objmgr/globalsymbols.h"

#include "sections.h"
#include "testsession.h"

namespace {

constexpr std::uint16_t reference = 0, declaration = 1;

class group_of_symbols {
  public:
    explicit group_of_symbols(COB_THIS* session) : session_(session) {
        group.pool = ob_init_conpool(session, 200, 0);
        group.symbols = ob_init_glbsym(session, 10, 0);
    }
    ~group_of_symbols() {
        ob_del_glbsym(session_, group.symbols);
        ob_del_conpool(session_, group.pool);
    }
    const char16_t* name(const ob_glbsym_entry* entry) const { return group.pool->text(entry->name_offset); }

    ob_group group{};

  private:
    COB_THIS* session_;
};

}  // namespace

TEST(GlobalSymbols, AreFoundByNameKindAndDeclaration) {
    test_session session;
    group_of_symbols symbols(session);
    ob_group* group = &symbols.group;
    EXPECT_EQ(ob_add_glbsym_var(session, group, u"x", declaration, type_int, 4), 0);
    EXPECT_EQ(ob_add_glbsym_var(session, group, u"X", declaration, type_long, 5), 0);
    EXPECT_EQ(ob_add_glbsym_var(session, group, u"x", reference, type_int, 6), 1);
    EXPECT_EQ(ob_add_glbsym_func(session, group, u"x", declaration, no_class, no_index), 2);
    // A table with few names is searched one by one, a larger one by hash, also after further additions.
    for (int i = 0; i < 60; ++i) {
        std::u16string name = u"lib:n" + std::u16string(1, static_cast<char16_t>(0x4E00 + i));
        EXPECT_EQ(ob_add_glbsym_var(session, group, name.c_str() + 4, declaration, type_int, i), 3 + i);
        ob_glbsym_entry* found = ob_glbsym_decl_search(session, group, name.c_str(), glbsym_variable);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->symbol_id, i);
        EXPECT_EQ(ob_glbsym_decl_search(session, group, u"x", glbsym_variable)->symbol_id, 5);
        EXPECT_EQ(ob_glbsym_decl_search(session, group, u"x", glbsym_class), nullptr);
    }
}

TEST(GlobalSymbols, KeepTheSmallestLevelOfAClass) {
    test_session session;
    group_of_symbols symbols(session);
    for (auto [level, kept] : {std::pair{3, 3u}, {2, 2u}, {5, 2u}}) {
        ob_index index =
            ob_add_glbsym_class(session, &symbols.group, u"w_main", reference, level, 7, 0x8001, no_class);
        ASSERT_EQ(index, 0);
        EXPECT_EQ(symbols.group.symbols->entries[0].level(), kept);
    }
    ob_update_class_ref_level(symbols.group.symbols, 0, 1, 1);
    EXPECT_EQ(symbols.group.symbols->entries[0].flags, glbsym_class | 1 << 7 | 1 << 10);
}

TEST(GlobalSymbols, AreWalkedInOrder) {
    test_session session;
    group_of_symbols symbols(session);
    ob_group* group = &symbols.group;
    ob_add_glbsym_var(session, group, u"a", declaration, type_int, 0);
    ob_add_glbsym_class(session, group, u"b", reference, 0, 1, 0x8000, no_class);
    ob_add_glbsym_func(session, group, u"c", declaration, 0x8000, 1);
    std::u16string declared, referred;
    std::uint32_t cursor = 0;
    while (ob_glbsym_entry* entry = ob_next_glbsym_decl(session, group->symbols, glbsym_any, &cursor))
        declared += symbols.name(entry);
    cursor = 0;
    while (ob_glbsym_entry* entry = ob_next_glbsym_ref(session, group->symbols, &cursor))
        referred += symbols.name(entry);
    EXPECT_EQ(declared, u"ac");
    EXPECT_EQ(referred, u"b");

    std::uint32_t count;
    ob_global_var_info* found = ob_collect_global_vars_of_type(session, group, type_int, &count);
    ASSERT_EQ(count, 1u);
    EXPECT_EQ(found->name, std::u16string(u"a"));
    ob_free_memory(session, found);
    EXPECT_FALSE(ob_collect_global_vars_of_type(session, group, type_blob, &count));
}

TEST(GlobalSymbols, ReadBothStoredForms) {
    test_session session;
    group_of_symbols symbols(session);
    ob_add_glbsym_class(session, &symbols.group, u"b", declaration, 2, 1, 0x8000, 0x4003);
    const ob_glbsym_entry& entry = symbols.group.symbols->entries[0];
    std::vector<std::byte> bytes =
        written_section(session, [&] { return ob_glbsym_write(session, symbols.group.symbols); });
    std::vector<std::byte> old = bytes;
    old.erase(old.begin() + 4, old.begin() + 6);  // the old format lacks the high half of the name's offset

    for (auto [stored, reader] : {std::pair{bytes, &ob_glbsym_read}, {old, &ob_old_glbsym_read}}) {
        ob_glbsym* table = read_section(session, stored, [&, read = reader] { return read(session, 10, 0); });
        ASSERT_TRUE(table);
        EXPECT_EQ(table->count, 1u);
        EXPECT_EQ(std::memcmp(table->entries, &entry, sizeof entry), 0);
        EXPECT_TRUE(table->names_lie_in(*symbols.group.pool));
        table->entries->name_offset = 0x1000;
        EXPECT_FALSE(table->names_lie_in(*symbols.group.pool));
        ob_del_glbsym(session, table);
        std::vector<std::byte> cut(stored.begin(), stored.end() - 1);
        EXPECT_FALSE(read_section(session, cut, [&, read = reader] { return read(session, 10, 0); }));
    }
}
