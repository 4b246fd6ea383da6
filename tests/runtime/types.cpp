/*
 * Tests the table of types that a group keeps: how types are declared, found, renamed, deleted and
 * inherited. Each test declares types in a fresh group and then looks them up by id or by name.
 * Ids are given out in order from 0x8000, and many checks rest on that. A common thread is that
 * ids and records stay valid while the table changes, since other code holds on to them.
 */
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "testsession.h"

#include <gtest/gtest.h>

namespace {

class Types : public testing::Test {
  protected:
    Types() : group(ob_create_group_structure(session, u"w_main.win")) {}
    // The session is a member and is still alive here; the group has to be deleted before it ends.
    ~Types() override { ob_del_group_structure(session, group); }

    ob_class_id declare(const char16_t* name, ob_class_id ancestor = no_class,
                        std::uint16_t kind = kind_class, std::uint32_t autoinstantiate = 0) {
        return ob_type_declare_class(session, group, {name, 2, kind, ancestor, no_class, autoinstantiate},
                                     &error);
    }
    ob_class_entry* find(ob_class_id class_id) {
        // The lookup takes the group by address and may change it, so it gets a copy and the
        // fixture's group stays as it is.
        ob_group* where = group;
        return ob_get_class_entry(session, &where, class_id);
    }

    test_session session;
    ob_group* group;
    // Starts at a value other than 0, so that a check for 0 proves that the declaration wrote it.
    std::uint32_t error = 99;
};

TEST_F(Types, DeclaredAgainKeepIdAndRecord) {
    ob_class_id base = declare(u"base"), window = declare(u"w_main");
    EXPECT_EQ(error, 0u);
    EXPECT_EQ(window, 0x8001);
    ob_class_entry* record = find(window);
    std::uint32_t status;
    ob_looksym_declare(session, &record->fields, u"ii_width", &status);

    // A second declaration of the same kind updates the ancestor and the flag in the existing
    // record. The field declared above is still found at index 0, so the contents were kept.
    EXPECT_EQ(declare(u"w_main", base, kind_class, 1), window);
    EXPECT_EQ(find(window), record);
    EXPECT_EQ(record->ext->ancestor, base);
    EXPECT_TRUE(record->header->is_autoinstantiated());
    EXPECT_EQ(ob_looksym_reference(session, &record->fields, u"ii_width"), 0);

    // A type that is declared as another kind loses its contents, but keeps its id.
    EXPECT_EQ(declare(u"w_main", no_class, kind_enumeration), window);
    EXPECT_EQ(find(window)->header->kind(), kind_enumeration);
    EXPECT_EQ(find(window)->ext, nullptr);
    // The old record can still be read but is marked as not in use, and the id now leads to the
    // new header.
    EXPECT_FALSE(record->header->is_in_use());
}

TEST_F(Types, DescendAutoinstantiatedFromSuchAncestors) {
    ob_class_id structure = declare(u"s_point", no_class, kind_class, 1);
    // Declared without the flag: it comes from the ancestor.
    EXPECT_TRUE(find(declare(u"s_point3", structure))->header->is_autoinstantiated());
    // No type has this id, as only 0x8000 to 0x8002 are in use here. The declaration still
    // succeeds, but there is no flag to take over.
    EXPECT_FALSE(find(declare(u"s_lost", 0x8123))->header->is_autoinstantiated());
}

TEST_F(Types, NeverMoveWhileOthersAreAdded) {
    ob_class_entry* first = find(declare(u"first"));
    ob_type_header* header = first->header;
    ob_class_ext* extension = first->ext;
    // Every third type is an enumeration, so the table grows with both kinds mixed. The last id is
    // 0x8001 + 999, the same as 0x8000 + 1000.
    for (int i = 0; i < 1000; ++i) {
        std::u16string name = u"type";
        for (char digit : std::to_string(i)) name += static_cast<char16_t>(digit);
        ASSERT_EQ(declare(name.c_str(), no_class, i % 3 ? kind_class : kind_enumeration), 0x8001 + i);
    }
    EXPECT_EQ(find(0x8000), first);
    EXPECT_EQ(first->header, header);
    EXPECT_EQ(first->ext, extension);
    EXPECT_EQ(find(0x8000 + 1000)->header->class_id, 0x8000 + 1000);
}

TEST_F(Types, OfOtherGroupsAreNamedByTheirReference) {
    ob_index one = ob_add_glbsym_class(session, group, u"u_one", 0, 0, no_index, no_class, no_class);
    ob_index two = ob_add_glbsym_class(session, group, u"u_two", 0, 0, no_index, no_class, no_class);
    // The same name under two references makes two types; repeating a pair of name and reference
    // gives its existing id.
    ob_class_id first = ob_indirect_type_declare(session, group, u"button", one, &error);
    ob_class_id second = ob_indirect_type_declare(session, group, u"button", two, &error);
    EXPECT_NE(first, second);
    EXPECT_EQ(ob_indirect_type_declare(session, group, u"button", two, &error), second);
    EXPECT_EQ(ob_indirect_type_declare(session, group, u"button", one, &error), first);
    // A search by name alone finds the one declared first.
    EXPECT_EQ(ob_type_reference(session, group, u"button"), first);
    EXPECT_TRUE(ob_is_class_indirect(session, group, second));
    // Types of other groups take up an entry in the type table but no descriptor.
    EXPECT_EQ(group->types->descriptors->used, 0u);
}

TEST_F(Types, InheritedOnesStandBackBehindOwn) {
    ob_class_id window = declare(u"w_main");
    ob_class_id nested = ob_inherited_type_declare(session, group, u"base`menu", 2, 0x8005, window, &error);
    EXPECT_EQ(group->type_entry(nested)->reference_kind(), 2u);
    // The window has descriptor 0, so the inherited type has 1.
    ob_type_header* header = group->types->descriptors->records[1]->header;
    EXPECT_EQ(header->kind(), kind_inherited);
    // For an inherited type, item_count holds the id of the class in the ancestor and not a number
    // of items.
    EXPECT_EQ(header->item_count, 0x8005);
    EXPECT_EQ(header->inherited_through, window);

    // An own declaration of the same name takes over the entry and its id; the reference kind goes
    // from 2 to 0.
    EXPECT_EQ(declare(u"base`menu"), nested);
    EXPECT_EQ(group->type_entry(nested)->reference_kind(), 0u);
    // In the other order nothing is replaced: the call gives the id, but the own class stays.
    EXPECT_EQ(ob_inherited_type_declare(session, group, u"base`menu", 2, 0x8005, window, &error), nested);
    ASSERT_TRUE(find(nested));
    EXPECT_EQ(find(nested)->header->kind(), kind_class);
}

TEST_F(Types, DeletedOnesLeaveTheirPlace) {
    ob_class_id first = declare(u"first"), second = declare(u"second"), third = declare(u"third");
    ob_type_delete(session, group, second);
    EXPECT_EQ(find(second), nullptr);
    EXPECT_EQ(ob_type_reference(session, group, u"second"), no_class);
    EXPECT_EQ(ob_type_reference(session, group, u"third"), third);

    std::uint32_t count;
    // The list leaves out the deleted type and keeps the order of declaration. It belongs to the
    // caller, who frees it from the session's heap.
    ob_group_type* list = ob_list_group_types(session, group, &count);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(list[0].class_id, first);
    EXPECT_EQ(list[1].class_id, third);
    shr_heap_free(session->heap, list);

    EXPECT_EQ(ob_type_rename(session, group, third, u"last"), 1u);
    EXPECT_EQ(ob_type_reference(session, group, u"last"), third);
    // The id of a deleted type is not given out again, even for the same name, so an old id cannot
    // come to mean a new type.
    EXPECT_NE(declare(u"second"), second);
}

TEST_F(Types, FarAncestorsAreFoundAndRingsEnd) {
    ob_class_id base = declare(u"base"), window = declare(u"window", base);
    ob_group* where = group;
    EXPECT_EQ(ob_type_reference_in_ancestry(session, &where, window, u"base"), base);
    OB_RUNTIME_CLASS* found = ob_get_runtime_class(session, group, window);
    ASSERT_TRUE(found);
    // Counts the ancestors above the class: window has one, base.
    EXPECT_EQ(found->depth, 1);
    EXPECT_EQ(found->ancestor, ob_get_runtime_class(session, group, base));
    EXPECT_EQ(std::u16string(found->class_name), u"window");

    ob_class_id snake = declare(u"snake"), tail = declare(u"tail", snake);
    // Closes a ring: snake keeps its id and now descends from tail, which descends from snake. A
    // plain walk up the ancestors would never end.
    declare(u"snake", tail);
    EXPECT_EQ(ob_type_reference_in_ancestry(session, &where, tail, u"nothing"), no_class);
    ASSERT_TRUE(ob_get_runtime_class(session, group, tail));
    // Within a ring the class is still made, but without an ancestor.
    EXPECT_EQ(ob_get_runtime_class(session, group, tail)->ancestor, nullptr);
}

TEST_F(Types, RoutinesSayWhetherTheyAreInherited) {
    ob_class_entry* record = find(declare(u"w_main"));
    for (std::uint16_t i = 0; i < 4; ++i) ob_add_routine(session, record->routines, 0, i, group->subpool);
    std::uint32_t inherited = 99;
    // The bit 0x8000 marks the routine as inherited, and the rest, 3, is its index.
    EXPECT_EQ(ob_fetch_routine(record, 0x8003, &inherited), record->routines->routines + 3);
    EXPECT_EQ(inherited, 1u);
    // Four routines have the indexes 0 to 3, so 4 is past the end. The flag is written even then.
    EXPECT_EQ(ob_fetch_routine(record, 4, &inherited), nullptr);
    EXPECT_EQ(inherited, 0u);
}

TEST_F(Types, NamesAreSortedWithoutRegardToCase) {
    ob_enum_item items[4];
    const char16_t* names[] = {u"Red", u"blue", u"Black!", u"red"};
    for (std::int16_t i = 0; i < 4; ++i) {
        // The size in bytes with the terminating zero: "Red" takes 2 * 3 + 2 = 8.
        auto size = static_cast<std::uint32_t>(2 * std::u16string_view(names[i]).size() + 2);
        items[i] = {ob_add_const_data(session, group->pool, names[i], conpool_text, 1, size), i, 0};
    }
    ob_sort_names(session, group->pool, items, sizeof(ob_enum_item), 4);
    std::string order;
    for (const ob_enum_item& item : items) order += std::to_string(item.value);
    // The values are the places before sorting: "Black!", "blue", "Red", "red". If case counted,
    // "Red" would come before "blue" and give "2013". "Red" and "red" are equal here and keep
    // their order.
    EXPECT_EQ(order, "2103");
}

}  // namespace
