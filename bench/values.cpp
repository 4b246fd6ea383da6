// Decimal arithmetic and text comparison.
#include <benchmark/benchmark.h>

#include "shr/collate.h"
#include "shr/decimal.h"
#include "shr/text.h"

namespace {

using operation = shr_dec* (*)(shr_dec*, const shr_dec*, const shr_dec*);

// Times decimal arithmetic, the conversion from double and the comparison of texts, on fixed
// values. The function to time is a parameter of `decimal` and of `text`, so a further case takes
// one more line. Operands are parsed before the loop, and DoNotOptimize keeps the compiler from
// computing a result once or dropping it.
void decimal(benchmark::State& state, operation compute, const char* left, const char* right) {
    shr_dec a, b, result;
    shr_dec_from_ansi(&a, left);
    shr_dec_from_ansi(&b, right);
    for (auto _ : state) {
        benchmark::DoNotOptimize(a);
        compute(&result, &a, &b);
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK_CAPTURE(decimal, add, shr_dec_add, "1234.50", "0.99");
// 1234.5 has one digit behind the point and 0.99 has two; in the case above both have two.
BENCHMARK_CAPTURE(decimal, add_other_scale, shr_dec_add, "1234.5", "0.99");
BENCHMARK_CAPTURE(decimal, mul, shr_dec_mul, "1234.50", "1.19");
// 27 digits times 13, against 6 times 3 in the case above.
BENCHMARK_CAPTURE(decimal, mul_long, shr_dec_mul, "12345678901234567890.1234567", "1.190000000001");
BENCHMARK_CAPTURE(decimal, div, shr_dec_div, "1234.50", "1.19");

void from_double(benchmark::State& state) {
    shr_dec result;
    double value = 1234.56;
    for (auto _ : state) {
        benchmark::DoNotOptimize(value);
        shr_dec_from_double(&result, value);
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK(from_double);

int by_icu(const char16_t* a, const char16_t* b) { return shr::compare_by_icu(a, b, shr::case_rule::counts); }

void text(benchmark::State& state, int (*compare)(const char16_t*, const char16_t*), const char16_t* a,
          const char16_t* b) {
    for (auto _ : state) benchmark::DoNotOptimize(compare(a, b));
}
BENCHMARK_CAPTURE(text, ascii, shr_text_compare, u"Customer number 1", u"customer number 2");
// The same texts as above, so that the two ways of comparing can be set side by side.
BENCHMARK_CAPTURE(text, ascii_by_icu, by_icu, u"Customer number 1", u"customer number 2");
BENCHMARK_CAPTURE(text, accents, shr_text_compare, u"Caf\u00E9 number 1", u"Caf\u00E9 number 2");

}  // namespace

BENCHMARK_MAIN();
