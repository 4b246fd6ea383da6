// Programs in p-code give the same results in the exact loop (engine/loop.h), as translated code, and as
// translated code in which one opcode after the other runs by its handler.
#include <set>

#include "../../runtime/engine/translation/translations.h"
#include "codeprogram.h"
#include "engine/routineexec.h"
#include "liveblocks.h"
#include "values/arguments.h"

namespace {

// A routine in assembler text. The variables list the parameters first and the locals after them:
// with "fails -(long) long", "long n, runtimeerror e" makes n the argument and e a local. Steps in
// the code are separated by slashes, and a word with a colon marks the target of a jump, a gosub
// or a try.
struct function {
    std::string name, variables, code;
};
struct program {
    const char* about;
    // Lines for the class program, put after the common functions. A function with a dash is
    // defined in p-code below; one with a name there, such as repeatForTests, calls that exported
    // native function.
    const char* declarations;
    // A method is named with its class, as in "savings.fee"; a plain name is a global function.
    std::vector<function> functions;  // `main` is called
    // What `main` must return in each way of running it. Most results mix several partial ones, so
    // that a wrong step shows. The loop with a condition adds 1 to 10 and counts 5 odd numbers: 55
    // * 100 + 5 = 5505. The array program fills a[i] with i * i and reads a[a[2]] + a[20], that is
    // a[4] + 400 = 416. In the program with a waiting operand, 5 must stay on the stack while
    // `next` makes x 6: 5 + 6 * 10 = 65.
    std::int32_t result;
};

// A system function that returns its text twice.
OV_EXPORT std::uint32_t repeatForTests(COB_THIS* session, std::uint32_t) {
    const value_record* text = ot_get_next_evaled_arg(session);
    // The length comes from the argument, not from a search for its end, and the text is copied
    // before it is doubled.
    std::u16string made(static_cast<const char16_t*>(ot_get_valptr(session, text)),
                        values::argument_length(session, *text));
    // The result is a new block on the session's heap, marked as such in the record, so the script
    // that receives it has to release it. The count of live blocks in Loops::run would show one
    // that was left.
    value_record twice{reinterpret_cast<std::uint64_t>(ob_dup_string(session, (made + made).c_str())),
                       value_word::heap, type_string};
    ot_set_return_val(session, &twice);
    return 1;
}

// The addresses of the native stack at the calls of noteStack.
std::vector<std::uintptr_t> stack_places;
// When set, noteStack drops the session's code while the routine that called it is still running,
// which therefore has to finish correctly after its code was forgotten.
bool forgets_code = false;
OV_EXPORT std::uint32_t noteStackForTests(COB_THIS* session, std::uint32_t) {
    // The address of this function's own frame. It moves if the caller's native stack has grown
    // since the last call, so equal addresses mean equal depth.
    stack_places.push_back(reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0)));
    if (forgets_code) engine::forget_code(session);
    ot_no_return_val(session);
    return 1;
}

// Returns how many operands the calling script has on its stack.
OV_EXPORT std::uint32_t countOperandsForTests(COB_THIS* session, std::uint32_t) {
    // Counts from the first operand of the innermost script on the call stack, so what its callers
    // have pending is not included. The program that calls this goes through a failing catch
    // clause three times; any operand left behind by a pass would make its result larger than 0.
    auto count = static_cast<std::uint64_t>(session->expr_stack_top - session->call_stack_list->operands());
    value_record result{count, value_word::inline32, type_long};
    ot_set_return_val(session, &result);
    return 1;
}

// Errors are told apart by number: dividing by zero gives 1, so an error caught by the intended
// handler shows in the sum, as in 1 + 100 = 101. In the program with three ways through a finally
// block, the block multiplies n by 10. ends(0) fails in 8 mod 0, the catch sets 9 and 90 returns;
// ends(1) has stored its result 5 before the block runs, so 5 returns; ends(3) gives 8 mod 3 = 2,
// then 20. Together that is 115.
const program programs[] = {
    {"recursion",
     "  function fib -(long) long\n",
     {{"fib", "long n", R"(
              push_local_var n / push_const_long 2 / lt_long / jumpfalse more
              push_local_var n / store_return_val 1 / return
        more: push_local_var n / push_const_long 1 / sub_long / call fib
              push_local_var n / push_const_long 2 / sub_long / call fib
              add_long / store_return_val 1 / return)"},
      {"main", "", "push_const_long 15 / call fib / store_return_val 1 / return"}},
     610},
    {"a loop with an inner condition",
     "",
     {{"main", "long i, long odd, long sum", R"(
              push_local_var_lv i / push_const_long 1 / assign_long 0
        loop: push_local_var i / push_const_long 10 / le_long / jumpfalse done
              push_local_var i / push_const_long 2 / mod_long / push_const_long 1 / eq_long / jumpfalse even
              push_local_var_lv odd / incr_long 0 0
        even: push_local_var_lv sum / push_local_var i / addassign_long 0 0
              push_local_var_lv i / incr_long 0 0 / jump loop
        done: push_local_var sum / push_const_long 100 / mult_long / push_local_var odd / add_long
              store_return_val 1 / return)"}},
     5505},
    {"null spreads and counts as false",
     "",
     {{"main", "long x, long y", R"(
              push_local_var_lv x / push_null long / assign_long 0
              push_local_var_lv y / push_local_var x / push_const_long 1 / add_long / assign_long 0
              push_local_var y / push_const_long 5 / lt_long / jumpfalse null
              push_const_long 1 / store_return_val 1 / return
        null: push_const_long 2 / store_return_val 1 / return)"}},
     2},
    {"doubles",
     "  function half -(double) double\n",
     {{"half", "double x",
       "push_local_var_double x / push_const_double 2 / div_double / store_return_val 1 / return"},
      {"main", "double x, double y", R"(
              push_local_var_lv x / push_const_double 5 / assign_double 0
              push_local_var_lv y / push_local_var_double x / call half / push_local_var_double x / call half
                  add_double / assign_double 0
              push_local_var_double y / push_const_double 5 / eq_double / jumpfalse no
              push_const_long 1 / store_return_val 1 / return
          no: push_const_long 2 / store_return_val 1 / return)"}},
     1},
    {"a variable changes while an operand waits for its old value",
     "  function next -(long) long\n",
     {{"next", "long n", R"(
              push_local_var_lv n / push_local_var n / push_const_long 1 / add_long / assign_long 0
              push_local_var n / store_return_val 1 / return)"},
      {"main", "long x", R"(
              push_local_var_lv x / push_const_long 5 / assign_long 0
              push_local_var x / push_local_var x / call next / push_const_long 10 / mult_long / add_long
              store_return_val 1 / return)"}},
     65},
    {"items of an array",
     "",
     {{"main", "long[] a, long i, long sum", R"(
              push_local_var_lv i / push_const_long 1 / assign_long 0
        fill: push_local_var i / push_const_long 20 / le_long / jumpfalse sum
              push_local_var a / push_local_var i / calc_unbounded_array_bound / index_lv
                  push_local_var i / push_local_var i / mult_long / assign_long 0
              push_local_var_lv i / incr_long 0 0 / jump fill
         sum: push_local_var a / push_local_var a / push_const_long 2 / calc_unbounded_array_bound / index_err_chk
                  calc_unbounded_array_bound / index_err_chk
              push_local_var a / push_const_long 20 / calc_unbounded_array_bound / index_err_chk / add_long
              store_return_val 1 / return)"}},
     416},
    {"an error three routines down is caught, with operands pending",
     "  function fails -(long) long\n",
     {{"fails", "long n",
       "push_const_long 7 / push_local_var n / push_const_long 0 / mod_long / add_long"
       " / store_return_val 1 / return"},
      {"main", "long n, runtimeerror e", R"(
              push_try catch finally
              push_const_long 50 / push_const_long 60 / call fails / add_long / store_return_val 1 / return
       catch: push_local_var_rp e / catch_exception / jumpfalse finally
              push_local_var_lv n / push_local_var e / get runtimeerror.number / push_const_long 100 / add_long
                  assign_long 0
     finally: pop_try / push_local_var n / store_return_val 1 / return)"}},
     101},
    {"a finally block runs after an error, after a return and after no error",
     "  function ends -(long) long\n",
     {{"ends", "long n, runtimeerror e", R"(
              push_try catch finally
              push_local_var n / push_const_long 1 / eq_long / jumpfalse more
              push_const_long 5 / store_return_val 1 / gosub last / pop_try / return
        more: push_local_var_lv n / push_const_long 8 / push_local_var n / mod_long / assign_long 0 / jump finally
       catch: push_local_var_rp e / catch_exception / jumpfalse finally
              push_local_var_lv n / push_const_long 9 / assign_long 0
     finally: gosub last / pop_try / push_local_var n / store_return_val 1 / return
        last: push_local_var_lv n / push_local_var n / push_const_long 10 / mult_long / assign_long 0 / return_sub)"},
      {"main", "", R"(
              push_const_long 0 / call ends / push_const_long 1 / call ends / add_long / push_const_long 3 / call ends
                  add_long / store_return_val 1 / return)"}},
     90 + 5 + 20},
    {"after an error in a finally block the next instruction runs, and the error goes on when the block has "
     "ended",
     "  function ends -(long) long\n",
     {{"ends", "long n", R"(
              push_try last last
        last: push_local_var_lv n / push_const_long 1 / push_const_long 0 / mod_long / assign_long 0
              push_local_var_lv n / push_const_long 4 / push_const_long 1 / push_const_long 0 / mod_long / add_long
                  assign_long 0
              push_local_var_lv n / push_const_long 6 / assign_long 0
              pop_try / push_const_long 3 / store_return_val 1 / return)"},
      {"main", "long n, runtimeerror e", R"(
              push_try catch finally
              push_const_long 1 / call ends / store_return_val 1 / return
       catch: push_local_var_rp e / catch_exception / jumpfalse finally
              push_local_var_lv n / push_local_var e / get runtimeerror.number / assign_long 0
     finally: pop_try / push_local_var n / store_return_val 1 / return)"}},
     1},
    {"an error in a catch clause goes on to the outer try",
     "  function fails -(long) long\n",
     {{"fails", "long n", "push_local_var n / push_const_long 0 / mod_long / store_return_val 1 / return"},
      {"main", "long n, runtimeerror e", R"(
              push_try catch finally
              push_try inner last
              push_const_long 1 / call fails / store_return_val 1 / return
       inner: push_local_var_rp e / catch_exception / jumpfalse last
              push_local_var_lv n / push_const_long 10 / assign_long 0
              push_const_long 1 / call fails / store_return_val 1 / return
        last: pop_try / push_const_long 1 / store_return_val 1 / return
       catch: push_local_var_rp e / catch_exception / jumpfalse finally
              push_local_var_lv n / push_local_var n / push_local_var e / get runtimeerror.number / add_long
                  assign_long 0
     finally: pop_try / push_local_var n / store_return_val 1 / return)"}},
     11},
    {"an error in a catch clause leaves no operands to the finally block",
     "  function operands countOperandsForTests() long\n",
     {{"main", "long n, runtimeerror e", R"(
        next: push_try catch finally / noop
       catch: push_local_var_rp e / catch_exception / pop
              push_const_long 5 / push_const_string "a" / copy_const_string 1 / noop / pop_pop / pop
     finally: push_local_var_rp e / catch_exception / pop / pop_try
              push_local_var_lv n / incr_long 0 0 / push_local_var n / push_const_long 3 / lt_long / jumptrue next
              call operands / store_return_val 1 / return)"}},
     0},
    {"opcodes without a meaning fail when they are reached",
     "",
     {{"main", "runtimeerror e", R"(
              push_const_bool 0 / jumpfalse try / dbupdateclob 0 0 0 0
         try: push_try catch finally / dbselectclob 0 0 0 0 0 / jump finally
       catch: push_local_var_rp e / catch_exception / pop
     finally: pop_try / push_local_var e / get runtimeerror.number / store_return_val 1 / return)"}},
     11},
    {"texts grow, join and compare",
     "",
     {{"main", "string s, string t, long i, long points", R"(
              push_local_var_lv s / push_const_string "" / copy_const_string 1 / assign_string 0
              push_local_var_lv t / push_const_string "ab" / copy_const_string 1 / assign_string 0
        loop: push_local_var i / push_const_long 50 / lt_long / jumpfalse done
              push_local_var_lv s / push_local_var s / push_local_var t / cat_string / pop_pop / push_const_string ","
                  cat_string / pop_free / assign_string 0
              push_local_var_lv i / incr_long 0 0 / jump loop
        done: push_local_var_lv s / push_local_var s / push_local_var s / cat_string / pop_pop / assign_string 0
              push_local_var_lv points / push_local_var s / len_string 0 / assign_long 0
              push_local_var_lv s / push_const_string "<" / push_local_var t / cat_string / pop_pop
                  push_const_string ">" / cat_string / pop_free / assign_string 0
              push_local_var_lv t / push_const_string "<a" / push_const_string "b>" / cat_string / pop_pop
                  assign_string 0
              push_local_var s / push_local_var t / eq_string 0 0 / jumpfalse no
              push_local_var_lv points / push_const_long 1000 / addassign_long 0 0
        no:   push_local_var t / push_const_string "=" / cat_string / pop_pop / push_const_string "<" / gt_string 0 1
                  jumpfalse end
              push_local_var_lv points / push_const_long 2000 / addassign_long 0 0
        end:  push_local_var points / store_return_val 1 / return)"}},
     3300},
    {"a null text spreads",
     "",
     {{"main", "string s, string none", R"(
              push_local_var_lv s / push_const_string "abc" / copy_const_string 1 / assign_string 0
              push_local_var_lv none / push_null string / assign_string 0
              push_local_var_lv s / push_local_var s / push_const_string "," / cat_string / pop_pop / push_local_var none
                  cat_string / pop_free / assign_string 0
              push_local_var s / len_string 0 / push_const_long 0 / gt_long / jumpfalse null
              push_const_long 1 / store_return_val 1 / return
        null: push_local_var_lv none / push_const_string "abcd" / copy_const_string 1 / assign_string 0
              push_local_var none / len_string 0 / store_return_val 1 / return)"}},
     4},
    {"texts are passed, kept in items and returned",
     "  function quote -(string) string\n  function twice repeatForTests(string) string\n",
     {{"quote", "string s, string r", R"(
              push_local_var_lv r / push_const_string "'" / push_local_var s / cat_string / pop_pop / push_const_string "'"
                  cat_string / pop_free / assign_string 0
              push_local_var_lv s / push_const_string "changed" / copy_const_string 1 / assign_string 0
              push_local_var r / store_return_val 1 / return)"},
      {"main", "string s, string[] all, long i", R"(
              push_local_var_lv s / push_const_string "x" / copy_const_string 1 / assign_string 0
        loop: push_local_var i / push_const_long 4 / lt_long / jumpfalse done
              push_local_var_lv i / incr_long 0 0
              push_local_var all / push_local_var i / calc_unbounded_array_bound / index_lv
                  push_local_var s / call quote / assign_string 0
              push_local_var_lv s / push_local_var s / push_local_var all / push_local_var i
                  calc_unbounded_array_bound / index_err_chk / cat_string / pop_pop / assign_string 0
              push_local_var_lv s / push_local_var s / call twice / assign_string 0 / jump loop
        done: push_local_var s / len_string 0 / push_local_var all / push_const_long 4 / calc_unbounded_array_bound
                  index_err_chk / call twice / len_string 1 / add_long / store_return_val 1 / return)"}},
     896},
    {"objects have fields and methods, and end when nothing holds them",
     "  function make -(long) nonvisualobject\n"
     "class account < nonvisualobject\n  field balance long\n  field rate double\n  field name string\n"
     "  field next account\n"
     "  function fee -(long) long\n  function deposit -(long) void\n"
     "class savings < account\n  function fee -(long) long\n",
     {{"account.fee", "long amount", "push_const_long 1 / store_return_val 1 / return"},
      {"savings.fee", "long amount",
       "push_this / get account.balance / push_const_long 10 / mod_long / store_return_val 1 / return"},
      {"account.deposit", "long amount", R"(
              push_this / set account.balance / push_this / get account.balance / push_local_var amount / add_long
                  push_this / push_local_var amount / invoke account.fee / sub_long / assign_long 2
              store_return_val 0 / return)"},
      {"make", "long start, account a", R"(
              push_local_var_lv a / new savings / assign_obinst 0
              push_local_var a / set account.balance / push_local_var start / assign_long 2
              push_local_var a / set account.rate / push_const_double 0.5 / assign_double 2
              push_local_var a / set account.name / push_const_string "Ada" / copy_const_string 1 / assign_string 2
              push_local_var a / set account.next / new account / assign_obinst 2
              push_local_var a / store_return_val 1 / return)"},
      {"main", "account a, account b, long i, long total", R"(
        loop: push_local_var i / push_const_long 20 / lt_long / jumpfalse done
              push_local_var_lv a / push_local_var i / call make / assign_obinst 0
              push_local_var_lv b / push_local_var a / get account.next / assign_obinst 0
              push_local_var a / push_const_long 7 / invoke account.deposit / lvalue_expr
              push_local_var b / push_const_long 9 / invoke account.deposit / lvalue_expr
              push_local_var_lv total / push_local_var a / get account.balance / push_local_var b / get account.balance
                  add_long / push_local_var a / get account.name / len_string 0 / add_long / addassign_long 0 0
              push_local_var_lv i / incr_long 0 0 / jump loop
        done: push_local_var total / store_return_val 1 / return)"}},
     460},
    {"endless recursion ends in an error",
     "  function deep -(long) long\n",
     {{"deep", "long n", R"(
              push_local_var n / push_const_long 1 / add_long / call deep / store_return_val 1 / return)"},
      {"main", "long n, runtimeerror e", R"(
              push_try catch finally
              push_const_long 1 / call deep / store_return_val 1 / return
       catch: push_local_var_rp e / catch_exception / jumpfalse finally
              push_local_var_lv n / push_local_var e / get runtimeerror.number / assign_long 0
     finally: pop_try / push_local_var n / store_return_val 1 / return)"}},
     108},
};

class Loops : public testing::Test {
  protected:
    // Runs a program often enough to see what a single result can't show: blocks that are never
    // released, native frames that pile up, and code that is dropped during a call. The order
    // matters, since each later check compares with the state after the first run of `main`.
    static std::int32_t run(code_program& made, const engine::translation_options& options) {
        // Code made under the options of the previous run must go first, or the new options would
        // have nothing left to act on.
        engine::forget_code(made.session());
        engine::options_of(made.session()) = options;
        std::int32_t result = made.run("main").as_long();
        // Counted after the first run, not before it, so that blocks which stay for later runs,
        // such as code made on the first call, belong to the baseline.
        const std::size_t live = live_blocks(made.session());
        // Addresses from an earlier run with other options would not be comparable.
        stack_places.clear();
        // Calls noteStack and `main` four times, which records four addresses.
        made.run("again");
        // The first two addresses are passed over and the other two must be equal. If each step of
        // the loop in `again` left a native frame behind, the fourth call would come from deeper
        // in the stack than the third.
        EXPECT_EQ(std::set(stack_places.begin() + 2, stack_places.end()).size(), 1u)
            << "steps leave frames behind";
        forgets_code = true;
        // The sum of four calls of `main`, with all code forgotten before each of them while
        // `again` is in the middle of its loop.
        EXPECT_EQ(made.run("again").as_long(), 4 * result);
        forgets_code = false;
        // Runs `main` once more after the code was forgotten, so that the count below is taken in
        // the same situation as the baseline: 896 from the program with texts, for example, must
        // come back without a block more or less.
        EXPECT_EQ(made.run("main").as_long(), result);
        EXPECT_EQ(live_blocks(made.session()), live);
        EXPECT_EQ(made.status, status::ok);
        // Nothing may be left of the calls, including those that ended by an error caught further
        // up: no operand on the expression stack and no open nesting level.
        EXPECT_EQ(made.session()->expr_stack_top, made.session()->expr_stack_base);
        EXPECT_EQ(made.session()->nesting_depth, 0);
        return result;
    }
    // Opcode names are narrowed character by character for the failure message.
    static std::string name_of(std::int32_t opcode) {
        std::u16string_view name = rt_pcode_name_index(static_cast<std::uint32_t>(opcode));
        return {name.begin(), name.end()};
    }
};

// Each program runs once with the default options, once in the exact loop, and once more for each
// different opcode it uses. The text program shows how an error would grow: in each of 4 passes a
// length L becomes 2 * (L + L + 2), so 1 leads to 8, 36, 148 and 596. The fourth item is the
// quoted text of length 148 + 2 = 150, which doubled gives 300, and 596 + 300 = 896.
TEST_F(Loops, GiveTheSameResults) {
    // The program with objects checks overridden methods in the same way. Pass i deposits 7 in a
    // savings object, whose fee is the last digit of i, and 9 in a plain account, whose fee is 1.
    // With 3 for the length of "Ada" that is i + 7 - i mod 10 + 8 + 3: 18 for each of the first 10
    // passes and 28 for the next 10, 460 in all.
    for (const program& each : programs) {
        SCOPED_TRACE(each.about);
        // The program's own declarations have to come last. They may open a class, and a function
        // line after that would become a method of the class.
        code_program made(
            "  function main -() long\n  function again -() long\n"
            "  function noteStack noteStackForTests() void\n" +
            std::string(each.declarations));
        // A set, because an opcode that occurs many times needs one run by its handler. Opcodes
        // found just in `again` are not collected.
        std::set<std::int32_t> used;
        for (const function& part : each.functions)
            for (std::uint16_t opcode : made.define(part.name, part.variables, part.code))
                used.insert(opcode);
        // The condition is at the end of the loop: i is raised first and compared with 4 after
        // that, so the body runs for i = 0 to 3. The result of noteStack is dropped by
        // lvalue_expr.
        made.define("again", "long i, long sum", R"(
            next: call noteStack / lvalue_expr / push_local_var_lv sum / call main / addassign_long 0 0
                  push_local_var_lv i / incr_long 0 0 / push_local_var i / push_const_long 4 / lt_long / jumptrue next
                  push_local_var sum / store_return_val 1 / return)");
        EXPECT_EQ(run(made, {}), each.result);
        // With -1 no single opcode is picked out; the flag sends the whole program through the
        // exact loop.
        EXPECT_EQ(run(made, {-1, true}), each.result) << "in the exact loop";
        // Here one opcode is taken out of the translation and run by its handler, between
        // neighbours that stay translated. A difference in how the two leave the operand stack
        // then shows up under the name of that opcode.
        for (std::int32_t opcode : used)
            EXPECT_EQ(run(made, {opcode, false}), each.result) << name_of(opcode) << " by its handler";
    }
}

// A pending stop is heeded after the first instruction, not before it. The empty routine therefore
// ends with the status of the stop, while in `main` the halt is that first instruction and still
// takes effect.
TEST(Routines, HaveOneInstructionWhileAStopIsPending) {
    code_program program("  function main -() long\n  function empty -() void\n");
    program.define("main", "", "halt 1 / return");
    program.define("empty", "", "");
    program.session()->stop_requested = 1;
    program.run("empty");
    EXPECT_EQ(program.status, status::stopping);
    program.run("main");
    EXPECT_EQ(program.status, status::unwound);
    // Set by `halt 1`, so it proves that the instruction was executed; other tests here use the
    // flag to prove the opposite.
    EXPECT_TRUE(program.session()->close_event_ran);
}

// A routine that runs while a stop is pending needs the room, too, since its first instruction is executed.
TEST(Routines, DoNotBeginWithoutRoomForTheirOperands) {
    code_program program("  function main -() long\n");
    std::string pushes;
    // None of the pushed values is taken off again, so the routine needs room for 500 operands,
    // although the halt in front of them would end it before the first push.
    for (int i = 0; i < 500; ++i) pushes += "push_const_long 1 / ";
    program.define("main", "", "halt 1 / " + pushes + "return");
    COB_THIS* session = program.session();
    // With the usual limit there is plenty of room, so the failures below come from the lowered
    // limit alone.
    ASSERT_TRUE(objmgr::has_room(session, 1000));
    for (std::uint32_t stops : {0, 1}) {
        session->stop_requested = stops;
        // Leaves 400 slots, fewer than the 500 the routine needs. The old limit is put back right
        // after the run, before anything is checked.
        expr_stack_slot* limit = std::exchange(session->expr_stack_limit, session->expr_stack_top + 400);
        program.run("main");
        session->expr_stack_limit = limit;
        EXPECT_EQ(program.status, status::unwound);
        // The halt was not reached: the room is checked before the first instruction, in both
        // rounds.
        EXPECT_FALSE(session->close_event_ran);
        // The error is raised when no stop is pending. With one pending the routine is unwound as
        // well, but without this error.
        EXPECT_EQ(program.raised(20608), !stops);
    }
}

// Replaces a constant in a finished routine by another from the same pool. The code was assembled
// with 1.5; a result of 2.5 shows that the operand is looked up in the routine's pool when it
// runs.
TEST(Routines, FindConstantsInTheirOwnPool) {
    code_session session;
    ob_routine* routine = session.assemble("", "push_const_double 1.5 / store_return_val 1");
    const double own = 2.5;
    std::uint32_t place = ob_add_const_data(session, routine->pool, &own, conpool_value64, 1, sizeof own);
    // The operand follows the opcode, which takes one 16-bit unit. The place has 32 bits and fills
    // the next two units; copying bytes avoids a write through a pointer of the wrong type or
    // alignment.
    std::memcpy(const_cast<std::uint16_t*>(routine->pcode->code) + 1, &place, sizeof place);
    // Normal and debug runs must both read the changed operand.
    for (run_mode mode : {mode_run, mode_debug}) {
        session->run_mode = mode;
        EXPECT_EQ(session.session.text(session.run(routine)), "double 2.5");
    }
}

// Returns what the session traces in these categories during the work.
std::u16string trace_of(COB_THIS* session, std::initializer_list<std::uint32_t> categories,
                        const std::function<void()>& work) {
    // The callback gets the address of this string and appends each message with a line break, so
    // the string must outlive the trace context, which is destroyed before the return.
    std::u16string written;
    shr_trace_context* trace = shr_trace_context_create_callback(
        [](const char16_t* text, void* all) { static_cast<std::u16string*>(all)->append(text) += u"\n"; },
        &written);
    for (std::uint32_t each : categories) shr_trace_category_enable(trace, each);
    // The session's usual trace is set aside during the work and put back before the temporary
    // context is destroyed, so the session never keeps a pointer to a destroyed one.
    shr_trace_context* usual = std::exchange(session->trace, trace);
    work();
    session->trace = usual;
    shr_trace_context_destroy(trace);
    return written;
}

TEST(Routines, ThatEndWithoutAnErrorSaySoInTheTrace) {
    code_program program("  function main -() long\n  function reads -() long\n");
    // The reference 999 makes `dot` end the routine. No error is raised, so the trace is the one
    // place that tells why the program stopped.
    program.define("reads", "", "new w_main / push_const_ref 999 / dot 0 / store_return_val 1 / return");
    program.define("main", "", "call reads / halt 1 / return");
    std::u16string written = trace_of(program.session(), {30}, [&] { program.run("main"); });
    EXPECT_EQ(program.status, status::unwound);
    // `main` is unwound together with `reads`; had it gone on after the call, `halt 1` would have
    // set this flag.
    EXPECT_FALSE(program.session()->close_event_ran);
    // Number 0 means that no error was stored for the program.
    EXPECT_EQ(program.take_error().number, 0);
    EXPECT_NE(written.find(u"SM_DOT ends the routine without an error"), written.npos);
}

TEST(Routines, TellTheirLinesAndCallsToATrace) {
    code_program program("  function inner -() void\n  event fired() void\n");
    program.define("inner", "", "7: push_const_int 3 / pop / return");
    program.define("+fired", "", "4: call inner / pop / 5: return");
    // The event is looked up by name in the class, so the target has a class handle and no
    // instance.
    const rt_call_target target{class_handle(program.group->id, program.class_id), nullptr, target_class, 0};
    // Runs the event with a fresh trace for each set of categories, so messages of one check don't
    // reach the next.
    auto traced = [&](std::initializer_list<std::uint32_t> categories) {
        return value_texts::narrow(trace_of(program.session(), categories, [&] {
            rtRoutineExecByName(program.session(), u"fired", &target, nullptr, 0, 1, 0);
        }));
    };
    EXPECT_EQ(traced({31}),
              "Executing instruction at line 4\nExecuting instruction at line 7\n"
              "Executing instruction at line 5\n");
    // This category reports single instructions, each with its position in the routine, its name,
    // its operand and its line.
    EXPECT_NE(traced({34}).find("Executing pcode #0 (SM_PUSH_CONST_INT 3) at\tline 7"), std::string::npos);
    // With category 30 alone the event isn't announced, so the first message is about the function
    // it calls.
    EXPECT_TRUE(traced({30}).starts_with("Executing class function INNER"));
    // Category 33 adds the events, and the outer routine now comes first.
    EXPECT_TRUE(traced({30, 33}).starts_with("Executing event FIRED"));
}

}  // namespace
