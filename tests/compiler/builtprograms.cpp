// Programs that are handed out: as one file, as a library without sources, and as proxies of their classes.
#include <gtest/gtest.h>
#include <unistd.h>

#include "../folders.h"
#include "commands.h"

namespace {

namespace fs = std::filesystem;

class BuiltPrograms : public testing::Test {
  protected:
    BuiltPrograms() {
        fs::create_directories(alone);
        fs::permissions(folder, fs::perms::all);
        fs::permissions(alone, fs::perms::all);
    }

    void write(const std::string& file, const std::string& text) {
        fs::create_directories((folder / file).parent_path());
        write_file(folder / file, text);
    }
    std::string build(const std::string& file, const std::string& program) {
        return output_of(launcher() + " --build " + (folder / file).string() + " " +
                         (folder / program).string());
    }
    // Runs the program in an otherwise empty folder, as a user who can't read the sources. Leaks are not
    // reported, since the libraries for fonts keep memory.
    std::string run(const std::string& file) {
        // Newer libraries for fonts complain where they can't store anything.
        const fs::path cache = folder / "cache";
        fs::create_directories(cache);
        fs::permissions(cache, fs::perms::all);
        const std::string stranger =
            geteuid() == 0 ? "setpriv --reuid=65534 --regid=65534 --clear-groups " : std::string();
        return output_of(
            "cd " + alone.string() + " && " + stranger +
            "env -i PATH=/usr/bin:/bin LC_ALL=C.UTF-8 OV_SCREEN=memory ASAN_OPTIONS=detect_leaks=0 "
            "XDG_CACHE_HOME=" +
            cache.string() + " ./" + file);
    }

    temporary_folder holder;
    const fs::path folder = holder.path(), alone = folder / "alone";
};

// The program names what it needs in texts, in fields and in a Gridlet's expression.
TEST_F(BuiltPrograms, HaveAllThatTheyNeedWithThem) {
    write("shop/shop.sra", R"(global type shop from application
    themename = "dark"
end type
event open
    named it = create using "named"
    datastore rows = create datastore
    rows.gridletname = "rows"
    rows.InsertRow(0)
    pane shown
    Open(shown)
    MessageBox(it.word + " " + GetTheme(), String(rows.GetItemNumber(1, "twice")) + " " + String(shown.logo.width > 800))
    Close(shown)
end event
)");
    write("shop/named.sru", "global type named from nonvisualobject\nstring word = \"here\"\nend type\n");
    write("shop/twice.srf", "global function long twice (long number)\nreturn number * 2\nend function\n");
    write("shop/rows.zur", "long amount = 21\ncomputed twice = twice(amount)\n");
    write("shop/pane.srw", R"(global type pane from window
end type
type logo from picture within pane
    picturename = "logo.png", originalsize = true
end type
)");
    fs::copy(test_data("/pictures/drawings.png"), folder / "shop" / "logo.png");
    write("shop/theme190/dark/theme.json", "{\"colours\": {\"face\": \"#26272B\"}}");
    EXPECT_EQ(build("alone/shop", "shop"), "");
    fs::remove_all(folder / "shop");
    fs::remove(folder / "shop.ovl");
    EXPECT_EQ(run("shop"), "here dark\n42 true\n[OK] \n");
    EXPECT_NE(output_of(launcher() + " " + (alone / "shop").string()).find("start it by itself"),
              std::string::npos);
}

TEST_F(BuiltPrograms, DoWhatTheExamplesDo) {
    for (const char* name : {"bank", "invoice"}) {
        fs::copy(source_folder("/examples/") + name, folder / name);
        EXPECT_EQ(build("alone/program", name), "");
        EXPECT_EQ(run("program"), output_of(launcher() + " " + (folder / name).string())) << name;
    }
}

// An assembly lies beside the program, wherever that is started.
TEST_F(BuiltPrograms, UseClassesOfNet) {
    write("sums/sums.sra", R"(global type sums from application
end type
event open
    dotnetassembly library = create dotnetassembly
    dotnetobject sample = create dotnetobject
    library.loadwithdotnetframework("dotnetsample.dll")
    library.createinstance("Sample", sample)
    MessageBox(library.errortext, String(sample.add(40, 2)))
end event
)");
    fs::copy(program_folder() / "dotnetsample.dll", alone);
    EXPECT_EQ(build("alone/sums", "sums"), "");
    EXPECT_EQ(run("sums"), "\n42\n[OK] \n");
    EXPECT_EQ(output_of("cd / && ASAN_OPTIONS=detect_leaks=0 " + (alone / "sums").string()), "\n42\n[OK] \n");
}

TEST_F(BuiltPrograms, AreReplacedWhenTheNewOneIsWhole) {
    const auto write_program = [&](const std::string& statement) {
        write("test/test.sra",
              "global type test from application\nend type\nevent open\n" + statement + "\nend event\n");
    };
    write_program("MessageBox(\"old\", \"\")");
    EXPECT_EQ(build("alone/test", "test"), "");
    write_program("MessageBox(\"new\", 1 +)");
    EXPECT_NE(build("alone/test", "test"), "");
    EXPECT_EQ(run("test"), "old\n\n[OK] \n");
    write_program("MessageBox(\"new\", \"\")");
    // The limit on file sizes works like a full disk.
    output_of(launcher() + " " + (folder / "test").string());
    EXPECT_NE(output_of("ulimit -f 4000; trap '' XFSZ; " + launcher() + " --build " +
                        (folder / "alone/test").string() + " " + (folder / "test").string()),
              "");
    EXPECT_EQ(run("test"), "old\n\n[OK] \n");
    EXPECT_EQ(build("alone/test", "test"), "");
    EXPECT_EQ(run("test"), "new\n\n[OK] \n");
    for (const auto& [file, why] :
         {std::pair("nowhere/test", "No such file or directory"), std::pair("alone", "Is a directory")}) {
        const std::string told = build(file, "test");
        EXPECT_NE(told.find(why), told.npos) << told;
    }
}

TEST_F(BuiltPrograms, UseLibrariesWithoutSources) {
    write("tools/tools.sra", "global type tools from application\nend type\n");
    write("tools/tool.sru", "global type tool from nonvisualobject\nstring word = \"hammer\"\nend type\n");
    write("user/user.sra", R"(global type user from application
end type
event open
    AddToLibraryList("tools.ovd")
    any it = create using "tool"
    MessageBox(ClassName(it), "")
end event
)");
    EXPECT_EQ(build("alone/tools.ovd", "tools"), "");
    EXPECT_EQ(build("alone/user", "user"), "");
    EXPECT_EQ(run("user"), "tool\n\n[OK] \n");
    EXPECT_EQ(output_of("sqlite3 " + (alone / "tools.ovd").string() + " 'select name from entries'"),
              "tool.udo\ntools.apl\n");
}

// The proxy has the public members alone, with equal constants, and compiles in another program.
TEST_F(BuiltPrograms, HaveProxiesOfTheirClasses) {
    write("server/server.sra", "global type server from application\nend type\n");
    write("server/till.sru", R"(global type till from nonvisualobject
    string proxyname = "remote_till"
    constant string greeting = "say ~"hi~" ~~ there"
    constant double pi = 3.141592653589793
    constant decimal{2} rate = 0.19
    constant date born = Date("2020-02-03")
    constant time noon = Time("12:00:05")
    constant long many = -7
    constant boolean yes = true
    constant char letter = "x"
    constant longlong huge = 12345678901234
    private long secret
    long total
    string names[], fixed[3]
    privatewrite long counted
    event type long changed (long by, ref string what)
end type
event changed
    return by
end event
public function string[] all_names (readonly long first, long numbers[2, 0 to 4])
    return names
end function
public function till next (till last)
    return last
end function
public subroutine clear ()
end subroutine
private function long hidden ()
    return 1
end function
)");
    fs::create_directory(folder / "client");
    EXPECT_EQ(build("client/remote_till.srx", "server"), "");
    write("client/client.sra", R"(global type client from application
end type
event open
    remote_till it = create remote_till
    MessageBox(it.greeting + " " + it.letter, String(it.pi) + " " + String(it.rate) + " " + String(it.born) +
        " " + String(it.noon) + " " + String(it.many + it.huge) + " " + String(it.yes))
    MessageBox(String(it.total), String(UpperBound(it.fixed)))
end event
)");
    EXPECT_EQ(output_of(launcher() + " " + (folder / "client").string()),
              "say \"hi\" ~ there x\n3.141592653589793 0.19 2020-02-03 12:00:05 12345678901227 true\n[OK] \n"
              "0\n3\n[OK] \n");
    const std::string text = read_file(folder / "client/remote_till.srx");
    EXPECT_EQ(text.find("secret"), text.npos);
    EXPECT_EQ(text.find("hidden"), text.npos);
    EXPECT_NE(text.find("string[] all_names (ReadOnly long first, long numbers[2, 0 TO 4])"), text.npos)
        << text;
}

TEST_F(BuiltPrograms, SayThatTheyAreDamaged) {
    write("till/till.sra", "global type till from application\nend type\nevent open\nBeep(1)\nend event\n");
    EXPECT_EQ(build("alone/till", "till"), "");
    std::string bytes = read_file(alone / "till");
    constexpr std::string_view entry = "ob.exe";
    const std::size_t library = fs::file_size(program_folder() / "ovprogram");
    for (std::size_t at = library; (at = bytes.find(entry, at)) != bytes.npos;) bytes[at] = 'x';
    write_file(alone / "till", bytes);
    const std::string told = run("till");
    EXPECT_NE(told.find("till"), told.npos) << told;
    EXPECT_TRUE(told.ends_with("exit code 1\n")) << told;
}

TEST_F(BuiltPrograms, DoNotRunWithAProxyThatIsNone) {
    write("till/till.sra", "global type till from application\nend type\nevent open\nBeep(1)\nend event\n");
    write("till/drawer.sru",
          "global type drawer from nonvisualobject\nstring proxyname = \"no name!\"\nend type\n");
    for (int start = 0; start < 2; ++start)
        EXPECT_EQ(output_of(launcher() + " " + (folder / "till").string()),
                  "no name!.srx:2: \"from\" expected before \"name\"; a name has no blank\nexit code 1\n");
}

}  // namespace
