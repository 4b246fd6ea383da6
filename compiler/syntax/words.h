// Names, each kept once and without regard to case: equal names have the same address.
#pragma once

#include <cstdint>

#include "arena.h"

namespace quillon {

enum class word : std::uint8_t {
    none,
#define WORD(name, reserved) name##_,
#include "words.def"
#undef WORD
};

struct name {
    std::u16string_view text;  // in lower case, with a zero behind it
    std::uint32_t hash;
    word meaning;
    bool is_reserved;

    const char16_t* c_str() const { return text.data(); }
};

class name_table {
  public:
    name_table();
    const name* find(std::u16string_view spelling);

  private:
    void grow();

    arena memory_;
    std::vector<const name*> places_;  // open addressing, a power of two, at most half full
    std::size_t count_ = 0;
    const std::uint32_t seed_;  // hashes depend on it, so nobody can choose names with equal hashes
};

}  // namespace quillon
