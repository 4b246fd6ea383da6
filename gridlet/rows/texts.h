// The distinct texts of a column. Each is kept once and has a number; 0 is the empty text.
//
// Each text counts the rows that use it. When more texts are unused than used, `is_wasteful` tells the column
// so, which then calls `renumber` and replaces the numbers in its cells.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "memory.h"
#include "shr/texthash.h"

namespace gridlet {

using shr::text_hash;

class texts {
  public:
    using number = std::uint32_t;

    // Returns the number of the text, and counts one more user.
    number use(std::u16string_view text);
    void use_again(number each) { ++kept_[each].users; }
    void release(number each) { unused_ += --kept_[each].users == 0; }
    // The text is zero-terminated, and stays where it is until renumber().
    std::u16string_view operator[](number each) const { return {kept_[each].units, kept_[each].length}; }
    std::size_t count() const { return kept_.size(); }

    bool is_wasteful() const { return unused_ > 1000 && unused_ > kept_.size() / 2; }
    // Drops unused texts. Returns the new number of each old one, which is meaningless for unused texts.
    std::vector<number> renumber();

  private:
    struct kept {
        const char16_t* units = u"";
        std::uint32_t length = 0, hash = 0, users = 0;
    };

    const char16_t* store(std::u16string_view text);
    void place(number each);
    void grow();

    numbers<kept> kept_{{u"", 0, 0, 1}};
    struct held {
        number which = 0;
        std::uint32_t hash = 0;
    };
    numbers<held> places_;  // hash table with open addressing, at most half full; 0 is free
    std::vector<std::unique_ptr<char16_t[]>> blocks_;
    char16_t* next_ = nullptr;
    std::size_t left_ = 0, unused_ = 0;
};

}  // namespace gridlet
