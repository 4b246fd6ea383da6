// Makes masks of all kinds, and has those for texts.
#include "gui/controls/masks/textmask.h"

#include "draw/text.h"
#include "gui/controls/masks/datemask.h"
#include "shr/text.h"
#include "shr/typedwords.h"

namespace gui {

namespace {

// Each mask character makes one place, except that quotes and backslashes make none themselves but
// turn what they cover into fixed places: \## is a fixed '#' and then a digit.
std::vector<mask_place> places_of_text(std::u16string_view mask) {
    std::vector<mask_place> places;
    // A ';' ends the mask only when it is met here; one in quotes or behind a backslash is
    // consumed below as a fixed letter.
    for (std::size_t at = 0; at < mask.size() && mask[at] != u';'; ++at) {
        switch (mask[at]) {
            case u'@': places.push_back({mask_place::any}); break;
            case u'#': places.push_back({mask_place::digit}); break;
            case u'!': places.push_back({mask_place::large}); break;
            case u'^': places.push_back({mask_place::small}); break;
            case u'"':
            case u'\'':
                // Stops on the closing quote, which the outer loop then steps over. Without a
                // closing quote, the rest of the mask is fixed.
                for (const char16_t quote = mask[at]; ++at < mask.size() && mask[at] != quote;)
                    places.push_back({mask_place::fixed, mask[at]});
                break;
            case u'\\': ++at; [[fallthrough]];
            default:
                if (at < mask.size()) places.push_back({mask_place::fixed, mask[at]});
        }
    }
    return places;
}

// Any text, as it is.
class no_mask final : public text_mask {
  public:
    // Unlike a mask of places, this lets the text grow and shrink. `from` and `to` must lie within
    // the text, as substr throws beyond its end.
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override {
        return {text.substr(0, from) + std::u16string(with) + text.substr(to), from + with.size()};
    }
    std::u16string shown(std::u16string_view value) const override { return std::u16string(value); }
    std::u16string value(const std::u16string& text) const override { return text; }
    masked_text stepped(const std::u16string& text, std::size_t caret, int, double) const override {
        return {text, caret};
    }
};

// Whatever is neither time nor date counts as both, so only the three kinds of moments belong
// here.
int kind_of(mask_kind kind) {
    return kind == mask_kind::time   ? shr_kind_time
           : kind == mask_kind::date ? shr_kind_date
                                     : shr_kind_datetime;
}

// An empty mask is the usual one.
std::vector<date_field> fields_of(mask_kind kind, std::u16string_view mask, const shr::country& by) {
    const std::u16string_view usual = kind == mask_kind::time   ? u"[time]"
                                      : kind == mask_kind::date ? u"[shortdate]"
                                                                : u"[shortdate] [time]";
    return fields_of_mask(mask.empty() ? usual : mask, by);
}

}  // namespace

// Erases from the caret towards `to`, whose side gives the direction. If both are equal, it goes
// backwards.
masked_text text_mask::erased(const std::u16string& text, std::size_t caret, std::size_t to) const {
    const bool forth = to > caret;
    std::size_t first = std::min(caret, to), last = std::max(caret, to);
    const auto has_typed = [&] {
        for (std::size_t at = first; at < last; ++at)
            if (was_typed(text, at)) return true;
        return false;
    };
    // Widens the range until it holds something typed, so that signs don't stop the key. In 12-34
    // with the caret at 3 and `to` at 2, the range covers only '-'; it grows to start at 1, and
    // the result is 1_-34 with the caret at 1. At the edge of the text nothing changes.
    while (!has_typed()) {
        if (forth ? last == text.size() : !first) return {text, caret};
        forth ? ++last : --first;
    }
    masked_text made = replaced(text, first, last, {});
    // When the mask puts an erased letter back, the caret moves past it, so that the next key erases the one
    // beyond. But the last zeros of a price stay before the caret, as room for what is typed next.
    if (made.text == text && !(forth && shr::is_digit(text[last - 1]))) made.caret = forth ? last : first;
    return made;
}

// Types the shorter row again from the text before it, rather than erasing in the present text, so
// that whatever the dropped letter had overwritten comes back.
typed_letters text_mask::taken_back(typed_letters row) const {
    row.letters.resize(draw::previous_letter(row.letters, row.letters.size()));
    // Once no letters are left, a range that the row had replaced stays erased; without such a
    // range, the text is as before the row.
    row.made = !row.letters.empty() ? typed(row.before, row.from, row.to, row.letters)
               : row.from < row.to  ? replaced(row.before, row.from, row.to, {})
                                    : masked_text{row.before, row.from};
    return row;
}

// Returns null for a mask that nobody can type into. mask_to_type() relies on this to look for
// another one.
std::unique_ptr<text_mask> make_text_mask(mask_kind kind, std::u16string_view mask, const shr::country& by) {
    switch (kind) {
        case mask_kind::text: {
            if (mask.empty()) return std::make_unique<no_mask>();
            std::vector<mask_place> places = places_of_text(mask);
            // Also true for no places at all, as with a mask that starts with ';'.
            if (std::ranges::all_of(places,
                                    [](const mask_place& each) { return each.what == mask_place::fixed; }))
                return nullptr;
            return std::make_unique<place_mask>(std::move(places));
        }
        case mask_kind::number:
        case mask_kind::number_too: return make_number_mask(mask, by);
        case mask_kind::date:
        case mask_kind::time:
        case mask_kind::datetime: {
            std::vector<date_field> fields = fields_of(kind, mask, by);
            // The fields must be tested before they are moved into the mask.
            if (!date_mask::can_be_typed(fields)) return nullptr;
            return std::make_unique<date_mask>(kind_of(kind), std::move(fields), by);
        }
        default: return nullptr;
    }
}

namespace {

// Whether the text has other words than AM, PM and those of the mask. `own` has those without regard to case.
bool has_other_words(std::u16string_view text, std::u16string_view own) {
    // AM and PM must be in capitals here. Other words are folded and then sought anywhere in
    // `own`, so a part of one of its words passes too.
    return !shr::each_word(text, [own](auto word, auto end) {
        const std::u16string_view its(word, end);
        return its == u"AM" || its == u"PM" || own.find(shr::folded(its)) != own.npos;
    });
}

// Reads a text that is exactly as the mask shows it. A date without a day is the first of its month.
std::u16string moment_as_shown(std::u16string_view written, mask_kind kind, std::u16string_view mask,
                               const shr::country& by) {
    const std::vector<date_field> fields = fields_of(kind, mask, by);
    const auto has = [&](date_field::kind what) {
        return std::ranges::find(fields, what, &date_field::what) != fields.end();
    };
    // With less than this a mask can't tell a moment, and the empty result sends moment_behind()
    // on to its looser reading.
    const bool is_whole =
        kind == mask_kind::time ? has(date_field::hour) : has(date_field::year) && has(date_field::month);
    const auto moment = is_whole ? moment_shown(written, fields, by) : std::nullopt;
    std::array<char16_t, shr_datetime_text_size> plain;
    return moment ? std::u16string(plain.data(), shr_datetime_format(plain.data(), &*moment, kind_of(kind)))
                  : std::u16string();
}

}  // namespace

// Prefers the given mask, then one in numbers. The result is empty if neither will do; for dates
// and times make_text_mask() then takes the usual mask.
std::u16string mask_to_type(mask_kind kind, std::u16string_view mask, const shr::country& by) {
    const bool has_date = kind == mask_kind::date || kind == mask_kind::datetime;
    // Two digits would make 2049 of 1949 when the user changes the day.
    const bool hides_century =
        has_date && std::ranges::any_of(fields_of_mask(mask, by), [](const date_field& each) {
            return each.what == date_field::year && each.letters < 3;
        });
    const bool can_be_typed = make_text_mask(kind, mask, by) != nullptr;
    if (can_be_typed && !hides_century) return std::u16string(mask);
    std::u16string whole = has_date ? mask_in_numbers(mask, by) : std::u16string();
    // Without a mask in numbers, a short year is still better than no typing at all.
    return whole.empty() && can_be_typed ? std::u16string(mask) : whole;
}

// Tries the exact form first, before any words are rewritten. Otherwise it turns the text into
// numbers and pastes them into the mask for typing, provided that their count is plausible. An
// empty result means that the text was not understood.
std::u16string moment_behind(std::u16string_view written, mask_kind kind, std::u16string_view mask,
                             const shr::country& by, int this_year) {
    if (std::u16string shown = moment_as_shown(written, kind, mask, by); !shown.empty()) return shown;
    std::u16string text(written);
    if (kind != mask_kind::time) text = shr::date_in_numbers(text, by, this_year);
    if (kind != mask_kind::date) text = shr::time_in_numbers(text, by);
    // Counts whatever stands between signs, not just digits: "5/6/2024 10:30 PM" has 6. That way
    // the same count works for the text of the empty mask.
    const auto numbers_in = [](std::u16string_view of) {
        constexpr std::u16string_view signs = u" ,./-:;?";
        std::size_t count = 0;
        for (std::size_t at = 0; (at = of.find_first_not_of(signs, at)) != of.npos; ++count)
            at = std::min(of.find_first_of(signs, at), of.size());
        return count;
    };
    constexpr std::size_t digits_of_day = 8;
    // Eight digits at the start, as in "20240131 10:30", are a whole day in a single run, so the
    // count below would be too low for them. A ninth digit rules this out.
    const bool is_day = std::min(text.find_first_not_of(u"0123456789"), text.size()) == digits_of_day;
    const auto its = make_text_mask(kind, mask_to_type(kind, mask, by), by);
    if (!its) return {};
    // The mask's words come from its empty text, folded as has_other_words() expects.
    if (has_other_words(text, shr::folded(its->shown(u"")))) return {};
    // A date needs all its numbers, a moment with a time at least 4: for a mask with 5, "1/31/2024
    // 10" will do, but "1/31/2024" won't. A mask that has fewer than that itself lowers the limit
    // below, and more numbers than it has are refused.
    const std::size_t count = numbers_in(text), all = numbers_in(its->shown(u""));
    // People may write a time with the hour alone.
    const std::size_t least = kind == mask_kind::time ? 1 : kind == mask_kind::datetime ? 4 : all;
    return is_day || (count >= std::min(least, all) && count <= all)
               ? its->begun_value(its->pasted({}, 0, 0, text).text)
               : std::u16string();
}

}  // namespace gui
