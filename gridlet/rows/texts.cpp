#include "texts.h"

#include <algorithm>

namespace gridlet {

static constexpr std::size_t block_size = 32 * 1024;

texts::number texts::use(std::u16string_view text) {
    if (text.empty()) {
        ++kept_[0].users;
        return 0;
    }
    if (places_.size() < 2 * (kept_.size() + 1)) grow();
    const auto hash = static_cast<std::uint32_t>(text_hash()(text));
    std::size_t at = hash & (places_.size() - 1);
    for (; places_[at].which; at = (at + 1) & (places_.size() - 1)) {
        if (places_[at].hash != hash) continue;
        kept& each = kept_[places_[at].which];
        if (!std::ranges::equal(std::u16string_view(each.units, each.length), text)) continue;
        unused_ -= each.users++ == 0;
        return places_[at].which;
    }
    kept_.push_back({store(text), static_cast<std::uint32_t>(text.size()), hash, 1});
    places_[at] = {static_cast<number>(kept_.size() - 1), hash};
    return places_[at].which;
}

const char16_t* texts::store(std::u16string_view text) {
    const std::size_t size = text.size() + 1;
    char16_t* stored;
    if (size > block_size / 4) {  // large texts get their own block
        stored = blocks_.emplace_back(std::make_unique_for_overwrite<char16_t[]>(size)).get();
    } else {
        if (size > left_) {
            next_ = blocks_.emplace_back(std::make_unique_for_overwrite<char16_t[]>(block_size)).get();
            left_ = block_size;
        }
        stored = next_;
        next_ += size;
        left_ -= size;
    }
    std::ranges::copy(text, stored);
    stored[text.size()] = 0;
    return stored;
}

void texts::place(number each) {
    std::size_t at = kept_[each].hash & (places_.size() - 1);
    while (places_[at].which) at = (at + 1) & (places_.size() - 1);
    places_[at] = {each, kept_[each].hash};
}

void texts::grow() {
    places_.assign(std::max<std::size_t>(64, places_.size() * 2), {});
    for (number each = 1; each < kept_.size(); ++each) place(each);
}

std::vector<texts::number> texts::renumber() {
    texts made;
    made.kept_[0] = kept_[0];
    std::vector<number> numbers(kept_.size());
    for (number each = 1; each < kept_.size(); ++each) {
        if (!kept_[each].users) continue;
        numbers[each] = made.use((*this)[each]);
        made.kept_[numbers[each]].users = kept_[each].users;
    }
    *this = std::move(made);
    return numbers;
}

}  // namespace gridlet
