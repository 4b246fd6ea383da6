/*
 * Turns script errors and uncaught exceptions into what COM callers can read. Every path ends in
 * tell_thread(), which sets the thread's error information. Errors of a session also pass through
 * remember(), which keeps their number in a pending_error attached to the session until
 * take_pending_error() hands it out, once, as an HRESULT.
 */
#include "errorinfo.h"

#include "engine/engine.h"
#include "objmgr/attachments.h"
#include "shr/textview.h"
#include "win/module.h"

namespace comserver {

namespace {

constexpr std::uint32_t unknown_error = 8086, automation_source = 8087;

// An error that was raised in a call, until the call ends.
struct pending_error {
    bool is_set = false;
    std::uint32_t number = 0;
};

// Each text may be missing; the error's number and the line are always told.
std::u16string description_of(const reflection::left_exception& left) {
    std::u16string text;
    const auto add = [&](std::u16string_view part) {
        if (!part.empty()) text.append(part).append(u" : ");
    };
    add(left.text);
    add(shr::digits(static_cast<std::int16_t>(left.number)));
    add(left.group);
    add(left.object);
    add(left.routine);
    return text + shr::digits(left.line);
}

void tell_thread(std::u16string_view description) {
    // SetErrorInfo() takes a reference of its own, so the temporary may end with this statement.
    SetErrorInfo(
        0, com::error_info(com::exception(0, win::find_string(automation_source), description), IDispatch::id)
               .get());
}

void remember(COB_THIS* session, std::uint32_t number, std::u16string_view description) {
    // Only the low 12 bits are kept: 4097 (0x1001) becomes 1. A newer error replaces one that is
    // still pending.
    constexpr std::uint32_t numbers = 0xFFF;
    session->attached->get<pending_error>() = {true, number & numbers};
    tell_thread(description);
}

}  // namespace

void tell_failure(known_failure failure) { tell_thread(automation::text_of(failure)); }

void tell(COB_THIS* session, const reflection::left_exception& left, EXCEPINFO* told) {
    // An exception with neither text nor number gets a general message from the resources.
    const bool is_known = !left.text.empty() || left.number;
    const std::u16string description =
        is_known ? description_of(left) : std::u16string(win::find_string(unknown_error));
    remember(session, left.number, description);
    // The error's name has the form that D-Bus needs.
    if (told) *told = com::exception(E_FAIL, u"org.orvant.Error." + left.class_name, description).release();
}

HRESULT take_pending_error(COB_THIS* session) {
    pending_error* const pending = session->attached->find<pending_error>();
    // Reading clears the flag, so a second call returns S_OK. The flag decides, not the number:
    // error 0 still gives the failure 0x80040200, and error 5 gives 0x80040205.
    if (!pending || !std::exchange(pending->is_set, false)) return S_OK;
    constexpr std::uint32_t first = 0x80040200;
    return static_cast<HRESULT>(first + pending->number);
}

void keep_errors_for_callers(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action) {
    constexpr std::uint32_t without_report = 0, goes_on = 1;
    *answer = without_report;
    *action = goes_on;
    // Texts of the record may be null. They become empty, and description_of() leaves them out.
    const auto text = [](const char16_t* told) { return std::u16string(told ? told : u""); };
    remember(error->session, error->number,
             description_of({u"", text(error->text), error->number, text(error->group_name),
                             text(error->class_name), text(error->routine_name), error->line}));
}

}  // namespace comserver
