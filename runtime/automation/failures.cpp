/*
 * Settles what follows when a component fails. `tell_exception` and `report_failure` run a script
 * event on the object, whose last two arguments bring back an action and a substitute value. The
 * caller then fails, tries again, or goes on with an empty or substituted result. When the script
 * leaves a failure open, `report_failure` raises a runtime error and adds the component's texts to
 * it, while `raise_failure` does so without asking. In the other direction, `fail` describes a
 * failure of the runtime to an outside caller.
 */
#include "automation/failures.h"

#include <array>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objmgr/callscopes.h"
#include "objmgr/plainvalues.h"
#include "sysfunc/arguments.h"
#include "systemtypes/base.h"
#include "systemtypes/enumerations.h"
#include "win/module.h"

namespace automation {

namespace {

using system_type::exceptionaction, system_type::oleruntimeerror;

// The record is freed through the session that it names, so it has to go before that session does.
struct error_deleter {
    void operator()(rt_error_record* error) const { rt_free_error_struct(error->session, error); }
};
using owned_error = std::unique_ptr<rt_error_record, error_deleter>;

std::u16string_view told_text(BSTR text) { return com::view(text); }

// The last two arguments of the events `externalexception` and `error`, by which a script says what to do: an
// `exceptionaction`, and a value that replaces the result.
class choice {
  public:
    // The value belongs to the caller and may come back from an earlier event, so it is emptied
    // before the script sees it.
    explicit choice(COB_THIS* session, own_value& substitute) : session_(session), substitute_(substitute) {
        substitute_.clear();
        substitute_.record().flags |= value_flag::takes_any;
    }

    // Runs the event with these arguments. Nothing when the object has no script for it, or after a failure.
    std::optional<action> ask(OB_OBJECT* object, const char16_t* event, std::array<value_record, 8> told) {
        const rt_reference references[] = {{refpak_variable, &action_},
                                           {refpak_variable, &substitute_.record()}};
        // Callers fill places 0 to 5 only; places 6 and 7 are made here and refer to `action_` and
        // the substitute.
        rtReferenceArgCreate(session_, &told[6], &references[0]);
        rtReferenceArgCreate(session_, &told[7], &references[1]);
        // The packets are freed through these copies, and the loop after the call skips packets,
        // so the two kinds of argument are released separately.
        value_record packets[] = {told[6], told[7]};
        const rt_call_target target{0, object, target_object, 0};
        const std::uint32_t ran =
            rtRoutineExecByName(session_, event, &target, told.data(), told.size(), 1, 1);
        // The script answers through the two references alone, so what the event itself returns is
        // dropped.
        rtReturnValFree(session_);
        for (value_record& each : told)
            if (!each.is_packet()) ot_free_out_node(session_, &each);
        for (value_record& each : packets) rtReferenceArgFree(session_, &each);
        // An action set before the script raised an exception doesn't count.
        if (ran != routine_ran || session_->pending_exception || session_->stop_requested) return {};
        return static_cast<action>(action_.as_int());
    }

  private:
    COB_THIS* session_;
    value_record action_{0, value_word::inline16 | value_flag::enumerated, exceptionaction::id};
    own_value& substitute_;
};

value_record uint_value(std::uint16_t number) { return {number, value_word::inline16, type_uint}; }
value_record ulong_value(std::uint32_t number) { return {number, value_word::inline32, type_ulong}; }
// The record holds a copy of the text, which `ask` frees after the event.
value_record text_value(COB_THIS* session, std::u16string_view text) {
    return {reinterpret_cast<std::uint64_t>(sysfunc::copy_text(session, text)), value_word::heap,
            type_string};
}

// Adds the component's texts to the exception that has just been raised.
void add_what_was_told(COB_THIS* session, const EXCEPINFO& told) {
    using field = oleruntimeerror::field;
    OB_OBJECT* const exception = session->pending_exception;
    // The fields set below exist only in this class and its descendants, so an exception of
    // another class stays as it is.
    if (!exception || !ob_get_obinst_record(exception)->descends_from(oleruntimeerror::id)) return;
    const auto set = [&](std::uint32_t place, BSTR text) {
        ob_set_ptr_field(session, exception, place, sysfunc::copy_text(session, com::view(text)));
    };
    set(field::source, told.bstrSource);
    set(field::description, told.bstrDescription);
    set(field::helpfile, told.bstrHelpFile);
    ob_set_ulong_field(session, exception, field::helpcontext, told.dwHelpContext);
}

void raise(COB_THIS* session, const rt_error_record& error, const EXCEPINFO& told) {
    if (rt_error_using_struct(session, &error, u"OLERuntimeError")) add_what_was_told(session, told);
}

}  // namespace

// Without an answer from the script the action is `fail`. The substitute keeps a value only when
// the script chose `substitute`, so with `ignore` the caller finds it empty. Only the low 16 bits
// of `scode` are told: 0x80020009 arrives as 9.
action tell_exception(COB_THIS* session, OB_OBJECT* object, const EXCEPINFO& told, own_value& substitute) {
    choice asked(session, substitute);
    const auto chosen =
        asked.ask(object, u"externalexception",
                  {ulong_value(static_cast<std::uint16_t>(told.scode)), ulong_value(told.wCode),
                   text_value(session, told_text(told.bstrSource)),
                   text_value(session, told_text(told.bstrDescription)),
                   text_value(session, told_text(told.bstrHelpFile)), ulong_value(told.dwHelpContext)});
    if (chosen != action::substitute) substitute.clear();
    return chosen.value_or(action::fail);
}

// Asks the script through the event `error`. `ignore` gives an empty result where one is wanted.
// `substitute` counts only where a result is wanted; otherwise the failure is raised as if the
// script had not answered.
answer report_failure(COB_THIS* session, OB_OBJECT* object, const failed_call& failed) {
    const owned_error error(rt_build_error_struct(session, failed.message, failed.member));
    if (!error) return answer::raised;
    own_value substitute(session);
    const auto text = [&](const char16_t* told) { return text_value(session, told); };
    choice asked(session, substitute);
    const auto chosen =
        asked.ask(object, u"error",
                  {uint_value(error->number), text(error->text), text(error->group_name),
                   text(error->class_name), text(error->routine_name), uint_value(error->line)});
    if (chosen == action::retry) return answer::retry;
    if (chosen == action::ignore) substitute.clear();
    if (chosen == action::ignore || (chosen == action::substitute && failed.wants_result)) {
        if (failed.wants_result) substitute.give_as_result();
        return answer::handled;
    }
    // An exception of the script itself stays, since it tells more.
    if (!session->pending_exception) raise(session, *error, failed.told);
    return answer::raised;
}

void raise_failure(COB_THIS* session, const failed_call& failed) {
    const owned_error error(rt_build_error_struct(session, failed.message, failed.member));
    if (error) raise(session, *error, failed.told);
}

// Fills in only what is null, so the component's own texts stay. `settle` calls it before the
// script is asked.
void complete(com::exception& told) {
    constexpr std::uint32_t no_description = 8088, no_source = 8089;
    if (!told.bstrSource) told.bstrSource = com::new_bstr(win::find_string(no_source));
    if (!told.bstrDescription) told.bstrDescription = com::new_bstr(win::find_string(no_description));
}

std::u16string_view text_of(known_failure failure) {
    constexpr std::uint32_t before_first = 18000;
    return win::find_string(before_first + static_cast<std::uint16_t>(failure));
}

// Failure 3 would take its text from string 18003 and get the code 1003. The return value is the
// same with a null `told`, where there is nowhere to put the texts.
HRESULT fail(EXCEPINFO* told, const char16_t* source, known_failure failure, std::u16string_view reason) {
    constexpr std::uint32_t product = 8070;
    if (!told) return DISP_E_EXCEPTION;
    std::u16string text(text_of(failure));
    if (!reason.empty()) text.append(u": ").append(reason);
    // Without a source from the caller, a string of the module names it.
    com::exception made(DISP_E_EXCEPTION, source ? source : win::find_string(product), text);
    made.wCode = static_cast<std::uint16_t>(1000 + static_cast<std::uint16_t>(failure));
    *told = made.release();
    return DISP_E_EXCEPTION;
}

// Describes a call that never returned properly. It has no texts, so `complete` supplies them
// before a script sees it.
com::exception crashed() {
    com::exception told;
    told.wCode = 0xFFFF;
    told.scode = E_UNEXPECTED;
    return told;
}

}  // namespace automation
