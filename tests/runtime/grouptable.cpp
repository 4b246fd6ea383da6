#include "app/app.h"
#include "objmgr/classes.h"
#include "testprogram.h"

namespace {

class GroupTable : public ProgramTest {
  protected:
    GroupTable() : session(system.path()) { set_libraries(session, {&first}); }

    test_session session;
};

// Each step has the operation's result, and the lock state and lock count afterwards.
TEST_F(GroupTable, Locks) {
    writer.put(first, u"w_a.win");
    ASSERT_TRUE(load(session, first, u"w_a.win"));
    struct {
        // r, w: locks for reading, for writing; b: locks for reading, also when locked for writing;
        // u: unlocks; v: takes back a lock for reading.
        char operation;
        ob_flag answer;
        std::uint32_t state, count;
    } const steps[] = {{'u', 0, 2, 0}, {'r', 1, 0, 1}, {'r', 1, 0, 2}, {'w', 0, 0, 2}, {'u', 1, 0, 1},
                       {'v', 1, 2, 0}, {'w', 1, 3, 0}, {'r', 0, 3, 0}, {'v', 0, 3, 0}, {'b', 1, 3, 1},
                       {'b', 1, 3, 2}, {'v', 1, 3, 1}, {'b', 1, 3, 2}, {'u', 0, 0, 2}, {'u', 1, 0, 1},
                       {'u', 1, 2, 0}, {'w', 1, 3, 0}, {'u', 1, 2, 0}};
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        ob_flag answer = step.operation == 'r'   ? ob_lock_group(session, 1, 0)
                         : step.operation == 'w' ? ob_lock_group(session, 1, 1)
                         : step.operation == 'b' ? ob_lock_group_readwrite(session, 1)
                         : step.operation == 'u' ? ob_unlock_group(session, 1)
                                                 : ob_unlock_group_readlock(session, 1);
        EXPECT_EQ(answer, step.answer);
        EXPECT_EQ(session->group_table[1].lock_state, step.state);
        EXPECT_EQ(session->group_table[1].lock_count, step.count);
    }
    // The system classes can't be locked or unlocked.
    EXPECT_FALSE(ob_lock_group(session, typedef_group_id, 0) || ob_unlock_group(session, typedef_group_id));
    EXPECT_FALSE(ob_lock_group(session, 900, 0));
}

TEST_F(GroupTable, LockedGroupsStayAndStartEachRunAnew) {
    writer.put(first, u"w_a.win", 3);
    writer.put(first, u"w_b.win", 4);
    ob_group* kept = load(session, first, u"w_a.win");
    ASSERT_TRUE(load(session, first, u"w_b.win"));
    ob_lock_group(session, 1, 0);
    EXPECT_EQ(ob_get_group_lock_count(session), 1u);
    count_of(session, kept) = 99;
    ob_clear_unlocked_groups(session);
    EXPECT_EQ(session->group_table[1].reference->group, kept);
    EXPECT_EQ(session->group_table[2].reference, nullptr);
    EXPECT_TRUE(session->system_typedef_group);
    EXPECT_EQ(count_of(session, find_group(session, 2)), 4u);

    ob_reset_locked_groups(session);
    EXPECT_EQ(count_of(session, kept), 3u);
    count_of(session, kept) = 50;
    ob_copy_group_shrsym_data(session, kept);
    count_of(session, kept) = 60;
    ob_reset_locked_groups(session);
    EXPECT_EQ(count_of(session, kept), 50u);

    shr_list* groups = ob_get_groups_shlist(session);
    EXPECT_EQ(shr_list_count(groups), 3u);
    ob_delete_groups_shlist(session, groups);
}

TEST_F(GroupTable, OneGroupIsCurrent) {
    writer.put(first, u"w_a.win");
    ASSERT_TRUE(load(session, first, u"w_a.win"));
    EXPECT_EQ(ob_release_session_groups(session, 1), 0u);
    ob_group* system_classes = find_group(session, typedef_group_id);
    for (std::uint16_t id : {1, 0, 1}) EXPECT_TRUE(ob_open_group_id(session, id));
    EXPECT_EQ(ob_open_group_id(session, 77), nullptr);
    EXPECT_EQ(ob_release_session_groups(session, 1), 1u);
    EXPECT_EQ(session->current_group, system_classes);
    ob_add_group_to_session_list(session, system_classes);
    ob_close_typedef_group(session);
    EXPECT_EQ(session->current_group, system_classes);
    ob_close_group(session);
    EXPECT_EQ(session->current_group->id, 1);
    ob_close_group(session);
    EXPECT_EQ(session->current_group, nullptr);
}

TEST_F(GroupTable, IsFilledFromTheNamesOfAnExecutable) {
    for (const char16_t* entry : {u"w_a.win", u"w_b.win"}) writer.put(first, entry);
    test_session other(system.path());
    set_libraries(other, {&first});
    ASSERT_EQ(load(other, first, u"w_a.win")->id, 1);

    // In the other session, id 1 is w_a.
    constexpr char16_t names[] = u"_typedef.grp\0w_b.win\0w_gone.win\0w_a.win";
    EXPECT_EQ(session->group_loader->loadGroupTable(session, names, 4), 0);
    EXPECT_EQ(std::u16string(find_group(session, 1)->entry_name), u"w_b.win");
    EXPECT_EQ(std::u16string(find_group(session, 3)->entry_name), u"w_a.win");
    EXPECT_EQ(find_group(session, 2), nullptr);
    EXPECT_EQ(session->last_status, group_absent);
    EXPECT_EQ(load(session, first, u"w_a.win")->id, 3);
    EXPECT_EQ(std::u16string(find_group(other, 1)->entry_name), u"w_a.win");

    ob_lock_group(session, 1, 0);
    session->group_loader->clearGroups(session, true, no_index, true);
    EXPECT_TRUE(session->group_table[1].reference);
    EXPECT_EQ(session->group_table[3].entry_name, nullptr);
    writer.put(first, u"w_c.win");
    EXPECT_EQ(load(session, first, u"w_c.win")->id, 2);
}

TEST_F(GroupTable, ChildrenHaveTheirOwn) {
    writer.put(first, u"w_a.win", 1);
    ob_group* group = load(session, first, u"w_a.win");
    COB_THIS* child = nullptr;
    ASSERT_EQ(ob_runtime_create(session, &child), 0);
    EXPECT_EQ(child->system_typedef_group, session->system_typedef_group);
    EXPECT_EQ(child->group_loader, session->group_loader);
    EXPECT_NE(child->group_table, session->group_table);
    EXPECT_EQ(find_group(child, group->id), group);
    count_of(child, group) = 2;
    EXPECT_EQ(count_of(session, group), 1u);
    shr_heap* heap = child->heap;
    FN_RuntimeDestroy(child);
    shr_heap_destroy(heap);
    EXPECT_EQ(find_group(session, group->id), group);
    rt_set_current_this(session);
}

TEST_F(GroupTable, LeadsToWhereAClassLives) {
    writer.put(first, u"w_a.win");
    ob_group* target = load(session, first, u"w_a.win");
    ob_group* group = writer.make(u"w_b.win", class_window);
    ASSERT_EQ(session->group_loader->registerGroup(session, group, {first.path(), u"w_b.win"}), 0);
    std::uint32_t error = 0;
    ob_index symbol = ob_add_glbsym_class(session, group, u"w_a", 0, 0, target->id, 0x8000, class_window);
    ob_class_id indirect = ob_indirect_type_declare(session, group, u"w_a", symbol, &error);
    ob_glbsym_entry* link = linked_symbol(session, group, symbol);
    session->group_loader->publish_link(link, {0, target->id, class_window, 0x8000, 0});
    ob_class_id inherited =
        ob_inherited_type_declare(session, group, u"w_a`inner", 2, 0x8000, indirect, &error);
    ob_class_id circle = ob_inherited_type_declare(session, group, u"w_b`round", 2, 0x8003, 0x8003, &error);
    ob_index open = ob_add_glbsym_class(session, group, u"w_none", 0, 0, no_index, no_class, class_window);
    ob_class_id unresolved = ob_indirect_type_declare(session, group, u"w_none", open, &error);
    ASSERT_EQ(circle, 0x8003);

    struct {
        ob_class_id class_id;
        std::uint32_t answer;
        ob_group* group;
        ob_class_id found;
    } const cases[] = {{class_window, 1, session->system_typedef_group, class_window},
                       {0x8000, 1, group, 0x8000},
                       {indirect, 1, target, 0x8000},
                       {inherited, 1, target, 0x8000},
                       {circle, 0, nullptr, no_class},
                       {unresolved, 0, nullptr, no_class},
                       {0x8050, 0, nullptr, no_class},
                       {no_class, 0, nullptr, no_class}};
    for (const auto& each : cases) {
        ob_group* found = group;
        ob_class_id class_id = each.class_id;
        EXPECT_EQ(ob_class_indirect(session, &found, &class_id), each.answer) << each.class_id;
        EXPECT_EQ(found, each.group) << each.class_id;
        EXPECT_EQ(class_id, each.found) << each.class_id;
    }
    // A resolved link counts for all sessions, and stays when one changes its libraries.
    set_libraries(session, {&first, &second});
    EXPECT_TRUE(linked_symbol(session, group, symbol)->is_resolved());
}

}  // namespace
