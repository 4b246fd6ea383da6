// Statements on amounts and other numbers, each run for many pairs of values. Translated code, also as
// machine code, must give what the exact loop (engine/loop.h) gives.
#include <array>

#include "../../runtime/engine/translation/translations.h"
#include "script.h"

namespace {

// a, b, z and the field have 2 decimal places, p has 4, f 12, g 20, q any number; n and k are longs, w a
// longlong, d and e doubles, r is a real.
constexpr const char* statements[] = {"f = f * p",
                                      "z = f * a",
                                      "f += a",
                                      "f = a - f",
                                      "if f < a then z = f",
                                      "if f > 0.5 then f = 1",
                                      "n = f",
                                      "d = f",
                                      "z = Max(f, a)",
                                      "q = f * f",
                                      "q = Int(f)",
                                      "f = a / 7",
                                      "f = 1 / 3",
                                      "f = Round(f, 9) + n",
                                      "g = f",
                                      "g = a + f",
                                      "g = g * 2",
                                      "if g > a then z = g",
                                      "g = n",
                                      "d = g",
                                      "n = g * 3",
                                      "g = g / 3",
                                      "z = a + b",
                                      "z = a - b",
                                      "z = a * b",
                                      "z = a + p",
                                      "z = p - a",
                                      "z = 1 - p",
                                      "z = a * p",
                                      "z = a * 1.075",
                                      "z = a * n",
                                      "z = a - n",
                                      "z = n * k * 0.01",
                                      "q = a + p",
                                      "q = a - b",
                                      "q = a * p * p",
                                      "q = a + n",
                                      "q = Dec(n) + 0.5",
                                      "q = n - a",
                                      "q = a + 0.125",
                                      "z = n - p",
                                      "z += a",
                                      "z -= p",
                                      "z += a * 0.5",
                                      "z *= 1.5",
                                      "z = -a",
                                      "z = Abs(a - b)",
                                      "z = Max(a, b)",
                                      "z = Min(p, 100)",
                                      "z = a * (100 - n) / 100",
                                      "n = k / 7",
                                      "n = (n - k) / 2",
                                      "n = -k / 1000003",
                                      "z = a / 3",
                                      "z = a / 1.19",
                                      "p = p / 12",
                                      "z = a * p / 12",
                                      "p = a / 700",
                                      "if b <> 0 then z = a / b",
                                      "if b <> 0 then p = a * 100 / b",
                                      "if p <> 0 then z = a / p",
                                      "if n <> 0 then z = a / n",
                                      "if b <> 0 then z = a / b * 100",
                                      "if b <> 0 then z = a - p / b",
                                      "if n <> 0 then z = p / n * k",
                                      "if b <> 0 then d = a / b * 100",
                                      "if b <> 0 then z = 5 + a / b",
                                      "if b <> 0 then z += p / b",
                                      "z = a / 3 * 0.015",
                                      "z = a / 365 * n",
                                      "z = a * (1 + p / 100)",
                                      "q = a * (1 + p / 100)",
                                      "q = p / 100 / 12",
                                      "if a / 10 > b then z = a",
                                      "if b <> 0 then d = Int(a / b)",
                                      "if b <> 0 then z = Ceiling(a / b)",
                                      "if b <> 0 then n = a / b",
                                      "if a / 7 > 2.5 then z = 1",
                                      "if 0.5 >= a / 12 then z = 2",
                                      "if a / 3 < b then z = 3",
                                      "if a / 8 = p / 5 then z = 4",
                                      "if b <> 0 then q = a / b + p / b",
                                      "if p <> 0 then q = (a + b) / 100 / p",
                                      "z = a - a / 1.19",
                                      "z += a - a / 1.19",
                                      "z -= a / 1.5 - b",
                                      "p += (a - a / 1.07) * n",
                                      "d = a / 12 + b",
                                      "z = a / 8 - p",
                                      "p = a / 7 * b",
                                      "z = Truncate(a / 3 * 0.3, 2)",
                                      "if b <> 0 then q = a / b",
                                      "z = Round(a * p, 1)",
                                      "z = Round(a * p / 12, 2)",
                                      "z = Truncate(a * p, 2)",
                                      "z = Truncate(a / 7, 1)",
                                      "z = Round(a, 0)",
                                      "q = Round(p, 3)",
                                      "z = Int(a)",
                                      "z = Ceiling(p)",
                                      "q = Mod(a, 5)",
                                      "n = a",
                                      "w = a * 100",
                                      "z = w",
                                      "z = w * 0.01",
                                      "z = d",
                                      "d = a * 0.07",
                                      "d = a / 3",
                                      "d = a * e",
                                      "if a > b then z = a",
                                      "if a >= p then z = p",
                                      "if a < n then z = n",
                                      "if a = 5 then z = 1",
                                      "if a <= 0 then z = -a",
                                      "if a > 99.995 then z = a",
                                      "d = Int(e)",
                                      "d = Ceiling(e / 3)",
                                      "d = Mod(e / 3, 7)",
                                      "if k <> 0 then d = Mod(e / 3, k * 1e0)",
                                      "n = Int(e * 10)",
                                      "if k <> 0 then n = Int(n / k)",
                                      "w = w * 31 + n",
                                      "w = Mod(w, 1000003)",
                                      "w = Max(w, n)",
                                      "if k <> 0 then w = Mod(w, k)",
                                      "if w > k then w = -w",
                                      "w = Abs(w - k)",
                                      "z = n / 100",
                                      "q = n / 100",
                                      "q = k / 8",
                                      "q = n / 4 + a",
                                      "p = n / 25",
                                      "z = k / 8",
                                      "q = a / 10.0",
                                      "q = p / 100",
                                      "z = 10 + n / 10.0",
                                      "q = d",
                                      "q = e",
                                      "q = e / 7",
                                      "z = e * 1.19",
                                      "p = e / 3",
                                      "z = n",
                                      "p = a - 5",
                                      "if a < -6.5 then z = b",
                                      "if p = -2.5 then z = 1",
                                      "q = a * g",
                                      "if f <> 0 then q = g / f",
                                      "q = (1 + p / 100) ^ 12",
                                      "q = p ^ 2",
                                      "field += Round(a * p, 2)",
                                      "field = n / 100",
                                      "if b <> 0 then field = a / b",
                                      "if b <> 0 then field += a / b",
                                      "if b <> 0 then field -= p / b",
                                      "if b <> 0 then field *= a / b",
                                      "if b <> 0 then field += Min(a / b, 0.125)",
                                      "if b <> 0 then field -= Max(p, a / b)",
                                      "if b <> 0 then part.share += a / b",
                                      "if b <> 0 then part.exact += Min(a / b, p)",
                                      "if b <> 0 then parts[2].share = a * n / b",
                                      "if b <> 0 then shares[2] = a / b",
                                      "if b <> 0 then shares[2] += Max(a / b, p / b)",
                                      "if b <> 0 then z = Min(a / b, p)",
                                      "if b <> 0 then z += Min(2, p / b)",
                                      "if b <> 0 then q = Round(Max(a / b, p / b), 3)",
                                      "if b <> 0 then q = Min(a / b, 1)",
                                      "if b <> 0 then z = Min(a / b / 3, 2)",
                                      "z = a * n / 365 * p / 100",
                                      "z = a / 3 * 1.5 * p",
                                      "z = a / 3 * 0.3 / 4 - p",
                                      "if b <> 0 then z += a / b * p",
                                      "if b <> 0 then z = a / 7 / b",
                                      "if b <> 0 then p = a * 3 / b * p / 3",
                                      "z = Max(a / 3 * 0.3, 0.125)",
                                      "z = a * (1 + p / 1200)",
                                      "if b <> 0 then z = (1 - a / b) * 100",
                                      "if b <> 0 then z = (a - p / b) / 7 + n",
                                      "z = (a / 3 + 0.5) * 1.5 - a / 7",
                                      "z = Max(0, a - a / 7)",
                                      "field += a / 12 * n",
                                      "field = part.share / 3 * part.exact * 1.5",
                                      "part.share -= a / 7 * shares[2]",
                                      "q = Round(a / 9 * 1.5 * 3, 7)",
                                      "d = a / 3 * 0.3 * p",
                                      "all += String(a / 3 * p, \"0.00\")",
                                      "all += String(a / 3, \"#,##0.0\") + String(g / 3, \"000.000\")",
                                      "if b <> 0 then z = Max(b, p / b / 7)",
                                      "if Min(a / 7, p) > 2.5 then z = 1",
                                      "field = e",
                                      "field -= Max(a, b)",
                                      "r += Abs(e)",
                                      "r -= n",
                                      "r++",
                                      "z = r",
                                      "held = a\n            held = held + b",
                                      "held = p\n            if held > a then z = held",
                                      "held = f\n            q = held * a",
                                      "w = e",
                                      "d = w",
                                      "n = w",
                                      "if f <> 0 then f = f + b / f",
                                      "z = f * (f / 7)"};

std::string program() {
    std::string text =
                    "type portion from structure\ndecimal{2} share\ndecimal exact\nend type\n\n"
                    "global type numbers from nonvisualobject\ndecimal{2} field\nend type\n\n",
                calls;
    for (std::size_t i = 0; i < std::size(statements); ++i) {
        const std::string name = "f" + std::to_string(i);
        text += "public function string " + name + R"( ()
    decimal{2} a, b, z, amounts[] = {0, 0.01, 1, 2.5, 19.99, 100, 99.99, -0.05, -7, -1234.56, 1000000, 92233720368547.58}
    decimal{4} p, rates[] = {0.07, 1, 0.0835, 100, -2.5, 0, 33.3333, 12345.6789, 0.0001, 0.5, 0.005, 365}
    decimal{3} shares[]
    decimal{12} f
    decimal{20} g
    decimal q
    long n, k, i, j
    longlong w
    double d, e
    real r
    any held
    portion part, parts[2]
    string all
    for i = 1 to 12
        for j = 1 to 12
            a = amounts[i]
            b = amounts[j]
            p = rates[j]
            q = 0
            f = p / 7
            g = p / 9
            n = i * j - 20
            k = j - 4
            w = n * 5000000000
            e = a
            r = e
            field = a
            part.share = p
            part.exact = p
            parts[2] = part
            shares[2] = a
            )" + statements[i] +
                R"(
            all += String(z) + " " + String(p) + " " + String(q) + " " + String(f) + " " + String(g) + " " + String(n) + " " + String(w) + " " + String(d) + " " + String(field) + " " + String(r) + " " + String(part.share) + " " + String(part.exact) + " " + String(parts[2].share) + " " + String(shares[2]) + ";"
        end for
    end for
    return all
end function

)";
        calls += "    all += " + name + "()\n";
    }
    return text + "public function string run ()\n    string all\n" + calls +
           "    return all\nend function\n";
}

TEST(Numbers, AreComputedAlikeInAllLoops) {
    temporary_folder folder;
    write_file(folder.path() / "numbers.sru", program());
    script_program compiled(folder.path() / "numbers.sru");
    ASSERT_TRUE(compiled);
    std::array<std::string, 3> results;
    const engine::translation_options options[] = {
        {.only_exact = true}, {.rounds = engine::translation_options::never}, {.rounds = 3}};
    for (std::size_t i = 0; i < results.size(); ++i) {
        script_run running(compiled);
        ASSERT_TRUE(running);
        engine::options_of(running.session()) = options[i];
        results[i] = running.call("run");
    }
    ASSERT_GT(results[0].size(), std::size(statements) * 1000) << results[0];
    // Reports only the first statement with another result.
    for (const std::string& each : {results[1], results[2]}) {
        const auto at =
            static_cast<std::size_t>(std::ranges::mismatch(results[0], each).in1 - results[0].begin());
        const auto rounds = std::ranges::count(results[0].substr(0, at), ';');
        EXPECT_TRUE(each == results[0]) << statements[rounds / 144] << ", round " << rounds % 144 << ": "
                                        << results[0].substr(results[0].rfind(';', at) + 1, 80) << "\nbut "
                                        << each.substr(results[0].rfind(';', at) + 1, 80);
    }
}

}  // namespace
