// Applications, started as a user starts them.
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "../folders.h"
#include "../postgres.h"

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
        return (fs::read_symlink("/proc/self/exe").parent_path() / "orvant").string() + " " +
               program.string() + " " + arguments;
    }

    // What it writes, and its exit code when that is not 0.
    static std::string run(const fs::path& program, const std::string& arguments = "") {
        FILE* output = popen((command(program, arguments) + " 2>&1 < /dev/null").c_str(), "r");
        std::string text = read(fileno(output));
        int status = pclose(output);
        return status ? text + "exit code " + std::to_string(WEXITSTATUS(status)) + "\n" : text;
    }

    // The exit code, when somebody types that at the terminal.
    static int talk(const fs::path& program, const std::string& answers) {
        int terminal;
        pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
        if (child == 0) execl("/bin/sh", "sh", "-c", command(program, "").c_str(), nullptr);
        EXPECT_EQ(write(terminal, answers.data(), answers.size()), static_cast<ssize_t>(answers.size()));
        read(terminal);
        int status = 0;
        waitpid(child, &status, 0);
        close(terminal);
        return WEXITSTATUS(status);
    }

    fs::path folder = fs::temp_directory_path() / ("programs" + std::to_string(getpid()));

  private:
    static std::string read(int file) {
        std::string text;
        char bytes[4096];
        for (ssize_t count; (count = ::read(file, bytes, sizeof bytes)) > 0;) text.append(bytes, count);
        return text;
    }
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
              "Invoice of March 5, 2026\n"
              "2 x Desk              1,178.00\n"
              "4 x Chair               299.80\n"
              "12 x Handbook           298.80\n"
              "------------------------------\n"
              "Discount 5%             -88.83\n"
              "Tax                     286.61\n"
              "Total                 1,974.38\n"
              "Please pay by Monday, April 6.\n[OK] \n");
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
              "test.sra:4: There is nothing called nothing\nexit code 1\n");
    EXPECT_EQ(run(application("event open\nlong a\na = 5 / a\nend event\n")),
              "Orvant application execution error (R0001)\nApplication terminated.\n\n"
              "Error: Divide by zero at line 5 in open event of object test.\nexit code 1\n");
    EXPECT_EQ(run(folder / "missing"), (folder / "missing").string() + " does not exist\nexit code 1\n");
}

TEST_F(Programs, TellWhenAScriptIsBrokenOff) {
    EXPECT_EQ(run(application("event open\nfleeting it = create fleeting\nMessageBox('made', 1)\nend event\n"
                              "type fleeting from nonvisualobject\nend type\n"
                              "event constructor\ndestroy this\nend event\n")),
              "A script was broken off at line 4 in open event of object test.\nexit code 1\n");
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
