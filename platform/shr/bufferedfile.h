// A file that is either read or written in small pieces, with few system calls.
//
// Other programs see no difference to unbuffered access. Bytes are read ahead only when no other program may
// write the file. Writes are gathered only when no other program reads the file before it is closed, only in
// long runs, and only in room that the disk has reserved: so the write that finds the disk full is the one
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
        alone,     // no other program writes the file that is read, or reads the file that is written
        shared,    // each piece is read or written when it is asked for
        appending  // like shared; writes go to the end, until another position is sought
    };
    buffered_file(win::file file, use how);
    // After writing, call close() first: it tells whether all bytes have arrived.
    ~buffered_file() { (void)close(); }
    buffered_file(const buffered_file&) = delete;
    buffered_file& operator=(const buffered_file&) = delete;

    // Returns false when bytes that were written are lost.
    [[nodiscard]] bool close();
    // Returns the descriptor, for code that reads, writes or seeks beside this object from now on.
    int lend_descriptor();

    // Returns -1 for a pipe.
    std::int64_t position();
    bool is_at_start() { return may_be_at_start_ && check_start(); }
    // Returns the new position, or -1 when that fails, for a pipe, and for a position outside the bounds. A
    // starting position below the bounds counts as the lowest one.
    std::int64_t seek(std::int64_t distance, file_origin origin, std::int64_t lowest, std::int64_t highest);

    // To read, look at the next bytes, then take some or none of them. They are valid until the next look. A
    // look that fails returns nothing and sets GetLastError.
    //
    // Returns at least `wanted` bytes, unless the file ends before.
    [[nodiscard]] std::optional<std::string_view> look(std::size_t wanted) {
        if (end_ - start_ < wanted && !fill(wanted)) return std::nullopt;
        return std::string_view(buffer_.get() + start_, end_ - start_);
    }
    // The next line. When it is longer than `most` bytes, `text` holds at least that many and end_size is 0.
    // At the end of the file both are empty.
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

    // For large pieces, which bypass the buffer: how many bytes are left, up to the limit, and reading them.
    [[nodiscard]] std::optional<std::size_t> available(std::size_t limit);
    [[nodiscard]] std::optional<std::size_t> read(std::span<char> room);

    // Whether the last line has no line end, as after a writer was killed.
    bool ends_within_line(encoding which);
    // Writes the bytes in one piece.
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
    std::size_t start_ = 0, end_ = 0;  // the bytes in the buffer that were read ahead

    std::size_t run_ = 0;                      // bytes written one after the other
    std::size_t gathered_ = 0, reserved_ = 0;  // unwritten bytes, and room reserved on the disk
    bool has_reserved_ = false, has_lost_bytes_ = false;
};

}  // namespace shr
