// Random programs that pass structures, whole arrays and references to their parts around, change what others
// are using, and fail anywhere. Nobody knows their results, but both loops must give the same, and a second
// run must leave no more cells than the first. RANDOM_PROGRAMS=FIRST,COUNT tries others; the last one stays
// in the file that RANDOM_SOURCE names.
#include <random>

#include "objects.h"
#include "script.h"

namespace {

struct variable {
    std::string name, type;
    bool is_read_only = false;
};
struct function {
    std::string name, result;
    std::vector<std::pair<std::string, std::string>> parameters;  // mode and type
};

const std::vector<std::string> numbers{"long", "int", "longlong", "double", "decimal"};
const std::vector<std::string> types{"long",      "int",      "longlong", "double", "decimal", "string",
                                     "any",       "blob",     "date",     "part",   "node",    "long[]",
                                     "decimal[]", "string[]", "part[]",   "node[]"};
const std::map<std::string, std::vector<variable>> members{
    {"part", {{"n", "long"}, {"s", "string"}, {"d", "decimal"}, {"texts", "string[]"}, {"owner", "node"}}},
    {"node", {{"n", "long"}, {"s", "string"}, {"x", "double"}, {"parts", "part[]"}, {"next", "node"}}}};

bool is_array(const std::string& type) { return type.ends_with("[]"); }
std::string item_of(const std::string& type) { return type.substr(0, type.size() - 2); }
bool is_number(const std::string& type) { return std::ranges::count(numbers, type); }
std::string declared(const variable& each) {
    return is_array(each.type) ? item_of(each.type) + " " + each.name + "[]" : each.type + " " + each.name;
}

// A value with all its items and objects.
std::string whole(const std::string& type) {
    if (is_array(type)) return "{" + whole(item_of(type)) + ", " + whole(item_of(type)) + "}";
    if (members.contains(type)) return "new_" + type + "()";
    return type == "string" || type == "any" ? "'ab'"
           : type == "blob"                  ? "Blob('c')"
           : type == "date"                  ? "Date('2026-02-03')"
                                             : "3";
}

constexpr char always_there[] = R"(
    public function part new_part ()
        part made
        made.texts = {'p', 'q'}
        made.owner = last
        return made
    end function
    public function node new_node ()
        node made = create node
        made.next = last
        made.parts = {new_part(), new_part()}
        if not IsValid(last) then made.next = made
        last = made
        return made
    end function
    public subroutine note (any value)
        if IsNull(value) then seen += '-' else seen += Left(String(value), 12) + ' '
    end subroutine
)";

class program_writer {
  public:
    explicit program_writer(unsigned seed) : random_(seed) {}

    std::string program() {
        for (const auto& [name, fields] : members) {
            line("type " + name + " from " + (name == "part" ? "structure" : "nonvisualobject"));
            for (const variable& each : fields) line(declared(each));
            line("end type");
        }
        line(
            "// many objects\nglobal type random from nonvisualobject\nrandom me\nnode last\nstring "
            "seen\nlong fuel");
        declare("", "f");
        line("end type");
        declare("shared ", "s");
        text_ += always_there;
        for (int i = 0; i < 5; ++i) write_function("g" + std::to_string(i));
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

    void declare(const std::string& word, const std::string& prefix) {
        for (std::size_t i = 0; i < types.size(); ++i) {
            variables_.push_back({prefix + std::to_string(i), types[i]});
            line(word + declared(variables_.back()) + (prefix == "l" ? " = " + whole(types[i]) : ""));
        }
    }

    void write_function(const std::string& name) {
        std::size_t outer = variables_.size();
        function made{name, result_ = one_of(types), {}};
        std::string head;
        for (unsigned i = random_() % 4; i--;) {
            auto [mode, type] =
                made.parameters.emplace_back(one_of({"", "", "ref ", "ref ", "readonly "}), one_of(types));
            variables_.push_back({"p" + std::to_string(i), type, mode == "readonly "});
            head += (head.empty() ? "" : ", ") + mode + declared(variables_.back());
        }
        line("public function " + result_ + " " + name + " (" + head + ")");
        line("fuel--\nif fuel < 0 then throw create runtimeerror\nlong i1, i2, i3");
        declare("", "l");
        write_block(3, false);
        line("return " + value(result_, 2) + "\nend function");
        functions_.push_back(made);
        variables_.resize(outer);
    }

    void write_run() {
        std::vector<variable> lasting = variables_;
        line("public function string run ()\nme = this\nseen = ''");
        declare("", "l");
        for (int i = 0; i < 8; ++i) {
            for (const variable& each : lasting)
                if (i == 0 || chance(50)) line(each.name + " = " + whole(each.type));
            line("fuel = 40\ntry\n" + call(one_of(functions_), 2));
            for (int j = 0; j < 4; ++j) write_note();
            line("catch (runtimeerror e)\nnote(e.number * 10000 + e.line)\nend try");
        }
        line("me = null\nlast = null\nreturn seen\nend function");
    }

    void write_note() { line("note(" + value(chance(50) ? "string" : one_of(numbers), 2) + ")"); }

    void write_block(int depth, bool in_loop) {
        for (unsigned i = random_() % 4 + 1; i--;)
            depth&& chance(35) ? write_nested(depth, in_loop) : write_simple(in_loop);
    }

    void write_nested(int depth, bool in_loop) {
        std::string number = std::to_string(depth);
        auto part = [&](const std::string& head, bool is_loop) {
            line(head);
            write_block(depth - 1, is_loop);
        };
        switch (random_() % 5) {
            case 0:
                part("if " + condition() + " then", in_loop);
                part("else", in_loop);
                return line("end if");
            case 1: part("for i" + number + " = 1 to 2", true); return line("end for");
            case 2:
                part("case " + value("long", 2) + "\nwhen 0 to 3, 6", in_loop);
                part("else", in_loop);
                return line("end case");
            default:
                part("try", in_loop);
                part("catch (runtimeerror e" + number + ")", in_loop);
                if (chance(40)) line("finally\nnote(fuel)\nl5 = l5 + 'f'");
                return line("end try");
        }
    }

    void write_simple(bool in_loop) {
        std::string type = one_of(types);
        unsigned kind = random_() % 20;
        if (kind < 3) return write_note();
        if (kind < 5 && !functions_.empty()) return line(call(one_of(functions_), 2));
        if (kind == 5) {
            std::string test = condition();
            return line("if " + test + " then " +
                        (in_loop      ? one_of({"exit", "continue"})
                         : chance(70) ? "return " + value(result_, 2)
                                      : "throw create runtimeerror"));
        }
        if (kind == 6 && chance(30)) return line("destroy " + place("node", false));
        std::string target = place(type, true);
        if (kind == 7 && !is_array(type) && type != "part") return line(target + " = null");
        if (kind == 8 && is_number(type)) return line(target + one_of({"++", "--"}));
        bool adds = kind > 8 && kind < 13 && (is_number(type) || type == "string");
        line(target + (adds ? " += " : " = ") + value(type, 3));
    }

    std::string condition() {
        std::string type = chance(30) ? one_of({"string", "date"}) : one_of(numbers), text = value(type, 2);
        text += one_of({" < ", " <> ", " >= "});
        text += value(type, 1);
        if (chance(70)) return text;
        text += one_of({" and ", " or "});
        return text + "(" + condition() + ")";
    }

    void find_places(const std::string& text, const std::string& type, const std::string& wanted, int depth,
                     std::vector<std::string>& found) {
        if (type == wanted) found.push_back(text);
        if (is_array(type)) return find_places(text + "[?]", item_of(type), wanted, depth, found);
        if (!members.contains(type) || depth == 0) return;
        for (const variable& each : members.at(type))
            find_places(text + "." + each.name, each.type, wanted, depth - 1, found);
    }

    std::string place(const std::string& type, bool is_written) {
        std::vector<std::string> found;
        int depth = static_cast<int>(random_() % 3);
        for (const variable& each : variables_)
            if (!is_written || !each.is_read_only) find_places(each.name, each.type, type, depth, found);
        std::string text = one_of(found);
        if (text[0] == 'f' && chance(40)) text = one_of({"me.", "this."}) + text;
        for (std::size_t at; (at = text.find('?')) != text.npos;)
            text.replace(at, 1, chance(5) ? "Mod(Abs(" + value("long", 1) + "), 3) + 1" : one_of({"1", "2"}));
        return text;
    }

    std::string call(const function& called, int depth) {
        std::string text = one_of({"", "", "me.", "this."}) + called.name + "(";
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

    std::string computed(const std::string& type, int depth) {
        if (is_array(type)) return filled("{%, %}", {item_of(type), item_of(type)}, depth);
        if (type == "any") return value("string", depth);
        if (type == "blob") return filled("BlobMid(% + %, 2, 9)", {type, type}, depth);
        if (type == "string" && chance(25)) return filled("(% + String(%))", {type, "long"}, depth);
        if (type == "string")
            return filled(one_of({"Left(% + %, 9)", "(Upper(%) + Right(%, 2))"}), {type, type}, depth);
        if (!is_number(type)) return whole(type);
        if (chance(20))
            return chance(50) ? filled("Len(%)", {"string"}, depth) : filled("UpperBound(%)", {"part[]"}, 1);
        return filled(one_of({"(% + %)", "(% + %)", "(% - %)", "(% * %)", "Mod(%, % + 9)"}),
                      {type, one_of({type.c_str(), "long"})}, depth);
    }

    std::string value(const std::string& type, int depth) {
        if (depth > 0 && chance(30))
            for (const function& each : functions_)
                if (each.result == type || (is_number(each.result) && is_number(type) && chance(30)))
                    return call(each, depth);
        if (depth > 0 && chance(45) && type != "long[]" && type != "decimal[]") return computed(type, depth);
        return chance(8) && !is_array(type) ? whole(type) : place(type, false);
    }

    std::mt19937 random_;
    std::string text_, result_;
    std::vector<variable> variables_;
    std::vector<function> functions_;
};

std::string result_of(const script_program& program, which_loop loop) {
    script_run run(program, loop);
    if (!run) return {};
    auto cells_after_run = [&, session = run.session()] {
        run.call("run");
        ob_run_garbage_collection(session, 1);
        return shr_subpool_stats(session->heap, session->value_subpool).live_blocks;
    };
    std::string result = run.call("run");
    std::size_t cells = cells_after_run();
    EXPECT_EQ(cells_after_run(), cells) << (loop == which_loop::exact ? "exact" : "translated");
    return result;
}

TEST(RandomPrograms, RunAlikeInBothLoops) {
    unsigned first = 0, count = 8;
    if (const char* wanted = std::getenv("RANDOM_PROGRAMS")) std::sscanf(wanted, "%u,%u", &first, &count);
    for (unsigned seed = first; seed < first + count; ++seed) {
        temporary_folder folder;
        std::string source = program_writer(seed).program();
        write_file(folder.path() / "random.sru", source);
        if (const char* kept = std::getenv("RANDOM_SOURCE")) write_file(kept, source);
        script_program program(folder.path() / "random.sru");
        EXPECT_EQ(result_of(program, which_loop::translated), result_of(program, which_loop::exact));
        ASSERT_FALSE(HasFailure()) << "program " << seed;
    }
}

}  // namespace
