// Names of the symbols of machine code.
#include "objmgr/linker.h"

void ob_sanitize_ov_name(COB_THIS*, char16_t* output, std::uint32_t capacity, const char16_t* name) {
    if (capacity == 0) return;
    constexpr std::u16string_view replaced = u"#$%-.@", replacement = u"NLRD_A";
    constexpr char16_t digits[] = u"0123456789ABCDEF";
    const char16_t* start = output;
    const char16_t* end = output + capacity - 1;
    for (; *name && output < end; ++name) {
        char16_t unit = *name >= u'A' && *name <= u'Z' ? static_cast<char16_t>(*name + 32) : *name;
        bool stays = (unit >= u'a' && unit <= u'z') || (unit >= u'0' && unit <= u'9') || unit == u'_';
        if (stays) {
            *output++ = unit;
        } else if (std::size_t place = replaced.find(unit); place != replaced.npos) {
            *output++ = replacement[place];
        } else {
            *output++ = u'X';
            if (output - start + 2 >= end - start) continue;
            *output++ = digits[unit >> 4 & 15];
            *output++ = digits[unit & 15];
        }
    }
    *output = 0;
}
