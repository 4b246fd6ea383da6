// Each type by each way to others, alone and as an array, as argument, result, variable and field: what
// arrives is what was sent, or the caller hears that it can't go, and nothing has run.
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
    std::vector<const char*> items;  // and null
    unsigned refused = 0;            // by these ways
    const char* differ = "a <> b";
    bool is_structure = false;
    unsigned skipped = 0;  // where it is another type, or only the value tells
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
    {"any", "any", {"5", "\"five\"", "Date(2026, 1, 5)"}, corba, "a <> b", false, to_components},
    {"enumeration", "alignment", {"center"}},
    {"own_enumeration", "mood", {"mood.angry", "mood.calm"}},
    {"structure", "plain", {"plain_of(5)"}, to_components, "a.a <> b.a", true},
    {"structure_any", "loose", {"loose_of(5)"}, corba | to_components, "a.a <> b.a", true},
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

// For each type alone and as an array.
std::string for_each_type(const std::string& text) {
    std::string all;
    for (const type& each : types)
        for (const bool is_array : {false, true})
            all += replaced(text, {{"TYPE", each.declared},
                                   {"NAME", std::string(each.name) + (is_array ? "_list" : "")},
                                   {"[]", is_array ? "[]" : ""},
                                   {"FIRST", is_array ? "[1]" : ""},
                                   {"ITEM", each.items[0]}});
    return all;
}

std::string worker() {
    std::string fields = "global type worker from nonvisualobject\n    long runs\n";
    return fields + for_each_type("    TYPE f_NAME[]\n") + "end type\n\n" + for_each_type(R"(
public function TYPE[] echo_NAME (TYPE given[])
    runs += 1
    return given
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
    for way = 1 to 4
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
    for way = 1 to 4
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
    far.runs = 0
    try
        case way
            when 1
                TAKE = far.echo_NAME(given)
                AGAIN
            when 2
                far.set_NAME(got, given)
            when 3
                far.f_NAME = given
                TAKE = far.f_NAME
                AGAIN
            when 4
                TAKE = far.give_NAME()
                AGAIN
        end case
    catch (runtimeerror why)
        if far.runs = 0 then return "refused: " + why.text
        return "ran, and: " + why.text
    end try
    if differ_NAME(given, got) then return "arrived otherwise"
    return ""
end function
)";

// What components give is of type any: they convert it themselves when they get it back.
std::string caller(const std::string& head, way by) {
    const bool calls_components = by == components || by == bus;
    std::string text = head + for_each_type(replaced(
                                  asks, {{"TAKE", calls_components ? "answer" : "got"},
                                         {"AGAIN", calls_components ? "far.set_NAME(got, answer)" : ""}}));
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

// The program "calls", whose object `far` the connecting statements make.
void write_program(const std::filesystem::path& folder, way by, const std::string& variables,
                   const std::string& connect, const std::string& finish, const std::string& more = "") {
    // The bus has no null among numbers, and attributes of CORBA have none at all.
    const std::string last_with_nulls = by == bus ? "0" : by == corba ? "2" : "3";
    std::filesystem::create_directories(folder);
    for (const auto& [name, field] :
         {std::pair("plain", "long"), {"loose", "any"}, {"large", "longlong"}, {"holding", "datastore"}}) {
        const std::string of = name;
        write_file(folder / (of + ".srs"),
                   "global type " + of + " from structure\n    long a\n    " + field + " b\nend type\n");
        write_file(folder / (of + "_of.srf"), "global function " + of + " " + of + "_of (long a)\n    " + of +
                                                  " made\n    made.a = a\n    return made\nend function\n");
    }
    write_file(folder / "helper.sru", "global type helper from nonvisualobject\n    long a\nend type\n");
    write_file(folder / "mood.sru", "global type mood from enumeration\n    calm, angry\nend type\n");
    write_file(folder / "shop.sra",
               "global type shop from application\nend type\n\nevent connectionbegin\n    return "
               "connectprivilege\nend event\n");
    write_file(folder / "worker.sru", worker());
    write_file(
        folder / "calls.sru",
        caller("global type calls from nonvisualobject\n    long last_with_nulls = " + last_with_nulls +
                   "\n" + variables + "end type\n\npublic subroutine connect ()\n" + connect +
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

// Whoever serves needs the program's first session, which this thread has.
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
end type
public function point made ()
    point place
    return place
end function
public function string told (point place, tone how)
    if how = tone.high then return String(place) + " high"
    return String(place)
end function
public function string told_any (any given)
    point place
    place = given
    return String(place)
end function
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
    long i
    place = {1, 2}
    link.drivernameset("DRIVER")
    link.locationnameset("LOCATION")
    link.applicationnameset("NAME")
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

// Each end has declarations of its own. They may differ where nothing arrives otherwise.
TEST(Travelling, DeclarationsOfBothEndsAreCompared) {
    const temporary_folder folder;
    const auto write = [&](const std::string& name, const std::string& main, const char* fields,
                           const char* items) {
        const std::filesystem::path made = folder.path() / name;
        std::filesystem::create_directories(made);
        write_file(made / (name + (name == "open" ? ".sra" : ".sru")), main);
        write_file(made / "teller.sru",
                   replaced(teller, {{"long count", name == "asker" ? "real count" : "long count"},
                                     {"String(place)",
                                      name == "asker" ? "\"\"" : "String(place.x) + String(place.y)"}}));
        write_file(made / "point.srs",
                   std::string("global type point from structure\n    ") + fields + "\nend type\n");
        write_file(made / "tone.sru",
                   std::string("global type tone from enumeration\n    ") + items + "\nend type\n");
        return made;
    };
    const std::string port = std::to_string(free_port()),
                      orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant",
                      open = write("open", replaced(opener, {{"PORT", port}}), "long x, y", "low, high"),
                      library = folder.path() / "open.ovd";
    ASSERT_EQ(0, shr::watched_program::start({{orvant, "--build", library, open}, {}, "", {}})->wait()->code);
    const auto listener = shr::watched_program::start({{orvant, library}, {}, "", {}});
    const auto host = shr::watched_program::start(
        {{orvant, "--serve", library, "at=127.0.0.1:0"}, {}, "", {STDOUT_FILENO}});
    std::string address;
    for (char next; read(host->pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) address += next;
    address.erase(0, address.rfind(' ') + 1);

    constexpr struct {
        const char *fields, *items, *call, *answer;
    } cases[] = {{"long x, y", "low, high", "told(place, tone.high)", "12 high"},
                 {"long left, top", "low, high, higher", "told(place, tone.high)", "12 high"},
                 {"long y, x", "low, high", "told(place, tone.high)", "point"},
                 {"long y, x", "low, high", "told_any(place)", "point"},
                 {"long y, x", "low, high", "made().x", "point"},
                 {"int x, y", "low, high", "told(place, tone.high)", "point"},
                 {"long x, y", "low, high", "count", "count"},
                 {"long x, y", "high, low", "told(place, tone.high)", "tone"}};
    for (const auto& each : cases)
        for (const bool by_corba : {false, true}) {
            if (by_corba && std::string_view(each.call).starts_with("told_any")) continue;  // never goes
            SCOPED_TRACE(std::string(each.fields) + "; " + each.items + "; " + each.call);
            const std::string asks =
                replaced(asker, {{"DRIVER", by_corba ? "AppServer" : "Winsock"},
                                 {"LOCATION", by_corba ? address : ""},
                                 {"NAME", by_corba ? "open" : port},
                                 {"far.ASK", std::string("String(far.") + each.call + ")"}});
            const script_program program(write("asker", asks, each.fields, each.items));
            script_run run(program);
            EXPECT_NE(run.call("ask").find(each.answer), std::string::npos) << run.call("ask");
        }
}

// The class is registered for others, who call it in their own program or over the bus.
class TravellingToComponents : public testing::TestWithParam<way> {};

TEST_P(TravellingToComponents, Arrives) {
    const temporary_folder folder;
    const std::string library = folder.path() / "worker.ovl", file = folder.path() / "worker.reg";
    setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
    test_bus::shared();
    com::thread_use::begin();
    write_program(folder.path() / "calls", GetParam(), "    oleobject far\n",
                  std::string("    far = create oleobject\n    far.") +
                      (GetParam() == bus ? "openobject(\"dbus:Shop.Worker/Shop/Worker\")"
                                         : "newobject(\"Shop.Worker\")") +
                      "\n",
                  "", replaced(registering, {{"LIBRARY", library}, {"FILE", file}}));
    {
        const script_program program(folder.path() / "calls");
        ASSERT_TRUE(program);
        copy_file(program.library(), library);
        script_run run(program);
        ASSERT_TRUE(run);
        EXPECT_EQ("", run.call("register"));
        EXPECT_EQ(0, run_ovcom("register", file));
        try_all(run, GetParam());
    }
    EXPECT_EQ(0, run_ovcom("unregister", file));
    com::thread_use::end();
    unsetenv("ORVANT_REGISTRY");
}

INSTANTIATE_TEST_SUITE_P(Ways, TravellingToComponents, testing::Values(components, bus),
                         [](const auto& each) { return each.param == bus ? "OverTheBus" : "InTheProgram"; });
