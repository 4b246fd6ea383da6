#include "shown.h"

#include "shr/mask.h"
#include "shr/number.h"

namespace gridlet {

namespace {

bool is_stored(const value_pair& pair, const value& item) {
    if (item.is_null) return false;
    value stored;
    return read_item(pair.stored, item.type, stored) && is_equal(stored, item);
}

// A mask that is wrong shows nothing.
std::u16string format(const std::u16string& mask, const value& item) {
    char16_t compiled[shr_mask_size] = {}, text[shr_mask_size];
    const int mode = item.is_null ? shr_format_null : shr_format_value;
    if (item.type == type::text) {
        const std::u16string given(item.text);
        shr_format_compile_string(compiled, mask.c_str(), shr_mask_size);
        std::u16string room(shr_mask_size + given.size(), u'\0');
        room.resize(shr_format_string(room.data(), static_cast<std::uint32_t>(room.size()), compiled,
                                      given.c_str(), item.is_null));
        return room;
    }
    std::uint32_t length;
    if (item.type >= type::date) {
        shr_format_compile_datetime(compiled, mask.c_str(), shr_mask_size);
        length = shr_format_datetime(text, shr_mask_size, compiled, &item.moment, item.is_null);
    } else {
        shr_format_compile_number(compiled, mask.c_str(), shr_mask_size, 0);
        length = item.type == type::decimal
                     ? shr_format_decimal(text, shr_mask_size, compiled, &item.decimal, mode)
                 : item.type == type::real || item.type == type::double_
                     ? shr_format_double(text, shr_mask_size, compiled, item.number, mode)
                     : shr_format_longlong(text, shr_mask_size, compiled, item.integer, mode);
    }
    return {text, length};
}

}  // namespace

std::u16string shown_text(const element& of, const value& item) {
    for (const value_pair& each : read_pairs(of[property::values]))
        if (is_stored(each, item)) return each.shown;
    const std::u16string_view mask = of[property::format];
    return mask.empty() ? text_of(item) : format(std::u16string(mask), item);
}

}  // namespace gridlet
