// Operations on values of type any.
#include <benchmark/benchmark.h>

#include "objmgr/ownsession.h"
#include "values/any.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace {

using operation = std::uint32_t (*)(COB_THIS*, expr_stack_slot*, value_record*, value_record*);

// Both operands are written once, before the loop. This works because compute puts its answer into
// a slot of its own, so 7 and 5 are still there for the next round.
template <std::uint16_t left, std::uint16_t right>
void on_numbers(benchmark::State& state, operation compute) {
    const objmgr::own_session session;
    expr_stack_slot a{}, b{}, result{};
    numbers::put<left>(a, numbers::convert<numbers::number<left>>(7));
    numbers::put<right>(b, numbers::convert<numbers::number<right>>(5));
    for (auto _ : state) {
        compute(session, &result, &a.value, &b.value);
        benchmark::DoNotOptimize(result);
    }
}

// The texts are used up, so each round copies them.
void on_texts(benchmark::State& state, operation compute) {
    const objmgr::own_session session;
    for (auto _ : state) {
        expr_stack_slot a{}, b{};
        for (expr_stack_slot* slot : {&a, &b}) {
            slot->value = {0, value_word::heap, type_string};
            slot->value.set_pointer(ob_dup_string(session, u"some text of thirty characters"));
        }
        // The result goes over the left operand, so a is all that is left to free after the call.
        // The time of a round includes making both texts and freeing the result.
        compute(session, &a, &a.value, &b.value);
        ot_free_out_node(session, &a.value);
    }
}

// These names keep the comma between the template arguments out of BENCHMARK_CAPTURE, where the
// preprocessor would take it for the end of the macro's first argument.
constexpr auto longs = on_numbers<type_long, type_long>;
constexpr auto doubles = on_numbers<type_double, type_double>;
constexpr auto int_and_double = on_numbers<type_int, type_double>;
constexpr auto decimals = on_numbers<type_decimal, type_decimal>;
BENCHMARK_CAPTURE(longs, add, ot_add_any);
BENCHMARK_CAPTURE(longs, less, ot_lt_any);
BENCHMARK_CAPTURE(doubles, add, ot_add_any);
BENCHMARK_CAPTURE(int_and_double, add, ot_add_any);
BENCHMARK_CAPTURE(decimals, multiply, ot_mul_any);
BENCHMARK_CAPTURE(on_texts, join, ot_add_any);
BENCHMARK_CAPTURE(on_texts, compare, ot_eq_any);

}  // namespace

BENCHMARK_MAIN();
