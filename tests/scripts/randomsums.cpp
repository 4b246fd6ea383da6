/*
 * Writes programs with a single function that repeats a dozen random assignments on a few number
 * variables and short arrays, and logs their values now and then. One flag chooses between
 * decimals alone and numbers of many types, and with it the constants, operators and functions in
 * the expressions. Small methods return pieces of text that larger ones join, all drawing from one
 * generator, so a seed stands for one program.
 */
#include <random>
#include <vector>

#include "randomprograms.h"

namespace random_programs {

namespace {

class sums_writer {
  public:
    explicit sums_writer(unsigned seed, bool has_all_types) : random_(seed), has_all_types_(has_all_types) {}

    program written() {
        std::string fields, steps, results;
        const std::string counter =
            has_all_types_ ? one_of({"long", "int", "uint", "byte", "longlong", "double"}) : "long";
        for (int i = 0; i < variables; ++i) {
            const std::string name = "d" + std::to_string(i), list = "list" + std::to_string(i);
            const std::string type = has_all_types_
                                         ? one_of({"int", "uint", "long", "long", "ulong", "longlong", "byte",
                                                   "real", "double", "decimal", "decimal{2}", "any"})
                                         : one_of({"decimal", "decimal{0}", "decimal{2}", "decimal{2}",
                                                   "decimal{4}", "decimal{7}", "decimal{15}", "decimal{18}"});
            // The constant is converted from a text, so one line serves all types, and the value
            // is fitted to the type when it is assigned.
            fields += type + " " + name + ", " + list + "[3]\n" + name + " = Dec('" + constant() + "')\n";
            if (type == "any") fields += list + " = {1, 2.5, 3e1}\n";
            results += "seen += String(" + name + ") + ' ' + String(" + list + "[2]) + ' '\n";
        }
        for (int i = 0; i < 12; ++i) steps += statement();
        // The try lies inside the loop: a failing statement skips the rest of its round, logs an
        // x, and the next round goes on. Values are logged after the try in rounds 8, 16, 24, 32
        // and 40.
        return {
            "global type random from nonvisualobject\nend type\n"
            "public function string run ()\nstring seen\nlong n, last = 40\n" +
                counter + " i\n" + fields + "for i = 1 to last\ntry\n" + steps +
                "catch (runtimeerror failed)\nseen += 'x'\nend try\nif Mod(i, 8) = 0 then\n" + results +
                "end if\nend for\nreturn seen + String(n)\nend function\n",
            false};
    }

  private:
    static constexpr int variables = 6;

    // The whole list is built before one entry is taken, so entries that are not chosen draw
    // random numbers too.
    std::string one_of(const std::vector<std::string>& all) { return all[random_() % all.size()]; }
    std::string number() { return std::to_string(random_() % variables); }
    // The subscript stays within the three items: i = 3 gives 1, i = 4 gives 2, i = 5 gives 3.
    std::string place() { return random_() % 4 ? "d" + number() : "list" + number() + "[Mod(i, 3) + 1]"; }
    std::string constant() {
        // 0.005 and 99999999.995 lie halfway between two values with two places, so decimal{2}
        // must round them.
        return one_of({"0", "1", "0.005", "0.5", "1.19", "19.99", "-0.015", "-7.5", "1000000", "0.0000001",
                       "99999999.995", "922337203685477.58", "9223372036854775807", "3.037000499971"});
    }
    std::string limit() {
        return one_of({"127", "255", "32767", "32768", "65535", "2147483647", "2147483648", "4294967295", "2",
                       "3", "9223372036854775807", "1e19", "7", "0.5"});
    }
    std::string operand() { return random_() % 3 ? place() : one_of({constant(), constant(), "i", "n"}); }
    std::string value() {
        // Drawn once, so all entries below that contain the sum use the same one.
        std::string sum = operand() + one_of({" + ", " - ", " * ", " + ", " - ", " * ", " / "}) + operand();
        if (has_all_types_)
            return one_of({place(), sum, sum, "(" + sum + ") * " + operand(), place() + " + " + limit(),
                           place() + " * " + limit(), limit() + " - " + place(),
                           "Mod(" + sum + ", " + limit() + ")", "-" + place(), "Int(" + sum + ")",
                           "Abs(" + place() + ")", "Long(" + sum + ")",
                           "Max(" + place() + ", " + place() + ")", place() + " ^ 2", "Integer(" + sum + ")",
                           "Round(" + sum + ", 2)", "Longlong(" + sum + ")", "Sign(" + place() + ")",
                           "Byte(" + sum + ")"});
        return one_of({operand(), sum, sum, sum, "(" + sum + ") * " + operand(), "Round(" + sum + ", 2)",
                       "Truncate(" + sum + ", 1)", "Min(" + operand() + ", " + operand() + ")"});
    }
    std::string statement() {
        const std::string to = place();
        const std::string sets = has_all_types_ && random_() % 6 == 0
                                     ? to + one_of({"++\n", "--\n"})
                                     : to + one_of({" = ", " += ", " -= "}) + value() + "\n";
        if (random_() % 3) return sets;
        // Only the addition to `n` depends on the comparison; the assignment follows in a line of
        // its own. `n` is returned at the end and so shows how the comparisons came out.
        return "if " + operand() + one_of({" < ", " <= ", " = ", " <> ", " > ", " >= "}) + operand() +
               " then n += " + std::to_string(1 + random_() % 9) + "\n" + sets;
    }

    std::mt19937 random_;
    bool has_all_types_;
};

}  // namespace

program make_sums(unsigned seed) { return sums_writer(seed, false).written(); }
program make_numbers(unsigned seed) { return sums_writer(seed, true).written(); }

}  // namespace random_programs
