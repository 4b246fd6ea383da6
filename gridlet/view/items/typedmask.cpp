#include "typedmask.h"

#include "gridlet/definition/shown.h"
#include "gridlet/rows/itemtext.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

std::u16string without_blanks(std::u16string_view text) {
    std::u16string made(text);
    std::erase_if(made, shr::is_any_blank);
    return made;
}

// The value of a typed 1%: 0.01 when the format shows hundredths, 1 when the sign is only a letter beside it.
// Empty without such a sign, and for whole numbers in hundredths.
std::u16string percent_in(const typed_form& form) {
    if (!is_number(form.its_type) || form.format.find(u'%') == form.format.npos) return {};
    const auto mask = gui::make_text_mask(gui::mask_kind::number, form.format, *form.there);
    const std::u16string one = mask ? mask->value(u"1") : u"";
    return one == u"1" || !is_whole(form.its_type) ? one : u"";
}
bool is_in_hundredths(const typed_form& form) { return percent_in(form) == u"0.01"; }

// Multiplies a number in a text; none when the text is no number.
std::optional<std::u16string> times(std::u16string_view plain, const char16_t* factor) {
    value item;
    shr_dec by;
    if (!read_item(plain, type::decimal, item) || item.is_null || !shr_dec_from_string(&by, factor) ||
        !shr_dec_mul(&item.decimal, &item.decimal, &by))
        return {};
    return comparable_text(item);
}

// Reads a number with the signs of its format, such as 12,5 €.
std::u16string number_behind(const typed_form& form, std::u16string_view written) {
    const std::u16string text = without_blanks(written);
    const std::size_t sign = text.find(u'%');
    if (const std::u16string one = sign == text.npos ? u"" : percent_in(form); !one.empty()) {
        const std::u16string number = std::u16string(text).erase(sign, 1);
        return times(shr::amount_as_plain(number, *form.there, form.format), one.c_str())
            .value_or(std::u16string(written));
    }
    return shr::amount_as_plain(written, *form.there, form.format);
}

// Reads a date in the order of the column's format, or else as people of the country write it.
std::u16string date_behind(const typed_form& form, std::u16string_view written) {
    std::u16string plain =
        gui::moment_behind(written, mask_kind_of(form.its_type), form.format, *form.there, form.this_year);
    if (!plain.empty()) return plain;
    value item;
    const std::u16string text = shr::date_in_numbers(written, *form.there, form.this_year);
    return read_typed(text, form.its_type, *form.there, item) ? text_of(item) : std::u16string(written);
}

// Returns the letters without the signs that the format adds, such as the hyphen of 123-456.
std::optional<std::u16string> letters_behind(const typed_form& form, std::u16string_view written) {
    item_format format({kinds::column, {}, {}, {{property::format, form.format}, {property::edit, u"mask"}}},
                       *form.there);
    const auto shown = [&](std::u16string_view letters) {
        value item{type::text};
        item.text = letters;
        return format.text(item);
    };
    const std::size_t signs = shown(u"").size();
    if (written.size() < signs) return {};
    constexpr char16_t no_sign = 0xE000;
    const std::u16string places = shown(std::u16string(written.size() - signs, no_sign));
    std::u16string letters;
    for (std::size_t i = 0; i < std::min(places.size(), written.size()); ++i)
        if (places[i] == no_sign) letters += written[i];
    return shown(letters) == written ? std::optional(letters) : std::nullopt;
}

}  // namespace

gui::mask_kind mask_kind_of(type its_type) {
    switch (its_type) {
        case type::text: return gui::mask_kind::text;
        case type::date: return gui::mask_kind::date;
        case type::time: return gui::mask_kind::time;
        case type::datetime: return gui::mask_kind::datetime;
        default: return gui::mask_kind::number;
    }
}

std::u16string mask_to_type(const typed_form& form) {
    return gui::mask_to_type(mask_kind_of(form.its_type), form.format, *form.there);
}

std::u16string text_to_type(const typed_form& form, std::u16string_view plain) {
    const auto hundredths = is_in_hundredths(form) ? times(plain, u"100") : std::nullopt;
    return hundredths ? text_for_user(*hundredths, form.its_type, *form.there) + u'%'
                      : text_for_user(plain, form.its_type, *form.there);
}

std::u16string typed_behind(const typed_form& form, std::u16string_view written) {
    if (written.find(u'%') != written.npos || !is_in_hundredths(form)) return text_behind(form, written);
    const std::u16string whole = std::u16string(written) + u'%';
    std::u16string plain = text_behind(form, whole);
    return plain == whole ? std::u16string(written) : plain;  // a text that is no number stays as it is
}

std::u16string text_behind(const typed_form& form, std::u16string_view written) {
    if (form.its_type == type::text) {
        if (!form.format.empty())
            if (const auto letters = letters_behind(form, written)) return *letters;
        return std::u16string(written);
    }
    if (shr::trimmed(written).empty()) return std::u16string(written);
    return form.its_type >= type::date && form.its_type <= type::datetime ? date_behind(form, written)
                                                                          : number_behind(form, written);
}

}  // namespace gridlet
