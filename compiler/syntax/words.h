// Names, each kept once and without regard to case: equal names have the same address.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>

#include "arena.h"
#include "shr/texthash.h"

namespace quillon {

enum class word : std::uint8_t {
    none,
#define WORD(name, reserved) name##_,
#include "words.def"
#undef WORD
};

struct name {
    std::u16string_view text;  // in lower case, with a zero behind it
    word meaning = word::none;
    bool is_reserved = false;

    const char16_t* c_str() const { return text.data(); }
};

class name_table {
  public:
    name_table();
    const name* find(std::u16string_view spelling);

  private:
    arena memory_;
    std::u16string sought_;  // the last spelling, in lower case
    std::unordered_map<std::u16string_view, name, shr::text_hash> names_;
};

}  // namespace quillon
