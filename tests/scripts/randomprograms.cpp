/*
 * Turns a seed into the source of one random program in a scripting language. The writer appends
 * text from top to bottom: types and shared variables, a base class with fixed helpers and random
 * routines, a descendant that replaces some of these, and last `run`, which calls them and
 * collects a log. Meanwhile it keeps lists of the variables and routines that may be named at that
 * point, and the inherited expression writer relies on them, so lists and text must change in
 * step. Its choices come from one generator, so an added or moved draw changes the programs of
 * existing seeds. Finally, text replacement exchanges some number types.
 */
#include "randomprograms.h"

#include <regex>

#include "randomexpressions.h"

namespace random_programs {

namespace {

// Every second node is a `noisy` one: nothing keeps it, and its constructor and destructor change variables.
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
    public function mixed new_mixed ()
        mixed made
        made.v = new_entry()
        return made
    end function
    public function guard new_guard ()
        guard made
        made.n = fuel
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
    public function string over (long value)
        return 'l' + String(value)
    end function
    public function string over (double value)
        return 'd' + String(value)
    end function
    public function string over (string value)
        return 's' + value
    end function
    public function string over (node value)
        value.n++
        return 'n'
    end function
    public function string over (entry value)
        value.s += 'e'
        return value.s
    end function
    public function string over (date value)
        return String(value)
    end function
    public subroutine later (long n, string s, part p, any v, string texts[])
        try
            note(n)
            note(s)
            note(p.d)
            note(UpperBound(texts))
            note(v)
        catch (runtimeerror e)
            note(e.number)
        end try
    end subroutine
    public subroutine note (any value)
        if IsNull(value) then seen += '-' else seen += Left(String(value), 40) + ' '
    end subroutine
)";
// Uses s0 and s7 (see also the destructor below) by number, so the items 0 and 7 of `types_` must
// be types that take a number and a text. new_node counts before it creates and makes a noisy node
// for even counts; 150 is even, so node 150 does reach the throw.
constexpr char noisy_class[] = R"(
    type noisy from node
    end type
    on noisy.create
        seen += ','
        s7 = 'n'
        n = fuel
        if Mod(nodes, 150) = 0 then throw create runtimeerror
    end on
)";
// This destructor shows when an object ends. In translated code that may be earlier for objects in a ring
// than in the exact loop, so these programs have may_end_rings off.
constexpr char noisy_end[] = R"(
    on noisy.destroy
        seen += '.'
        s0 = 1
        s7 = 'e'
)";

// The class `worker` has all routines, and its descendant `random` replaces some. Each routine calls only
// those before it.
class program_writer : expression_writer {
  public:
    // The types must be complete before the first routine is made, because new_function picks
    // results, parameters and arrays from them. A type that is listed twice is picked twice as
    // often. The entry "long[]" also guarantees that some_array finds something.
    explicit program_writer(unsigned seed) : expression_writer(seed) {
        types_.insert(types_.end(), {"char", "entry", "leaf", "long[]", "string[]", "part[]", "node[]"});
        for (const char* shape : {"[]", "[]", "[]", "[2]", "[2]", "[2, 1]", "[2, 1]"})
            types_.push_back(one_of(single_types) + shape);
        if (chance(40)) types_.insert(types_.end(), {"mixed", "mixed[]"});
        if (chance(20)) types_.insert(types_.end(), {"guard", "guard[]"});
        for (int i = 0; i < 6; ++i) functions_.push_back(new_function("g" + std::to_string(i)));
    }

    // May run once per writer, since it appends to the text and to the variables. The shared
    // variables are declared first and the fields of `worker` after them, and both stay listed to
    // the end, so all routines can use them.
    program written() {
        for (const auto& [name, fields] : members) {
            line("type " + name + " from " +
                 (name == "guard"      ? "nonvisualobject autoinstantiate"
                  : is_structure(name) ? "structure"
                                       : "nonvisualobject"));
            for (const variable& each : fields) line(declared(each));
            line("end type");
        }
        line(
            "type color from enumeration\nred, green\nblue = 10\nend type\ntype trouble from "
            "runtimeerror\nend type");
        line("// many objects\nshared worker me\nshared node last\nshared string seen");
        line(
            "shared long fuel, nodes, two = 2, most = 2147483647, least\nshared longlong huge = "
            "9223372036854775807\nshared double far = 1e19");
        declare("shared ", "s");
        text_ += noisy_class;
        line("on guard.destroy\nseen += ';'\nend on");
        // Half of the programs get the destructor that shows when nodes end. The flag goes out
        // with the source, so that the caller knows whether rings may be ended early.
        const bool may_end_rings = !chance(50);
        if (!may_end_rings) write_end();
        write_worker();
        line("global type random from worker\nend type");
        // From here on write_function starts each body with a call of the replaced routine.
        has_ancestor_ = true;
        // The loop variable is the member that limits calls: while g3 is written, only g0 to g2
        // may be called. Replacements keep to the same order, so no chain of calls comes back to a
        // routine except through super.
        for (callable_ = 0; callable_ < functions_.size(); ++callable_)
            if (chance(40)) write_function(functions_[callable_]);
        // The loop above has left `callable_` at the number of all routines, so `run` may call
        // each of them.
        write_run();
        return {text_, may_end_rings};
    }

  private:
    void line(const std::string& text) { text_ += text + "\n"; }
    // Replaces each % by the name.
    void line(const std::string& pattern, const std::string& name) {
        for (char each : pattern) text_ += each == '%' ? name : std::string(1, each);
        text_ += "\n";
    }
    // Prefers numbers and texts, for which translated code has the most steps.
    std::string some_type() { return chance(40) ? one_of(numbers) : chance(20) ? "string" : one_of(types_); }

    // The number in a name is the index of its type, so s4, f4 and l4 all have the type types_[4].
    // write_end and new_function build names from an index and depend on this. Locals get a value
    // at once; shared variables and fields get theirs from the routine `fill` and from `run`.
    void declare(const std::string& word, const std::string& prefix) {
        for (std::size_t i = 0; i < types_.size(); ++i) {
            variables_.push_back({prefix + std::to_string(i), types_[i]});
            line(word + declared(variables_.back()) + (prefix == "l" ? " = " + whole(types_[i]) : ""));
        }
    }

    // Each routine with random statements needs these locals, because write_steady_assignment
    // names them without looking whether they exist.
    void declare_steady() {
        for (const std::string& type : numbers) line(type + " " + steady_variable(type) + " = 2");
    }

    // Writes a destructor that may change an array in use.
    void write_end() {
        // This text leaves the destructor open; the lines below add its last statements and the
        // `end on`.
        text_ += noisy_end;
        const std::size_t changed = some_array();
        const std::string name = "s" + std::to_string(changed);
        // `none` has the item type of the chosen array, so that the assignment below fits
        // whichever array was drawn. It is never filled, so assigning it empties the array,
        // perhaps while a statement that made a node end is still working on it.
        line(item_of(types_[changed]) + " none[]\npart no_parts[]");
        line(one_of({"", "% = none", "% = none", "if fuel > 9 then %[1] = %[2]", "last = null",
                     "if IsValid(last) then last.parts = no_parts",
                     "if IsValid(next) then next.parts = parts"}),
             name);
        line("end on");
    }
    // Chooses an array with one dimension and without bounds.
    std::size_t some_array() {
        // Returns the index and not the type, since callers need both the type and the name of the
        // variable. "long[2]" and "long[2, 1]" do not end with "[]" and are drawn again.
        std::size_t found;
        do {
            found = random_() % types_.size();
        } while (!types_[found].ends_with("[]"));
        return found;
    }

    function new_function(const std::string& name) {
        function made{name, some_type(), chance(35), {}, {}};
        // Events return single items, and no routine returns an array with bounds: an event drawn
        // with "string[]" returns string, and a function drawn with "long[2]" returns long.
        if (made.is_event || has_bounds(made.result)) made.result = item_of(made.result);
        // The reference to an item must be the first parameter, because write_renewal takes the
        // type of the array from it. If types_[12] is "string[]", the routine may replace f12 or
        // s12 and has `ref string p0`.
        if (chance(30)) {
            const std::size_t renewed = some_array();
            made.renewed = one_of({"f", "s"}) + std::to_string(renewed);
            made.parameters.emplace_back("ref ", item_of(types_[renewed]));
        }
        // Adds none to three more parameters. A mode keeps its blank at the end, since `head` puts
        // it straight before the type and `parameter` compares it with the blank.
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
    // Gives for example "public function long g2 (ref string p0, long p1)". For an event this is
    // just the declaration inside the type; its body starts with the bare name.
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
        line("public subroutine tell ()");
        // Arrays are logged by their upper bound, entry and part by one field, and other
        // structures and classes, any and color not at all. A new type that no test here holds
        // back goes to `note` and must be one that String accepts.
        for (const variable& each : variables_)
            if (is_array(each.type))
                line("note(UpperBound(" + each.name + "))");
            else if (each.type == "entry" || each.type == "part")
                line("note(" + each.name + (each.type == "part" ? ".d)" : ".s)"));
            else if (!members.contains(each.type) && each.type != "any" && each.type != "color")
                line("note(" + each.name + ")");
        line("end subroutine");
        // Functions always get a body. An event may stay a declaration without one, and later
        // routines may call it nevertheless.
        for (callable_ = 0; callable_ < functions_.size(); ++callable_)
            if (!functions_[callable_].is_event || chance(70)) write_function(functions_[callable_]);
    }

    void write_function(const function& written) {
        // Parameters and locals are listed behind the lasting variables and cut off again at the
        // end, or the next routine would name variables that it does not have.
        std::size_t outer = variables_.size();
        result_ = written.result;
        for (std::size_t i = 0; i < written.parameters.size(); ++i)
            variables_.push_back(parameter(written, i));
        line(written.is_event ? "event " + written.name : head(written));
        // Every routine pays one unit of fuel, which bounds the calls of a round: with 40 units
        // the 40th call brings fuel to 0 and still runs, the 41st brings it to -1 and throws. The
        // three counters serve the three levels of nesting that write_block(3, ...) allows.
        line("fuel--\nif fuel < 0 then throw create runtimeerror\nlong i1, i2, i3");
        declare_steady();
        // Without these variables a routine may end without running any destructor.
        if (chance(70)) declare("", "l");
        // Comes after the locals, so that they can be passed as arguments too.
        if (has_ancestor_) line(call(written, 2, "super::"));
        if (!written.renewed.empty()) write_renewal(written);
        write_block(3, false);
        line("return " + value(result_, 2) + (written.is_event ? "\nend event" : "\nend function"));
        variables_.resize(outer);
    }

    void write_renewal(const function& of) {
        // The first parameter has the item type, so adding "[]" gives back the type of the array
        // to replace.
        const std::string type = of.parameters[0].second + "[]";
        if (chance(30)) write_assignment();
        // About 15 percent of the arrays become null, 25 percent get a whole new value and 60
        // percent any expression.
        line(of.renewed + " = " + (chance(15) ? "null" : chance(30) ? whole(type) : value(type, 2)));
        // Writes through the reference after the array has been replaced. If the caller passed an
        // item of that very array, p0 refers to an item of the array that was just given up.
        if (chance(50)) line("p0 = " + value(of.parameters[0].second, 1));
    }

    void write_run() {
        // Copied before the locals are declared, so that the rounds below renew just shared
        // variables and fields.
        std::vector<variable> lasting = variables_;
        // Shared variables outlive a call of `run`, so the log, the last node and the counts start
        // anew here. In the text for `least` a quote stands before the minus sign, which keeps the
        // replacement of negative numbers in make_program away from it.
        line(
            "public function string run ()\nseen = ''\nlast = null\nnodes = 0\nfuel = 0\nleast = "
            "Long('-2147483648')\nworker other = create "
            "worker\nother.fill()\nfill()");
        declare("", "l");
        declare_steady();
        for (int i = 0; i < 8; ++i) {
            line("fuel = 0");
            // The first round sets all shared variables; otherwise each variable has a chance of
            // 30 percent, so most rounds go on with what earlier ones left, even after a failure.
            for (const variable& each : lasting)
                if ((i == 0 && each.name[0] == 's') || chance(30)) line(each.name + " = " + whole(each.type));
            // `this` is a `random` and `other` a plain `worker`, so calls through `me` reach
            // either the replacements or the replaced routines, with separate fields but the same
            // shared variables.
            line(chance(70) ? "me = this" : "me = other");
            // Fuel is filled up only now, after the variables are set, so each round has the same
            // amount for its call and its notes.
            line("fuel = 40\ntry\n" + call(one_of(functions_), 2));
            for (int j = 0; j < 4; ++j) write_note();
            line(
                "catch (runtimeerror e)\nnote(e.number * 10000 + e.line)\nnote(e.text)\nend "
                "try\nYield()\ntell()");
        }
        // Drops the last objects that these two shared variables hold, so that they do not stay in
        // use between runs.
        line("me = null\nlast = null\nreturn seen\nend function");
    }

    // Writes a comparison for a loop. Often it is false, and the round does nothing else.
    void write_search() {
        std::string text =
            chance(30)   ? place("long", false) + " = " + place("long", false)
            : chance(30) ? place("any", false) + " = " + place("any", false)
                         : place("string", false) + " = " + (chance(70) ? place("string", false) : "'a'");
        if (chance(30)) text += " and " + place("long", false) + one_of({" > 0", " = 1", " <> 2"});
        // The inner statement may be exit or continue, which is right only because write_search is
        // called just for the body of a for loop.
        line("if " + text + " then");
        write_simple(true);
        line("end if");
    }

    // Compares the same two texts several times.
    void write_orders() {
        // Both places are drawn once and the operator anew for each test, so that the tests
        // compare the same pair, as in "s = t" and then "s < t".
        const std::string a = place("string", false), b = place("string", false);
        const auto test = [&] {
            return a + one_of({" = ", " = ", " <> ", " < ", " > ", " >= "}) + b + " then";
        };
        line("if " + test() + "\nnote(1)");
        // Either form leaves exactly one `if` open, which the last line closes.
        line((chance(50) ? "elseif " : "end if\nif ") + test() + "\nnote(2)");
        line("else\nnote(3)\nend if");
    }

    void write_note() {
        line("note(" + value(chance(40) ? "string" : chance(20) ? "any" : one_of(numbers), 2) + ")");
    }

    void write_block(int depth, bool in_loop) {
        // Writes 1 to depth + 1 statements more than none: one to five at depth 3, one or two at
        // depth 0, where nothing nests any more. Statements in a try of their own log a failure
        // and let the block go on; a failure in the others ends the block.
        for (unsigned i = random_() % (depth + 2) + 1; i--;)
            if (depth && chance(40))
                write_nested(depth, in_loop);
            else if (chance(40))
                write_simple(in_loop);
            else
                line("try"), write_simple(in_loop),
                    line("catch (runtimeerror failed)\nnote(failed.number)\nend try");
    }

    std::string loop_head(const std::string& counter) {
        // Mod by 4 keeps the ends between -3 and 3, so loops stay short whatever the value is: "1
        // to Mod(7, 4)" has three rounds. Two types are passed for the pattern with two signs; the
        // others use fewer.
        std::string range = one_of({"1 to 2", "1 to 2", "2 to 1 step -1", "1 to Mod(%, 4)",
                                    "1 to 2 step Mod(%, 3)", "2 to Mod(%, 4) step Sign(%)"});
        return "for " + counter + " = " + filled(range, {"long", "long"}, 1);
    }

    // Writes loops that take items out of arrays, put one in, exchange or copy some. @ and # are arrays, $ a
    // new one, & one for a single item, and % is the counter.
    void write_moves(const std::string& counter) {
        std::vector<std::string> types;
        for (const std::string& type : types_)
            if (type.ends_with("[]")) types.push_back(type);
        // Both places have the same type, so items can go either way, and they may be the same
        // array. The number makes the names unique, since one routine may contain several such
        // loops.
        const std::string type = one_of(types), a = place(type, true), b = place(type, true),
                          rest = "rest" + std::to_string(++rests_);
        // The direction matters. With {1, 2, 3}, copying each item up from the first on gives {1,
        // 1, 1}, while going down from the last gives {1, 1, 2, 3}, and the line after that loop
        // makes it {3, 1, 2, 3}. The first pattern drops the first item and gives {2, 3}.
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
        // Some patterns make the array longer each time they run. The test stops this: an array of
        // 8 items may still grow, one of 9 is left alone.
        line(item_of(type) + " " + rest + "[], kept" + rest + "\nk1 = 0\nif UpperBound(" + a + ") < 9 then");
        // Goes through the pattern sign by sign, so inserted names are not searched for signs
        // again.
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
        // The depth is part of the names of counters and caught errors. An inner loop thus uses i2
        // inside one with i3 and cannot disturb it, while neighbours on one level share a counter.
        std::string number = std::to_string(depth);
        auto part = [&](const std::string& text, bool is_loop) {
            line(text);
            write_block(depth - 1, is_loop);
        };
        // The numbers 4 to 6 lead to the default, so three in ten are try blocks and two in ten
        // for loops.
        switch (random_() % 10) {
            case 9:
                line("i" + number + " = 0\nwhile i" + number + " < 3" +
                     (chance(50) ? " and " + value("boolean", 2) : ""));
                // The counter must grow before the block, because a continue in the block would
                // skip a step at its end and the loop would not finish.
                line("i" + number + "++");
                // The counter is listed only while the body is written, so just the expressions
                // inside the loop are offered it.
                counters_.push_back("i" + number);
                write_block(depth - 1, true);
                counters_.pop_back();
                return line("end while");
            case 8: {
                const std::string type =
                    one_of({"decimal", "date", "double", "int", "time", "char", "color", "longlong"});
                line("case " + value(type, 2));
                part("when " + literal(type), in_loop);
                part("when " + value(type, 1) + ", " + value(type, 1), in_loop);
                if (type != "color") part("when " + value(type, 1) + " to " + value(type, 1), in_loop);
                part("else", in_loop);
                return line("end case");
            }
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
                // Also logs the value that the counter has after the loop, whether it ran to its
                // end or was left by exit.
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
                // `trouble` descends from runtimeerror, so the special handlers must stand before
                // the general one.
                if (chance(40)) part("catch (dividebyzeroerror d" + number + ")", in_loop);
                if (chance(40)) part("catch (trouble t" + number + ")", in_loop);
                part("catch (runtimeerror e" + number + ")\nnote(e" + number + ".number)", in_loop);
                if (chance(20)) line("throw e" + number);
                // The comma keeps the assignment under the same condition; as a statement of its
                // own it would be written after every try.
                if (chance(40)) line("finally\nnote(fuel)"), write_assignment();
                return line("end try");
        }
    }

    void write_simple(bool in_loop) {
        // A kind whose further condition fails goes on to the last line: leftovers of 3 to 8
        // become steady assignments, and 9 to 19, more than half, ordinary ones.
        unsigned kind = random_() % 20;
        if (kind < 3) return write_note();
        // The first routine has nothing to call, and the test of `callable_` also prevents a
        // remainder by zero.
        if (kind < 5 && callable_)
            return line(call(functions_[random_() % callable_], 2,
                             chance(25) ? one_of({"me.dynamic ", "this.dynamic "}) : ""));
        if (kind == 5) {
            std::string test = value("boolean", 2);
            // Outside of loops exit and continue have no meaning, so the routine returns or throws
            // instead. The return needs the `result_` that write_function has set for the current
            // routine.
            return line("if " + test + " then " +
                        (in_loop      ? one_of({"exit", "continue"})
                         : chance(70) ? "return " + value(result_, 2)
                         : chance(50) ? "throw create trouble"
                                      : "throw create runtimeerror"));
        }
        // The node may still be held by other variables, so later statements can meet a destroyed
        // object.
        if (kind == 6 && chance(30)) return line("destroy " + place("node", false));
        if (kind == 7 && chance(40)) return write_orders();
        if (kind == 8 && chance(15))
            return line(chance(20) ? "Yield()"
                                   : filled("me.post later(%, %, %, %, %)",
                                            {"long", "string", "part", "any", "string[]"}, 2));
        if (kind == 8 && chance(20))
            return line("BlobEdit(" + place("blob", true) + ", " + place("long", false) + ", " +
                        value(one_of({"long", "string", "date", "decimal", "double", "blob"}), 1) + ")");
        kind < 9 ? write_steady_assignment() : write_assignment();
    }

    void write_steady_assignment() {
        std::string type = one_of(numbers), target = steady_variable(type);
        target += one_of({" = ", " = ", " += "});
        line(target + steady_value(chance(70) ? type : one_of(numbers), 2));
        // Additions in loops would let k0 grow without end, and write_moves uses it as a subscript
        // and an offset.
        if (type == "long") line("if k0 > 99 then k0 = 3");
    }

    void write_assignment() {
        std::string type = some_type(), target = place(type, true);
        unsigned kind = random_() % 14;
        if (kind == 0 && !is_array(type) && !is_structure(type)) return line(target + " = null");
        if (kind == 1 && (is_number(type) || type == "any")) return line(target + one_of({"++", "--"}));
        // Copies between an array without bounds and the first listed one that has bounds and the
        // same items, in either direction. Without such a type an ordinary assignment follows.
        if (type.ends_with("[]") && chance(20))
            for (const std::string& other : types_)
                if (has_bounds(other) && item_of(other) == item_of(type))
                    return line(chance(50) ? target + " = " + place(other, false)
                                           : place(other, true) + " = " + place(type, false));
        if (type == "any" && chance(15))
            return line(target + " = " + place(one_of({"long[]", "string[]"}), false));
        if ((is_held_by_any(type) || type == "long[]" || type == "string[]") && chance(12))
            return line(target + " = " + place("any", false));
        // Kinds above 5 assign plainly. Below that, numbers compute in place, and texts append in
        // two spellings, "s += x" and "s = s + x".
        std::string how = kind > 5                       ? " = "
                          : is_number(type)              ? one_of({" += ", " += ", " -= ", " *= "})
                          : type == "string" && kind > 3 ? " = " + target + " + "
                          : type == "string"             ? " += "
                                                         : " = ";
        line(target + how + value(type, chance(30) ? 0 : 3));
        // A text that is appended to itself doubles in each round of a loop, so it is cut once it
        // is longer than 60.
        if (type == "string") line("if Len(" + target + ") > 60 then " + target + " = 'cut'");
    }

    std::string text_, result_;
    std::vector<std::string> types_ = single_types;
    int rests_ = 0;
};

}  // namespace

program make_program(unsigned seed) {
    program made = program_writer(seed).written();
    const auto replace = [&made](const char* pattern, const std::string& by) {
        made.source = std::regex_replace(made.source, std::regex(pattern), by);
    };
    // From uint on, these types have no values below zero.
    constexpr const char* wholes[] = {"int", "longptr", "uint", "byte", "ulong"};
    constexpr const char* amounts[] = {"decimal{0}", "decimal{1}", "decimal{4}", "decimal{8}", "decimal{18}"};
    // The divisors differ so that the exchanges combine. Seed 7 gives 7 / 3 = 2, so int becomes
    // uint, and 7 / 2 = 3, so decimal{2} becomes decimal{8}; 7 % 5 is 2, so double stays.
    const std::size_t whole = seed / 3 % std::size(wholes);
    // Whole words in lower case only: names that contain "int" and the function Int stay as they
    // are.
    replace("\\bint\\b", wholes[whole]);
    // Turns "(-3" into "(two - 3", a subtraction at run time. A minus sign followed by a blank is
    // an ordinary operator and does not match.
    if (whole > 1) replace("([ (,])-([0-9(])", "$1two - $2");
    if (seed % 5 == 4) replace("\\bdouble\\b", "real");
    if (seed % 2) replace("decimal\\{2\\}", amounts[seed / 2 % std::size(amounts)]);
    return made;
}

}  // namespace random_programs
