// Counts how many bytes each section of a group's entry takes, while the trace category entry_statistics is
// on.
#include <array>
#include <atomic>

#include "objmgr/group.h"
#include "objmgr/tracecategories.h"

namespace {

struct section_count {
    std::atomic<std::uint32_t> records;
    std::atomic<std::uint32_t> bytes;
};
std::array<section_count, io_event_lookup + 1> counts;  // for all sessions of the process

struct section_line {
    io_section section;
    const char* format;
};
constexpr section_line lines[] = {
    {io_group, "Group               %6u  %12lu  %2u%%\n"},
    {io_global_symbols, "Global Symtab       %6u  %12lu  %2u%%\n"},
    {io_pool, "Conpool\t\t\t\t%6u  %12lu  %2u%%\n"},
    {io_symbol_table, "Symbol Table\t\t%6u  %12lu  %2u%%\n"},
    {io_typedef, "Typedef             %6u  %12lu  %2u%%\n"},
    {io_class, "Class               %6u  %12lu  %2u%%\n"},
    {io_vtable, "VTable              %6u  %12lu  %2u%%\n"},
    {io_instance_image, "Instance image      %6u  %12lu  %2u%%\n"},
    {io_routine, "Routine             %6u  %12lu  %2u%%\n"},
    {io_pcode, "Pcode               %6u  %12lu  %2u%%\n"},
    {io_event_lookup, "Event Lookup        %6u  %12lu  %2u%%\n"},
};

bool is_counting(const COB_THIS* session) {
    return trace_active(session) && shr_trace_category_on(session->trace, trace::entry_statistics);
}

}  // namespace

void ob_io_stats_reset(COB_THIS* session) {
    if (!is_counting(session)) return;
    for (section_count& count : counts) count.records = count.bytes = 0;
}

void ob_count_io(COB_THIS*, std::uint32_t section, std::uint32_t bytes) {
    if (section >= counts.size()) return;
    ++counts[section].records;
    counts[section].bytes += bytes;
}

void ob_io_stats_print(COB_THIS* session) {
    if (!is_counting(session)) return;
    std::uint64_t total = 0;
    for (const section_count& count : counts) total += count.bytes;
    trace_line(session, trace::entry_statistics, "IO Source           Count   Size           PCT\n\n");
    for (const section_line& line : lines) {
        std::uint32_t bytes = counts[line.section].bytes;
        auto percent = static_cast<std::uint32_t>(total ? std::uint64_t{bytes} * 100 / total : 0);
        trace_line(session, trace::entry_statistics, line.format, counts[line.section].records.load(), bytes,
                   percent);
    }
    trace_line(session, trace::entry_statistics, "\n");
}
