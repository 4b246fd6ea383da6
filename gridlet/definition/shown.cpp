#include "shown.h"

#include "shr/mask.h"
#include "shr/number.h"

namespace gridlet {

namespace {

// Returns the mask that formats an item. An edit mask for texts allows only certain letters at each place;
// each of these places becomes "@", which shows any letter.
std::u16string mask_of(const element& of) {
    std::u16string mask(of[property::format]);
    if (of.type.type != type::text || of[property::edit] != u"mask") return mask;
    char16_t quote = 0;
    for (std::size_t i = 0; i < mask.size(); ++i) {
        const char16_t letter = mask[i];
        if (quote)
            quote = letter == quote ? u'\0' : quote;
        else if (letter == u'"' || letter == u'\'')
            quote = letter;
        else if (letter == u'\\')
            ++i;
        else if (letter == u'#' || letter == u'!' || letter == u'^')
            mask[i] = u'@';
    }
    return mask;
}

}  // namespace

// A column without a label is called by its name in words: "customer_id" is "Customer id".
std::u16string label_of(const element& column) {
    std::u16string label(column[property::label]);
    if (!label.empty()) return label;
    label = column.name;
    std::ranges::replace(label, u'_', u' ');
    shr::make_upper(std::span(label).first(1));
    return label;
}

bool has_mask(const element& of, type shown) {
    const std::u16string mask = mask_of(of);
    char16_t room[shr_mask_size];
    if (shown == type::text) return !shr_format_compile_string(room, mask.c_str(), shr_mask_size);
    if (shown >= type::date)
        return !shr_format_compile_datetime(room, mask.c_str(), shr_mask_size, shr::plain_country);
    return !shr_format_compile_number(room, mask.c_str(), shr_mask_size, 0, shr::plain_country);
}

bool is_stored(const value_pair& pair, const value& item) {
    if (item.is_null) return false;
    value stored;
    return read_item(pair.stored, item.type, stored) && is_equal(stored, item);
}

item_format::item_format(const element& of, const shr::country& by)
    : by_(by), pairs_(read_pairs(of[property::values])), mask_(mask_of(of)) {}

// Compiles the mask on its first use. With a wrong mask nothing is shown.
const char16_t* item_format::mask_for(kind of) {
    std::u16string& made = compiled_[of];
    if (!made.empty()) return made.c_str();
    made.resize(shr_mask_size);
    if (of == texts)
        shr_format_compile_string(made.data(), mask_.c_str(), shr_mask_size);
    else if (of == moments)
        shr_format_compile_datetime(made.data(), mask_.c_str(), shr_mask_size, by_);
    else
        shr_format_compile_number(made.data(), mask_.c_str(), shr_mask_size, 0, by_);
    return made.c_str();
}

std::u16string item_format::text(const value& item) {
    for (const value_pair& each : pairs_)
        if (is_stored(each, item)) return each.shown;
    if (mask_.empty()) return text_for_user(text_of(item), item.type, by_);
    char16_t text[shr_mask_size];
    const int mode = item.is_null ? shr_format_null : shr_format_value;
    if (item.type == type::text) {
        const std::u16string given(item.text);
        std::u16string room(shr_mask_size + given.size(), u'\0');
        room.resize(shr_format_string(room.data(), static_cast<std::uint32_t>(room.size()), mask_for(texts),
                                      given.c_str(), item.is_null));
        return room;
    }
    if (item.type >= type::date)
        return {text,
                shr_format_datetime(text, shr_mask_size, mask_for(moments), &item.moment, item.is_null)};
    const char16_t* mask = mask_for(numbers);
    if (item.type == type::decimal)
        return {text, shr_format_decimal(text, shr_mask_size, mask, &item.decimal, mode)};
    if (item.type == type::real || item.type == type::double_)
        return {text, shr_format_double(text, shr_mask_size, mask, item.number, mode)};
    return {text, shr_format_longlong(text, shr_mask_size, mask, item.integer, mode)};
}

}  // namespace gridlet
