#include <random>
#include <vector>

#include "randomprograms.h"

namespace random_programs {

namespace {

class sums_writer {
  public:
    explicit sums_writer(unsigned seed) : random_(seed) {}

    program written() {
        std::string fields, steps, results;
        for (int i = 0; i < variables; ++i) {
            const std::string name = "d" + std::to_string(i), list = "list" + std::to_string(i);
            const std::string type = one_of({"decimal", "decimal{0}", "decimal{2}", "decimal{2}",
                                             "decimal{4}", "decimal{7}", "decimal{15}", "decimal{18}"});
            fields += type + " " + name + " = " + constant() + ", " + list + "[3]\n";
            results += "seen += String(" + name + ") + ' ' + String(" + list + "[2]) + ' '\n";
        }
        for (int i = 0; i < 12; ++i) steps += statement();
        return {
            "global type random from nonvisualobject\nend type\n"
            "public function string run ()\nstring seen\nlong n, i, last = 40\n" +
                fields + "for i = 1 to last\ntry\n" + steps +
                "catch (runtimeerror failed)\nseen += 'x'\nend try\nif Mod(i, 8) = 0 then\n" + results +
                "end if\nend for\nreturn seen + String(n)\nend function\n",
            false};
    }

  private:
    static constexpr int variables = 6;

    std::string one_of(const std::vector<std::string>& all) { return all[random_() % all.size()]; }
    std::string number() { return std::to_string(random_() % variables); }
    std::string place() { return random_() % 4 ? "d" + number() : "list" + number() + "[Mod(i, 3) + 1]"; }
    std::string constant() {
        return one_of({"0", "1", "0.005", "0.5", "1.19", "19.99", "-0.015", "-7.5", "1000000", "0.0000001",
                       "99999999.995", "922337203685477.58", "9223372036854775807", "3.037000499971"});
    }
    std::string operand() { return random_() % 3 ? place() : one_of({constant(), constant(), "i", "n"}); }
    std::string value() {
        const std::string sum =
            operand() + one_of({" + ", " - ", " * ", " + ", " - ", " * ", " / "}) + operand();
        return one_of({operand(), sum, sum, sum, "(" + sum + ") * " + operand(), "Round(" + sum + ", 2)",
                       "Truncate(" + sum + ", 1)", "Min(" + operand() + ", " + operand() + ")"});
    }
    std::string statement() {
        const std::string sets = place() + one_of({" = ", " += ", " -= "}) + value() + "\n";
        if (random_() % 3) return sets;
        return "if " + operand() + one_of({" < ", " <= ", " = ", " <> ", " > ", " >= "}) + operand() +
               " then n += " + std::to_string(1 + random_() % 9) + "\n" + sets;
    }

    std::mt19937 random_;
};

}  // namespace

program make_sums(unsigned seed) { return sums_writer(seed).written(); }

}  // namespace random_programs
