// Random programs that compute with all types, pass structures, arrays and references to their parts around,
// change what others are using, and fail anywhere. Nobody knows their results, but both loops must give the
// same, and a further run must leave no more cells than the one before. OV_RANDOM_SCRIPTS=COUNT[,FIRST] tries
// others; the last one stays in the file that OV_RANDOM_SOURCE names.
#include <random>

#include "../../runtime/engine/translation/translations.h"
#include "lifetimes.h"
#include "script.h"

namespace {

struct variable {
    std::string name, type;
    bool is_read_only = false;
};
struct function {
    std::string name, result;
    bool is_event;
    std::vector<std::pair<std::string, std::string>> parameters;  // mode and type
};

const std::vector<std::string> numbers{"long", "int", "longlong", "double", "decimal", "decimal{2}"};
const std::vector<std::string> single_types{"long",       "int",     "longlong", "double", "decimal",
                                            "decimal{2}", "boolean", "string",   "any",    "blob",
                                            "date",       "part",    "node"};
const std::map<std::string, std::vector<variable>> members{
    {"part", {{"n", "long"}, {"d", "decimal"}, {"texts", "string[]"}, {"owner", "node"}, {"plain", "entry"}}},
    {"entry", {{"s", "string"}, {"m", "decimal{2}"}, {"x", "double"}, {"b", "boolean"}, {"day", "date"}}},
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

// That an any holds here.
const std::vector<std::string> held_types{"long",    "int",    "string", "string", "double", "decimal",
                                          "boolean", "string", "date",   "node",   "long"};

bool is_array(const std::string& type) { return type.ends_with(']'); }
bool has_bounds(const std::string& type) { return is_array(type) && !type.ends_with("[]"); }
std::string item_of(const std::string& type) { return type.substr(0, type.find('[')); }
bool is_number(const std::string& type) { return std::ranges::count(numbers, type); }
bool is_structure(const std::string& type) { return type == "part" || type == "entry"; }
std::string declared(const variable& each) {
    return item_of(each.type) + " " + each.name + each.type.substr(item_of(each.type).size());
}

// A value with all its items and objects.
std::string whole(const std::string& type) {
    if (is_array(type)) return "{" + whole(item_of(type)) + ", " + whole(item_of(type)) + "}";
    if (type == "leaf") return "create leaf";
    if (members.contains(type)) return "new_" + type + "()";
    return type == "string" || type == "any" ? "'ab'"
           : type == "char"                  ? "'a'"
           : type == "blob"                  ? "Blob('c')"
           : type == "date"                  ? "Date('2026-02-03')"
           : type == "boolean"               ? "true"
                                             : "3";
}

// Every second node is held by nothing else, and changes variables at its beginning and its end.
constexpr char always_there[] = R"(
    public function entry new_entry ()
        entry made
        made.m = 1.5
        return made
    end function
    public function part new_part ()
        part made
        made.texts = {'p', 'q'}
        made.owner = last
        return made
    end function
    public function node new_node ()
        node made
        nodes++
        if Mod(nodes, 2) = 0 then made = create noisy else made = create node
        made.n = Mod(nodes, 5)
        made.next = last
        made.parts = {new_part(), new_part()}
        if not IsValid(last) then made.next = made
        if Mod(nodes, 2) = 1 then last = made
        return made
    end function
    public function worker itself ()
        return me
    end function
    public subroutine note (any value)
        if IsNull(value) then seen += '-' else seen += Left(String(value), 40) + ' '
    end subroutine
)";
constexpr char noisy_class[] = R"(
    type noisy from node
    end type
    on noisy.create
        seen += ','
        s7 = 'n'
        n = fuel
        if Mod(fuel, 8) = 7 then throw create runtimeerror
    end on
)";
// What a ring has held may end earlier than in the exact loop, which leaves rings alone: programs with this
// one keep theirs.
constexpr char noisy_end[] = R"(
    on noisy.destroy
        seen += '.'
        s0 = 1
        s7 = 'e'
    end on
)";

// The routines stand in the class `worker`; its descendant `random` replaces some. Each calls those before
// it.
class program_writer {
  public:
    explicit program_writer(unsigned seed) : random_(seed) {
        types_.insert(types_.end(), {"char", "entry", "leaf", "long[]", "string[]", "part[]", "node[]"});
        for (const char* shape : {"[]", "[]", "[]", "[2]", "[2]", "[2, 1]", "[2, 1]"})
            types_.push_back(one_of(single_types) + shape);
        for (int i = 0; i < 6; ++i) functions_.push_back(new_function("g" + std::to_string(i)));
    }

    std::string program() {
        for (const auto& [name, fields] : members) {
            line("type " + name + " from " + (is_structure(name) ? "structure" : "nonvisualobject"));
            for (const variable& each : fields) line(declared(each));
            line("end type");
        }
        line("// many objects\nshared worker me\nshared node last\nshared string seen");
        line("shared long fuel, nodes, two = 2");
        declare("shared ", "s");
        text_ += noisy_class;
        if (chance(50)) text_ += noisy_end;
        write_worker();
        line("global type random from worker\nend type");
        has_ancestor_ = true;
        for (callable_ = 0; callable_ < functions_.size(); ++callable_)
            if (chance(40)) write_function(functions_[callable_]);
        write_run();
        return text_;
    }

  private:
    void line(const std::string& text) { text_ += text + "\n"; }
    bool chance(unsigned percent) { return random_() % 100 < percent; }
    template <typename T>
    T one_of(const std::vector<T>& all) {
        return all[random_() % all.size()];
    }
    std::string one_of(std::initializer_list<const char*> all) { return all.begin()[random_() % all.size()]; }
    // Numbers and texts have the most steps.
    std::string some_type() { return chance(40) ? one_of(numbers) : chance(20) ? "string" : one_of(types_); }

    void declare(const std::string& word, const std::string& prefix) {
        for (std::size_t i = 0; i < types_.size(); ++i) {
            variables_.push_back({prefix + std::to_string(i), types_[i]});
            line(word + declared(variables_.back()) + (prefix == "l" ? " = " + whole(types_[i]) : ""));
        }
    }

    // Variables that can never be null have steps of their own.
    static std::string steady_variable(const std::string& type) {
        return "k" + std::to_string(std::ranges::find(numbers, type) - numbers.begin());
    }
    void declare_steady() {
        for (const std::string& type : numbers) line(type + " " + steady_variable(type) + " = 2");
    }

    function new_function(const std::string& name) {
        function made{name, some_type(), chance(35), {}};
        if (made.is_event || has_bounds(made.result)) made.result = item_of(made.result);
        for (unsigned i = random_() % 4; i--;) {
            std::string mode = one_of({"", "", "ref ", "ref ", "readonly "});
            made.parameters.emplace_back(mode, some_type());
        }
        return made;
    }

    static variable parameter(const function& of, std::size_t index) {
        const auto& [mode, type] = of.parameters[index];
        return {"p" + std::to_string(index), type, mode == "readonly "};
    }
    static std::string head(const function& of) {
        std::string text =
            (of.is_event ? "event type " : "public function ") + of.result + " " + of.name + " (";
        for (std::size_t i = 0; i < of.parameters.size(); ++i)
            text += (i ? ", " : "") + of.parameters[i].first + declared(parameter(of, i));
        return text + ")";
    }

    void write_worker() {
        line("type worker from nonvisualobject");
        declare("", "f");
        for (const function& each : functions_)
            if (each.is_event) line(head(each));
        line("end type");
        text_ += always_there;
        line("public subroutine fill ()");
        for (const variable& each : variables_) line(each.name + " = " + whole(each.type));
        line("end subroutine");
        for (callable_ = 0; callable_ < functions_.size(); ++callable_)
            if (!functions_[callable_].is_event || chance(70)) write_function(functions_[callable_]);
    }

    void write_function(const function& written) {
        std::size_t outer = variables_.size();
        result_ = written.result;
        for (std::size_t i = 0; i < written.parameters.size(); ++i)
            variables_.push_back(parameter(written, i));
        line(written.is_event ? "event " + written.name : head(written));
        line("fuel--\nif fuel < 0 then throw create runtimeerror\nlong i1, i2, i3");
        declare_steady();
        // Without other variables a routine may run to its end unseen.
        if (chance(70)) declare("", "l");
        if (has_ancestor_) line(call(written, 2, "super::"));
        write_block(3, false);
        line("return " + value(result_, 2) + (written.is_event ? "\nend event" : "\nend function"));
        variables_.resize(outer);
    }

    void write_run() {
        std::vector<variable> lasting = variables_;
        line(
            "public function string run ()\nseen = ''\nnodes = 0\nfuel = 0\nworker other = create "
            "worker\nother.fill()\nfill()");
        declare("", "l");
        declare_steady();
        for (int i = 0; i < 8; ++i) {
            line("fuel = 0");
            for (const variable& each : lasting)
                if ((i == 0 && each.name[0] == 's') || chance(30)) line(each.name + " = " + whole(each.type));
            line(chance(70) ? "me = this" : "me = other");
            line("fuel = 40\ntry\n" + call(one_of(functions_), 2));
            for (int j = 0; j < 4; ++j) write_note();
            line("catch (runtimeerror e)\nnote(e.number * 10000 + e.line)\nnote(e.text)\nend try");
        }
        line("me = null\nlast = null\nreturn seen\nend function");
    }

    // Often nothing else happens in a round.
    void write_search() {
        std::string text =
            chance(30) ? place("long", false) + " = " + place("long", false)
                       : place("string", false) + " = " + (chance(70) ? place("string", false) : "'a'");
        if (chance(30)) text += " and " + place("long", false) + one_of({" > 0", " = 1", " <> 2"});
        line("if " + text + " then");
        write_simple(true);
        line("end if");
    }

    // The same texts once more.
    void write_orders() {
        const std::string a = place("string", false), b = place("string", false);
        const auto test = [&] {
            return a + one_of({" = ", " = ", " <> ", " < ", " > ", " >= "}) + b + " then";
        };
        line("if " + test() + "\nnote(1)");
        line((chance(50) ? "elseif " : "end if\nif ") + test() + "\nnote(2)");
        line("else\nnote(3)\nend if");
    }

    void write_note() {
        line("note(" + value(chance(40) ? "string" : chance(20) ? "any" : one_of(numbers), 2) + ")");
    }

    void write_block(int depth, bool in_loop) {
        for (unsigned i = random_() % (depth + 2) + 1; i--;)
            depth&& chance(40) ? write_nested(depth, in_loop) : write_simple(in_loop);
    }

    std::string loop_head(const std::string& counter) {
        std::string range = one_of({"1 to 2", "1 to 2", "2 to 1 step -1", "1 to Mod(%, 4)",
                                    "1 to 2 step Mod(%, 3)", "2 to Mod(%, 4) step Sign(%)"});
        return "for " + counter + " = " + filled(range, {"long", "long"}, 1);
    }

    // Loops that take items out of arrays, put one in, exchange or copy some. @ and # are arrays, $ a new
    // one, & one for a single item, and % is the counter.
    void write_moves(const std::string& counter) {
        std::vector<std::string> types;
        for (const std::string& type : types_)
            if (type.ends_with("[]")) types.push_back(type);
        const std::string type = one_of(types), a = place(type, true), b = place(type, true),
                          rest = "rest" + std::to_string(++rests_);
        const std::string loop = one_of({
            "for % = 2 to UpperBound(@)\n$[% - 1] = @[%]\nend for\n@ = $",
            "for % = 1 to UpperBound(@)\nif % <> two then $[UpperBound($) + 1] = @[%]\nend for\n@ = $",
            "for % = 1 to UpperBound(@)\nif % <> k0 then $[UpperBound($) + 1] = @[%]\nend for\n@ = $",
            "for % = 1 to UpperBound(@)\nif % = k0 then continue\nk1++\n$[k1] = @[%]\nend for\n@ = $",
            "k1 = 1\nfor % = 1 to UpperBound(@)\nif % <> k0 then\n$[k1] = @[%]\nk1++\nend if\nend for\n@ = $",
            "for % = UpperBound(@) - 1 to 1 step -1\n$[%] = @[%]\nend for\n@ = $\n$ = #",
            "for % = UpperBound(@) to 1 step -1\n@[% + 1] = @[%]\nend for\n@[1] = @[UpperBound(@)]",
            "for % = 1 to UpperBound(@) - 1\n@[%] = @[% + 1]\nend for",
            "for % = 1 to UpperBound(@) - 1\n@[% + 1] = @[%]\nend for",
            "for % = 1 to UpperBound(@)\n#[%] = @[%]\nend for",
            "% = 1\nwhile % < UpperBound(@)\n@[%] = @[% + 1]\n%++\nend while",
            "for % = 1 to 3\n@[%] = #[% + 1]\nend for",
            "for % = 1 to UpperBound(@) - 1\n& = @[%]\n@[%] = @[% + 1]\n@[% + 1] = &\nend for",
            "% = 2\n& = @[%]\n@[%] = @[1]\n@[1] = &",
            "for % = 1 to UpperBound(@) - 1\n@[%] = @[% + 1]\n#[%] = #[% + 1]\nend for",
            "for % = 4 to two step -1\n@[% + 1] = @[%]\n#[% + 1] = #[%]\nk0 = %\nend for",
            "for % = 3 to 1 step -1\n@[% + 1] = @[%]\n#[% + 1] = #[%]\nend for",
            "for % = k0 + 1 to UpperBound(@)\n$[% - k0] = @[%]\nend for\n@ = $",
        });
        line(item_of(type) + " " + rest + "[], kept" + rest + "\nk1 = 0\nif UpperBound(" + a + ") < 9 then");
        for (char each : loop)
            text_ += each == '%'   ? counter
                     : each == '@' ? a
                     : each == '#' ? b
                     : each == '$' ? rest
                     : each == '&' ? "kept" + rest
                                   : std::string(1, each);
        line("\nend if\nnote(" + counter + ")\nnote(UpperBound(" + a + "))");
    }

    void write_nested(int depth, bool in_loop) {
        std::string number = std::to_string(depth);
        auto part = [&](const std::string& text, bool is_loop) {
            line(text);
            write_block(depth - 1, is_loop);
        };
        switch (random_() % 8) {
            case 7: return write_moves("i" + number);
            case 0:
                part("if " + value("boolean", 2) + " then", in_loop);
                part("else", in_loop);
                return line("end if");
            case 1:
            case 2:
                line(loop_head("i" + number));
                counters_.push_back("i" + number);
                if (chance(30))
                    write_search();
                else
                    chance(50) ? write_simple(true) : write_block(depth - 1, true);
                counters_.pop_back();
                return line("end for\nnote(i" + number + ")");
            case 3:
                if (chance(50)) {
                    part("case " + value("long", 2) + "\nwhen 0 to 3, 6", in_loop);
                } else {
                    part("case " + value("string", 2) +
                             one_of({"\nwhen 'a', 'Ab', 'cut'", "\nwhen '~n', 'a'"}),
                         in_loop);
                    part("when ' Some more ', '', 'p'", in_loop);
                }
                part("else", in_loop);
                return line("end case");
            default:
                part("try", in_loop);
                part("catch (runtimeerror e" + number + ")\nnote(e" + number + ".number)", in_loop);
                if (chance(40)) line("finally\nnote(fuel)"), write_assignment();
                return line("end try");
        }
    }

    void write_simple(bool in_loop) {
        unsigned kind = random_() % 20;
        if (kind < 3) return write_note();
        if (kind < 5 && callable_)
            return line(call(functions_[random_() % callable_], 2,
                             chance(25) ? one_of({"me.dynamic ", "this.dynamic "}) : ""));
        if (kind == 5) {
            std::string test = value("boolean", 2);
            return line("if " + test + " then " +
                        (in_loop      ? one_of({"exit", "continue"})
                         : chance(70) ? "return " + value(result_, 2)
                                      : "throw create runtimeerror"));
        }
        if (kind == 6 && chance(30)) return line("destroy " + place("node", false));
        if (kind == 7 && chance(40)) return write_orders();
        kind < 9 ? write_steady_assignment() : write_assignment();
    }

    void write_steady_assignment() {
        std::string type = one_of(numbers), target = steady_variable(type);
        target += one_of({" = ", " = ", " += "});
        line(target + steady_value(chance(70) ? type : one_of(numbers), 2));
    }

    void write_assignment() {
        std::string type = some_type(), target = place(type, true);
        unsigned kind = random_() % 14;
        if (kind == 0 && !is_array(type) && !is_structure(type)) return line(target + " = null");
        if (kind == 1 && (is_number(type) || type == "any")) return line(target + one_of({"++", "--"}));
        if (std::ranges::count(held_types, type) && chance(12))
            return line(target + " = " + place("any", false));
        std::string how = kind > 5                       ? " = "
                          : is_number(type)              ? one_of({" += ", " += ", " -= ", " *= "})
                          : type == "string" && kind > 3 ? " = " + target + " + "
                          : type == "string"             ? " += "
                                                         : " = ";
        line(target + how + value(type, chance(30) ? 0 : 3));
        if (type == "string") line("if Len(" + target + ") > 60 then " + target + " = 'cut'");
    }

    void find_places(const std::string& text, const std::string& type, const std::string& wanted, int depth,
                     std::vector<std::string>& found) {
        if (type == wanted) found.push_back(text);
        if (is_array(type))
            return find_places(text + (type.ends_with(", 1]") ? "[?, 1]" : "[?]"), item_of(type), wanted,
                               depth, found);
        if (!members.contains(type) || depth == 0) return;
        for (const variable& each : members.at(type))
            find_places(text + "." + each.name, each.type, wanted, depth - 1, found);
    }

    std::string subscript() {
        if (chance(6)) return chance(50) ? "3" : "Mod(Abs(" + value("long", 1) + "), 3) + 1";
        return !counters_.empty() && chance(50) ? one_of(counters_) : one_of({"1", "1", "2", "two"});
    }

    std::string place(const std::string& type, bool is_written) {
        std::vector<std::string> found;
        int depth = chance(50) ? 0 : 1 + chance(30);
        for (const variable& each : variables_)
            if (!is_written || !each.is_read_only)
                for (int weight = each.name[0] == 'p' ? 4 : each.name[0] == 'l' ? 2 : 1; weight--;)
                    find_places(each.name, each.type, type, depth, found);
        std::string text = one_of(found);
        if (text[0] == 'f' && chance(40)) text = one_of({"me.", "this."}) + text;
        for (std::size_t at; (at = text.find('?')) != text.npos;) text.replace(at, 1, subscript());
        return text;
    }

    std::string call(const function& called, int depth, std::string text = {}) {
        if (text.empty())
            text = has_ancestor_ && chance(20) ? "super::" : one_of({"", "", "me.", "this.", "itself()."});
        text += (called.is_event ? "event " : "") + called.name + "(";
        for (const auto& [mode, type] : called.parameters) {
            if (!text.ends_with('(')) text += ", ";
            text += mode == "ref " ? place(type, true) : value(type, depth - 1);
        }
        return text + ")";
    }

    // Each % of the pattern is a value of the next type.
    std::string filled(std::string_view pattern, const std::vector<std::string>& of_types, int depth) {
        std::string text;
        std::size_t next = 0;
        for (char each : pattern)
            text += each == '%' ? value(of_types[next++], depth - 1) : std::string(1, each);
        return text;
    }

    std::string condition(int depth) {
        if (chance(25))
            return filled(one_of({"(% and %)", "(% or %)", "(not %)"}), {"boolean", "boolean"}, depth);
        if (chance(15)) return filled(one_of({"IsValid(%)", "(% = %)"}), {"node", "node"}, depth);
        if (chance(10))
            return "(" + place("any", false) + one_of({" = ", " <> ", " < "}) +
                   value(one_of({"any", "string", "long", "double"}), depth - 1) + ")";
        if (chance(8))
            return filled(one_of({"IsNumber(%)", "IsDate(%)", "IsTime(%)", "Match(%, '^[ -m]+ ?[^a]$')"}),
                          {"string"}, depth);
        if (chance(8))
            return filled(one_of({"(Left(%, %) = %)", "(Mid(%, %) <> %)", "(Right(%, %) = %)"}),
                          {"string", "long", "string"}, depth);
        std::string type = chance(30) ? one_of({"string", "string", "date", "char"}) : one_of(numbers);
        return filled(one_of({"(% < %)", "(% = %)", "(% <> %)", "(% >= %)", "IsNull(%)"}), {type, type},
                      depth);
    }

    std::string computed_text(int depth) {
        if (chance(25))
            return filled(
                one_of({"(% + String(%))", "(% + String(%))", "(% + String(%, '#,##0.0#;(0);-;?'))"}),
                {"string", one_of(numbers)}, depth);
        if (chance(30))
            return filled(
                one_of({"Left(%, %)", "Mid(%, %)", "Right(%, %)", "Mid(%, %, 1)", "Fill(%, Mod(%, 30))",
                        "Replace(%, %, 1, 'xy')", "(% + Space(Mod(%, 9)))", "(% + Char(Mod(%, 300) + 300))"}),
                {"string", "long"}, depth);
        return filled(one_of({"(% + %)", "(% + %)", "Left(% + %, 9)", "(Upper(%) + Right(%, 2))", "Trim(%)",
                              "Reverse(%)", "(LeftTrim(%) + RightTrim(%))", "(Lower(Left(%, 1)) + %)"}),
                      {chance(80) ? "string" : "char", "string"}, depth);
    }

    std::string computed_number(const std::string& type, int depth) {
        if (!is_steady_ && chance(12))
            return filled(one_of({"Len(%)", "Pos(%, %)", "Asc(Mid(%, 2, 1))", "LastPos(%, %)"}),
                          {"string", "string"}, depth);
        if (!is_steady_ && chance(5)) return filled("UpperBound(%)", {"part[]"}, 1);
        if (!is_steady_ && chance(7))
            return filled(one_of({"DaysAfter(%, %)", "Year(%)", "Month(%)", "Day(%)", "DayNumber(%)",
                                  "SecondsAfter(Time(8, 0, Day(%)), RelativeTime(Time('7:30'), 99))",
                                  "Minute(Time(DateTime(%, Time(23, Day(%), 59))))"}),
                          {"date", "date"}, depth);
        if (type.starts_with("decimal") && chance(12))
            return filled(one_of({"(% / 100)", "(% / 4)", "(% / 10)", "(% / 8)", "(% / 7)"}),
                          {one_of({"long", "int", "longlong"})}, depth);
        std::string pattern = one_of({"(% + %)",
                                      "(% + %)",
                                      "(% - %)",
                                      "(% * %)",
                                      "(% * %)",
                                      "(% / %)",
                                      "Mod(%, % + 9)",
                                      "Mod(%, 7)",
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
                                      "Round(% - % / 12, 2)",
                                      "Truncate(% * %, 1)",
                                      "(% ^ 2)",
                                      "Ceiling(%)",
                                      "Truncate(% / %, 3)",
                                      "Long(%)",
                                      "Integer(%)",
                                      "Dec(%)",
                                      "Double(%)"});
        return filled(pattern, {type, chance(65) ? type : one_of(numbers), type}, depth);
    }

    std::string computed(const std::string& type, int depth) {
        if (is_array(type)) return filled("{%, %}", {item_of(type), item_of(type)}, depth);
        if (type == "any")
            return chance(20)
                       ? "(" + place(type, false) + one_of({" + ", " - ", " * "}) + place(type, false) + ")"
                       : value(one_of(held_types), depth);
        if (type == "blob") return filled("BlobMid(% + %, 2, 9)", {type, type}, depth);
        if (type == "boolean") return condition(depth);
        if (type == "date" && chance(15)) return filled("Date('2026-02-' + %)", {"string"}, depth);
        if (type == "date" && chance(70))
            return filled(one_of({"RelativeDate(%, Mod(%, 99))", "Date(DateTime(%, Time(%, 0, 0)))",
                                  "Date(Year(%), Mod(%, 14), 30)"}),
                          {type, "long"}, depth);
        if (type == "string") return computed_text(depth);
        if (type == "char") return filled("Mid(%, %, 1)", {"string", "long"}, depth);
        return is_number(type) ? computed_number(type, depth) : whole(type);
    }

    std::string literal(const std::string& type) {
        if (type == "string") return one_of({"'a'", "''", "' Some more '", "'~n'"});
        if (type.starts_with("decimal")) return one_of({"1.25", "0.005", "-7.5", "0", "3.037000499971"});
        if (type == "double") return "25e-1";
        return is_number(type) ? std::to_string(random_() % 5) : whole(type);
    }

    std::string steady_value(const std::string& type, int depth) {
        bool outer = std::exchange(is_steady_, true);
        std::string text = value(type, depth);
        is_steady_ = outer;
        return text;
    }

    std::string value(const std::string& type, int depth) {
        if (is_steady_ && is_number(type))
            return depth > 0 && chance(60) ? computed_number(type, depth)
                   : chance(35)            ? literal(type)
                                           : steady_variable(type);
        if (!is_steady_ && (is_number(type) || type == "boolean") && chance(20))
            return steady_value(type, depth);
        if (depth > 0 && chance(25))
            for (const function& each : std::span(functions_).first(callable_))
                if (each.result == type || (is_number(each.result) && is_number(type) && chance(30)))
                    return call(each, depth);
        bool can_compute = !is_array(type) || !is_number(item_of(type));
        if (depth > 0 && chance(55) && can_compute) return computed(type, depth);
        return chance(15) && !is_array(type) ? literal(type) : place(type, false);
    }

    std::mt19937 random_;
    std::string text_, result_;
    std::vector<std::string> types_ = single_types, counters_;
    std::vector<variable> variables_;
    std::vector<function> functions_;
    std::size_t callable_ = 0;  // of the functions
    int rests_ = 0;
    bool has_ancestor_ = false, is_steady_ = false;
};

struct outcome {
    std::string log;
    bool is_steady;  // no more is left after the last run than after the one before

    bool operator==(const outcome&) const = default;
};

// The second time round, the steps are linked.
outcome run(const script_program& program, const engine::translation_options& options, bool may_end_rings) {
    outcome made{};
    std::size_t before = 0, left = 0;
    script_run running(program);
    if (!running) return made;
    COB_THIS* session = running.session();
    engine::options_of(session) = options;
    // A text may get a block of its own, or lose it, in any run; what gets lost adds up in all of them.
    constexpr int compared = 3, most = 6;
    for (int i = 0; i < compared || (i < most && left > before); ++i) {
        if (may_end_rings) session->lifetimes->crowd = 0;
        const std::string log = running.call("run");
        if (i < compared) made.log += log;
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
        ob_run_garbage_collection(session, 1);
        before = std::exchange(left, shr_subpool_stats(session->heap, session->value_subpool).live_blocks);
    }
    made.is_steady = left <= before;
    return made;
}

TEST(RandomScripts, RunAlikeInBothLoops) {
    unsigned count = 30, first = 0;
    if (const char* wanted = std::getenv("OV_RANDOM_SCRIPTS")) std::sscanf(wanted, "%u,%u", &count, &first);
    for (unsigned seed = first; seed < first + count && !HasFailure(); ++seed) {
        SCOPED_TRACE("program " + std::to_string(seed));
        temporary_folder folder;
        std::string source = program_writer(seed).program();
        write_file(folder.path() / "random.sru", source);
        if (const char* kept = std::getenv("OV_RANDOM_SOURCE")) write_file(kept, source);
        script_program program(folder.path() / "random.sru");
        ASSERT_TRUE(program);
        const bool may_end_rings = source.find(noisy_end) == std::string::npos;
        const outcome exact = run(program, {.only_exact = true}, may_end_rings);
        EXPECT_TRUE(exact.is_steady);
        // With steps alone, and with machine code for all that has run once or a few times.
        for (std::uint32_t rounds : {engine::translation_options::never, 1 + seed % 3}) {
            SCOPED_TRACE("rounds " + std::to_string(rounds));
            const outcome translated = run(program, {.rounds = rounds}, may_end_rings);
            EXPECT_EQ(translated.log, exact.log);
            EXPECT_TRUE(translated.is_steady);
            for (std::int32_t opcode = 0; translated != exact && opcode < opcode_count; ++opcode)
                if (run(program, {.by_handler = opcode, .rounds = rounds}, may_end_rings) == exact)
                    std::cout << "right with the handler of " << opcode << "\n";
        }
    }
}

}  // namespace
