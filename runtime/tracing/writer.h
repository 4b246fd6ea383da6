// Writes a trace file.
#pragma once

#include "recorder.h"
#include "shr/bufferedfile.h"
#include "traceformat.h"
#include "tracing/recording.h"

namespace tracing {

class trace_writer final : public activity_recorder {
  public:
    // The session's groups are written when the trace is closed.
    trace_writer(COB_THIS* session, win::file file, std::uint32_t timer);

    void end(COB_THIS* session) override { ob_close_trace(session); }
    bool is_sound() const { return is_sound_; }
    // Writes exits for all activities that are still open.
    void leave_all();
    // Completes and closes the file. Returns false when something couldn't be written.
    bool finish(COB_THIS* session);

    std::uint32_t wanted = activity_bit(activity::user);
    bool in_section = false;
    // Offsets in the file have 32 bits. The rest of them is reserved for the last exits and the tables.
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

// Returns the session's trace, or null when it writes none.
trace_writer* trace_of(COB_THIS* session);
// Ends the session's recording after an activity that couldn't be recorded.
void break_trace(COB_THIS* session);

}  // namespace tracing
