// What happens to files when copying, moving and writing fail in the middle.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "../accesslist.h"
#include "patience.h"
#include "shr/bufferedfile.h"
#include "shr/ownfolder.h"
#include "shr/profile.h"
#include "win/error.h"
#include "win/path.h"
#include "win/replacement.h"

// Which calls fail, as if the disk refused them. The functions below replace those of the C library.
static struct { bool syncing, reserving, owners; } refused;
static std::vector<std::string> settled;  // files that fsync has written

extern "C" int fsync(int descriptor) {
    if (refused.syncing) return errno = ENOSPC, -1;
    settled.push_back(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(descriptor)));
    return static_cast<int>(syscall(SYS_fsync, descriptor));
}

extern "C" int fallocate(int descriptor, int mode, off_t start, off_t length) {
    if (refused.reserving) return errno = EOPNOTSUPP, -1;
    return static_cast<int>(syscall(SYS_fallocate, descriptor, mode, start, length));
}

extern "C" int fchown(int descriptor, uid_t user, gid_t group) noexcept {
    if (refused.owners) return errno = EPERM, -1;
    return static_cast<int>(syscall(SYS_fchown, descriptor, user, group));
}

namespace {

namespace fs = std::filesystem;

class FileChanges : public testing::Test {
  protected:
    fs::path folder = fs::temp_directory_path() / ("files" + std::to_string(getpid()));
    fs::path target = folder / "target";

    void SetUp() override { fs::create_directories(folder); }
    void TearDown() override { fs::remove_all(folder); }

    static std::string read(const fs::path& path) {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    static void write(const fs::path& path, const std::string& bytes) {
        std::ofstream(path, std::ios::binary) << bytes;
    }
    static ino_t inode_of(const fs::path& path) {
        struct stat status;
        return stat(path.c_str(), &status) == 0 ? status.st_ino : 0;
    }
    std::size_t count_files() const { return std::distance(fs::directory_iterator(folder), {}); }
};

// Repeats the task in a process that is killed after this time.
template <typename Task>
void kill_during(Task task, int microseconds) {
    const pid_t child = fork();
    if (child == 0)
        for (;;) task();
    usleep(static_cast<useconds_t>(microseconds));
    kill(child, SIGKILL);
    int status;
    ASSERT_EQ(waitpid(child, &status, 0), child);
    ASSERT_TRUE(WIFSIGNALED(status));
}

// Runs the task while no file can grow beyond this size, as on a full disk.
template <typename Task>
bool with_longest_file(rlim_t size, Task task) {
    signal(SIGXFSZ, SIG_IGN);
    rlimit former;
    getrlimit(RLIMIT_FSIZE, &former);
    const rlimit limit{size, former.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    const bool result = task();
    setrlimit(RLIMIT_FSIZE, &former);
    return result;
}

TEST_F(FileChanges, ATargetStaysUntilItsCopyIsWhole) {
    write(target, "old");
    fs::permissions(target, fs::perms(0640));
    // Reading this file fails at its beginning.
    EXPECT_FALSE(CopyFileW(u"/proc/self/mem", target.u16string(), false));
    EXPECT_EQ(read(target), "old");
    const std::string large(8 << 20, 'n');
    write(folder / "source", large);
    const auto copy = [&] { return CopyFileW((folder / "source").u16string(), target.u16string(), false); };
    EXPECT_FALSE(with_longest_file(1 << 20, copy));
    EXPECT_EQ(read(target), "old");
    for (int i = 0; i < 20; ++i) {
        write(target, "old");
        kill_during(copy, 300 * i);
        const std::string left = read(target);
        ASSERT_TRUE(left == "old" || left == large) << left.size();
    }
    EXPECT_TRUE(copy());
    EXPECT_EQ(read(target), large);
    EXPECT_EQ(fs::status(target).permissions(), fs::perms(0640));
    EXPECT_LE(count_files(), 3u);  // a killed copy may leave one temporary file
}

TEST_F(FileChanges, MovingToAnotherFileSystemLeavesNoHalfTarget) {
    const fs::path other = "/dev/shm/moved" + std::to_string(getpid());
    const std::string large(8 << 20, 'n');
    write(target, large);
    const auto move = [&] { return MoveFileW(target.u16string(), other.u16string()); };
    EXPECT_FALSE(with_longest_file(1 << 20, move));
    EXPECT_FALSE(fs::exists(other));
    for (int i = 0; i < 10; ++i) {
        kill_during(move, 300 * i);
        ASSERT_TRUE(!fs::exists(other) || read(other) == large);
        fs::remove(other);
        write(target, large);
    }
    EXPECT_TRUE(move());
    EXPECT_FALSE(fs::exists(target));
    EXPECT_EQ(read(other), large);
    fs::remove(other);
}

TEST_F(FileChanges, SettingsAreWholeWheneverTheWriterIsKilled) {
    std::string text = "[first]\r\nsize=1\r\n";
    for (int i = 0; i < 20'000; ++i) text += "; line " + std::to_string(i) + "\r\n";
    const std::string tail = "[last]\r\nkey=value\r\n";
    write(target, text + tail);
    fs::permissions(target, fs::perms(0600));
    fs::create_symlink(target, folder / "link");
    const std::u16string path = (folder / "link").u16string();
    auto change = [&, longer = false]() mutable {
        longer = !longer;
        return WritePrivateProfileStringW(u"first", u"size", longer ? u"123456789" : u"1", path);
    };
    for (int i = 0; i < 30; ++i) {
        kill_during(change, 100 * i);
        ASSERT_TRUE(read(target).ends_with("; line 19999\r\n" + tail));
    }
    EXPECT_TRUE(change());
    EXPECT_EQ(GetPrivateProfileStringW(u"first", u"size", path), u"123456789");
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(target).permissions(), fs::perms(0600));
}

TEST_F(FileChanges, WritersOfSettingsLoseNothingOfEachOther) {
    write(target, "[all]\r\n");
    constexpr int writers = 4, settings = 50;
    std::vector<pid_t> children;
    for (int writer = 0; writer < writers; ++writer) {
        const pid_t child = fork();
        if (child == 0) {
            for (int i = 0; i < settings; ++i) {
                const std::string key = std::to_string(writer) + "_" + std::to_string(i);
                if (!WritePrivateProfileStringW(u"all", std::u16string(key.begin(), key.end()), u"1",
                                                target.u16string()))
                    _exit(1);
            }
            _exit(0);
        }
        children.push_back(child);
    }
    for (const pid_t child : children) waitpid(child, nullptr, 0);
    const std::string all = read(target);
    EXPECT_EQ(std::count(all.begin(), all.end(), '\n'), writers * settings + 1);
}

// Programs that write settings take turns by this lock. A program that may only read the file can hold it for
// ever.
TEST_F(FileChanges, WritersOfSettingsWaitForNobodyForEver) {
    write(target, "[a]\nb=1\n");
    const win::file reader(open(target.c_str(), O_RDONLY | O_CLOEXEC), true);
    struct flock turn {
        .l_type = F_RDLCK, .l_whence = SEEK_SET, .l_start = (off_t{1} << 62) - 1, .l_len = 1
    };
    ASSERT_EQ(fcntl(reader.descriptor(), F_OFD_SETLK, &turn), 0);
    EXPECT_EQ(GetPrivateProfileStringW(u"a", u"b", target.u16string()), u"1");
    EXPECT_FALSE(WritePrivateProfileStringW(u"a", u"b", u"2", target.u16string()));
}

TEST_F(FileChanges, ARefusedLineLeavesNothingBehind) {
    write(target, "one\n");
    for (const bool appends : {true, false}) {
        win::file file = CreateFileW(target.u16string(), GENERIC_WRITE, win::share_all, OPEN_EXISTING);
        file.seek(0, FILE_END);
        ASSERT_TRUE(file.set_appending(appends));
        EXPECT_FALSE(with_longest_file(6, [&] { return file.write("two\n"); }));
        EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
        EXPECT_EQ(read(target), "one\n");
        EXPECT_TRUE(file.write("3\n"));
        EXPECT_EQ(read(target), "one\n3\n");
        EXPECT_TRUE(file.resize(4));
    }
}

TEST_F(FileChanges, SavedFilesAreWholeAndKeepTheirLook) {
    const std::u16string path = target.u16string();
    EXPECT_TRUE(win::save_file(path, "first"));
    fs::permissions(target, fs::perms::owner_read | fs::perms::owner_write);
    fs::create_symlink(target, folder / "link");
    EXPECT_TRUE(win::save_file((folder / "link").u16string(), "2nd"));
    EXPECT_EQ(read(target), "2nd");
    EXPECT_TRUE(fs::is_symlink(folder / "link"));
    EXPECT_EQ(fs::status(target).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_FALSE(with_longest_file(4, [&] { return win::save_file(path, "too long"); }));
    EXPECT_EQ(read(target), "2nd");
    const win::file held = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
    EXPECT_FALSE(win::save_file(path, "4th"));
    EXPECT_FALSE(win::save_file(folder.u16string(), "5th"));
    EXPECT_TRUE(win::save_file(u"/dev/null", "6th"));
    EXPECT_EQ(count_files(), 2u);
}

// Some disks tell only in fsync that they are full, and a name may reach the disk before its bytes.
TEST_F(FileChanges, AFileStaysUntilTheDiskHasTakenTheNewOne) {
    const std::u16string path = target.u16string();
    write(folder / "source", "[a]\nb=3\n");
    const std::function<bool()> ways[] = {
        [&] { return win::save_file(path, "[a]\nb=3\n"); },
        [&] { return WritePrivateProfileStringW(u"a", u"b", u"3", path); },
        [&] { return CopyFileW((folder / "source").u16string(), path, false); },
        [&] {
            win::renewal made(path);
            return made.contents().write("[a]\nb=3\n") && made.put();
        }};
    for (std::size_t way = 0; way < std::size(ways); ++way) {
        SCOPED_TRACE(way);
        write(target, "[a]\nb=2\n");
        refused.syncing = true;
        EXPECT_FALSE(ways[way]());
        refused.syncing = false;
        EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
        EXPECT_EQ(read(target), "[a]\nb=2\n");
        EXPECT_TRUE(ways[way]());
        EXPECT_EQ(read(target), "[a]\nb=3\n");
    }
}

TEST_F(FileChanges, AFileOfSomebodyElseIsWrittenInPlace) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
    const std::u16string path = target.u16string();
    const std::function<bool(const std::string&)> ways[] = {
        [&](const std::string& text) { return win::save_file(path, text); },
        [&](const std::string& text) {
            win::renewal made(path);
            return made.contents().write(text) && made.put();
        },
        [&](const std::string& text) {
            write(folder / "source", text);
            return CopyFileW((folder / "source").u16string(), path, false);
        }};
    for (std::size_t way = 0; way < std::size(ways); ++way) {
        SCOPED_TRACE(way);
        write(target, "old one");
        fs::permissions(target, fs::perms(0666));
        ASSERT_EQ(chown(target.c_str(), 65534, getegid()), 0);
        const ino_t file = inode_of(target);
        refused.owners = refused.reserving = true;  // some file systems can't reserve space
        EXPECT_TRUE(ways[way]("longer than before"));
        EXPECT_EQ(read(target), "longer than before");
        refused.syncing = true;  // as on a full network disk
        EXPECT_FALSE(ways[way](std::string(30, 'x')));
        refused.syncing = false;
        EXPECT_EQ(read(target), "longer than before");
        EXPECT_TRUE(ways[way]("short"));
        EXPECT_EQ(read(target), "short");
        EXPECT_EQ(inode_of(target), file);
        refused = {};
    }
}

TEST_F(FileChanges, SavingKeepsWhoElseHasAccess) {
    const tests::access_list list;
    const auto save = [&] { return win::save_file(target.u16string(), "new"); };
    write(target, "old");
    if (!list.give(target)) GTEST_SKIP() << "this file system has no access lists";
    EXPECT_TRUE(save());
    EXPECT_TRUE(list.is_of(target));
    // The folder's default access list is only for new files.
    fs::remove(target);
    write(target, "old");
    fs::permissions(target, fs::perms(0600));
    ASSERT_TRUE(list.give(folder, "system.posix_acl_default"));
    EXPECT_TRUE(save());
    EXPECT_FALSE(list.is_of(target));
    EXPECT_EQ(fs::status(target).permissions(), fs::perms(0600));
    EXPECT_EQ(read(target), "new");
}

// After a power cut, saved files must be there. So both the file and its folder are written to the disk.
TEST_F(FileChanges, WhatWasSavedIsThere) {
    for (const char* text : {"first", "second"}) {
        settled.clear();
        EXPECT_TRUE(win::save_file(target.u16string(), text));
        ASSERT_EQ(settled.size(), 2u);
        EXPECT_EQ(settled.back(), folder);
    }
}

// Office programs lock the whole document while they show it.
TEST_F(FileChanges, WhatIsLockedWholeCanBeRead) {
    write(target, "old");
    const std::u16string path = target.u16string();
    const win::file office(open(target.c_str(), O_RDWR | O_CLOEXEC), true);
    struct flock all {
        .l_type = F_WRLCK, .l_whence = SEEK_SET
    };
    ASSERT_EQ(fcntl(office.descriptor(), F_OFD_SETLK, &all), 0);
    EXPECT_EQ(win::read_file(path), "old");
    EXPECT_TRUE(CreateFileW(path, GENERIC_READ, 0, OPEN_EXISTING));
    tests::patience patience;
    write(folder / "settings", "[a]\nb=1\n");
    const win::file other(open((folder / "settings").c_str(), O_RDWR | O_CLOEXEC), true);
    ASSERT_EQ(fcntl(other.descriptor(), F_OFD_SETLK, &all), 0);
    EXPECT_EQ(GetPrivateProfileStringW(u"a", u"b", (folder / "settings").u16string()), u"1");
    EXPECT_FALSE(patience.has_ended(std::chrono::seconds(5)));
    EXPECT_FALSE(win::save_file(path, "new"));
    EXPECT_FALSE(DeleteFileW(path));
    EXPECT_EQ(read(target), "old");
}

TEST_F(FileChanges, StandardOutputIsTheProcessesOwn) {
    const pid_t child = fork();
    if (child == 0) {
        win::file out = CreateFileW(target.u16string(), GENERIC_WRITE, win::share_all, CREATE_NEW);
        dup2(out.descriptor(), STDOUT_FILENO);
        win::file first = CreateFileW(u"/dev/stdout", GENERIC_WRITE, 0, OPEN_ALWAYS),
                  second = CreateFileW(u"/dev/stdout", GENERIC_WRITE, 0, OPEN_EXISTING);
        const bool is_written = first.write("1") && ::write(STDOUT_FILENO, "2", 1) == 1 && second.write("3");
        _exit(is_written ? 0 : 1);
    }
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(read(target), "123");
}

TEST_F(FileChanges, WhatKilledWritersLeftIsClearedAway) {
    write(folder / ".orvant-1-1.new", "left");
    write(folder / ".orvant-2-1.new", "young");
    fs::last_write_time(folder / ".orvant-1-1.new", fs::file_time_type::clock::now() - std::chrono::hours(1));
    EXPECT_TRUE(win::save_file(target.u16string(), "new"));
    EXPECT_EQ(count_files(), 2u);
    fs::last_write_time(folder / ".orvant-2-1.new", fs::file_time_type::clock::now() - std::chrono::hours(1));
    EXPECT_TRUE(win::save_file(target.u16string(), "newer"));
    EXPECT_EQ(count_files(), 1u);
}

// A long line is written in pieces. As long as its writer goes on, such a piece must not be taken for the
// half line of a killed writer.
TEST_F(FileChanges, OnlyKilledWritersLeaveHalfALine) {
    const std::string line = std::string(1 << 20, 'x') + "\n";
    const auto open = [this] {
        return CreateFileW(target.u16string(), GENERIC_READ | GENERIC_WRITE, win::share_all, OPEN_ALWAYS);
    };
    shr::buffered_file log(open(), shr::buffered_file::use::appending);
    const pid_t writer = fork();
    if (writer == 0) {
        win::file own = open();
        int i = 0;
        while (i < 100 && own.set_appending(true) && own.write(line)) ++i;
        _exit(i < 100);
    }
    int status = 0;
    while (waitpid(writer, &status, WNOHANG) == 0) ASSERT_FALSE(log.ends_within_line(shr::encoding::utf8));
    EXPECT_EQ(status, 0);
    write(target, "half");
    EXPECT_TRUE(log.ends_within_line(shr::encoding::utf8));
}

TEST_F(FileChanges, NamesAreFoundInTheProgramsFolders) {
    fs::create_directories(folder / "program/pictures");
    write(folder / "program/pictures/logo.png", "");
    const std::u16string folders[] = {(folder / "program").u16string()};
    EXPECT_EQ(SearchPathW(u"pictures\\logo.png", folders), folders[0] + u"/pictures\\logo.png");
    EXPECT_FALSE(SearchPathW(u"./pictures/logo.png", folders));
    EXPECT_FALSE(SearchPathW(u"pictures", folders));
}

TEST(OwnFolders, ThoseOfKilledProcessesGo) {
    const std::string start = "own" + std::to_string(getpid()) + "-";
    const auto make = [&] { return fs::path(shr::make_temporary_folder(start, "lock")); };
    const auto is_an_hour_old = [](const fs::path& folder) {
        fs::last_write_time(folder, fs::file_time_type::clock::now() - std::chrono::hours(1));
    };
    const fs::path used = make(), left = make(), fresh = make();
    const int lock = shr::take_lock(used / "lock");
    EXPECT_GE(lock, 0);
    EXPECT_LT(shr::take_lock(used / "lock"), 0);
    is_an_hour_old(used), is_an_hour_old(left);
    const fs::path last = make();
    EXPECT_TRUE(fs::exists(used) && fs::exists(fresh) && !fs::exists(left));
    close(lock);
    const fs::path short_one = shr::make_temporary_folder(start, "lock", 20);
    EXPECT_EQ(short_one.parent_path(), "/tmp");
    for (const fs::path& each : {used, fresh, last, short_one}) fs::remove_all(each);
}

}  // namespace
