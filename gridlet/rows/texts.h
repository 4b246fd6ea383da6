// The distinct texts of a column. Each is kept once and has a number; 0 is the empty text.
//
// Texts are counted by the rows that use them. When more texts are unused than used, the unused ones can be
// dropped, and the others get new numbers: the column, which keeps the numbers, asks for that with
// `is_wasteful` and takes the new ones over.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "memory.h"

namespace gridlet {

class texts {
  public:
    using number = std::uint32_t;

    // The number has one more user then.
    number use(std::u16string_view text);
    void use_again(number each) { ++kept_[each].users; }
    void release(number each) { unused_ += --kept_[each].users == 0; }
    // With a zero behind it. It stays where it is until texts are renumbered.
    std::u16string_view operator[](number each) const { return {kept_[each].units, kept_[each].length}; }
    std::size_t count() const { return kept_.size(); }

    bool is_wasteful() const { return unused_ > 1000 && unused_ > kept_.size() / 2; }
    // Gives the new number of each old one; those of unused texts mean nothing.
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
    numbers<held> places_;  // open addressing, a power of two, at most half full; 0 is free
    std::vector<std::unique_ptr<char16_t[]>> blocks_;
    char16_t* next_ = nullptr;
    std::size_t left_ = 0, unused_ = 0;
};

}  // namespace gridlet
