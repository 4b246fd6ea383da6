#include "objmgr/routinelist.h"

#include <numeric>

#include "objmgr/calls.h"
#include "sections.h"
#include "testsession.h"

namespace {

class list_of_routines {
  public:
    explicit list_of_routines(COB_THIS* session) : list(ob_init_routlist(session, 2, 0)), session_(session) {}
    ~list_of_routines() { ob_del_routlist(session_, list); }

    ob_routine& add(std::uint16_t key) {
        std::uint16_t id = ob_add_routine(session_, list, 0, key, 0);
        EXPECT_LT(id, list->count);
        return list->routines[id];
    }
    void set_code(ob_routine& routine, std::uint32_t words, std::uint32_t lines) {
        ob_pcode_blk* block = routine.pcode;
        block->code = static_cast<std::uint16_t*>(shr_heap_alloc(session_->heap, words * 2, 0));
        std::iota(block->code, block->code + words, std::uint16_t{1});
        block->code_bytes = words * 2;
        block->table = static_cast<ob_pcode_line*>(shr_heap_alloc(session_->heap, lines * 4, 0));
        std::fill_n(block->table, lines, ob_pcode_line{7, 0});
        block->table_count = lines;
        block->stack_depth = 3;
    }

    ob_routlist* list;

  private:
    COB_THIS* session_;
};

std::vector<std::byte> written(COB_THIS* session, ob_routlist* list) {
    return written_section(session, [&] { return ob_routlist_write(session, list); });
}

ob_routlist* read(COB_THIS* session, const std::vector<std::byte>& bytes) {
    return read_section(session, bytes, [&] { return ob_routlist_read(session, 2, 0); });
}

}  // namespace

TEST(Routines, HaveIdsAndKeys) {
    test_session session;
    list_of_routines routines(session);
    for (std::uint16_t i = 0; i < 20; ++i)
        EXPECT_EQ(ob_add_routine(session, routines.list, i & 1, 100 + i, 0), i | (i & 1 ? 0x8000 : 0));
    for (std::uint16_t i = 0; i < 20; ++i) {
        EXPECT_EQ(ob_search_routlist(session, routines.list, 100 + i), i);
        EXPECT_EQ(routines.list->routines[i].header, &routines.list->headers[i]);
    }
    EXPECT_EQ(ob_search_routlist(session, routines.list, 5), no_index);
    EXPECT_EQ(ob_reserve_routines(session, routines.list, 32768, 0), no_index);

    ob_pcode_blk* code = routines.list->routines[3].pcode;
    EXPECT_TRUE(ob_reuse_routine(session, routines.list, 0x8003, 55, 0, 0));
    EXPECT_EQ(routines.list->routines[3].pcode, code);
    EXPECT_EQ(routines.list->headers[3].key, 55);
    EXPECT_TRUE(ob_reuse_routine(session, routines.list, 3, 56, 0, 1));
    ob_del_routine(session, &routines.list->routines[3]);
    EXPECT_TRUE(ob_reuse_routine(session, routines.list, 3, 57, 0, 0));
    EXPECT_TRUE(routines.list->routines[3].pcode && routines.list->routines[3].pool);
    EXPECT_FALSE(ob_reuse_routine(session, routines.list, 20, 1, 0, 1));
}

TEST(Routines, AreReadAsWritten) {
    test_session session;
    list_of_routines routines(session);
    ob_routine& first = routines.add(1);
    routines.set_code(first, 20, 2);
    std::uint32_t error;
    ob_var_declare(session, &first.locals, u"local", value_word::inline16, 0, type_int, &error);
    ob_reserve_routines(session, routines.list, 1, 0);
    routines.add(2);
    std::vector<std::byte> bytes = written(session, routines.list);

    ob_routlist* copy = read(session, bytes);
    ASSERT_TRUE(copy);
    EXPECT_EQ(written(session, copy), bytes);
    EXPECT_EQ(copy->routines[0].pcode->code[19], 20);
    EXPECT_EQ(copy->routines[0].pcode->table[1].line, 7);
    EXPECT_EQ(ob_looksym_reference(session, &copy->routines[0].locals, u"local"), 0);
    EXPECT_EQ(copy->routines[1].pcode, nullptr);

    EXPECT_TRUE(ob_routlist_strip_pcode(session, copy));
    EXPECT_LT(written(session, copy).size(), bytes.size());
    ob_del_routlist(session, copy);
    for (std::size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(read(session, {bytes.begin(), bytes.begin() + size})) << size;
}

TEST(Routines, RefuseCodeThatHasNoRoomInAnEntry) {
    test_session session;
    for (auto [words, lines, fits] : {std::tuple{32767, 1, true}, {32768, 1, false}, {1, 65536, false}}) {
        list_of_routines routines(session);
        routines.set_code(routines.add(1), words, lines);
        EXPECT_EQ(!written(session, routines.list).empty(), fits);
    }
}
