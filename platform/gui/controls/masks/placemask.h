// Masks of places, each of which takes one letter. Signs between them are there by themselves.
#pragma once

#include <algorithm>
#include <vector>

#include "gui/controls/masks/textmask.h"
#include "shr/country.h"
#include "shr/textview.h"

namespace gui {

constexpr char16_t empty_place = u'_';

struct mask_place {
    enum kind : unsigned char { fixed, any, digit, large, small, half } what = fixed;
    char16_t letter = 0;  // of a fixed place
    int field = -1;       // of a date mask; -1: none

    char16_t shown() const { return what == fixed ? letter : empty_place; }
    // The letter as it stands there; 0 when it can't.
    char16_t take(char16_t typed) const {
        if (typed == empty_place || typed < u' ') return 0;
        char16_t taken = typed;
        if (what == large || what == half) shr::make_upper({&taken, 1}, shr::user_country());
        if (what == small) shr::make_lower({&taken, 1}, shr::user_country());
        const bool fits = what == digit  ? shr::is_digit(typed)
                          : what == half ? taken == u'A' || taken == u'P'
                                         : what != fixed;
        return fits ? taken : u'\0';
    }
};

class place_mask : public text_mask {
  public:
    explicit place_mask(std::vector<mask_place> places) : places_(std::move(places)) {}

    bool takes(char16_t letter) const override {
        return std::ranges::any_of(places_, [this, letter](const mask_place& each) {
            return each.what == mask_place::fixed ? is_sign(letter, each.letter) : each.take(letter) != 0;
        });
    }
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    // Changes nothing when a part of `with` has no room: the rest would be another number.
    masked_text pasted(const std::u16string& text, std::size_t from, std::size_t to,
                       std::u16string_view with) const override;
    std::u16string shown(std::u16string_view value) const override { return replaced({}, 0, 0, value).text; }
    std::u16string value(const std::u16string& text) const override;
    std::u16string seen(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int, double) const override {
        return {text, caret};
    }
    bool is_full(const std::u16string& text, std::size_t caret) const override {
        return caret >= places_.size() && text.find(empty_place) == text.npos;
    }

  protected:
    // A text of another length stands as it was written.
    bool was_typed(const std::u16string& text, std::size_t at) const override {
        return text.size() != places_.size() || (!is_fixed(at) && text[at] != empty_place);
    }
    // Fills places from the caret on, without unfit letters. Returns how many letters it has gone through.
    std::size_t fill(masked_text& made, std::u16string_view letters) const;
    std::u16string empty() const;
    bool is_fixed(std::size_t at) const {
        return at < places_.size() && places_[at].what == mask_place::fixed;
    }
    std::size_t skip_fixed(std::size_t at) const {
        while (is_fixed(at)) ++at;
        return at;
    }
    virtual bool is_sign(char16_t typed, char16_t fixed) const { return typed == fixed; }
    // The first place between them that has the sign, or `end`.
    std::size_t sign_between(std::size_t begin, std::size_t end, char16_t sign) const {
        while (begin < end && !(is_fixed(begin) && is_sign(sign, places_[begin].letter))) ++begin;
        return begin;
    }
    // Whether the caret has just skipped this sign by itself.
    bool has_passed(std::size_t caret, char16_t sign) const {
        std::size_t run = caret;
        while (run && is_fixed(run - 1)) --run;
        return sign_between(run, caret, sign) < caret;
    }
    std::vector<mask_place> places_;
};

}  // namespace gui
