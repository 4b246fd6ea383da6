// How the script functions of traces, profiles and call trees return their results. Most of them read a value
// from the current object's native part; without one the result is null.
#pragma once

#include "models.h"
#include "sysfunc/arguments.h"

namespace tracing {

// Returns an outcome. When an argument was null, the function has done nothing, and the outcome is null.
inline std::uint32_t give_outcome(COB_THIS* session, std::uint32_t value, bool is_null = false) {
    constexpr std::uint16_t flags = value_word::inline16 | value_flag::enumerated;
    return sysfunc::give(session,
                         {value, static_cast<std::uint16_t>(is_null ? flags | value_flag::null : flags),
                          system_type::tracestatus::id});
}

// Whether the session runs a built program that doesn't allow traces.
inline bool refuses_tracing(const COB_THIS* session) { return session->run_flags & run_without_traces; }

template <typename Native>
Native* called_on(COB_THIS* session) {
    return dynamic_cast<Native*>(QuillonLevelObject::fromInstance(session, session->current_object));
}

inline const trace_object& source_of(const profiled_routine& routine) { return *routine.of.trace; }
inline const trace_object& source_of(const profiled_class& its_class) { return *its_class.of.trace; }
inline const trace_object& source_of(const profiled_line& line) { return source_of(line.routine); }
inline const trace_object& source_of(const profiled_call& call) { return source_of(call.called); }
inline const trace_object& source_of(const tree_node& node) { return *node.tree.trace; }
inline const trace_object& source_of(const trace_object& trace) { return trace; }

template <typename Native, std::uint16_t type, typename Read>
std::uint32_t give_number_of(COB_THIS* session, Read read) {
    const Native* native = called_on<Native>(session);
    return native ? sysfunc::give_number<type>(session, static_cast<numbers::number<type>>(read(*native)))
                  : sysfunc::give_null(session, type);
}
template <typename Native, typename Read>
std::uint32_t give_seconds(COB_THIS* session, Read read) {
    return give_number_of<Native, type_decimal>(
        session, [read](const Native& native) { return source_of(native).seconds(read(native)); });
}
template <typename Native, typename Read>
std::uint32_t give_text_of(COB_THIS* session, Read read) {
    Native* native = called_on<Native>(session);
    return native ? sysfunc::give_text(session, read(*native)) : sysfunc::give_null(session, type_string);
}

// Returns a node's script object, or null when there is no node.
std::uint32_t give_node(COB_THIS* session, std::uint16_t type, QuillonLevelObject* node);
// Stores nodes in an unbounded array that was passed by reference.
std::uint32_t give_nodes(COB_THIS* session, const sysfunc::variable& list, std::uint16_t type,
                         const std::vector<QuillonLevelObject*>& nodes);
template <typename Node>
std::uint32_t give_nodes(COB_THIS* session, const sysfunc::variable& list, std::uint16_t type,
                         const std::vector<Node*>& nodes) {
    return give_nodes(session, list, type, std::vector<QuillonLevelObject*>(nodes.begin(), nodes.end()));
}

// Functions of both profiles and call trees.
template <typename Model>
std::uint32_t set_trace_file(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"SetTraceFileName")) return 0;
    if (refuses_tracing(session)) return give_outcome(session, outcome::tracerefused);
    sysfunc::arguments given(session, count);
    const std::u16string path(given.text());
    if (given.has_null()) return give_outcome(session, outcome::traceopenfailed, true);
    auto* model = called_on<Model>(session);
    if (!model) {
        model = slots::make<Model>();
        if (!model) return give_outcome(session, outcome::traceopenfailed);
        QuillonLevelObject::bindInstance(session, session->current_object, model);
    }
    return give_outcome(session, model->set_file(path));
}
std::uint32_t build_model(COB_THIS* session, std::uint32_t count);
std::uint32_t destroy_model(COB_THIS* session);
std::uint32_t delete_model(COB_THIS* session);

// Exports a script function without arguments. Those of several classes with the same result share a body.
#define OV_TRACE_ANSWER(function, body) \
    OV_EXPORT std::uint32_t function(COB_THIS* session, std::uint32_t) { return body(session); }

// Functions of trace files, profiles and call trees.
inline std::uint32_t give_collection_time(COB_THIS* session) {
    return give_seconds<trace_object>(
        session, [](const trace_object& object) { return object.trace.header().recording_time; });
}
inline std::uint32_t give_activity_count(COB_THIS* session) {
    const auto* object = called_on<trace_object>(session);
    return sysfunc::give_long(session,
                              object ? static_cast<std::int32_t>(object->trace.header().activity_count) : 0);
}
inline std::uint32_t give_file_name(COB_THIS* session) {
    const auto* object = called_on<trace_object>(session);
    return sysfunc::give_text(session, object ? object->path() : u"");
}
inline std::uint32_t give_application_name(COB_THIS* session) {
    const auto* object = called_on<trace_object>(session);
    return sysfunc::give_text(session, object ? text_in(object->trace.header().application) : u"");
}

}  // namespace tracing
