/*
 * Checks that folder trees survive being written as compound files and read back, that damaged
 * input doesn't break the reader, and that files can be exchanged with other programs. Trees are
 * put together from shared members, either by hand with made() or at random with fill().
 * write_compound turns a tree into bytes or writes it to an open file, read_compound makes a tree
 * from bytes, and listed() reduces a tree to text so that two of them can be compared. The random
 * generators start from fixed seeds, so a failing round comes up again on the next run.
 */
#include "shr/compound.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>
#include <set>

#include "../folders.h"
#include "../fulldisk.h"
#include "win/file.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

using member = std::shared_ptr<shr::compound_member>;

member made(std::u16string name, bool is_folder, std::string bytes = {}) {
    auto it = std::make_shared<shr::compound_member>();
    it->name = std::move(name);
    it->is_folder = is_folder;
    it->bytes = std::move(bytes);
    return it;
}

// Returns "name:hash " for each member, sorted, with a folder's members in brackets.
std::string listed(const shr::compound_member& folder) {
    // Content counts only through its hash modulo 1000, which keeps the text of a failure short.
    // Two different contents would look alike about once in a thousand.
    std::vector<std::string> all;
    for (const auto& each : folder.members)
        all.push_back(win::to_utf8(each->name) + ":" +
                      std::to_string(std::hash<std::string>()(each->bytes) % 1000) +
                      (each->is_folder ? "(" + listed(*each) + ")" : "") + " ");
    // Sorting makes the text independent of the order in which members are stored. The recursive
    // call has already sorted the text of each subfolder, so equal trees give equal text.
    std::ranges::sort(all);
    std::string text;
    for (const std::string& each : all) text += each;
    return text;
}

// The bound is drawn anew on every pass, so folders tend to stay small. The eleventh member needs
// a draw of 11, and a twelfth is impossible, since no draw exceeds 11.
void fill(shr::compound_member& folder, std::mt19937& random, int depth) {
    for (unsigned i = 0; i < random() % 12; ++i) {
        // Depth starts at 0 for the root and ends the recursion: at depth 3 only streams are made,
        // so folders nest at most three deep below the root.
        const bool is_folder = depth < 3 && random() % 4 == 0;
        // The counter keeps names within a folder distinct, and the umlaut takes them beyond
        // ASCII.
        auto each = made(u"ä" + win::from_utf8(std::to_string(i)), is_folder);
        // Streams below 4096 bytes share their blocks, larger ones have blocks of their own.
        if (!is_folder) each->bytes.assign(random() % 9000, static_cast<char>(random()));
        if (is_folder) fill(*each, random, depth + 1);
        folder.members.push_back(std::move(each));
    }
}

TEST(CompoundFiles, ComeBackAsTheyWere) {
    std::mt19937 random(5);
    for (int round = 0; round < 50; ++round) {
        shr::compound_member root;
        root.is_folder = true;
        // Only the root gets a class id here. It isn't part of what listed() returns, so it is
        // compared separately below.
        root.class_id[3] = static_cast<std::uint8_t>(round);
        fill(root, random, 0);
        const auto bytes = shr::write_compound(root);
        ASSERT_TRUE(bytes);
        win::file file(memfd_create("compound", MFD_CLOEXEC), true);
        EXPECT_TRUE(shr::write_compound(root, file));
        // Writing has moved the file position, and read_rest begins where the position is. Both
        // ways of writing must give the same bytes.
        file.seek(0, FILE_BEGIN);
        EXPECT_EQ(file.read_rest(), bytes);
        const member again = shr::read_compound(*bytes);
        ASSERT_TRUE(again);
        EXPECT_EQ(listed(*again), listed(root));
        EXPECT_EQ(again->class_id, root.class_id);
    }
}

TEST(CompoundFiles, WithManyMembersNeedNoLargeStack) {
    shr::compound_member root;
    root.is_folder = true;
    for (int i = 0; i < 3000; ++i) root.members.push_back(made(win::from_utf8(std::to_string(i)), false));
    std::string file = shr::write_compound(root).value();
    // The lambda captures nothing, so that it can serve as a plain thread function, and gets the
    // file's bytes through the pointer. The tree is also released inside it, so that too has to
    // manage with the small stack.
    const auto read = [](void* its) -> std::uint32_t {
        const member found = shr::read_compound(*static_cast<std::string*>(its));
        EXPECT_TRUE(found && found->members.size() == 3000);
        return 0;
    };
    // With 256 KiB for 3000 members, a reader that recursed once per member would have about 87
    // bytes for each call. The thread uses the local string, so the test has to wait for it before
    // returning.
    const HANDLE thread = CreateThread(256 * 1024, read, &file, nullptr);
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
}

// The disk is full before the end, though the header, which is written last, would still fit.
TEST(CompoundFiles, AFullDiskIsTold) {
    shr::compound_member root;
    root.is_folder = true;
    // The stream has 1 << 20 bytes, twice the 1 << 19 given to full_disk below.
    root.members.push_back(made(u"large", false, std::string(1 << 20, 'x')));
    const temporary_folder folder;
    win::file file =
        CreateFileW((folder.path() / "a").u16string(), GENERIC_WRITE, win::share_all, CREATE_NEW);
    // Declared after the file, so the file is already created when the limit begins and the
    // failure can only come from writing. Destruction runs backwards, which ends the limit first.
    const tests::full_disk nearly(1 << 19);
    EXPECT_FALSE(shr::write_compound(root, file));
}

// These files were written by an office program.
TEST(CompoundFiles, DocumentsAreRead) {
    // Members are expected as "name:size " in byte order, so names that begin with a control
    // character come first. The letter's text is UTF-16 with zero bytes in it, hence the explicit
    // length of 14 for seven characters. The other text has one byte for each character.
    struct {
        const char *file, *members;
        std::u16string main;
        std::string text;
    } const cases[] = {{"letter.doc",
                        "\1CompObj:106 \1Ole:20 \5DocumentSummaryInformation:116 \5SummaryInformation:224 "
                        "1Table:2209 WordDocument:3645 ",
                        u"WordDocument", std::string("T\0e\0a\0 \0f\0o\0r\0", 14)},
                       {"prices.xls",
                        "\1CompObj:73 \1Ole:20 \5DocumentSummaryInformation:116 \5SummaryInformation:172 "
                        "Workbook:1870 ",
                        u"Workbook", "Pflaumenmus"}};
    for (const auto& expected : cases) {
        std::ifstream file(test_data(std::string("/compound/") + expected.file), std::ios::binary);
        const member root = shr::read_compound(std::string(std::istreambuf_iterator<char>(file), {}));
        ASSERT_TRUE(root) << expected.file;
        // The set puts the names in order, whatever order the reader returns them in.
        std::set<std::string> names;
        for (const auto& each : root->members)
            names.insert(win::to_utf8(each->name) + ":" + std::to_string(each->bytes.size()) + " ");
        EXPECT_EQ(std::accumulate(names.begin(), names.end(), std::string()), expected.members);
        EXPECT_NE(root->find(expected.main)->bytes.find(expected.text), std::string::npos);
    }
}

TEST(CompoundFiles, DamagedOnesAreRefusedOrRead) {
    std::mt19937 random(6);
    shr::compound_member root;
    root.is_folder = true;
    fill(root, random, 0);
    const std::string whole = shr::write_compound(root).value();
    EXPECT_FALSE(shr::read_compound(""));
    EXPECT_FALSE(shr::read_compound("no compound file, but long enough for a head of one"));
    for (int round = 0; round < 2000; ++round) {
        std::string bytes = whole;
        // Eight random places are overwritten, and every fourth round also cuts the file to a
        // shorter length, possibly to nothing.
        for (int i = 0; i < 8; ++i) bytes[random() % bytes.size()] = static_cast<char>(random());
        if (round % 4 == 0) bytes.resize(random() % bytes.size());
        // The result is ignored on purpose: a changed byte may lie inside a stream, where the file
        // stays readable. The test fails if reading crashes or doesn't end.
        shr::read_compound(bytes);
    }
}

TEST(CompoundFiles, Names) {
    EXPECT_TRUE(shr::is_compound_name(u"\5SummaryInformation"));
    // The last name has 32 characters. The format has room for 32 UTF-16 units including the final
    // zero, so 31 are the most.
    for (const std::u16string name :
         {u"", u"a/b", u"a\\b", u"a:b", u"a!", u"12345678901234567890123456789012"})
        EXPECT_FALSE(shr::is_compound_name(name));
    shr::compound_member root;
    root.members.push_back(made(u"Ärger", false));
    // Names match without regard to case, also outside ASCII, but only as a whole.
    EXPECT_TRUE(root.find(u"äRGER"));
    EXPECT_FALSE(root.find(u"Ärge"));
}

// Another program reads a file that is written here.
TEST(CompoundFiles, OthersReadThem) {
    shr::compound_member root;
    root.is_folder = true;
    root.members.push_back(made(u"Folder", true));
    root.members[0]->members.push_back(made(u"Text", false, "hello"));
    const std::string file = testing::TempDir() + std::to_string(getpid()) + "compound.doc";
    // The temporary stream is closed at the end of this statement, so the bytes are on disk before
    // the other program opens the file.
    std::ofstream(file, std::ios::binary) << shr::write_compound(root).value();
    // Needs Python with the olefile module. A failed assert or import ends Python with a nonzero
    // status, which std::system passes on.
    const std::string command = "/usr/bin/python3 -c \"import olefile; assert olefile.OleFileIO('" + file +
                                "').openstream('Folder/Text').read() == b'hello'\"";
    EXPECT_EQ(std::system(command.c_str()), 0);
    std::filesystem::remove(file);
}

}  // namespace
