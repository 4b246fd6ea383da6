#include "codeprogram.h"
namespace {
struct hazard : code_program {
    hazard() : code_program("  function f -() string\n  function g -() long\n  function main -() string\n") {
        std::uint32_t error = 0;
        text = ob_global_var_declare(session(), group, u"s", type_string, value_word::heap, 0, &error);
        items = ob_global_array_declare(session(), group, u"a", type_long, value_word::array, 0, &unbounded, &error);
        ob_init_group_vars(session(), group);
    }
    ob_arraydef unbounded{};
    ob_index text, items;
};
TEST(Hazard, Text) {
    hazard program;
    program.define("f", "", "push_shared_var_lv 0 / push_const_string \"new\" / assign_string 0 / push_const_string \"x\" / store_return_val 1 / return");
    program.define("main", "", "push_shared_var_lv 0 / push_const_string \"old\" / assign_string 0 / push_shared_var 0 / call f / cat_string / pop_pop / store_return_val 1 / return");
    EXPECT_EQ(value_texts(program.session()).text(program.run("main")), "string oldx");
}
TEST(Hazard, Item) {
    hazard program;
    program.define("g", "", "push_shared_var_lv 1 / push_null long / assign_array 0 / push_const_long 1 / store_return_val 1 / return");
    program.define("main", "", "push_shared_var 1 / push_const_ulong 3 / index_lv / call g / assign_long 0 / push_const_string \"x\" / store_return_val 1 / return");
    program.run("main");
}
TEST(Hazard, Array) {
    hazard program;
    program.define("g", "", "push_shared_var_lv 1 / push_const_long 1 / build_unbounded_arraylist long 0x1D00 1 / assign_array 0 / push_const_long 1 / store_return_val 1 / return");
    program.define("main", "", "push_shared_var 1 / call g / calc_unbounded_array_bound / index / store_return_val 1 / return");
    program.run("main");
}
}
