#include "words.h"

#include <random>

#include "shr/text.h"

namespace quillon {

namespace {

struct known_word {
    const char16_t* text;
    word meaning;
    bool is_reserved;
};
constexpr known_word known_words[] = {
#define WORD(name, reserved) {u## #name, word::name##_, reserved},
#include "words.def"
#undef WORD
};

char16_t lower(char16_t unit) {
    if (unit < 0x80) return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit + 32) : unit;
    return shr_fold_case(unit);
}

std::uint32_t seed_of_process() {
    static const std::uint32_t seed = std::random_device()();
    return seed;
}

std::uint32_t hash_of(std::u16string_view spelling, std::uint32_t hash) {
    for (char16_t unit : spelling) hash = (hash ^ lower(unit)) * 16777619;
    return hash ^ hash >> 15;
}

bool is_same(std::u16string_view kept, std::u16string_view spelling) {
    if (kept.size() != spelling.size()) return false;
    for (std::size_t i = 0; i < kept.size(); ++i)
        if (kept[i] != lower(spelling[i])) return false;
    return true;
}

}  // namespace

name_table::name_table() : places_(1024), seed_(seed_of_process()) {
    for (const known_word& each : known_words) {
        auto* known = const_cast<name*>(find(each.text));
        known->meaning = each.meaning;
        known->is_reserved = each.is_reserved;
    }
}

const name* name_table::find(std::u16string_view spelling) {
    std::uint32_t hash = hash_of(spelling, seed_);
    std::size_t mask = places_.size() - 1, place = hash & mask;
    for (; places_[place]; place = (place + 1) & mask)
        if (places_[place]->hash == hash && is_same(places_[place]->text, spelling)) return places_[place];
    std::u16string_view text = memory_.keep(spelling);
    for (char16_t& unit : std::span(const_cast<char16_t*>(text.data()), text.size())) unit = lower(unit);
    const name* made = memory_.make<name>(text, hash, word::none, false);
    places_[place] = made;
    if (++count_ * 2 > places_.size()) grow();
    return made;
}

void name_table::grow() {
    std::vector<const name*> old = std::move(places_);
    places_.assign(old.size() * 2, nullptr);
    std::size_t mask = places_.size() - 1;
    for (const name* each : old) {
        if (!each) continue;
        std::size_t place = each->hash & mask;
        while (places_[place]) place = (place + 1) & mask;
        places_[place] = each;
    }
}

}  // namespace quillon
