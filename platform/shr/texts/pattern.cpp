// A compiled pattern consists of 16-bit words: one for its anchors, those of its items, and a closing 0.
// Every item is a set of characters: a word of flags, the number of its ranges, and the first and last
// character of each. Numbers and characters take two words.
//
// Matching reads each character once and keeps the list of the items that may come next.
#include "shr/pattern.h"

#include <unicode/utf16.h>

#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

namespace {

enum anchor : char16_t { at_beginning = 1, at_end = 2 };
enum item_flag : char16_t { is_item = 1, is_negated = 2, may_lack = 4, may_repeat = 8 };

constexpr std::size_t number_size = 2, head_size = 1 + number_size, range_size = 2 * number_size;

std::uint32_t number_at(const char16_t* place) {
    std::uint32_t number;
    std::memcpy(&number, place, sizeof number);
    return number;
}

std::uint32_t take_character(const char16_t*& at) {
    const char16_t first = *at++;
    if (!U16_IS_LEAD(first) || !U16_IS_TRAIL(*at)) return first;
    const char16_t second = *at++;
    return static_cast<std::uint32_t>(U16_GET_SUPPLEMENTARY(first, second));
}

class compiler {
  public:
    compiler(char16_t* compiled, const char16_t* pattern, std::size_t size)
        : compiled_(compiled), size_(size), at_(pattern) {}

    int compile() {
        char16_t anchors = skip(u'^') ? at_beginning : 0;
        while (*at_ && !(at_[0] == u'$' && !at_[1]))
            if (!item()) return shr_pattern_wrong;
        if (*at_) anchors |= at_end;
        if (end_ >= size_) return shr_pattern_no_room;
        compiled_[0] = anchors;
        compiled_[end_] = 0;
        return shr_pattern_compiled;
    }

  private:
    bool skip(char16_t unit) { return *at_ == unit && ++at_; }

    void put_number(std::size_t place, std::uint32_t number) {
        if (place + number_size <= size_) std::memcpy(compiled_ + place, &number, sizeof number);
    }

    // Returns 0 at the end of the pattern.
    std::uint32_t single() {
        skip(u'\\');
        return *at_ ? take_character(at_) : 0;
    }

    bool range(bool in_brackets) {
        const std::uint32_t first = single();
        const bool has_last = in_brackets && at_[0] == u'-' && at_[1] != u']' && skip(u'-');
        const std::uint32_t last = has_last ? single() : first;
        put_number(end_, first);
        put_number(end_ + number_size, last);
        end_ += range_size;
        return first && first <= last;
    }

    bool members() {
        do {
            if (*at_ == u']' || !range(true)) return false;
        } while (!skip(u']'));
        return true;
    }

    char16_t repetition() {
        return skip(u'*') ? may_lack | may_repeat : skip(u'+') ? may_repeat : skip(u'?') ? may_lack : 0;
    }

    // A "." is stored as any character that is not in an empty set.
    bool item() {
        if (repetition()) return false;
        const std::size_t head = std::exchange(end_, end_ + head_size);
        const bool is_any = skip(u'.'), is_set = !is_any && skip(u'[');
        char16_t flags = is_any || (is_set && skip(u'^')) ? is_item | is_negated : is_item;
        if (!is_any && !(is_set ? members() : range(false))) return false;
        flags |= repetition();
        if (head < size_) compiled_[head] = flags;
        put_number(head + 1, static_cast<std::uint32_t>((end_ - head - head_size) / range_size));
        return true;
    }

    char16_t* compiled_;
    std::size_t size_;
    const char16_t* at_;
    std::size_t end_ = 1;  // goes on counting when the buffer is full
};

using item = const char16_t*;

item after(item one) { return one + head_size + range_size * number_at(one + 1); }

bool accepts(item one, std::uint32_t character) {
    for (const char16_t *range = one + head_size, *end = after(one); range != end; range += range_size)
        if (character >= number_at(range) && character <= number_at(range + number_size))
            return !(*one & is_negated);
    return *one & is_negated;
}

// Items in the order of the pattern, in which they must be added, each once. The pattern's end counts as one.
struct item_list {
    item* items;
    std::size_t count = 0;

    // Adds the item, and those that may follow when it is left out.
    void add(item one) {
        if (count && one <= items[count - 1]) return;
        for (items[count++] = one; *one & may_lack; items[count++] = one) one = after(one);
    }
    bool has_end() const { return count && !*items[count - 1]; }
};

bool matches(const char16_t* text, const char16_t* compiled, item_list now, item_list next) {
    const item first = compiled + 1;
    const bool is_free = !(*compiled & at_beginning), may_stop = !(*compiled & at_end);
    now.add(first);
    while (*text && now.count && !(may_stop && now.has_end())) {
        const std::uint32_t character = take_character(text);
        if (is_free) next.add(first);
        for (std::size_t i = 0; i < now.count; ++i) {
            const item one = now.items[i];
            if (!*one || !accepts(one, character)) continue;
            if (*one & may_repeat) next.add(one);
            next.add(after(one));
        }
        now = std::exchange(next, {now.items});
    }
    return now.has_end();
}

}  // namespace

int shr_pattern_compile(char16_t* compiled, const char16_t* pattern, std::size_t size) {
    return compiler(compiled, pattern, size).compile();
}

int shr_pattern_match(const char16_t* text, const char16_t* compiled) {
    constexpr std::size_t few = 64;
    std::size_t count = 1;
    for (item each = compiled + 1; *each; each = after(each)) ++count;
    item for_few[2 * few];
    std::vector<item> for_many(count > few ? 2 * count : 0);
    item* room = count > few ? for_many.data() : for_few;
    return matches(text, compiled, {room}, {room + count});
}
