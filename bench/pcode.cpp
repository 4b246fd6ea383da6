// Runs one of the programs of bench/programs, written in p-code, and prints its result. bench/compare runs it
// beside Lua.
//
//     bench_pcode PROGRAM [exact | OPCODE]      the exact loop alone, or one opcode left to its handler
#include "../runtime/engine/translations.h"
#include "../tests/runtime/codeprogram.h"

namespace {

struct function {
    const char* name;
    const char* variables;
    const char* code;
};
struct program {
    const char* name;
    const char* declarations;
    std::vector<function> functions;  // the last one is run
};

const program programs[] = {
    {"empty",
     "  function main -() long\n",
     {{"main", "", "push_const_long 0 / store_return_val 1 / return"}}},
    {"fib",
     "  function fib -(long) long\n  function main -() long\n",
     {{"fib", "long n", R"(
              push_local_var n / push_const_long 2 / lt_long / jumpfalse more
              push_local_var n / store_return_val 1 / return
        more: push_local_var n / push_const_long 1 / sub_long / call fib
              push_local_var n / push_const_long 2 / sub_long / call fib
              add_long / store_return_val 1 / return)"},
      {"main", "", "push_const_long 35 / call fib / store_return_val 1 / return"}}},
    {"intloop", "  function main -() long\n", {{"main", "long x, long s, long i", R"(
              push_local_var_lv x / push_const_long 1 / assign_long 0
              push_local_var_lv i / push_const_long 1 / assign_long 0
        loop: push_local_var i / push_const_long 30000000 / le_long / jumpfalse done
              push_local_var_lv x / push_local_var x / push_const_long 1103 / mult_long / push_const_long 12345
                  add_long / push_const_long 65536 / mod_long / assign_long 0
              push_local_var x / push_const_long 64000 / lt_long / jumpfalse else
              push_local_var_lv s / push_local_var s / push_const_long 1 / add_long / assign_long 0 / jump next
        else: push_local_var_lv s / push_local_var s / push_const_long 2 / add_long / assign_long 0
        next: push_local_var_lv i / incr_long 0 0 / jump loop
        done: push_local_var s / push_const_long 10 / mult_long / push_local_var x / push_const_long 10 / mod_long
              add_long / store_return_val 1 / return)"}}},
    {"sieve",
     "  function main -() long\n",
     {{"main", "boolean[] flags, long count, long r, long i, long j", R"(
               push_local_var_lv r / push_const_long 1 / assign_long 0
        round: push_local_var r / push_const_long 120 / le_long / jumpfalse done
               push_local_var_lv i / push_const_long 1 / assign_long 0
        fill:  push_local_var i / push_const_long 100000 / le_long / jumpfalse scan
               push_local_var flags / push_local_var i / calc_unbounded_array_bound / index_lv
                   push_const_bool 1 / assign_int 0
               push_local_var_lv i / incr_long 0 0 / jump fill
        scan:  push_local_var_lv count / push_const_long 0 / assign_long 0
               push_local_var_lv i / push_const_long 2 / assign_long 0
        test:  push_local_var i / push_const_long 100000 / le_long / jumpfalse next
               push_local_var flags / push_local_var i / calc_unbounded_array_bound / index_err_chk / jumpfalse skip
               push_local_var_lv count / push_local_var count / push_const_long 1 / add_long / assign_long 0
               push_local_var_lv j / push_local_var i / push_local_var i / add_long / assign_long 0
        clear: push_local_var j / push_const_long 100000 / le_long / jumpfalse skip
               push_local_var flags / push_local_var j / calc_unbounded_array_bound / index_lv
                   push_const_bool 0 / assign_int 0
               push_local_var_lv j / push_local_var j / push_local_var i / add_long / assign_long 0 / jump clear
        skip:  push_local_var_lv i / incr_long 0 0 / jump test
        next:  push_local_var_lv r / incr_long 0 0 / jump round
        done:  push_local_var count / store_return_val 1 / return)"}}},
};

int run(const program& chosen, const char* option) {
    code_program made(chosen.declarations);
    for (const function& each : chosen.functions) made.define(each.name, each.variables, each.code);
    engine::translation_options& options = engine::options_of(made.session());
    options.only_exact = option && std::string_view(option) == "exact";
    for (std::uint32_t i = 0; option && i < opcode_count; ++i) {
        std::u16string_view name = rt_pcode_name_index(i);
        if (std::string(name.begin() + 3, name.end()) == option)
            options.by_handler = static_cast<std::int32_t>(i);
    }
    std::printf("%d\n", made.run(chosen.functions.back().name).as_long());
    return made.status != status::ok || testing::Test::HasFailure();
}

}  // namespace

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    for (const program& each : programs)
        if (argc > 1 && std::string_view(argv[1]) == each.name)
            return run(each, argc > 2 ? argv[2] : nullptr);
    std::fprintf(stderr, "usage: bench_pcode PROGRAM [exact | OPCODE]\n");
    return 2;
}
