// Runtime errors: the objects that scripts catch, and what happens when none does.
#include "codeprogram.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "systemtypes/base.h"

namespace {

using field = system_type::runtimeerror::field;

// Takes the remainder of 1 divided by 0, so the routine fails at `mod_long` and doesn't get to its
// `pop`.
constexpr char divides[] = "push_const_long 1 / push_const_long 0 / mod_long / pop / return";

// A program whose application can count how often its events run, by the code in `counts`.
class error_program : public code_program {
  public:
    // `system_error` holds the event declarations of class app; an empty text gives an application
    // without the event. The base class is built first, because both objects are made from classes
    // that its program declares.
    explicit error_program(const std::string& system_error = "  event systemerror() void\n")
        : code_program(
              "  function fails -() void\n  function main -() void\n  global error error\n"
              "class app < application\n  field runs long\n" +
              system_error),
          error_(session(), make("error")),
          application_(session(), make("app")) {
        session()->group_table[group->id].compile_result = 0;
        store_as_application();
        define("fails", "", divides);
        // The failure happens one call below `main`, so a test can tell whether the failing
        // routine or the one that started the run is named.
        define("main", "", "call fails / return");
        // The script's global variable `error` now refers to this object, which is how the tests
        // read what the runtime tells a script about an error.
        EXPECT_TRUE(ot_assign_global_var_obinst(session(), u"error", error_.get()));
        rt_set_class_handle(session(), class_named("app"), application_.get());
    }
    // The session must let go of the application first: this body runs before the members are
    // destroyed, so the session isn't left with a handle to an object that is gone.
    ~error_program() { rt_set_class_handle(session(), no_class_handle, nullptr); }

    std::int32_t runs() {
        // `runs` is the only field that app declares and comes after those of its ancestor, so it
        // is the last one however many are inherited.
        return ob_get_long_field(session(), application_.get(), application_->field_count - 1);
    }
    OB_OBJECT* error() { return error_.get(); }

  private:
    ob_class_hndl class_named(const char* name) {
        std::uint32_t status;
        std::u16string wide(name, name + std::strlen(name));
        return class_handle(group->id, ob_get_local_class(session(), group, wide.c_str(), 0, &status));
    }
    OB_OBJECT* make(const char* name) { return ob_create_obinst(session(), class_named(name)); }

    object_variable error_, application_;
};

// The first two steps leave the field on the stack as the target; the others read it, add 1 and
// assign the sum to it. There is no `return` at the end, so a test can append steps that begin
// with a slash.
constexpr char counts[] =
    "push_this / set app.runs / push_this / get app.runs / push_const_long 1 / add_long / assign_long 2";

// The field must hold a text, since a string can't be built from a null pointer. The result is a
// copy and stays valid when the object changes.
std::u16string text_of(COB_THIS* session, OB_OBJECT* object, std::uint32_t number) {
    return static_cast<const char16_t*>(ob_get_ptr_field(session, object, number));
}

// The message number picks the class: 20501 makes a dividebyzeroerror, while 20503 and 25010 both
// make a plain runtimeerror.
TEST(Errors, AreObjectsOfTheirClass) {
    const std::pair<std::uint32_t, ob_class_id> cases[] = {{20501, system_type::dividebyzeroerror::id},
                                                           {20502, system_type::nullobjecterror::id},
                                                           {20503, system_type::runtimeerror::id},
                                                           {20569, system_type::gtruntimeerror::id},
                                                           {25010, system_type::runtimeerror::id}};
    test_session session;
    for (auto [message, class_id] : cases) {
        EXPECT_EQ(rt_error(session, message), 1u);
        OB_OBJECT* exception = session->pending_exception;
        ASSERT_TRUE(exception);
        EXPECT_EQ(ob_get_obinst_record(exception)->class_id, class_id);
        // The object holds the normalized number, which need not be the one passed to `rt_error`.
        EXPECT_EQ(ob_get_long_field(session, exception, field::number),
                  rt_normalize_error_id(session, message));
        EXPECT_TRUE(session.raised(message));
    }
    rt_error_record error{session, u"a", 5, 0, u"", u"", u""};
    // Here the class is given by name, so the number 5 in the record has no part in choosing it.
    rt_error_using_struct(session, &error, u"oleruntimeerror");
    EXPECT_EQ(ob_get_obinst_record(session->pending_exception)->class_id, system_type::oleruntimeerror::id);
    session.take_error();
}

// The place told is the routine that failed, not `main`, where the run began. The same facts must
// arrive in the text for the host, in the script's error object and in the error record.
TEST(Errors, TellWhereTheyHappened) {
    error_program program;
    program.run("main");
    told_error told = program.take_error();
    EXPECT_EQ(told.text, u"Divide by zero at line 0 in function fails of object w_main.");
    EXPECT_EQ(text_of(program.session(), program.error(), system_type::error::field::routinename), u"fails");
    EXPECT_EQ(ob_get_long_field(program.session(), program.error(), system_type::error::field::number), 1);
    // The record belongs to the caller, who has to hand it back to `rt_free_error_struct`.
    rt_error_record* copy = rt_get_current_error_struct(program.session(), program.session());
    ASSERT_TRUE(copy);
    EXPECT_EQ(std::u16string(copy->class_name), u"w_main");
    rt_free_error_struct(program.session(), copy);
}

TEST(Errors, KeepTheirNumbersForHostsThatWantThem) {
    test_session session;
    // With this flag the host gets 25010 unchanged. Without it numbers are normalized, as in the
    // test above, where a division by zero is told as 1.
    session->run_flags |= 0x20;
    rt_error(session, 25010);
    EXPECT_EQ(session.take_error().number, 25010);
}

// List controls fire this event for items that are gone, so its null objects are ignored.
TEST(Errors, OfOneEventAreDropped) {
    code_program program("  function itemfocuschanged -() void\n  function main -() long\n");
    // Throwing a null object is an error elsewhere, but in a routine of this name it must leave no
    // trace: `main` goes on after the call, returns 5, and the number told is 0.
    program.define("itemfocuschanged", "", "push_null object / throw_exception / return");
    program.define("main", "",
                   "call itemfocuschanged / pop / push_const_long 5 / store_return_val 1 / return");
    EXPECT_EQ(program.run("main").as_long(), 5);
    EXPECT_EQ(program.take_error().number, 0);
}

TEST(Errors, ReachTheApplicationOnce) {
    error_program program;
    program.define("app.+systemerror", "", counts);
    // The second run shows that handling one error leaves nothing behind that blocks the next. The
    // count must go 1, 2: the event runs once for each failing run, and having handled the error
    // it doesn't stop the session.
    for (std::int32_t run = 1; run <= 2; ++run) {
        program.run("main");
        EXPECT_EQ(program.runs(), run);
        EXPECT_FALSE(program.session()->stop_requested);
    }
    EXPECT_EQ(program.take_error().number, 1);
}

// The event itself fails after it has counted. That second error must not start the event again,
// which would go on without end; the count stays at 1 and a stop is requested instead.
TEST(Errors, OfTheApplicationsEventEndTheRun) {
    error_program program;
    program.define("app.+systemerror", "", std::string(counts) + "/ call w_main.fails / return");
    program.run("main");
    EXPECT_EQ(program.runs(), 1);
    EXPECT_TRUE(program.session()->stop_requested);
    EXPECT_EQ(program.status, status::ok);
}

TEST(Errors, WithoutAnEventEndTheRun) {
    error_program program("");
    program.run("main");
    EXPECT_TRUE(program.session()->stop_requested);
    // The exception must be cleared even though no script handled it, so that it isn't still
    // pending after the run.
    EXPECT_FALSE(program.session()->pending_exception);
}

TEST(Errors, ThatAreNoRuntimeErrorsHaveANumberOfTheirOwn) {
    error_program program("");
    // The thrown object is of class app, which descends from application and not from a runtime
    // error, so it brings no error number of its own and is told as 96.
    program.define("main", "", "new app / throw_exception / return");
    program.run("main");
    EXPECT_EQ(program.take_error().number, 96);
}

TEST(Errors, OfTheUserAreToldInHisWords) {
    error_program program;
    program.define("app.+systemerror", "", counts);
    // The last argument decides whether the event runs. With 0 the error object is filled but the
    // count stays 0; with 1 the event runs too.
    EXPECT_EQ(rt_user_error(program.session(), 7, u"No paper", 0), 1u);
    EXPECT_EQ(program.runs(), 0);
    EXPECT_EQ(text_of(program.session(), program.error(), system_type::error::field::text), u"No paper");
    EXPECT_EQ(rt_user_error(program.session(), 8, u"No ink", 1), 1u);
    EXPECT_EQ(program.runs(), 1);
    EXPECT_EQ(ob_get_long_field(program.session(), program.error(), system_type::error::field::number), 8);
}

// Fails one allocation after another. If a run needed three, passes 1 to 3 would each lose one of
// them and pass 4 would reach its end with the failure still waiting, which ends the loop.
TEST(Errors, WithoutMemoryEndTheRoutine) {
    error_program program("");
    program.run("main");
    program.take_error();
    std::uint64_t nth = 0;
    do {
        shr_fail_allocation(++nth);
        program.run("main");
        // Passing 0 switches the failure off before the checks and returns what was left of the
        // countdown. Anything but 0 means that the run made fewer than `nth` allocations.
        std::uint64_t left = shr_fail_allocation(0);
        // Each pass has an error to tell: the lack of memory or, when the run gets that far, the
        // division by zero.
        EXPECT_NE(program.take_error().number, 0);
        EXPECT_FALSE(program.session()->pending_exception);
        if (left) break;
    } while (nth < 1000);
    // Tells the way out through `break` from running into the limit.
    EXPECT_LT(nth, 1000u);
}

TEST(Halt, RunsTheCloseEventFirst) {
    error_program program("  event close() void\n");
    // `halt` in the close event doesn't start that event again.
    program.define("app.+close", "", std::string(counts) + "/ halt 0 / return");
    // The order matters because the count isn't reset between the passes: `halt 1` must leave it
    // at 0 before `halt 0` raises it to 1.
    for (std::uint16_t without_close : {1, 0}) {
        engine::forget_code(program.session());
        program.redefine("main", "halt " + std::to_string(without_close) + " / call fails / return");
        program.run("main");
        EXPECT_EQ(program.runs(), !without_close);
        EXPECT_TRUE(program.session()->stop_requested);
        // The call of `fails` behind `halt` must not be reached, or a division by zero would be
        // told here.
        EXPECT_EQ(program.take_error().number, 0);
        // Cleared so that the next pass starts as if no close event had run.
        program.session()->close_event_ran = 0;
    }
}

class accessibility : public OVIUnknown {
  public:
    OVRESULT QueryInterface(const OVIID&, void**) override { return OVRESULT_FAIL; }
    std::uint32_t AddRef() override { return ++uses; }
    std::uint32_t Release() override { return --uses; }
    // One use for the run and one that must outlast it. `Release` only counts, so the object can
    // live on the stack and a release too many shows up as 0.
    std::uint32_t uses = 2;
};

TEST(Runs, LetGoOnlyOfTheirOwn) {
    test_session session;
    accessibility object;
    rt_start_run(session);
    session->run->accessibility = &object;
    rt_stop_run(session);
    // The run has already ended, so this second stop must release nothing: the count goes from 2
    // to 1 and stays there.
    rt_stop_run(session);
    EXPECT_EQ(object.uses, 1u);
}

}  // namespace
