// Each type is sent in each way to another session, program or component: alone and as an array, as argument,
// result, variable and field, as an item of a list and in an `any`. What arrives must be what was sent, or
// the caller gets an error and nothing has run.
#include "../folders.h"
#include "../freeport.h"
#include "../memoryorb.h"
#include "../testbus.h"
#include "appserver/server.h"
#include "com/com.h"
#include "objmgr/processmanager.h"
#include "script.h"

namespace {

enum way : unsigned { shared = 1, connection = 2, corba = 4, components = 8, bus = 16 };
constexpr unsigned to_components = components | bus;

struct type {
    const char* name;
    const char* declared;
    std::vector<const char*> items;  // the values to send; null is sent, too
    unsigned refused = 0;            // the ways that refuse the type
    const char* differ = "a <> b";
    bool is_structure = false;
    // The ways that are not tried: they don't have the type, or refuse only some of its values.
    unsigned skipped = 0;
};

constexpr const char* other_object = "IsValid(a) <> IsValid(b)";
const type types[] = {
    {"int", "int", {"5", "-32768", "32767"}},
    {"uint", "uint", {"5", "65535"}},
    {"long", "long", {"5", "-2147483647", "2147483647"}},
    {"ulong", "ulong", {"5", "4294967295"}},
    {"longlong", "longlong", {"5", "-9007199254740993"}, connection},
    {"longptr", "longptr", {"5", "4294967295"}},
    {"byte", "byte", {"5", "255"}, connection},
    {"char", "char", {"'a'", "'~~'"}},
    {"real", "real", {"5", "-1.5", "3e38"}},
    {"double", "double", {"5", "1e300", "0.1"}},
    {"decimal", "decimal", {"5", "12.50", "0.001"}},
    {"long_decimal", "decimal", {"-12345678901234567890.12"}, 0, "a <> b", false, bus},
    {"string", "string", {"\"five\"", "\"\"", "\"Gr\u00fc\u00dfe \u20ac\""}},
    {"boolean", "boolean", {"true", "false"}},
    {"date", "date", {"Date(2026, 1, 5)", "Date(1899, 12, 30)", "Date(9999, 12, 31)"}},
    {"time", "time", {"Time(\"10:00:00\")", "Time(\"00:00:00\")", "Time(\"23:59:59.999999\")"}},
    {"datetime",
     "datetime",
     {"DateTime(Date(2026, 1, 5))", "DateTime(Date(1899, 12, 30))", "DateTime(\"2026-01-05 10:00:00.25\")"}},
    {"blob", "blob", {"Blob(\"five\")", "Blob(\"\")"}},
    {"any",
     "any",
     {"5", "\"five\"", "Date(2026, 1, 5)", "Time(\"10:00:00\")", "DateTime(Date(2026, 1, 5))", "12.25",
      "mood.angry"},
     corba,
     "a <> b",
     false,
     bus},
    {"enumeration", "alignment", {"center"}},
    {"own_enumeration", "mood", {"mood.angry", "mood.calm"}},
    {"structure", "plain", {"plain_of(5)"}, to_components, "a.a <> b.a", true},
    {"structure_blob", "pictured", {"pictured_of(5)"}, to_components, "a.b <> b.b", true},
    {"structure_any", "loose", {"loose_of(5)"}, corba | to_components, "a.b <> b.b", true},
    {"structure_longlong", "large", {"large_of(5)"}, connection | to_components, "a.a <> b.a", true},
    {"structure_object",
     "holding",
     {"holding_of(5)"},
     connection | corba | to_components,
     "a.a <> b.a",
     true},
    {"object", "helper", {"create helper"}, 0, other_object, true, corba | to_components},
    {"datastore",
     "datastore",
     {"create datastore"},
     connection | corba,
     other_object,
     true,
     shared | to_components},
    {"oleobject",
     "oleobject",
     {"create oleobject"},
     connection | corba,
     other_object,
     true,
     shared | to_components},
    {"exception",
     "runtimeerror",
     {"create runtimeerror"},
     connection | corba,
     other_object,
     true,
     shared | to_components},
};

std::string replaced(std::string text, const std::map<std::string, std::string>& words) {
    for (const auto& [word, by] : words)
        for (std::size_t at = 0; (at = text.find(word, at)) != text.npos; at += by.size())
            text.replace(at, word.size(), by);
    return text;
}

// Repeats the text for each type, alone and as an array.
std::string for_each_type(const std::string& text) {
    std::string all;
    for (const type& each : types)
        for (const bool is_array : {false, true})
            all += replaced(text, {{"TYPE", each.declared},
                                   {"NAME", std::string(each.name) + (is_array ? "_list" : "")},
                                   {"[]", is_array ? "[]" : ""},
                                   {"FIRST", is_array ? "[1]" : ""},
                                   {"ALONE", is_array ? ""
                                                      : std::string("far.f_") + each.name +
                                                            "_list[2] = given\n                got = far.f_" +
                                                            each.name + "_list[2]"},
                                   {"ITEM", each.items[0]}});
    return all;
}

constexpr const char* told_types[] = {"byte",   "int",     "uint",    "long", "ulong",  "longlong",
                                      "double", "decimal", "boolean", "char", "string", "date"};

// A class that returns its arguments, for calls from `worker`. Each class numbers the types that it uses. The
// structures here make its numbers differ.
std::string mirror() {
    return "type padding from structure\n    inet one\nend type\ntype more_padding from padding\nend type\n\n"
           "global type mirror from nonvisualobject\nend type\n" +
           for_each_type(R"(
public function TYPE[] echo_NAME (TYPE given[])
    return given
end function
)");
}

std::string worker() {
    std::string fields = "global type worker from nonvisualobject\n    long runs\n";
    std::string tellers =
        "\npublic function any same (any given)\n    runs += 1\n    return given\nend function\n"
        "public subroutine set_same (ref any place, any given)\n    runs += 1\n"
        "    place = given\nend subroutine\n";
    for (const char* const declared : told_types)
        tellers += replaced(R"(
public function string told_TYPE (TYPE given)
    runs += 1
    return String(given)
end function
public function string told_TYPE_list (TYPE given[])
    runs += 1
    return String(given[1])
end function
)",
                            {{"TYPE", declared}});
    return fields + for_each_type("    TYPE f_NAME[]\n") + "end type\n" + tellers + for_each_type(R"(
public function TYPE[] echo_NAME (TYPE given[])
    mirror other = create mirror
    runs += 1
    return other.echo_NAME(given)
end function
public function TYPE[] give_NAME ()
    TYPE given[]
    runs += 1
    givenFIRST = ITEM
    return given
end function
public subroutine set_NAME (ref TYPE place[], TYPE given[])
    runs += 1
    place = given
end subroutine
)");
}

constexpr char calls[] = R"(
private function boolean differ_NAME (TYPE a, TYPE b)
    if IsNull(a) <> IsNull(b) then return true
    if IsNull(a) then return false
    return DIFFER
end function
private function boolean differ_NAME_list (TYPE a[], TYPE b[])
    long i
    if UpperBound(a) <> UpperBound(b) then return true
    for i = 1 to UpperBound(a)
        if differ_NAME(a[i], b[i]) then return true
    end for
    return false
end function
private subroutine fill_NAME (ref TYPE all[], boolean has_null)
    all = {}
    ITEMS
end subroutine
public function string try_NAME ()
    TYPE all[]
    string told, failures
    long i, way
    for way = 1 to last_way
        fill_NAME(all, way <= last_with_nulls)
        for i = 1 to UpperBound(all)
            if way = 4 and i > 1 then exit
            told = ask_NAME(way, all[i])
            if told <> "" then failures += "way " + String(way) + ", item " + String(i) + ": " + told + "; "
        end for
    end for
    return failures
end function
public function string try_NAME_list ()
    TYPE all[], first[]
    string told, failures
    long way
    for way = 1 to last_way
        fill_NAME(all, way <= last_with_nulls)
        first[1] = all[1]
        if way = 4 then all = first
        told = ask_NAME_list(way, all)
        if told <> "" then failures += "way " + String(way) + ": " + told + "; "
    end for
    return failures
end function
)";
constexpr char asks[] = R"(
private function string ask_NAME (long way, TYPE given[])
    TYPE got[]
    any answer
    mirror other = create mirror
    far.runs = 0
    try
        case way
            when 1
                got = far.echo_NAME(other.echo_NAME(given))
            when 2
                far.set_NAME(got, given)
            when 3
                far.f_NAME = given
                got = far.f_NAME
            when 4
                got = far.give_NAME()
            MORE
        end case
    catch (runtimeerror why)
        if far.runs = 0 then return "refused: " + why.text
        return "ran, and: " + why.text
    end try
    if differ_NAME(given, got) then return "arrived otherwise"
    return ""
end function
)";

// Further steps, which CORBA can't do with all these values.
constexpr char further_asks[] = R"(
            when 5
                answer = far.echo_NAME(given)
                far.set_NAME(got, answer)
            when 6
                got = given
                ALONE
            when 7
                got = far.same(given)
            when 8
                far.set_same(answer, given)
                got = answer
)";

std::string caller(const std::string& head, way by) {
    std::string text = head + for_each_type(replaced(asks, {{"MORE", by == corba ? "" : further_asks}}));
    for (const type& each : types) {
        std::string items;
        int count = 0;
        for (const char* const item : each.items)
            items += "all[" + std::to_string(++count) + "] = " + item + "\n    ";
        if (!each.is_structure || by != corba)
            items += "if has_null then all[" + std::to_string(count + 1) + "] = null";
        text += replaced(
            calls, {{"TYPE", each.declared}, {"NAME", each.name}, {"ITEMS", items}, {"DIFFER", each.differ}});
    }
    return text;
}

// Writes the program "calls". Its statements in `connect` make the object `far`.
void write_program(const std::filesystem::path& folder, way by, const std::string& variables,
                   const std::string& connect, const std::string& finish, const std::string& more = "") {
    // The bus can't send null at all, and attributes of CORBA can't be null.
    const std::string last_with_nulls = by == bus ? "0" : by == corba ? "2" : "3";
    // In an `any`, the bus sends dates as texts, and items of enumerations as numbers.
    const std::string last_way = by == bus ? "6" : by == corba ? "4" : "8";
    std::filesystem::create_directories(folder);
    constexpr const char* bytes = "    made.b = Blob(\"more bytes than a number has\")\n";
    for (const auto& [name, field, filled] : {std::tuple("plain", "long", ""),
                                              {"pictured", "blob", bytes},
                                              {"loose", "any", bytes},
                                              {"large", "longlong", ""},
                                              {"holding", "datastore", ""}}) {
        const std::string of = name;
        write_file(folder / (of + ".srs"),
                   "global type " + of + " from structure\n    long a\n    " + field + " b\nend type\n");
        write_file(folder / (of + "_of.srf"), "global function " + of + " " + of + "_of (long a)\n    " + of +
                                                  " made\n    made.a = a\n" + filled +
                                                  "    return made\nend function\n");
    }
    write_file(folder / "helper.sru", "global type helper from nonvisualobject\n    long a\nend type\n");
    write_file(folder / "mood.sru", "global type mood from enumeration\n    calm, angry\nend type\n");
    write_file(folder / "shop.sra",
               "global type shop from application\nend type\n\nevent connectionbegin\n    return "
               "connectprivilege\nend event\n");
    write_file(folder / "mirror.sru", mirror());
    write_file(folder / "worker.sru", worker());
    write_file(
        folder / "calls.sru",
        caller("global type calls from nonvisualobject\n    long last_with_nulls = " + last_with_nulls +
                   "\n    long last_way = " + last_way + "\n" + variables +
                   "end type\n\npublic subroutine connect ()\n" + connect +
                   "end subroutine\n\npublic subroutine finish ()\n" + finish + "end subroutine\n" + more,
               by));
}

constexpr char registering[] = R"(
public subroutine register ()
    oleobject orvant
    string id
    orvant = create oleobject
    orvant.newobject("Orvant.Application")
    orvant.librarylist = "LIBRARY"
    orvant.generateguid(id)
    orvant.generateregfile(id, "worker", "Shop.Worker", 1, 0, "Takes and gives", "FILE") // => 0
end subroutine
)";

int run_ovcom(const std::string& what, const std::filesystem::path& file) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "ovcom";
    const auto started = shr::watched_program::start({{program, what, file}, {}, "", {}});
    return started ? started->wait()->code : -1;
}

void try_all(script_run& run, way by) {
    EXPECT_EQ("", run.call("connect"));
    for (const type& each : types)
        for (const char* const suffix : {"", "_list"}) {
            if (each.skipped & by) continue;
            const std::string told = run.call(std::string("try_") + each.name + suffix);
            const bool is_refused =
                told.find("way 4: refused") != told.npos || told.find("way 4, item 1: refused") != told.npos;
            const bool is_as_told = each.refused & by ? is_refused && told.find("ran, and") == told.npos
                                                      : told == "string " || told == "string";
            EXPECT_TRUE(is_as_told) << each.name << suffix << ": " << told;
        }
    run.call("finish");
}

// Only the program's first session can serve, and this thread has it.
void try_as_first(const std::filesystem::path& source, way by) {
    const script_program program(source);
    ASSERT_TRUE(program);
    script_run run(program);
    ASSERT_TRUE(run);
    ASSERT_TRUE(ob_register_session_with_process(run.session()));
    auto served = by == corba
                      ? appserver::serve(run.session(), {.application = "shop", .orb = {}, .properties = {}})
                      : nullptr;
    try_all(run, by);
    served = nullptr;
    EXPECT_TRUE(objmgr::leave_process(run.session()));
}

}  // namespace

TEST(TravellingThreads, BetweenSessions) {
    const temporary_folder folder;
    write_program(folder.path() / "calls", shared, "    worker far\n",
                  "    SharedObjectRegister(\"worker\", \"far\")\n    SharedObjectGet(\"far\", far)\n",
                  "    SharedObjectUnregister(\"far\")\n");
    try_as_first(folder.path() / "calls", shared);
}

TEST(TravellingThreads, ByConnection) {
    const temporary_folder folder;
    const std::string port = std::to_string(free_port());
    const auto ends_at = [&](const std::string& end) {
        return "    " + end + ".drivernameset(\"Winsock\")\n    " + end + ".applicationnameset(\"" + port +
               "\")\n";
    };
    write_program(folder.path() / "calls", connection,
                  "    worker far\n    connection link\n    connectionlistener door\n",
                  "    door = create connectionlistener\n    link = create connection\n" + ends_at("door") +
                      ends_at("link") +
                      "    door.startlistening()\n    link.connecttoserver()\n    link.createinstance(far)\n",
                  "    link.disconnectserver()\n    door.stoplistening()\n");
    try_as_first(folder.path() / "calls", connection);
}

TEST(TravellingThreads, ByCorba) {
    const temporary_folder folder;
    write_program(folder.path() / "calls", corba, "    worker far\n    connection link\n",
                  "    link = create connection\n    link.drivernameset(\"AppServer\")\n"
                  "    link.locationnameset(\"iiop://0:0\")\n    link.applicationnameset(\"shop\")\n"
                  "    link.useridset(\"ada\")\n    link.connecttoserver()\n    link.createinstance(far)\n",
                  "    link.disconnectserver()\n");
    memory_orb adapter;
    orb::use_adapter(&adapter);
    try_as_first(folder.path() / "calls", corba);
    orb::use_adapter(nullptr);
}

constexpr char teller[] = R"(global type teller from nonvisualobject
    long count = 7
    any thing
end type
public function point made ()
    point place
    return place
end function
public function string told (point place, tone how)
    if how = tone.high then return String(place) + " high"
    return String(place)
end function
public function string drawn (route way)
    point place
    place = way.points[1]
    return String(place)
end function
public function tone[] highest (int number)
    tone all[]
    all[1] = tone.low
    if number > 1 then all[1] = tone.high
    return all
end function
public function string told_any (any given)
    point place
    place = given
    return String(place)
end function
public function string told_list (any given[])
    return "taken"
end function
public function any as_any ()
    point place
    return place
end function
public function any[] as_list ()
    any all[]
    all[1] = tone.high
    return all
end function
public subroutine as_variable (ref any given)
    point place
    given = place
end subroutine
)";
// Functions of the client.
constexpr char helpers[] = R"(
private function any[] listed (any one)
    any all[]
    all[1] = one
    return all
end function
private function string stored (teller far, any one)
    far.thing = one
    return "stored"
end function
private function string changed (teller far)
    any given
    far.as_variable(given)
    return "changed"
end function
private function string posted (teller far, hearing link, any one)
    long i
    far.post told_any(one)
    for i = 1 to 1000
        if link.heard <> "" then exit
        Sleep(0.02)
        Yield()
    end for
    return link.heard
end function
)";
constexpr char hearing[] = R"(global type hearing from connection
    string heard
end type
event error
    heard = "event: " + String(number) + " " + text
end event
)";
constexpr char opener[] = R"(global type open from application
end type
global connectionlistener door
event open
    door = create connectionlistener
    door.drivernameset("Winsock")
    door.applicationnameset("PORT")
    door.startlistening()
end event
event connectionbegin
    return connectprivilege
end event
)";
constexpr char asker[] = R"(global type asker from nonvisualobject
end type
public function string ask ()
    connection link = create connection
    teller far
    point place
    route way
    long i
    place = {1, 2}
    way.points[1] = place
    link.drivernameset("DRIVER")
    link.locationnameset("LOCATION")
    link.applicationnameset("APPLICATION")
    link.useridset("ada")
    for i = 1 to 1000
        if link.connecttoserver() = 0 then exit
        Sleep(0.02)
    end for
    link.createinstance(far)
    try
        return far.ASK
    catch (runtimeerror e)
        return e.text
    end try
end function
)";

// Runs a program that serves its objects at a port, and as CORBA components.
class served_program {
  public:
    // The folder must have the application "open".
    served_program(const std::filesystem::path& folder, std::string port) : port_(std::move(port)) {
        const std::string orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant",
                          library = folder.parent_path() / "open.ovd";
        EXPECT_EQ(
            0, shr::watched_program::start({{orvant, "--build", library, folder}, {}, "", {}})->wait()->code);
        listener_ = shr::watched_program::start({{orvant, library}, {}, "", {}});
        host_ = shr::watched_program::start(
            {{orvant, "--serve", library, "at=127.0.0.1:0"}, {}, "", {STDOUT_FILENO}});
        for (char next; read(host_->pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) address_ += next;
        address_.erase(0, address_.rfind(' ') + 1);
    }
    std::string reached_by(const std::string& source, bool by_corba) const {
        return replaced(source, {{"DRIVER", by_corba ? "AppServer" : "Winsock"},
                                 {"LOCATION", by_corba ? address_ : ""},
                                 {"APPLICATION", by_corba ? "open" : port_}});
    }

  private:
    const std::string port_;
    std::string address_;
    decltype(shr::watched_program::start({})) listener_, host_;
};

// Client and server may declare a type differently if each value still arrives as it was.
TEST(Travelling, DeclarationsOfBothEndsAreCompared) {
    const temporary_folder folder;
    const auto write = [&](const std::string& name, const std::string& main, const char* fields,
                           const char* items) {
        const std::filesystem::path made = folder.path() / name;
        std::filesystem::create_directories(made);
        write_file(made / (name + (name == "open" ? ".sra" : ".sru")), main);
        write_file(made / "teller.sru",
                   replaced(teller, {{"long count", name == "asker" ? "real count" : "long count"},
                                     {"tone.high", name == "asker" ? "tone.low" : "tone.high"},
                                     {"String(place)",
                                      name == "asker" ? "\"\"" : "String(place.x) + String(place.y)"}}));
        write_file(made / "point.srs",
                   std::string("global type point from structure\n    ") + fields + "\nend type\n");
        write_file(made / "hearing.sru", hearing);
        write_file(made / "route.srs", "global type route from structure\n    point points[]\nend type\n");
        write_file(made / "tone.sru",
                   std::string("global type tone from enumeration\n    ") + items + "\nend type\n");
        return made;
    };
    const std::string port = std::to_string(free_port());
    const served_program server(write("open", replaced(opener, {{"PORT", port}}), "long x, y", "low, high"),
                                port);

    constexpr struct {
        const char *fields, *items, *call, *answer;
        bool goes_by_corba = true;
    } cases[] = {
        {"long x, y", "low, high", "far.told(place, tone.high)", "12 high"},
        {"long left, top", "low, high, higher", "far.told(place, tone.high)", "12 high"},
        {"long y, x", "low, high", "far.told(place, tone.high)", "point"},
        {"long y, x", "low, high", "far.told_any(place)", "point", false},
        {"long y, x", "low, high", "far.dynamic told(place, tone.high)", "point", false},
        {"long x, y", "low, high", "far.drawn(way)", "12"},
        {"long y, x", "low, high", "far.drawn(way)", "point"},
        {"long y, x", "low, high", "far.made().x", "point"},
        {"int x, y", "low, high", "far.told(place, tone.high)", "point"},
        {"long x, y", "low, high", "far.count", "count"},
        {"long x, y", "high, low", "far.told(place, tone.high)", "tone"},
        {"long x, y", "low, high, higher", "far.told(place, tone.higher)", "tone.higher is declared"},
        {"long x, y", "low, loud", "far.told(place, tone.low)", "12"},
        {"long x, y", "low, loud", "far.told(place, tone.loud)", "tone.loud is declared"},
        {"long x, y", "low, loud", "far.highest(1)[1] = tone.low", "true"},
        {"long x, y", "low, loud", "far.highest(2)[1] = tone.low", "tone.loud is declared"},
        {"long x, y", "low", "far.highest(2)[1] = tone.low", "tone.high is declared"},
        {"long x, y", "low, high", "far.told_list(listed(place))", "taken", false},
        {"long y, x", "low, high", "far.told_list(listed(place))", "point is declared", false},
        {"long x, y", "low, loud", "far.told_list(listed(tone.loud))", "tone.loud is declared", false},
        {"long x, y", "low, high", "stored(far, listed(place))", "stored", false},
        {"long y, x", "low, high", "stored(far, place)", "point is declared", false},
        {"long y, x", "low, high", "stored(far, listed(place))", "point is declared", false},
        {"long x, y", "low, loud", "stored(far, tone.loud)", "tone.loud is declared", false},
        {"long x, y", "low, high", "UpperBound(far.as_list())", "1", false},
        {"long x, y", "low", "UpperBound(far.as_list())", "tone.high is declared", false},
        {"long y, x", "low, high", "ClassName(far.as_any())", "point is declared", false},
        {"long y, x", "low, high", "changed(far)", "point is declared", false},
        {"long y, x", "low, high", "posted(far, link, place)", "event: 50 ", false}};
    for (const auto& each : cases)
        for (const bool by_corba : {false, true}) {
            if (by_corba && !each.goes_by_corba) continue;
            SCOPED_TRACE(std::string(each.fields) + "; " + each.items + "; " + each.call);
            const std::string source =
                replaced(server.reached_by(asker, by_corba),
                         {{"far.ASK", std::string("String(") + each.call + ")"},
                          {"connection link = create connection", "hearing link = create hearing"}}) +
                helpers;
            const script_program program(write("asker", source, each.fields, each.items));
            script_run run(program);
            EXPECT_NE(run.call("ask").find(each.answer), std::string::npos) << run.call("ask");
        }
}

// The client declares a value as each of these types, and the server as each of them: as a result, and as a
// field of an argument or a result.
struct declaration {
    const char *name, *type, *array = "", *value;
};
const declaration declarations[] = {{"int", "int", "", "5"},
                                    {"long", "long", "", "5"},
                                    {"decimal", "decimal", "", "5"},
                                    {"string", "string", "", "\"five\""},
                                    {"char", "char", "", "'5'"},
                                    {"boolean", "boolean", "", "true"},
                                    {"date", "date", "", "Date(2026, 1, 5)"},
                                    {"blob", "blob", "", "Blob(\"five\")"},
                                    {"tone", "tone", "", "tone.high"},
                                    {"point", "point", "", "{1, 2}"},
                                    {"spot", "spot", "", "{1, 2}"},
                                    {"helper", "helper", "", "create helper"},
                                    {"any", "any", "", "5"},
                                    {"longs", "long", "[]", "{5}"},
                                    {"three_longs", "long", "[3]", "{5, 6, 7}"},
                                    {"strings", "string", "[]", "{\"five\"}"},
                                    {"points", "point", "[]", "{}"}};

void write_declarations(const std::filesystem::path& folder, bool is_client, const std::string& main) {
    std::filesystem::create_directories(folder);
    write_file(folder / (is_client ? "asker.sru" : "open.sra"), main);
    write_file(folder / "tone.sru", "global type tone from enumeration\n    low, high\nend type\n");
    write_file(folder / "helper.sru", "global type helper from nonvisualobject\nend type\n");
    for (const char* const name : {"point", "spot"})
        write_file(folder / (std::string(name) + ".srs"),
                   std::string("global type ") + name + " from structure\n    long x, y\nend type\n");
    std::string teller = "global type teller from nonvisualobject\n    long runs\nend type\n";
    for (const declaration& client : declarations)
        for (const declaration& server : declarations) {
            const declaration& own = is_client ? client : server;
            const std::string name = std::string(client.name) + "_as_" + server.name;
            write_file(folder / ("with_" + name + ".srs"), "global type with_" + name +
                                                               " from structure\n    " + own.type + " a" +
                                                               own.array + "\nend type\n");
            teller += replaced(R"(
public function RESULT give_NAME ()
    TYPE given ARRAY
    runs += 1
    given = VALUE
    return given
end function
public function with_NAME wrap_NAME ()
    with_NAME given
    runs += 1
    given.a = VALUE
    return given
end function
public subroutine fill_NAME (ref with_NAME given[])
    runs += 1
    given[1].a = VALUE
end subroutine
public subroutine take_NAME (with_NAME given)
    runs += 1
end subroutine
)",
                               {{"RESULT", own.type + std::string(*own.array ? "[]" : "")},
                                {"TYPE", own.type},
                                {" ARRAY", own.array},
                                {"VALUE", own.value},
                                {"NAME", name}});
        }
    write_file(folder / "teller.sru", teller);
}

TEST(Travelling, OtherDeclarationsArriveOrNothingRuns) {
    const temporary_folder folder;
    const std::string port = std::to_string(free_port());
    write_declarations(folder.path() / "open", false, replaced(opener, {{"PORT", port}}));
    const served_program started(folder.path() / "open", port);
    std::string source = replaced(asker, {{"    teller far\n", ""},
                                          {"    point place\n    route way\n", ""},
                                          {"    place = {1, 2}\n    way.points[1] = place\n", ""},
                                          {"end type\n", "    connection link\n    teller far\nend type\n"},
                                          {"connection link = create", "link = create"},
                                          {"far.ASK", "String(far.runs)"}});
    for (const declaration& client : declarations)
        for (const declaration& server : declarations) {
            // Whether an `any` fits depends on its value.
            if (std::string_view(server.name) == "any") continue;
            const bool is_same = client.name == server.name && std::string_view(client.name) != "helper";
            source += replaced(R"(
public function string try_NAME ()
    string failures
    TYPE got ARRAY
    with_NAME one, all[]
    long way
    one.a = VALUE
    for way = 1 to 4
        if not IsValid(far) then link.createinstance(far)
        far.runs = 0
        try
            case way
                when 1
                    got = far.give_NAME()
                when 2
                    one = far.wrap_NAME()
                when 3
                    far.fill_NAME(all)
                when 4
                    far.take_NAME(one)
            end case
        catch (runtimeerror why)
            if way = 4 and not IsValid(far) then continue       // a component that was told nonsense
            if far.runs > 0 then failures += String(way) + " ran, and: " + why.text + "; "
            if IS_SAME and far.runs = 0 then failures += String(way) + " is refused: " + why.text + "; "
        end try
    end for
    return failures
end function
)",
                               {{"IS_SAME", is_same ? "true" : "false"},
                                {"TYPE", client.type},
                                {" ARRAY", client.array},
                                {"VALUE", client.value},
                                {"NAME", std::string(client.name) + "_as_" + server.name}});
        }
    for (const bool by_corba : {false, true}) {
        write_declarations(folder.path() / "asker", true, started.reached_by(source, by_corba));
        const script_program program(folder.path() / "asker");
        ASSERT_TRUE(program);
        script_run run(program);
        EXPECT_EQ(run.call("ask"), "string 0");
        for (const declaration& client : declarations)
            for (const declaration& server : declarations)
                // For an `any`, or an object of a component, only the value tells whether it can be passed.
                if (std::string_view(server.name) != "any" &&
                    !(by_corba && std::string_view(server.name) == "helper" && client.name == server.name)) {
                    const std::string name = std::string("try_") + client.name + "_as_" + server.name;
                    EXPECT_EQ(run.call(name), "string ") << name << (by_corba ? " by AppServer" : "");
                }
    }
}

// The members that a served class declares: each type as field, argument, reference and result. All of them
// can be sent in both directions.
struct served_member {
    const char *name, *type, *array, *value, *shown, *gives, *field_type = type;
};
constexpr served_member served_members[] = {
    {"int", "int", "", "5", "String(IT)", "5"},
    {"uint", "uint", "", "65535", "String(IT)", "65535"},
    {"long", "long", "", "-5", "String(IT)", "-5"},
    {"ulong", "ulong", "", "4294967295", "String(IT)", "4294967295"},
    {"longptr", "longptr", "", "5", "String(IT)", "5"},
    {"real", "real", "", "1.5", "String(IT)", "1.5"},
    {"double", "double", "", "0.1", "String(IT)", "0.1"},
    {"decimal", "decimal", "", "1.2345", "String(IT)", "1.2345"},
    {"cents", "decimal{2}", "", "1.2345", "String(IT)", "1.23"},
    {"euros", "decimal{0}", "", "1.2345", "String(IT)", "1"},
    {"prices", "decimal{1}", "[]", "{0, 1.25}", "String(IT[2])", "1.3"},
    {"table", "decimal{1}", "[0 to 1, 2]", "{0, 1.25, 0, 0}", "String(IT[1, 1])", "1.3"},
    {"string", "string", "", "\"five\"", "IT", "five"},
    {"char", "char", "", "'a'", "String(IT)", "a"},
    {"boolean", "boolean", "", "true", "String(IT)", "true"},
    {"date", "date", "", "Date(2026, 1, 5)", "String(IT)", "2026-01-05"},
    {"time", "time", "", "Time(\"10:00:00\")", "String(IT)", "10:00:00"},
    {"datetime", "datetime", "", "DateTime(Date(2026, 1, 5))", "String(Date(IT))", "2026-01-05"},
    {"blob", "blob", "", "Blob(\"five\")", "String(IT)", "five"},
    {"code", "blob", "", "Blob(\"fives\", encodingutf8)", "Left(String(IT, encodingutf8), 4)", "five",
     "blob{4}"},
    {"tone", "tone", "", "tone.high", "String(IT = tone.high)", "true"},
    {"tones", "tone", "[]", "{tone.low, tone.high}", "String(IT[2] = tone.high)", "true"},
    {"alignment", "alignment", "", "alignment.center", "String(IT = alignment.center)", "true"},
    {"point", "point", "", "place", "String(IT.x)", "1.3"},
    {"points", "point", "[2]", "{place, place}", "String(IT[2].x)", "1.3"},
    {"teller", "teller", "", "far", "String(IsValid(IT))", "true"},
    {"tellers", "teller", "[]", "{far, far}", "IT[2].known", "teller"}};

constexpr char giving[] = R"(
public function RESULT give_NAME (TYPE given ARRAY, ref TYPE changed ARRAY)
    changed = given
    return given
end function
)";
constexpr char trying[] = R"(
public function string try_NAME ()
    TYPE given ARRAY, got ARRAY, changed ARRAY
    FIELD kept ARRAY
    point place
    place.x = 1.25
    given = VALUE
    got = far.give_NAME(given, changed)
    far.a_NAME = given
    kept = far.a_NAME
    return SHOWN
end function
)";
constexpr char served_class[] = R"(global type teller from nonvisualobject
    string known = "teller"
    constant tone best = tone.high
    map::spot corner
    secret hidden
FIELDSend type
type secret from structure
    long n
end type
public function secret tell_secret ()
    return hidden
end function
)";
constexpr char connecting[] = R"(
public function string try_connecting ()
    connection nowhere = create connection
    remote_teller it = create remote_teller
    nowhere.drivernameset("Local")
    nowhere.connecttoserver()
    return String(it.SetConnect(nowhere)) + " " + ClassName(it) + " " + String(far.best = tone.high) + " " + String(it.corner.x)
end function
)";

TEST(Travelling, ProxiesDoWhatTheirClassesDo) {
    std::string fields, functions, tries;
    for (const served_member& each : served_members) {
        const auto shown = [&](const char* name) { return replaced(each.shown, {{"IT", name}}); };
        const std::map<std::string, std::string> texts = {
            {" ARRAY", each.array},
            {"FIELD", each.field_type},
            {"NAME", each.name},
            {"RESULT", std::string(each.type) + (*each.array ? "[]" : "")},
            {"SHOWN", shown("got") + " + \" \" + " + shown("changed") + " + \" \" + " + shown("kept")},
            {"TYPE", each.type},
            {"VALUE", each.value}};
        fields += replaced("    FIELD a_NAME ARRAY\n", texts);
        functions += replaced(giving, texts);
        tries += replaced(trying, texts);
    }
    const std::string its_class = replaced(served_class, {{"FIELDS", fields}}) + functions,
                      port = std::to_string(free_port());
    const temporary_folder folder;
    const std::filesystem::path open = folder.path() / "open", client = folder.path() / "asker";
    for (const std::filesystem::path& each : {open, client}) {
        std::filesystem::create_directory(each);
        write_file(each / "teller.sru", its_class);
        write_file(each / "tone.sru", "global type tone from enumeration\n    low, high\nend type\n");
        write_file(each / "point.srs", "global type point from structure\n    decimal{1} x\nend type\n");
        write_file(each / "spot.srs",
                   "namespace map\nglobal type spot from structure\n    decimal{1} x\nend type\n");
    }
    write_file(open / "open.sra", replaced(opener, {{"PORT", port}}));
    const served_program server(open, port);
    // Only the class from which the proxy is built has the proxy's name; the served one needs none.
    write_file(open / "teller.sru",
               replaced(its_class, {{"string known", "string proxyname = \"remote_teller\", known"}}));
    const std::string orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant",
                      proxy = client / "remote_teller.srx";
    ASSERT_EQ(0, shr::watched_program::start({{orvant, "--build", proxy, open}, {}, "", {}})->wait()->code);

    std::string source = replaced(asker, {{"    teller far\n", ""},
                                          {"    point place\n    route way\n", ""},
                                          {"    place = {1, 2}\n    way.points[1] = place\n", ""},
                                          {"end type\n", "    connection link\n    teller far\nend type\n"},
                                          {"connection link = create", "link = create"},
                                          {"far.ASK", "far.known"}}) +
                         tries;
    for (const bool has_class : {true, false})
        for (const bool is_proxy : {false, true})
            for (const bool by_corba : {false, true}) {
                if (!has_class && !is_proxy) continue;
                SCOPED_TRACE(std::string(is_proxy ? "proxy" : "class") + (has_class ? "" : " alone") +
                             (by_corba ? " by AppServer" : ""));
                if (!has_class) std::filesystem::remove(client / "teller.sru");
                write_file(
                    client / "asker.sru",
                    replaced(
                        server.reached_by(source + (is_proxy ? connecting : ""), by_corba),
                        is_proxy
                            ? std::map<std::string,
                                       std::string>{{"    teller ", "    remote_teller "},
                                                    {"link.createinstance(far)",
                                                     "far = create remote_teller\n    far.SetConnect(link)"}}
                            : std::map<std::string, std::string>()));
                const script_program program(client);
                ASSERT_TRUE(program);
                script_run run(program);
                EXPECT_EQ(run.call("ask"), "string teller");
                for (const served_member& each : served_members) {
                    const std::string gives = each.gives;
                    EXPECT_EQ(run.call("try_" + std::string(each.name)),
                              "string " + gives + ' ' + gives + ' ' + gives)
                        << each.name;
                }
                if (!is_proxy) continue;
                EXPECT_EQ(run.call("try_connecting"), "string 50 remote_teller true 0.0");
            }
}

constexpr char measuring[] = R"(global type teller from nonvisualobject
    decimal{PLACES} rate
end type
public function string price (decimal{PLACES} euros)
    return String(euros)
end function
public function string net (decimal{2} euros)
    return String(euros)
end function
public function string told (slim it)
    return String(it.euros) + " " + String(it.code, encodingansi)
end function
public function slim made ()
    slim it
    it.euros = 1.5
    return it
end function
public function broad given ()
    broad it
    it.euros = 1.5
    return it
end function
)";

// A value with more decimal places or bytes than the other end declares is refused, and not cut.
TEST(Travelling, NothingIsCut) {
    const temporary_folder folder;
    const std::string port = std::to_string(free_port());
    const auto write = [&](const std::string& name, const std::string& main, const char* fields,
                           const char* broad_fields) {
        const std::filesystem::path made = folder.path() / name;
        std::filesystem::create_directories(made);
        write_file(made / (name + (name == "open" ? ".sra" : ".sru")), main);
        write_file(made / "teller.sru", replaced(measuring, {{"PLACES", name == "open" ? "2" : "4"}}));
        write_file(made / "slim.srs",
                   std::string("global type slim from structure\n") + fields + "end type\n");
        write_file(made / "broad.srs",
                   std::string("global type broad from structure\n") + broad_fields + "end type\n");
        return made;
    };
    constexpr char narrow[] = "    decimal{2} euros\n    blob{4} code\n",
                   wide[] = "    decimal{4} euros\n    blob{8} code\n";
    const served_program server(write("open", replaced(opener, {{"PORT", port}}), narrow, wide), port);
    constexpr struct {
        const char *call, *answer;
    } cases[] = {{"far.price(0.0349)", "argument euros of price can't be passed"},
                 {"far.price(1.5)", "1.50"},
                 {"far.net(0.0349)", "0.03"},  // both ends declare 2 places
                 {"far.told(one)", "1.50 AB12"},
                 {"far.told(longer)", "argument it of told can't be passed"},
                 {"far.told(finer)", "argument it of told can't be passed"},
                 {"String(far.made().euros)", "1.50"},
                 {"String(far.given().euros)", "broad is declared otherwise"}};
    for (const auto& each : cases)
        for (const bool by_corba : {false, true}) {
            const std::string source =
                replaced(server.reached_by(asker, by_corba),
                         {{"    point place\n    route way\n", "    slim one, longer, finer\n"},
                          {"    place = {1, 2}\n    way.points[1] = place\n",
                           "    one.euros = 1.5\n    one.code = Blob(\"AB12\", encodingansi)\n    longer = "
                           "one\n    finer = one\n"
                           "    longer.code = Blob(\"AB123456\", encodingansi)\n    finer.euros = 0.0349\n"},
                          {"far.ASK", each.call}});
            const script_program program(write("asker", source, wide, narrow));
            script_run run(program);
            const std::string told = run.call("ask");
            EXPECT_NE(told.find(each.answer), std::string::npos) << each.call << ": " << told;
        }
}

// The client makes a call while the server is busy with a posted one, and ends. Its call must not begin.
TEST(Travelling, NothingBeginsForWhoHasGone) {
    const temporary_folder folder;
    const std::string port = std::to_string(free_port()), base = folder.path();
    const auto write = [&](const std::string& name, const std::string& main) {
        std::filesystem::create_directories(folder.path() / name);
        write_file(folder.path() / name / (name + ".sra"), main);
        write_file(folder.path() / name / "teller.sru", replaced(R"(global type teller from nonvisualobject
end type
public subroutine hold ()
    leave("held")
    while not FileExists("BASE/go")     // Sleep() would let the next call in
    end while
end subroutine
public subroutine leave (string name)
    long file
    file = FileOpen("BASE/" + name, fileline, filewrite)
    FileClose(file)
end subroutine
)",
                                                                 {{"BASE", base}}));
        return (folder.path() / name).string();
    };
    const std::string open =
        write("open", replaced(opener, {{"PORT", port}}) + replaced(R"(event connectionend
    teller here = create teller
    here.leave("ended")
end event
)",
                                                                    {{"BASE", base}}));
    const std::string till = write("till", replaced(R"(global type till from application
end type
event open
    connection link = create connection
    teller far
    long i
    link.drivernameset("Winsock")
    link.applicationnameset("PORT")
    for i = 1 to 1000
        if link.connecttoserver() = 0 then exit
        Sleep(0.02)
    end for
    link.createinstance(far)
    far.leave("called")
    far.post hold()
    far.post leave("posted")
    while not FileExists("BASE/held")
    end while
    far.leave("booked")
end event
)",
                                                    {{"PORT", port}, {"BASE", base}}));
    const std::string orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant";
    const auto server = shr::watched_program::start({{orvant, open}, {}, "", {}});
    const auto wait_for = [&](const char* name) {
        while (!exists(folder.path() / name))
            if (server->wait(5)) return ADD_FAILURE() << "The server has ended before " << name;
    };
    {
        const auto client = shr::watched_program::start({{orvant, till}, {}, "", {}});
        wait_for("held");
        // If this is too short for the client to send its call, nothing is tested.
        client->wait(300);
        client->stop();
        client->wait();
    }
    write_file(folder.path() / "go", "");
    wait_for("ended");
    EXPECT_TRUE(exists(folder.path() / "posted"));
    EXPECT_FALSE(exists(folder.path() / "booked"));
}

// Registers the class. Clients call it in their own process, or over the bus.
class TravellingToComponents : public testing::TestWithParam<way> {
  protected:
    TravellingToComponents() {
        setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
        test_bus::shared();
        com::thread_use::begin();
    }
    ~TravellingToComponents() override {
        com::thread_use::end();
        unsetenv("ORVANT_REGISTRY");
    }

    // Calls `call` with a running program that has these functions, too.
    template <typename Call>
    void with_program(const std::string& functions, Call&& call) const {
        const std::string library = folder.path() / "worker.ovl", file = folder.path() / "worker.reg";
        write_program(folder.path() / "calls", GetParam(), "    oleobject far\n",
                      std::string("    far = create oleobject\n    far.") +
                          (GetParam() == bus ? "openobject(\"dbus:Shop.Worker/Shop/Worker\")"
                                             : "newobject(\"Shop.Worker\")") +
                          "\n",
                      "", replaced(registering, {{"LIBRARY", library}, {"FILE", file}}) + functions);
        {
            const script_program program(folder.path() / "calls");
            ASSERT_TRUE(program);
            copy_file(program.library(), library);
            script_run run(program);
            ASSERT_TRUE(run);
            EXPECT_EQ("", run.call("register"));
            EXPECT_EQ(0, run_ovcom("register", file));
            call(run);
        }
        EXPECT_EQ(0, run_ovcom("unregister", file));
    }

    struct told_case {
        const char *given, *told, *told_by_bus = nullptr;  // if that differs
    };
    // `functions` has the function `case_0` for the first case, and so on.
    void expect_told(const std::string& functions, std::span<const told_case> cases) const {
        with_program(functions, [&](script_run& run) {
            run.call("connect");
            for (std::size_t i = 0; i < cases.size(); ++i) {
                const told_case& each = cases[i];
                const bool differs = GetParam() == bus && each.told_by_bus;
                EXPECT_EQ(run.call("case_" + std::to_string(i)),
                          std::string("string ") + (differs ? each.told_by_bus : each.told))
                    << each.given;
            }
        });
    }

    const temporary_folder folder;
};

TEST_P(TravellingToComponents, Arrives) {
    with_program("", [](script_run& run) { try_all(run, GetParam()); });
}

// Scripts pass each value to all told types in turn, alone and in a list. "-" means that it is refused and
// nothing has run. The compiler doesn't know how the other end declares it.
TEST_P(TravellingToComponents, FitsOrIsRefused) {
    constexpr told_case cases[] = {
        {"12", "12 12 12 12 12 12 12 12 true - 12 - "},
        {"-1", "- -1 - -1 - -1 -1 -1 true - -1 - "},
        {"300", "- 300 300 300 300 300 300 300 true - 300 - "},
        {"70000", "- - - 70000 70000 70000 70000 70000 true - 70000 - "},
        {"4294967295", "- - - - 4294967295 4294967295 4294967295 4294967295 true - 4294967295 - "},
        {"2e0", "2 2 2 2 2 2 2 2 true 2 2 - "},
        {"2.5", "- - - - - - 2.5 2.5 true - 2.5 - "},
        {"2.5e0", "- - - - - - 2.5 2.5 true - 2.5 - "},
        {"1e300", "- - - - - - 1e+300 - true - 1e+300 - "},
        {"12345678901234567890123.5",
         "- - - - - - 1.2345678901234568e+22 12345678901234567890123.5 true - 12345678901234567890123.5 - ",
         "- - - - - - 1.2345678901234568e+22 12345678901234568000000 true - 12345678901234567890123.5 - "},
        {"0.12345678901234567890123456789012",
         "- - - - - - 0.12345678901234568 0.1234567890123456789012345679 true - "
         "0.12345678901234567890123456789012 - ",
         "- - - - - - 0.12345678901234568 0.12345678901234568 true - 0.12345678901234567890123456789012 - "},
        {"true", "1 1 1 1 1 1 1 1 true - True - "},
        {"letter", "- - - - - - - - - x x - "},
        {"\"12\"", "12 12 12 12 12 12 12 12 true - 12 - "},
        {"\"2.5\"", "- - - - - - 2.5 2.5 true - 2.5 - "},
        {"\"bright\"", "- - - - - - - - - - bright - "},
        {"\"\"", "- - - - - - - - -   - "},
        {"Date(2026, 1, 5)", "- - - - - - - - - - 2026-01-05 2026-01-05 "},
        {"DateTime(\"2026-01-05 10:00:00\")", "- - - - - - - - - - 2026-01-05 10:00:00 - ",
         "- - - - - - - - - - 2026-01-05T10:00:00 - "},
        {"DateTime(Date(2026, 1, 5))", "- - - - - - - - - - 2026-01-05 00:00:00 2026-01-05 ",
         "- - - - - - - - - - 2026-01-05T00:00:00 2026-01-05 "},
        {"DateTime(\"1899-12-30 10:00:00\")", "- - - - - - - - - - 1899-12-30 10:00:00 - ",
         "- - - - - - - - - - 1899-12-30T10:00:00 - "},
        {"\"2026-01-05\"", "- - - - - - - - - - 2026-01-05 2026-01-05 "},
        {"Time(\"10:00:00\")", "- - - - - - - - - - 10:00:00 - "},
        {"Blob(\"12\")", "- - - - - - - - - - - - "},
    };
    std::string functions, trial;
    for (const char* const declared : told_types)
        trial += replaced(R"(
    try
        far.runs = 0
        one = far.told_TYPE(given)
    catch (runtimeerror e_TYPE)
        one = "-"
        if far.runs > 0 then one = "ran"
    end try
    try
        far.runs = 0
        other = far.told_TYPE_list({given})
    catch (runtimeerror l_TYPE)
        other = "-"
        if far.runs > 0 then other = "ran"
    end try
    told += one + " "
    if other <> one then told += "(" + other + " in a list) "
)",
                          {{"TYPE", declared}});
    functions = "private function string tell (any given)\n    string told, one, other" + trial +
                "    return told\nend function\n";
    for (std::size_t i = 0; i < std::size(cases); ++i)
        functions += "public function string case_" + std::to_string(i) +
                     " ()\n    char letter = \"x\"\n    return tell(" + cases[i].given + ")\nend function\n";
    expect_told(functions, cases);
}

// Items of an enumeration, which only the class knows, and values in lists.
TEST_P(TravellingToComponents, KeepsItemsAndDigits) {
    constexpr told_case cases[] = {
        {"is_angry(far.echo_own_enumeration(1))", "true"},
        {"far.echo_own_enumeration(7)", "refused"},
        {"far.echo_own_enumeration_list({1, 7})", "refused"},
        {"stored(7)", "refused"},
        {"stored(1)", "stored"},
        {"far.echo_any(DateTime(Date(2026, 1, 5)))", "2026-01-05 00:00:00", "2026-01-05T00:00:00"},
        {"far.echo_any(DateTime(\"1899-12-30 10:00:00\"))", "1899-12-30 10:00:00", "1899-12-30T10:00:00"},
        {"has_null(far.echo_blob_list(blobs()))", "true", "false"},  // the bus sends an empty one
        {"first(far.echo_any_list(listed(Date(2026, 1, 5))))", "2026-01-05"},
        {"first(far.echo_any_list(listed(12345678901234567890.12)))", "12345678901234567890.12",
         "12345678901234567168"},
    };
    std::string functions = R"(
private function any[] listed (any one)
    any all[]
    all[1] = one
    return all
end function
private function blob[] blobs ()
    blob all[]
    all = {Blob("five")}
    all[2] = null
    return all
end function
private function boolean has_null (blob all[])
    return IsNull(all[2])
end function
private function boolean is_angry (mood given)
    return given = mood.angry
end function
private function any first (any all[])
    return all[1]
end function
private function string stored (long number)
    far.f_own_enumeration = number
    return "stored"
end function
)";
    for (std::size_t i = 0; i < std::size(cases); ++i)
        functions += replaced(R"(
public function string case_NUMBER ()
    any got
    far.runs = 0
    try
        got = GIVEN
        return String(got)
    catch (runtimeerror why)
        if far.runs = 0 then return "refused"
        return "ran, and: " + why.text
    end try
end function
)",
                              {{"NUMBER", std::to_string(i)}, {"GIVEN", cases[i].given}});
    expect_told(functions, cases);
}

INSTANTIATE_TEST_SUITE_P(Ways, TravellingToComponents, testing::Values(components, bus),
                         [](const auto& each) { return each.param == bus ? "OverTheBus" : "InTheProgram"; });
