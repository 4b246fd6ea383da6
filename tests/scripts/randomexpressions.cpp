/*
 * Writes random script expressions of a wanted type as text. The centre is value, which chooses
 * between a call, a computed expression, a literal and a place, that is a variable or something
 * inside it. Computed expressions and calls ask value again for their parts with one less depth,
 * and at depth 0 only literals and places are left, so the nesting ends. While is_steady_ is set,
 * numbers are made only from literals, the k variables and arithmetic on them. The tables of types
 * and members must match what the written program declares.
 */
#include "randomexpressions.h"

#include <algorithm>
#include <span>

namespace random_programs {

namespace {

// Types that shall be used more often stand here more than once.
const std::vector<std::string> held_types{"long",     "int",    "string", "string", "double",  "decimal",
                                          "boolean",  "string", "date",   "node",   "long",    "time",
                                          "datetime", "color",  "char",   "blob",   "longlong"};

}  // namespace

// The order matters: steady_variable makes names from the positions, so long is k0, int is k1 and
// decimal{2} is k5. The subscripts also use k0 by name.
const std::vector<std::string> numbers{"long", "int", "longlong", "double", "decimal", "decimal{2}"};
const std::vector<std::string> single_types{
    "long", "int",  "longlong", "double", "decimal", "decimal{2}", "boolean",  "string",
    "any",  "blob", "date",     "part",   "node",    "time",       "datetime", "color"};
// Drives both the search for places and the values of whole, so a type added here also needs a
// function new_ with its name in the written program; leaf alone is created directly. A node holds
// a node, so walks through this table need a depth limit.
const std::map<std::string, std::vector<variable>> members{
    {"part",
     {{"n", "long"},
      {"d", "decimal"},
      {"texts", "string[]"},
      {"owner", "node"},
      {"plain", "entry"},
      {"rows", "entry[]"}}},
    {"entry", {{"s", "string"}, {"m", "decimal{2}"}, {"x", "double"}, {"b", "boolean"}, {"day", "date"}}},
    {"mixed", {{"v", "any"}, {"n", "long"}, {"list", "any[]"}}},
    {"guard", {{"n", "long"}, {"s", "string"}}},
    {"leaf", {{"n", "long"}, {"s", "string"}, {"m", "decimal{2}"}, {"day", "date"}}},
    {"node",
     {{"n", "long"},
      {"i", "int"},
      {"big", "longlong"},
      {"b", "boolean"},
      {"s", "string"},
      {"x", "double"},
      {"m", "decimal{2}"},
      {"parts", "part[]"},
      {"next", "node"}}}};

bool is_array(const std::string& type) { return type.ends_with(']'); }
// True for "long[3, 3]", false for "long[]" and for "long".
bool has_bounds(const std::string& type) { return is_array(type) && !type.ends_with("[]"); }
// Without a bracket, find gives npos and substr keeps the whole type. Braces don't count, so
// "decimal{2}[]" gives "decimal{2}".
std::string item_of(const std::string& type) { return type.substr(0, type.find('[')); }
bool is_number(const std::string& type) { return std::ranges::count(numbers, type); }
bool is_held_by_any(const std::string& type) { return std::ranges::count(held_types, type); }
bool is_structure(const std::string& type) {
    return type == "part" || type == "entry" || type == "mixed" || type == "guard";
}
// Scripts write the bounds after the name: texts of type string[] becomes "string texts[]".
std::string declared(const variable& each) {
    return item_of(each.type) + " " + each.name + each.type.substr(item_of(each.type).size());
}

// Gives a fixed value without any chance. Arrays get two equal items, so string[] becomes "{'ab',
// 'ab'}". Types not named here end at "3", which suits the numbers.
std::string whole(const std::string& type) {
    if (is_array(type)) return "{" + whole(item_of(type)) + ", " + whole(item_of(type)) + "}";
    if (type == "leaf") return "create leaf";
    if (members.contains(type)) return "new_" + type + "()";
    return type == "string" || type == "any" ? "'ab'"
           : type == "char"                  ? "'a'"
           : type == "blob"                  ? "Blob('c')"
           : type == "date"                  ? "Date('2026-02-03')"
           : type == "time"                  ? "Time('08:30:15')"
           : type == "datetime"              ? "DateTime('2026-02-03 23:59:58')"
           : type == "color"                 ? "green"
           : type == "boolean"               ? "true"
                                             : "3";
}

// The type must be one of numbers, which value checks first. For another type the search would end
// past the list and give k6.
std::string expression_writer::steady_variable(const std::string& type) {
    return "k" + std::to_string(std::ranges::find(numbers, type) - numbers.begin());
}

// Adds the text of every place of the wanted type that can be reached from here. Going into an
// array costs no depth, going to a member costs one. For p of type part, string wanted and depth
// 1, p.texts leads to "p.texts[?]", but p.plain.s would need depth 2. Each ? is a gap that place
// fills later.
void expression_writer::find_places(const std::string& text, const std::string& type,
                                    const std::string& wanted, int depth, std::vector<std::string>& found) {
    if (type == wanted) found.push_back(text);
    if (is_array(type))
        return find_places(text + (type.ends_with(", 1]") ? "[?, 1]" : "[?]"), item_of(type), wanted, depth,
                           found);
    if (!members.contains(type) || depth == 0) return;
    for (const variable& each : members.at(type))
        find_places(text + "." + each.name, each.type, wanted, depth - 1, found);
}

// Aims at 1 to 3. The remainder of an absolute value by 3 is 0 to 2, so adding 1 stays in that
// range. Depth 1 keeps the inner value small, and also keeps out text patterns that contain a
// question mark, which place would take for a gap.
std::string expression_writer::subscript() {
    if (chance(6)) return chance(50) ? "3" : "Mod(Abs(" + value("long", 1) + "), 3) + 1";
    if (chance(10)) return one_of({"two - 1", "3 - two", "k0 - 1"});
    // The test for empty must come first, since there would be no counter to choose.
    return !counters_.empty() && chance(50) ? one_of(counters_) : one_of({"1", "1", "2", "two"});
}

std::string expression_writer::place(const std::string& type, bool is_written) {
    std::vector<std::string> found;
    // Half of the searches look at no members; the others go one level deep, or two in 30 of 100
    // cases.
    int depth = chance(50) ? 0 : 1 + chance(30);
    // Weights work by searching a variable several times, so its places stand in found repeatedly:
    // names with p count four times, with l twice, others once. At depth 0 no members are seen, so
    // a variable or array item of each type asked for must exist, and a writable one for ref
    // parameters.
    for (const variable& each : variables_)
        if (!is_written || !each.is_read_only)
            for (int weight = each.name[0] == 'p' ? 4 : each.name[0] == 'l' ? 2 : 1; weight--;)
                find_places(each.name, each.type, type, depth, found);
    std::string text = one_of(found);
    // Only names that begin with f can be reached through the object itself, so only they get a
    // prefix.
    if (text[0] == 'f' && chance(40)) text = one_of({"me.", "this."}) + text;
    // Fills one gap per round, so each dimension or nested array gets a subscript of its own.
    for (std::size_t at; (at = text.find('?')) != text.npos;) text.replace(at, 1, subscript());
    return text;
}

// Draws until it meets an array, so variables_ must hold at least one.
std::string expression_writer::some_array() {
    const variable* found;
    do {
        found = &variables_[random_() % variables_.size()];
    } while (!is_array(found->type));
    return found->name;
}

// A given text is kept as the prefix, as for dynamic calls; an empty one is replaced by a random
// prefix. If renewed names an array, the first argument is often one of its items and a later long
// its upper bound, so with fl the call can end in "(fl[2], UpperBound(fl))". The first parameter
// must then have the type of those items.
std::string expression_writer::call(const function& called, int depth, std::string text) {
    if (text.empty())
        text = has_ancestor_ && chance(20) ? "super::" : one_of({"", "", "me.", "this.", "itself()."});
    text += (called.is_event ? "event " : "") + called.name + "(";
    for (const auto& [mode, type] : called.parameters) {
        const bool is_first = text.ends_with('(');
        if (!is_first) text += ", ";
        // The open parenthesis at the end of the text tells the first parameter. A ref parameter
        // needs a place that can be written, never a computed value.
        text += is_first && !called.renewed.empty() && chance(70) ? called.renewed + "[" + subscript() + "]"
                : !is_first && !called.renewed.empty() && mode != "ref " && type == "long" && chance(40)
                    ? "UpperBound(" + called.renewed + ")"
                : mode == "ref " ? place(type, true)
                                 : value(type, depth - 1);
    }
    return text + ")";
}

// Each % takes the next type in order. Types left over are ignored, so one list can serve patterns
// of different lengths, but it must be as long as the longest needs. A pattern can't contain a %
// of its own.
std::string expression_writer::filled(std::string_view pattern, const std::vector<std::string>& of_types,
                                      int depth) {
    std::string text;
    std::size_t next = 0;
    for (char each : pattern) text += each == '%' ? value(of_types[next++], depth - 1) : std::string(1, each);
    return text;
}

// The chances are asked in turn, so each applies to what the earlier ones left: the 25 here is
// about 24 of 100 conditions, after the first 4.
std::string expression_writer::condition(int depth) {
    if (chance(4))
        return "(" + place("any", false) + one_of({" and ", " or "}) + value("boolean", depth - 1) + ")";
    if (chance(25))
        return filled(one_of({"(% and %)", "(% or %)", "(not %)"}), {"boolean", "boolean"}, depth);
    if (chance(15)) return filled(one_of({"IsValid(%)", "(% = %)"}), {"node", "node"}, depth);
    if (chance(10))
        return "(" + place("any", false) + one_of({" = ", " <> ", " < "}) +
               value(one_of({"any", "string", "long", "double"}), depth - 1) + ")";
    // The type is drawn once and repeated, so both sides of the comparison have the same one.
    if (chance(10))
        return filled(one_of({"(% = %)", "(% <> %)"}),
                      std::vector<std::string>(
                          2, one_of({"color", "entry", "part", "blob", "boolean", "long[]", "string[]"})),
                      depth);
    if (chance(8))
        return filled(one_of({"IsNumber(%)", "IsDate(%)", "IsTime(%)", "Match(%, '^[ -m]+ ?[^a]$')"}),
                      {"string"}, depth);
    if (chance(8))
        return filled(one_of({"(Left(%, %) = %)", "(Mid(%, %) <> %)", "(Right(%, %) = %)"}),
                      {"string", "long", "string"}, depth);
    std::string type =
        chance(30) ? one_of({"string", "string", "date", "char", "time", "datetime"}) : one_of(numbers);
    return filled(one_of({"(% < %)", "(% = %)", "(% <> %)", "(% >= %)", "IsNull(%)"}), {type, type}, depth);
}

std::string expression_writer::computed_text(int depth) {
    if (chance(25))
        return filled(one_of({"(% + String(%))", "(% + String(%))", "(% + String(%, '#,##0.0#;(0);-;?'))"}),
                      {"string", one_of(numbers)}, depth);
    // The remainders keep texts short: Fill and Space add fewer than 30 and 9 characters. For
    // Char, a remainder between -299 and 299 plus 300 gives 1 to 599, so the code is never 0.
    if (chance(30))
        return filled(
            one_of({"Left(%, %)", "Mid(%, %)", "Right(%, %)", "Mid(%, %, 1)", "Fill(%, Mod(%, 30))",
                    "Replace(%, %, 1, 'xy')", "(% + Space(Mod(%, 9)))", "(% + Char(Mod(%, 300) + 300))"}),
            {"string", "long"}, depth);
    if (chance(10)) {
        // The written program must declare over for each of these types.
        const std::string type = one_of({"long", "double", "string", "node", "entry", "date"});
        return filled(one_of({"over(%)", "me.over(%)", "String(me.dynamic over(%))"}), {type}, depth);
    }
    if (chance(10))
        return chance(20)
                   ? "String(" + place("any", false) + ")"
                   : filled("String(%)", {one_of({"date", "time", "datetime", "boolean", "blob"})}, depth);
    return filled(one_of({"(% + %)", "(% + %)", "Left(% + %, 9)", "(Upper(%) + Right(%, 2))", "Trim(%)",
                          "Reverse(%)", "(LeftTrim(%) + RightTrim(%))", "(Lower(Left(%, 1)) + %)"}),
                  {chance(80) ? "string" : "char", "string"}, depth);
}

// The first tests are skipped for steady numbers, since their arguments are texts, arrays, dates
// and times, which value would take from ordinary variables. The patterns below them take only
// numbers.
std::string expression_writer::computed_number(const std::string& type, int depth) {
    if (!is_steady_ && chance(12))
        return filled(one_of({"Len(%)", "Pos(%, %)", "Asc(Mid(%, 2, 1))", "LastPos(%, %)"}),
                      {"string", "string"}, depth);
    if (!is_steady_ && chance(5)) return "UpperBound(" + some_array() + ")";
    if (!is_steady_ && chance(7))
        return filled(one_of({"DaysAfter(%, %)", "Year(%)", "Month(%)", "Day(%)", "DayNumber(%)",
                              "SecondsAfter(Time(8, 0, Day(%)), RelativeTime(Time('7:30'), 99))",
                              "Minute(Time(DateTime(%, Time(23, Day(%), 59))))"}),
                      {"date", "date"}, depth);
    if (!is_steady_ && chance(7))
        return filled(one_of({"SecondsAfter(%, %)", "Hour(%)", "Minute(%)", "Second(%)"}), {"time", "time"},
                      depth);
    // Dividing whole numbers gives decimals with known tails: 3 / 8 is 0.375, while 3 / 7 has no
    // last digit.
    if (type.starts_with("decimal") && chance(12))
        return filled(one_of({"(% / 100)", "(% / 4)", "(% / 10)", "(% / 8)", "(% / 7)"}),
                      {one_of({"long", "int", "longlong"})}, depth);
    // Patterns listed twice are drawn more often. Large constants push results over the limits of
    // whole numbers: with 1, the sum with 2147483647 no longer fits 32 bits.
    std::string pattern = one_of({"(% + %)",
                                  "(% + %)",
                                  "(% - %)",
                                  "(% * %)",
                                  "(% * %)",
                                  "(% / %)",
                                  "Mod(%, % + 9)",
                                  "Mod(%, 7)",
                                  "(% + 2147483647)",
                                  "(% - 9223372036854775807)",
                                  "(% * 1e200)",
                                  "Mod(%, -2)",
                                  "Max(%, %)",
                                  "Abs(%)",
                                  "(-(%))",
                                  "Sign(%)",
                                  "Int(% / 3)",
                                  "Int(% / %)",
                                  "Round(% / %, 2)",
                                  "Round(%, 1)",
                                  "Round(% / % * %, 2)",
                                  "Round(% / % * % / 12, 2)",
                                  "Round(% * (% + % / 12), 2)",
                                  "Round(Min(% / %, %), 2)",
                                  "Round(% - % / 12, 2)",
                                  "Truncate(% * %, 1)",
                                  "(% ^ 2)",
                                  "Ceiling(%)",
                                  "Truncate(% / %, 3)",
                                  "Long(%)",
                                  "Integer(%)",
                                  "Dec(%)",
                                  "Dec(Blob('abcdefgh' + String(%)))",
                                  "Double(%)"});
    // Three types serve the longest patterns. The second often differs from the others, which
    // mixes kinds of numbers in one operation.
    return filled(pattern, {type, chance(65) ? type : one_of(numbers), type}, depth);
}

std::string expression_writer::computed(const std::string& type, int depth) {
    if (is_array(type)) return filled("{%, %}", {item_of(type), item_of(type)}, depth);
    // Testing callable_ first also avoids a remainder by zero when there is no function to call.
    if (type == "any" && callable_ && chance(15)) {
        // The exact loop copies arrays that it reads from an `any`, which destructors of guards would show.
        const function& called = functions_[random_() % callable_];
        if (called.result != "guard[]") return call(called, depth, one_of({"me.dynamic ", "this.dynamic "}));
    }
    // Passes the depth on unchanged. This can't go round for ever, because held_types doesn't
    // contain any.
    if (type == "any")
        return chance(20)
                   ? "(" + place(type, false) + one_of({" + ", " - ", " * "}) + place(type, false) + ")"
                   : value(one_of(held_types), depth);
    if (type == "blob") return filled("BlobMid(% + %, 2, 9)", {type, type}, depth);
    if (type == "boolean") return condition(depth);
    if (type == "time")
        return filled(one_of({"RelativeTime(%, %)", "RelativeTime(%, Mod(%, 99))"}), {type, "long"}, depth);
    if (type == "datetime") return filled("DateTime(%, %)", {"date", "time"}, depth);
    if (type == "date" && chance(15)) return filled("Date('2026-02-' + %)", {"string"}, depth);
    // Some of these dates don't exist: a remainder by 14 can be 0 or 13, which is no month, and
    // February has no 30th.
    if (type == "date" && chance(70))
        return filled(one_of({"RelativeDate(%, Mod(%, 99))", "Date(DateTime(%, Time(%, 0, 0)))",
                              "Date(Year(%), Mod(%, 14), 30)"}),
                      {type, "long"}, depth);
    if (type == "string") return computed_text(depth);
    if (type == "char") return filled("Mid(%, %, 1)", {"string", "long"}, depth);
    return is_number(type) ? computed_number(type, depth) : whole(type);
}

std::string expression_writer::literal(const std::string& type) {
    if (type == "string") return one_of({"'a'", "''", "' Some more '", "'~n'"});
    if (type.starts_with("decimal")) return one_of({"1.25", "0.005", "-7.5", "0", "3.037000499971"});
    if (type == "double") return "25e-1";
    if (type == "color") return one_of({"red", "green", "blue"});
    // These names must be variables of the written program, so steady numbers can't use them.
    // Decimals have returned above and never get them.
    if (!is_steady_ && is_number(type) && chance(20)) return one_of({"most", "least", "huge", "far"});
    // Gives 0 to 4, so zero is common and divisions by zero occur.
    return is_number(type) ? std::to_string(random_() % 5) : whole(type);
}

// Puts back the earlier state instead of false, so that a steady value inside another one doesn't
// end the outer one. For a boolean, only the numbers within it are bound to be steady.
std::string expression_writer::steady_value(const std::string& type, int depth) {
    bool outer = std::exchange(is_steady_, true);
    std::string text = value(type, depth);
    is_steady_ = outer;
    return text;
}

std::string expression_writer::value(const std::string& type, int depth) {
    // Returns in every case, so calls and places can't get into a steady number.
    if (is_steady_ && is_number(type))
        return depth > 0 && chance(60) ? computed_number(type, depth)
               : chance(35)            ? literal(type)
                                       : steady_variable(type);
    if (!is_steady_ && (is_number(type) || type == "boolean") && chance(20)) return steady_value(type, depth);
    // Only the first callable_ functions may be called. The first that fits is taken, so earlier
    // ones are preferred; one with another number type fits in 30 of 100 cases.
    if (depth > 0 && chance(25))
        for (const function& each : std::span(functions_).first(callable_))
            if (each.result == type || (is_number(each.result) && is_number(type) && chance(30)))
                return call(each, depth);
    bool can_compute = !is_array(type) || !is_number(item_of(type));
    // Reads a member straight from a result: for a wanted string, a function that returns a leaf
    // gives its call followed by ".s".
    if (depth > 0 && chance(6))
        for (const function& each : std::span(functions_).first(callable_))
            if (members.contains(each.result))
                for (const variable& part : members.at(each.result))
                    if (part.type == type) return call(each, depth) + "." + part.name;
    // Arrays of numbers are never computed and go on to place.
    if (depth > 0 && chance(55) && can_compute) return computed(type, depth);
    // At depth 0 all that isn't a steady number ends here. Arrays have no literal, so they are
    // places.
    return chance(15) && !is_array(type) ? literal(type) : place(type, false);
}

}  // namespace random_programs
