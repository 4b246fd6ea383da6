// Code that assigns, copies, computes in place, and takes items of arrays and fields of objects.
#include "codeprogram.h"

namespace {

struct code_case {
    // Locals start with the initial value of their type, so a case may read one that it never
    // assigned. A date then reads as 1900-01-01.
    const char* variables;
    // Opcodes with their operands. Each case has to store a return value itself, as that value is
    // what gets compared.
    const char* code;
    const char* result;  // as text; "" accepts any value
    // Goes through rt_normalize_error_id before the comparison, so the session may report another
    // number than the one written here. 0 demands that nothing was raised, even where any value is
    // accepted.
    std::uint32_t error = 0;
};

// Runs each case as translated code, and instruction by instruction in the exact loop (engine/loop.h).
// Repeated runs must leave nothing in memory.
class ValueCode : public testing::Test {
  protected:
    // Assembles the code once and runs that same routine six times, three rounds in each mode.
    // Reusing it shows whether a run leaves something behind that changes the next result.
    void expect(const code_case& each) {
        SCOPED_TRACE(each.code);
        ob_routine* routine = session.assemble(each.variables, each.code);
        for (run_mode mode : {mode_run, mode_debug}) {
            session->run_mode = mode;
            // Starts at 0 again for each mode, so blocks that stay after the first mode are not
            // held against the second.
            std::size_t live = 0;
            for (int round = 0; round < 3; ++round) {
                value_record value = session.run(routine);
                std::string text = session.session.text(value);
                // An empty expected text makes this compare the text with itself, which passes for
                // any value. Cases that end in an error use this, as only the error counts there.
                EXPECT_EQ(text, *each.result ? each.result : text);
                std::uint16_t raised = session.session.take_error().number;
                EXPECT_EQ(raised, each.error ? rt_normalize_error_id(session, each.error) : 0);
                ob_set_curr_rtinst_and_return(session, nullptr);
                ob_unset_curr_rtinst_and_return(session);
                // Objects must be gone after every round, while heap blocks may stay from the
                // first rounds.
                EXPECT_EQ(session.objects(), 0u);
                std::size_t before = std::exchange(live, session.live());
                // Only the third round is really compared, with the second. In the first two the
                // count is held against itself, so blocks that stay for good after a first run are
                // accepted. A leak of one block per run would give, say, 41, 42 and 43, and 43
                // against 42 fails.
                EXPECT_EQ(live, round > 1 ? before : live);
            }
        }
    }
    void expect_all(std::initializer_list<code_case> cases) {
        for (const code_case& each : cases) expect(each);
    }

    // One session serves all cases of a test, so each case starts in the state that the cases
    // before it have left.
    code_session session;
};

// A target is pushed in one of two forms, and the first operand of the assignment has to match it:
// 0 after push_local_var_lv, 2 after push_local_var_rp. With a mismatch the assignment would take
// the wrong thing for its target.
TEST_F(ValueCode, AssignsToVariables) {
    // In the case with two strings, y takes the text of x before x becomes "d", and must keep
    // "abc". The any case replaces a string by a double and then assigns x to itself, so the value
    // must be secured before the old content of x is released.
    expect_all({
        {"int x",
         "push_local_var_lv x / push_const_int 5 / assign_int 0 / push_local_var x / store_return_val 1",
         "integer 5"},
        {"double x",
         "push_local_var_lv x / push_const_double 2.5 / assign_double 0 / push_local_var_double x"
         " store_return_val 1",
         "double 2.5"},
        {"double x",
         "push_local_var_lv x / push_const_double 2.5 / assign_double 0 / push_local_var_lv x / push_null "
         "double"
         " assign_double 0 / push_local_var_double x / store_return_val 1",
         "null double"},
        {"decimal x",
         "push_local_var_lv x / push_const_dec 2.55 / assign_dec 0 / push_local_var_dec x / store_return_val "
         "1",
         "decimal 2.55"},
        {"string x, string y",
         "push_local_var_lv x / push_const_string \"abc\" / copy_const_string 1 / assign_string 0"
         " push_local_var_lv y / push_local_var x / assign_string 0"
         " push_local_var_lv x / push_const_string \"d\" / assign_string 0"
         " push_local_var y / store_return_val 1",
         "string abc"},
        {"string x",
         "push_local_var_rp x / push_const_string \"abc\" / assign_string 2 / push_local_var x / "
         "store_return_val 1",
         "string abc"},
        {"any x",
         "push_local_var_lv x / push_const_string \"abc\" / assign_any 0 8 / push_local_var_lv x"
         " push_const_double 1.5 / assign_any 0 8 / push_local_var_rp x / push_local_var_any x / assign_any "
         "2 8"
         " push_local_var_any x / store_return_val 1",
         "double 1.5"},
        {"date x",
         "push_local_var_lv x / push_local_var x / copy_lvalue_date 1 / assign_time 0 / push_local_var x"
         " store_return_val 1",
         "date 1900-01-01"},
    });
}

// Fields are given by number: 0 refers to another node, 1 is a long, 2 a string and 3 an any.
// Assignments take operand 2 after dot_lv and index_rp, but 0 after index_lv. The arrays start
// without items, so an assignment to subscript 20, which is offset 19, has to make the array grow
// first.
TEST_F(ValueCode, AssignsToFieldsAndItems) {
// Ends in a space because the rest of the code is joined to it directly. The new object has 7 in
// field 1 from the start, which cases here and in ReadsFieldsOfObjects read back.
#define NEW_OBJECT "push_local_var_lv x / create_ext_obj node / assign_obinst 0 "
    // In the string[] case y gets its own copy of the array before the item of x changes, so y
    // still holds "abc". In the last case the assignment to x drops the first node, which alone
    // keeps the second one alive. The second must be held before the first is released, or the 7
    // would be read from a freed object.
    expect_all({
        {"node x",
         NEW_OBJECT "push_local_var x / push_const_ref 1 / dot_lv 1 / push_const_long 5 / assign_long 2"
                    " push_local_var x / push_const_ref 1 / dot 0 / store_return_val 1",
         "long 5"},
        {"node x",
         NEW_OBJECT
         "push_local_var x / push_const_ref 2 / dot_lv 1 / push_const_string \"abc\" / assign_string 2"
         " push_local_var x / push_const_ref 2 / dot 0 / store_return_val 1",
         "string abc"},
        {"node x",
         NEW_OBJECT "push_local_var x / push_const_ref 3 / dot_lv 2 / push_const_double 2.5 / assign_any 2 8"
                    " push_local_var x / push_const_ref 3 / dot_double 0 / store_return_val 1",
         "double 2.5"},
        // A field of type any takes the type of the value, here date, not that of the opcode.
        {"node x, date d",
         NEW_OBJECT "push_local_var x / push_const_ref 3 / dot_lv 2 / push_local_var d / assign_time 2"
                    " push_local_var x / push_const_ref 3 / dot_any 0 / store_return_val 1",
         "date 1900-01-01"},
        {"long[] x",
         "push_local_var x / push_const_long 20 / calc_unbounded_array_bound / index_lv / push_const_long 5"
         " assign_long 0 / push_local_var x / push_const_ulong 19 / index / store_return_val 1",
         "long 5"},
        {"string[] x, string[] y",
         "push_local_var x / push_const_ulong 3 / index_rp / push_const_string \"abc\" / assign_string 2"
         " push_local_var_lv y / push_local_var x / copy_array_instance 1 / assign_array 0"
         " push_local_var x / push_const_ulong 3 / index_lv / push_const_string \"d\" / assign_string 0"
         " push_local_var y / push_const_ulong 3 / index_err_chk / store_return_val 1",
         "string abc"},
        // Assigns n = n.next, where only the object in n refers to the next one.
        {"node x",
         NEW_OBJECT "push_local_var x / push_const_ref 0 / dot_lv 1 / create_ext_obj node / assign_ancestor 2"
                    " push_local_var_lv x / push_local_var x / push_const_ref 0 / dot 0 / assign_obinst 0"
                    " push_local_var x / push_const_ref 1 / dot 0 / store_return_val 1",
         "long 7"},
    });
}

// Whole numbers wrap round at the size of their type: 32767 + 1 gives -32768, 200 + 100 = 300
// leaves 300 - 256 = 44 in a byte, and 0 - 1 gives 65535. A double may become infinite without an
// error, but 3.0e38 + 1.0e38 is beyond the range of a real and raises 20525. Null stays null when
// it is multiplied or incremented.
TEST_F(ValueCode, ComputesInPlace) {
    // The last two cases add to x with a single pushed address. After dup_stacked_lvalue the value
    // of x serves as the left operand, giving "abc" + "def" and 1.5 + 2.5, while the address
    // remains for the assignment. An any is computed by the type it holds: 1.5 + 1 + 1 = 3.5, but
    // a string can't be incremented and raises 20541.
    expect_all({
        {"int x",
         "push_local_var_lv x / push_const_int 32767 / assign_int 0 / push_local_var_lv x / incr_int 0 0"
         " push_local_var x / store_return_val 1",
         "integer -32768"},
        {"byte x",
         "push_local_var_lv x / push_const_byte 200 / assign_byte 0 / push_local_var_lv x / push_const_byte "
         "100"
         " addassign_byte 0 0 / push_local_var x / store_return_val 1",
         "byte 44"},
        {"uint x", "push_local_var_rp x / decr_uint 2 0 / push_local_var x / store_return_val 1",
         "unsignedinteger 65535"},
        {"long x",
         "push_local_var_lv x / push_const_long 5 / assign_long 0 / push_local_var_lv x / push_null long"
         " multassign_long 0 0 / push_local_var x / store_return_val 1",
         "null long"},
        {"double x",
         "push_local_var_lv x / push_const_double 1.5e308 / assign_double 0 / push_local_var_lv x"
         " push_const_double 1.5e308 / addassign_double 0 0 / push_local_var_double x / store_return_val 1",
         "double inf"},
        {"real x",
         "push_local_var_lv x / push_const_float 3.0e38 / assign_float 0 / push_local_var_lv x"
         " push_const_float 1.0e38 / addassign_float 0 0 / push_local_var x / store_return_val 1",
         "", 20525},
        {"double x",
         "push_local_var_lv x / push_null double / assign_double 0 / push_local_var_lv x / incr_double 0 0"
         " push_local_var_double x / store_return_val 1",
         "null double"},
        {"decimal x",
         "push_local_var_lv x / push_const_dec 1.25 / assign_dec 0 / push_local_var_rp x / push_const_dec 1.5"
         " multassign_dec 2 0 / push_local_var_rp x / incr_dec 2 0 / push_local_var_dec x / store_return_val "
         "1",
         "decimal 2.875"},
        {"any x",
         "push_local_var_lv x / push_const_double 1.5 / assign_any 0 8 / push_local_var_lv x / incr_any 0 0"
         " push_local_var_rp x / incr_any 2 0 / push_local_var_any x / store_return_val 1",
         "double 3.5"},
        {"any x",
         "push_local_var_lv x / push_const_string \"abc\" / assign_any 0 8 / push_local_var_lv x / incr_any "
         "0 0"
         " push_local_var_any x / store_return_val 1",
         "", 20541},
        {"string x",
         "push_local_var_lv x / push_const_string \"abc\" / assign_string 0 / push_local_var_lv x"
         " push_const_string \"def\" / dup_stacked_lvalue 0 / cat_string / pop_pop / assign_string 0"
         " push_local_var x / store_return_val 1",
         "string abcdef"},
        {"double x",
         "push_local_var_lv x / push_const_double 1.5 / assign_double 0 / push_local_var_lv x"
         " push_const_double 2.5 / dup_stacked_lvalue 0 / add_double / assign_double 0"
         " push_local_var_double x / store_return_val 1",
         "double 4"},
    });
}

// Subscripts count from 1 and become offsets from 0, so under a bound of 5 the subscript 5 gives
// 4, and 6 raises 20503. With two dimensions calc_complex_array_bound runs once for each:
// subscripts 2 and 3 of a 2 by 3 array name the last of six items, offset 5. A bad first
// subscript, 9, must still end in the error when the second is valid.
TEST_F(ValueCode, FindsItemsBySubscripts) {
    // A null array raises other errors than a missing item: 20502 when it is read, 20546 when an
    // item is assigned. The last two cases use the largest offsets of 32 bits. 4294967295 is also
    // what a failed subscript leaves on the stack, and raises 20566. 4294967294 is one less and
    // raises 20608, the number that a copy without memory raises too.
    expect_all({
        {"long x", "push_const_long 0 / calc_unbounded_array_bound / store_return_val 1", "", 20503},
        {"long x", "push_null long / calc_unbounded_array_bound / store_return_val 1", "", 20508},
        {"long x", "push_const_long 6 / calc_simple_array_bound 5 / store_return_val 1", "", 20503},
        {"long x", "push_const_long 5 / calc_simple_array_bound 5 / store_return_val 1", "unsignedlong 4"},
        {"long x",
         "push_const_long 2 / array_bound_info 2 1 / calc_complex_array_bound 1 0"
         " push_const_long 3 / array_bound_info 3 1 / calc_complex_array_bound 2 1 / store_return_val 1",
         "unsignedlong 5"},
        {"long x",
         "push_const_long 9 / array_bound_info 2 1 / calc_complex_array_bound 1 0"
         " push_const_long 3 / array_bound_info 3 1 / calc_complex_array_bound 2 1 / store_return_val 1",
         "", 20503},
        {"long[] x", "push_local_var x / push_const_ulong 0 / index_err_chk / store_return_val 1", "", 20503},
        {"double[] x",
         "push_local_var_lv x / push_null double / assign_array 0 / push_local_var x / push_const_ulong 0"
         " index_err_chk_dbl / store_return_val 1",
         "", 20502},
        {"double[] x",
         "push_local_var_lv x / push_null double / assign_array 0 / push_local_var x / push_const_ulong 0"
         " index_lv / push_const_double 1 / assign_double 0 / push_const_long 1 / store_return_val 1",
         "", 20546},
        {"long[] x",
         "push_local_var x / push_const_ulong 4294967295 / index_rp / push_const_long 1 / assign_long 2"
         " push_const_long 1 / store_return_val 1",
         "", 20566},
        {"long[] x",
         "push_local_var x / push_const_ulong 4294967294 / index_lv / push_const_long 1 / assign_long 0"
         " push_const_long 1 / store_return_val 1",
         "", 20608},
    });
}

// The last operand of build_bounded_arraylist is the number of items, which may differ from the
// number of values. Two texts for five items still give the upper bound 5, and of three texts for
// two items the first two are kept. For transform_unbounded_to_bounded the upper bound is pushed
// before the lower one, 4 and then 3.
TEST_F(ValueCode, BuildsAndTransformsArrays) {
    // Transformations convert the items as well, so the long 8 comes back as a double. An any that
    // holds an array can become a typed array again, but one that holds a plain long raises 20547.
    // Asking an unbounded array for its second dimension is no error and gives -1.
    expect_all({
        {"long x",
         "push_const_long 4 / push_const_long 5 / push_const_long 6 / build_unbounded_arraylist long 0x1D00 3"
         " push_const_ulong 2 / index / store_return_val 1",
         "long 6"},
        {"string[] x",
         "push_local_var_lv x / push_const_string \"a\" / push_const_string \"b\""
         " build_bounded_arraylist string 0x0D00 2 5 / transform_bounded_to_unbounded string / assign_array 0"
         " push_local_var x / upperbound 1 0 / store_return_val 1",
         "long 5"},
        {"long x",
         "push_const_string \"a\" / push_const_string \"b\" / push_const_string \"c\""
         " build_bounded_arraylist string 0x0D00 3 2 / push_const_ulong 1 / index / store_return_val 1",
         "string b"},
        // The array gets the bounds 3 to 4.
        {"long x",
         "push_const_long 7 / push_const_long 8 / build_unbounded_arraylist long 0x1D00 2"
         " push_const_long 4 / push_const_long 3 / transform_unbounded_to_bounded double 1 2 / lowerbound 1 1"
         " store_return_val 1",
         "long 3"},
        {"long x",
         "push_const_long 7 / push_const_long 8 / build_unbounded_arraylist long 0x1D00 2"
         " transform_unbounded_to_unbounded double / push_const_ulong 1 / index_double / store_return_val 1",
         "double 8"},
        {"any x",
         "push_local_var_lv x / push_const_long 7 / build_unbounded_arraylist long 0x1D00 1 / assign_any 0 8"
         " push_local_var_any x / transform_any_to_unbounded long / push_const_ulong 0 / index"
         " store_return_val 1",
         "long 7"},
        {"any x",
         "push_local_var_lv x / push_const_long 7 / assign_any 0 8 / push_local_var_any x"
         " transform_any_to_unbounded long / store_return_val 1",
         "", 20547},
        {"long[] x", "push_local_var x / push_const_int 2 / upperbound 2 0 / store_return_val 1", "long -1"},
    });
}

// Using a field through a null reference raises 20502, and so does reading one after destroy,
// although x was not assigned again. Destroying a null reference raises nothing. The two temporary
// objects may go as soon as their fields are read, so the texts must outlive them until they are
// joined. dot_double turns the long 7 into a double.
TEST_F(ValueCode, ReadsFieldsOfObjects) {
    expect_all({
        {"node x", "push_local_var x / push_const_ref 1 / dot 0 / store_return_val 1", "", 20502},
        {"node x",
         "push_local_var x / push_const_ref 1 / dot_lv 1 / push_const_long 1 / assign_long 2"
         " push_const_long 1 / store_return_val 1",
         "", 20502},
        {"node x", "push_local_var x / destroy / push_const_long 1 / store_return_val 1", "long 1"},
        {"node x",
         NEW_OBJECT "push_local_var x / destroy / push_local_var x / push_const_ref 1 / dot 0"
                    " store_return_val 1",
         "", 20502},
        // Joins the texts of two objects that only the expression refers to.
        {"node x",
         "create_ext_obj node / push_const_ref 2 / dot 0 / create_ext_obj node / push_const_ref 2 / dot 0"
         " cat_string / pop_pop / store_return_val 1",
         "string "},
        {"node x", NEW_OBJECT "push_local_var x / push_const_ref 1 / dot_double 0 / store_return_val 1",
         "double 7"},
        {"node x", "push_null string / create_using 0 / push_const_ref 1 / dot 0 / store_return_val 1", "",
         20502},
    });
}

// In development the class of another group may have changed since the code was compiled.
TEST(ValueCodeOfOtherGroups, FindsFieldsThatHaveMoved) {
    code_program program("  function main -() long\n");
    ob_group* other = program.add(
        u"w_other.win", "class w_other < nonvisualobject\n  field first long = 1\n  field second long = 2\n");
    // Needed together with the later time below: the two make the state in which fields of w_other
    // have to be found by their names.
    program.session()->development_env = 1;
    // One past the time at which the program's own group was built, so w_other counts as changed
    // since then.
    other->modified = program.group->built + 1;
    program.define("main", "w_other x", "return");
    // The initial values 1 and 2 tell which field was found. No field is called third, so that
    // lookup has to fail with 20513 instead of taking a neighbour.
    for (const char* field : {"first", "second", "third"}) {
        // Comes before the new body is defined, so that code translated for the previous field
        // can't run again.
        engine::forget_code(program.session());
        program.redefine(
            "main",
            "push_local_var_lv x / new w_other / assign_obinst 0 / push_local_var x / push_const_ref \"" +
                std::string(field) + "\" / dot 0 / store_return_val 1 / return");
        value_record found = program.run("main");
        if (field == std::string_view("third"))
            EXPECT_TRUE(program.raised(20513));
        else
            EXPECT_EQ(found.as_long(), field == std::string_view("first") ? 1 : 2);
    }
}

// 2 to the power -1 is 0.5 and gives 1, and -2 to the power -1 is -0.5 and gives -1, while a third
// is nearer to 0. A result that is too large raises no error: 2 to the power 40 gives 0, which is
// also the value of its low 32 bits.
TEST_F(ValueCode, RoundsWholePowersAwayFromZero) {
    expect_all({
        {"", "push_const_int 2 / push_const_int -1 / power_int / store_return_val 1", "integer 1"},
        {"", "push_const_long -2 / push_const_long -1 / power_long / store_return_val 1", "long -1"},
        {"", "push_const_long 3 / push_const_long -1 / power_long / store_return_val 1", "long 0"},
        {"", "push_const_long 2 / push_const_long 40 / power_long / store_return_val 1", "long 0"},
    });
}

// The value 1 would come out even if the array stayed allocated. What tests the release is the
// count of live blocks in expect, which would grow from the second round to the third.
TEST_F(ValueCode, FreesTheArgumentsOfAnInvocation) {
    // The constant \3 says that the call owns its only argument.
    expect({"",
            "push_const_string \"a\" / copy_const_string 1 / build_unbounded_arraylist string 0x0D00 1"
            " free_inv_meth_args 1 \"\3\" / pop / push_const_int 1 / store_return_val 1",
            "integer 1"});
}

TEST_F(ValueCode, AppendsTextsInLinearTime) {
    // Counts n down to 0 and appends ten characters to s each time. The old text of s is both the
    // left operand and the content of the target, which is the case where appending in place pays
    // off.
    constexpr char append[] =
        "next: push_local_var n / push_const_long 0 / gt_long / jumpfalse done"
        " push_local_var_lv s / push_local_var s / push_const_string \"0123456789\" / cat_string / pop_pop"
        " assign_string 0 / push_local_var_lv n / push_const_long 1 / subassign_long 0 0 / jump next "
        "done: push_local_var s / store_return_val 1";
    // Both modes use the same routine, and s has to start anew in the second run, or the length
    // would come out as 6000000.
    ob_routine* routine = session.assemble("long n, string s", append);
    for (run_mode mode : {mode_run, mode_debug}) {
        session->run_mode = mode;
        // This would take minutes if each round copied the text.
        value_record text = session.run(routine, {300000});
        // 300000 rounds of 10 characters each. Copying the whole text every round would move about
        // 10 * 300000 * 300000 / 2 characters, or 450 billion, in each mode.
        EXPECT_EQ(values::text_length(session, text), 3000000u);
    }
    // Here s is both operands, so an append in place must not read what it is just writing: "ab"
    // becomes "abab" and then "abababab". The last expression appends "c" and "d" to a text that s
    // still holds, and has to yield all ten characters.
    expect(
        {"string s",
         "push_local_var_lv s / push_const_string \"ab\" / assign_string 0"
         " push_local_var_lv s / push_local_var s / push_local_var s / cat_string / pop_pop / assign_string 0"
         " push_local_var_lv s / push_local_var s / push_local_var s / cat_string / pop_pop / assign_string 0"
         " push_local_var s / push_const_string \"c\" / cat_string / pop_pop / push_const_string \"d\""
         " cat_string / pop_pop / store_return_val 1",
         "string ababababcd"});
    // Null joined with a text is null, and the assignment must store that null rather than keep
    // the old content or "c".
    expect({"string s",
            "push_local_var_lv s / push_null string / push_const_string \"c\" / cat_string / pop_pop"
            " assign_string 0 / push_local_var s / store_return_val 1",
            "null string"});
}

// A finally block goes on after an error, so an opcode that fails must leave its usual operands.
TEST(ValueCodeWithErrors, GoesOnInFinallyBlocks) {
    // Bound calculations that fail leave 4294967295, and failed reads leave a null of the item's
    // type. A failed assignment must still take its target and value off the stack, or the 1
    // pushed after it would not be alone there. The last case overflows a decimal, and x has to
    // keep the value it had before.
    const code_case cases[] = {
        {"long x", "push_const_long 0 / calc_unbounded_array_bound", "unsignedlong 4294967295"},
        {"long x", "push_const_long 6 / calc_simple_array_bound 5", "unsignedlong 4294967295"},
        {"long x",
         "push_const_long 9 / array_bound_info 2 1 / calc_complex_array_bound 1 0"
         " push_const_long 3 / array_bound_info 3 1 / calc_complex_array_bound 2 1",
         "unsignedlong 4294967295"},
        {"long[] x", "push_local_var x / push_const_ulong 0 / index_err_chk", "null long"},
        {"double[] x", "push_local_var x / push_const_ulong 0 / index_err_chk_dbl", "null double"},
        {"double[] x",
         "push_local_var_lv x / push_null double / assign_array 0 / push_local_var x / push_const_ulong 0"
         " index_lv / push_const_double 1 / assign_double 0 / push_const_long 1",
         "long 1"},
        {"long[] x",
         "push_local_var x / push_const_ulong 4294967294 / index_lv / push_const_long 1 / addassign_long 0 0"
         " push_const_long 1",
         "long 1"},
        {"string[] x",
         "push_local_var x / push_const_ulong 4294967294 / index_lv / push_const_string \"abc\" / "
         "assign_string 0"
         " push_const_long 1",
         "long 1"},
        {"w_main x",
         "push_local_var x / push_const_ref 1 / dot_lv 1 / push_const_long 1 / assign_long 2 / "
         "push_local_var x"
         " push_const_ref 1 / dot_lv 1 / incr_long 2 0 / push_local_var x / push_const_ref 1 / dot_double 0",
         "null double"},
        {"decimal x",
         "push_local_var_lv x / push_const_dec 9999999999999999999999999999 / assign_dec 0 / "
         "push_local_var_lv x / push_const_dec"
         " 7922816251426433759354395033 / multassign_dec 0 0 / push_local_var_dec x",
         "decimal 9999999999999999999999999999"},
    };
    for (const code_case& each : cases) {
        SCOPED_TRACE(each.code);
        // A fresh program for each case, so an error that is still pending in one can't affect the
        // next.
        code_program program("  function main -() long\n");
        // push_try names the label right behind it twice, so the code from there on runs as the
        // finally block. The null subscript raises a first error at once, and pop drops the
        // operand that it leaves. The case's own opcodes therefore run, and fail, while an error
        // is already there.
        program.define("main", each.variables,
                       "push_try last last / last: push_null long / calc_unbounded_array_bound / pop " +
                           std::string(each.code) + " store_return_val 1 / return");
        // The return value is stored by the last opcodes, so the right text shows that execution
        // got to the end with the operands in place.
        EXPECT_EQ(value_texts(program.session()).text(program.run("main")), each.result);
        EXPECT_EQ(program.status, status::ok);
    }
}

// Has the shared variables 0: s, a string; 1: a, a long[]; 2: t, a string[].
class SharedData : public testing::Test {
  protected:
    // The order of the declarations gives the numbers 0, 1 and 2 that the opcodes use. The initial
    // values can only be set once all three are declared, so ob_init_group_vars comes last.
    SharedData() {
        std::uint32_t error = 0;
        ob_arraydef unbounded{};
        COB_THIS* session = program.session();
        ob_group* group = program.group;
        ob_global_var_declare(session, group, u"s", type_string, value_word::heap, 0, &error);
        for (auto [name, type] : {std::pair{u"a", type_long}, std::pair{u"t", type_string}}) {
            // The flags that belong to the item type, with the array flag added to mark the
            // variable itself as an array.
            std::uint16_t flags =
                ot_flags_for_type(session, class_handle(no_index, type)) | value_flag::array;
            ob_global_array_declare(session, group, name, type, flags, 0, &unbounded, &error);
        }
        ob_init_group_vars(session, group);
    }

    // Declares the functions only; each test supplies the bodies. As a member it exists before the
    // constructor adds variables to its group.
    code_program program{
        "  function change -() long\n  function set -(ref long) long\n  function main -() any\n"};
};

// A function assigns to a shared variable that its caller has already pushed as an operand.
TEST_F(SharedData, StaysWithTheOperandsOfCallers) {
    // In the first case "old" is on the stack when change stores "new", which gives "oldnew". In
    // the second, change appends to s while main holds it twice, so the append must not extend the
    // shared text: "old", "old" and then "older". In the third the 1 returned by change becomes
    // the subscript, and the 5 comes from the replaced array.
    struct {
        // The fourth and fifth cases push the address of an item before change replaces the array.
        // The assignment that follows must go to the old item: the new array keeps its 9, and the
        // null array stays null. In the last case the text of an item outlives its array and joins
        // to "items".
        const char *change, *main, *result;
    } const cases[] = {
        {"push_shared_var_lv 0 / push_const_string \"new\" / assign_string 0",
         "push_shared_var 0 / call change / pop / push_shared_var 0 / cat_string / pop_pop", "string oldnew"},
        {"push_shared_var_lv 0 / push_shared_var 0 / push_const_string \"er\" / cat_string / pop_pop"
         " assign_string 0",
         "push_shared_var 0 / push_shared_var 0 / call change / pop / cat_string / pop_pop / push_shared_var "
         "0"
         " cat_string / pop_pop",
         "string oldoldolder"},
        {"push_shared_var_lv 1 / push_const_long 9 / build_unbounded_arraylist long 0x1D00 1 / assign_array "
         "0",
         "push_shared_var 1 / call change / calc_unbounded_array_bound / index", "long 5"},
        {"push_shared_var_lv 1 / push_const_long 9 / build_unbounded_arraylist long 0x1D00 1 / assign_array "
         "0",
         "push_shared_var 1 / push_const_ulong 0 / index_lv / call change / assign_long 0 / push_shared_var 1"
         " push_const_ulong 0 / index",
         "long 9"},
        {"push_shared_var_lv 1 / push_null long / assign_array 0",
         "push_shared_var 1 / push_const_ulong 0 / index_lv / call change / assign_long 0 / push_shared_var 1"
         " upperbound 1 0",
         "null long"},
        {"push_shared_var_lv 2 / push_null string / assign_array 0",
         "push_shared_var 2 / push_const_ulong 0 / index / call change / pop / push_const_string \"s\""
         " cat_string / pop_pop",
         "string items"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.main);
        engine::forget_code(program.session());
        // The result 1 is dropped by pop in some cases, and serves as the subscript or as the
        // value to assign in the others.
        program.redefine("change",
                         std::string(each.change) + " / push_const_long 1 / store_return_val 1 / return");
        // Sets all three variables again at the start of every run, because change has altered
        // them in the round before.
        program.redefine("main",
                         "push_shared_var_lv 0 / push_const_string \"old\" / assign_string 0"
                         " push_shared_var_lv 1 / push_const_long 5 / build_unbounded_arraylist long 0x1D00 1"
                         " assign_array 0 / push_shared_var_lv 2 / push_const_string \"item\""
                         " build_unbounded_arraylist string 0x0D00 1 / assign_array 0 " +
                             std::string(each.main) + " / store_return_val 1 / return");
        for (run_mode mode : {mode_run, mode_debug}) {
            program.session()->run_mode = mode;
            std::size_t live = 0;
            for (int round = 0; round < 3; ++round) {
                EXPECT_EQ(value_texts(program.session()).text(program.run("main")), each.result);
                std::size_t before = std::exchange(live, shr_heap_stats(program.session()->heap).live_blocks);
                // As in ValueCode, only the third round is compared with the second. A replaced
                // array or text that is kept for an operand but never released shows up here.
                EXPECT_EQ(live, round > 1 ? before : live);
            }
        }
        // Checked after runs in both modes: once the calls have ended, no operand may still count
        // as tied to a shared variable.
        EXPECT_EQ(program.session()->shared_operands, 0u);
    }
}

// An array item that is passed by reference stays until the call has ended, even if the array is replaced.
TEST_F(SharedData, StaysWithReferencesToItems) {
    // Replaces the array first and writes through the reference afterwards, so the 6 goes to an
    // item whose array is no longer in the variable. Reading it back through the same reference
    // must give 6 and not the 9 of the new array.
    program.define("set", "long x",
                   "push_shared_var_lv 1 / push_const_long 9 / build_unbounded_arraylist long 0x1D00 1"
                   " assign_array 0 / push_local_argref_lv 0 / push_const_long 6 / assign_long 1"
                   " push_local_argref 0 / store_return_val 1 / return");
    // index_rp passes the item itself, so set works on the first item of the array and not on a
    // copy of its value.
    program.define(
        "main", "",
        "push_shared_var 1 / push_const_ulong 0 / index_rp / call set / store_return_val 1 / return");
    EXPECT_EQ(program.run("main").as_long(), 6);
}

}  // namespace
