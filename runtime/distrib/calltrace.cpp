#include "calltrace.h"

#include "engine/errornumbers.h"
#include "objmgr/marshaling.h"
#include "shr/format.h"

namespace distrib {

namespace {

std::u16string text_of(const char16_t* text) { return text ? text : u""; }

std::u16string_view title_of(request_kind kind) {
    switch (kind) {
        case request_kind::get_property: return u"GetProp";
        case request_kind::set_property: return u"SetProp";
        case request_kind::delete_instance: return u"Destroy";
        case request_kind::release_instance: return u"Release";
        default: return u"Invoke";
    }
}

std::u16string title_of(std::u16string_view verb, const traced_call& call) {
    std::u16string title(verb);
    title.append(u" ").append(title_of(call.kind)).append(u" Request: ") += shr::format(u"%u", call.object);
    return call.member ? title + u"." + call.member + u"(" + text_of(call.type) + u")" : title;
}

}  // namespace

request_kind kind_of(std::uint32_t kind, bool is_posted) {
    switch (kind) {
        case request_invoke: return is_posted ? request_kind::invoke_posted : request_kind::invoke;
        case request_set_field: return request_kind::set_property;
        case request_get_field: return request_kind::get_property;
        case request_destroy: return request_kind::delete_instance;
        default: return request_kind::release_instance;
    }
}

void trace_call(connection_trace& trace, const traced_call& call) {
    if (!trace.is_on(trace_object_calls | trace_object_life)) return;
    const std::u16string member = text_of(call.class_name) + u"." + text_of(call.member),
                         type = text_of(call.type);
    switch (call.kind) {
        case request_kind::get_property:
            return trace.message(trace_object_calls, error::property_read,
                                 {call.session, call.object, member, type});
        case request_kind::set_property:
            return trace.message(trace_object_calls, error::property_written,
                                 {call.session, call.object, member, type});
        case request_kind::delete_instance:
            return trace.message(trace_object_life, error::object_destroyed, {call.session, call.object});
        case request_kind::release_instance:
            return trace.message(trace_object_life, error::object_released, {call.session, call.object});
        default:
            trace.message(
                trace_object_calls, error::function_called,
                {call.session, call.object, member, type, static_cast<std::uint32_t>(call.arguments),
                 call.kind == request_kind::invoke_posted ? u"ASYNCHRONOUS" : u"SYNCHRONOUS"});
    }
}

traced_values::traced_values(connection_trace& trace, std::u16string_view title) : trace_(trace) {
    trace.line(trace_arguments, title);
    trace.indent(trace_arguments);
}

traced_values::traced_values(connection_trace& trace, std::u16string_view verb, const traced_call& call)
    : traced_values(trace, trace.is_on(trace_arguments) ? title_of(verb, call) : std::u16string()) {}

}  // namespace distrib
