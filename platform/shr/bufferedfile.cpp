#include "shr/bufferedfile.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "win/error.h"
#include "win/sync.h"

namespace shr {

namespace {

constexpr std::size_t block = 64 * 1024, short_look = 256;
// Room on the disk is reserved after a run of this length; for shorter ones it doesn't pay.
constexpr std::size_t long_run = 16 * 1024, write_block = 256 * 1024;

}  // namespace

// A pipe always counts as `alone`, since bytes that were read from it can't be given back.
buffered_file::buffered_file(win::file file, use how)
    : file_(std::move(file)),
      is_alone_(how == use::alone || !file_.is_plain()),
      appends_(how == use::appending && file_.is_plain()) {
    if (appends_) seek(0, FILE_END, 0, INT64_MAX);
}

bool buffered_file::close() {
    (void)flush();  // a failure sets has_lost_bytes_
    if (std::exchange(has_reserved_, false)) (void)file_.resize(file_.size());
    return file_.close() && !has_lost_bytes_;
}

int buffered_file::lend_descriptor() {
    (void)flush();  // close() reports a failure
    if (file_.is_plain()) {
        give_back();
        is_alone_ = false;
        is_lent_ = may_be_at_start_ = true;
    }
    return file_.descriptor();
}

std::int64_t buffered_file::position() {
    const std::int64_t reached = file_.seek(0, FILE_CURRENT);
    return reached < 0
               ? -1
               : reached + static_cast<std::int64_t>(gathered_) - static_cast<std::int64_t>(end_ - start_);
}

bool buffered_file::check_start() {
    if (!file_.is_plain() || position() == 0) return true;
    may_be_at_start_ = is_lent_;
    return false;
}

std::int64_t buffered_file::seek(std::int64_t distance, file_origin origin, std::int64_t lowest,
                                 std::int64_t highest) {
    const bool only_asks = origin == FILE_CURRENT && distance == 0;
    if (!file_.is_plain() || (!only_asks && !flush())) return -1;
    const std::int64_t from = origin == FILE_BEGIN ? 0 : origin == FILE_CURRENT ? position() : file_.size();
    std::int64_t target;
    if (from < 0 || __builtin_add_overflow(std::max(from, lowest), distance, &target) || target < lowest ||
        target > highest)
        return -1;
    if (only_asks) return target;
    if (file_.seek(target, FILE_BEGIN) < 0) return -1;
    start_ = end_ = run_ = 0;
    may_be_at_start_ = true;
    // After a seek a file that appends is written at the new place; a seek to its end lets it append again.
    return !appends_ || file_.set_appending(origin == FILE_END && distance == 0) ? target : -1;
}

// Moves the bytes to the front of the buffer. A buffer that has grown for a long line shrinks again.
bool buffered_file::make_room(std::size_t wanted) {
    const std::size_t held = end_ - start_,
                      capacity = std::max({block, held * 2, std::min(wanted, write_block)});
    std::unique_ptr<char[]> other;
    if (capacity > capacity_ || capacity_ > std::max(capacity * 2, write_block)) {
        other.reset(new (std::nothrow) char[capacity]);
        if (!other) return SetLastError(ERROR_NOT_ENOUGH_MEMORY), false;
        buffer_.swap(other);
        capacity_ = capacity;
    }
    if (held) std::memmove(buffer_.get(), (other ? other : buffer_).get() + start_, held);
    start_ = 0;
    end_ = held;
    return true;
}

bool buffered_file::fill(std::size_t wanted) {
    while (end_ - start_ < wanted) {
        if ((end_ == capacity_ || start_ == end_) && !make_room(wanted)) return false;
        const std::size_t room = capacity_ - end_, held = end_ - start_;
        const std::size_t asked =
            is_alone_ ? room : std::min(room, std::max({wanted - held, held, short_look}));
        const std::int64_t count = file_.read({buffer_.get() + end_, asked});
        if (count <= 0) return count == 0;
        end_ += static_cast<std::size_t>(count);
    }
    return true;
}

void buffered_file::give_back() {
    if (start_ != end_) file_.seek(-static_cast<std::int64_t>(end_ - start_), FILE_CURRENT);
    start_ = end_;
}

std::optional<buffered_file::line> buffered_file::look_at_line(encoding which, std::size_t most,
                                                               bool zero_ends_it) {
    const std::size_t unit = unit_size(which);
    for (std::size_t searched = 0;;) {
        std::optional<std::string_view> bytes = look(searched + unit);
        if (!bytes) return std::nullopt;
        if (bytes->size() < searched + unit || searched >= most) return line{*bytes, 0};
        const std::size_t length = searched + line_length(which, bytes->substr(searched), zero_ends_it);
        if (length == bytes->size()) {
            searched = length & ~(unit - 1);
            continue;
        }
        // Looks for the rest of a line end only after a CR, since a terminal would wait for more input.
        if (bytes->size() < length + 2 * unit &&
            bytes->substr(length).starts_with(line_end(which).substr(0, unit)))
            bytes = look(length + 2 * unit);
        if (!bytes) return std::nullopt;
        return line{bytes->substr(0, length), line_end_size(which, bytes->substr(length))};
    }
}

// Some files, those of /proc for one, have no size before they are read.
std::optional<std::size_t> buffered_file::available(std::size_t limit) {
    if (const std::int64_t rest = limit > block && file_.is_plain() ? file_.size() - position() : 0;
        rest > std::int64_t{block})
        return std::min(limit, static_cast<std::size_t>(rest));
    const std::optional<std::string_view> bytes = look(limit);
    if (!bytes) return std::nullopt;
    return std::min(limit, bytes->size());
}

std::optional<std::size_t> buffered_file::read(std::span<char> room) {
    std::size_t used = look(0)->copy(room.data(), room.size());
    take(used);
    for (std::int64_t count = 1; count && used < room.size(); used += static_cast<std::size_t>(count))
        if ((count = file_.read(room.subspan(used))) < 0) return std::nullopt;
    return used;
}

bool buffered_file::flush() {
    const bool is_written = file_.write({buffer_.get(), gathered_});
    gathered_ = reserved_ = 0;
    has_lost_bytes_ |= !is_written;
    return is_written;
}

// Whether the file ends in the middle of a line that no other process is still writing, as when its writer
// was killed. A long line grows in steps; where the file system can reserve room, doing so waits for its
// writer.
bool buffered_file::ends_within_line(encoding which) {
    constexpr std::uint32_t usual_write = 10;  // in milliseconds
    char last[2];
    const std::span<char> unit(last, unit_size(which));
    const std::int64_t count = std::ssize(unit);
    for (std::int64_t size = file_.size(), before = -1;; before = std::exchange(size, file_.size())) {
        if (size <= std::ssize(byte_order_mark(which)) || file_.read_at(size - count, unit) != count ||
            line_length(which, {last, unit.size()}) == 0)
            return false;
        if (size == before) return true;
        if (!file_.reserve(0, 1)) Sleep(usual_write);
    }
}

bool buffered_file::write(std::string_view bytes) {
    if (bytes.empty()) return true;
    may_be_at_start_ = is_lent_ || (may_be_at_start_ && file_.is_plain());
    if (bytes.size() <= reserved_ - gathered_) {
        gathered_ += bytes.copy(buffer_.get() + gathered_, bytes.size());
        return true;
    }
    if (!flush() || !file_.write(bytes)) return false;
    run_ += bytes.size();
    if (!is_alone_ || !file_.is_plain() || run_ < long_run || bytes.size() >= long_run) return true;
    has_reserved_ = true;  // also a reservation that fails may have taken room
    if (make_room(write_block) && file_.reserve(position(), write_block))
        reserved_ = write_block;
    else
        run_ = 0;
    return true;
}

}  // namespace shr
