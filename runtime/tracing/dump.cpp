// Writes a trace as text: its header, the groups and libraries, then a line for each activity.
#include "reader.h"
#include "shr/format.h"
#include "tracing/recording.h"
#include "win/utf8.h"

using namespace tracing;

namespace {

// The header's number is the index: 2 gives OB_TIMER_CLOCK. Position 0 also serves for numbers
// beyond the table.
constexpr const char* timer_names[] = {"INVALID", "OB_TIMER_NONE", "OB_TIMER_CLOCK", "OB_TIMER_PROCESS",
                                       "OB_TIMER_THREAD"};
// The titles come from the list of activities, which must run from 1 without gaps, as the kind's
// number is used as the index.
constexpr const char* activity_names[] = {
    "INVALID",
#define ACTIVITY(number, name, title, values) title,
#include "objmgr/activities.def"
#undef ACTIVITY
};

const char* name_of_moment(moment when) {
    return when == moment::entry ? "Entry" : when == moment::exit ? "Exit" : "";
}

class text_output {
  public:
    explicit text_output(win::file file) : file_(std::move(file), shr::buffered_file::use::alone) {}

    template <typename... Arguments>
    void write(const char* format, Arguments... arguments) {
        write(shr::format(format, arguments...));
    }
    // After a failed write nothing more is written, and the failure is kept until close() reports
    // it.
    void write(std::u16string_view text) { is_sound_ = is_sound_ && file_.write(win::to_utf8(text)); }
    // The file is closed first, so that this also happens after a failed write.
    bool close() { return file_.close() && is_sound_; }

  private:
    shr::buffered_file file_;
    bool is_sound_ = true;
};

void write_header(text_output& output, const trace_header& header) {
    // The fields are views, while %s needs a terminated text, hence the copy. It lives until the
    // end of the statement that writes it.
    auto text = [](std::u16string_view field) { return std::u16string(field); };
    output.write("Magic:           %s\n", text(text_in(header.magic)).c_str());
    output.write("Version:         %s\n", text(text_in(header.version)).c_str());
    output.write("Application Name:%s\n", text(text_in(header.application)).c_str());
    output.write("Time stamp:      %S\n",
                 timer_names[header.timer < std::size(timer_names) ? header.timer : 0]);
    output.write("Platform:        %S\n", header.platform ? "INVALID" : "WINTEL32");
    output.write("Group count:     %u\n", header.group_count);
    output.write("Group max:       %u\n", header.group_limit);
    output.write("Group table:     %u\n", header.groups_at);
    output.write("Total Time Skew: %lld\n", static_cast<long long>(header.recording_time));
    output.write("Ticks Per Sec:   %lld\n", static_cast<long long>(header.ticks_per_second));
    output.write("Num Activities:  %lld\n\n", static_cast<long long>(header.activity_count));
}

void write_tables(text_output& output, trace_reader& trace) {
    output.write("\nGroup Table:\n\n");
    for (const trace_group& each : trace.groups())
        output.write("Group ID:%4d   Mod Time: %08X   Name: %s\n", std::uint32_t{each.id},
                     static_cast<std::uint32_t>(each.modified), each.entry.c_str());
    output.write("\n\n");
    for (const std::u16string& each : trace.libraries()) output.write("Library Name: %s\n", each.c_str());
    output.write("\n\n");
}

void write_activity(text_output& output, const told_activity& what, bool has_time) {
    std::string names = activity_names[static_cast<std::uint32_t>(what.kind)];
    names = names + " " + name_of_moment(what.when);
    std::u16string line = shr::format("%-14S ", names.c_str());
    // Without a timer the column is left out, not filled with zeros.
    if (has_time) line += shr::format("%016llX", static_cast<unsigned long long>(what.time));
    line += u"   ";
    // Kinds differ in how many of the three values they use, and only those are written.
    for (std::uint32_t i = 0; i < value_count(what.kind); ++i) line += shr::format("%08X ", what.values[i]);
    // The start of a section also shows the length of its text, in hexadecimal: "load" adds
    // 00000004.
    if (what.kind == activity::section && what.when == moment::entry)
        line += shr::format("%08X ", static_cast<std::uint32_t>(what.text.size()));
    output.write(line.append(what.text) + u"\n");
}

}  // namespace

std::uint32_t ob_dump_trace(COB_THIS* session, const char16_t* path, const char16_t* output_path) {
    if (session->recorder) return outcome::tracealreadyopen;
    trace_reader trace;
    // The trace is opened before the output is created, so a trace that can't be read leaves an
    // existing output file as it was.
    if (const std::uint32_t opened = trace.open(path); opened != outcome::tracesuccess) return opened;
    // The trace is open too, so opening the output without sharing fails if both are the same file.
    win::file file = CreateFileW(output_path, GENERIC_WRITE, 0, CREATE_ALWAYS);
    if (!file) return outcome::traceopenfailed;
    text_output output(std::move(file));
    write_header(output, trace.header());
    write_tables(output, trace);
    trace.rewind();
    std::uint32_t count = 0;
    for (const told_activity* each = trace.next(); each; each = trace.next(), ++count)
        write_activity(output, *each, trace.header().timer != system_type::timerkind::item::timernone);
    // Closing comes before the count is judged, so a failed write is reported rather than a short
    // trace.
    if (!output.close()) return outcome::tracewritefailed;
    // Reading may stop before the end of a damaged trace. If the header says 500 and 420 were
    // read, the result is tracereadfailed, though the text of those 420 has been written.
    return count == trace.header().activity_count ? outcome::tracesuccess : outcome::tracereadfailed;
}
