// Calls from native code to native functions and to scripts.
#include "objmgr/calls.h"
#include "assembler.h"
#include "classbuilder.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/requestqueue.h"
#include "testvalues.h"
#include "values/arguments.h"
#include "values/assign.h"

// Filled by TestNote and read by the test of posted calls, which clears it before each round.
static std::vector<std::string> noted;

extern "C" {

// Returns its argument.
OV_EXPORT std::uint32_t TestEcho(COB_THIS* session, std::uint32_t count) {
    // With no argument there is nothing to fetch, so the function reports that it returns no
    // value.
    if (count)
        ot_set_return_val(session, ot_get_next_evaled_arg_no_convert(session));
    else
        ot_no_return_val(session);
    // A result of 1 reports success to the caller; TestFail returns 0 to report the opposite.
    return 1;
}
// Returns the value of the caller's variable, which becomes null.
OV_EXPORT std::uint32_t TestTake(COB_THIS* session, std::uint32_t) {
    std::uint16_t* group;
    auto* packet = ot_get_next_lvalue_arg(session, &group)->pointer<ot_refpak>();
    auto* variable = static_cast<value_record*>(packet->target);
    // The result takes over what the variable holds. The record is then overwritten without being
    // freed, since a release here would destroy the value just returned.
    ot_set_return_val(session, variable);
    *variable = {0, static_cast<std::uint16_t>(variable->flags | value_flag::null), variable->type};
    return 1;
}
// Returns how many arguments arrived, which shows the tests which overload was chosen and how long
// a list was.
OV_EXPORT std::uint32_t TestCount(COB_THIS* session, std::uint32_t count) {
    value_record number{count, value_word::inline32, type_long};
    ot_set_return_val(session, &number);
    return 1;
}
OV_EXPORT std::uint32_t TestFail(COB_THIS*, std::uint32_t) { return 0; }
// The exception leaves the native function, so the code that calls it has to catch it and turn it
// into an error.
OV_EXPORT std::uint32_t TestExhaust(COB_THIS*, std::uint32_t) { throw std::bad_alloc(); }
// Returns the object on which it is called.
OV_EXPORT std::uint32_t TestObject(COB_THIS* session, std::uint32_t) {
    value_record object{0, value_word::heap, 0x4000 | 138};
    object.set_pointer(session->current_object);
    ot_set_return_val(session, &object);
    return 1;
}
// Writes down its text, the caller's number, and "+" if the object is there. Increments the number.
OV_EXPORT std::uint32_t TestNote(COB_THIS* session, std::uint32_t) {
    std::uint32_t null;
    // Arguments come one after another, so they must be fetched in the declared order: text,
    // reference, object.
    std::u16string text = values::next_text(session, &null);
    std::uint16_t* group;
    auto* variable =
        static_cast<value_record*>(ot_get_next_lvalue_arg(session, &group)->pointer<ot_refpak>()->target);
    OB_OBJECT* object;
    ot_get_obinstarg(session, &object, &null);
    // The increment takes place after the old number is read, so "word" with 7 is noted as "word7"
    // and the variable then holds 8.
    noted.emplace_back(std::string(text.begin(), text.end()) + std::to_string(variable->bits++) +
                       (object ? "+" : "-"));
    ot_no_return_val(session);
    return 1;
}
}

namespace {

// Builds a window class whose functions are bound to the exported functions above, creates one
// object of it, and offers calls by name and by number. The members call, live and expect_balance
// work together: a test notes the live blocks, makes calls, and checks that the stacks and the
// heap are as before.
class Calls : public testing::Test {
  protected:
    Calls() {
        std::string text = "class w_calls < window\n";
        auto add = [&text](const std::string& line) { text += "  function " + line + "\n"; };
        // Each type gets three functions. For long these are value_long and readonly_long, which
        // echo their argument, and reference_long, which empties the caller's variable.
        for (const char* value : value_of_every_type) {
            std::string type = type_in(value);
            add("value_" + type + " TestEcho(" + type + " a) " + type);
            add("readonly_" + type + " TestEcho(readonly " + type + " a) " + type);
            add("reference_" + type + " TestTake(ref " + type + " a) " + type);
        }
        add("several TestCount(int a, string b) long");
        add("list TestCount(int a, any...) long");
        // The two overloads differ in their number of parameters, so the count alone can decide
        // between them.
        add("either TestCount(long a, int b) long");
        add("either TestCount(int a, long b, long c) long");
        // Both overloads take one number, so an argument without a type of its own fits either and
        // the choice is ambiguous.
        add("twice TestCount(int a) long");
        add("twice TestCount(double a) long");
        add("fails TestFail() long");
        add("exhausts TestExhaust() long");
        add("itself TestObject() window");
        // No function of this name is exported above, so looking it up has to fail.
        add("missing TestNowhere() long");
        add("note TestNote(string a, ref long b, window c) void");
        text += "  event ue_empty() string\n";
        group = program.add(u"w_calls.win", text.c_str());
        runtime_class = ob_get_runtime_class(session, group, class_of(program.handle(group)));
        object = ob_create_obinst(session, program.handle(group));
        // Holds the object for the whole test; the destructor gives up this hold.
        ob_insert_instance_ref(session, object, &object);
        target = {0, object, target_object, 0};
    }
    ~Calls() { ob_clear_instance_ref(session, &object); }

    // Finds the number of the function that suits the argument types. It has to run before the
    // call itself, which takes over the arguments.
    std::uint16_t slot_of(const std::string& name, value_record* arguments, std::uint32_t count) {
        std::uint16_t slot;
        EXPECT_TRUE(rtRoutineSearch(session, &target, wide(name).c_str(), arguments, count, 0, &slot))
            << name;
        return slot;
    }
    // Widens character by character, which is right for the plain ASCII names used here.
    static std::u16string wide(std::string_view text) { return {text.begin(), text.end()}; }

    // Returns the result as text, or the status when the call fails.
    std::string call(const std::string& name, std::vector<value_record> arguments, bool by_name,
                     std::uint32_t mode = 0) {
        // The call takes over the arguments, also when it fails, so tests make new ones for each
        // call and do not free them afterwards.
        auto count = static_cast<std::uint32_t>(arguments.size());
        value_record result;
        ob_status done = by_name ? object->invokeDynamic(nullptr, mode, wide(name).c_str(), count,
                                                         arguments.data(), &result)
                                 : object->invokeStatic(nullptr, slot_of(name, arguments.data(), count),
                                                        count, arguments.data(), &result);
        // Only the low 16 bits of the status are shown. A failure is therefore a bare number,
        // which cannot be confused with a result such as "long 2".
        if (done != status::ok) return std::to_string(static_cast<std::uint32_t>(done) & 0xFFFF);
        std::string text = texts.text(result);
        // The result belongs to the caller and is freed once its text has been taken.
        ot_free_out_node(session, &result);
        return text;
    }
    std::size_t live() const { return shr_heap_stats(session->heap).live_blocks; }
    // Expects both stacks to be empty and no call to be open, whatever the test did before. Only
    // the heap is compared with an earlier count.
    void expect_balance(std::size_t before) {
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
        EXPECT_EQ(session->rtinst_top, session->rtinst_stack);
        EXPECT_EQ(session->nesting_depth, 0);
        EXPECT_EQ(live(), before);
    }

    // The session and the texts are taken from the program, so it must be declared first: members
    // are created in this order and destroyed in reverse.
    class_program program;
    COB_THIS* session = program.session();
    value_texts texts{session};
    ob_group* group;
    OB_RUNTIME_CLASS* runtime_class;
    OB_OBJECT* object;
    rt_call_target target;
};

TEST_F(Calls, PassEveryTypeInEveryWay) {
    for (const char* value : value_of_every_type)
        for (std::string text : {std::string(value), "null " + type_in(value)})
            for (bool by_name : {false, true}) {
                SCOPED_TRACE(text + (by_name ? " by name" : " by number"));
                std::string type = type_in(value);
                // The heap is compared in the second round only, so blocks that a first call sets
                // up and keeps do not count as left over.
                for (int round = 0; round < 2; ++round) {
                    std::size_t before = live();
                    EXPECT_EQ(call("value_" + type, {texts.make(text)}, by_name), text);
                    EXPECT_EQ(call("readonly_" + type, {texts.make(text)}, by_name), text);

                    // The copy shares its contents with the variable. The read-only flag marks it
                    // as lent, so the calls must not free it, and the variable must still show its
                    // text afterwards.
                    value_record variable = texts.make(text), lent = variable, argument;
                    lent.flags |= value_flag::read_only;
                    // These three types are left out of the lending calls below.
                    bool in_cell = type == "double" || type == "decimal" || type == "longlong";
                    for (const char* function : {"readonly_", "value_"})
                        if (!in_cell) {
                            EXPECT_EQ(call(function + type, {lent}, by_name), text);
                        }
                    EXPECT_EQ(texts.text(variable), text);

                    rt_reference reference{0, &variable};
                    ASSERT_TRUE(rtReferenceArgCreate(session, &argument, &reference));
                    // Only a call by name is tried with a reference for a parameter that takes a
                    // value; the function then gets the value behind the reference.
                    if (by_name) {
                        EXPECT_EQ(call("readonly_" + type, {argument}, true), text);
                        EXPECT_EQ(call("value_" + type, {argument}, true), text);
                    }
                    EXPECT_EQ(call("reference_" + type, {argument}, by_name), text);
                    // TestTake moved the value into the result and left null of the same type, so
                    // the variable has nothing left to free.
                    EXPECT_EQ(texts.text(variable), "null " + type);
                    // The same reference served several calls, so they do not take it over and it
                    // is freed here, once.
                    rtReferenceArgFree(session, &argument);
                    if (round) expect_balance(before);
                }
            }
}

TEST_F(Calls, ByNameConvertTheirArguments) {
    // Text becomes a single character by its first one, so "word" gives w. The null double passes
    // through a long parameter and comes back as it was, so a null is not converted.
    const struct {
        const char *function, *argument, *result;
    } cases[] = {{"value_long", "int -5", "long -5"},
                 {"value_longptr", "long -5", "longptr -5"},
                 {"value_double", "decimal 1.50", "double 1.5"},
                 {"readonly_decimal", "int 3", "decimal 3"},
                 {"value_string", "character x", "string x"},
                 {"value_character", "string word", "character w"},
                 {"readonly_character", "string word", "character w"},
                 {"value_long", "null double", "null double"}};
    for (const auto& each : cases) {
        // A first call before the count, so that only what the second call leaves behind is
        // measured.
        call(each.function, {texts.make(each.argument)}, true);
        std::size_t before = live();
        EXPECT_EQ(call(each.function, {texts.make(each.argument)}, true), each.result) << each.function;
        expect_balance(before);
    }
}

TEST_F(Calls, ByNameSayWhyTheyFail) {
    const struct {
        const char* function;
        std::vector<const char*> arguments;
        ob_status code;
        std::uint32_t error;
    } cases[] = {{"several", {"int 1"}, status::argument_count, 20584},
                 {"several", {"int 1", "string a", "int 1"}, status::argument_count, 20584},
                 {"several", {"int 1", "int 1"}, status::routine_not_found, 20565},
                 {"reference_integer", {"int 1"}, status::reference_argument, 20585},
                 {"twice", {"null any"}, status::ambiguous, 20586},
                 {"unknown", {}, status::routine_not_found, 20565},
                 {"fails", {}, status::fail, 20565}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.function);
        // Zero means that no round has been counted yet, so the first round sets the number that
        // the later ones must match.
        std::size_t live_after = 0;
        // Mode 0 runs twice, so that the second run can be compared with the first. Mode 2 makes
        // the routine optional.
        for (std::uint32_t mode : {0, 0, 2}) {
            std::vector<value_record> arguments;
            for (const char* argument : each.arguments) arguments.push_back(texts.make(argument));
            auto code = static_cast<std::uint32_t>(each.code) & 0xFFFF;
            // An optional call that finds no fitting routine reports its status raised by 0x10 and
            // raises no error. A function that ran and failed is still a full failure.
            bool is_optional = mode && each.code != status::fail;
            EXPECT_EQ(call(each.function, arguments, true, mode),
                      std::to_string(code + (is_optional ? 0x10 : 0)));
            EXPECT_EQ(program.session_error(each.error), !is_optional);
            // Failing calls must release their arguments as well, or the number of blocks would
            // grow from round to round.
            if (live_after) {
                EXPECT_EQ(live(), live_after);
            }
            live_after = live();
        }
    }
}

TEST_F(Calls, TakeListsOfAnyLength) {
    for (bool by_name : {true, false}) {
        // The fixed parameter counts too, so one int gives 1, and an int followed by a string and
        // a blob gives 3.
        EXPECT_EQ(call("list", {texts.make("int 1")}, by_name), "long 1");
        EXPECT_EQ(call("list", {texts.make("int 1"), texts.make("string a"), texts.make("blob b")}, by_name),
                  "long 3");
    }
    // Only the overload with three parameters can take three arguments; its last two are converted
    // from int to long.
    EXPECT_EQ(call("either", {texts.make("int 1"), texts.make("int 1"), texts.make("int 1")}, true),
              "long 3");
}

TEST_F(Calls, BindSystemFunctionsOnce) {
    // The call fails, but it has already looked up the native function, so the address must now be
    // in the slot.
    EXPECT_EQ(call("fails", {}, false), std::to_string(status::fail & 0xFFFF));
    ob_called_routine bound = objmgr::find_routine(session, runtime_class, slot_of("fails", nullptr, 0));
    EXPECT_EQ(bound.slot->entry_point, reinterpret_cast<void*>(&TestFail));
    ob_called_routine missing = objmgr::find_routine(session, runtime_class, slot_of("missing", nullptr, 0));
    // A function that is not exported gives no address and raises an error.
    EXPECT_EQ(objmgr::native_body(session, missing), nullptr);
    EXPECT_TRUE(program.session_error(20515));
}

TEST_F(Calls, EndWhenMemoryRunsOut) {
    // The returned status is not looked at; the raised error and the emptied stack show how the
    // call ended.
    call("exhausts", {}, false);
    EXPECT_TRUE(program.session_error(error::out_of_memory));
    EXPECT_EQ(session->rtinst_top, session->rtinst_stack);
    // The session must still be usable after it ran out of memory.
    EXPECT_EQ(call("several", {texts.make("int 1"), texts.make("string a")}, false), "long 2");
}

// An event without a script runs nothing and is no failure.
TEST_F(Calls, OfEmptyEventsGiveNull) {
    ob_class_hndl handle = program.handle(group);
    std::uint16_t slot = ob_find_first_event(session, &handle, u"ue_empty");
    ASSERT_NE(slot, no_index);
    // The routine number is cleared both in the class's table and in the prototype, so that
    // neither leads to a script.
    runtime_class->record->vtable[slot].routine_id = no_index;
    objmgr::find_routine(session, runtime_class, slot).slot->prototype->routine_id = no_index;
    value_record result;
    // Nothing runs, yet the result has the event's declared return type, here a null string.
    EXPECT_EQ(object->invokeDynamic(nullptr, 1, u"ue_empty", 0, nullptr, &result), status::nothing_ran);
    EXPECT_EQ(texts.text(result), "null string");
    EXPECT_EQ(rtRoutineExec(session, &target, nullptr, 0, slot, 1, 0), routine_absent);
    EXPECT_EQ(texts.text(rtReturnValGet(session)->value), "null string");
    // A failed search still writes to the slot, so the number found earlier is overwritten with
    // no_index.
    EXPECT_FALSE(rtRoutineSearch(session, &target, u"ue_empty", nullptr, 0, 1, &slot));
    EXPECT_EQ(slot, no_index);
}

// A posted call keeps its arguments until it has run, or is dropped.
TEST_F(Calls, ThatArePostedKeepTheirArguments) {
    // A dropped request is neither executed nor cancelled, so its release alone has to free the
    // arguments.
    enum fate { executed, cancelled, dropped };
    for (fate its_fate : {executed, cancelled, dropped, executed}) {
        SCOPED_TRACE(its_fate);
        bool runs = its_fate == executed;
        noted.clear();
        std::size_t before = live();
        OB_OBJECT* other = ob_create_obinst(session, program.handle(group));
        ob_insert_instance_ref(session, other, &other);
        value_record arguments[] = {
            texts.make("string word"), {}, {0, value_word::heap, runtime_class->class_id}};
        // The argument carries the bare pointer; the hold on the object is still the test's own.
        arguments[2].set_pointer(other);
        {
            // The number lives in this block only, so it is gone by the time the request runs.
            value_record number = texts.make("long 7");
            rt_reference reference{0, &number};
            ASSERT_TRUE(rtReferenceArgCreate(session, &arguments[1], &reference));
            EXPECT_EQ(other->invokeDynamicAsync(nullptr, 0, u"note", 3, arguments), status::ok);
            rtReferenceArgFree(session, &arguments[1]);
            // The request must have its own copy of the number: it notes "word7", where reading
            // this variable would give "word0".
            number.bits = 0;
        }
        std::uint32_t objects = session->group_table[group->id].live_instances;
        // From here on the request alone keeps the object alive, and the forced collection below
        // must not remove it.
        ob_clear_instance_ref(session, &other);
        ob_run_garbage_collection(session, 1);
        EXPECT_EQ(session->group_table[group->id].live_instances, objects);

        OB_REQUEST* request = nullptr;
        ASSERT_EQ(session->request_queue->nextRequest(queue_all, &request), status::ok);
        if (runs)
            EXPECT_EQ(request->execute(session), status::ok);
        else if (its_fate == cancelled)
            request->cancel(session);
        request->Release();
        EXPECT_EQ(noted, runs ? std::vector<std::string>{"word7+"} : std::vector<std::string>{});
        // With the request gone its hold is gone too, so exactly one object has ended, whichever
        // way the request went.
        EXPECT_EQ(session->group_table[group->id].live_instances, objects - 1);
        if (!runs) expect_balance(before);
    }
}

// Native code may call each routine, a script only those that its class may use.
TEST_F(Calls, AreRefusedWhereTheRoutineIsHidden) {
    // The first class inherits from w_calls and may use its protected functions; the second is a
    // window like it, but unrelated.
    program.add(u"w_near.win", "class w_near < w_calls\n");
    program.add(u"w_far.win", "class w_far < window\n");
    value_record arguments[] = {texts.make("integer 1"), texts.make("null string")};
    std::uint16_t slot = slot_of("several", arguments, 2);
    ob_prototype* prototype = objmgr::find_routine(session, runtime_class, slot).slot->prototype;
    const struct {
        member_access access;
        const char16_t* caller;
        bool is_allowed;
    } cases[] = {{access_private, u"", true},         {access_private, u"w_calls", true},
                 {access_private, u"w_near", false},  {access_protected, u"w_near", true},
                 {access_protected, u"w_far", false}, {access_public, u"w_far", true}};
    // Each case adds its access bits to this saved shape, so bits from the case before do not pile
    // up.
    std::uint16_t shape = prototype->shape;
    for (const auto& each : cases) {
        prototype->shape = static_cast<std::uint16_t>(shape | each.access << 12);
        std::uint32_t is_enumeration;
        // A handle of 0 means that no script is running, so the call counts as one from native
        // code.
        session->running_class_handle =
            *each.caller ? ob_get_class_from_name(session, each.caller, &is_enumeration) : 0;
        EXPECT_EQ(call("several", {texts.make("integer 1"), texts.make("string a")}, true),
                  each.is_allowed ? "long 2" : std::to_string(status::not_accessible & 0xFFFF))
            << each.access
            << std::string(each.caller, each.caller + std::char_traits<char16_t>::length(each.caller));
        EXPECT_EQ(program.session_error(20583), !each.is_allowed);
    }
    // The last case left a class here as the caller, which would no longer be true.
    session->running_class_handle = 0;
}

TEST_F(Calls, OfExternalFunctionsNeedAnOpenSession) {
    ob_prototype* prototype =
        objmgr::find_routine(session, runtime_class, slot_of("fails", nullptr, 0)).slot->prototype;
    // Clears bits 9 to 11 of the shape, which hold the kind of routine, and writes the external
    // kind there.
    prototype->shape = static_cast<std::uint16_t>((prototype->shape & ~0x0E00) | routine_external << 9);
    session->service_flags = 1;
    EXPECT_EQ(rtRoutineExec(session, &target, nullptr, 0, prototype->slot, 0, 0), routine_failed);
    // TestFail would report a failure by itself, so the error number is what shows that the call
    // was refused because of the session's state.
    EXPECT_TRUE(program.session_error(20570));
    session->service_flags = 0;
}

// Whichever allocation fails, the call fails and leaves nothing behind.
TEST_F(Calls, SurviveLackOfMemory) {
    // The character has to be converted to text, so the run allocates memory on the way.
    auto by_name = [&] { return call("value_string", {texts.make("character x")}, true) == "string x"; };
    auto posted = [&] {
        value_record argument = texts.make("string text");
        ob_status done = object->invokeDynamicAsync(nullptr, 0, u"value_string", 1, &argument);
        // Removes the request again, so that a run that succeeded leaves nothing in the queue.
        session->request_queue->cancelAllRequests();
        return done == status::ok;
    };
    for (const std::function<bool()>& run : {std::function<bool()>(by_name), std::function<bool()>(posted)}) {
        // One run without a failure comes first, so that blocks allocated once and kept are
        // already in the count below.
        ASSERT_TRUE(run());
        std::size_t before = live();
        bool is_untouched = false;
        // Lets the first allocation fail, then the second, and so on, until a run ends before
        // reaching the chosen one. A run with 5 allocations is thus repeated 6 times.
        for (std::uint64_t nth = 1; !is_untouched; ++nth) {
            shr_fail_allocation(nth);
            bool done = run();
            // Passing 0 switches the failure off. A result other than 0 tells that it was still
            // waiting, so the run met no failure.
            is_untouched = shr_fail_allocation(0) != 0;
            // A run that met no failure has to succeed; for the others the balance below is what
            // counts.
            EXPECT_TRUE(done || !is_untouched);
            // The session keeps the last error and result, which would count as live blocks. The
            // exchange also clears the pointer, so that the error is not freed again later.
            rt_free_error_struct(session, std::exchange(session->run->current_error, nullptr));
            rtReturnValFree(session);
            expect_balance(before);
        }
    }
}

// The first session that calls a native function looks it up for all sessions.
TEST(CallsThreads, ShareTheClassAndItsFunctions) {
    class_program program;
    program.add(u"w_main.win", "class w_main < window\n  function count TestCount(string a, any...) long\n");
    std::vector<std::thread> threads;
    // Four threads add to it, so it must be atomic.
    std::atomic<std::uint32_t> counted{0};
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&program, &counted] {
            // Each thread has a session of its own, and all of them open the same program.
            test_session session(program.system.path());
            program.set_libraries(session);
            std::uint16_t group_id = ob_group_reference(session, nullptr, u"w_main", 16522);
            value_texts texts(session);
            // The call goes to the class without an object, so the object pointer stays null.
            const rt_call_target target{ob_class_reference(session, group_id, u"w_main"), nullptr,
                                        target_class, 0};
            for (std::uint32_t count = 1; count < 4; ++count) {
                // Three arguments are made in each round, though only the first count of them are
                // passed.
                value_record arguments[] = {texts.make("string a"), texts.make("blob b"),
                                            texts.make("long 1")};
                if (rtRoutineExecByName(session, u"count", &target, arguments, count, 0, 0) == routine_ran)
                    counted += rtReturnValGet(session)->value.as_ulong();
                // Frees the whole array, including those that this round did not pass.
                for (value_record& argument : arguments) rtDataFree(session, &argument);
            }
        });
    // The threads use program and counted by reference, so they must end before the total is read
    // and before both go out of scope.
    for (std::thread& each : threads) each.join();
    // Each thread adds 1 + 2 + 3 = 6, so four threads make 24. A call that fails in one of them
    // lowers the sum.
    EXPECT_EQ(counted, 4 * (1 + 2 + 3));
}

}  // namespace
