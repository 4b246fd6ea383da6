#include "words.h"

#include <algorithm>

#include "shr/text.h"

namespace quillon {

constexpr name known_words[] = {
#define WORD(name, reserved) {u## #name, word::name##_, reserved},
#include "words.def"
#undef WORD
};

name_table::name_table() {
    for (const name& each : known_words) names_.emplace(each.text, each);
}

const name* name_table::find(std::u16string_view spelling) {
    sought_.resize(spelling.size());
    std::ranges::transform(spelling, sought_.begin(), shr_fold_case);
    if (const auto known = names_.find(sought_); known != names_.end()) return &known->second;
    const std::u16string_view text = memory_.keep(sought_);
    return &names_.emplace(text, name{text}).first->second;
}

}  // namespace quillon
