// Script functions for profiles, and for the classes, routines, lines and calls in them.
#include "answers.h"
#include "systemtypes/tracing.h"

using namespace tracing;

namespace {

namespace shown = system_type;

// Null if the script object isn't a profile model, or if its build isn't complete. While it grows,
// routines have no sums or percentages yet, so nothing is handed out.
profile* built_profile(COB_THIS* session) {
    auto* model = called_on<profile_model>(session);
    return model && model->is_built() ? &model->made : nullptr;
}

// Stores nodes in the array of the first argument. With a second one, calls of several lines are merged.
template <typename Native, typename Read>
std::uint32_t give_list_of(COB_THIS* session, std::uint32_t count, std::uint16_t type, Read read) {
    // Arguments are read in their order: first the array, then the optional flag, which is only
    // read if there is one. `read` gets the flag in any case, and functions without merging ignore
    // it.
    sysfunc::arguments given(session, count);
    const sysfunc::variable list = given.reference();
    const bool together = given.has_more() && given.enumerated();
    // Not const, unlike in give_node_of(), because calls_in() and calls_out() may build and keep
    // merged lists.
    Native* native = called_on<Native>(session);
    if (!native) return give_outcome(session, outcome::tracenomodel);
    return give_nodes(session, list, type, read(*native, together));
}

template <typename Read>
std::uint32_t give_all(COB_THIS* session, std::uint32_t count, std::uint16_t type, Read read) {
    // Used for lists of the whole profile, so it is called on the model and not on a node. Without
    // a built one the array isn't passed on and the outcome is tracenomodel.
    sysfunc::arguments given(session, count);
    const sysfunc::variable list = given.reference();
    profile* built = built_profile(session);
    return built ? give_nodes(session, list, type, read(*built))
                 : give_outcome(session, outcome::tracenomodel);
}

template <typename Native, typename Read>
std::uint32_t give_node_of(COB_THIS* session, std::uint16_t type, Read read) {
    // Null results both from a call on another kind of object and from a `read` that finds no
    // node. A const node still gives access to others that aren't const, since its members are
    // references and pointers.
    const Native* native = called_on<Native>(session);
    return give_node(session, type, native ? read(*native) : nullptr);
}

}  // namespace

OV_SYSTEM_FUNCTION(prof_SetTraceFileName, set_trace_file<profile_model>)
OV_SYSTEM_FUNCTION(prof_BuildModel, build_model)
OV_TRACE_ANSWER(prof_DestroyModel, destroy_model)
OV_TRACE_ANSWER(prof_DeleteModel, delete_model)
OV_TRACE_ANSWER(prof_GetCollectionTime, give_collection_time)
OV_TRACE_ANSWER(prof_GetNumberOfActivities, give_activity_count)
OV_TRACE_ANSWER(prof_GetTraceFileName, give_file_name)
OV_TRACE_ANSWER(prof_GetTraceApplicationName, give_application_name)

OV_EXPORT std::uint32_t prof_SystemRoutine(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const sysfunc::variable routine = given.reference();
    const profile* built = built_profile(session);
    if (!built) return give_outcome(session, outcome::tracenomodel);
    // The constructor of the profile lists the root first, so the list is never empty and its
    // front stands for the whole run.
    routine.set_object(built->routines().front()->getScriptObject(session));
    return give_outcome(session, outcome::tracesuccess);
}
OV_EXPORT std::uint32_t prof_RoutineList(COB_THIS* session, std::uint32_t count) {
    // The lambda returns by value, so the profile's own list is copied.
    return give_all(session, count, shown::profileroutine::id, [](profile& of) { return of.routines(); });
}
OV_EXPORT std::uint32_t prof_ClassList(COB_THIS* session, std::uint32_t count) {
    return give_all(session, count, shown::profileclass::id, [](profile& of) { return of.classes(); });
}

// Functions that return times, counts and percentages.
#define TIME(function, node, part)                                                                \
    OV_EXPORT std::uint32_t function(COB_THIS* session, std::uint32_t) {                          \
        return give_seconds<node>(session, [](const node& native) { return native.spent.part; }); \
    }
// Here `part` is the whole path from the node, while TIME adds `spent` itself. That lets it reach
// percent_of_caller, which lies outside the costs.
#define SHARE(function, node, part)                                                                        \
    OV_EXPORT std::uint32_t function(COB_THIS* session, std::uint32_t) {                                   \
        return give_number_of<node, type_double>(session, [](const node& native) { return native.part; }); \
    }
// What all three kinds of nodes offer. Times pass through give_seconds(), as the profile counts in
// ticks.
#define COSTS(prefix, node)                                                                           \
    OV_EXPORT std::uint32_t prefix##_GetHitCount(COB_THIS* session, std::uint32_t) {                  \
        return give_number_of<node, type_long>(session,                                               \
                                               [](const node& native) { return native.spent.hits; }); \
    }                                                                                                 \
    TIME(prefix##_GetAbsoluteSelfTime, node, self.all)                                                \
    TIME(prefix##_GetAbsoluteTotalTime, node, total.all)
// For a routine, the least and the most are those of single activations, also recursive ones,
// while the absolute total only counts the outermost. lowest() turns the start value of a minimum
// into 0 for nodes without hits.
#define ALL_COSTS(prefix, node)                                  \
    COSTS(prefix, node)                                          \
    TIME(prefix##_GetMinSelfTime, node, self.lowest())           \
    TIME(prefix##_GetMaxSelfTime, node, self.most)               \
    TIME(prefix##_GetMinTotalTime, node, total.lowest())         \
    TIME(prefix##_GetMaxTotalTime, node, total.most)             \
    SHARE(prefix##_GetPercentSelfTime, node, spent.percent_self) \
    SHARE(prefix##_GetPercentTotalTime, node, spent.percent_total)

// The percentages have different bases: a routine's refer to the whole run and a line's to its
// routine. Calls have two bases, the called routine and the caller, so they get functions with
// names of their own instead of ALL_COSTS.
ALL_COSTS(profRoutine, profiled_routine)
ALL_COSTS(profLine, profiled_line)
COSTS(profCall, profiled_call)
SHARE(profCall_GetPercentCallerTotalTime, profiled_call, percent_of_caller)
SHARE(profCall_GetPercentCalleeSelfTime, profiled_call, spent.percent_self)
SHARE(profCall_GetPercentCalleeTotalTime, profiled_call, spent.percent_total)

OV_EXPORT std::uint32_t profClass_GetName(COB_THIS* session, std::uint32_t) {
    // A profile_model sets the trace of its profile in its constructor, and its build only
    // succeeds with names, so nodes from a built model have both. Names are looked up at each call
    // and aren't stored in the nodes.
    return give_text_of<profiled_class>(
        session, [](auto& each) { return profile::name_of(each, *each.of.trace->names()); });
}
OV_EXPORT std::uint32_t profClass_GetLibraryName(COB_THIS* session, std::uint32_t) {
    return give_text_of<profiled_class>(
        session, [](auto& each) { return each.of.trace->names()->library(each.handle); });
}
OV_EXPORT std::uint32_t profClass_RoutineList(COB_THIS* session, std::uint32_t count) {
    return give_list_of<profiled_class>(session, count, shown::profileroutine::id, [](auto& each, bool) {
        // The map sorts by slot. Real slots of functions are cut to 16 bits, so object creation
        // with 0x10000 and destruction with 0x10001 follow after them. The merge flag has no
        // meaning here.
        std::vector<profiled_routine*> routines;
        for (const auto& [slot, routine] : each.routines) routines.push_back(routine);
        return routines;
    });
}

OV_EXPORT std::uint32_t profRoutine_GetName(COB_THIS* session, std::uint32_t) {
    return give_text_of<profiled_routine>(
        session, [](auto& each) { return profile::name_of(each, *each.of.trace->names()); });
}
OV_EXPORT std::uint32_t profRoutine_GetKind(COB_THIS* session, std::uint32_t) {
    using type = shown::profileroutinekind;
    constexpr std::uint16_t flags = value_word::inline16 | value_flag::enumerated;
    const auto* routine = called_on<profiled_routine>(session);
    // On another kind of object the result is a null that still has the enumerated type.
    if (!routine) return sysfunc::give(session, {0, flags | value_flag::null, type::id});
    // The profile records events as functions, and only the names can tell them apart. The kind
    // must be tested first: the system routine and garbage collection have no owner, so the lookup
    // would follow a null pointer.
    const bool is_event = routine->kind == type::item::profilefunction &&
                          routine->of.trace->names()->is_event(routine->owner->handle, routine->slot);
    return sysfunc::give(
        session, {is_event ? std::uint64_t{type::item::profileevent} : routine->kind, flags, type::id});
}
OV_EXPORT std::uint32_t profRoutine_GetClass(COB_THIS* session, std::uint32_t) {
    return give_node_of<profiled_routine>(session, shown::profileclass::id, [](auto& each) {
        // Null for routines without a class, and also for system functions, whose class is not
        // shown to scripts as the class of a routine. The test for an owner must come first here
        // too.
        return each.owner && class_of(each.owner->handle) != shown::systemfunctions::id ? each.owner
                                                                                        : nullptr;
    });
}
OV_EXPORT std::uint32_t profRoutine_IncomingCallList(COB_THIS* session, std::uint32_t count) {
    // Without the flag there is one call for each calling line, with it one for each calling
    // routine.
    return give_list_of<profiled_routine>(session, count, shown::profilecall::id,
                                          [](auto& each, bool together) { return each.calls_in(together); });
}
OV_EXPORT std::uint32_t profRoutine_OutgoingCallList(COB_THIS* session, std::uint32_t count) {
    // calls_out() returns a reference to a list that the routine keeps, but the lambda returns a
    // copy of it.
    return give_list_of<profiled_routine>(session, count, shown::profilecall::id,
                                          [](auto& each, bool together) { return each.calls_out(together); });
}
OV_EXPORT std::uint32_t profRoutine_LineList(COB_THIS* session, std::uint32_t count) {
    return give_list_of<profiled_routine>(session, count, shown::profileline::id, [](auto& each, bool) {
        std::vector<profiled_line*> lines;
        for (auto& [number, line] : each.lines) lines.push_back(&line);
        return lines;
    });
}

OV_EXPORT std::uint32_t profLine_GetLineNumber(COB_THIS* session, std::uint32_t) {
    // Gives 0 for the time in a routine before its first recorded line.
    return give_number_of<profiled_line, type_long>(session, [](auto& each) { return each.number; });
}
OV_EXPORT std::uint32_t profLine_GetRoutine(COB_THIS* session, std::uint32_t) {
    return give_node_of<profiled_line>(session, shown::profileroutine::id,
                                       [](auto& each) { return &each.routine; });
}
OV_EXPORT std::uint32_t profLine_OutgoingCallList(COB_THIS* session, std::uint32_t count) {
    // These calls all start at this one line, so there is nothing to merge and the flag is
    // ignored.
    return give_list_of<profiled_line>(session, count, shown::profilecall::id,
                                       [](auto& each, bool) { return each.calls; });
}

OV_EXPORT std::uint32_t profCall_GetCallingRoutine(COB_THIS* session, std::uint32_t) {
    // For calls made while nothing was entered, the caller is the root, so there is a routine in
    // every case.
    return give_node_of<profiled_call>(session, shown::profileroutine::id,
                                       [](auto& each) { return &each.caller; });
}
OV_EXPORT std::uint32_t profCall_GetCallingLine(COB_THIS* session, std::uint32_t) {
    return give_node_of<profiled_call>(session, shown::profileline::id, [](auto& each) { return each.line; });
}
OV_EXPORT std::uint32_t profCall_GetCalledRoutine(COB_THIS* session, std::uint32_t) {
    return give_node_of<profiled_call>(session, shown::profileroutine::id,
                                       [](auto& each) { return &each.called; });
}
