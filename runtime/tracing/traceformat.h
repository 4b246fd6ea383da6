// The format of a trace file: a header, the activities, then the session's groups, whose numbers the
// activities contain, and its libraries. There is no padding, and numbers are little-endian.
//
//     activity   kind and moment (1 byte each), the time (8 bytes) if there is a clock, as many
//                values (4 bytes each) as the kind has, and a text if the kind has one
//     group      its id (2 bytes), the time of its entry (8 bytes), the name of the entry
//     library    its path
//
// A text is the number of its UTF-16 units (4 bytes), followed by these. The header is completed when the
// trace is closed: before that it lists no groups.
#pragma once

#include "recorder.h"

namespace tracing {

struct trace_header {
    char16_t magic[32];
    char16_t version[32];
    char16_t application[32];  // without a final 0 if it fills the field
    std::uint32_t platform;
    std::uint32_t groups_at;  // where the activities end
    std::uint32_t libraries_at;
    std::uint32_t library_count;
    std::uint32_t group_count;
    std::uint32_t group_limit;  // above all group ids
    std::uint64_t ticks_per_second;
    std::uint64_t recording_time;  // already subtracted from the times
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

// Returns the text in a field up to its final 0, if there is one.
template <std::size_t size>
std::u16string_view text_in(const char16_t (&field)[size]) {
    return std::u16string_view(field, size).substr(0, std::u16string_view(field, size).find(u'\0'));
}

}  // namespace tracing
