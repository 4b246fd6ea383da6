/*
 * Turns the program entry into a flat sequence of 16-bit units and back. `write` and `read` must
 * keep the same order: the trace flag, the application, then both lists, each preceded by its
 * count. The reader consumes its view from the front and yields zeros and empty texts once it runs
 * out.
 */
#include "programentry.h"

#include <algorithm>

namespace {

void append(std::u16string& to, const std::vector<std::u16string>& names) {
    // The count takes a single unit, which can express at most 65535 names.
    to += static_cast<char16_t>(names.size());
    for (const std::u16string& each : names) to.append(each).push_back(0);
}

class entry_reader {
  public:
    explicit entry_reader(std::u16string_view stored) : left_(stored) {}

    char16_t number() {
        const char16_t found = left_.empty() ? u'\0' : left_.front();
        left_.remove_prefix(std::min<std::size_t>(left_.size(), 1));
        return found;
    }
    std::u16string text() {
        const std::u16string_view found = left_.substr(0, left_.find(u'\0'));
        left_.remove_prefix(std::min(left_.size(), found.size() + 1));
        return std::u16string(found);
    }
    std::vector<std::u16string> texts() {
        std::vector<std::u16string> found;
        // Also stops when the data ends, so a count larger than the data can't add endless empty
        // texts.
        for (std::size_t count = number(); found.size() < count && !left_.empty();) found.push_back(text());
        return found;
    }

  private:
    std::u16string_view left_;
};

}  // namespace

std::u16string builds::program_entry::write() const {
    std::u16string stored(1, allows_traces);
    stored.append(application).push_back(0);
    append(stored, libraries);
    append(stored, groups);
    return stored;
}

builds::program_entry builds::program_entry::read(std::u16string_view stored) {
    entry_reader reader(stored);
    program_entry entry;
    entry.allows_traces = reader.number() != 0;
    entry.application = reader.text();
    entry.libraries = reader.texts();
    entry.groups = reader.texts();
    return entry;
}
