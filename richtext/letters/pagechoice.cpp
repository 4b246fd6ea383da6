/*
 * Reads a list of pages into ranges and tells whether a page is in one of them. page_reader takes
 * numbers and signs from the front of the text and skips blanks before each, so read() only deals
 * with the order of parts.
 */
#include "pagechoice.h"

#include <algorithm>
#include <limits>

namespace rich_text {

namespace {

class page_reader {
  public:
    explicit page_reader(std::u16string_view text) : rest_(text) {}

    bool is_at_end() { return skip(), rest_.empty(); }
    bool take(char16_t sign) {
        if (is_at_end() || rest_[0] != sign) return false;
        rest_.remove_prefix(1);
        return true;
    }
    std::optional<std::int32_t> number() {
        skip();
        std::int64_t found = 0;
        const std::size_t before = rest_.size();
        // Numbers that are too large stay at the greatest 32-bit value; the 64-bit sum has room
        // for one more digit before it is cut back.
        for (; !rest_.empty() && rest_[0] >= u'0' && rest_[0] <= u'9'; rest_.remove_prefix(1))
            found = std::min<std::int64_t>(found * 10 + (rest_[0] - u'0'),
                                           std::numeric_limits<std::int32_t>::max());
        return rest_.size() < before ? std::optional(static_cast<std::int32_t>(found)) : std::nullopt;
    }

  private:
    void skip() {
        while (!rest_.empty() && rest_[0] == u' ') rest_.remove_prefix(1);
    }

    std::u16string_view rest_;
};

}  // namespace

std::optional<page_choice> page_choice::read(std::u16string_view text) {
    page_choice made;
    page_reader reader(text);
    while (!reader.is_at_end()) {
        const std::optional<std::int32_t> first = reader.number();
        std::optional<std::int32_t> last = first;
        if (reader.take(u'-')) {
            last = reader.number();
            if (!first && !last) return {};
        } else if (!first) {
            return {};
        }
        // An open side gets the widest limit: "-5" becomes 1 to 5, "5-" has no upper end, and "7"
        // is 7 to 7. A lone "-" has failed above.
        made.parts_.push_back({first.value_or(1), last.value_or(std::numeric_limits<std::int32_t>::max())});
        // "1 2" fails, as parts need a sign between them, while "1," passes.
        if (!reader.take(u',') && !reader.take(u';') && !reader.is_at_end()) return {};
    }
    return made;
}

bool page_choice::has(std::int32_t page) const {
    return parts_.empty() || std::any_of(parts_.begin(), parts_.end(), [page](const part& each) {
               return page >= each.first && page <= each.last;
           });
}

}  // namespace rich_text
