// Files, settings and XML in cases that scripts can't make themselves: beside another program, in a secured
// session, and for native code.
#include "sysfunc/files.h"

#include <unistd.h>

#include <cstdlib>

#include "../folders.h"
#include "script.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

namespace fs = std::filesystem;

void run_party(const std::string& name) {
    const script_program tool("files/tool.sra");
    ASSERT_TRUE(tool);
    const temporary_folder folder;
    const std::string command = "cd '" + folder.path().string() + "' && python3 -B '" +
                                test_data("/files/party.py") + "' '" + win::to_utf8(win::runtime_folder()) +
                                "/orvant' '" + tool.library().string() + "' " + name;
    EXPECT_EQ(std::system(command.c_str()), 0);
}

[[maybe_unused]] const bool registered = [] {
    for (const char* name :
         {"lines_are_read", "readers_may_leave", "zero_units_are_passed", "lines_are_written",
          "refusal_changes_nothing", "namesake_counts_for_settings_only", "writers_lose_nothing",
          "full_disk_is_an_error", "settings_keep_their_file", "xml_verdicts_agree", "xml_uses_no_network"})
        register_test("FilesOfOthers", name, [name] { run_party(name); });
    return true;
}();

std::map<fs::path, std::string> contents(const fs::path& folder) {
    std::map<fs::path, std::string> all;
    for (const fs::directory_entry& each : fs::recursive_directory_iterator(folder))
        all[each.path()] = each.is_regular_file() ? read_file(each.path()) : "";
    return all;
}

// Calls that a secured session refuses, and the name in the error if that is another one.
const std::pair<std::string, std::string> refused[] = {
    {"FileOpen('new', fileline, filewrite)", ""},
    {"FileClose(1)", ""},
    {"FileSeek(1, 0)", ""},
    {"FileSeek64(1, 0)", "FileSeek"},
    {"FileRead(2, text)", ""},
    {"FileReadEx(2, text)", "FileRead"},
    {"FileWrite(1, 'text')", ""},
    {"FileWriteEx(1, 'text')", "FileWrite"},
    {"FileExists('f')", ""},
    {"FileDelete('f')", ""},
    {"FileLength('f')", ""},
    {"FileLength64('f')", "FileLength"},
    {"FileEncoding('f')", ""},
    {"FileCopy('f', 'new')", ""},
    {"FileMove('f', 'new')", ""},
    {"GetCurrentDirectory()", ""},
    {"DirectoryExists('d')", ""},
    {"ChangeDirectory('d')", ""},
    {"CreateDirectory('new')", ""},
    {"RemoveDirectory('d')", ""},
    {"ProfileInt('f', 's', 'k', 0)", ""},
    {"ProfileString('f', 's', 'k', '')", ""},
    {"SetProfileString('f', 's', 'k', 'v')", ""},
    {"RegistryGet(key, 'v', text)", ""},
    {"RegistryGet(key, 'v', registrystring, text)", "RegistryGet2"},
    {"RegistrySet(key, 'v', text)", ""},
    {"RegistrySet(key, 'v', registrystring, text)", ""},
    {"RegistryDelete(key, 'v')", ""},
    {"RegistryKeys(key, texts)", ""},
    {"RegistryValues(key, texts)", ""},
    {"XMLParseFile('f', text)", ""},
    {"packer.compress('f', 'new')", "Compress"},
    {"unpacker.extract('f', 'new')", "Extract"},
    {"unpacker.getfilescount('f')", "GetFilesCount"},
    {"unpacker.getfileslist('f', texts)", "GetFilesList"},
    {"store.open('new')", "Open"},
};

}  // namespace

TEST(Files, ASecuredSessionReachesNone) {
    std::string cases, names;
    int count = 0;
    for (const auto& [call, name] : refused) {
        cases += "when " + std::to_string(++count) + "\n" + call + "\n";
        names += (name.empty() ? call.substr(0, call.find('(')) : name) + ' ';
    }
    const script_program program("files/secured.sru",
                                 {{"@CASES@", cases}, {"@COUNT@", std::to_string(count)}});
    script_run run(program);
    ASSERT_TRUE(run);
    ASSERT_EQ(run.call("prepare"), "");
    const auto before = contents(run.folder());
    run.session()->service_flags = 0x40;
    EXPECT_EQ(run.call("refusals"), "string " + names);
    EXPECT_EQ(contents(run.folder()), before);
    EXPECT_EQ(fs::current_path(), run.folder());
}

TEST(Files, NativeCodeGoesOnWhereTheScriptStands) {
    const script_program program("files/lending.sru");
    script_run run(program);
    ASSERT_TRUE(run);
    write_file("f", "one\ntwo\nthree\nfour\n");
    EXPECT_EQ(run.call("next_line"), "string one");
    EXPECT_EQ(FN_FileGetHandle(run.session(), 2), 0xFFFFFFFF);
    const int descriptor = static_cast<int>(FN_FileGetHandle(run.session(), 1));
    char bytes[5] = {};
    EXPECT_EQ(read(descriptor, bytes, 4), 4);
    EXPECT_STREQ(bytes, "two\n");
    EXPECT_EQ(run.call("next_line"), "string three");
    EXPECT_EQ(lseek(descriptor, 0, SEEK_CUR), 14);
    FN_FileCloseAll(run.session());
    EXPECT_EQ(lseek(descriptor, 0, SEEK_CUR), -1);
}
