// Decimals of 16 bytes: a magnitude of 112 bits, the sign and the scale. The value is magnitude / 10^scale,
// so every decimal text of up to 33 digits is held exactly.
//
// The scale, at most shr_dec_max_scale, says how many decimal places the text of a number shows. Comparisons
// ignore it. Results have
// - add, sub, mod: the larger scale of the two.
// - mul: the sum of the scales.
// - round, truncate: the places asked for.
// - div, power: as many digits as fit, without the zeros at their end.
// A result that does not fit loses digits at its end, as few as possible, and is rounded once, half away from
// zero. When nothing is left of it, its scale is 0.
//
// A result that is too large even without decimal places, a division by zero and a power that does not exist
// return null (or false) and leave 0 in `result`, which may be one of the operands. Any 16 bytes can be read:
// a scale above the largest counts as the largest.
#pragma once

#include <cstdint>

struct shr_dec {
    std::uint8_t magnitude[14];  // little-endian
    std::uint16_t flags;         // 0x200 always set; 0x8000 negative, never with zero; low byte the scale
};
static_assert(sizeof(shr_dec) == 16);

constexpr int shr_dec_max_scale = 33;
// The size of a buffer for the text of any decimal, in units with the terminating 0.
constexpr std::uint32_t shr_dec_text_size = 40;
constexpr shr_dec shr_dec_zero{{}, 0x200};

shr_dec* shr_dec_add(shr_dec* result, const shr_dec* a, const shr_dec* b);
shr_dec* shr_dec_sub(shr_dec* result, const shr_dec* a, const shr_dec* b);
shr_dec* shr_dec_mul(shr_dec* result, const shr_dec* a, const shr_dec* b);
shr_dec* shr_dec_div(shr_dec* result, const shr_dec* a, const shr_dec* b);
// Returns the remainder of a division to a whole number; it has the sign of a.
shr_dec* shr_dec_mod(shr_dec* result, const shr_dec* a, const shr_dec* b);
// Whole exponents are computed in decimal digits, others as floating-point numbers, to 18 digits.
shr_dec* shr_dec_power(shr_dec* result, const shr_dec* base, const shr_dec* exponent);
shr_dec* shr_dec_min(shr_dec* result, const shr_dec* a, const shr_dec* b);
shr_dec* shr_dec_max(shr_dec* result, const shr_dec* a, const shr_dec* b);
shr_dec* shr_dec_abs(shr_dec* result, const shr_dec* value);
shr_dec* shr_dec_negate(shr_dec* result, const shr_dec* value);
// Negative places count to the left of the point. A number too large for so many places keeps as many as fit.
shr_dec* shr_dec_round(shr_dec* result, const shr_dec* value, int places);
shr_dec* shr_dec_truncate(shr_dec* result, const shr_dec* value, int places);
// Returns -1, 0 or 1.
std::int16_t shr_dec_compare(const shr_dec* a, const shr_dec* b);

void shr_dec_from_int(shr_dec* result, std::int16_t value);
void shr_dec_from_uint(shr_dec* result, std::uint16_t value);
void shr_dec_from_byte(shr_dec* result, std::uint8_t value);
void shr_dec_from_long(shr_dec* result, std::int32_t value);
void shr_dec_from_ulong(shr_dec* result, std::uint32_t value);
void shr_dec_from_longlong(shr_dec* result, std::int64_t value);
// Takes the shortest digits that stand for the number: 0.1 gives 0.1. False when it is too large or NaN.
bool shr_dec_from_real(shr_dec* result, float value);
bool shr_dec_from_double(shr_dec* result, double value);
// Reads a number as number.h describes it. Returns false when the text is no number, or a number too large.
bool shr_dec_from_string(shr_dec* result, const char16_t* text);
bool shr_dec_from_ansi(shr_dec* result, const char* text);

// Conversions to whole numbers drop the fraction and keep the low bits that fit the type.
std::int16_t shr_dec_to_int(const shr_dec* value);
std::uint16_t shr_dec_to_uint(const shr_dec* value);
std::uint8_t shr_dec_to_byte(const shr_dec* value);
std::int32_t shr_dec_to_long(const shr_dec* value);
std::uint32_t shr_dec_to_ulong(const shr_dec* value);
std::int64_t shr_dec_to_longlong(const shr_dec* value);
float shr_dec_to_real(const shr_dec* value);
double shr_dec_to_double(const shr_dec* value);
// Writes all places, without exponent, into shr_dec_text_size units, and returns the length.
std::uint32_t shr_dec_to_string(char16_t* text, const shr_dec* value);
