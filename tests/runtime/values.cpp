/*
 * Checks the basic value layer: type keywords and their properties, the release of value records,
 * and memory blocks for external calls. Type ids are found from keywords and then drive the
 * lookups of category, ownership and flags. The release checks count live blocks in the session's
 * value subpool before and after a call, so a cell that is freed wrongly or leaked shows as a
 * changed count.
 */
#include <gtest/gtest.h>

#include "testsession.h"

TEST(ValueTypes, KeywordsAndProperties) {
    struct {
        const char16_t* name;
        std::uint16_t type, category, owns, declared_kind, flags, initial_flags;
    } const cases[] = {
        {u"int", type_int, 1, 0, 1, 0x0400, 0x0400},
        {u"unsignedinteger", type_uint, 1, 0, 1, 0x0400, 0x0400},
        {u"long", type_long, 1, 0, 7, 0x1C00, 0x1C00},
        {u"real", type_real, 1, 0, 2, 0x0800, 0x0800},
        {u"dec", type_decimal, 1, 1, 3, 0x0C3E, 0x0C3E},
        {u"blob", type_blob, 3, 1, 7, 0x0C00, 0x0C00},
        {u"objhandle", type_longptr, 1, 0, 6, 0x1800, 0x1800},
        {u"longlong", type_longlong, 1, 1, 3, 0x0C00, 0x0C00},
        {u"char", type_char, 2, 0, 1, 0x0400, 0x0400},
        {u"boolean", type_boolean, 3, 0, 1, 0x0400, 0x0400},
        {u"\1cursor", type_cursor, 3, 1, 4, 0x1000, 0xFEC1},  // the record keeps its flags
        {u"vartype", type_any, 0, 0, 1, 0x0400, 0xFEC1},
    };
    test_session session;
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.type);
        EXPECT_EQ(ot_type_srch(expected.name), expected.type);
        EXPECT_EQ(ot_type_attr(expected.type), expected.category);
        value_record record{0x1234, 0, expected.type};
        EXPECT_EQ(ot_type_loc(session, &record), expected.owns);
        EXPECT_EQ(ot_storage_kind_for_type(session, nullptr, expected.type), expected.declared_kind);
        EXPECT_EQ(ot_flags_for_type(session, class_handle(no_index, expected.type)), expected.flags);
        // The start value works out to 0xFEC1. Rows that expect 0xFEC1 are therefore types whose
        // initialisation leaves the flags alone, while dec has to set the cleared bits 0x003E
        // itself to reach 0x0C3E.
        record.flags = 0xFFFF & ~0x0100 & 0xFFC1;
        ot_init_value_of_type(session, &record, expected.type);
        EXPECT_EQ(record.flags, expected.initial_flags);
    }
    EXPECT_EQ(ot_type_srch(u"void"), no_index);
    EXPECT_EQ(ot_type_srch(u""), no_index);
    EXPECT_EQ(ot_get_class_name(session, nullptr, type_char), std::u16string(u"character"));
    EXPECT_EQ(ot_type_attr(0x4001), 3);
    EXPECT_EQ(ot_type_attr(no_class), 0);
}

TEST(ValueRecord, FreesOnlyWhatItOwns) {
    test_session session;
    auto live = [&] { return shr_subpool_stats(session->heap, session->value_subpool).live_blocks; };
    std::size_t before = live();
    auto text_record = [&](std::uint16_t flags) {
        value_record record{0, static_cast<std::uint16_t>(value_word::heap | flags), type_string};
        record.set_pointer(ob_dup_string(session, u"text"));
        return record;
    };

    value_record record = text_record(0);
    // Four characters and the terminator, two bytes each, make 10.
    EXPECT_EQ(ot_value_cell_size(session, &record, nullptr), 10u);
    ot_free_out_node(session, &record);
    EXPECT_EQ(record.bits, 0u);
    EXPECT_EQ(live(), before);

    // Null records and borrowed ones don't own their text.
    for (std::uint16_t flags : {value_flag::null, value_flag::read_only}) {
        record = text_record(flags);
        // The pointer is kept aside because the record can't be relied on after the release; the
        // text is still live and is freed by hand, so the next round starts from the same count.
        auto* text = record.pointer<char16_t>();
        ot_free_out_node(session, &record);
        EXPECT_EQ(live(), before + 1);
        ob_free_value(session, text);
    }
    // A borrowed number in a heap cell is a copy, so it is freed.
    record = {0, value_word::heap | value_flag::read_only, type_double};
    double number = 1;
    record.set_pointer(ob_dup_double(session, &number));
    ot_free_out_node(session, &record);
    EXPECT_EQ(live(), before);

    // A record doesn't own its slot's cell, or anything else within the expression stack.
    expr_stack_slot stack[2]{};
    // The range given by base and capacity is what marks a cell as part of the stack. Both the
    // slot's own cell and the address just past the last slot must be left unfreed, though the
    // record is still cleared.
    session->expr_stack_base = stack;
    session->expr_stack_capacity = 2;
    stack[0].value = {0, value_word::heap, type_double};
    for (void* cell : {static_cast<void*>(stack[0].cell), static_cast<void*>(stack + 2)}) {
        stack[0].value.set_pointer(cell);
        ot_free_val_ptr(session, &stack[0].value);
        EXPECT_EQ(stack[0].value.bits, 0u);
    }
    // The session was declared first and outlives the local array, so its stack is set up again
    // before the array goes away.
    ot_init_expr_stack(session);
}

TEST(ValueRecord, ExternalCallBlocksMoveWithTheirContents) {
    test_session session;
    auto* block = static_cast<char*>(ot_realloc_extcall_block(session, nullptr, 100, 0));
    std::memset(block, 7, 100);
    // Growing may move the block, so the old pointer is replaced; byte 99 is the last of the
    // original contents.
    block = static_cast<char*>(ot_realloc_extcall_block(session, block, 5000, 0));
    EXPECT_EQ(block[99], 7);
    ot_free_extcall_block(session, block);
    ot_free_extcall_block(session, nullptr);
}
