// How scripts learn of a component's failed call, and how they can go on.
#include "../runtime/testvalues.h"
#include "automation/failures.h"
#include "engine/pendingexception.h"
#include "engine/routineexec.h"
#include "objmgr/calls.h"
#include "script.h"
#include "systemtypes/base.h"
#include "win/utf8.h"

namespace {

using namespace automation;

com::exception told_by_component() {
    com::exception told(static_cast<HRESULT>(0x80040123), u"Till", u"drawer stuck");
    told.wCode = 77;
    told.bstrHelpFile = com::new_bstr(u"till.html");
    told.dwHelpContext = 9;
    return told;
}

// What a script gets when a system function's call of a component fails.
struct outcome_of_call {
    answer given;
    std::string result;
};
outcome_of_call fail_call(const script_run& run, bool wants_result) {
    COB_THIS* const session = run.session();
    const com::exception told = told_by_component();
    ++session->nesting_depth;  // otherwise an exception of the event would be reported at once
    objmgr::begin_call(session, run.object());
    const answer given =
        report_failure(session, run.object(), {error::object_call_failed, u"ring", told, wants_result});
    objmgr::end_call(session);
    --session->nesting_depth;
    const expr_stack_slot* const returned = rtReturnValGet(session);
    return {given, returned ? value_texts(session).text(returned->value) : ""};
}

TEST(ComponentFailures, TheEventErrorDecides) {
    const script_program program("components/listener.sru");
    const struct {
        const char* wanted;
        bool wants_result;
        answer given;
        const char* result;
    } ways[] = {{"ignore", true, answer::handled, "null any"},
                {"ignore", false, answer::handled, "null any"},
                {"retry", true, answer::retry, "null any"},
                {"substitute", true, answer::handled, "string another value"},
                {"substitute", false, answer::raised, "null any"},
                {"fail", true, answer::raised, "null any"}};
    for (const auto& way : ways) {
        script_run run(program);
        run.call(way.wanted);
        const auto [given, result] = fail_call(run, way.wants_result);
        EXPECT_EQ(given, way.given) << way.wanted;
        EXPECT_EQ(result, way.result) << way.wanted;
        EXPECT_EQ(run.session()->pending_exception != nullptr, way.given == answer::raised) << way.wanted;
        engine::set_pending_exception(run.session(), nullptr);
        EXPECT_EQ(run.call("last"), "string 35 Error calling external object function ring <no group>");
    }
}

TEST(ComponentFailures, WithoutTheEventAnExceptionTellsAll) {
    using field = system_type::oleruntimeerror::field;
    const script_program program("components/deaf.sru");
    script_run run(program);
    EXPECT_EQ(fail_call(run, true).given, answer::raised);
    OB_OBJECT* const raised = run.session()->pending_exception;
    ASSERT_TRUE(raised && ob_get_obinst_record(raised)->class_id == system_type::oleruntimeerror::id);
    const auto text = [&](std::uint32_t number) {
        return win::to_utf8(static_cast<const char16_t*>(ob_get_ptr_field(run.session(), raised, number)));
    };
    EXPECT_EQ(text(field::text), "Error calling external object function ring");
    EXPECT_EQ(text(field::source) + ", " + text(field::description) + ", " + text(field::helpfile),
              "Till, drawer stuck, till.html");
    EXPECT_EQ(ob_get_ulong_field(run.session(), raised, field::helpcontext), 9u);
    // Other programs get the component's reason, too.
    rt_error_record* const told = engine::error_of_exception(run.session(), raised);
    EXPECT_EQ(win::to_utf8(told->text), "Error calling external object function ring\nTill: drawer stuck");
    rt_free_error_struct(run.session(), told);
    engine::set_pending_exception(run.session(), nullptr);
}

TEST(ComponentFailures, WhatTheEventThrowsStays) {
    const script_program program("components/listener.sru");
    script_run run(program);
    run.call("throw_instead");
    EXPECT_EQ(fail_call(run, true).given, answer::raised);
    OB_OBJECT* const raised = run.session()->pending_exception;
    EXPECT_EQ(ob_get_obinst_record(raised)->class_id, system_type::dividebyzeroerror::id);
    engine::set_pending_exception(run.session(), nullptr);
}

TEST(ComponentFailures, TheEventExternalExceptionHearsTheComponent) {
    const script_program program("components/listener.sru");
    script_run run(program);
    own_value substitute(run.session());
    run.call("ignore");
    EXPECT_EQ(tell_exception(run.session(), run.object(), told_by_component(), substitute), action::ignore);
    EXPECT_TRUE(substitute.record().is_null());
    EXPECT_EQ(run.call("last"), "string 291 77 Till drawer stuck till.html 9");
    run.call("substitute");
    EXPECT_EQ(tell_exception(run.session(), run.object(), told_by_component(), substitute),
              action::substitute);
    EXPECT_EQ(substitute.record().pointer<OB_OBJECT>(), run.object());
}

}  // namespace
