// Writing a trace into its file.
#pragma once

#include "recorder.h"
#include "shr/bufferedfile.h"
#include "traceformat.h"
#include "tracing/recording.h"

namespace tracing {

class trace_writer final : public activity_recorder {
  public:
    // The times and names of groups come from the session when the trace is closed.
    trace_writer(COB_THIS* session, win::file file, std::uint32_t timer);

    void end(COB_THIS* session) override { ob_close_trace(session); }
    bool is_sound() const { return is_sound_; }
    // The exits of all that was entered and not yet left.
    void leave_all();
    // Completes the file. False when something is missing in it.
    bool finish(COB_THIS* session);

    std::uint32_t wanted = activity_bit(activity::user);
    bool in_section = false;
    // Places in the file have 32 bits. The last ones are for the exits and tables.
    std::uint32_t room = 0xFF000000;

  private:
    bool take(const told_activity& what) override;
    void write(const told_activity& what);
    void write(std::string_view bytes) {
        is_sound_ = is_sound_ && file_.write(bytes);
        place_ += bytes.size();
    }
    void write_text(std::u16string_view text);
    void write_tables(COB_THIS* session);

    shr::buffered_file file_;
    trace_header header_{};
    std::uint64_t place_ = 0;
    bool is_sound_ = true;
    std::vector<told_activity> open_;
    std::uint64_t last_time_ = 0;
};

// The trace that the session writes; null for none.
trace_writer* trace_of(COB_THIS* session);
// After a record that could not be taken.
void break_trace(COB_THIS* session);

}  // namespace tracing
