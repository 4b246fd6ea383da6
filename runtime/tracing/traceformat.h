// A trace in its file: a header, the activities one behind the other, then the groups and the libraries of
// the session that they name by number. Nothing is padded, numbers have their low byte first.
//
//     activity   kind and moment of a byte each, the time of 8 bytes unless there is no clock,
//                the values of 4 bytes each that the kind has, and the text of the kinds that
//                have one
//     group      its number of 2 bytes, the time of its entry of 8, the name of that
//     library    its path
//
// A text is the number of its units, of 4 bytes, and the units. The header is completed when the trace is
// closed: before that there are no groups.
#pragma once

#include "recorder.h"

namespace tracing {

struct trace_header {
    char16_t magic[32];
    char16_t version[32];
    char16_t application[32];  // without an ending 0 when it fills the field
    std::uint32_t platform;
    std::uint32_t groups_at;  // where the activities end
    std::uint32_t libraries_at;
    std::uint32_t library_count;
    std::uint32_t group_count;
    std::uint32_t group_limit;  // all numbers are below it
    std::uint64_t ticks_per_second;
    std::uint64_t recording_time;  // taken out of the times already
    std::uint32_t timer;
    std::uint32_t activity_count;
    std::uint32_t spare[6];
};
static_assert(sizeof(trace_header) == 264 && offsetof(trace_header, ticks_per_second) == 216);

inline constexpr std::u16string_view trace_magic = u"OVTRACE", trace_version = u"INTEL 01 337";

inline constexpr std::uint32_t value_counts[] = {
    0,
#define ACTIVITY(number, name, title, values) values,
#include "objmgr/activities.def"
#undef ACTIVITY
};
inline std::uint32_t value_count(activity kind) { return value_counts[static_cast<std::uint32_t>(kind)]; }
inline bool has_text(activity kind, moment when) {
    return kind == activity::user || kind == activity::error ||
           (kind == activity::section && when == moment::entry);
}

// Up to the ending 0, if there is one.
template <std::size_t size>
std::u16string_view text_in(const char16_t (&field)[size]) {
    return std::u16string_view(field, size).substr(0, std::u16string_view(field, size).find(u'\0'));
}

}  // namespace tracing
