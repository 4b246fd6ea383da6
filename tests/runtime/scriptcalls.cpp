// Calls of scripts, from native code and from other scripts.
#include "assembler.h"
#include "classbuilder.h"
#include "engine/routineexec.h"
#include "liveblocks.h"
#include "objmgr/requestqueue.h"
#include "testvalues.h"
#include "values/arrays.h"
#include "values/dynamiccalls.h"

namespace {

// Fixture for calling script routines. A test fills in declared prototypes with write(), then
// calls them through the object's invoke methods or rtRoutineExec, compares results as text, and
// checks that stacks and memory are back where they were.
class ScriptCalls : public testing::Test {
  protected:
    // The members are already initialised when this body runs. It registers the field object as a
    // holder of the instance, so the instance stays alive between calls.
    ScriptCalls() {
        session->runtime_flag = 1;
        session->development_env = 0;
        target = {0, object, target_object, 0};
        ob_insert_instance_ref(session, object, &object);
    }
    // Runs before the members are destroyed, so the session that the reference belongs to still
    // exists.
    ~ScriptCalls() { ob_clear_instance_ref(session, &object); }

    // Errors that scripts can catch are objects of the class runtimeerror.
    static std::string system_classes() {
        return std::string(system_class_text) +
               "class runtimeerror 16659 < nonvisualobject\n"
               "  field 1 text string\n"
               "  field 2 groupname string\n"
               "  field 3 objectname string\n"
               "  field 4 routinename string\n"
               "  field 5 line long\n"
               "  field 6 number long\n";
    }
    // Declares prototypes only; a body must come from write() before a routine is called.
    static std::string class_text() {
        std::string text =
            "class w_calls < window\n"
            "  function sum -(long a, long b) long\n"
            "  function outer -(string a) string\n"
            "  function endless -(long a) long\n"
            "  function whole -(any a) any\n"
            "  function itself -(w_calls a) w_calls\n"
            "  function items -(long[] a) long[]\n"
            "  function largest -() double\n"
            "  function silent -() void\n"
            "  function caller -(w_calls a) any\n";
        // Adds three routines per sample type, so string gives value_string, readonly_string and
        // reference_string. Other tests use some of these by name, so the sample list has to keep
        // a string value.
        for (const char* value : value_of_every_type) {
            std::string type = type_in(value);
            text += "  function value_" + type + " -(" + type + " a) " + type + "\n";
            text += "  function readonly_" + type + " -(readonly " + type + " a) " + type + "\n";
            text += "  function reference_" + type + " -(ref " + type + " a) " + type + "\n";
        }
        return text;
    }

    // Goes from the name to its symbol entry, whose value is the index into the prototypes of the
    // current record. The name must be one that the class text declares.
    const ob_prototype& prototype(const std::u16string& name) {
        ob_index module = ob_looksym_reference(session, &record->prototype_names, name.c_str());
        EXPECT_NE(module, no_index);
        return record->prototypes[record->prototype_names.entry(module)->value.as_uint()];
    }
    // Replaces a routine's body and can be used repeatedly for one routine. The variables list
    // starts with the parameters in prototype order; names beyond the prototype's parameters are
    // plain locals, as c is in sum. They are given before the code because the code refers to them
    // by name.
    void write(const std::u16string& name, const std::string& variables, const std::string& code) {
        engine::forget_code(session);
        std::uint32_t inherited;
        assembler assembly(session, group, class_of(handle),
                           ob_fetch_routine(record, prototype(name).routine_id, &inherited));
        assembly.variables(variables);
        assembly.code(code);
    }
    // Returns the operand by which a call names an object's routine.
    std::string descriptor(const std::u16string& name) {
        // A name that the class doesn't declare, such as ue_none, still gets a descriptor. Its
        // slot is then no_index, and only the name can identify the routine.
        bool exists = ob_looksym_reference(session, &record->prototype_names, name.c_str()) != no_index;
        // The size is in bytes and includes the terminator: sum takes 3 * 2 + 2 = 8.
        std::uint32_t text = ob_add_const_data(session, group->pool, name.c_str(), conpool_text, 1,
                                               static_cast<std::uint32_t>(name.size() * 2 + 2));
        struct {
            std::uint16_t slot, class_id;
            std::uint32_t name;
        } call{exists ? prototype(name).slot : no_index, no_class, text | group_pool_reference};
        // Both the text's offset inside the record and the record's own offset carry the
        // group_pool_reference bit. The operand is written in decimal after an at sign.
        return "@" +
               std::to_string(group_pool_reference | ob_add_const_data(session, group->pool, &call,
                                                                       conpool_value64, 1, sizeof call));
    }

    // Returns the result as text, such as long 11. If the call fails, it returns the low 16 bits
    // of the status in decimal instead, so a test can expect a failure by comparing strings. The
    // result is freed only after success.
    std::string call(const std::u16string& name, std::vector<const char*> arguments, bool by_name) {
        std::vector<value_record> values;
        for (const char* each : arguments) values.push_back(texts.make(each));
        value_record result;
        auto count = static_cast<std::uint32_t>(values.size());
        ob_status done =
            by_name ? object->invokeDynamic(nullptr, 0, name.c_str(), count, values.data(), &result)
                    : object->invokeStatic(nullptr, prototype(name).slot, count, values.data(), &result);
        if (done != status::ok) return std::to_string(static_cast<std::uint32_t>(done) & 0xFFFF);
        std::string text = texts.text(result);
        ot_free_out_node(session, &result);
        return text;
    }
    // Calls the routine by slot and by name, each twice: the first call makes what stays in memory.
    void expect(const std::u16string& name, std::vector<const char*> arguments, const char* result) {
        for (bool by_name : {false, true}) {
            call(name, arguments, by_name);
            std::size_t before = live();
            EXPECT_EQ(call(name, arguments, by_name), result) << value_texts::narrow(name) << by_name;
            expect_balance(before);
        }
    }
    std::size_t live() const { return live_blocks(session); }
    // Checks that no operand, routine instance, call stack entry or nesting level is left over,
    // and that the number of live blocks equals before. A caller that passes live() itself checks
    // the stacks only.
    void expect_balance(std::size_t before) {
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
        EXPECT_EQ(session->rtinst_top, session->rtinst_stack);
        EXPECT_EQ(session->call_stack_list, nullptr);
        EXPECT_EQ(session->nesting_depth, 0);
        EXPECT_EQ(live(), before);
    }

    // The order of these members matters: each initialiser uses ones declared above it. As the
    // first member, program is also destroyed last, after what depends on its session.
    class_program program{system_classes().c_str()};
    COB_THIS* session = program.session();
    value_texts texts{session};
    ob_group* group = program.add(u"w_calls.win", class_text().c_str());
    ob_class_hndl handle = program.handle(group);
    ob_class_entry* record = ob_get_runtime_class(session, group, class_of(handle))->record;
    OB_OBJECT* object = ob_create_obinst(session, handle);
    rt_call_target target;
};

TEST_F(ScriptCalls, TakeArgumentsAndGiveResults) {
    // The prototype has two parameters, so c is a local that the call doesn't fill.
    write(u"sum", "long a, long b, long c",
          "push_local_var a / push_local_var b / add_long / store_return_val 1 / return");
    expect(u"sum", {"long 5", "long 6"}, "long 11");
    // By name, the argument types take part in finding the routine: a character doesn't fit a long
    // parameter, so none is found.
    EXPECT_EQ(call(u"sum", {"integer 5", "character x"}, true),
              std::to_string(status::routine_not_found & 0xFFFF));
    EXPECT_TRUE(program.session_error(20565));
    // A decimal is accepted for a long and loses its fraction: 5 + 2 = 7.
    EXPECT_EQ(call(u"sum", {"integer 5", "decimal 2.9"}, true), "long 7");
}

TEST_F(ScriptCalls, HaveParametersOfEveryType) {
    constexpr char give_back[] = "push_local_var a / store_return_val 1 / return";
    write(u"whole", "any a", give_back);
    for (const char* value : value_of_every_type) {
        std::string type = type_in(value);
        for (const char* way : {"value_", "readonly_"}) {
            std::u16string name = value_texts::wide(way + type);
            write(name, type + " a", give_back);
            expect(name, {value}, value);
            // The joined strings are temporaries that live until the end of this statement, which
            // is long enough because expect() makes its values from them before it returns.
            expect(name, {("null " + type).c_str()}, ("null " + type).c_str());
        }
        // Through an any parameter and an any result, the value must keep its own type, since the
        // type is part of the compared text.
        expect(u"whole", {value}, value);

        std::u16string name = value_texts::wide("reference_" + type);
        // The parameter holds a reference, so the body uses push_local_argref to get at the
        // variable's value.
        write(name, type + " a", "push_local_argref a / store_return_val 1 / return");
        value_record variable = texts.make(value), argument, result;
        // The argument refers to variable and not to a copy, so variable has to outlive it. That
        // is why the result and the argument are freed first and variable last.
        rt_reference reference{0, &variable};
        ASSERT_TRUE(rtReferenceArgCreate(session, &argument, &reference));
        EXPECT_EQ(object->invokeDynamic(nullptr, 0, name.c_str(), 1, &argument, &result), status::ok);
        EXPECT_EQ(texts.text(result), value);
        ot_free_out_node(session, &result);
        rtReferenceArgFree(session, &argument);
        ot_free_out_node(session, &variable);
    }
}

TEST_F(ScriptCalls, ReachOtherScripts) {
    write(u"value_string", "string a", "push_local_var a / store_return_val 1 / return");
    // The operands after the descriptor are the number of arguments and the flags. Afterwards
    // pop_n_times drops the object and its arguments, here 1 + 1 = 2, and the call's result is
    // still there for store_return_val.
    write(u"outer", "string a",
          "push_this / push_local_var a / dotfunccall " + descriptor(u"value_string") +
              " 1 0 / pop_n_times 2 / store_return_val 1 / return");
    expect(u"outer", {"string some text"}, "string some text");
}

TEST_F(ScriptCalls, EndWithAnErrorWhenTheyNeverEnd) {
    // The routine calls itself with the same argument and has no way out, so only the runtime's
    // own limit ends it, with error 20608.
    write(u"endless", "long a",
          "push_this / push_local_var a / dotfunccall " + descriptor(u"endless") +
              " 1 0 / pop_n_times 2 / store_return_val 1 / return");
    call(u"endless", {"long 1"}, false);
    EXPECT_TRUE(program.session_error(20608));
    // Comparing live() with itself leaves just the stack checks: the abandoned calls must all be
    // unwound.
    expect_balance(live());

    // Label c handles the error and f is the common end. Without an error the script would pop the
    // call's result and jump to f; with one, it continues at c, where catch_exception tests it
    // against e. Both ways return 7, so the result alone doesn't prove that the error was caught.
    write(u"caller", "w_calls a, runtimeerror e",
          "push_try c f / push_local_var a / push_const_long 1 / dotfunccall " + descriptor(u"endless") +
              " 1 0 / pop_n_times 2 / pop / jump f"
              " c: push_local_var_rp e / catch_exception / jumpfalse f"
              " f: pop_try / push_const_long 7 / store_return_val 1 / return");
    value_record argument{reinterpret_cast<std::uint64_t>(object), value_word::heap, class_of(handle)},
        result;
    EXPECT_EQ(object->invokeStatic(nullptr, prototype(u"caller").slot, 1, &argument, &result), status::ok);
    // Having been caught by the script, the error must not reach the session.
    EXPECT_FALSE(program.session_error(20608));
    EXPECT_EQ(texts.text(result), "long 7");
}

TEST_F(ScriptCalls, PassObjectsAndArrays) {
    write(u"itself", "w_calls a", "push_local_var a / store_return_val 1 / return");
    write(u"items", "long[] a", "push_local_var a / store_return_val 1 / return");
    OB_OBJECT* other = ob_create_obinst(session, handle);
    // Makes the variable other the single holder of the second object, which the counts below rely
    // on.
    ob_insert_instance_ref(session, other, &other);
    // The last parameter of rtRoutineExec turns on the check against the prototype. Fitting
    // arguments must behave the same with and without it.
    for (std::uint32_t strict : {0, 1}) {
        value_record argument{0, value_word::heap, class_of(handle)};
        argument.set_pointer(other);
        ASSERT_EQ(rtRoutineExec(session, &target, &argument, 1, prototype(u"itself").slot, 0, strict),
                  routine_ran);
        EXPECT_EQ(rtReturnValGet(session)->value.pointer<OB_OBJECT>(), other);
        // The argument's hold is gone after the call. The waiting return value counts under frames
        // and not as a holder, until rtReturnValFree releases it.
        EXPECT_EQ(other->holder_count(), 1u);
        EXPECT_EQ(other->on_stack.operands, 0u);
        EXPECT_EQ(other->on_stack.frames, 1u);
        rtReturnValFree(session);
        EXPECT_EQ(other->on_stack.frames, 0u);

        std::size_t before = live();
        value_record items{0, value_word::array, type_long};
        items.set_pointer(
            ot_array_create_unbounded(session, class_handle(no_index, type_long), value_word::inline32));
        // Indices start at 0, so reaching item 2 makes the array grow to three items.
        array_item(items.pointer<ob_array>(), 2)->bits = 5;
        ASSERT_EQ(rtRoutineExec(session, &target, &items, 1, prototype(u"items").slot, 0, strict),
                  routine_ran);
        // The call takes the array out of the caller's record and leaves zero there, so the test
        // must not free it; freeing the return value releases it.
        EXPECT_EQ(items.bits, 0u);
        auto* returned = rtReturnValGet(session)->value.pointer<ob_array>();
        EXPECT_EQ(returned->size(), 3u);
        EXPECT_EQ(array_item(returned, 2)->bits, 5u);
        rtReturnValFree(session);
        expect_balance(before);
    }
    ob_clear_instance_ref(session, &other);
    EXPECT_EQ(other, nullptr);
}

// The caller doesn't look at the prototype: values are converted to the variables' types, extra ones dropped.
TEST_F(ScriptCalls, MayBeGivenAnything) {
    write(u"sum", "long a, long b, long c",
          "push_local_var a / push_local_var b / add_long / push_local_var c / add_long / store_return_val 1 "
          "/ return");
    std::uint16_t slot = prototype(u"sum").slot;
    value_record arguments[] = {texts.make("double 2.9"), texts.make("decimal 3.1"),
                                texts.make("string text")};
    // The fractions are cut off and the text has no parameter to go to, so c stays 0: 2 + 3 + 0 =
    // 5.
    EXPECT_EQ(rtRoutineExec(session, &target, arguments, 3, slot, 0, 0), routine_ran);
    EXPECT_EQ(texts.text(rtReturnValGet(session)->value), "long 5");
    // Parameters without an argument start at zero, which makes the sum 0.
    EXPECT_EQ(rtRoutineExec(session, &target, nullptr, 0, slot, 0, 0), routine_ran);
    EXPECT_EQ(texts.text(rtReturnValGet(session)->value), "long 0");
    rtReturnValFree(session);

    std::size_t before = live();
    // With the check on, one string doesn't match two longs and the body isn't run. This raises
    // error 20551 for a function, while for an event the status is the only sign.
    for (std::uint32_t is_event : {1, 0}) {
        value_record text = texts.make("string text");
        EXPECT_EQ(rtRoutineExec(session, &target, &text, 1, slot, is_event, 1), routine_mismatch);
        EXPECT_EQ(program.session_error(20551), !is_event);
        // The count was taken before the text was made, so a refused call must free its arguments
        // too.
        expect_balance(before);
    }
}

// An object that only its own routine refers to stays until that has returned.
TEST_F(ScriptCalls, KeepTheirObject) {
    write(u"itself", "w_calls a", "push_this / store_return_val 1 / return");
    // Counted before the object is made, so that the difference of one below is that object.
    std::uint32_t objects = session->group_table[group->id].live_instances;
    OB_OBJECT* other = ob_create_obinst(session, handle);
    rt_call_target called{0, other, target_object, 0};
    // Nothing refers to the object before the call, and only the result does afterwards.
    EXPECT_EQ(rtRoutineExec(session, &called, nullptr, 0, prototype(u"itself").slot, 0, 0), routine_ran);
    EXPECT_EQ(session->group_table[group->id].live_instances, objects + 1);
    // This destroys the object, so other must not be used from here on.
    rtReturnValFree(session);
    EXPECT_EQ(session->group_table[group->id].live_instances, objects);
}

TEST_F(ScriptCalls, CanBePreparedFromADescription) {
    write(u"reference_string", "string a", "push_local_argref a / store_return_val 1 / return");
    std::uint16_t slot = prototype(u"reference_string").slot;
    rt_routine_info info;
    std::size_t before = 0;
    // The first round may leave blocks that stay in memory. As before is taken again in each
    // round, the final check covers only the second.
    for (int round = 0; round < 2; ++round) {
        before = live();
        ASSERT_TRUE(rtRoutineInfo(session, &target, slot, &info));
        EXPECT_EQ(std::u16string(info.name), u"reference_string");
        EXPECT_EQ(info.return_type, type_string);
        ASSERT_EQ(info.argument_count, 1);
        EXPECT_EQ(info.arguments[0].type, type_string);
        EXPECT_EQ(std::u16string(info.argument_names[0]), u"a");
        // Gives the reference parameter a variable to refer to, which the test then fills in
        // through the reference's target. The order is describe, initialise, call, clean up, free.
        ASSERT_TRUE(rtInitializeInfoForCall(session, &info));
        auto* variable = static_cast<value_record*>(info.arguments[0].pointer<ot_refpak>()->target);
        *variable = texts.make("string text");
        EXPECT_EQ(rtRoutineExec(session, &target, info.arguments, 1, slot, 0, 1), routine_ran);
        EXPECT_EQ(texts.text(rtReturnValGet(session)->value), "string text");
        rtReturnValFree(session);
        rtCleanupInfoAfterCall(session, &info);
        rtRoutineInfoFree(session, &info);
    }
    expect_balance(before);
    EXPECT_FALSE(rtRoutineInfo(session, &target, 999, &info));
}

TEST_F(ScriptCalls, LetExpressionsLeaveTheirValue) {
    // The code has no return: the value that it leaves on the stack becomes the result of
    // ot_eval_expr.
    write(u"value_string", "", "push_const_string \"some text\"");
    std::uint32_t inherited;
    ob_routine* routine = ob_fetch_routine(record, prototype(u"value_string").routine_id, &inherited);
    value_record result;
    EXPECT_TRUE(ot_eval_expr(session, group, record, routine->pcode, &result));
    // Taken while the result still owns its text, so freeing the result must bring the count to
    // one less.
    std::size_t before = live();
    EXPECT_EQ(texts.text(result), "string some text");
    ot_free_out_node(session, &result);
    expect_balance(before - 1);
}

// A routine that takes a structure by value gets a copy.
TEST_F(ScriptCalls, CopyStructures) {
    // An empty string stands for passing by value, so *way is zero in that pass and nonzero for
    // readonly.
    for (const char* way : {"", "readonly "}) {
        SCOPED_TRACE(way);
        std::u16string entry = *way ? u"w_second.win" : u"w_first.win",
                       name = entry.substr(0, entry.size() - 4);
        std::string narrow(name.begin(), name.end());
        // The fixture's group, handle and record are replaced so that write() and prototype() work
        // on the new class. Each pass adds an entry of its own, and its class name is the entry
        // name without the four characters of the extension.
        group = program.add(entry.c_str(), ("class s_point < structure\n  field x long\nclass " + narrow +
                                            " < window\n  function same -(" + way + "s_point a) s_point\n")
                                               .c_str());
        handle = program.handle(group);
        record = ob_get_runtime_class(session, group, class_of(handle))->record;
        write(u"same", "s_point a", "push_local_var a / store_return_val 1 / return");
        ob_class_id point = class_of(program.handle(group, u"s_point"));
        OB_OBJECT* structure = ob_create_obinst(session, class_handle(group->id, point));
        value_record variable{0, value_word::heap | value_flag::autoinstantiated, point}, argument;
        variable.set_pointer(structure);
        ob_insert_instance_ref(session, structure, &variable);
        rt_reference reference{0, &variable};
        ASSERT_TRUE(rtReferenceArgCreate(session, &argument, &reference));
        // The call names a class instead of an object, so no window has to be created.
        const rt_call_target called{handle, nullptr, target_class, 0};
        ASSERT_EQ(rtRoutineExecByName(session, u"same", &called, &argument, 1, 0, 0), routine_ran);
        auto* returned = rtReturnValGet(session)->value.pointer<OB_OBJECT>();
        ASSERT_TRUE(returned);
        // A readonly parameter hands over the structure itself; by value, the routine returns a
        // different object.
        EXPECT_EQ(returned == structure, *way != 0);
        std::uint32_t objects = session->group_table[group->id].live_instances;
        rtReturnValFree(session);
        // By value, the return value was the last hold on the copy, so one object disappears
        // (!*way is 1). With readonly the count stays, because variable still holds the structure.
        EXPECT_EQ(session->group_table[group->id].live_instances, objects - !*way);
        EXPECT_EQ(structure->holder_count(), 1u);
        EXPECT_EQ(structure->on_stack.operands, 0u);
        rtReferenceArgFree(session, &argument);
        ot_free_out_node(session, &variable);
    }
}

TEST_F(ScriptCalls, GiveTheResultThatTheOpcodeWants) {
    write(u"largest", "", "push_const_double 1.7976931348623157e308 / store_return_val 1 / return");
    write(u"silent", "", "store_return_val 0 / return");
    write(u"sum", "long a, long b",
          "push_local_var a / push_local_var b / add_long / store_return_val 1 / return");
    // Bits of the call's last operand; by_name | event gives 6.
    constexpr int posted = 1, by_name = 2, event = 4;
    const struct {
        const char16_t* called;
        const char* opcode;
        int flags;
        std::uint16_t type;
        std::uint32_t error;
    } cases[] = {{u"largest", "dotfunccall_double", 0, type_double, 0},
                 {u"largest", "dotfunccall", 0, type_double, 0},
                 {u"silent", "dotfunccall", 0, type_void, 0},
                 {u"silent", "dotfunccall_dec", 0, type_decimal, 0},
                 {u"silent", "dotfunccall_longlong", 0, type_longlong, 0},
                 {u"silent", "dotfunccall", posted, type_void, 0},
                 {u"silent", "dotfunccall", by_name, type_void, 0},
                 {u"ue_none", "dotfunccall", by_name | event, type_void, 0},
                 {u"sum", "dotfunccall", by_name, type_void, 20584}};
    value_record argument{reinterpret_cast<std::uint64_t>(object), value_word::heap, class_of(handle)},
        result;
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.opcode) + " " + std::to_string(each.flags));
        write(u"caller", "w_calls a",
              std::string("push_local_var a / ") + each.opcode + " " + descriptor(each.called) + " 0 " +
                  std::to_string(each.flags) + " / pop_n_times 1 / store_return_val 1 / return");
        ob_status done = object->invokeStatic(nullptr, prototype(u"caller").slot, 1, &argument, &result);
        // Rows without an error ask for number 1 and expect that it wasn't raised.
        EXPECT_EQ(program.session_error(each.error ? each.error : 1), each.error != 0);
        if (!each.error) {
            EXPECT_EQ(done, status::ok);
            EXPECT_EQ(result.type, each.type);
        }
        expect_balance(live());
    }
    write(u"caller", "w_calls a",
          "push_local_var a / dotfunccall " + descriptor(u"silent") + " 0 0 / pop_n_times 1 / return");
    // A call on a null object ends the script with error 20502, so the caller never reaches its
    // return.
    argument = {0, value_word::heap | value_flag::null, class_of(handle)};
    EXPECT_EQ(object->invokeStatic(nullptr, prototype(u"caller").slot, 1, &argument, &result),
              status::unwound);
    EXPECT_TRUE(program.session_error(20502));
    // Empties the queue, since one row of the table posts its call instead of making it at once.
    session->request_queue->cancelAllRequests();
}

// A button that only the window's ancestor declares gets a class in this window when it is made by name.
TEST_F(ScriptCalls, FindClassesToInstantiate) {
    // The base window has to be added first because the derived one names it as its ancestor.
    ob_group* base = program.add(u"w_base.win",
                                 "class w_base < window\n"
                                 "class w_base`cb_ok < commandbutton\n");
    ob_group* derived = program.add(u"w_derived.win", "class w_derived < w_base\n");
    ob_group* group_of_class;
    std::uint16_t found;
    ob_class_id window = class_of(program.handle(derived));
    EXPECT_EQ(ot_find_new_class(session, derived, window, u"cb_ok", &group_of_class, &found), 1u);
    EXPECT_EQ(group_of_class, derived);
    EXPECT_EQ(std::u16string(ob_class_name(session, class_handle(derived->id, found))), u"cb_ok");
    // The lookup in the derived window must leave the ancestor's own button where it is, in the
    // base group.
    EXPECT_EQ(
        ot_find_new_class(session, base, class_of(program.handle(base)), u"cb_ok", &group_of_class, &found),
        1u);
    EXPECT_EQ(group_of_class, base);
    // For an unknown name only found is checked; no_class is what tells the caller that there is
    // nothing to create.
    ot_find_new_class(session, derived, window, u"cb_none", &group_of_class, &found);
    EXPECT_EQ(found, no_class);
}

}  // namespace
