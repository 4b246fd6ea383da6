/*
 * Walks through a trace from its header to the activities and, on request, to the groups and
 * libraries behind them. Everything is read at one shared place, which is checked against the size
 * taken at opening. A failed read of an activity or a list entry marks the trace as damaged, and
 * next() then returns null until the place is moved back.
 */
#include "reader.h"

namespace tracing {

std::uint32_t trace_reader::open(std::u16string_view path) {
    if (path.empty()) return outcome::traceopenfailed;
    if (is_open()) return outcome::tracealreadyopen;
    return open(CreateFileW(path, GENERIC_READ, win::share_all, OPEN_EXISTING));
}

std::uint32_t trace_reader::open(win::file file) {
    if (!file) return outcome::traceopenfailed;
    size_ = static_cast<std::uint64_t>(std::max<std::int64_t>(file.size(), 0));
    file_.emplace(std::move(file), shr::buffered_file::use::alone);
    // Reading the header moves the place to its end, which is where the activities begin, so no
    // rewind() is needed after opening.
    place_ = 0;
    // A trace that wasn't closed has no groups.
    if (read(header_) && text_in(header_.magic) == trace_magic && text_in(header_.version) == trace_version &&
        header_.group_count)
        return outcome::tracesuccess;
    close();
    return outcome::tracewrongfile;
}

void trace_reader::go_to(std::uint64_t place) {
    place_ = place;
    // If the seek fails, the file is closed, so that later reads fail instead of giving bytes from
    // another place.
    if (file_ && file_->seek(static_cast<std::int64_t>(place), FILE_BEGIN, 0, INT64_MAX) < 0) close();
}

bool trace_reader::read(std::span<char> room) {
    // Places taken from the header may lie behind the end. The minimum keeps the subtraction from
    // wrapping: at place 300 of 264 bytes, 0 are left.
    if (!file_ || room.size() > size_ - std::min(place_, size_)) return false;
    const std::optional<std::string_view> bytes = file_->look(room.size());
    if (!bytes || bytes->size() < room.size()) return false;
    bytes->copy(room.data(), room.size());
    file_->take(room.size());
    place_ += room.size();
    return true;
}

bool trace_reader::read_text(std::u16string& text) {
    std::uint32_t length;
    // The length is checked before the string grows, so a damaged one can't demand a huge
    // allocation. Dividing avoids an overflow: with 10 bytes left, a length of 6 exceeds 5 and
    // fails.
    if (!read(length) || length > (size_ - place_) / sizeof(char16_t)) return false;
    text.resize(length);
    return read({reinterpret_cast<char*>(text.data()), length * sizeof(char16_t)});
}

const told_activity* trace_reader::next() {
    if (place_ < header_.groups_at) {
        if (read_activity()) return &activity_;
        is_damaged_ = true;
    }
    place_ = size_;  // after damage the next activity can't be found
    return nullptr;
}

bool trace_reader::read_activity() {
    std::uint8_t kind, when;
    if (!read(kind) || !read(when)) return false;
    activity_ = {static_cast<activity>(kind), static_cast<moment>(when), 0, {}, {}};
    // The kind must be checked before value_count() uses it as an index.
    if (kind == 0 || kind >= std::size(value_counts) || activity_.kind == activity::pcode) return false;
    if (header_.timer != system_type::timerkind::item::timernone && !read(activity_.time)) return false;
    for (std::uint32_t i = 0; i < value_count(activity_.kind); ++i)
        if (!read(activity_.values[i])) return false;
    if (has_text(activity_.kind, activity_.when)) {
        if (!read_text(text_)) return false;
        activity_.text = text_;
    }
    return true;
}

std::vector<trace_group> trace_reader::groups() {
    std::vector<trace_group> all;
    go_to(header_.groups_at);
    for (trace_group each;
         all.size() < header_.group_count && read(each.id) && read(each.modified) && read_text(each.entry);)
        all.push_back(each);
    // Keeps damage that was found earlier, even if this list is complete.
    is_damaged_ |= all.size() < header_.group_count;
    return all;
}

std::vector<std::u16string> trace_reader::libraries() {
    std::vector<std::u16string> all;
    go_to(header_.libraries_at);
    for (std::u16string each; all.size() < header_.library_count && read_text(each);) all.push_back(each);
    is_damaged_ |= all.size() < header_.library_count;
    return all;
}

}  // namespace tracing
