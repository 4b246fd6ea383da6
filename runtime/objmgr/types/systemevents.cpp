// The system events, each with the name by which classes bind their events to it, and its arguments. The
// tables are made of runtime/classes/events.txt.
#include "objmgr/systemevents.h"
#include "shr/containers.h"
#include "systemtypes.h"
#include "values/value.h"

namespace {

struct event_row {
    const char16_t* name;  // null for a reserved token
    std::uint16_t argument_count;
    std::uint16_t first_argument;
};
struct named_event {
    const char16_t* name;
    std::uint32_t token;
};

#include "systemevents.inc"

}  // namespace

std::uint32_t FN_SysEvtSrch(const char16_t* name) {
    int found = shr_bsearch_name(name, names, sizeof(named_event), std::size(names));
    return found < 0 ? no_system_event : names[found].token;
}

std::uint32_t FN_SysEvtCount() { return std::size(events); }
const char16_t* FN_SysEvtNameSorted(std::uint32_t row) {
    return row < std::size(names) ? names[row].name : nullptr;
}

const char16_t* FN_SysEvtName(std::uint32_t token) {
    return token < std::size(events) ? events[token].name : nullptr;
}

std::uint32_t FN_LookupEventDecl(std::uint32_t token, std::uint32_t* count, std::uint16_t* type,
                                 std::uint32_t* flags, const char16_t** name, std::int32_t argument) {
    if (token >= std::size(events)) return 0;
    const event_row& event = events[token];
    if (argument == -1) {
        *count = event.argument_count;
        *type = type_long;
        return 1;
    }
    if (argument < 0 || argument >= event.argument_count) return 0;
    const event_argument& declared = arguments[event.first_argument + argument];
    *type = declared.type;
    *flags = declared.by_reference;
    *name = declared.name;
    return 1;
}

std::span<const event_argument> arguments_of_event(std::uint16_t token) {
    if (token >= std::size(events)) return {};
    return std::span(arguments).subspan(events[token].first_argument, events[token].argument_count);
}
