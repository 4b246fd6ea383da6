// Gridlets with documents that people change, with a database that goes away, and without their engine.
//
// The script `gridlets/every`, a test of its own, calls all functions of Gridlets. Here it is checked that
// none is missing there, and that they work for child Gridlets, too.
#include <fcntl.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "../postgres.h"
#include "../removefolder.h"
#include "../testbus.h"
#include "embed/heldobject.h"
#include "script.h"

namespace {

std::string small_letters_of(const std::string& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    std::string made = text.str();
    std::ranges::transform(made, made.begin(), [](unsigned char each) { return std::tolower(each); });
    return made;
}

std::string text_in_file(const std::string& file) {
    std::ostringstream bytes;
    bytes << std::ifstream(file).rdbuf();
    embed::stored_form form{};
    const embed::folder found = embed::read_stored(bytes.str(), form);
    const auto document = found ? embed::file_in(*found) : std::nullopt;
    return document ? document->bytes : "none";
}

// The desktop's editor changes a text document, which the Gridlet then stores.
void work_on_documents(const shr::db::settings& login, const std::string& blob) {
    // All tests of this test program share one desktop.
    const std::filesystem::path& home = tests::home_with_viewer();
    remove_folder(home / "cache/orvant/documents");
    const script_program program("gridlets/documents.sru",
                                 {{"@CONNECTION@", connection_lines(login, "books")}, {"@BLOB@", blob}});
    script_run run(program);
    ASSERT_TRUE(run);
    write_file("note.ole",
               *embed::write_stored(*embed::folder_of({u"note.txt", "Ada"}), embed::stored_form::folder));
    EXPECT_EQ(run.call("begin"), "");
    EXPECT_EQ(run.call("open_documents"), "string 1 -1 -1 -1");
    std::string text;
    for (int i = 0; i < 600 && text != "Ada and more!"; ++i) {
        usleep(100'000);
        EXPECT_EQ(run.call("write_and_read"), "integer 1");
        text = text_in_file("read.ole");
    }
    EXPECT_EQ(text, "Ada and more!");

    const std::filesystem::path opened =
        std::filesystem::directory_iterator(home / "cache/orvant/documents")->path() / "note.txt";
    write_file(opened, "with a new key");
    EXPECT_EQ(run.call("write_with_a_new_key"), "string 1 7");
    EXPECT_EQ(text_in_file("read.ole"), "with a new key");
    write_file(opened, "after a failure");
    EXPECT_EQ(run.call("write_after_a_failure"), "string 1");
    EXPECT_EQ(text_in_file("read.ole"), "after a failure");
    write_file(opened, "too late");
    EXPECT_EQ(run.call("write_after_somebody_else"),
              "string -1 Somebody else has changed the document Paper of the row with Id 7");
}

}  // namespace

TEST(Gridlets, StoreDocumentsThatPeopleHaveChanged) {
    work_on_documents({u":memory:"}, "blob");
    work_on_documents(postgres_server::shared().new_database(), "bytea");
}

TEST(Gridlets, EndACopyWhoseDatabaseHasGone) {
    const shr::db::settings login = postgres_server::shared().new_database();
    script_program("gridlets/copying.sru", {{"@CONNECTION@", connection_lines(login, "there")}}).run();
}

TEST(Gridlets, HaveAllFunctionsInOneTable) {
    const std::string table = small_letters_of(test_data("/scripts/gridlets/every/every.sru"));
    std::istringstream classes(small_letters_of(source_folder("/runtime/classes/gridlet.txt")));
    bool are_of_gridlets = false;
    for (std::string line; std::getline(classes, line);) {
        if (!line.starts_with(' ')) are_of_gridlets = line.starts_with("group gridletfunctions");
        std::string word, name;
        std::istringstream(line) >> word >> name;
        if (!are_of_gridlets || word != "function") continue;
        for (const char* object : {" store.", " bare."})
            EXPECT_NE(table.find(object + name + "("), std::string::npos) << object << name;
    }
}

TEST(Gridlets, CanDoAsChildrenWhatTheyCanDoAlone) {
    script_program("scripts/gridlets/every",
                   {{"datastore store ", "gridletchild store "},
                    {"store = create datastore", "holder.GetChild(\"number\", store)"}})
        .run();
}

TEST(GridletsDeathTest, AreThereAtTheSecondTry) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const script_program program("gridlets/unloaded.sru");
    const auto comes_at_the_second_try = [&] {
        script_run run(program);
        run.call("begin");
        std::vector<int> taken;
        while (taken.empty() || taken.back() >= 0) taken.push_back(open("/dev/null", O_RDONLY));
        const std::string first = run.call("count_rows");
        for (const int each : taken) close(each);
        std::cerr << first;
        return run.call("begin") + run.call("count_rows") == "long 1";
    };
    EXPECT_EXIT(_exit(comes_at_the_second_try() ? 0 : 1), testing::ExitedWithCode(0), "error 112");
}
