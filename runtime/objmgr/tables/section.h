// Helpers for reading and writing sections of an entry. Records are stored as they lie in memory.
#pragma once

#include "objmgr/librarylist.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"

namespace objmgr {

// Counts a section's bytes (iostatistics.cpp) while the trace category entry_statistics is on.
inline void count_section(COB_THIS* session, io_section section, std::uint32_t bytes) {
    if (trace_active(session) && shr_trace_category_on(session->trace, trace::entry_statistics)) [[unlikely]]
        ob_count_io(session, section, bytes);
}

template <typename T>
std::uint32_t write_records(COB_THIS* session, const T* records, std::uint32_t count) {
    return count ? ob_write(session, records, count * static_cast<std::uint32_t>(sizeof(T))) : 0;
}
template <typename T>
std::uint32_t write_record(COB_THIS* session, const T& record) {
    return write_records(session, &record, 1);
}

// For data that does not fit in the stored form: the entry being written must not replace the old one.
inline std::uint32_t refuse_write(COB_THIS* session) {
    session->entry->is_refused = 1;
    return group_short_write;
}

}  // namespace objmgr
