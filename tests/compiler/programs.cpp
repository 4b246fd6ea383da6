// Applications, started as a user starts them.
#include <gtest/gtest.h>
#include <pty.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <regex>
#include <thread>

#include "../folders.h"
#include "../postgres.h"
#include "commands.h"

namespace {

namespace fs = std::filesystem;

class Programs : public testing::Test {
  protected:
    Programs() { fs::create_directories(folder); }
    ~Programs() { fs::remove_all(folder); }

    fs::path application(const std::string& script) {
        fs::create_directories(folder / "test");
        std::ofstream(folder / "test" / "test.sra") << "global type test from application\nend type\n"
                                                    << script;
        return folder / "test";
    }
    static std::string command(const fs::path& program, const std::string& arguments) {
        return launcher() + " " + program.string() + " " + arguments;
    }

    // Returns what the program writes, and its exit code when that is not 0.
    static std::string run(const fs::path& program, const std::string& arguments = "") {
        return output_of(command(program, arguments));
    }

    // Returns the exit code of the program, after these answers were typed at the terminal.
    static int talk(const fs::path& program, const std::string& answers) {
        int terminal;
        pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
        if (child == 0) execl("/bin/sh", "sh", "-c", command(program, "").c_str(), nullptr);
        EXPECT_EQ(write(terminal, answers.data(), answers.size()), static_cast<ssize_t>(answers.size()));
        read_all(terminal);
        int status = 0;
        waitpid(child, &status, 0);
        close(terminal);
        return WEXITSTATUS(status);
    }

    fs::path folder = fs::temp_directory_path() / ("programs" + std::to_string(getpid()));
};

TEST_F(Programs, OfTheExamplesRun) {
    fs::copy(source_folder("/examples"), folder, fs::copy_options::recursive);
    EXPECT_EQ(run(folder / "hello"), "Hello\nHello, world!\n[OK] \n");
    EXPECT_EQ(run(folder / "hello.ovl", "'Ada Lovelace' too"),
              "Hello\nHello, \"Ada Lovelace\" too!\n[OK] \n");
    EXPECT_EQ(run(folder / "bank"),
              "Moved\n250.00\n[OK] \n"
              "Not moved\n500.00 is 150.00 too much\n[OK] \n"
              "In the end\nAccount of Ada: 350.00\nSavings of Ada at 3.25%: 1,813.50\n[OK] \n");
    EXPECT_EQ(run(folder / "invoice", "2026-03-05"),
              "Invoice of Thursday, March 5, 2026\n"
              "2 x Desk              1,178.00\n"
              "4 x Chair               299.80\n"
              "12 x Handbook           298.80\n"
              "------------------------------\n"
              "Discount 5%             -88.83\n"
              "Tax                     286.61\n"
              "Total                 1,974.38\n"
              "Please pay by Monday, April 6, 2026.\n[OK] \n");
}

TEST_F(Programs, TellWhatTookTheTime) {
    fs::copy(source_folder("/examples/bank"), folder / "bank");
    const std::string told = output_of(launcher() + " --profile " + (folder / "bank").string());
    EXPECT_TRUE(told.starts_with("Moved\n")) << told;
    EXPECT_TRUE(std::regex_search(told, std::regex("\n +4( +[0-9.]+){4}  account.deposit\\(decimal\\)\n")))
        << told;
}

TEST_F(Programs, KeepCustomersAndInvoicesInEitherDatabase) {
    fs::copy(source_folder("/examples/billing"), folder / "billing");
    const shr::db::settings login = postgres_server::shared().new_database();
    setenv("PGPASSWORD", win::to_utf8(login.password).c_str(), 1);
    const fs::path former = fs::current_path();
    fs::current_path(folder);
    for (const std::string& connection : {std::string(), win::to_utf8(u"PostgreSQL " + login.database + u' ' +
                                                                      login.server + u' ' + login.user)}) {
        run(folder / "billing", connection);
        EXPECT_EQ(run(folder / "billing", connection),
                  "Not sold\n0 x Shelf to Grace Hopper\n[OK] \n"
                  "Open invoices\n"
                  "2  Conor O'Brien, Chair  299.80\n"
                  "4  Ada Lovelace, Desk  389.00\n"
                  "5  Conor O'Brien, Chair  299.80\n"
                  "6  Ada Lovelace, Lamp  49.80\n\n[OK] \n"
                  "Customers\n"
                  "Ada Lovelace has bought for 877.60 and owes 438.80\n"
                  "Conor O'Brien has bought for 599.60 and owes 599.60\n\n[OK] \n");
    }
    EXPECT_TRUE(fs::exists("billing.db"));
    EXPECT_TRUE(run(folder / "billing", "no/such.db").starts_with("The database refuses\n"));
    fs::current_path(former);
    unsetenv("PGPASSWORD");
}

// A second runtime would know nothing of the first one's sessions.
TEST_F(Programs, LendTheirRuntimeToLibrariesThatAskForIt) {
    const fs::path program = application(R"(
type prototypes
    function longptr load (string name, long mode) library "libc.so.6" alias "dlopen;ansi"
    function longptr find (longptr library, string name) library "libc.so.6" alias "dlsym;ansi"
end prototypes
event open
    longptr machine = find(load("vade190.so", 2), "OV_GetVM")
    MessageBox(String(machine <> 0), machine = find(0, "OV_GetVM"))
end event
)");
    EXPECT_EQ(run(program), "true\ntrue\n[OK] \n");
}

TEST_F(Programs, SurviveWhatLibrariesThrow) {
    const fs::path program = application(R"(
type prototypes
    subroutine fail (string text) library "libstdc++.so.6" alias "_ZSt20__throw_length_errorPKc;ansi"
end prototypes
event open
    try
        fail("too long")
    catch (runtimeerror e)
        MessageBox("caught", e.number)
    end try
end event
)");
    const std::string told = run(program);
    EXPECT_TRUE(told.find(" too long\n") != told.npos && told.find("caught\n") != told.npos) << told;
}

TEST_F(Programs, EndWithTheirLastEvent) {
    EXPECT_EQ(run(application("event open\npost event later()\nMessageBox('open', 1)\nend event\n"
                              "event later()\nMessageBox('later', 2.5)\nmessage.longparm = 7\nend event\n"
                              "event close\nMessageBox('close', true)\nend event\n")),
              "open\n1\n[OK] \nlater\n2.5\n[OK] \nclose\ntrue\n[OK] \nexit code 7\n");
    EXPECT_EQ(run(application("event open\npost event later()\nhalt\nend event\n"
                              "event later()\nMessageBox('later', 0)\nend event\n")),
              "");
}

TEST_F(Programs, TellWhatIsWrong) {
    EXPECT_EQ(run(application("event open\nlong a = nothing\nend event\n")),
              (folder / "test/test.sra").string() + ":4: There is nothing called nothing\nexit code 1\n");
    EXPECT_EQ(run(application("event open\nlong a\na = 5 / a\nend event\n")),
              "Orvant application execution error (R0001)\nApplication terminated.\n\n"
              "Error: Divide by zero at line 5 in open event of object test.\nexit code 1\n");
    EXPECT_EQ(run(application("event open\nabsent it = create absent\nend event\n"
                              "type absent from nonvisualobject native \"./absent.dll\"\nend type\n")),
              "Orvant application execution error (R0100)\nApplication terminated.\n\n"
              "Error: Error loading library containing OVNI object at line 4 in open event of object test.\n"
              "Library: ./absent.dll\nexit code 1\n");
    EXPECT_EQ(run(application("event open\noleobject set\nset = create oleobject\n"
                              "set.newobject(\"ADODB.Recordset\")\nset.addnew()\nend event\n")),
              "Orvant application execution error (R0035)\nApplication terminated.\n\n"
              "Error: Error calling external object function addnew at line 7 in open event of object test.\n"
              "Recordset: The set of records is closed.\nexit code 1\n");
    const fs::path colours =
        application("event open\ncolour it = red\ncase it\nwhen green\nend case\nend event\n");
    std::ofstream(colours / "colour.sru") << "global type colour from enumeration\nred, green\nend type\n";
    const std::string source = (colours / "test.sra").string();
    EXPECT_EQ(run(colours), source + ":4: In place of red write colour.red\n" + source +
                                ":6: In place of green write colour.green\nexit code 1\n");
    EXPECT_EQ(run(application("// f\xFCr\nevent open\nMessageBox('\xEF\xBF\xBD', 'f\xFCr')\nend event\n")),
              source + ":5: This is no UTF-8; save the file in that encoding\nexit code 1\n");
    const std::pair<const char*, const char*> refused[] = {
        {"missing", " does not exist"}, {"test/test.sra", " is neither a library nor a folder of sources"}};
    for (const auto& [name, reason] : refused)
        EXPECT_EQ(run(folder / name), (folder / name).string() + reason + "\nexit code 1\n");
}

// Each start sees the sources as they are, whatever the others are doing.
TEST_F(Programs, StartTogetherAfterAChange) {
    for (int round = 0; round < 5; ++round) {
        const std::string text = "round " + std::to_string(round);
        const fs::path program = application("event open\nMessageBox('" + text + "', 1)\nend event\n");
        std::vector<std::thread> starts;
        for (int i = 0; i < 8; ++i)
            starts.emplace_back([&] { EXPECT_EQ(run(program), text + "\n1\n[OK] \n"); });
        for (std::thread& each : starts) each.join();
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);
}

// The program loads a class when the library that it began with is no longer in its place.
TEST_F(Programs, KeepTheLibraryThatTheyBeganWith) {
    const auto change = [&](const std::string& fields, const std::string& value) {
        std::ofstream(folder / "test/late.sru")
            << "global type late from nonvisualobject\n" + fields + "end type\n" +
                   "public function string tell ()\nreturn " + value + "\nend function\n";
    };
    const fs::path program = application(
        "event open\nif commandline = 'wait' then\nint file = FileOpen('" + (folder / "begun").string() +
        "', fileline, filewrite)\nFileClose(file)\nwhile not FileExists('" + (folder / "go").string() +
        "')\nSleep(0.01)\nend while\nend if\nnonvisualobject it = create using 'late'\n"
        "MessageBox('late', String(it.dynamic tell()))\n"
        "end event\n");
    change("string name = 'old'\n", "name + '1'");
    EXPECT_EQ(run(program), "late\nold1\n[OK] \n");
    const auto run_beside = [&](const std::function<void()>& act) {
        std::string told;
        std::thread running([&] { told = run(program, "wait"); });
        while (!fs::exists(folder / "begun")) usleep(1000);
        act();
        std::ofstream(folder / "go") << "";
        running.join();
        fs::remove(folder / "begun");
        fs::remove(folder / "go");
        return told;
    };
    EXPECT_EQ(run_beside([&] {
                  fs::copy(folder / "test.ovl", folder / "old");
                  change("long count = 7\nstring other = 'x', name = 'new'\n", "other + String(count)");
                  EXPECT_EQ(run(program), "late\nx7\n[OK] \n");
              }),
              "late\nold1\n[OK] \n");
    const std::string told = run_beside(
        [&] { fs::copy(folder / "old", folder / "test.ovl", fs::copy_options::overwrite_existing); });
    EXPECT_NE(told.find("test.ovl was written over while the program runs"), told.npos) << told;
    EXPECT_TRUE(told.ends_with("exit code 1\n")) << told;
}

TEST_F(Programs, AreCompiledAnewWhateverTheClockSays) {
    EXPECT_EQ(run(application("event open\nMessageBox('one', 1)\nend event\n")), "one\n1\n[OK] \n");
    fs::last_write_time(folder / "test.ovl", fs::file_time_type::clock::now() + std::chrono::hours(24));
    const fs::path program = application("event open\nMessageBox('two', 2)\nend event\n");
    fs::last_write_time(program / "test.sra", fs::file_time_type::clock::now() - std::chrono::hours(24));
    EXPECT_EQ(run(program), "two\n2\n[OK] \n");
}

// Another user who may write to the folder above could have put the library there.
TEST_F(Programs, IgnoreALibraryOfSomebodyElse) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
    const fs::path program = application("event open\nMessageBox('mine', 1)\nend event\n"),
                   library = folder / "test.ovl";
    const std::string told = run(program);
    for (const bool is_strangers : {true, false}) {
        // The library still looks up to date: only its owner or permissions show that it can't be trusted.
        sqlite3* database;
        sqlite3_open(library.c_str(), &database);
        sqlite3_exec(database, "DELETE FROM entries WHERE name = 'test.apl'", nullptr, nullptr, nullptr);
        sqlite3_close(database);
        if (is_strangers)
            ASSERT_EQ(chown(library.c_str(), 12345, 12345), 0);
        else
            fs::permissions(library, fs::perms(0666));
        EXPECT_EQ(run(program), told);
        struct stat status;
        ASSERT_EQ(stat(library.c_str(), &status), 0);
        EXPECT_EQ(status.st_uid, 0u);
        EXPECT_FALSE(status.st_mode & S_IWOTH);
    }
}

TEST_F(Programs, PassOverWhatIsNoFile) {
    const fs::path program = application("event open\nMessageBox('here', 1)\nend event\n");
    fs::create_directory(program / "folder.sru");
    ASSERT_EQ(mkfifo((program / "pipe.sru").c_str(), 0600), 0);
    EXPECT_EQ(run(program), "here\n1\n[OK] \n");
    std::ofstream(program / "\xff.srf") << "global function long f ()\nreturn 1\nend function\n";
    const std::string told = run(program);
    EXPECT_EQ(told.find("terminate called"), told.npos) << told;
    const fs::path odd = folder / "\xff";
    fs::rename(program, odd);
    EXPECT_EQ(run(odd), odd.string() + " can't be started: its path is no UTF-8 text\nexit code 1\n");
}

TEST_F(Programs, FindTheirOwnFilesFromAnywhere) {
    const fs::path program = application(
        "event open\nMessageBox(String(FileExists('data.txt')), FileExists('pictures\\logo.png'))\n"
        "MessageBox(String(AddToLibraryList('test.dat')), GetLibraryList())\nend event\n");
    fs::create_directory(program / "pictures");
    for (const char* name : {"data.txt", "pictures/logo.png"}) std::ofstream(program / name) << "x";
    std::ofstream(folder / "test.dat") << "x";
    EXPECT_EQ(run(program), "true\ntrue\n[OK] \n1\n" + (folder / "test.ovl").string() + "," +
                                (folder / "test.dat").string() + "\n[OK] \n");
}

// A flipped bit anywhere is either reported or does no harm; beside its sources the library is made anew.
TEST_F(Programs, RunOnWithNoDamagedLibrary) {
    const fs::path program =
        application("event open\nhelper it = create helper\nMessageBox('sum', it.sum(4))\nend event\n");
    std::ofstream(program / "helper.sru")
        << "global type helper from nonvisualobject\nlong factor = 3\nend type\n"
           "public function long sum (long n)\nlong i, all\nfor i = 1 to n\nall += i * factor\nend for\n"
           "return all\nend function\n";
    const std::string good = "sum\n30\n[OK] \n";
    ASSERT_EQ(run(program), good);
    std::ifstream file(folder / "test.ovl", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const char* wanted = std::getenv("OV_DAMAGED_LIBRARIES");
    const int count = wanted ? std::atoi(wanted) : 40;
    std::mt19937 random(1);
    for (int i = 0; i < count; ++i) {
        std::string damaged = bytes;
        const std::size_t place = random() % bytes.size();
        const int length = 1 << random() % 5;
        for (int each = 0; each < length && place + each < bytes.size(); ++each)
            damaged[place + each] ^= static_cast<char>(1 << random() % 8);
        std::ofstream(folder / "alone.ovl", std::ios::binary | std::ios::trunc) << damaged;
        const std::string told = run(folder / "alone.ovl");
        EXPECT_TRUE(told == good || told.ends_with("exit code 1\n")) << place << ": " << told;
        EXPECT_TRUE(told.find("Unresolvable") == told.npos || told.find("alone.ovl is damaged") != told.npos)
            << told;
        if (i % 8) continue;
        std::ofstream(folder / "test.ovl", std::ios::binary | std::ios::trunc) << damaged;
        EXPECT_EQ(run(program), good) << place;
    }
}

TEST_F(Programs, TellWhenAScriptIsBrokenOff) {
    // The first object is made in another way than those behind it.
    for (const char* last : {"1", "3"})
        EXPECT_EQ(run(application(
                      "global long made\nevent open\nfleeting it\nfor made = 1 to 3\nit = create fleeting\n"
                      "end for\nMessageBox('made', 1)\nend event\n"
                      "type fleeting from nonvisualobject\nend type\n"
                      "event constructor\nif made = " +
                      std::string(last) + " then destroy this\nend event\n")),
                  "A script was broken off at line 7 in open event of object test.\nexit code 1\n");
}

TEST_F(Programs, DoNotOpenWhenTheConstructorOfAGlobalFails) {
    std::string told =
        run(application("global faulty it\nevent open\nMessageBox('open', 1)\nend event\n"
                        "type faulty from nonvisualobject autoinstantiate\nlong n\nend type\n"
                        "event constructor\nn = 1 / n\nend event\n"));
    EXPECT_EQ(
        told.substr(told.find('\n')),
        "\nApplication terminated.\n\n"
        "Error: Divide by zero at line 11 in constructor event of object faulty of test.\nexit code 1\n");
    EXPECT_EQ(told.find("open"), told.npos);
}

TEST_F(Programs, EndAlthoughDestructorsKeepMakingObjects) {
    EXPECT_EQ(run(application("global phoenix bird\nglobal long lives\n"
                              "event open\nbird = create phoenix\nend event\n"
                              "type phoenix from nonvisualobject\nend type\n"
                              "event destructor\nlives++\nif lives = 2 then MessageBox('again', 1)\n"
                              "bird = create phoenix\nend event\n")),
              "again\n1\n[OK] \n");
}

TEST_F(Programs, TellWhereTheyThrewWhatNobodyCaught) {
    const std::string thrower =
        "public subroutine fail ()\n@ thrown = create @\nthrow thrown\nend subroutine\n"
        "event open\ntry\nfail()\nfinally\nend try\nend event\n";
    const std::pair<std::string, std::string> cases[] = {
        {"nonvisualobject", "Exception Thrown has not been handled"}, {"runtimeerror", ""}};
    for (const auto& [type, text] : cases) {
        std::string script = thrower;
        for (std::size_t at; (at = script.find('@')) != script.npos;) script.replace(at, 1, type);
        std::string told = run(application(script));
        EXPECT_EQ(told.substr(told.find("Error: ")),
                  "Error: " + text + " at line 5 in function fail of object test.\nexit code 1\n");
    }
}

TEST_F(Programs, EndTheObjectsOfTheirVariablesWhileTheseAreWhole) {
    EXPECT_EQ(
        run(application(
            "global service first, second\n"
            "event open\nfirst = create service\nsecond = create service\nsecond.at.x = 2\nend event\n"
            "type spot from structure\nlong x = 1\nend type\n"
            "type service from nonvisualobject\nspot at\nend type\n"
            "event destructor\nMessageBox(String(at.x), IsValid(first) and IsValid(sqlca))\nend event\n")),
        "2\ntrue\n[OK] \n1\nfalse\n[OK] \n");
}

TEST_F(Programs, FailWhenTheirEndDoes) {
    const std::string failure = "long zero\nzero = 1 / zero\nend event\n";
    for (const char* script : {"event close\n",
                               "shared last kept\nevent open\nkept = create last\nend event\n"
                               "type last from nonvisualobject\nend type\nevent destructor\n"})
        EXPECT_TRUE(run(application(script + failure)).ends_with("exit code 1\n")) << script;
}

TEST_F(Programs, FailWithoutADisplayForTheirWindow) {
    const fs::path program =
        application("event open\npane shown\nOpen(shown)\nend event\ntype pane from window\nend type\n");
    EXPECT_EQ(output_of("env -u DISPLAY -u OV_SCREEN " + command(program, "")),
              "The window can't open. There is no display: DISPLAY is not set.\nexit code 1\n");
}

TEST_F(Programs, AskTheUser) {
    fs::path program = application(
        "event open\nmessage.longparm = 10 + MessageBox('Save', 'Really?', iconquestion, buttonsyesnocancel, "
        "2)\n"
        "end event\n");
    EXPECT_EQ(run(program), "Save\nReally?\nYes [No] Cancel \nexit code 9\n");
    EXPECT_EQ(talk(program, "\n"), 12);
    EXPECT_EQ(talk(program, "y\n"), 11);
    EXPECT_EQ(talk(program, "maybe\ncan\n"), 13);
}

}  // namespace
