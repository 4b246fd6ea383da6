// Reads number text, in UTF-16 or in bytes, by the grammar of number.h.
#pragma once

#include "shr/textview.h"
#include "shr/wide.h"

namespace shr {

// The number is digits * 10^exponent. Digits beyond the 38th only count in the exponent.
template <typename Unit>
struct scanned_number {
    const Unit* begin = nullptr;  // at the sign or first digit; null when there is no number
    const Unit* end = nullptr;    // past the number's last character, before blanks
    u128 digits = 0;
    int exponent = 0;
    bool negative = false;
};

template <typename Unit>
const Unit* skip_blanks(const Unit* at) {
    while (is_blank(*at)) at++;
    return at;
}

template <typename Unit>
class number_scanner {
  public:
    // A null text has no number.
    static scanned_number<Unit> scan(const Unit* text) {
        number_scanner scanner;
        if (text) scanner.read(skip_blanks(text));
        return scanner.number_;
    }

  private:
    void read(const Unit* at) {
        const Unit* begin = at;
        number_.negative = *at == '-';
        if (*at == '-' || *at == '+') at++;
        if (!is_digit(*at) && !(*at == '.' && is_digit(at[1]))) return;
        at = whole(at);
        if (*at == '.')
            for (at++; is_digit(*at); at++) take(*at, true);
        number_.begin = begin;
        number_.end = exponent(at);
    }

    const Unit* whole(const Unit* at) {
        const Unit* begin = at;
        for (; is_digit(*at); at++) take(*at, false);
        // In 0,005 the comma can't separate thousands.
        if (at - begin > 3 || at == begin || *begin == '0') return at;
        while (*at == ',' && is_digit(at[1]) && is_digit(at[2]) && is_digit(at[3]) && !is_digit(at[4])) {
            for (int i = 1; i <= 3; i++) take(at[i], false);
            at += 4;
        }
        return at;
    }

    const Unit* exponent(const Unit* at) {
        if (*at != 'e' && *at != 'E') return at;
        const Unit* digit = at + 1;
        const bool negative = *digit == '-';
        if (*digit == '-' || *digit == '+') digit++;
        if (!is_digit(*digit)) return at;
        int size = 0;
        for (; is_digit(*digit); digit++)
            size = size < 1'000'000 ? size * 10 + static_cast<int>(*digit - '0') : size;
        number_.exponent += negative ? -size : size;
        return digit;
    }

    void take(Unit digit, bool fraction) {
        if (number_.digits >= power_of_ten[37]) {
            if (!fraction && number_.exponent < 1'000'000'000) number_.exponent++;
            return;
        }
        number_.digits = number_.digits * 10 + static_cast<std::uint32_t>(digit - '0');
        if (fraction && number_.exponent > -1'000'000'000) number_.exponent--;
    }

    scanned_number<Unit> number_;
};

}  // namespace shr
