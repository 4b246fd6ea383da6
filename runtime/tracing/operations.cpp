// Opens and closes a session's trace, also for scripts. Activities are only recorded in its sections, from
// BeginTrace() to EndTrace().
#include "answers.h"
#include "writer.h"

using namespace tracing;

namespace {

using kinds = system_type::activitykind::item;

// Keeps the flag and the engine's choice of activities in step. `wanted` itself stays as it is
// when a section ends, so the next section starts with the same choice.
void set_section(COB_THIS* session, trace_writer& trace, bool is_open) {
    trace.in_section = is_open;
    engine::choose_activities(session, is_open ? trace.wanted : 0);
}

// Two kinds stand for groups of activities, and any other is the number of a single bit. `%` binds
// more tightly than `<<`, so the shift stays below 32 for any number from a script: 35 gives bit
// 3.
std::uint32_t bits_of(std::uint32_t kind) {
    switch (kind) {
        case kinds::traceprofileactivities: return profiled_activities;
        case kinds::tracefullactivities:
            return profiled_activities | activity_bit(activity::user) | activity_bit(activity::error);
        default: return 1u << kind % 32;
    }
}

// Adds `other` if `kind` is wanted. Lines can only be recorded together with routines.
std::uint32_t with(std::uint32_t bits, activity kind, activity other) {
    return bits & activity_bit(kind) ? bits | activity_bit(other) : bits;
}

// Applies `change` to the wanted bits, but only between sections: set_section() hands them to the
// engine when a section begins, so a later change wouldn't reach it.
template <typename Change>
std::uint32_t change_wanted(COB_THIS* session, Change change) {
    trace_writer* trace = trace_of(session);
    if (!trace) return outcome::tracenotopen;
    if (trace->in_section) return outcome::tracealreadybegun;
    trace->wanted = change(trace->wanted);
    return outcome::tracesuccess;
}

// Reports the section as if it were a routine, which lets a profile pair it with the calls of
// BeginTrace() and EndTrace(). If routines aren't recorded, there is nothing to tell and that
// counts as success.
std::uint32_t tell_section(COB_THIS* session, moment when) {
    if (!is_told(session, activity::routine)) return outcome::tracesuccess;
    return _ob_trace_event(session, activity::routine, when, section_class, section_slot, 0u);
}

// The arguments are read in the order of the script's call, the number before the message. An
// event of a kind that isn't being recorded gives tracenotdone, not success.
std::uint32_t tell_event(COB_THIS* session, std::uint32_t count, activity kind) {
    if (count != 2 || !is_told(session, kind)) return give_outcome(session, outcome::tracenotdone);
    sysfunc::arguments given(session, count);
    const std::uint32_t number = given.ulong_number();
    const std::u16string message(given.text());
    if (given.has_null()) return give_outcome(session, outcome::tracenotdone, true);
    return give_outcome(session, _ob_trace_event(session, kind, moment::point, number, message.c_str()));
}

// `change` has a function type, which as a parameter becomes a pointer, so enabling and disabling
// share this code. The kind is cut to 16 bits, and null is only checked after it was read.
std::uint32_t change_kind(COB_THIS* session, std::uint32_t count, decltype(ob_enable_event_trace) change) {
    if (count != 1) return give_outcome(session, outcome::tracenotdone);
    sysfunc::arguments given(session, count);
    const auto kind = static_cast<std::uint16_t>(given.enumerated());
    if (given.has_null()) return give_outcome(session, outcome::tracenotdone, true);
    return give_outcome(session, change(session, kind));
}

}  // namespace

// The check for a recorder comes first because CREATE_ALWAYS empties an existing file. The writer
// belongs to the local pointer until it proves sound, so a failure deletes it. After release() the
// session holds it as a plain pointer, and ob_close_trace() has to take it back.
std::uint32_t ob_open_trace(COB_THIS* session, const char16_t* file, std::uint32_t timer) {
    if (session->recorder) return outcome::tracealreadyopen;
    win::file opened = CreateFileW(file, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    if (!opened) return outcome::traceopenfailed;
    auto trace = std::make_unique<trace_writer>(session, std::move(opened), timer);
    if (!trace->is_sound()) return outcome::traceopenfailed;
    session->recorder = trace.release();
    return outcome::tracesuccess;
}

// The section is opened before its entry is passed on, so the engine has its choice of activities
// by then. If passing on the entry fails, that outcome is returned.
std::uint32_t ob_begin_trace(COB_THIS* session, const char16_t* section) {
    trace_writer* trace = trace_of(session);
    if (!trace) return outcome::tracenotopen;
    if (trace->in_section) return outcome::tracealreadybegun;
    set_section(session, *trace, true);
    return _ob_trace_event(session, activity::section, moment::entry, section);
}

std::uint32_t ob_end_trace(COB_THIS* session) {
    trace_writer* trace = trace_of(session);
    if (!trace) return outcome::tracenotopen;
    if (!trace->in_section) return outcome::tracenotbegun;
    set_section(session, *trace, false);
    return _ob_trace_event(session, activity::section, moment::exit);
}

// Lines bring routines with them: if the line bit is set after the change, the routine bit is set
// too.
std::uint32_t ob_enable_event_trace(COB_THIS* session, std::uint32_t kind) {
    return change_wanted(session, [kind](std::uint32_t wanted) {
        return with(wanted | bits_of(kind), activity::line, activity::routine);
    });
}

// The reverse of enabling: taking away routines takes away lines as well, since lines can't be
// recorded without them. Taking away lines leaves routines wanted.
std::uint32_t ob_disable_event_trace(COB_THIS* session, std::uint32_t kind) {
    return change_wanted(session, [kind](std::uint32_t wanted) {
        return wanted & ~with(bits_of(kind), activity::routine, activity::line);
    });
}

std::uint32_t ob_close_trace(COB_THIS* session) {
    if (!trace_of(session)) return outcome::tracenotopen;
    // Without an open section this fails. It closes the trace itself if the file can't be written.
    ob_end_trace(session);
    // Asks again for the trace, as ending the section may have closed it. The session's pointer is
    // cleared before finish(), so it never refers to the writer that is deleted on return.
    std::unique_ptr<trace_writer> trace(trace_of(session));
    if (!trace) return outcome::traceclosefailed;
    session->recorder = nullptr;
    return trace->finish(session) ? outcome::tracesuccess : outcome::traceclosefailed;
}

OV_EXPORT std::uint32_t FN_OpenTrace(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"OpenTrace")) return 0;
    if (refuses_tracing(session)) return give_outcome(session, outcome::tracerefused);
    sysfunc::arguments given(session, count);
    const std::u16string file(given.text());
    const auto timer = static_cast<std::uint16_t>(given.enumerated());
    if (given.has_null()) return give_outcome(session, outcome::tracenotdone, true);
    return give_outcome(session, ob_open_trace(session, file.c_str(), timer));
}

OV_SYSTEM_FUNCTION(FN_EnableEventTrace, change_kind, ob_enable_event_trace)
OV_SYSTEM_FUNCTION(FN_DisableEventTrace, change_kind, ob_disable_event_trace)

OV_EXPORT std::uint32_t FN_BeginTrace(COB_THIS* session, std::uint32_t count) {
    if (count != 1) return give_outcome(session, outcome::tracenotdone);
    const std::u16string section(sysfunc::arguments(session, count).text());
    // The section must be open before tell_section() asks whether routines are recorded, and it
    // stays open if telling fails.
    std::uint32_t begun = ob_begin_trace(session, section.c_str());
    if (begun == outcome::tracesuccess) begun = tell_section(session, moment::entry);
    return give_outcome(session, begun);
}

OV_EXPORT std::uint32_t FN_EndTrace(COB_THIS* session, std::uint32_t count) {
    if (count) return give_outcome(session, outcome::tracenotdone);
    // The exit is told while the section is still open, since ob_end_trace() sets the engine's
    // choice to 0. If telling fails, that outcome is returned without ending the section here.
    if (const trace_writer* trace = trace_of(session); trace && trace->in_section)
        if (std::uint32_t told = tell_section(session, moment::exit); told != outcome::tracesuccess)
            return give_outcome(session, told);
    return give_outcome(session, ob_end_trace(session));
}

OV_SYSTEM_FUNCTION(FN_TraceUserEvent, tell_event, activity::user)
OV_SYSTEM_FUNCTION(FN_TraceErrorEvent, tell_event, activity::error)

OV_EXPORT std::uint32_t FN_CloseTrace(COB_THIS* session, std::uint32_t count) {
    if (count) return give_outcome(session, outcome::tracenotdone);
    return give_outcome(session, ob_close_trace(session));
}

OV_EXPORT std::uint32_t FN_DumpTrace(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"DumpTrace")) return 0;
    if (count != 2) return give_outcome(session, outcome::tracenotdone);
    sysfunc::arguments given(session, count);
    // Declarators are evaluated from left to right, so the first argument is the trace and the
    // second the output.
    const std::u16string trace(given.text()), output(given.text());
    if (given.has_null()) return give_outcome(session, outcome::tracenotdone, true);
    return give_outcome(session, ob_dump_trace(session, trace.c_str(), output.c_str()));
}
