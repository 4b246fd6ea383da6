// A script calls every method of the controls in `classes_here`, as the class texts declare them: with usual
// arguments, and with each of them in turn beyond all limits and null.
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "folders.h"
#include "gui/user.h"
#include "run.h"

namespace {

namespace fs = std::filesystem;
using words = std::vector<std::string>;

// Turns the class texts into script programs and runs them as one application that counts wrong
// answers. read_classes() sorts the declarations by class or group; source_of() climbs from a
// control through its parents and hands their lines to program_of_calls, which makes calls of
// them. The test writes a window for each control, whose open event makes the calls, and an
// application that opens the windows in turn and adds up their counts. Declarations stay whole
// lines here until add() takes them apart.
struct described_class {
    std::string parent;
    words functions, groups;
};

// Classes and groups of functions by name.
std::map<std::string, described_class> read_classes() {
    const fs::path folder = source_folder("/runtime/classes");
    std::map<std::string, described_class> classes;
    // A `use` or `function` line belongs to the last head before it, so a text has to begin with a
    // head. The pointer stays valid while classes are added, because a std::map never moves its
    // elements.
    described_class* current = nullptr;
    // Each pattern has to match a whole line. From "class listbox 12 < dragobject" the head takes
    // "listbox" and "dragobject"; without a "<" the parent is empty, which later ends the climb in
    // source_of().
    const std::regex head("(?:class|group) (\\w+)(?: \\d+)?(?: < (\\w+))?.*"), use("  use (\\w+)"),
        function("  function \\w+ (\\w+)\\(.*\\) \\w+.*");
    for (const char* each : {"controls.txt", "lists.txt", "windows.txt"}) {
        std::ifstream text(folder / each);
        std::smatch found;
        for (std::string line; std::getline(text, line);) {
            if (std::regex_match(line, found, head)) {
                current = &classes[found[1]];
                current->parent = found[2];
            } else if (std::regex_match(line, found, use)) {
                current->groups.push_back(found[1]);
            } else if (std::regex_match(line, found, function)) {
                current->functions.push_back(line);
            }
        }
    }
    return classes;
}

// Returns values for an argument of this type: a usual one, then unusual ones.
words values_of(const std::string& type) {
    // add() takes the first value for the usual call, so the order matters. Names that begin with
    // "no_" are variables that variables() declares and sets to null.
    if (type == "int" || type == "long") return {"1", "0", "-1", "9999", "no_" + type};
    if (type == "string") return {"\"Oslo\"", "\"\"", "no_string"};
    if (type == "boolean") return {"true", "false", "no_boolean"};
    if (type == "date") return {"Today()", "no_date"};
    if (type == "time") return {"Now()", "no_time"};
    // Other types have a single value, a variable, so no call with a null is made for them.
    return {"a_" + type};
}

// Collects calls as script text and, beside them, the types they need. variables() is complete
// only after the last add().
class program_of_calls {
  public:
    std::string text;

    // Adds calls of a function. `line` declares it in the class texts.
    void add(const std::string& line) {
        static const std::regex whole("  function (\\w+) \\w+\\((.*)\\).*"), argument("(ref )?([\\w|]+).*");
        std::smatch found;
        std::regex_match(line, found, whole);
        // Without the brackets, "string item[, int index]" reads "string item, int index", so such
        // arguments are given too.
        const std::string name = found[1],
                          arguments = std::regex_replace(found[2].str(), std::regex("[\\[\\]]"), "");
        std::vector<words> choices;
        std::stringstream parts(arguments);
        // An empty list of arguments ends this loop at once and leaves one call, such as
        // "it.reset()".
        for (std::string part; std::getline(parts >> std::ws, part, ',');) {
            std::smatch split;
            std::regex_match(part, split, argument);
            const std::string type = split[2].str().substr(0, split[2].str().find('|'));
            types.insert(type);
            // A `ref` argument needs a variable to write to, so it never gets a literal. Of
            // alternatives such as "int|string" the first type counts.
            choices.push_back(split[1].matched ? words{"a_" + type} : values_of(type));
        }
        words usual;
        for (const words& each : choices) usual.push_back(each[0]);
        add_call(name, usual);
        // One argument changes at a time while the others stay usual. For a string and an int this
        // gives 1 + 2 + 4 = 7 calls.
        for (std::size_t which = 0; which < choices.size(); ++which)
            for (std::size_t other = 1; other < choices[which].size(); ++other) {
                words changed = usual;
                changed[which] = choices[which][other];
                add_call(name, changed);
            }
    }

    std::string variables() const {
        std::string lines;
        for (const std::string& type : types) {
            lines += "    " + type + " a_" + type + "\n";
            if (values_of(type).size() > 1)
                lines += "    " + type + " no_" + type + "\n    SetNull(no_" + type + ")\n";
        }
        return lines;
    }

  private:
    void add_call(const std::string& name, const words& arguments) {
        std::string call = "it." + name + "(";
        for (const std::string& each : arguments) call += (call.back() == '(' ? "" : ", ") + each;
        call += ")";
        const bool has_null = call.find("no_") != call.npos;
        // The shown call stands within a string of the script, where its own double quotes would
        // end that string.
        std::string shown = std::regex_replace(call, std::regex("\""), "'");
        // fill() comes before each call, so that what one call removes or changes does not spoil
        // the next. A call that throws a runtimeerror never reaches note() and does not count as
        // wrong.
        text += "    fill()\n    try\n        note(\"" + shown + "\", " + (has_null ? "true, " : "false, ") +
                call + ")\n    catch (runtimeerror refused)\n    end try\n";
    }

    std::set<std::string> types;
};

struct filled_class {
    const char* name;
    const char* content;
};
// The contents run again before every call, so those that add items first remove the old ones. In
// the tree, the inner insertitemlast() returns the item under which "Centre" goes.
constexpr filled_class classes_here[] = {
    {"listbox", "it.reset()\n    it.additem(\"Oslo\")\n    it.additem(\"Rome\")"},
    {"picturelistbox", "it.reset()\n    it.additem(\"Oslo\", 1)\n    it.additem(\"Rome\", 1)"},
    {"dropdownlistbox", "it.reset()\n    it.additem(\"Oslo\")\n    it.selectitem(1)"},
    {"dropdownpicturelistbox", "it.reset()\n    it.additem(\"Oslo\", 1)"},
    {"listview",
     "it.view = listviewreport\n    it.deleteitems()\n    it.deletecolumns()\n"
     "    it.addcolumn(\"Town\", left, 500)\n    it.additem(\"Oslo\", 1)\n    it.additem(\"Rome\", 1)"},
    {"treeview", "it.deleteitem(0)\n    it.insertitemlast(it.insertitemlast(0, \"Oslo\", 1), \"Centre\", 1)"},
    {"singlelineedit", "it.text = \"Ann Lee\"\n    it.selecttext(2, 3)"},
    {"multilineedit", "it.text = \"Ann~r~nLee\"\n    it.selecttext(2, 3)"},
    {"editmask", "it.text = \"12\""},
    {"monthcalendar", "it.settoday(Today())"},
    {"datepicker", "it.settoday(Today())"},
    {"hprogressbar", "it.position = 5"},
    {"vtrackbar", "it.position = 5"},
    {"animation", "it.enabled = true"},
    {"picture", "it.enabled = true"},
};

std::string source_of(const filled_class& tried, std::map<std::string, described_class>& classes) {
    program_of_calls calls;
    // The climb leaves out dragobject and whatever is above it. An unknown name gets an empty
    // entry from the map, whose empty parent ends the loop.
    for (std::string name = tried.name; name != "dragobject" && !name.empty(); name = classes[name].parent) {
        for (const std::string& each : classes[name].functions) calls.add(each);
        for (const std::string& group : classes[name].groups)
            for (const std::string& each : classes[group].functions) calls.add(each);
    }
    const std::string window = std::string("with_") + tried.name;
    // After a null argument, a result counts as wrong if it is not null and its text is greater
    // than "0": "0" passes, "1" counts.
    return "global type " + window + " from window\n    long wrong\nend type\n\n" +
           "public subroutine note (string what, boolean has_null, any result)\n" +
           "    if has_null and not IsNull(result) then\n        if String(result) > \"0\" then wrong += "
           "1\n" +
           "    end if\nend subroutine\n\npublic subroutine fill ()\n    " + tried.content +
           "\nend subroutine\n\nevent open\n" + calls.variables() + calls.text +
           "end event\n\ntype it from " + tried.name + " within " + window +
           "\n    width = 900, height = 600\nend type\n";
}

}  // namespace

TEST(Methods, OfAllControlsTakeAnyArguments) {
    const temporary_folder folder;
    const fs::path sources = folder.path() / "methods";
    fs::create_directory(sources);
    auto classes = read_classes();
    std::string open;
    for (const filled_class& each : classes_here) {
        const std::string window = std::string("with_") + each.name;
        write_file(sources / (window + ".srw"), source_of(each, classes));
        // The calls run in the window's open event, so `wrong` is final after Open() and is read
        // before Close().
        open += "    " + window + " its_" + each.name + "\n    Open(its_" + each.name +
                ")\n    wrong += its_" + each.name + ".wrong\n" + "    Close(its_" + each.name + ")\n";
    }
    write_file(sources / "methods.sra",
               "global type methods from application\n    long wrong\nend type\n\nevent open\n" + open +
                   "end event\n\nevent close\n    message.longparm = wrong\nend event\n");
    const tests::user user;
    EXPECT_EQ(tests::run(sources), 2) << "A date picker takes a date or a time alone; no other method does "
                                         "anything with a null";
}
