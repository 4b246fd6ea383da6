// Random routines give the same results in the exact loop (engine/loop.h) and as translated code.
#include <random>

#include "../../runtime/engine/translation/translations.h"
#include "codeprogram.h"

namespace {

constexpr char variables[] =
    "long a, long b, long c, long d, double x, double y, long[] items, long i0, long i1, runtimeerror e";
constexpr char parameters[] = "long, long";

// Writes the statements of one function. Each loop has a counter of its own, so all end.
class random_function {
  public:
    random_function(std::uint32_t seed, std::vector<std::string> callees)
        : random_(seed), callees_(std::move(callees)) {}

    std::string make() {
        for (int i = 0; i < 6; ++i) statement(0);
        number(0);
        add("push_local_var a / push_local_var c / add_long / add_long / store_return_val 1 / return");
        return code_;
    }

  private:
    std::uint32_t below(std::uint32_t limit) { return random_() % limit; }
    template <std::size_t count>
    const char* one_of(const char* const (&choices)[count]) {
        return choices[below(count)];
    }
    void add(const std::string& text) { code_ += text + "\n"; }
    std::string label() { return "l" + std::to_string(labels_++); }

    const char* long_variable() { return one_of({"a", "b", "c", "d"}); }
    const char* double_variable() { return one_of({"x", "y"}); }

    void number(int depth) {
        switch (below(depth > 3 ? 2 : 8)) {
            case 0: add("push_const_long " + std::to_string(static_cast<int>(below(9)) - 2)); break;
            case 1: add(std::string("push_local_var ") + long_variable()); break;
            case 2:
                subscript(depth);
                add("calc_unbounded_array_bound / index_err_chk");
                break;
            case 3: call(depth); break;
            default:
                number(depth + 1);
                number(depth + 1);
                add(one_of({"add_long", "sub_long", "mult_long", "mod_long"}));
        }
    }
    void real(int depth) {
        if (depth > 3 || below(3) == 0) {
            add(below(2) ? std::string("push_local_var_double ") + double_variable()
                         : "push_const_double " + std::to_string(below(5)));
            return;
        }
        real(depth + 1);
        real(depth + 1);
        add(one_of({"add_double", "sub_double", "mult_double", "div_double"}));
    }
    void condition(int depth) {
        switch (below(depth > 2 ? 2 : 5)) {
            case 0:
                real(2);
                real(2);
                add(one_of({"lt_double", "ge_double", "eq_double"}));
                break;
            case 1:
            case 2:
                number(2);
                number(2);
                add(one_of({"lt_long", "le_long", "gt_long", "ge_long", "eq_long", "ne_long"}));
                break;
            case 3:
                condition(depth + 1);
                add("not");
                break;
            default:
                condition(depth + 1);
                condition(depth + 1);
                add(one_of({"and", "or"}));
        }
    }

    // Pushes the array and a subscript, which is mostly within the bounds.
    void subscript(int depth) {
        add("push_local_var items");
        if (below(4)) {
            add("push_const_long " + std::to_string(below(6)));
        } else {
            number(depth + 1);
            add("push_const_long 6 / mod_long");
        }
    }
    void call(int depth) {
        if (callees_.empty()) return add("push_const_long 3");
        number(depth + 1);
        number(depth + 1);
        add("call " + callees_[below(static_cast<std::uint32_t>(callees_.size()))]);
    }

    void statement(int depth) {
        switch (below(depth > 2 ? 6 : 11)) {
            case 0:
            case 1:
                add(std::string("push_local_var_lv ") + long_variable());
                number(0);
                add("assign_long 0");
                break;
            case 2:
                add(std::string("push_local_var_lv ") + double_variable());
                real(0);
                add("assign_double 0");
                break;
            case 3:
                subscript(1);
                add("calc_unbounded_array_bound / index_lv");
                number(1);
                add("assign_long 0");
                break;
            case 4:
                add(std::string("push_local_var_lv ") + long_variable());
                number(1);
                add("addassign_long 0 0");
                break;
            case 5: step(); break;
            case 6: choice(depth); break;
            case 7:
            case 8: attempt(depth); break;
            default: loop(depth);
        }
    }
    void step() {
        add(std::string("push_local_var_lv ") + long_variable());
        add(below(6) ? "incr_long 0 0" : "push_null long / assign_long 0");
    }
    void choice(int depth) {
        std::string otherwise = label(), end = label();
        condition(0);
        add("jumpfalse " + otherwise);
        statement(depth + 1);
        add("jump " + end);
        add(otherwise + ":");
        statement(depth + 1);
        add(end + ":");
    }
    void attempt(int depth) {
        std::string caught = label(), last = label(), finally = label(), end = label();
        bool has_finally = below(2);
        add("push_try " + caught + " " + last);
        statement(depth + 1);
        statement(depth + 1);
        if (below(4) == 0) {
            number(2);
            add("store_return_val 1");
            if (has_finally) add("gosub " + finally);
            add("pop_try / return");
        }
        add("jump " + last);
        add(caught + ": push_local_var_rp e / catch_exception / jumpfalse " + last);
        statement(depth + 1);
        add(last + ":");
        if (has_finally) add("gosub " + finally);
        add("pop_try / jump " + end);
        if (has_finally) {
            add(finally + ":");
            statement(depth + 1);
            add("return_sub");
        }
        add(end + ":");
    }
    void loop(int depth) {
        if (loops_ == 2) return step();
        std::string counter = "i" + std::to_string(loops_++), start = label(), end = label();
        add("push_local_var_lv " + counter + " / push_const_long 0 / assign_long 0");
        add(start + ": push_local_var " + counter + " / push_const_long 4 / lt_long / jumpfalse " + end);
        statement(depth + 1);
        statement(depth + 1);
        add("push_local_var_lv " + counter + " / incr_long 0 0 / jump " + start);
        add(end + ":");
        --loops_;
    }

    std::mt19937 random_;
    std::vector<std::string> callees_;
    std::string code_;
    int labels_ = 0, loops_ = 0;
};

class RandomCode : public testing::Test {
  protected:
    RandomCode() {
        for (const char* name : {"f", "g", "main"}) program.define(name, variables, "return");
    }
    std::string run(const engine::translation_options& options) {
        engine::forget_code(program.session());
        engine::options_of(program.session()) = options;
        // An unhandled error in the last run has requested a stop.
        program.session()->stop_requested = 0;
        value_record result = program.run("main", {3, 4});
        EXPECT_EQ(program.session()->expr_stack_top, program.session()->expr_stack_base);
        return (result.is_null() ? "null" : std::to_string(result.as_long())) + " of type " +
               std::to_string(result.type) + ", status " + std::to_string(program.status) +
               (program.session()->stop_requested ? ", after an error" : "");
    }

    code_program program{std::string("  function f -(") + parameters + ") long\n  function g -(" +
                         parameters + ") long\n  function main -(" + parameters + ") long\n"};
};

TEST_F(RandomCode, RunsAlikeInBothLoops) {
    for (std::uint32_t seed = 1; seed <= 2000 && !HasFailure(); ++seed) {
        std::string f = random_function(seed * 3, {}).make(), g = random_function(seed * 3 + 1, {"f"}).make(),
                    main = random_function(seed * 3 + 2, {"f", "g"}).make();
        program.redefine("f", f);
        program.redefine("g", g);
        program.redefine("main", main);
        const std::string exact = run({.only_exact = true});
        // Every second program never becomes machine code.
        const std::uint32_t rounds = seed % 2 ? engine::translation_options::never : 1 + seed % 3;
        if (run({.rounds = rounds}) == exact) continue;
        ADD_FAILURE() << "seed " << seed << "\nf:\n" << f << "g:\n" << g << "main:\n" << main;
        for (std::int32_t opcode = 0; opcode < opcode_count; ++opcode)
            if (run({.by_handler = opcode, .rounds = rounds}) == exact)
                std::cout << "right with the handler of " << opcode << "\n";
    }
}

}  // namespace
