// Reading a trace. The file may be damaged: what is cut ends the activities, and nothing of what it tells is
// believed that its size does not allow.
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
    // Answers an outcome. The next activity is the first one.
    std::uint32_t open(std::u16string_view path);
    std::uint32_t open(win::file file);
    bool is_open() const { return file_.has_value(); }
    void close() { file_.reset(); }
    const trace_header& header() const { return header_; }
    // Something of what was asked for could not be read. Also known when it is closed.
    bool is_damaged() const { return is_damaged_; }

    // Null behind the last one. Its text lasts until the next.
    const told_activity* next();
    void rewind() { go_to(sizeof(trace_header)); }
    // These move the place at which activities are read.
    std::vector<trace_group> groups();
    std::vector<std::u16string> libraries();

  private:
    void go_to(std::uint64_t place);
    // False when the file ends before.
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
