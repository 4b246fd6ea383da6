/*
 * Reads, writes, deletes and moves entries of real library files and checks the status numbers as
 * well as what is left in the files. Each test has its own session and library from the fixture.
 * The session holds the open library and the open entry, so a library is opened before its
 * entries, and an entry is closed before the next one is opened. The header, delete and move calls
 * take a path instead and need nothing open.
 */
#include "objmgr/librarylist.h"
#include "objmgr/openentry.h"
#include "testlibrary.h"
#include "testsession.h"

namespace {

class LibraryEntry : public testing::Test {
  protected:
    test_session session;
    test_library library;
};

TEST_F(LibraryEntry, OpensWhatIsThereAndSaysWhatIsNot) {
    library.put(u"empty.win", "");
    library.put(u"short.win", "1234567");
    library.put(u"w_main.win", "12345678 and more");
    EXPECT_EQ(ob_open_lib_for_read(session, u"/nowhere/none.ovl"), 1u);
    // No library is open after the failed call above, so this gives 1, not the 6 of a missing
    // entry; closing without an open entry still gives 0.
    EXPECT_EQ(ob_open_entry_for_read(session, u"w_main.win"), 1u);
    EXPECT_EQ(ob_close_entry(session), 0u);

    ASSERT_EQ(ob_open_lib_for_read(session, library.path()), 0u);
    EXPECT_EQ(ob_open_entry_for_read(session, u"other.win"), 6u);
    ob_close_entry(session);
    EXPECT_EQ(ob_open_entry_for_read(session, u"empty.win"), 0u);
    EXPECT_EQ(session->entry->size, 0u);
    ob_close_entry(session);
    // Entries are found whatever the case of the name.
    ASSERT_EQ(ob_open_entry_for_read(session, u"W_MAIN.WIN"), 0u);
    EXPECT_EQ(session->entry->size, 17u);
    EXPECT_EQ(std::memcmp(session->entry->buffer, "12345678 and more", 17), 0);
    ob_close_entry(session);
    ob_close_lib(session);

    char header[8];
    EXPECT_EQ(ob_read_entry_header(session, library.path(), u"w_main.win", header), 0u);
    EXPECT_EQ(std::string_view(header, 8), "12345678");
    // The entry exists but has 7 bytes, one less than the header needs.
    EXPECT_EQ(ob_read_entry_header(session, library.path(), u"short.win", header), 1u);
    EXPECT_EQ(ob_read_entry_header(session, library.path(), u"other.win", header), 6u);
}

TEST_F(LibraryEntry, StaysAsItWasWhenAWriteFails) {
    library.put(u"w_main.win", "old");
    ASSERT_EQ(ob_open_lib_for_write(session, library.path()), 0u);
    ASSERT_EQ(ob_open_entry_for_write(session, u"w_main.win", nullptr), 0u);
    EXPECT_EQ(ob_write(session, "new", 3), 0u);
    EXPECT_EQ(ob_write(session, "", 0xFFFFFFFF), 3u);  // larger than any entry
    // The close reports the failed write again and drops the 3 bytes written before it.
    EXPECT_EQ(ob_close_entry(session), 3u);
    EXPECT_EQ(library.get(u"w_main.win").size(), 3u);
    // "old" and "new" have the same length, so the first byte tells which one is stored.
    EXPECT_EQ(library.get(u"w_main.win")[0], std::byte{'o'});

    ASSERT_EQ(ob_open_entry_for_write(session, u"w_main.win", nullptr), 0u);
    EXPECT_EQ(ob_write(session, "new", 3), 0u);
    EXPECT_EQ(ob_close_entry(session), 0u);
    ob_close_lib(session);
    EXPECT_EQ(library.get(u"w_main.win")[0], std::byte{'n'});
}

// The entry to delete or move, the names in the library before, and the names that must be left
// after.
struct companion_case {
    const char16_t* entry;
    const char* present;
    const char* left;
};
constexpr companion_case companion_cases[] = {
    {u"w_x.win", "w_x.win w_x.srw w_x.bin w_x.prp w_x.pra w_xy.bin", "w_x.pra w_xy.bin"},
    {u"my.app.apl", "my.app.apl my.app.sra my.app.pra my.app.prp my.app.bin my.prp", "my.app.bin my.prp"},
    {u"a.fun", "a.fun a.srf a.prp a.bin", "a.bin"},
    {u"a.fun", "a.fun a.prp", ""},
    {u"w_x.win", "w_x.srw w_x.prp", "w_x.srw w_x.prp"},
    {u"plain", "plain plain.prp other", "other"},
};

void fill(test_library& library, std::string_view names) {
    while (!names.empty()) {
        std::string_view name = names.substr(0, names.find(' '));
        library.put(std::u16string(name.begin(), name.end()).c_str(), name);
        // After the last name there is no space to skip, so the length is capped at what remains.
        names.remove_prefix(std::min(name.size() + 1, names.size()));
    }
}

TEST_F(LibraryEntry, GoesWithItsCompanions) {
    for (const companion_case& each : companion_cases) {
        SCOPED_TRACE(each.present);
        // This works because the table lists the entry first whenever it is present.
        bool is_there = std::string(each.present)
                            .starts_with(std::string(
                                each.entry, each.entry + std::char_traits<char16_t>::length(each.entry)));
        test_library from("from"), to("to");
        fill(from, each.present);
        EXPECT_EQ(ob_delete_lib_entry_with_source(session, from.path(), each.entry), is_there);
        EXPECT_EQ(from.names(), each.left);

        test_library source("source");
        fill(source, each.present);
        // Without a.srf the move gives 0, and yet a.fun and a.prp leave the source library.
        bool has_source = std::string_view(each.present) != "a.fun a.prp";
        EXPECT_EQ(ob_move_lib_entry_with_companions(session, each.entry, source.path(), to.path()),
                  is_there && has_source);
        EXPECT_EQ(source.names(), each.left);
    }
    EXPECT_EQ(ob_delete_lib_entry_with_source(session, u"/nowhere/none.ovl", u"a.fun"), 0u);
}

}  // namespace
