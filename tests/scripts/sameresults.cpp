// An expression must give the same result with typed variables, with values in an `any`, and in a Gridlet.
#include <regex>
#include <sstream>
#include <utility>

#include "script.h"

namespace {

// Expressions of a and b, tried with each pair of these types and values, and null. No whole number leaves
// its range: only Gridlets have 64 bits for all. `or` is missing, since in an `any` null changes its result.
const struct {
    std::vector<std::pair<std::string, std::vector<std::string>>> types;
    std::string expressions;
} families[] = {
    {{{"int", {"-32768", "7"}},
      {"uint", {"40000"}},
      {"byte", {"200"}},
      {"long", {"-7", "40000"}},
      {"ulong", {"3000000000"}},
      {"longlong", {"9007199254740993"}},
      {"decimal{2}", {"40000.35", "-0.05"}},
      {"real", {"0.1"}},
      {"double", {"-2.5", "1e10"}}},
     R"(a + b; a - b; a * Mod(b, 100); a / b; (Abs(Mod(a, 5)) + 1) ^ Mod(b, 5); -a; a = b; a <> b; a < b;
      a <= b; a > b; a >= b; Mod(a, b); Min(a, b); Max(a, b); Int(a); Ceiling(a); Sign(a); Round(a, 1);
      Round(a, -1); Truncate(a, 0); Sqrt(Abs(a)); Exp(Min(a, 2)); Log(Abs(a)); LogTen(Abs(a)); Sin(a);
      Cos(a); Tan(a); ArcTan(a); ArcSin(Sign(a)); ArcCos(Sign(a)); Pi(a); Fact(Min(a, 5)); Fact(171);
      Byte(a); Integer(a); Long(a); Longlong(a); Dec(a); Real(a); Double(a); IntLow(a); IntHigh(a);
      Long2(a, b); Char(a); Left('text', a); Space(Min(a, 9)); Rgb(a, b, 0); String(a, '#,##0.0');
      Date(2026, a, 1); Time(a, b, 0); RelativeDate(Date(2026, 1, 31), Min(a, 999));
      RelativeTime(Time(10, 0, 0), a); IsNull(a))"},
    {{{"string", {"'2026-02-28 14:07:09'", "'Bc'", "'12.5'", "''"}}, {"char", {"'B'"}}},
     R"(a + b; a = b; a <> b; a < b; a <= b; a > b; a >= b; Len(a); LenA(a); Upper(a); Lower(a);
      WordCap(a); Reverse(a); Trim(a); LeftTrim(a); RightTrim(a); IsDate(a); IsTime(a); IsNumber(a);
      IsArabic(a); Asc(a); AscA(a); Char(a); Pos(a, b); LastPos(a, b); Match(a, b); Left(a, 4);
      Right(a, 4); Mid(a, 2); Mid(a, 2, 1); Replace(a, 2, 1, b); Fill(a, 5); Byte(a); Integer(a);
      Long(a); Longlong(a); Dec(a); Real(a); Double(a); Date(a); Time(a); DateTime(a); String(a, '@-@');
      IsNull(a))"},
    {{{"date", {"Date(2026, 1, 31)", "Date(2024, 2, 29)"}}},
     R"(a = b; a <> b; a < b; a <= b; a > b; a >= b; DaysAfter(a, b); RelativeDate(a, 30); Year(a);
      Month(a); Day(a); DayName(a); DayNumber(a); DateTime(a); String(a, 'd.m.yy'))"},
    {{{"time", {"Time(10, 0, 0)", "Time(23, 59, 59)"}}},
     R"(a = b; a <> b; a < b; a <= b; a > b; a >= b; SecondsAfter(a, b); RelativeTime(a, 30); Hour(a);
      Minute(a); Second(a); String(a, 'h:mm'))"},
    {{{"datetime", {"DateTime(Date(2026, 1, 31), Time(10, 0, 0))", "DateTime(Date(2026, 1, 31))"}}},
     R"(a = b; a <> b; a < b; a <= b; a > b; a >= b; Date(a); Time(a))"},
    {{{"boolean", {"true", "false"}}}, R"(a = b; a <> b; a and b; not a)"}};

std::string with(const std::string& expression, const std::string& a, const std::string& b) {
    return std::regex_replace(std::regex_replace(expression, std::regex("\\ba\\b"), a), std::regex("\\bb\\b"),
                              b);
}

std::string column(const std::string& type) {
    return type == "char" ? "string" : type == "int" || type == "uint" || type == "byte" ? "long" : type;
}

std::string program() {
    std::string text = R"(// many objects
global type same from nonvisualobject
    string wrong
end type
public subroutine compare (string what, string found[])
    long i
    for i = 2 to UpperBound(found)
        if IsNull(found[i]) = IsNull(found[1]) and (IsNull(found[1]) or found[i] = found[1]) then continue
        if IsNull(found[1]) then found[1] = "null"
        if IsNull(found[i]) then found[i] = "null"
        wrong += what + ": " + found[1] + ", but " + found[i] + " in form " + String(i) + "~n"
    end for
end subroutine
)",
                calls;
    int count = 0, fields = 0;
    for (const auto& [types, expressions] : families)
        for (const auto& [left, left_values] : types)
            for (const auto& [right, right_values] : types) {
                const std::string name = "pair" + std::to_string(++count);
                std::string definition = column(left) + " a~n" + column(right) + " b~n", comparisons;
                std::istringstream list(expressions);
                for (std::string each; std::getline(list >> std::ws, each, ';');) {
                    const std::string field = "c" + std::to_string(++fields);
                    definition += "computed " + field + " = String(" + each + ")~n";
                    comparisons += "compare(\"" + left + ", " + right + ": " + each + " of \" + values, {";
                    for (const auto& [a, b] : {std::pair{"a", "b"}, {"x", "y"}, {"x", "b"}, {"a", "y"}})
                        comparisons += "String(" + with(each, a, b) + "), ";
                    comparisons += "d.GetItemString(1, \"" + field + "\")})\n";
                }
                text += "public subroutine " + name + " (string values, " + left + " a, " + right +
                        " b)\nany x = a, y = b\nstring mistakes\ndatastore d = create datastore\n" +
                        "if d.Create(\"" + definition + "\", mistakes) <> 1 then wrong += mistakes\n" +
                        "d.InsertRow(0)\nd.SetItem(1, \"a\", a)\nd.SetItem(1, \"b\", b)\n" + comparisons +
                        "end subroutine\n";
                std::vector<std::string> all_left = left_values, all_right = right_values;
                all_left.push_back("null");
                all_right.push_back("null");
                for (const std::string& a : all_left)
                    for (const std::string& b : all_right)
                        calls += name + "(\"" + a + ", " + b + "\", " + a + ", " + b + ")\n";
            }
    return text + "public function string tell () // => \"\"\n" + calls + "return wrong\nend function\n";
}

TEST(Expressions, GiveTheSameEverywhere) {
    temporary_folder folder;
    write_file(folder.path() / "same.sru", program());
    const script_program compiled(folder.path() / "same.sru");
    ASSERT_TRUE(compiled);
    compiled.run();
}

}  // namespace
