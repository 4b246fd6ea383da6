// The p-code of some statements, as DumpGroup lists it. Other tests run them; here stands what their code
// looks like, since stored programs and the engine's translator depend on it.
#include "sourceprogram.h"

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

// Adds an instruction of a listing to the last of the codes. Each code begins behind the depth of its stack.
void add_instruction(const char16_t* line, void* codes) {
    auto& all = *static_cast<std::vector<std::string>*>(codes);
    const std::string text = value_texts::narrow(line);
    const std::size_t name = text.find("(SM_");
    if (text.find("Max Stack") != text.npos) all.emplace_back();
    if (name == text.npos) return;
    if (!all.back().empty()) all.back() += " / ";
    for (char each : text.substr(name + 4, text.find(')') - name - 4))
        all.back() += static_cast<char>(std::tolower(static_cast<unsigned char>(each)));
}

TEST(Listings, OfStatements) {
    std::string source = "global type n_list from nonvisualobject\nend type\n";
    for (const listed_statement& each : statements)
        source += "public subroutine f" + std::to_string(&each - statements) +
                  " (ref long r, string t)\nlong i, j\nstring s\nlong a[], b[4, 5]\ndouble d\nlong n\n" +
                  each.source + "\nend subroutine\n";
    source += "public subroutine list ()\nDumpGroup(\"n_list.udo\", 2)\nend subroutine\n";
    std::vector<std::string> found;
    const std::unique_ptr<shr_trace_context, decltype(&shr_trace_context_destroy)> trace(
        shr_trace_context_create_callback(add_instruction, &found), shr_trace_context_destroy);
    source_program program;
    COB_THIS* const session = program.session();
    session->trace = trace.get();
    ob_group* const group = program.add(u"n_list.udo", source);
    ASSERT_TRUE(group) << program.messages();
    program.start();
    OB_OBJECT* object =
        ob_create_obinst(session, class_handle(group->id, ob_type_reference(session, group, u"n_list")));
    ob_insert_instance_ref(session, object, &object);
    call_function(session, object, "list");
    ob_clear_instance_ref(session, &object);
    ASSERT_EQ(found.size(), std::size(statements) + 1);
    for (std::size_t i = 0; i < std::size(statements); ++i)
        EXPECT_EQ(found[i], std::string(statements[i].code) + " / return") << statements[i].source;
}

}  // namespace
