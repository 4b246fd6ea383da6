// The p-code of some statements. Other tests run them; here stands what their code looks like, since stored
// programs and the engine's translator depend on it.
#include "listing.h"

namespace {

struct listed_statement {
    const char* source;
    const char* code;
};
constexpr listed_statement statements[] = {
    {"i = j + 1", "push_local_var_lv 2 / push_local_var 3 / push_const_long 1 0 / add_long / assign_long 0"},
    {"r = 1", "push_local_argref_lv 0 / push_const_long 1 0 / assign_long 1"},
    {"i += j", "push_local_var_lv 2 / push_local_var 3 / addassign_long 0 0"},
    {"i++", "push_local_var_lv 2 / incr_long 0 0"},
    {"s = t", "push_local_var_lv 4 / push_local_var 1 / copy_lvalue_string 1 / assign_string 0"},
    {"s = s + t + s",
     "push_local_var_lv 4 / push_local_var 4 / push_local_var 1 / cat_string / pop_pop / push_local_var 4 / "
     "cat_string / pop_free / assign_string 0"},
    {"i = a[j]",
     "push_local_var_lv 2 / push_local_var 5 / push_local_var 3 / calc_unbounded_array_bound / index_err_chk "
     "/ "
     "assign_long 0"},
    {"a[j] = i",
     "push_local_var 5 / push_local_var 3 / calc_unbounded_array_bound / index_lv / push_local_var 2 / "
     "assign_long 0"},
    {"b[2, 3] = 1",
     "push_local_var 6 / push_const_long 2 0 / array_bound_info 4 0 1 0 / calc_complex_array_bound 1 0 0 / "
     "push_const_long 3 0 / array_bound_info 5 0 1 0 / calc_complex_array_bound 4 0 1 / index_lv / "
     "push_const_long 1 0 / assign_long 0"},
    {"if i > 2 then j = 1",
     "push_local_var 2 / push_const_long 2 0 / gt_long / jumpfalse 30 / push_local_var_lv 3 / "
     "push_const_long 1 0 / assign_long 0"},
    {"d = i / j",
     "push_local_var_lv 7 / push_local_var 2 / cnv_long_to_double 1 / push_local_var 3 / cnv_long_to_double "
     "1 / "
     "div_double / assign_double 0"},
    {"halt close", "halt 0"},
    {"n = null", "push_local_var_lv 8 / push_null 2 / assign_long 0"},
};

TEST(Listings, OfStatements) {
    source_program program;
    int number = 0;
    for (const listed_statement& each : statements) {
        std::string name = "n_list" + std::to_string(++number);
        std::u16string wide(name.begin(), name.end());
        ob_group* group = program.add(
            wide + u".udo",
            "global type " + name + " from nonvisualobject\nend type\n" +
                "public subroutine f (ref long r, string t)\nlong i, j\nstring s\nlong a[], b[4, 5]\n"
                "double d\nlong n\n" +
                each.source + "\nend subroutine\n");
        ASSERT_TRUE(group) << program.messages();
        std::string code = list_code(program.session(), group, wide.c_str(), u"f"), expected;
        for (std::size_t i = 0; i + 1 < code.size(); ++i)
            expected += code[i] == '\n' ? std::string(" / ") : std::string(1, code[i]);
        EXPECT_EQ(expected, std::string(each.code) + " / return") << each.source;
    }
}

}  // namespace
