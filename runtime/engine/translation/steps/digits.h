// Writes whole numbers of 32 bits, the last eight digits in one store: a copy that follows at once needn't
// wait.
#pragma once

#include <emmintrin.h>

#include <bit>
#include <cstdint>
#include <string_view>

namespace engine {

class written_number {
  public:
    std::u16string_view write(std::int32_t number) {
        constexpr std::uint32_t eight_digits = 100000000;
        const std::uint32_t size =
            number < 0 ? 0 - static_cast<std::uint32_t>(number) : static_cast<std::uint32_t>(number);
        char16_t* first = units_ + end - 8;
        const std::uint64_t lower = digits_of(size % eight_digits);
        const __m128i wide = _mm_unpacklo_epi8(_mm_cvtsi64_si128(static_cast<long long>(lower)), __m128i{});
        _mm_storeu_si128(reinterpret_cast<__m128i*>(first), _mm_add_epi16(wide, _mm_set1_epi16(u'0')));
        if (size < eight_digits) {
            constexpr std::uint64_t last_digit = std::uint64_t{1} << 56;
            first += std::countr_zero(lower | last_digit) / 8;
        } else {
            for (std::uint32_t rest = size / eight_digits; rest; rest /= 10)
                *--first = static_cast<char16_t>(u'0' + rest % 10);
        }
        if (number < 0) *--first = u'-';
        return {first, static_cast<std::size_t>(units_ + end - first)};
    }

  private:
    static constexpr std::size_t end = 16;

    // Returns eight digits as a byte each, the highest one first. The halves of the number share a register.
    static std::uint64_t digits_of(std::uint32_t number) {
        const std::uint64_t fours = number / 10000 | std::uint64_t{number % 10000} << 32,
                            hundreds = (fours * 10486 >> 20) & 0x7F0000007F,
                            twos = hundreds | (fours - 100 * hundreds) << 16,
                            tens = (twos * 103 >> 10) & 0x000F000F000F000F;
        return tens | (twos - 10 * tens) << 8;
    }

    char16_t units_[end];
};

}  // namespace engine
