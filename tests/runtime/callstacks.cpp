/*
 * Tests the session's stacks of routine calls, of current objects with their return values, and of
 * event depths, and how long objects live that these stacks name. The fixture adds routines to a
 * class record; push then enters a call and ob_pop_routine ends it. Levels must be left in the
 * reverse order of entry, because ending a call also cuts the expression stack and releases what
 * its variables hold. The counts of objects and of what is left over show whether a holder was
 * missed or released twice.
 */
#include "testobjects.h"

#include "shr/decimal.h"

namespace {

// Puts an object on the expression stack by hand, in place of compiled code. A failed ASSERT_TRUE
// leaves just this helper, so the calling test would go on without the operand.
void put_operand(COB_THIS* session, OB_OBJECT* object, std::uint16_t type) {
    ASSERT_TRUE(objmgr::has_room(session, 1));
    // The slot is claimed and then cleared, so that put_object doesn't meet the remains of an
    // earlier operand.
    expr_stack_slot* slot = session->expr_stack_top++;
    *slot = {};
    objmgr::put_object(&slot->value, object, type);
}

class CallStacks : public testing::Test {
  protected:
    CallStacks() {
        session.warm_up();
        // ob_get_class_entry takes the group by address, so it gets a local copy and session.group
        // keeps its value.
        ob_group* group = session.group;
        record = ob_get_class_entry(session, &group, session.node);
    }

    // Declares a routine with variables of these types and flags.
    ob_routine* declare(std::initializer_list<std::pair<std::uint16_t, std::uint16_t>> variables) {
        std::uint16_t id = ob_add_routine(session, record->routines, 0, 0, session.group->subpool);
        std::uint32_t inherited;
        ob_routine* routine = ob_fetch_routine(record, id, &inherited);
        std::uint32_t error;
        // The variables are named a, b, c and so on by raising this one letter, which keeps the
        // names within a routine distinct.
        char16_t name[] = u"a";
        for (auto [type, flags] : variables) {
            ob_var_declare(session, &routine->locals, name, flags, 0, type, &error);
            ++name[0];
        }
        return routine;
    }
    // Returns the new head of the call stack, or nullptr if the call was refused; the test of the
    // full stack ends its loop on that.
    ob_routine_instance* push(ob_routine* routine) {
        if (!ob_push_routine(session, routine, 0, session.group->id, session.node, 0, 1, 0)) return nullptr;
        return session->call_stack_list;
    }

    object_session session;
    ob_class_entry* record;
};

TEST_F(CallStacks, GiveEachCallItsOwnVariables) {
    ob_routine* routine = declare({{type_long, value_word::inline32},
                                   {type_double, value_word::heap},
                                   {type_decimal, value_word::heap | 4 << 1},
                                   {type_string, value_word::heap},
                                   {session.node, value_word::heap | value_flag::null}});
    session.warm_up();
    ob_routine_instance* first = push(routine);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->variable_count, 5u);
    first->variable(0)->bits = 5;
    EXPECT_EQ(*first->variable(1)->pointer<double>(), 0);
    // The double's word points into the cell of this call's own variable, so two calls of one
    // routine don't share it.
    EXPECT_EQ(first->variable(1)->pointer<std::byte>(), first->variables[1].cell);
    EXPECT_EQ(first->variable(2)->pointer<shr_dec>()->flags & 0xFF, 4);
    EXPECT_EQ(std::u16string(first->variable(3)->pointer<char16_t>()), u"");
    OB_OBJECT_LOCAL* object = session.make();
    ot_assign_lvalue_obinst(session, first->variable(4), object, 0);
    // A variable of a call is counted in on_stack and isn't entered in the object's list of
    // holders.
    EXPECT_EQ(object->on_stack.variables, 1u);
    EXPECT_EQ(object->holders.size(), 0u);

    put_operand(session, object, session.node);
    ob_routine_instance* second = push(routine);
    EXPECT_EQ(second->variable(0)->bits, 0u);
    EXPECT_EQ(ob_get_curr_routine_frame(session), routine->pcode);
    EXPECT_EQ(session->nesting_depth, 2);
    // The result is the routine that goes on running, not the one that ended: here the outer call
    // of the same routine, and nullptr after the last pop.
    EXPECT_EQ(ob_pop_routine(session), routine);
    EXPECT_EQ(first->variable(0)->bits, 5u);
    EXPECT_EQ(session.objects(), 1u);
    EXPECT_EQ(ob_pop_routine(session), nullptr);
    EXPECT_EQ(session.objects(), 0u);
    // Nobody takes the operand off by hand. It was put on while the first call ran, so ending that
    // call cuts it away.
    EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST_F(CallStacks, HoldWhatOperandsAndFramesName) {
    object_variable variable(session, session.make());
    OB_OBJECT_LOCAL* object = variable.get();
    put_operand(session, object, session.node);
    expr_stack_slot* result = ob_set_curr_rtinst_and_return(session, object);
    // From here the operand and the frame hold the object, and after cut_stack the frame alone
    // does.
    variable.reset();
    EXPECT_EQ(session.objects(), 1u);
    EXPECT_TRUE(ob_is_instance_in_frames(session, object));
    objmgr::cut_stack(session, session->expr_stack_base);
    EXPECT_EQ(session.objects(), 1u);

    OB_OBJECT* returned = session.make();
    objmgr::put_object(&result->value, returned, session.node);
    ob_unset_curr_rtinst_and_return(session);
    EXPECT_EQ(session->last_return_record, result);
    EXPECT_EQ(session->return_record, nullptr);
    // Both the returned object and the former current object still count. Nothing names the latter
    // any more, but it stays until end_unheld.
    EXPECT_EQ(session.objects(), 2u);
    object->end_unheld(1);
    // The next call frees a result that the caller hasn't taken.
    ob_set_curr_rtinst_and_return(session, nullptr);
    EXPECT_EQ(session.objects(), 0u);
    ob_unset_curr_rtinst_and_return(session);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST_F(CallStacks, ForgetDestroyedObjects) {
    ob_routine* routine = declare({{session.node, value_word::heap | value_flag::null}});
    OB_OBJECT_LOCAL* object = session.make();
    ob_set_curr_rtinst_and_return(session, object);
    value_record* outer = push(routine)->variable(0);
    ot_assign_lvalue_obinst(session, outer, object, 0);
    put_operand(session, object, session.node);
    ob_set_curr_rtinst_and_return(session, nullptr);
    value_record* inner = push(routine)->variable(0);
    ot_assign_lvalue_obinst(session, inner, object, 0);
    // The two variables count as holders; the operand and the frames don't, yet destroy must clear
    // those as well.
    EXPECT_EQ(object->holder_count(), 2u);
    EXPECT_EQ(object->destroy(0, 0), status::ok);
    EXPECT_EQ(outer->bits, 0u);
    EXPECT_EQ(inner->bits, 0u);
    // The second ob_set_curr_rtinst_and_return saved the object here. If destroy left it, the
    // unset below would make a destroyed object current again.
    EXPECT_EQ(session->rtinst_top[-1].saved_object, nullptr);
    ob_pop_routine(session);
    ob_unset_curr_rtinst_and_return(session);
    EXPECT_EQ(session->current_object, nullptr);
    EXPECT_EQ(session->expr_stack_top[-1].value.bits, 0u);
    ob_pop_routine(session);
    ob_unset_curr_rtinst_and_return(session);
}

// Reporting and handling the error makes calls, too, which must work while the stack is full.
TEST_F(CallStacks, AreFullWithAnError) {
    ob_routine* routine = declare({{type_long, value_word::inline32}});
    session.warm_up();
    unsigned depth = 0;
    while (push(routine)) ++depth;
    EXPECT_GT(depth, 100000u);
    EXPECT_TRUE(session.session.raised(20608));
    // The refused call must not count, or the depth would no longer match the number of pops.
    EXPECT_EQ(session->nesting_depth, static_cast<std::int32_t>(depth));
    EXPECT_EQ(push(routine), nullptr);
    EXPECT_TRUE(session.session.raised(20608));
    ob_pop_routine(session);
    EXPECT_TRUE(push(routine));
    while (session->call_stack_list) ob_pop_routine(session);

    depth = 0;
    OB_OBJECT* object = session.make();
    while (ob_set_curr_rtinst_and_return(session, object)) ++depth;
    EXPECT_GT(depth, 10000u);
    EXPECT_TRUE(session.session.raised(20608));
    // One unset for each set that succeeded; the refused one took no level.
    for (; depth; --depth) ob_unset_curr_rtinst_and_return(session);
    object->end_unheld(1);
    EXPECT_EQ(session.left_over(), 0u);
}

TEST_F(CallStacks, TakeOverArguments) {
    ob_routine* routine = declare({{type_long, value_word::inline32}, {type_string, value_word::heap}});
    std::uint32_t status;
    ob_index index = ob_looksym_declare_routine(session, &record->prototype_names, u"f", &status);
    ob_prototype prototype{};
    // The routine just declared is the last in the list, hence count - 1.
    prototype.routine_id = static_cast<std::uint16_t>(record->routines->count - 1);
    record->prototypes = &prototype;
    record->ext->prototype_count = 1;
    record->prototype_names.entry(index)->word = 0;
    session.warm_up();

    value_record arguments[3] = {{42, value_word::inline32, type_long},
                                 {0, value_word::heap, type_string},
                                 {1, value_word::inline32, type_long}};
    char16_t* text = ob_dup_string(session, u"text");
    arguments[1].set_pointer(text);
    EXPECT_EQ(ob_open_routine_inst(session, session.group, record, index, arguments, 2, 1), 1u);
    ob_routine_instance* opened = session->current_routine_instance;
    EXPECT_EQ(opened->locals, routine);
    EXPECT_EQ(opened->variable(0)->bits, 42u);
    // The string isn't copied: the variable takes the caller's pointer, and closing the routine
    // frees the text, so the test must not free it.
    EXPECT_EQ(opened->variable(1)->pointer<char16_t>(), text);
    ob_close_routine_inst(session);
    EXPECT_EQ(session.left_over(), 0u);
    EXPECT_EQ(ob_open_routine_inst(session, session.group, record, 99, arguments, 1, 1), 0u);
    // The prototype is a local of this test and the record outlives it, so the record has to drop
    // the pointer and the count.
    record->prototypes = nullptr;
    record->ext->prototype_count = 0;
}

TEST_F(CallStacks, NoteTheDepthOfEvents) {
    ob_routine* routine = declare({});
    push(routine);
    // An event is current while the call depth equals the depth noted last: noted at 1, it isn't
    // current at 2 and is again after the pop.
    EXPECT_FALSE(ob_is_current_event_nesting(session));
    ob_push_event_nesting(session);
    EXPECT_TRUE(ob_is_current_event_nesting(session));
    push(routine);
    EXPECT_FALSE(ob_is_current_event_nesting(session));
    ob_pop_routine(session);
    EXPECT_TRUE(ob_is_current_event_nesting(session));
    for (unsigned i = 0; i < 10000; ++i) ob_push_event_nesting(session);
    // One pop more than the loop above pushed, because the event noted before it has to go too: 1
    // + 10000 = 10001.
    for (unsigned i = 0; i < 10001; ++i) ob_pop_event_nesting(session);
    EXPECT_FALSE(ob_is_current_event_nesting(session));
    ob_pop_routine(session);
}

}  // namespace
