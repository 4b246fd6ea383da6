// Random programs in Quillon do the same in both loops, and leave nothing behind in either.
#include <random>

#include "../../runtime/engine/translations.h"
#include "script.h"

namespace {

enum kind { whole, small, large, fraction, money, truth, text, object, kind_count };
constexpr const char* type_names[kind_count] = {"long",       "int",     "longlong", "double",
                                                "decimal{2}", "boolean", "string",   "cell"};

// Each kind has a variable in each sort of place, and a function on each level, which calls the lower ones.
class random_program {
  public:
    explicit random_program(std::uint32_t seed) : random_(seed) {}

    std::string make() {
        std::string source =
            "global type random from nonvisualobject\n" + each("$ f#, fs#[], fb#[3]\n") +
            "end type\nshared string log\nshared long made\n" + each("shared $ s#\n") +
            "public subroutine note (string what)\n if IsNull(what) then what = '?'\n"
            " log += what + ' '\nend subroutine\n"
            "public function cell fresh ()\n cell c\n c = create cell\n made++\n"
            " if Mod(made, 2) = 0 then c = create noisy\n c.f0 = made\n return c\nend function\n";
        for (level_ = 0; level_ < 3; ++level_)
            for (int result = 0; result < kind_count; ++result) source += function(static_cast<kind>(result));
        return source + "public function string run ()\n" + each(" $ l#\n") +
               " l7 = fresh()\n f7 = fresh()\n" +
               each(
                   " fs#[3] = l#\n try\n call2_#(l0, l6, l7, l0, l3, l6, l7)\n call2_#(f0, f6, f7, f0, s3, "
                   "fs6[2], s7)\n"
                   " catch (runtimeerror e)\n note(String(e.number))\n end try\n"
                   " note(String(f0) + String(s0) + String(f4))\n note(f6)\n note(s6)\n note(l6)\n") +
               " string all = log\n log = ''\n return all\nend function\n" +
               "type cell from nonvisualobject\n" + each("$ f#\n") +
               "end type\ntype noisy from cell\nend type\n" +
               "on noisy.destroy\n log += 'end '\n s0 = 1\n s6 = 'e'\nend on\n";
    }

  private:
    std::uint32_t below(std::uint32_t limit) { return random_() % limit; }
    std::string one_of(std::initializer_list<std::string> choices) {
        return choices.begin()[below(static_cast<std::uint32_t>(choices.size()))];
    }
    // $ is the type, # the kind.
    static std::string filled(std::string_view form, int of) {
        std::string made;
        for (char c : form)
            made += c == '$' ? type_names[of] : c == '#' ? std::to_string(of) : std::string(1, c);
        return made;
    }
    static std::string each(std::string_view form) {
        std::string made;
        for (int of = 0; of < kind_count; ++of) made += filled(form, of);
        return made;
    }

    std::string function(kind result) {
        std::string source = filled("public function $ call" + std::to_string(level_) +
                                        "_# (long p0, string p6, cell p7, ref long r0, ref double r3, "
                                        "ref string r6, ref cell r7)\n",
                                    result) +
                             each(" $ l#, ls#[], lb#[2, 2]\n") + " long i0, i1\n" + each(" ls#[3] = l#\n") +
                             " l7 = fresh()\n";
        for (int i = 0; i < 6; ++i) source += below(4) ? attempt(0) : statement(0);
        return source + " return " + value(result, 1) + "\nend function\n";
    }

    std::string subscript(int depth) {
        return below(3) ? one_of({"1", "2", "2", "i0 + 1"}) : "Mod(" + value(whole, depth + 2) + ", 2) + 2";
    }
    std::string place(kind of, int depth) {
        switch (below(10)) {
            case 0: return filled(one_of({"ls#[", "fs#[", "fb#["}), of) + subscript(depth) + "]";
            case 1: return filled("lb#[", of) + subscript(depth) + ", 1]";
            case 2: return filled(one_of({"l7.f#", "l7.f#", "f7.f#", "p7.f#", "r7.f#", "l7.f7.f#"}), of);
            case 3: return filled("f#", of);
            case 4: return filled("s#", of);
            case 5: return filled(of == whole || of == text || of == object ? "p#" : "l#", of);
            case 6:
                return filled(of == whole || of == fraction || of == text || of == object ? "r#" : "f#", of);
            default: return filled("l#", of);
        }
    }
    kind number() { return static_cast<kind>(below(money + 1)); }

    std::string call(kind result, int depth) {
        std::string made = filled("call" + std::to_string(below(level_)) + "_#(", result);
        for (kind of : {whole, text, object}) made += value(of, depth + 1) + ", ";
        for (kind of : {whole, fraction, text}) made += place(of, depth + 1) + ", ";
        return made + place(object, depth + 1) + ")";
    }

    std::string value(kind of, int depth) {
        if (depth < 3 && level_ && below(9) == 0) return call(of, depth);
        if (depth > 2 || below(3) == 0) return place(of, depth);
        auto part = [&](kind wanted) { return value(wanted, depth + 1); };
        if (of == object) return below(2) ? "fresh()" : place(object, depth);
        if (of == truth) return condition(depth);
        if (of == text) {
            switch (below(6)) {
                case 0: return one_of({"'a'", "''", "' Some more '"});
                case 1: return "String(" + part(number()) + ")";
                case 2: return one_of({"Upper(", "Trim("}) + part(text) + ")";
                case 3:
                    return one_of({"Left(", "Mid(", "Right("}) + join(part(text), ", ", whole, depth) + ")";
                default: return "(" + join(part(text), " + ", text, depth) + ")";
            }
        }
        switch (below(8)) {
            case 0: return of == fraction ? "25e-1" : of == money ? "1.25" : std::to_string(below(5));
            case 1: return one_of({"Abs(", "-("}) + part(of) + ")";
            case 2: return one_of({"Mod(", "Max("}) + join(part(of), ", ", of, depth) + ")";
            case 3:
                return below(2) ? "Len(" + part(text) + ")"
                                : "Pos(" + join(part(text), ", ", text, depth) + ")";
            default: {
                std::string left = part(of);
                return "(" +
                       join(left, one_of({" + ", " + ", " - ", " * ", " / "}), below(3) ? of : number(),
                            depth) +
                       ")";
            }
        }
    }
    std::string join(const std::string& left, const std::string& between, kind right, int depth) {
        return left + between + value(right, depth + 1);
    }
    std::string condition(int depth) {
        auto of = static_cast<kind>(below(kind_count));
        std::string left = value(of, depth + 1);
        if (below(5) == 0) return (of == object && below(2) ? "IsValid(" : "IsNull(") + left + ")";
        if (of == truth) return "(not " + join(left, one_of({" and ", " or "}), of, depth) + ")";
        return "(" + join(left, of == object ? " = " : one_of({" = ", " <> ", " < ", " >= "}), of, depth) +
               ")";
    }

    std::string attempt(int depth) {
        std::string made =
            " try\n" + statement(depth) + " catch (runtimeerror e)\n note('!' + String(e.number))\n";
        return made + (below(5) ? "" : " finally\n" + assignment()) + " end try\n";
    }
    std::string assignment() {
        auto of = static_cast<kind>(below(kind_count));
        std::string target = place(of, 0);
        bool changes = of != truth && of != object && below(3) == 0;
        std::string made = " " + target + (changes ? " += " : " = ");
        made += !changes && below(12) == 0                ? "null"
                : of == text && !changes && below(3) == 0 ? join(target, " + ", of, 0)
                                                          : value(of, 0);
        if (of == text) made += "\n if Len(" + target + ") > 60 then " + target + " = 'cut'";
        return made + "\n";
    }
    std::string statement(int depth) {
        switch (below(depth > 1 ? 7 : 10)) {
            case 0:
            case 1: return " note(String(" + value(below(2) ? text : number(), 0) + "))\n";
            case 2:
                return below(4) ? " " + place(number(), 0) + "++\n" : " destroy " + place(object, 0) + "\n";
            case 7: {
                std::string made = " if " + condition(0) + " then\n";
                return made + statement(depth + 1) + " else\n note('else')\n end if\n";
            }
            case 8:
            case 9: {
                std::string made = " for i" + std::to_string(depth) + " = 0 to 1\n" + attempt(depth + 1);
                return made + attempt(depth + 1) + " end for\n";
            }
            default: return assignment();
        }
    }

    std::mt19937 random_;
    std::uint32_t level_ = 0;
};

struct outcome {
    std::string log;
    std::size_t blocks;  // that the run has taken from the heap, and kept
};

// The second time round, the steps are linked.
outcome run(const script_program& program, const engine::translation_options& options) {
    script_run running(program);
    if (!running) return {};
    engine::options_of(running.session()) = options;
    std::size_t before =
        shr_subpool_stats(running.session()->heap, running.session()->value_subpool).live_blocks;
    std::string log = running.call("run");
    log += running.call("run");
    EXPECT_EQ(running.session()->expr_stack_top, running.session()->expr_stack_base);
    return {log, shr_subpool_stats(running.session()->heap, running.session()->value_subpool).live_blocks -
                     before};
}

TEST(RandomScripts, RunAlikeInBothLoops) {
    const char* wanted = std::getenv("OV_RANDOM_SCRIPTS");
    std::uint32_t count = wanted ? static_cast<std::uint32_t>(std::atoi(wanted)) : 20;
    for (std::uint32_t seed = getenv("FIRST") ? atoi(getenv("FIRST")) : 1; seed <= count && !HasFailure();
         ++seed) {
        temporary_folder folder;
        std::string source = random_program(seed).make();
        if (getenv("FILE")) source = read_file(getenv("FILE"));  // TEMP
        if (getenv("DUMP")) std::cout << source << std::flush; //TEMP
        write_file(folder.path() / "random.sru", source);
        script_program program(folder.path() / "random.sru");
        ASSERT_TRUE(program) << source;
        outcome exact = run(program, {-1, true}), translated = run(program, {});
        EXPECT_EQ(translated.log, exact.log) << "seed " << seed;
        EXPECT_EQ(translated.blocks, exact.blocks) << "seed " << seed;
        if (!HasFailure()) continue;
        std::cout << source;
        if (getenv("FILE") || getenv("FIRST")) return;  // TEMP
        for (std::int32_t opcode = 0; opcode < opcode_count; ++opcode)
            if (outcome other = run(program, {opcode, false});
                other.log == exact.log && other.blocks == exact.blocks)
                std::cout << "right with the handler of " << opcode << "\n";
    }
}

}  // namespace
