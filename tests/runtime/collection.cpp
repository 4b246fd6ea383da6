/*
 * Builds rings of linked objects and checks that garbage collection ends those that nothing else
 * leads to. Reference counts can't free a ring, as its members hold one another, so the tests
 * compare the number of living objects around a run. What keeps objects is laid out by hand:
 * variables, stack slots, routine instances, parents and registered references. To empty the
 * session, a test lets go of these first and then collects.
 */
#include "objmgr/lifetimes.h"
#include "testobjects.h"
#include "values/arrays.h"
#include "win/ticks.h"

namespace {

class Collection : public testing::Test {
  protected:
    Collection() { session.warm_up(); }
    // A count of 1 gives an object that links to itself. Nothing outside holds the ring, so the
    // caller must store the result if it is to survive the next collection.
    OB_OBJECT_LOCAL* make_cycle(unsigned count) {
        OB_OBJECT_LOCAL* first = session.make();
        OB_OBJECT_LOCAL* last = first;
        for (unsigned i = 1; i < count; ++i) {
            OB_OBJECT_LOCAL* made = session.make();
            session.link(last, made);
            last = made;
        }
        session.link(last, first);
        return first;
    }
    void collect() { ob_run_garbage_collection(session, 1); }

    object_session session;
};

TEST_F(Collection, EndsCyclesThatNothingLeadsTo) {
    // Marking with one recursive call per object would go 100000 calls deep on this ring.
    constexpr std::uint32_t count = 100000;
    object_variable kept(session, make_cycle(count));
    make_cycle(3);
    session.make();
    collect();
    EXPECT_EQ(session.objects(), count);
    // Letting go of the ring frees nothing by itself, and neither does a forced run while
    // runtime_flag is 0.
    kept.reset();
    EXPECT_EQ(session.objects(), count);
    session->runtime_flag = 0;
    collect();
    EXPECT_EQ(session.objects(), count);
    session->runtime_flag = 1;
    collect();
    EXPECT_EQ(session.objects(), 0u);
}

TEST_F(Collection, WaitsForItsTimeUnlessForced) {
    session->lifetimes->collection_interval = 100000;
    session->lifetimes->last_collection = win::recent_tick_count();
    make_cycle(2);
    ob_run_garbage_collection(session, 0);
    EXPECT_EQ(session.objects(), 2u);
    // Puts the last run 100001 ticks back, one more than the interval, so that an unforced run is
    // due.
    session->lifetimes->last_collection -= 100001;
    ob_run_garbage_collection(session, 0);
    EXPECT_EQ(session.objects(), 0u);
}

// Objects on the stacks stay, also those of routines that a window event has interrupted.
TEST_F(Collection, SeesAllStacks) {
    ASSERT_TRUE(objmgr::has_room(session, 3));
    // The slot is cleared first because its flags would otherwise remain from an earlier use. For
    // the same reason holds_address is set after the push.
    auto push = [this](value_record value) {
        *session->expr_stack_top = {};
        session->expr_stack_top++->value = value;
    };
    push({0, value_word::heap | value_flag::null, type_any});
    objmgr::put_object(&session->expr_stack_top[-1].value, make_cycle(2), session.node);

    ob_array_bound bounds{1, 1};
    auto* array = ob_narray_create_static(session, session->value_subpool, 1,
                                          class_handle(session.group->id, session.node), 12, 1, &bounds,
                                          value_word::heap, 0, 1, nullptr);
    value_record* item = ot_array_index(session, array, 0);
    *item = {0, value_word::heap | value_flag::null, session.node};
    ot_assign_lvalue_obinst(session, item, make_cycle(2), 0);
    value_record list{0, value_word::array, session.node};
    list.set_pointer(array);
    push(list);

    value_record variable{0, value_word::heap | value_flag::null, session.node};
    ot_assign_lvalue_obinst(session, &variable, make_cycle(2), 0);
    value_record address{0, value_word::heap, session.node};
    address.set_pointer(&variable);
    push(address);
    session->expr_stack_top[-1].flags = expr_stack_slot::holds_address;

    expr_stack_slot* result = ob_set_curr_rtinst_and_return(session, make_cycle(2));
    objmgr::put_object(&result->value, make_cycle(2), session.node);
    ob_push_event_nesting(session);
    collect();
    // Five rings of two: in a slot, in an array item, in a variable known by its address, as the
    // current instance and as its return value.
    EXPECT_EQ(session.objects(), 10u);

    ob_pop_event_nesting(session);
    // The ring of the instance goes, but the return value outlives the routine, which leaves 8. It
    // is replaced when a null instance is set and unset below.
    ob_unset_curr_rtinst_and_return(session);
    collect();
    EXPECT_EQ(session.objects(), 8u);
    ob_set_curr_rtinst_and_return(session, nullptr);
    ob_unset_curr_rtinst_and_return(session);
    // Takes the array and the address off without freeing them, since the local records free the
    // same values next. cut_stack is left with the first slot.
    session->expr_stack_top -= 2;
    ot_free_out_node(session, &list);
    ot_free_out_node(session, &variable);
    objmgr::cut_stack(session, session->expr_stack_base);
    collect();
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST_F(Collection, MarksParents) {
    // The ring can be reached through the child's parent alone. A copy has the same parent, so 1 +
    // 2 objects remain when the child is gone.
    object_variable child(session, session.make(session.node, make_cycle(2)));
    collect();
    EXPECT_EQ(session.objects(), 3u);
    OB_OBJECT* copy = ob_copy_rtinst(session, child.get());
    object_variable copied(session, copy);
    child.reset();
    collect();
    EXPECT_EQ(session.objects(), 3u);
    EXPECT_EQ(ob_get_parent_obinst(session, copy)->destroy(0, 0), status::ok);
    EXPECT_EQ(ob_get_parent_obinst(session, copy), nullptr);
    copied.reset();
    collect();
    EXPECT_EQ(session.objects(), 0u);
}

TEST_F(Collection, LeavesNothingBehindWhenItRunsAlways) {
    session->lifetimes->collect_always = 1;
    {
        value_record walker{0, value_word::heap | value_flag::null, session.node};
        object_variable first(session, session.make());
        ot_assign_lvalue_obinst(session, &walker, first.get(), 0);
        for (unsigned i = 0; i < 300; ++i) {
            OB_OBJECT_LOCAL* made = session.make();
            made->fields[field_number].bits = i;
            // Has to come before walker moves on, or the new object would be linked to itself.
            session.link(walker.pointer<OB_OBJECT_LOCAL>(), made);
            ot_assign_lvalue_obinst(session, &walker, made, 0);
            make_cycle(1);
        }
        ot_free_out_node(session, &walker);
        // The first object, 300 linked ones and the last ring of one: the earlier rings went while
        // later objects were made.
        EXPECT_EQ(session.objects(), 302u);
        unsigned number = 0;
        for (auto* each = session.next(first.get()).pointer<OB_OBJECT_LOCAL>(); each;
             each = session.next(each).pointer<OB_OBJECT_LOCAL>())
            EXPECT_EQ(each->fields[field_number].bits, number++);
        EXPECT_EQ(number, 300u);
    }
    collect();
    EXPECT_EQ(session.objects(), 0u);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST_F(Collection, LetsUnusedGroupsGo) {
    ob_group* unused = session.make_group(u"w_other.win");
    std::uint16_t id = unused->id;
    ob_class_id other = session.declare(unused, u"other");
    OB_OBJECT* object = nullptr;
    ASSERT_EQ(OB_OBJECT_LOCAL::create(session, unused, other, nullptr, &object), status::ok);
    ASSERT_TRUE(object);
    // Registering the address keeps the object, and through it the group of its class, until the
    // reference is cleared.
    ob_insert_instance_ref(session, object, &object);
    collect();
    EXPECT_TRUE(session->group_table[id].reference);
    ob_clear_instance_ref(session, &object);
    collect();
    EXPECT_FALSE(session->group_table[id].reference && session->group_table[id].reference->group);
}

}  // namespace
