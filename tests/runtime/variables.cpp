/*
 * Checks how variables and constants are declared, found and written, both while a group is being
 * built and while a routine runs. The first fixture builds groups in a class program, stores them
 * and often reads them back in a second session, which has its own values. The second keeps one
 * routine on the call stack, so that local variables have records to work on. Many lookups take
 * the group and index by address and replace them with those of the real owner, so the tests set
 * them again before another call.
 */
#include "objmgr/variables.h"

#include "classbuilder.h"
#include "testobjects.h"
#include "values/arrays.h"
#include "values/assign.h"

namespace {

// Gives tests a program to which groups are added as text. Declarations change the group in
// memory, and storing it is what lets another session on the same path read them.
class Variables : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    // The group is taken by value because the lookup gets its address and may redirect it; the
    // caller's pointer stays as it was.
    ob_class_entry* main_record(ob_group* group) const {
        return ob_get_class_entry(session(), &group, class_of(program.handle(group)));
    }
    // Looks a shared variable up by name and drops its type and value. The result is no_index when
    // the group has no such variable.
    static std::uint16_t number_of(ob_group* group, const char16_t* name, COB_THIS* session) {
        std::uint16_t type;
        value_record* value;
        return ob_shared_var_reference(session, group, name, &type, &value);
    }

    // Adds a group with a global variable of the same name.
    ob_group* add_global(const char16_t* entry, std::uint32_t value) {
        // The order matters: the symbol needs the index that the declaration returns, and the
        // group is stored last so that the variable, its value and its symbol are all written.
        ob_group* group = program.add(entry, "");
        std::uint32_t error;
        ob_index index = ob_global_var_declare(session(), group, group->name(), type_long,
                                               value_word::inline32, 0, &error);
        ob_global_set_var(session(), group, index, value);
        ob_add_glbsym_var(session(), group, group->name(), 1, type_long, index);
        program.store(group);
        return group;
    }

    class_program program;
    std::uint32_t error = 0;
};

TEST_F(Variables, AndConstantsBelongToTheOpenRoutine) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n");
    ob_class_entry* record = main_record(group);
    // This array lives on the test's stack and the record merely points at it, so the count and
    // pointer are reset at the end, before the array goes away.
    ob_prototype prototypes[3]{};
    record->prototypes = prototypes;
    record->ext->prototype_count = 3;
    std::uint32_t duplicate;
    // Passes the routine id field of the chosen prototype, so each declaration reports there which
    // routine it made. The 40 is a marker that is looked for again in the external function's
    // entry.
    auto declare = [&](const char16_t* name, bool is_event, std::uint16_t kind, std::uint16_t prototype) {
        return ob_rout_declare(session(), group, record, name, nullptr, is_event, kind, prototype, 40,
                               &prototypes[prototype].routine_id, group->subpool, 1, &duplicate);
    };
    ob_index clicked = declare(u"clicked", true, routine_script, 0);
    ob_index sum = declare(u"sum", false, routine_script, 1);
    ob_index external = declare(u"beep", false, routine_external, 2);
    // An event's name is stored with a plus sign in front, which keeps it apart from a function of
    // the same name.
    EXPECT_EQ(std::u16string(ob_get_module_name(session(), group, record, clicked)), u"+clicked");
    // An external function has no routine of its own. Its id stays no_index, its entry keeps the
    // 40 instead, and opening it fails further down.
    EXPECT_EQ(prototypes[2].routine_id, no_index);
    EXPECT_EQ(record->prototype_names.entry(external)->value.as_uint(), 40);
    std::uint16_t last_routine = prototypes[1].routine_id;
    // The same name with the same prototype yields the existing entry and makes no new routine;
    // with prototype 0 it counts as an overload and gets another entry.
    EXPECT_EQ(declare(u"sum", false, routine_script, 1), sum);
    EXPECT_EQ(prototypes[1].routine_id, last_routine);
    EXPECT_NE(declare(u"sum", false, routine_script, 0), sum) << "with other arguments";
    EXPECT_FALSE(ob_open_routine(session(), record, external));

    // While a routine is open, local declarations and constants go to it rather than to the group.
    ob_routine* routine = ob_open_routine(session(), record, sum);
    ASSERT_EQ(routine, record->routines->routines + last_routine);
    ob_index local = ob_local_var_declare(session(), group, u"x", type_string, value_word::heap, 0, &error);
    std::uint16_t type;
    value_record* value;
    ASSERT_EQ(ob_local_var_reference(session(), u"x", &type, &value), local);
    value->set_pointer(ob_dup_string(session(), u"text"));
    // Conversion moves the text into a constant pool and leaves its reference in the record. The
    // group_pool_reference bit is clear because the open routine's pool took it.
    EXPECT_EQ(ob_convert_vars_to_const(session(), group), 1u);
    EXPECT_EQ(value->as_ulong() & group_pool_reference, 0u);
    EXPECT_EQ(std::u16string(static_cast<char16_t*>(ob_get_const(session(), group, value->as_ulong()))),
              u"text");
    EXPECT_TRUE(routine->pool->holds_text(value->as_ulong()));
    ob_close_routine(session());

    // With no routine open, the same call declares a shared variable of the group, and the local x
    // can no longer be found.
    ob_index shared =
        ob_local_var_declare(session(), group, u"y", type_long, value_word::inline32, 0, &error);
    EXPECT_EQ(number_of(group, u"y", session()), shared);
    EXPECT_EQ(ob_local_var_reference(session(), u"x", &type, &value), no_index);
    // The same text now goes to the group's pool, which the set bit shows. Its length of 10 is in
    // bytes and includes the terminator.
    EXPECT_TRUE(ob_set_const(session(), group, u"text", 10, conpool_text, 1) & group_pool_reference);

    // Apart from its name, z differs from y just in the 0x200 bit. Clearing with 2 removes z and
    // leaves y under its old index.
    ob_local_var_declare(session(), group, u"z", type_long, value_word::inline32 | 0x200, 0, &error);
    ob_clear_shared_vars(session(), group, 2);
    EXPECT_EQ(number_of(group, u"z", session()), no_index);
    EXPECT_EQ(number_of(group, u"y", session()), shared);
    record->ext->prototype_count = 0;
    record->prototypes = nullptr;
}

TEST_F(Variables, OfOtherGroupsAreFoundByName) {
    ob_group* global = add_global(u"counter.win", 7);
    ob_group* user = program.add(u"w_user.win", "class w_user < window\n");
    // Both symbols are added without an index, so they have to be resolved by name: counter leads
    // to the group stored above, while missing leads nowhere.
    std::uint16_t counter = ob_add_glbsym_var(session(), user, u"counter", 0, type_long, no_index);
    std::uint16_t missing = ob_add_glbsym_var(session(), user, u"missing", 0, type_long, no_index);
    program.store(user);

    for (int i = 0; i < 2; ++i) {  // by a search, then from the cache
        // Both variables are set anew in each round, because the call overwrites them with the
        // group and index it finds.
        ob_group* group = user;
        std::uint16_t index = counter;
        value_record* value = ob_global_indirect(session(), &group, &index);
        ASSERT_TRUE(value);
        EXPECT_EQ(value->as_long(), 7);
        EXPECT_EQ(group, global);
        EXPECT_EQ(value, ob_shared_lv(session(), group, index));
        EXPECT_EQ(value, ob_local_global_lv(session(), user, counter));
    }
    EXPECT_EQ(ob_get_global_var_lvalue(session(), user, counter), global);
    // The two functions must agree. For counter they build a packet that points at the real value
    // and has to be freed; for missing they return type_void and a null record, which needs no
    // release.
    for (const auto refer : {ob_local_global_refpkt, ob_shared_global_refpkt}) {
        value_record reference;
        EXPECT_EQ(refer(session(), &reference, user, counter), type_long);
        ASSERT_TRUE(reference.is_packet());
        EXPECT_EQ(static_cast<value_record*>(reference.pointer<ot_refpak>()->target)->as_long(), 7);
        rtReferenceArgFree(session(), &reference);
        EXPECT_EQ(refer(session(), &reference, user, missing), type_void);
        EXPECT_TRUE(reference.is_null());
    }
    value_record reference;
    // Here 0 is the index of the variable within its own group, not the number of a symbol that
    // must first be resolved.
    EXPECT_EQ(ob_shared_refpkt(session(), &reference, global, 0), type_long);
    EXPECT_EQ(reference.pointer<ot_refpak>()->target, ob_shared_lv(session(), global, 0));
    rtReferenceArgFree(session(), &reference);
    EXPECT_EQ(ob_get_global_var_data(session(), u"counter")->as_long(), 7);
    ob_group* group = user;
    // A failed lookup leaves the group as it was, so a caller can still use it.
    EXPECT_FALSE(ob_global_indirect(session(), &group, &missing));
    EXPECT_EQ(group, user);

    // Each session has its own values. A variable may stand for one of another group.
    test_session second(program.system.path());
    program.set_libraries(second);
    ob_group* used = find_group(second, ob_group_reference(second, nullptr, u"w_user", 16522));
    ob_index alias =
        ob_global_var_declare(second, used, u"alias", type_long, value_word::inline32, 0, &error);
    // This record holds no number of its own: its bits are the symbol number of counter, and its
    // flags mark it as standing for that variable. Reading alias therefore ends at the counter
    // group.
    value_record* standing = ob_shared_lv(second, used, alias);
    *standing = {counter, 0x0540, type_long};
    group = used;
    value_record* value = ob_get_shared_var_of_group(second, &group, alias);
    ASSERT_TRUE(value);
    EXPECT_EQ(std::u16string(group->name()), u"counter");
    // The 8 is written to the second session's copy, so the first session still reads 7
    // afterwards.
    value->bits = 8;
    EXPECT_EQ(ot_get_shared_var(second, used->id, alias), value);
    EXPECT_EQ(ob_get_global_var_data(session(), u"counter")->as_long(), 7);
    group = used;
    // Follows the same link but returns the symbol table, and overwrites both group and alias.
    // Alias becomes 0, the place of counter in its own group, so uses of the old index have to
    // come before this call.
    const ob_looksym* table =
        ob_get_symtab(second, &group, second->group_table[used->id].shared_variables, &alias);
    EXPECT_EQ(table, second->group_table[group->id].shared_variables);
    EXPECT_EQ(alias, 0);
    *standing = {};
}

TEST_F(Variables, GetTheirDataWhenTheProgramRuns) {
    ob_group* group = program.add(u"w_main.win", "class w_main < window\n");
    // Has the layout of an array definition with a single bound and is cast to that type below.
    // Bounds 1 to 3 give the three elements expected later.
    const struct {
        std::uint16_t dims, flags;
        ob_array_bound bounds[1];
    } three{0x4001, value_word::heap, {{1, 3}}};
    ob_global_var_declare(session(), group, u"name", type_string, value_word::heap, 0, &error);
    ob_global_array_declare(session(), group, u"names", type_string, value_word::array, 0,
                            reinterpret_cast<const ob_arraydef*>(&three), &error);
    value_record* given = ob_shared_lv(session(), group, 0);
    given->set_pointer(ob_dup_string(session(), u"given"));
    // The count is 1 because the text is converted and the array, which has no initial values, is
    // not.
    EXPECT_EQ(ob_convert_vars_to_const(session(), group), 1u);
    program.store(group);

    test_session reader(program.system.path());
    program.set_libraries(reader);
    // Set before the group is read, since the first round of the loop expects the data to be there
    // without a separate call.
    reader->runtime_flag = 1;
    ob_group* read = find_group(reader, ob_group_reference(reader, nullptr, u"w_main", 16522));
    ASSERT_TRUE(read);
    // The first round checks what reading the group produced, the second what is left after the
    // variables were initialised again.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(std::u16string(ob_shared_lv(reader, read, 0)->pointer<char16_t>()), u"given");
        EXPECT_EQ(ob_shared_lv(reader, read, 1)->pointer<ob_array>()->size(), 3u);
        ob_init_group_vars(reader, read);  // changes nothing the second time
    }
    EXPECT_EQ(reader->runtime_flag, 1u);
}

TEST_F(Variables, OfFunctionsLeadToTheGroupThatHasThem) {
    ob_group* function = program.add(u"f_sum.fun", "class f_sum < systemfunctions\n");
    ob_class_entry* holder = main_record(function);
    std::uint16_t routine;
    std::uint32_t duplicate;
    // With this declared first, f_sum is not the first routine of its class here, though it is in
    // w_user. An index left unresolved would therefore not match.
    ob_rout_declare(session(), function, holder, u"other", nullptr, 0, routine_script, 0, 0, &routine,
                    function->subpool, 1, &duplicate);
    ob_index sum = ob_rout_declare(session(), function, holder, u"f_sum", nullptr, 0, routine_script, 1, 0,
                                   &routine, function->subpool, 1, &duplicate);
    ob_add_glbsym_func(session(), function, u"f_sum", 1, class_of(program.handle(function)), 0);

    ob_group* group = program.add(u"w_user.win", "class w_user < window\n");
    ob_class_entry* record = main_record(group);
    ob_index symbol = ob_add_glbsym_func(session(), group, u"f_sum", 0, no_class, no_index);
    // The entry is a mere reference: instead of a routine it carries the number of the symbol,
    // which itself has neither class nor index yet.
    std::uint16_t index =
        ob_rout_declare(session(), group, record, u"f_sum", nullptr, 0, routine_global_reference, 0, symbol,
                        nullptr, group->subpool, 1, &duplicate);
    // Goes from the entry to the symbol, finds f_sum by name, and replaces group, record and index
    // with those of the class that holds the function.
    EXPECT_EQ(ob_func_indirect(session(), &group, &record, &index), 1u);
    EXPECT_EQ(group, function);
    EXPECT_EQ(record, holder);
    EXPECT_EQ(index, sum);
}

// Keeps a frame on the call stack for a routine with two locals: a, a long at index 0, and b, an
// array at index 1. The locals are declared before the routine is pushed, and the tests reach
// their records through the frame. The destructor body pops it while the session member still
// exists.
class RunningVariables : public testing::Test {
  protected:
    RunningVariables() {
        ob_group* group = session.group;
        record = ob_get_class_entry(session, &group, session.node);
        std::uint16_t id = ob_add_routine(session, record->routines, 0, 0, group->subpool);
        std::uint32_t inherited, error;
        routine = ob_fetch_routine(record, id, &inherited);
        ob_var_declare(session, &routine->locals, u"a", value_word::inline32, 0, type_long, &error);
        ob_var_declare(session, &routine->locals, u"b", value_word::array, 0, type_long, &error);
        ob_push_routine(session, routine, 0, group->id, session.node, 0, 1, 0);
        session->current_group = group;
    }
    ~RunningVariables() { ob_pop_routine(session); }

    // Makes the first variable one that was passed by reference.
    void pass(ot_refpak& packet) {
        // The frame's record borrows the packet, which must outlive this state. Tests that go on
        // using the variable, or whose packet is about to go out of scope, call stop_passing
        // first.
        value_record* variable = session->call_stack_list->variable(0);
        variable->set_pointer(&packet);
        variable->flags |= value_flag::reference_packet;
    }
    void stop_passing() { *session->call_stack_list->variable(0) = {0, value_word::inline32, type_long}; }

    object_session session;
    ob_class_entry* record;
    ob_routine* routine;
};

TEST_F(RunningVariables, PassedByReferenceAreTheCallers) {
    ob_group* group = session.group;
    value_record* own = session->call_stack_list->variable(0);
    EXPECT_EQ(ob_get_var(session, &group, &routine->locals, 0), own);

    value_record callers{5, value_word::inline32, type_long};
    object_variable object(session, session.make());
    // The first packet points straight at a record; the second names an object and a field number,
    // from which the record has to be worked out.
    ot_refpak packets[] = {
        {refpak_variable, no_index, type_long, 0, &callers, 0, nullptr, 0},
        {refpak_field, no_index, type_long, 0, object.get(), field_number, nullptr, 0},
    };
    value_record* targets[] = {&callers, &object->fields[field_number]};
    for (int i = 0; i < 2; ++i) {
        pass(packets[i]);
        std::uint16_t group_id;
        EXPECT_EQ(ob_get_var(session, &group, &routine->locals, 0), targets[i]);
        EXPECT_EQ(ob_get_local_var_lvalue(session, &group_id, 0), targets[i]);
        EXPECT_EQ(ot_get_local_var(session, session.group->id, 0), targets[i]);
        EXPECT_EQ(group, session.group);
        stop_passing();
    }
    // Index 2 is just past the two locals, so the result is null.
    EXPECT_FALSE(ot_get_local_var(session, session.group->id, 2));
}

TEST_F(RunningVariables, AreWrittenByNativeCode) {
    value_record number;
    // Fills the record anew for every call, so each setter gets a fresh 5 whatever the one before
    // left in it.
    auto five = [&number] { return &(number = {5, value_word::inline32, type_long}); };

    value_record callers{0, value_word::inline32, type_long};
    ot_refpak packet{refpak_variable, no_index, type_long, 0, &callers, 0, nullptr, 0};
    pass(packet);
    // The local holds a packet, so the value is written through it to the caller's variable.
    EXPECT_EQ(ot_set_local_var(session, 0, five()), 1u);
    EXPECT_EQ(callers.as_long(), 5);
    stop_passing();

    value_record* array = session->call_stack_list->variable(1);
    array->set_pointer(ot_array_create_unbounded(session, class_handle(no_index, type_long), 0));
    // The null flag has to go, or the variable would still count as having no array.
    array->flags &= ~value_flag::null;
    // Items are numbered from 1 here but from 0 in ot_array_index, so item 2 is read back at index
    // 1, and item 0 is refused.
    EXPECT_EQ(ot_set_local_array_item(session, 1, 2, five()), 1u);
    EXPECT_EQ(ot_array_index(session, array->pointer<ob_array>(), 1)->as_long(), 5);
    EXPECT_EQ(ot_set_local_array_item(session, 1, 0, five()), 0u);

    object_variable object(session, session.make());
    EXPECT_EQ(ot_set_obinst_var(session, object.get(), field_number, five()), 1u);
    EXPECT_EQ(object->fields[field_number].as_long(), 5);
    // The number of fields is the first invalid field number. Like a null object or an unknown
    // group, it makes the setter return 0.
    EXPECT_EQ(ot_set_obinst_var(session, object.get(), test_field_count, five()), 0u);
    EXPECT_EQ(ot_set_obinst_var(session, nullptr, 0, five()), 0u);
    EXPECT_EQ(ot_set_shared_var(session, no_index, 0, five()), 0u);
}

TEST_F(RunningVariables, OfDynamicCallsAreReleasedAsTheyWerePassed) {
    std::size_t before = session.live();
    ob_array* arguments = ot_array_create_unbounded(session, class_handle(no_index, type_any), 0);
    for (std::uint32_t i = 0; i < 2; ++i)
        *ob_dynarray_index(session, arguments->elements(), i, 1) = {
            reinterpret_cast<std::uintptr_t>(ob_dup_string(session, u"text")), value_word::heap, type_string};
    // A copy of the first record, because its text outlives the array: kind 1 leaves the text to
    // the caller, while kind 3 lets it be freed with the arguments. Freeing the copy brings the
    // count back to where it began.
    value_record kept = *array_item(arguments, 0);
    const std::uint16_t kinds[] = {1, 3};
    EXPECT_EQ(ot_free_inv_meth_args(session, &arguments, kinds), 1u);
    EXPECT_FALSE(arguments);
    ot_free_out_node(session, &kept);
    EXPECT_EQ(session.live(), before);
    // The first call set the pointer to null, so this one has no arguments to release and raises
    // 20502.
    ot_free_inv_meth_args(session, &arguments, nullptr);
    EXPECT_TRUE(session.session.raised(20502));
    EXPECT_FALSE(ot_get_field_lv(session, nullptr, 0));
    EXPECT_TRUE(session.session.raised(20502));
}

}  // namespace
