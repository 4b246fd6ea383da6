/*
 * Tests the shr_lib functions against real library files in a temporary folder: writing,
 * replacing, listing, copying and grouping entries, and reading files that are replaced, damaged,
 * refused or in use by another process. The fixture gives each test a fresh first.ovl. The tests
 * work mainly through open, put, get and list, where get and list also report errors, so one
 * comparison covers content and failure alike. A put outside a group takes effect by itself;
 * between shr_lib_begin and shr_lib_commit several take effect together. Several tests change the
 * file's bytes or its SQLite schema directly and then check what the functions make of it.
 */
#include "shr/library.h"

#include "../accesslist.h"
#include "compiler/commands.h"
#include "shr/library_image.h"
#include "win/module.h"

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

using library_handle = std::unique_ptr<shr_lib, decltype(&shr_lib_close)>;

class Library : public testing::Test {
  protected:
    // The quotes and spaces make every test work with an awkward path. The process number and the
    // test name keep runs at the same time apart.
    std::filesystem::path folder = std::filesystem::temp_directory_path() /
                                   ("it's a \"library\" " + std::to_string(getpid()) + " " +
                                    testing::UnitTest::GetInstance()->current_test_info()->name());
    // Built from folder, so it must be declared after it: members are initialized in the order of
    // their declaration.
    std::u16string path = (folder / "first.ovl").u16string();

    void SetUp() override {
        std::filesystem::create_directories(folder);
        // If this fails, the test's body is skipped, but TearDown still removes the folder.
        ASSERT_EQ(shr_lib_create(nullptr, path.c_str(), nullptr), SHR_LIB_OK);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
};

// The handle is null if the library can't be opened. A temporary one, as in put(open(path), ...),
// lives until the end of the full expression, so the library is closed again before the next
// statement.
library_handle open(const std::u16string& path, int mode = SHR_LIB_READ_WRITE) {
    return {shr_lib_open(nullptr, path.c_str(), mode), shr_lib_close};
}

// Returns the result of closing the entry, which is where callers look for a failure to store it.
// A null comment leaves the comment of an existing entry as it is.
int put(const library_handle& lib, const char16_t* name, std::string_view bytes,
        const char16_t* comment = nullptr) {
    EXPECT_EQ(shr_lib_entry_open(lib.get(), name, SHR_LIB_READ_WRITE, comment), SHR_LIB_OK);
    // Writes in two pieces, as the runtime does.
    auto half = static_cast<std::uint32_t>(bytes.size() / 2),
         rest = static_cast<std::uint32_t>(bytes.size()) - half;
    // For "three" the pieces have 2 and 3 bytes; for an empty entry both writes have length 0 and
    // must return 0.
    EXPECT_EQ(shr_lib_entry_write(lib.get(), bytes.data(), half), half);
    EXPECT_EQ(shr_lib_entry_write(lib.get(), bytes.data() + half, rest), rest);
    return shr_lib_entry_close(lib.get());
}

// Returns the entry's bytes, or the number of the error as text, such as "-12".
std::string get(const library_handle& lib, const char16_t* name) {
    int result = shr_lib_entry_open(lib.get(), name, SHR_LIB_READ, nullptr);
    if (result != SHR_LIB_OK) return std::to_string(result);
    shr_lib_entry_data data;
    // Asks for the length while the entry is open, so that the buffer fits exactly.
    EXPECT_EQ(shr_lib_entry_info(lib.get(), name, &data), SHR_LIB_OK);
    std::string bytes(data.length, '?');
    EXPECT_EQ(shr_lib_entry_read(lib.get(), bytes.data(), data.length), data.length);
    // After the whole entry has been read, one more byte must not be available. The structure
    // serves only as a place to read into here.
    EXPECT_EQ(shr_lib_entry_read(lib.get(), &data, 1), 0u);
    shr_lib_entry_close(lib.get());
    return bytes;
}

// Joins the entries in the order they are reported, as "name(comment) ". The result of the
// enumeration is checked here, so a test for an error passes the expected number.
std::u16string list(const library_handle& lib, const char16_t* pattern, int expected = SHR_LIB_OK) {
    std::u16string names;
    // Captures nothing, so that it converts to a plain function pointer; the string comes in
    // through the untyped argument.
    auto add = [](const shr_lib_entry* entry, void* all) {
        *static_cast<std::u16string*>(all) += std::u16string(entry->name) + u"(" + entry->comment + u") ";
    };
    EXPECT_EQ(shr_lib_enum_entries(lib.get(), pattern, add, &names), expected);
    return names;
}

// Runs the task in a process of its own, which must succeed.
template <typename Task>
void in_child(Task task) {
    pid_t child = fork();
    // _exit leaves without running destructors or TearDown, so the child doesn't remove the folder
    // the parent still uses. Failed expectations in the child don't count in the parent; only the
    // task's return value does.
    if (child == 0) _exit(task() ? 0 : 1);
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    // Zero means a normal exit with code 0. A child ended by a signal has another status.
    EXPECT_EQ(status, 0);
}

// A file that can't be opened gives an empty string.
std::string file_bytes(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

TEST_F(Library, EntriesKeepOrderAndCommentWhenReplaced) {
    auto lib = open(path);
    put(lib, u"w_main.win", "one", u"the window");
    put(lib, u"Übung.fun", std::string(100'000, 'x'));
    put(lib, u"a.apl", "");
    // Replacing finds the entry regardless of case, takes over the new spelling, and keeps its
    // place in the listing. No comment is given, so "the window" stays.
    EXPECT_EQ(put(lib, u"W_MAIN.WIN", "two"), SHR_LIB_OK);
    // The same for a letter outside ASCII, with a new comment that replaces the empty one.
    EXPECT_EQ(put(lib, u"übUNG.fun", "three", u"second"), SHR_LIB_OK);
    EXPECT_EQ(list(lib, nullptr), u"W_MAIN.WIN(the window) übUNG.fun(second) a.apl() ");
    EXPECT_EQ(get(lib, u"w_main.win"), "two");
    EXPECT_EQ(get(lib, u"ÜBUNG.FUN"), "three");
    EXPECT_EQ(get(lib, u"a.apl"), "");

    EXPECT_EQ(shr_lib_entry_delete(lib.get(), u"W_main.win"), SHR_LIB_OK);
    // The deleted entry, an empty name, and a name that would alter an SQL statement if it were
    // pasted into the text. All must simply count as absent.
    for (const char16_t* gone : {u"w_main.win", u"", u"x' OR 1=1 --"}) {
        EXPECT_EQ(get(lib, gone), "-12");
        EXPECT_EQ(shr_lib_entry_delete(lib.get(), gone), SHR_LIB_NO_ENTRY);
        EXPECT_TRUE(shr_lib_entry_missing(lib.get(), gone));
    }
    EXPECT_FALSE(shr_lib_entry_missing(lib.get(), u"A.APL"));
}

TEST_F(Library, PatternsMatchWholeNames) {
    auto lib = open(path);
    for (const char16_t* name : {u"b.win", u"a.WIN", u"b.srw", u"x.wink"}) put(lib, name, "");
    // The listing follows the order of insertion, not the alphabet.
    EXPECT_EQ(list(lib, u".*"), u"b.win() a.WIN() b.srw() x.wink() ");
    EXPECT_EQ(list(lib, u".+\\.win$"), u"b.win() a.WIN() ");
    EXPECT_EQ(list(lib, u".*\\.srw"), u"b.srw() ");
    EXPECT_EQ(list(lib, u"[ab]\\.(win|srw)"), u"b.win() a.WIN() b.srw() ");
    // "b.win" fails although "wi" matches a part of it. For "x.wink" the match must not settle for
    // "wi" but go on to the alternative that reaches the end of the name.
    EXPECT_EQ(list(lib, u".*\\.(wi|in|srw|wink)"), u"b.srw() x.wink() ");
    // "x.wink" matches with ".+" taking "x.wi" and "nk" the rest.
    EXPECT_EQ(list(lib, u".+(win|nk)"), u"b.win() a.WIN() x.wink() ");
    // An invalid pattern is an error, and no entry is reported.
    EXPECT_EQ(list(lib, u"(", SHR_LIB_FAILED), u"");
}

TEST_F(Library, CreatingKeepsWhatIsThere) {
    put(open(path), u"a.apl", "kept");
    EXPECT_EQ(shr_lib_create(nullptr, path.c_str(), u"new"), SHR_LIB_EXISTS);
    EXPECT_EQ(get(open(path, SHR_LIB_READ), u"a.apl"), "kept");
    // A file that isn't a library must be neither accepted nor overwritten.
    std::ofstream(folder / "text") << std::string(5000, 'a');
    EXPECT_EQ(shr_lib_create(nullptr, (folder / "text").u16string().c_str(), nullptr), SHR_LIB_FAILED);
    EXPECT_EQ(file_bytes(folder / "text"), std::string(5000, 'a'));
    EXPECT_EQ(shr_lib_create(nullptr, (folder / "no/x.ovl").u16string().c_str(), nullptr), SHR_LIB_FAILED);
    // The answer is 2 for a library and 0 once the file is gone.
    EXPECT_EQ(shr_lib_binary_type(nullptr, path.c_str()), 2);
    EXPECT_EQ(shr_lib_delete(nullptr, path.c_str()), SHR_LIB_OK);
    EXPECT_EQ(shr_lib_binary_type(nullptr, path.c_str()), 0);
    EXPECT_EQ(shr_lib_delete(nullptr, path.c_str()), SHR_LIB_FAILED);
}

TEST_F(Library, NamesWithAMeaningForTheDatabaseAreFiles) {
    auto before = std::filesystem::current_path();
    // The names only have their special meaning for SQLite when passed without a folder, so the
    // test has to work inside the folder.
    std::filesystem::current_path(folder);
    for (const char16_t* name : {u":memory:", u"file:x?mode=memory", u"ü %20.ovl"}) {
        EXPECT_EQ(shr_lib_create(nullptr, name, nullptr), SHR_LIB_OK);
        // A database in memory would leave no file, and a decoded "%20" would leave one with
        // another name.
        EXPECT_TRUE(std::filesystem::exists(folder / name));
        EXPECT_EQ(put(open(name), u"a", "b"), SHR_LIB_OK);
        EXPECT_EQ(get(open(name), u"a"), "b");
    }
    // The current folder belongs to the whole process, so later tests would otherwise start in a
    // removed one.
    std::filesystem::current_path(before);
}

TEST_F(Library, GroupsOfWritesTakeEffectTogether) {
    auto lib = open(path), other = open(path, SHR_LIB_READ);
    put(lib, u"a", "old");
    ASSERT_EQ(shr_lib_begin(lib.get()), SHR_LIB_OK);
    put(lib, u"a", "new");
    put(lib, u"b", "new");
    // The writer sees its own uncommitted entries, while the other handle still reads the old
    // state.
    EXPECT_EQ(get(lib, u"a"), "new");
    EXPECT_EQ(get(other, u"a"), "old");
    ASSERT_EQ(shr_lib_commit(lib.get()), SHR_LIB_OK);
    EXPECT_EQ(get(other, u"a") + get(other, u"b"), "newnew");

    ASSERT_EQ(shr_lib_begin(lib.get()), SHR_LIB_OK);
    shr_lib_entry_delete(lib.get(), u"a");
    shr_lib_rollback(lib.get());
    // The rollback has ended the group, so there is nothing left to commit.
    EXPECT_EQ(shr_lib_commit(lib.get()), SHR_LIB_FAILED);
    EXPECT_EQ(get(other, u"a"), "new");
    ASSERT_EQ(shr_lib_begin(lib.get()), SHR_LIB_OK);
    put(lib, u"a", "dropped");
    // Closing the library with a group still open drops the group.
    lib.reset();
    EXPECT_EQ(get(other, u"a"), "new");
    // A library opened for reading refuses to open an entry for writing, even one that exists.
    EXPECT_EQ(shr_lib_entry_open(other.get(), u"a", SHR_LIB_READ_WRITE, nullptr), SHR_LIB_FAILED);
}

TEST_F(Library, CopiesAndMovesBetweenLibraries) {
    std::u16string second = (folder / "second.ovl").u16string();
    ASSERT_EQ(shr_lib_create(nullptr, second.c_str(), nullptr), SHR_LIB_OK);
    auto from = open(path), to = open(second);
    put(from, u"a.win", "A", u"comment");
    put(to, u"b.win", "B");
    EXPECT_EQ(shr_lib_entry_copy(from.get(), to.get(), u"a.win"), SHR_LIB_OK);
    // The entry exists only in the target. The source decides, and the target's own entry stays
    // untouched.
    EXPECT_EQ(shr_lib_entry_copy(from.get(), to.get(), u"b.win"), SHR_LIB_NO_ENTRY);
    EXPECT_EQ(list(to, nullptr), u"b.win() a.win(comment) ");

    // Moving takes paths and opens the libraries itself, while this test still holds both open.
    // The second call finds nothing, since the first removed the entry from its source.
    EXPECT_EQ(shr_lib_entry_move(nullptr, u"b.win", 0, second.c_str(), path.c_str()), SHR_LIB_OK);
    EXPECT_EQ(shr_lib_entry_move(nullptr, u"b.win", 0, second.c_str(), path.c_str()), SHR_LIB_NO_ENTRY);
    // Moving an entry to the library it is already in must not delete it, nor may a move whose
    // target can't be opened. The entry is read again below.
    EXPECT_EQ(shr_lib_entry_move(nullptr, u"a.win", 0, path.c_str(), path.c_str()), SHR_LIB_OK);
    EXPECT_EQ(shr_lib_entry_move(nullptr, u"a.win", 0, path.c_str(), u"/no/where"), SHR_LIB_FAILED);
    EXPECT_EQ(get(from, u"a.win") + get(from, u"b.win"), "AB");
    EXPECT_EQ(list(to, nullptr), u"a.win(comment) ");
}

TEST_F(Library, ReadsText) {
    auto lib = open(path);
    // The length is given because the bytes contain zeros. They are "hi" as UTF-16 and one odd
    // byte, which is dropped from the text.
    put(lib, u"a.srw", std::string("h\0i\0!", 5));
    shr_heap* heap = shr_heap_create(0);
    char16_t* text;
    std::int32_t found;
    EXPECT_EQ(shr_lib_entry_read_text(lib.get(), u"a.srw", heap, &text, &found), SHR_LIB_OK);
    EXPECT_EQ(std::u16string(text), u"hi");
    EXPECT_EQ(found, 1);
    // On failure both results are reset, so nothing from the call before remains.
    EXPECT_EQ(shr_lib_entry_read_text(lib.get(), u"b.srw", heap, &text, &found), SHR_LIB_NO_ENTRY);
    EXPECT_EQ(text, nullptr);
    EXPECT_EQ(found, 0);
    shr_heap_destroy(heap);
}

// A writer is killed at any moment of its work. Readers always see both entries of the group in the same
// version.
TEST_F(Library, KilledWriterLeavesWholeEntries) {
    // Version '0' comes from here and never from the writer, so it shows below whether the writer
    // got anything committed.
    put(open(path), u"a", std::string(50'000, '0'));
    put(open(path), u"b", std::string(50'000, '0'));
    int versions = 0;
    // On a busy machine the writer needs longer to get anything done.
    for (int round = 0; round < 25 || (versions == 0 && round < 250); ++round) {
        pid_t child = fork();
        if (child == 0) {
            auto lib = open(path);
            // Runs through 'a' to 'z' again and again, and ends only by being killed or by an
            // error, which gives exit code 1.
            for (char version = 'a';; version = version == 'z' ? 'a' : static_cast<char>(version + 1)) {
                if (!lib || shr_lib_begin(lib.get()) != SHR_LIB_OK) _exit(1);
                // The size changes with the version, 50'097 bytes for 'a' and 50'098 for 'b', so a
                // mixture of two versions also shows in the length.
                put(lib, u"a", std::string(50'000 + version, version));
                put(lib, u"b", std::string(50'000 + version, version));
                if (shr_lib_commit(lib.get()) != SHR_LIB_OK) _exit(1);
            }
        }
        // The pause grows by 397 microseconds a round, from 3'000 to 12'528 in round 24, so that
        // the kill hits different moments of a write.
        std::this_thread::sleep_for(std::chrono::microseconds(3'000 + round * 397));
        auto whole = [](const std::string& bytes) {
            // An error number as text is too short to pass. The check of the size comes first, so
            // that bytes[0] exists.
            return bytes.size() >= 50'000 &&
                   std::count(bytes.begin(), bytes.end(), bytes[0]) == std::ssize(bytes);
        };
        // Reads while the writer is at work; the read after the kill follows below.
        EXPECT_TRUE(whole(get(open(path, SHR_LIB_READ), u"a")));
        kill(child, SIGKILL);
        int status;
        waitpid(child, &status, 0);
        // False if the writer gave up by itself with _exit(1).
        ASSERT_TRUE(WIFSIGNALED(status));
        // Opening for reading must be enough to get a whole state after the kill.
        auto lib = open(path, SHR_LIB_READ);
        std::string a = get(lib, u"a");
        EXPECT_TRUE(whole(a));
        EXPECT_EQ(a, get(lib, u"b"));
        // Counts the rounds that found something the writer had committed. Without any, the test
        // would have shown nothing.
        versions += a[0] != '0';
    }
    EXPECT_GT(versions, 0);
}

TEST_F(Library, FullDiskKeepsOldEntries) {
    put(open(path), u"a", "old");
    in_child([&] {
        // Writing beyond the size limit raises this signal, which would end the process. Ignored,
        // it makes the write fail with an error, much as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        // The hard limit is lowered too, and an ordinary process can't raise it again, so this has
        // to happen in a child.
        rlimit limit{200'000, 200'000};
        setrlimit(RLIMIT_FSIZE, &limit);
        auto lib = open(path);
        if (put(lib, u"a", std::string(1'000'000, 'n')) != SHR_LIB_FAILED || get(lib, u"a") != "old")
            return false;
        if (shr_lib_begin(lib.get()) != SHR_LIB_OK) return false;
        put(lib, u"b", "small");
        // This entry can't fit below 200'000 bytes. Its failure spoils the whole group, including
        // the small entries before and after it.
        put(lib, u"a", std::string(10'000'000, 'n'));
        put(lib, u"c", "small");
        // The same handle must work again after the failed commit.
        return shr_lib_commit(lib.get()) == SHR_LIB_FAILED && put(lib, u"d", "later") == SHR_LIB_OK;
    });
    auto lib = open(path);
    EXPECT_EQ(get(lib, u"a"), "old");
    EXPECT_EQ(list(lib, nullptr), u"a() d() ");
}

TEST_F(Library, ToolsListEntries) {
    put(open(path), u"w_main.win", "abc", u"hello");
    // ANALYZE adds tables of statistics to the file, which must still open as a library
    // afterwards. The name is compared regardless of case even by a tool that knows nothing of
    // this library.
    std::string command =
        "sqlite3 first.ovl \"ANALYZE; SELECT name, comment, length(data) FROM entries WHERE name = "
        "'W_MAIN.win'\"";
    auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    EXPECT_EQ(output_of(command), "w_main.win|hello|3\n");
    EXPECT_EQ(get(open(path), u"w_main.win"), "abc");
    std::filesystem::current_path(before);
}

TEST_F(Library, LibrariesBehindProgramsAreRead) {
    put(open(path), u"ob.exe", std::string(30'000, 'p'));
    std::string image = file_bytes(folder / "first.ovl");
    // Tells whether the library in a program can be read. It also expects that opening it for
    // writing is refused, whether or not there is a library.
    auto reads = [&](const std::filesystem::path& program) {
        auto lib = open(program.u16string(), SHR_LIB_READ);
        EXPECT_FALSE(open(program.u16string(), SHR_LIB_WRITE));
        return lib && get(lib, u"ob.exe") == std::string(30'000, 'p') && get(lib, u"x") == "-12";
    };

    std::filesystem::copy("/bin/true", folder / "behind");
    EXPECT_FALSE(reads(folder / "behind"));
    // The tail is made from the size of the image and comes last, so the image can be found from
    // the end of the file.
    std::ofstream(folder / "behind", std::ios::binary | std::ios::app)
        << image << shr::library::library_tail(image.size());
    EXPECT_TRUE(reads(folder / "behind"));

    auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder);
    // The section must survive strip, which removes symbols from the program.
    EXPECT_EQ(system("objcopy --add-section .ov_library=first.ovl /bin/true section && strip section"), 0);
    std::filesystem::current_path(before);
    EXPECT_TRUE(reads(folder / "section"));

    std::string name = "library_test" + std::to_string(getpid());
    std::filesystem::path shared = std::filesystem::path(win::runtime_folder()) / (name + ".so");
    std::filesystem::copy(folder / "section", shared);
    // Only the name counts: the folder is ignored, and the name in other case with ".DLL" leads to
    // the ".so" in the runtime folder.
    EXPECT_TRUE(reads("C:\\some\\" + name + ".DLL"));
    std::filesystem::remove(shared);
    EXPECT_FALSE(reads(name + ".dll"));
    // With the shared file gone, the name is found only through the registered image.
    shr_lib_register_image(std::filesystem::path(name + ".dll").u16string().c_str(), image.data(),
                           image.size());
    EXPECT_TRUE(reads("some/" + name + ".dll"));
    // The registration points to the bytes of a local string, so it is replaced before the string
    // goes away.
    shr_lib_register_image(std::filesystem::path(name + ".dll").u16string().c_str(), nullptr, 0);
}

TEST_F(Library, ReplacedFilesAreReadAnew) {
    const std::filesystem::path file = folder / "first.ovl";
    auto put_file = [](const std::filesystem::path& to, const std::string& bytes) {
        std::ofstream(to, std::ios::binary | std::ios::trunc) << bytes;
    };
    auto reads = [&] { return get(open(path, SHR_LIB_READ), u"a"); };
    // Both contents have three bytes, so the length of the entry can't give the replacement away.
    put(open(path), u"a", "two");
    const std::string two = file_bytes(file);
    put(open(path), u"a", "one");
    const std::string one = file_bytes(file);
    std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    EXPECT_EQ(reads(), "one");
    // Overwrites the same file in place, whereas the rename below puts a different file under the
    // name. Both must be noticed.
    put_file(file, two);
    EXPECT_EQ(reads(), "two");
    put_file(folder / "other", one);
    std::filesystem::rename(folder / "other", file);
    EXPECT_EQ(reads(), "one");
    std::filesystem::remove(file);
    EXPECT_FALSE(open(path, SHR_LIB_READ));
}

// All that a running program reads of its library comes from one version, or can't be read.
TEST_F(Library, KeptOnesAnswerAsInTheBeginningOrNotAtAll) {
    const std::filesystem::path file = folder / "first.ovl";
    put(open(path), u"a", "old a");
    put(open(path), u"b", "old b");
    const std::string old = file_bytes(file);
    const auto open_kept = [](const auto& kept) {
        return library_handle{shr_lib_open_kept(kept), shr_lib_close};
    };
    const auto kept = shr_lib_keep(path.c_str());
    ASSERT_TRUE(kept);
    // Keeping an unchanged library again gives the same kept one.
    EXPECT_EQ(shr_lib_keep(path.c_str()), kept);
    EXPECT_EQ(get(open_kept(kept), u"a"), "old a");

    // Changes by this process itself are seen.
    put(open(path), u"c", "own");
    EXPECT_EQ(get(open_kept(kept), u"c"), "own");
    EXPECT_EQ(put(open(path), u"b", "own b"), SHR_LIB_OK);
    EXPECT_EQ(get(open_kept(kept), u"b"), "own b");

    const std::filesystem::path next = folder / "next";
    ASSERT_EQ(shr_lib_create(nullptr, next.u16string().c_str(), nullptr), SHR_LIB_OK);
    put(open(next.u16string()), u"b", "new b");
    const std::string newer = file_bytes(next);
    // A rename leaves the data of the former file intact for those who still hold it, so the kept
    // library goes on answering from it, while a new open sees the new file.
    std::filesystem::rename(next, file);
    EXPECT_EQ(get(open_kept(kept), u"b"), "own b");
    EXPECT_EQ(list(open_kept(kept), nullptr), u"a() b() c() ");
    EXPECT_EQ(get(open(path, SHR_LIB_READ), u"b"), "new b");

    const auto kept_next = shr_lib_keep(path.c_str());
    ASSERT_TRUE(kept_next);
    // Writing in place destroys the very data the kept library relies on. It must report the
    // change instead of mixing versions, and keeping the path again starts with the present
    // content.
    std::ofstream(file, std::ios::binary | std::ios::trunc) << old;
    EXPECT_EQ(get(open_kept(kept_next), u"b"), std::to_string(SHR_LIB_CHANGED));
    EXPECT_EQ(list(open_kept(kept_next), nullptr, SHR_LIB_CHANGED), u"");
    EXPECT_EQ(get(open_kept(shr_lib_keep(path.c_str())), u"b"), "old b");
}

TEST_F(Library, RefusedFilesGetTheTrueReason) {
    // Alters a copy of the library through SQLite directly, so each file is a sound database that
    // differs in one respect.
    const auto change = [&](const std::string& name, const std::string& commands) {
        std::filesystem::copy(folder / "first.ovl", folder / name);
        sqlite3* database;
        sqlite3_open((folder / name).c_str(), &database);
        EXPECT_EQ(sqlite3_exec(database, commands.c_str(), nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(database);
    };
    change("newer", "PRAGMA user_version = 2");
    change("other", "PRAGMA application_id = 5");
    // Turns the checksum into a computed column, so that reading it would run an expression stored
    // in the file, with a cost set by the entry's length.
    change("computing",
           "ALTER TABLE entries DROP COLUMN checksum; ALTER TABLE entries ADD COLUMN checksum INTEGER AS "
           "(length(hex(zeroblob(length))))");
    change("indexed", "CREATE INDEX another ON entries (hex(data))");
    std::ofstream(folder / "text") << std::string(10'000, 'x');
    std::filesystem::create_directory(folder / "folder");
    const std::pair<const char*, shr_lib_refusal> cases[] = {
        {"absent", shr_lib_refusal::missing},     {"newer", shr_lib_refusal::newer},
        {"other", shr_lib_refusal::no_library},   {"computing", shr_lib_refusal::no_library},
        {"indexed", shr_lib_refusal::no_library}, {"text", shr_lib_refusal::no_library},
        {"folder", shr_lib_refusal::no_library}};
    for (const auto& [name, expected] : cases)
        for (const int mode : {SHR_LIB_READ, SHR_LIB_WRITE}) {
            // Reset for each call, so that no reason is left from the case before.
            shr_lib_refusal reason{};
            EXPECT_FALSE(shr_lib_open(nullptr, (folder / name).u16string().c_str(), mode, 0, &reason));
            EXPECT_EQ(reason, expected) << name;
        }
    // Creating a library doesn't overwrite another program's database.
    EXPECT_EQ(shr_lib_create(nullptr, (folder / "other").u16string().c_str(), nullptr), SHR_LIB_FAILED);
}

TEST_F(Library, FilesWithoutChecksumsGetThemWhenTheyAreWrittenTo) {
    put(open(path), u"a", "one", u"first");
    put(open(path), u"b", "");
    sqlite3* database;
    sqlite3_open((folder / "first.ovl").c_str(), &database);
    // Takes the file back to version 0, without the column for checksums.
    EXPECT_EQ(sqlite3_exec(database, "ALTER TABLE entries DROP COLUMN checksum; PRAGMA user_version = 0",
                           nullptr, nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(database);
    EXPECT_EQ(get(open(path, SHR_LIB_READ), u"a"), "one");
    // Writing to such a file must keep the older entries with their order and comment.
    EXPECT_EQ(put(open(path), u"c", "three"), SHR_LIB_OK);
    auto lib = open(path, SHR_LIB_READ);
    EXPECT_EQ(get(lib, u"a") + get(lib, u"b") + get(lib, u"c"), "onethree");
    EXPECT_EQ(list(lib, nullptr), u"a(first) b() c() ");
}

TEST_F(Library, OneWrongByteShows) {
    for (const char16_t* name : {u"a", u"b"}) put(open(path), name, std::string(30'000, 'x'));
    const std::string good = file_bytes(folder / "first.ovl");
    EXPECT_EQ(shr_lib_check(open(path).get()), SHR_LIB_OK);
    std::string damaged = good;
    // The last run of "xxx" lies in an entry's content, so the structure of the database stays
    // valid and only the check can notice.
    damaged[good.rfind("xxx")] = 'y';
    std::ofstream(folder / "first.ovl", std::ios::binary | std::ios::trunc) << damaged;
    EXPECT_EQ(shr_lib_check(open(path).get()), SHR_LIB_DAMAGED);
}

TEST_F(Library, AnIndexThatHidesEntriesShows) {
    put(open(path), u"a", "one");
    std::string bytes = file_bytes(folder / "first.ovl");
    constexpr std::size_t page = 8192, index_of_names = 2;
    // The index begins at byte 2 * 8192 = 16'384. The length is given because the bytes contain
    // zeros.
    bytes.replace(index_of_names * page, 8, std::string("\x0a\0\0\0\0\x20\0\0", 8));  // an empty index
    std::ofstream(folder / "first.ovl", std::ios::binary | std::ios::trunc) << bytes;
    library_handle lib = open(path, SHR_LIB_READ);
    // The lookup goes through the index, so the entry looks absent although its record is still
    // there. Only the check tells this from a real absence.
    EXPECT_EQ(get(lib, u"a"), std::to_string(SHR_LIB_NO_ENTRY));
    EXPECT_EQ(shr_lib_check(lib.get()), SHR_LIB_DAMAGED);
}

// A damaged record begins at the end of a page and claims to be longer. There may be no memory behind the
// last page of an image.
TEST_F(Library, RecordsAreNotReadBeyondTheirPage) {
    put(open(path), u"a", "one");
    const std::string good = file_bytes(folder / "first.ovl");
    constexpr std::size_t page = 8192, first_record_place = 8;
    void* memory =
        mmap(nullptr, good.size() + page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(memory, MAP_FAILED);
    auto* image = static_cast<char*>(memory);
    // Any read behind the image now ends the process. The image consists of whole pages of 8192
    // bytes, so its end is a boundary that mprotect accepts.
    ASSERT_EQ(mprotect(image + good.size(), page, PROT_NONE), 0);

    const std::string_view records[] = {"\xff\xff\xff\xff", "\x7f\x03\x7f\x01", "\x7f\x02\x06\x01",
                                        "\x8f\x01\x03\x9d\x01"};
    // The first page is left alone, so that the library still opens and the damage shows only on
    // reading.
    for (std::size_t start = page; start < good.size(); start += page)
        for (std::string_view record : records) {
            SCOPED_TRACE(testing::PrintToString(std::tuple(start, record)));
            std::string damaged = good;
            const std::size_t place = page - record.size();
            damaged.replace(start + place, record.size(), record);
            // The place of the first record is stored with the high byte first. A record of 4
            // bytes goes to 8192 - 4 = 8188, stored as 0x1f and 0xfc.
            damaged[start + first_record_place] = static_cast<char>(place >> 8);
            damaged[start + first_record_place + 1] = static_cast<char>(place);
            std::ranges::copy(damaged, image);
            std::ofstream(folder / "first.ovl", std::ios::binary | std::ios::trunc) << damaged;

            library_handle in_memory{shr_lib_open_image(nullptr, image, good.size()), shr_lib_close};
            library_handle on_disk = open(path);
            // Both ways of reading must give the error: from memory with nothing behind it, and
            // from the file.
            for (const library_handle* lib : {&in_memory, &on_disk}) {
                ASSERT_TRUE(*lib);
                // The last page is the index for listings; the others lead to an entry.
                if (start + page == good.size())
                    EXPECT_EQ(list(*lib, nullptr, SHR_LIB_DAMAGED), u"");
                else
                    EXPECT_EQ(get(*lib, u"a"), std::to_string(SHR_LIB_DAMAGED));
            }
        }
    munmap(memory, good.size() + page);
}

TEST_F(Library, DamagedFilesGiveErrors) {
    // Ten entries, 'a' to 'j', each longer than a page of 8192 bytes.
    for (char16_t name = u'a'; name < u'k'; ++name)
        put(open(path), std::u16string(1, name).c_str(), std::string(9000, 'x'));
    const std::string good = file_bytes(folder / "first.ovl");
    std::string wiped = good;
    // Keeps only the first page, so the library opens but nothing in it can be read.
    std::fill(wiped.begin() + 8192, wiped.end(), '\xff');
    struct {
        const char* what;
        std::string bytes;
        bool opens;
    } cases[] = {
        {"empty", "", false},
        {"text", std::string(10'000, 'x'), false},
        {"head alone", good.substr(0, 100), false},
        {"cut", good.substr(0, good.size() / 2), false},
        {"wiped behind the schema", wiped, true},
        {"tail too long", std::string("\xff\xff\xff\xff\xff\xff\xff\xffov_tail1", 16), false},
    };
    for (const auto& damaged : cases) {
        SCOPED_TRACE(damaged.what);
        std::ofstream(folder / "damaged", std::ios::binary | std::ios::trunc) << damaged.bytes;
        auto lib = open((folder / "damaged").u16string(), SHR_LIB_READ);
        ASSERT_EQ(lib != nullptr, damaged.opens);
        if (!lib) continue;
        EXPECT_EQ(get(lib, u"j"), std::to_string(SHR_LIB_DAMAGED));
        list(lib, nullptr, SHR_LIB_DAMAGED);
    }
}

TEST_F(Library, OneThatIsMadeAnewLeavesTheSamePeopleAccess) {
    const std::filesystem::path file = path;
    // Hides the helper of the same name in this test.
    const tests::access_list list;
    if (!list.give(file)) GTEST_SKIP() << "this file system has no access lists";
    ASSERT_EQ(shr_lib_create_draft(u"draft.ovl"), SHR_LIB_OK);
    ASSERT_EQ(put(open(u"draft.ovl"), u"a", "new"), SHR_LIB_OK);
    // The finished draft takes the place of an existing file, whose access list must carry over to
    // it.
    ASSERT_EQ(shr_lib_finish_draft(u"draft.ovl", path.c_str(), nullptr), SHR_LIB_OK);
    EXPECT_EQ(get(open(path, SHR_LIB_READ), u"a"), "new");
    EXPECT_TRUE(list.is_of(file));
}

TEST_F(Library, ThreadsReadWhileOneWrites) {
    put(open(path), u"a", std::string(30'000, '0'));
    // Atomic because the readers poll it while this thread sets it.
    std::atomic<bool> done = false;
    std::vector<std::thread> readers;
    for (int i = 0; i < 3; ++i)
        readers.emplace_back([&] {
            auto lib = open(path, SHR_LIB_READ);
            while (!done) {
                std::string bytes = get(lib, u"a");
                // A mixture of two versions, a short read or an error number all give a smaller
                // count.
                EXPECT_EQ(std::count(bytes.begin(), bytes.end(), bytes[0]), 30'000);
            }
        });
    auto lib = open(path);
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(put(lib, u"a", std::string(30'000, static_cast<char>('a' + i % 26))), SHR_LIB_OK);
    // The readers run until this is set, and a thread must be joined before it is destroyed, so
    // nothing above may leave the test early.
    done = true;
    for (auto& reader : readers) reader.join();
}
