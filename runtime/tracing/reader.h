// Reads a trace, which may be damaged. Activities end where the file is cut off, and all sizes in it are
// checked against the file's size.
#pragma once

#include "recorder.h"
#include "shr/bufferedfile.h"
#include "traceformat.h"

namespace tracing {

struct trace_group {
    std::uint16_t id;
    std::uint64_t modified;
    std::u16string entry;
};

class trace_reader {
  public:
    // Opens a trace; next() starts with the first activity. Returns an outcome.
    std::uint32_t open(std::u16string_view path);
    std::uint32_t open(win::file file);
    bool is_open() const { return file_.has_value(); }
    void close() { file_.reset(); }
    const trace_header& header() const { return header_; }
    // Whether something could not be read. Also valid after close().
    bool is_damaged() const { return is_damaged_; }

    // Returns null after the last activity. Its text is valid until the next call.
    const told_activity* next();
    void rewind() { go_to(sizeof(trace_header)); }
    // After these, call rewind() before next().
    std::vector<trace_group> groups();
    std::vector<std::u16string> libraries();

  private:
    void go_to(std::uint64_t place);
    // Returns false when the file ends too early.
    template <typename T>
    bool read(T& value) {
        return read({reinterpret_cast<char*>(&value), sizeof value});
    }
    bool read(std::span<char> room);
    bool read_text(std::u16string& text);
    bool read_activity();

    std::optional<shr::buffered_file> file_;
    trace_header header_{};
    std::uint64_t place_ = 0, size_ = 0;
    told_activity activity_{};
    std::u16string text_;
    bool is_damaged_ = false;
};

}  // namespace tracing
