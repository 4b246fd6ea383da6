// A file that is either read or written in small pieces, with few calls of the system.
//
// The buffer never shows. Bytes that were read ahead are kept only when nobody else may write the file.
// Writes are gathered only when the owner says that nobody looks at the file before it is closed, only in
// long runs, and only as far as the disk has set room aside: so the write that finds the disk full is the one
// that fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "shr/textfile.h"
#include "win/file.h"

namespace shr {

class buffered_file {
  public:
    enum class use {
        alone,     // nobody else changes what is read, or looks at what is written
        shared,    // each piece is read or written when it is asked for
        appending  // like shared; writes go to the end, until another position is sought
    };
    buffered_file(win::file file, use how);
    // A caller that has written calls close() before, which tells whether all has arrived.
    ~buffered_file() { (void)close(); }
    buffered_file(const buffered_file&) = delete;
    buffered_file& operator=(const buffered_file&) = delete;

    // False when something that was written is lost.
    [[nodiscard]] bool close();
    // The descriptor, for code that reads, writes or seeks beside this object from now on.
    int lend_descriptor();

    // -1 for a pipe.
    std::int64_t position();
    bool is_at_start() { return may_be_at_start_ && check_start(); }
    // The new position. -1, and nothing moves, when that would lie outside the bounds. A position below the
    // bounds counts as the lowest one.
    std::int64_t seek(std::int64_t distance, file_origin origin, std::int64_t lowest, std::int64_t highest);

    // Reading is looking at bytes, then taking some or none of them. They can be used until the next look. A
    // look that fails gives nothing, and the reason is left for GetLastError.
    //
    // At least so many bytes, unless the file ends before.
    [[nodiscard]] std::optional<std::string_view> look(std::size_t wanted) {
        if (end_ - start_ < wanted && !fill(wanted)) return std::nullopt;
        return std::string_view(buffer_.get() + start_, end_ - start_);
    }
    // The next line. Of one that is longer, at least `most` bytes and no end. At the end of the file both are
    // empty.
    struct line {
        std::string_view text;
        std::size_t end_size;
    };
    [[nodiscard]] std::optional<line> look_at_line(encoding which, std::size_t most, bool zero_ends_it);
    void take(std::size_t count) {
        start_ += count;
        if (count) may_be_at_start_ = is_lent_;
        if (!is_alone_) give_back();
    }

    // For large pieces, which go past the buffer: how many bytes there are, up to the limit, and reading
    // them.
    [[nodiscard]] std::optional<std::size_t> available(std::size_t limit);
    [[nodiscard]] std::optional<std::size_t> read(std::span<char> room);

    // Whether the file ends with a line that has no end, as after a writer was killed.
    bool ends_within_line(encoding which);
    // In one piece. True when all is written.
    [[nodiscard]] bool write(std::string_view bytes);

  private:
    bool check_start();
    [[nodiscard]] bool make_room(std::size_t wanted);
    [[nodiscard]] bool fill(std::size_t wanted);
    void give_back();
    [[nodiscard]] bool flush();

    win::file file_;
    bool is_alone_, appends_, is_lent_ = false, may_be_at_start_ = true;

    std::unique_ptr<char[]> buffer_;
    std::size_t capacity_ = 0;
    std::size_t start_ = 0, end_ = 0;  // what was read ahead

    std::size_t run_ = 0;                      // bytes written one after the other
    std::size_t gathered_ = 0, reserved_ = 0;  // in the buffer, and on the disk
    bool has_reserved_ = false, has_lost_bytes_ = false;
};

}  // namespace shr
