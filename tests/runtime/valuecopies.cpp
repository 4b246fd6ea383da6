/*
 * Tests who owns the data of a value when it is initialised, copied, moved to the constant pool of
 * a group and brought back to the heap. Most tests make values from text, put them through the ot_
 * functions, and compare bits to see whether data is shared and text to see whether it is intact.
 * Each record that owns data has to be freed once, and the counts of live blocks and objects at
 * the end show a missing release. The last test writes a library and loads it in a second session,
 * so that a constant is read from another group's pool.
 */
#include <gtest/gtest.h>

#include "objmgr/variables.h"
#include "testobjects.h"
#include "testprogram.h"
#include "testvalues.h"

namespace {

class ValueCopies : public testing::Test {
  protected:
    // The current group supplies the pool that constants are moved to, so it has to exist before a
    // test starts.
    ValueCopies() { session->current_group = ob_create_group_structure(session, u"w_main"); }
    ~ValueCopies() override {
        // Takes the group out of the session before deleting it, so the session never refers to a
        // deleted group. The count that follows covers what the test itself forgot to free.
        ob_del_group_structure(session, std::exchange(session->current_group, nullptr));
        EXPECT_EQ(session.live(), 0u);
    }
    value_record make(std::string_view text) { return session.make(text); }

    test_values session;
};

// Types whose data lies in a cell of its own, with the address in bits. A plain copy of such a
// record shares the cell, which is what these tests are about.
constexpr const char* in_cells[] = {"double 1.5",    "decimal 12.50", "string abc",
                                    "string ",       "blob abc",      "date 2026-12-26",
                                    "time 10:30:05", "longlong -5",   "datetime 2026-12-26 10:30:05"};

}  // namespace

TEST_F(ValueCopies, GoToThePoolAndComeBack) {
    ob_group* group = session->current_group;
    for (const char* text : in_cells) {
        SCOPED_TRACE(text);
        value_record value = make(text);
        value.flags |= value_flag::autoinstantiated;  // sets the detail to 2, which has to stay
        std::uint32_t success = 0;
        // Moving frees the heap cell and leaves an offset into the pool in bits, marked with
        // group_pool_reference. The count of live blocks is therefore 0 below.
        std::uint32_t reference = ot_move_value_to_const(session, &value, &success);
        EXPECT_EQ(success, 1u);
        EXPECT_EQ(value.kind(), storage_kind::constant);
        EXPECT_EQ(value.bits, reference);
        EXPECT_TRUE(reference & group_pool_reference);
        EXPECT_EQ(session.live(), 0u);

        // Resolving puts the address within the pool into this copy, while value keeps its offset.
        // Both forms must compare as equal.
        value_record looked_at = value;
        EXPECT_EQ(ot_resolve_const_ptr(session, group, &looked_at), group->pool->item(reference));
        value_record other = value;
        EXPECT_TRUE(ot_is_value_eq(session, &value, &looked_at));
        // Two ways back to the heap, each giving its record a cell of its own. Both cells are
        // freed below, which would fail if they were one.
        void* cell = ot_copy_const_to_heap(session, group, &value);
        EXPECT_EQ(cell, value.pointer<void>());
        ot_duplicate_any(session, &other);
        EXPECT_EQ(session.text(value), text);
        EXPECT_EQ(value.detail(), 2u);
        EXPECT_TRUE(ot_is_value_eq(session, &value, &other));
        ot_free_out_node(session, &value);
        ot_free_out_node(session, &other);
        EXPECT_EQ(session.live(), 0u);
    }
}

TEST_F(ValueCopies, StayWhenThePoolHasNoRoom) {
    // A text as long as the whole pool can't fit beside its other content, so the pool must grow,
    // and the allocation for that is made to fail.
    std::string text = "string " + std::string(session->current_group->pool->capacity, 'x');
    value_record value = make(text), before = value;
    std::uint32_t success = 1;
    shr_fail_allocation(1);
    EXPECT_EQ(ot_move_value_to_const(session, &value, &success), no_offset);
    EXPECT_EQ(success, 0u);
    EXPECT_EQ(value.bits, before.bits);
    EXPECT_EQ(session.text(value), text);
    // With memory available the same value gets its place in the pool. This call leaves the heap
    // cell alone, unlike a move, so the address saved in before is the one to free.
    EXPECT_NE(ot_set_value_const_ref(session, &value, &success), no_offset);
    ot_free_out_node(session, &before);  // still owned by the caller
}

TEST_F(ValueCopies, OwnTheirData) {
    for (const char* text : in_cells) {
        value_record value = make(text), copy = value;
        // With 0 as the fourth argument the cell stays shared, and with 1 the record gets its own,
        // which must survive the release of the original.
        ot_dup_value_data(session, no_index, &copy, 0, 0, 0);
        EXPECT_EQ(copy.bits, value.bits);
        ot_dup_value_data(session, no_index, &copy, 1, 0, 0);
        EXPECT_NE(copy.bits, value.bits);
        ot_free_out_node(session, &value);
        EXPECT_EQ(session.text(copy), text);
        ot_free_out_node(session, &copy);
    }
    // ot_duplicate_any leaves the bits of a double as they are, so copy owns nothing here and only
    // number is freed at the end.
    value_record number = make("double 1.5"), text = make("string abc"), copy = number;
    ot_duplicate_any(session, &copy);
    EXPECT_EQ(copy.bits, number.bits);

    // Without memory for a copy the value becomes null, as it must not be shared.
    copy = text;
    shr_fail_allocation(1);
    ot_duplicate_any(session, &copy);
    EXPECT_TRUE(copy.is_null() && !copy.bits);
    EXPECT_TRUE(session.raised(20608));
    for (value_record* owned : {&number, &text}) ot_free_out_node(session, owned);
}

TEST_F(ValueCopies, InitialData) {
    struct {
        std::uint16_t type, flags;
        const char* value;
    } const cases[] = {
        {type_double, 0x0C01, "double 0"},
        {type_longlong, 0x0C00, "longlong 0"},
        {type_decimal, 0x0C3E, "decimal 0.00"},
        {type_decimal, 0x0C08, "decimal 0.0000"},
        {type_decimal, 0x0C00, "decimal 0"},
        {type_string, 0x0C01, "string "},
        {type_blob, 0x0C00, "blob "},
        {type_date, 0x0C00, "date 1900-01-01"},
        {type_datetime, 0x0C00, "datetime 1900-01-01 00:00:00"},
        {type_time, 0x0C00, "time 00:00:00"},
        {type_int, 0x0401, "null integer"},
    };
    // The second call on the same record must keep the cell it finds, as a new one would leak the
    // first. The flags of the decimals decide how many digits follow the point.
    for (const auto& expected : cases) {
        value_record value{0, expected.flags, expected.type};
        ot_init_value_storage(session, nullptr, &value);
        EXPECT_EQ(session.text(value), expected.value);
        std::uint64_t cell = value.bits;
        ot_init_value_storage(session, nullptr, &value);
        EXPECT_EQ(value.bits, cell);
        ot_free_out_node(session, &value);
    }
    // For a blob of fixed size bits holds the length, 10, until the call replaces it with a cell
    // of ten zero bytes and changes the flags to 0x0C00.
    value_record fixed{10, 0x1C01, type_blob};
    ot_init_value_storage(session, nullptr, &fixed);
    EXPECT_EQ(fixed.flags, 0x0C00);
    EXPECT_EQ(session.text(fixed), "blob " + std::string(10, '\0'));
    ot_free_out_node(session, &fixed);
}

// A variable of a structure type has an object from the start, and its copy gets another one. Variables of
// other classes share their object.
TEST(ObjectCopies, OwnTheirStructures) {
    object_session session;
    ob_class_id point = session.declare(session.group, u"point", no_class, no_class, true);
    value_record variable{0, value_word::heap | value_flag::autoinstantiated | value_flag::null, point};
    ot_init_value_storage(session, session.group, &variable);
    ASSERT_TRUE(variable.bits && !variable.is_null());
    ot_init_value_storage(session, session.group, &variable);
    EXPECT_EQ(session.objects(), 1u);

    value_record copy = variable;
    ot_dup_value_data(session, session.group->id, &copy, 1, 0, 1);
    EXPECT_NE(copy.bits, variable.bits);
    EXPECT_EQ(session.objects(), 2u);

    value_record reference{0, value_word::heap, session.node}, second;
    reference.set_pointer(session.make());
    second = reference;
    // Both records hold the same address, and duplicating each adds a user to the object instead
    // of copying it. That makes three objects: two structures and one node.
    for (value_record* each : {&reference, &second})
        ot_dup_value_data(session, session.group->id, each, 1, 0, 1);
    EXPECT_EQ(reference.bits, second.bits);
    EXPECT_EQ(session.objects(), 3u);
    for (value_record* each : {&variable, &copy, &reference, &second}) ot_free_out_node(session, each);
    EXPECT_EQ(session.objects(), 0u);
}

// A cursor constant of an ancestor refers to the ancestor's group, and a copy of it stores that group.
TEST(InheritedConstants, AreReadWhereTheyAreDeclared) {
    constexpr std::uint16_t cursor_kind = 9;
    program_writer writer;
    test_library system{"system"}, program{"program"};
    writer.put_system_classes(system);
    ob_group* ancestor = writer.make(u"w_ancestor.win", class_window);
    std::uint64_t data[8] = {1, 2, 3, 4, 5, 6, 7, 0};
    // The last of the eight words is left 0 in the pool, as the address of a group is only known
    // once it is loaded.
    std::uint32_t offset =
        ob_add_const_data(writer.session(), ancestor->pool, data, cursor_kind, 1, sizeof data);
    writer.write(ancestor, program.path(), u"w_ancestor.win");

    test_session session(system.path());
    const char16_t* libraries[] = {program.path()};
    ob_set_liblist(session, libraries, 1, 0);
    ancestor = ob_load_group_by_lib_entry(session, program.path(), u"w_ancestor.win", lock_none, 0);
    ASSERT_TRUE(ancestor);
    ob_group* child = session->current_group = ob_create_group_structure(session, u"w_child");

    value_record cursor{offset | group_pool_reference, value_word::constant, type_cursor};
    // Saved before the call below changes cursor, so it still holds the plain offset, which means
    // something only in the ancestor's pool.
    value_record direct = cursor;
    std::uint32_t success = 0;
    ot_store_class_ref_as_const(session, &cursor, ancestor->id, &success);
    EXPECT_EQ(success, 1u);
    EXPECT_EQ(cursor.flags, 0x1002);
    child->symbols->entries[child->symbols->count - 1].set_resolved(true);  // as the linker does

    // Two ways to the same data: cursor goes through the child, which has recorded the ancestor's
    // class, and direct names the ancestor's group itself.
    ot_copy_const_to_heap(session, child, &cursor);
    ot_copy_group_const_to_heap(session, &direct, ancestor->id);
    // Both copies must have the address of the loaded ancestor in the last word, and not that of
    // the child that asked for them.
    data[7] = reinterpret_cast<std::uint64_t>(ancestor);
    for (value_record* copy : {&cursor, &direct}) {
        ASSERT_EQ(copy->kind(), storage_kind::heap);
        EXPECT_EQ(std::memcmp(copy->pointer<void>(), data, sizeof data), 0);
        ot_free_out_node(session, copy);
    }
    session->current_group = nullptr;
    ob_del_group_structure(session, child);
}
