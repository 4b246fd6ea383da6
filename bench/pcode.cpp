// Runs one of the programs of bench/programs, written in p-code, and prints its result. bench/compare runs it
// beside Lua.
//
//     bench_pcode PROGRAM [exact | OPCODE]      the exact loop alone, or one opcode left to its handler
#include "../runtime/engine/translation/translations.h"
#include "../tests/runtime/codeprogram.h"

namespace {

// One routine of a program as plain text, handed piece by piece to define in run. The types of its
// parameters and result stand in the declarations of the program under the same name, so a change
// of parameters has to be made in both places.
struct function {
    // A method carries its class in front, as account.fee and savings.fee, which keeps the two
    // fees apart; a plain function has its bare name. The call and invoke instructions refer to
    // the same names. In the methods program deposit invokes account.fee on its own object: a
    // deposit of 7 adds 7 - 1 = 6 where the fee of account answers, and 7 - 2 = 5 where that of
    // savings does.
    const char* name;
    // Parameters and locals in one list, the parameters first and in the order of the declaration.
    // In the exceptions program check is declared with one long, so of its two variables the
    // caller gives i, and e is a local. Several programs read a local before they set it, such as
    // s in intloop and total in exceptions, and so count on a long that starts at zero.
    const char* variables;
    // A slash or a line break parts the instructions, operands follow their opcode, and a word
    // with a colon is the target of a jump. Values are pushed before the operation that takes
    // them: fib pushes n and 2, and lt_long leaves the truth value that jumpfalse tests. An
    // assignment pushes its target first, by push_local_var_lv, set or index_lv, then the value,
    // and ends with an assign opcode.
    const char* code;
};
// A whole benchmark, whose result is one number. The loops are written to keep it within 32 bits:
// in intloop x stays below 65536, so x * 1103 + 12345 is at most 72297450 before the remainder is
// taken. In objects each slot of the ring gives its old price before it is replaced, so the last
// 64 prices are not added; the last digits of 1 to 4999936 make 499993 * 45 + 21 = 22499706.
struct program {
    // Compared with the first argument of the command line, whole and with its case. It has to be
    // unique, as main takes the first match.
    const char* name;
    // One line for each function, class and field, each ended by a line break. A function gives
    // the types of its parameters in parentheses and then its result; a class gives its ancestor
    // after the < sign. The lines after a class describe that class, and in each program here the
    // plain functions stand before the first class.
    const char* declarations;
    // The list may not be empty, and main has to stay at its end when a function is added, because
    // run takes the entry from back().
    std::vector<function> functions;  // the last one is run
};

// Numbers to check a change against: fib gives 9227465 for 35, and sieve finds the 9592 primes up
// to 100000, the same in each of its 120 rounds. In exceptions each even number adds 1 + 1 = 2,
// and each odd one throws its last digit past the addition in work, which makes 1000000 * 2 +
// 200000 * 25 = 7000000. In sbuild the first round joins 100 words and their commas to 577
// characters and adds 7; eight rounds add 40, so 50000 rounds add 250000.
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
    // Savings inherits deposit and has a fee of its own.
    {"methods",
     "  function main -() long\n"
     "class account < nonvisualobject\n  field balance long\n  field deposits long\n"
     "  function fee -(long) long\n  function deposit -(long) void\n"
     "class savings < account\n  function fee -(long) long\n",
     {{"account.fee", "long amount", "push_const_long 1 / store_return_val 1 / return"},
      {"savings.fee", "long amount", "push_const_long 2 / store_return_val 1 / return"},
      {"account.deposit", "long amount", R"(
               push_this / set account.balance / push_this / get account.balance / push_local_var amount / add_long
                   push_this / push_local_var amount / invoke account.fee / sub_long / assign_long 2
               push_this / set account.deposits / push_this / get account.deposits / push_const_long 1 / add_long
                   assign_long 2
               push_this / get account.balance / push_const_long 1000000 / gt_long / jumpfalse done
               push_this / set account.balance / push_this / get account.balance / push_const_long 1000000 / sub_long
                   assign_long 2
        done:  store_return_val 0 / return)"},
      {"main", "account a, account b, long i", R"(
               push_local_var_lv a / new account / assign_obinst 0
               push_local_var_lv b / new savings / assign_obinst 0
               push_local_var_lv i / push_const_long 1 / assign_long 0
        loop:  push_local_var i / push_const_long 3000000 / le_long / jumpfalse done
               push_local_var a / push_local_var i / push_const_long 100 / mod_long / invoke account.deposit
                   lvalue_expr
               push_local_var b / push_const_long 7 / invoke account.deposit / lvalue_expr
               push_local_var_lv i / incr_long 0 0 / jump loop
        done:  push_local_var a / get account.balance / push_local_var b / get account.balance / add_long
               push_local_var a / get account.deposits / add_long / push_local_var b / get account.deposits / add_long
               store_return_val 1 / return)"}}},
    {"floatloop",
     "  function main -() long\n",
     {{"main",
       "long total, long px, long py, long k, double x, double y, double ci, double cr, double zr, double "
       "zi, "
       "double t",
       R"(
        row:   push_local_var py / push_const_long 800 / lt_long / jumpfalse done
               push_local_var_lv ci / push_const_double 2 / push_local_var_double y / mult_double / push_const_double 800
                   div_double / push_const_double 1 / sub_double / assign_double 0
               push_local_var_lv px / push_const_long 0 / assign_long 0
               push_local_var_lv x / push_const_double 0 / assign_double 0
        point: push_local_var px / push_const_long 800 / lt_long / jumpfalse nextrow
               push_local_var_lv cr / push_const_double 3 / push_local_var_double x / mult_double / push_const_double 800
                   div_double / push_const_double 2 / sub_double / assign_double 0
               push_local_var_lv zr / push_const_double 0 / assign_double 0
               push_local_var_lv zi / push_const_double 0 / assign_double 0
               push_local_var_lv k / push_const_long 0 / assign_long 0
        step:  push_local_var k / push_const_long 100 / lt_long / jumpfalse next
               push_local_var_double zr / push_local_var_double zr / mult_double / push_local_var_double zi
                   push_local_var_double zi / mult_double / add_double / push_const_double 4 / le_double / jumpfalse next
               push_local_var_lv t / push_local_var_double zr / push_local_var_double zr / mult_double
                   push_local_var_double zi / push_local_var_double zi / mult_double / sub_double
                   push_local_var_double cr / add_double / assign_double 0
               push_local_var_lv zi / push_const_double 2 / push_local_var_double zr / mult_double
                   push_local_var_double zi / mult_double / push_local_var_double ci / add_double / assign_double 0
               push_local_var_lv zr / push_local_var_double t / assign_double 0
               push_local_var_lv k / incr_long 0 0 / jump step
        next:  push_local_var_lv total / push_local_var k / addassign_long 0 0
               push_local_var_lv x / push_local_var_double x / push_const_double 1 / add_double / assign_double 0
               push_local_var_lv px / incr_long 0 0 / jump point
        nextrow: push_local_var_lv y / push_local_var_double y / push_const_double 1 / add_double / assign_double 0
               push_local_var_lv py / incr_long 0 0 / jump row
        done:  push_local_var total / store_return_val 1 / return)"}}},
    {"exceptions",
     "  function check -(long) long\n  function work -(long) long\n  function main -() long\n"
     "class failure < runtimeerror\n  field code long\n",
     {{"check", "long i, failure e", R"(
               push_local_var i / push_const_long 2 / mod_long / push_const_long 0 / eq_long / jumpfalse fail
               push_const_long 1 / store_return_val 1 / return
        fail:  push_local_var_lv e / new failure / assign_obinst 0
               push_local_var e / set failure.code / push_local_var i / push_const_long 10 / mod_long / assign_long 2
               push_local_var e / throw_exception / return)"},
      {"work", "long i",
       "push_local_var i / call check / push_const_long 1 / add_long / store_return_val 1 / return"},
      {"main", "long total, long i, failure e", R"(
               push_local_var_lv i / push_const_long 1 / assign_long 0
        loop:  push_local_var i / push_const_long 2000000 / le_long / jumpfalse done
               push_try catch finally
               push_local_var_lv total / push_local_var i / call work / addassign_long 0 0 / jump finally
        catch: push_local_var_rp e / catch_exception / jumpfalse finally
               push_local_var_lv total / push_local_var e / get failure.code / addassign_long 0 0
        finally: pop_try / push_local_var_lv i / incr_long 0 0 / jump loop
        done:  push_local_var total / store_return_val 1 / return)"}}},
    {"strings",
     "  function main -() long\n",
     {{"main", "string[] words, string s, string part, long r, long j, long p, long q, long total", R"(
               push_local_var words / push_const_long 1 / calc_unbounded_array_bound / index_lv
                   push_const_string "alpha" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 2 / calc_unbounded_array_bound / index_lv
                   push_const_string "beta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 3 / calc_unbounded_array_bound / index_lv
                   push_const_string "gamma" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 4 / calc_unbounded_array_bound / index_lv
                   push_const_string "delta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 5 / calc_unbounded_array_bound / index_lv
                   push_const_string "epsilon" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 6 / calc_unbounded_array_bound / index_lv
                   push_const_string "zeta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 7 / calc_unbounded_array_bound / index_lv
                   push_const_string "eta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 8 / calc_unbounded_array_bound / index_lv
                   push_const_string "theta" / copy_const_string 1 / assign_string 0
               push_local_var_lv r / push_const_long 1 / assign_long 0
        round: push_local_var r / push_const_long 50000 / le_long / jumpfalse done
               push_local_var_lv s / push_const_string "" / copy_const_string 1 / assign_string 0
               push_local_var_lv j / push_const_long 1 / assign_long 0
        build: push_local_var j / push_const_long 100 / le_long / jumpfalse find
               push_local_var_lv s / push_local_var s
                   push_local_var words / push_local_var r / push_local_var j / add_long / push_const_long 8 / mod_long
                   push_const_long 1 / add_long / calc_unbounded_array_bound / index_err_chk / cat_string / pop_pop
                   push_const_string "," / cat_string / pop_free / assign_string 0
               push_local_var_lv j / incr_long 0 0 / jump build
        find:  push_local_var_lv p / push_local_var s / push_const_string "delta" / system pos.2 / assign_long 0
        next:  push_local_var p / push_const_long 0 / gt_long / jumpfalse end
               push_local_var_lv total / push_local_var p / push_const_long 10 / mod_long / addassign_long 0 0
               push_local_var_lv q / push_local_var s / push_const_string "," / push_local_var p / system pos.3
                   assign_long 0
               push_local_var s / push_local_var p / push_local_var q / push_local_var p / sub_long / system mid.3
                   upper 1 / push_const_string "DELTA" / eq_string 0 1 / jumpfalse more
               push_local_var_lv total / incr_long 0 0
        more:  push_local_var_lv p / push_local_var s / push_const_string "delta" / push_local_var q / system pos.3
                   assign_long 0 / jump next
        end:   push_local_var_lv total / push_local_var s / len_string 0 / push_const_long 10 / mod_long
                   addassign_long 0 0
               push_local_var_lv r / incr_long 0 0 / jump round
        done:  push_local_var total / store_return_val 1 / return)"}}},
    {"sbuild",
     "  function main -() long\n",
     {{"main", "string[] words, string s, string part, long r, long j, long p, long q, long total", R"(
               push_local_var words / push_const_long 1 / calc_unbounded_array_bound / index_lv
                   push_const_string "alpha" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 2 / calc_unbounded_array_bound / index_lv
                   push_const_string "beta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 3 / calc_unbounded_array_bound / index_lv
                   push_const_string "gamma" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 4 / calc_unbounded_array_bound / index_lv
                   push_const_string "delta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 5 / calc_unbounded_array_bound / index_lv
                   push_const_string "epsilon" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 6 / calc_unbounded_array_bound / index_lv
                   push_const_string "zeta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 7 / calc_unbounded_array_bound / index_lv
                   push_const_string "eta" / copy_const_string 1 / assign_string 0
               push_local_var words / push_const_long 8 / calc_unbounded_array_bound / index_lv
                   push_const_string "theta" / copy_const_string 1 / assign_string 0
               push_local_var_lv r / push_const_long 1 / assign_long 0
        round: push_local_var r / push_const_long 50000 / le_long / jumpfalse done
               push_local_var_lv s / push_const_string "" / copy_const_string 1 / assign_string 0
               push_local_var_lv j / push_const_long 1 / assign_long 0
        build: push_local_var j / push_const_long 100 / le_long / jumpfalse end
               push_local_var_lv s / push_local_var s
                   push_local_var words / push_local_var r / push_local_var j / add_long / push_const_long 8 / mod_long
                   push_const_long 1 / add_long / calc_unbounded_array_bound / index_err_chk / cat_string / pop_pop
                   push_const_string "," / cat_string / pop_free / assign_string 0
               push_local_var_lv j / incr_long 0 0 / jump build
        find:  push_local_var_lv p / push_local_var s / push_const_string "delta" / system pos.2 / assign_long 0
        next:  push_local_var p / push_const_long 0 / gt_long / jumpfalse end
               push_local_var_lv total / push_local_var p / push_const_long 10 / mod_long / addassign_long 0 0
               push_local_var_lv q / push_local_var s / push_const_string "," / push_local_var p / system pos.3
                   assign_long 0
               push_local_var s / push_local_var p / push_local_var q / push_local_var p / sub_long / system mid.3
                   upper 1 / push_const_string "DELTA" / eq_string 0 1 / jumpfalse more
               push_local_var_lv total / incr_long 0 0
        more:  push_local_var_lv p / push_local_var s / push_const_string "delta" / push_local_var q / system pos.3
                   assign_long 0 / jump next
        end:   push_local_var_lv total / push_local_var s / len_string 0 / push_const_long 10 / mod_long
                   addassign_long 0 0
               push_local_var_lv r / incr_long 0 0 / jump round
        done:  push_local_var total / store_return_val 1 / return)"}}},
    {"syscalls", "  function main -() long\n", {{"main", "string s, long r, long total", R"(
               push_local_var_lv s / push_const_string "alpha" / copy_const_string 1 / assign_string 0
        next:  push_local_var r / push_const_long 20000000 / lt_long / jumpfalse end
               push_local_var_lv total / push_local_var s / system anyarabic.1 / assign_long 0
               push_local_var_lv r / incr_long 0 0 / jump next
        end: push_local_var total / store_return_val 1 / return)"}}},
    {"objects",
     "  function make -(long, long) nonvisualobject\n  function main -() long\n"
     "class item < nonvisualobject\n  field id long\n  field price long\n  field open boolean\n",
     {{"make", "long id, long price, item o", R"(
               push_local_var_lv o / new item / assign_obinst 0
               push_local_var o / set item.id / push_local_var id / assign_long 2
               push_local_var o / set item.price / push_local_var price / assign_long 2
               push_local_var o / set item.open / push_const_bool 1 / assign_int 2
               push_local_var o / store_return_val 1 / return)"},
      {"main", "item[] ring, long i, long k, long total", R"(
               push_local_var_lv i / push_const_long 1 / assign_long 0
        fill:  push_local_var i / push_const_long 64 / le_long / jumpfalse start
               push_local_var ring / push_local_var i / calc_unbounded_array_bound / index_lv
                   push_local_var i / push_const_long 0 / call make / assign_obinst 0
               push_local_var_lv i / incr_long 0 0 / jump fill
        start: push_local_var_lv i / push_const_long 1 / assign_long 0
        loop:  push_local_var i / push_const_long 5000000 / le_long / jumpfalse done
               push_local_var_lv k / push_local_var i / push_const_long 64 / mod_long / push_const_long 1 / add_long
                   assign_long 0
               push_local_var_lv total / push_local_var ring / push_local_var k / calc_unbounded_array_bound
                   index_err_chk / get item.price / addassign_long 0 0
               push_local_var ring / push_local_var k / calc_unbounded_array_bound / index_lv
                   push_local_var i / push_local_var i / push_const_long 10 / mod_long / call make / assign_obinst 0
               push_local_var_lv i / incr_long 0 0 / jump loop
        done:  push_local_var total / store_return_val 1 / return)"}}},
};

// Builds the chosen program in a session of its own, sets how its p-code is carried out, runs it
// and prints the number it returns. The return value becomes the exit status of the process: 0
// when the run ended with status ok and no check failed, otherwise 1. The option may be null, and
// then only_exact is off and by_handler stays as the session has it.
int run(const program& chosen, const char* option) {
    // Owns the session that the rest of the function works on, so it has to live as long as the
    // options reference taken from it below.
    code_program made(chosen.declarations);
    // The declarations are in place since the constructor, so a body can name a function that is
    // defined later, or itself, as fib does. All bodies are defined before the run, because main
    // calls into the others.
    for (const function& each : chosen.functions) made.define(each.name, each.variables, each.code);
    // A reference and not a copy, so that the assignments below reach the options of this session.
    // They have to come before made.run, which carries the program out.
    engine::translation_options& options = engine::options_of(made.session());
    // The null test comes first, because a string_view cannot be made from a null pointer. The
    // flag is written either way: true for exact, false for the name of an opcode or for no
    // option.
    options.only_exact = option && std::string_view(option) == "exact";
    // The null test stands in the loop condition, so without an option no name is looked up. With
    // exact the search still goes through the table, and finds nothing unless an opcode has that
    // name. It does not stop at a hit, so if two opcodes shared a name, the one with the higher
    // index would stay.
    for (std::uint32_t i = 0; option && i < opcode_count; ++i) {
        // The table holds names of 16-bit characters while the option is made of char. The copy
        // below turns them over one by one, which keeps the text for ASCII names such as add_long.
        std::u16string_view name = rt_pcode_name_index(i);
        // The first three characters of a table name are left out, so the option is given without
        // them: add_long matches the name that has add_long from its fourth character on. The
        // whole rest has to be equal, with its case. This needs names of at least three
        // characters, as begin() + 3 would otherwise pass the end. An option that matches no
        // opcode leaves by_handler as it was.
        if (std::string(name.begin() + 3, name.end()) == option)
            options.by_handler = static_cast<std::int32_t>(i);
    }
    // The program runs while the arguments of printf are worked out, so its number appears when
    // the run has ended, and the status tested below is the one this run left. The result is read
    // as a long, which is what main is declared to return in each program.
    std::printf("%d\n", made.run(chosen.functions.back().name).as_long());
    // Both are asked because code_program comes from the tests. GoogleTest records a check that
    // fails outside a test but does not end the process for it, so such a failure would otherwise
    // pass unseen. The number is printed in either case, so a caller has to look at the exit
    // status before it uses the number.
    return made.status != status::ok || testing::Test::HasFailure();
}

}  // namespace

// Comes before the arguments are read, since it takes the flags of GoogleTest out of argv and
// lowers argc. After it argv[1] is the program and argv[2] the option, even if such a flag stood
// before them.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    // The first program whose name equals argv[1] ends main with the result of run. The count is
    // tested first, as argv[1] is null when no argument is given. The arguments fib add_long reach
    // run with the option add_long, and fib alone reaches it with null.
    for (const program& each : programs)
        if (argc > 1 && std::string_view(argv[1]) == each.name)
            return run(each, argc > 2 ? argv[2] : nullptr);
    // Reached without an argument or with a name that no program has. The text goes to stderr, so
    // that a caller who reads the result from stdout does not take it for a number.
    std::fprintf(stderr, "usage: bench_pcode PROGRAM [exact | OPCODE]\n");
    // Differs from the 0 and 1 of run, so a wrong call can be told from a failed run.
    return 2;
}
