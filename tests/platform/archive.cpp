/*
 * Tests the reading, unpacking and packing of archives against other programs, such as tar, zip,
 * 7-Zip and Python, which make the archives or take them apart and compare the files. Each test
 * gets a fresh folder with a few files of known contents, and shell commands run inside it.
 * Entries are read through an archive_reader, and listed() and content() turn what it gives, or
 * its failure, into a text to compare. Tests that cancel pass a listener, whose number of
 * permitted calls decides at which step the work stops.
 */
#include "shr/archive.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "../accesslist.h"
#include "win/utf8.h"

namespace {

namespace fs = std::filesystem;
using shr::archive_failure;

// Has a folder with some files, in which other programs make archives.
class Archives : public testing::Test {
  protected:
    // The process number keeps test programs that run at the same time apart; a folder left by an
    // earlier process with the same number is removed first.
    Archives() : folder_(testing::TempDir() + "archives" + std::to_string(getpid())) {
        fs::remove_all(folder_);
        fs::create_directories(folder_ / "in/Übung");
        write("in/Übung/größe.txt", "umlauts");
        // These 700,003 bytes are far more than the 1,000 that listed() reads at a time, and the
        // end is unlike the rest, so that a comparison finds a lost tail.
        write("in/long.txt", std::string(700'000, 'x') + "end");
        write("in/empty", "");
    }
    ~Archives() override { fs::remove_all(folder_); }

    void write(const std::string& name, const std::string& bytes) {
        std::ofstream(folder_ / name, std::ios::binary) << bytes;
    }
    std::string read(const std::string& name) {
        std::ostringstream text;
        text << std::ifstream(folder_ / name, std::ios::binary).rdbuf();
        return text.str();
    }
    // The program 7-Zip is called 7zz in Debian 12, and 7z in later versions.
    void run(const std::string& command) {
        // The brackets make the redirection cover the whole command, and the exit status is that
        // of its last part: commands joined with ; hide earlier failures, those joined with &&
        // don't.
        const std::string line = "export SEVENZIP=$(command -v 7zz || command -v 7z); cd '" +
                                 folder_.string() + "' && (" + command + ") >/dev/null 2>&1";
        // ASSERT leaves only this helper; the calling test goes on after a failed command.
        ASSERT_EQ(std::system(line.c_str()), 0) << command;
    }
    void python(const std::string& script) {
        write("make.py", "import bz2, gzip, io, lzma, os, struct, tarfile, zipfile\n" + script);
        run("/usr/bin/python3 make.py");
    }
    std::u16string path(const std::string& name) { return win::from_utf8((folder_ / name).string()); }

    fs::path folder_;
};

// Returns "name=size " for each entry, and the number of a failure.
std::string listed(shr::archive_reader& archive) {
    std::string text;
    std::string room(1000, '\0');
    while (const auto entry = archive.next()) {
        std::int64_t size = 0, count;
        while ((count = archive.read(room)) > 0) size += count;
        text += win::to_utf8(entry->name) + "=" + std::to_string(size) + " ";
    }
    // Stands after the entries that were still read: a wrong password gives long.txt=0 and then !
    // with the number of locked.
    if (archive.failure() != archive_failure::none)
        text += "!" + std::to_string(static_cast<int>(archive.failure()));
    return text;
}

std::string failed(archive_failure failure) { return "!" + std::to_string(static_cast<int>(failure)); }

// Returns the entry's bytes, or the failure.
std::string content(shr::archive_reader& archive, std::u16string_view name) {
    std::string bytes;
    const archive_failure failure = shr::read_packed(archive, name, bytes);
    return failure == archive_failure::none ? bytes : failed(failure);
}

TEST_F(Archives, OfOtherProgramsAreRead) {
    for (const std::string command :
         {"bsdtar -cf x.zip --format zip", "$SEVENZIP a x.7z", "tar -cf x.tar", "tar -czf x.tgz",
          "tar -cJf x.txz", "tar -cjf x.tbz", "zip -r x.zip", "bsdtar -cf x.tar --format ustar"}) {
        SCOPED_TRACE(command);
        // Cuts the archive's name out of the command. In bsdtar -cf x.zip --format zip the match
        // is at 10 and the next space at 16, so 5 letters from 11 on are taken: x.zip. Without a
        // space behind the name, as in zip -r x.zip, the length becomes huge and substr() stops at
        // the end.
        const std::string name = command.substr(
            command.find(" x.") + 1, command.find(' ', command.find(" x.") + 1) - command.find(" x.") - 1);
        run("rm -f x.* && cd in && " + command + " Übung long.txt empty && mv x.* ..");
        // Names with umlauts must come out the same in either locale; it belongs to the whole
        // process, so C is set again after the loop.
        for (const char* const locale : {"C", "C.UTF-8"}) {
            std::setlocale(LC_ALL, locale);
            // Needs two readers: content() has moved the first one on, and listed() must begin at
            // the first entry.
            shr::archive_reader text(path(name)), whole(path(name));
            EXPECT_EQ(content(text, u"Übung\\größe.txt"), "umlauts");
            const std::string all = listed(whole);
            EXPECT_NE(all.find("long.txt=700003 "), all.npos) << all;
            EXPECT_NE(all.find("empty=0 "), all.npos) << all;
            EXPECT_EQ(all.find('!'), all.npos) << all;
        }
    }
    std::setlocale(LC_ALL, "C");
}

TEST_F(Archives, HoldSingleFiles) {
    run("gzip -k in/long.txt in/empty; bzip2 -k in/long.txt; xz -k in/empty");
    // Such files have no list of entries: the reader gives one, named as the file without its last
    // ending.
    for (const auto& [name, expected] : {std::pair("in/long.txt.gz", "long.txt=700003 "),
                                         {"in/long.txt.bz2", "long.txt=700003 "},
                                         {"in/empty.gz", "empty=0 "},
                                         {"in/empty.xz", "empty=0 "}}) {
        shr::archive_reader archive(path(name));
        EXPECT_EQ(listed(archive), expected) << name;
    }
    const std::string bytes = read("in/long.txt.gz");
    // The reader is given a view, so bytes stays alive beside it. There is no file name to derive
    // the entry's from, and it is called data.
    shr::archive_reader archive{std::string_view(bytes)};
    EXPECT_EQ(listed(archive), "data=700003 ");
}

TEST_F(Archives, ThatAreNoneOrDamagedFail) {
    // zipfile stores the entry uncompressed, so the text can be changed in place while its
    // checksum stays. The number 11 is the length of the text and becomes 9 in the headers. Random
    // bytes don't get smaller when packed, so 100 bytes are surely a mere beginning, and byte 1500
    // lies within the data.
    python(R"(
whole = io.BytesIO()
with zipfile.ZipFile(whole, 'w') as z: z.writestr('a', b'hello hello')
whole = whole.getvalue()
open('checksum.zip', 'wb').write(whole.replace(b'hello hello', b'hello hellO'))
open('cut.tgz', 'wb').write(gzip.compress(os.urandom(900000))[:800000])
open('size.zip', 'wb').write(whole.replace(struct.pack('<I', 11), struct.pack('<I', 9)))
for name, pack in ('gz', gzip.compress), ('bz2', bz2.compress), ('xz', lzma.compress):
    packed = pack(os.urandom(3000))
    open('cut.' + name, 'wb').write(packed[:100])
    open('bit.' + name, 'wb').write(packed[:1500] + bytes([packed[1500] ^ 1]) + packed[1501:])
)");
    using enum archive_failure;
    for (const auto& [name, failure] : {std::pair("missing.zip", no_file),
                                        {"in/empty", no_archive},
                                        {"in/long.txt", no_archive},
                                        {"checksum.zip", damaged},
                                        {"size.zip", damaged},
                                        {"cut.tgz", damaged},
                                        {"cut.gz", damaged},
                                        {"cut.bz2", damaged},
                                        {"cut.xz", damaged},
                                        {"bit.gz", damaged},
                                        {"bit.bz2", damaged},
                                        {"bit.xz", damaged}}) {
        shr::archive_reader archive(path(name));
        const std::string all = listed(archive);
        EXPECT_TRUE(all.ends_with(failed(failure))) << name << ": " << all;
    }
}

TEST_F(Archives, OpenWithTheirPassword) {
    run("bsdtar -cf x.zip --format zip --options zip:encryption=aes256 --passphrase geheim -C in long.txt");
    // Names aren't encrypted in this zip, so a wrong password still lists long.txt, with no bytes,
    // and fails at its contents.
    for (const auto& [password, expected] : {std::pair(u"geheim", std::string("long.txt=700003 ")),
                                             {u"other", "long.txt=0 " + failed(archive_failure::locked)},
                                             {u"", "long.txt=0 " + failed(archive_failure::locked)}}) {
        shr::archive_reader archive(path("x.zip"), password);
        EXPECT_EQ(listed(archive), expected);
    }
}

// Agrees to the given number of calls and refuses the next, which cancels the work: with 2, the
// first two get true and the third false. The 1,000 that some tests give are enough to reach the
// end.
class listener : public shr::archive_watcher {
  public:
    explicit listener(int calls) : calls_left(calls) {}
    bool total(std::int64_t bytes) override { return size = bytes, go_on(); }
    bool done(std::int64_t bytes) override { return most = std::max(most, bytes), go_on(); }
    bool begun(std::u16string_view name) override { return names += win::to_utf8(name) + " ", go_on(); }
    bool go_on() { return calls_left-- > 0; }

    int calls_left;
    std::int64_t size = 0, most = 0;
    std::string names;
};

TEST_F(Archives, AreUnpacked) {
    run("chmod 755 in/empty && touch -d @1234567890 in/long.txt && cd in && bsdtar -cf ../x.zip --format zip "
        "* &&"
        "tar -cf ../x.tar . && $SEVENZIP a ../x.7z .");
    for (const std::string name : {"x.zip", "x.tar", "x.7z"}) {
        SCOPED_TRACE(name);
        run("rm -rf out && mkdir -p out && echo old > out/long.txt");
        listener heard(1000);
        EXPECT_EQ(shr::unpack_archive(path(name), u"", path("out"), {}, &heard), archive_failure::none);
        run("diff -r in out && test -x out/empty && test ! -x out/long.txt");
        run("test $(stat -c %Y out/long.txt) = 1234567890");
        // Unpacking counts bytes of the archive file and not of its contents, unlike packing,
        // where the size is 700,010.
        EXPECT_EQ(heard.size, static_cast<std::int64_t>(fs::file_size(folder_ / name)));
        EXPECT_GT(heard.most, 0);
        EXPECT_LE(heard.most, heard.size);
        // The listener hears names with slashes, whereas the reader's entries have backslashes.
        EXPECT_NE(heard.names.find("Übung/größe.txt "), heard.names.npos) << heard.names;
    }
}

TEST_F(Archives, GiveWhatIsNamed) {
    run("cd in && zip -r ../x.zip .");
    // Naming a folder takes all that is in it. Üb only begins like Übung and must not match it:
    // names are compared as whole parts.
    const std::u16string some[] = {u"Übung", u"empty"}, missing[] = {u"empty", u"Üb"};
    EXPECT_EQ(shr::unpack_archive(path("x.zip"), u"", path("a/b"), some), archive_failure::none);
    run("diff -r in/Übung a/b/Übung && test -f a/b/empty && test ! -e a/b/long.txt");
    // One name that isn't there makes the whole call fail, although empty exists, and not even the
    // folder is made.
    EXPECT_EQ(shr::unpack_archive(path("x.zip"), u"", path("c"), missing), archive_failure::not_there);
    EXPECT_FALSE(fs::exists(folder_ / "c"));
}

TEST_F(Archives, ThatTellOfMoreThanTheDiskHasGiveNothing) {
    // The file is one hole of 8 TB, and tar -S stores holes as a note of their length, so a small
    // archive tells of a huge file. Nothing of it may be left in the target.
    run("truncate -s 8T in/huge && tar -cSf x.tar in");
    EXPECT_EQ(shr::unpack_archive(path("x.tar"), u"", path("out")), archive_failure::disk_full);
    EXPECT_TRUE(fs::is_empty(folder_ / "out"));
}

TEST_F(Archives, ThatHoldMoreThanTheirSizeAllowsGiveNothing) {
    // 3 GB may well fit on the disk, so here it's the ratio between the tiny archive and its
    // contents that is refused.
    run("truncate -s 3G in/huge && tar -cSf x.tar in");
    EXPECT_EQ(shr::unpack_archive(path("x.tar"), u"", path("out")), archive_failure::too_dense);
    EXPECT_TRUE(fs::is_empty(folder_ / "out"));
}

TEST_F(Archives, LeaveTheSamePeopleAccess) {
    run("mkdir out && echo old > out/long.txt");
    const tests::access_list list;
    if (!list.give(folder_ / "out/long.txt")) GTEST_SKIP() << "this file system has no access lists";
    run("chmod 664 in/long.txt && tar cf x.tar -C in long.txt");
    EXPECT_EQ(shr::unpack_archive(path("x.tar"), u"", path("out")), archive_failure::none);
    EXPECT_EQ(read("out/long.txt"), read("in/long.txt"));
    EXPECT_TRUE(list.is_of(folder_ / "out/long.txt"));
}

TEST_F(Archives, LeaveNoHalfFiles) {
    run("cd in && zip ../x.zip long.txt && mkdir ../out && echo old > ../out/long.txt");
    // Each round cancels at a later call of the listener: for the size, the name, three blocks or the end.
    for (int calls = 0; calls < 6; ++calls) {
        listener heard(calls);
        EXPECT_EQ(shr::unpack_archive(path("x.zip"), u"", path("out"), {}, &heard),
                  archive_failure::cancelled);
        EXPECT_EQ(read("out/long.txt"), "old\n");
    }
    // ls -A shows hidden files, too, so a temporary file left by a cancelled round would be
    // counted.
    run("test $(ls -A out | wc -l) = 1");
}

TEST_F(Archives, ThatWereUpdatedGiveTheLastOfAName) {
    // tar uf appends a second a and leaves the first in place. Its time of tomorrow makes it
    // surely newer, or tar might not add it.
    run("echo old > a && echo other > b && tar cf x.tar a b && echo new > a && touch -d tomorrow a && tar uf "
        "x.tar a");
    shr::archive_reader archive(path("x.tar"));
    EXPECT_EQ(content(archive, u"a"), "new\n");
}

TEST_F(Archives, GiveNobodyMoreRights) {
    // In the zip the secret comes before its folder. With a umask of 022, files made without
    // regard to the stored rights would be open to read: 755 and 644 instead of 700 and 600.
    run("umask 022 && mkdir own && echo x > own/secret && chmod 600 own/secret && chmod 700 own && "
        "tar cf x.tar own && bsdtar -cf x.zip --format zip own/secret own");
    const std::u16string own[] = {path("own")};
    ASSERT_EQ(shr::pack_archive(own, path("ours.zip")), archive_failure::none);
    for (const std::string name : {"x.tar", "x.zip", "ours.zip"}) {
        SCOPED_TRACE(name);
        run("rm -rf out");
        EXPECT_EQ(shr::unpack_archive(path(name), u"", path("out")), archive_failure::none);
        run("test $(stat -c %a out/own) = 700 && test $(stat -c %a out/own/secret) = 600");
    }
}

TEST_F(Archives, HoldFoldersWithWhatTheyHave) {
    // The octal 344 is ä in Latin-1 and no valid UTF-8 by itself; the link dangling leads to a
    // file that doesn't exist.
    run("mkdir -p in/inner && ln -s nowhere in/dangling && echo x > in/inner/$(printf 'M\\344rz')");
    // The path ends in .. but means the folder in, and the entries must be named after that:
    // in/long.txt, without dots.
    const std::u16string above[] = {path("in/inner/..")};
    ASSERT_EQ(shr::pack_archive(above, path("x.zip")), archive_failure::none);
    run("zipinfo -1 x.zip | grep -x in/long.txt && ! zipinfo -1 x.zip | grep -e dangling -e '[.][.]'");
    shr::archive_reader archive(path("x.zip"));
    EXPECT_EQ(content(archive, u"in/inner/M\uFFFDrz"), "x\n") << "a name that is no UTF-8";
    const std::u16string dangling[] = {path("in/dangling")};
    EXPECT_EQ(shr::pack_archive(dangling, path("x.zip")), archive_failure::no_source);
}

// Each archive has a good file, too, behind the one that tries to write elsewhere.
TEST_F(Archives, WriteNothingElsewhere) {
    // pack() adds the entry good after the given ones; regular files hold the 4 bytes evil, links
    // and devices nothing. For bomb.tar the size field of the header, bytes 124 to 135, is set to
    // 2 to the power of 60. The checksum in bytes 148 to 155 is then counted again, with blanks in
    // its own place as tar demands, so that only the size is wrong.
    python(R"(
def pack(name, *entries):
    with tarfile.open(name, 'w') as t:
        for n, kind, link in entries + (('good', tarfile.REGTYPE, ''),):
            i = tarfile.TarInfo(n); i.type = kind; i.linkname = link; i.size = 4 * (kind == tarfile.REGTYPE)
            t.addfile(i, io.BytesIO(b'evil'))
here, file = os.getcwd(), tarfile.REGTYPE
pack('up.tar', ('../outside', file, ''))
pack('inner.tar', ('a/../../outside', file, ''))
pack('back.tar', ('..\\outside', file, ''))
pack('whole.tar', (here + '/outside', file, ''))
pack('link.tar', ('l', tarfile.SYMTYPE, here), ('l/inside', file, ''))
pack('hard.tar', ('h', tarfile.LNKTYPE, here + '/make.py'), ('h', file, ''))
pack('device.tar', ('d', tarfile.CHRTYPE, ''), ('p', tarfile.FIFOTYPE, ''))
pack('there.tar', ('trap/outside', file, ''))
pack('bomb.tar')
b = bytearray(open('bomb.tar', 'rb').read()); b[124:136] = b'\x80' + (1 << 60).to_bytes(11, 'big')
b[148:156] = b' ' * 8; b[148:156] = b'%06o\0 ' % sum(b[:512]); open('bomb.tar', 'wb').write(b)
)");
    using enum archive_failure;
    // Entries that lead outside, and links and devices, are left out, and the rest is still
    // unpacked. A link that already lies in the target ends the work before good; in bomb.tar good
    // itself is the damaged entry.
    for (const auto& [name, expected, is_good_there] : {std::tuple("up.tar", left_out, true),
                                                        {"inner.tar", left_out, true},
                                                        {"back.tar", left_out, true},
                                                        {"whole.tar", left_out, true},
                                                        {"link.tar", left_out, true},
                                                        {"hard.tar", left_out, true},
                                                        {"device.tar", left_out, true},
                                                        {"there.tar", not_written, false},
                                                        {"bomb.tar", damaged, false}}) {
        SCOPED_TRACE(name);
        run("rm -rf out && mkdir out && ln -s .. out/trap");
        EXPECT_EQ(shr::unpack_archive(path(name), u"", path("out")), expected);
        EXPECT_EQ(fs::exists(folder_ / "out/good"), is_good_there);
        // make.py must still be the script: hard.tar links to it and then writes to the link's
        // name.
        run("test ! -e outside && test ! -e inside && grep -q import make.py && test ! -L out/l && test ! -e "
            "out/d");
    }
    shr::archive_reader archive(path("up.tar"));
    EXPECT_EQ(content(archive, u"../other"), failed(not_there));
}

TEST_F(Archives, ArePackedForOtherPrograms) {
    const std::u16string all[] = {path("in")}, one[] = {path("in/long.txt")};
    run("chmod 755 in/empty && touch -d @1234567890 in/long.txt");
    // The ending chooses the format, in capitals as well; a folder under the ending .xz becomes a
    // packed tar archive, since xz holds one stream without names.
    for (const auto& [name, unpack] : {std::pair<std::string, std::string>("x.zip", "unzip ../x.zip"),
                                       {"x.7z", "$SEVENZIP x ../x.7z"},
                                       {"x.tar", "tar xf ../x.tar"},
                                       {"x.TGZ", "tar xzf ../x.TGZ"},
                                       {"x.tar.bz2", "tar xjf ../x.tar.bz2"},
                                       {"x.xz", "tar xJf ../x.xz"}}) {
        SCOPED_TRACE(name);
        listener heard(1000);
        ASSERT_EQ(shr::pack_archive(all, path(name), {.level = 9, .watcher = &heard}), archive_failure::none);
        // The contents of long.txt and the 7 bytes of umlauts; empty adds nothing.
        EXPECT_EQ(heard.size, 700'003 + 7);
        EXPECT_EQ(heard.most, heard.size);
        run("rm -rf out && mkdir out && cd out && LC_ALL=C.UTF-8 " + unpack + " && diff -r ../in in");
        run("test -x out/in/empty && test $(stat -c %Y out/in/long.txt) = 1234567890");
    }
    ASSERT_EQ(shr::pack_archive(one, path("long.txt.gz")), archive_failure::none);
    run("gzip -dc long.txt.gz | cmp - in/long.txt");
    ASSERT_EQ(shr::pack_archive(one, path("locked.zip"), {.password = u"geheim"}), archive_failure::none);
    run("$SEVENZIP t -pgeheim locked.zip && $SEVENZIP l -slt locked.zip | grep AES-256 && ! $SEVENZIP t "
        "-pother locked.zip");
}

// A single file that is packed may be an archive itself, or look like an empty one.
TEST_F(Archives, GiveSingleFilesBackAsTheyWere) {
    using enum shr::archive_kind;
    // A reader might look into these instead of giving them back: a.docx is a zip file, 2,400 zero
    // bytes look like the end of an empty tar archive, and a.two has a packed archive behind a
    // plain one.
    run("cd in && zip -r ../a.docx Übung && $SEVENZIP a ../a.7z Übung && tar -cf ../a.tar Übung empty && "
        "gzip -c ../a.tar > ../a.tgz && head -c 2400 /dev/zero > ../a.zeros && cat ../a.tar ../a.tgz > "
        "../a.two");
    const std::u16string all[] = {path("in/Übung"), path("a.zeros")};
    ASSERT_EQ(shr::pack_archive(all, path("ours.tar")), archive_failure::none);
    ASSERT_EQ(shr::pack_archive(all, path("ours.any"), {.format = gzip}), archive_failure::none);
    const std::string names[] = {"a.docx",  "a.7z",  "a.tar",    "a.tgz",
                                 "a.zeros", "a.two", "ours.tar", "ours.any"};
    for (const auto& [format, ending, unpack] : {std::tuple(gzip, ".gz", "gzip -dc"),
                                                 {bzip2, ".bz2", "bzip2 -dc"},
                                                 {xz, ".xz", "xz -dc"},
                                                 {zip, ".zip", "unzip -p"},
                                                 {seven_zip, ".7z", "$SEVENZIP e -so"},
                                                 {tar, ".tar", "tar -xOf"}}) {
        for (const std::string& name : names) {
            SCOPED_TRACE(name + ending);
            const std::string bytes = read(name);
            std::string packed;
            ASSERT_EQ(shr::pack_bytes(bytes, packed, {.format = format}), archive_failure::none);
            shr::archive_reader archive{std::string_view(packed)};
            EXPECT_TRUE(content(archive, u"") == bytes);
            const std::u16string source[] = {path(name)}, target = path(name + ".packed" + ending);
            ASSERT_EQ(shr::pack_archive(source, target), archive_failure::none);
            EXPECT_EQ(shr::unpack_archive(target, u"", path("out" + std::string(ending) + "/" + name)),
                      archive_failure::none);
        }
        // The pattern a.* also matches the files packed in this loop, which the case skips. exit 1
        // is needed because a loop returns the status of its last round alone.
        run("for n in a.* ours.*; do case $n in *.packed*) continue;; esac; " + std::string(unpack) +
            " $n.packed" + ending + " | cmp - $n && cmp out" + ending + "/$n/* $n || exit 1; done");
    }
}

// Formats that hold a single file, such as gzip, get several files as one tar archive, whatever name the
// archive has.
TEST_F(Archives, OfSeveralFilesComeBackAsFiles) {
    using enum shr::archive_kind;
    const std::u16string all[] = {path("in")};
    for (const auto& [format, flag] : {std::pair(gzip, "z"), {bzip2, "j"}, {xz, "J"}}) {
        ASSERT_EQ(shr::pack_archive(all, path("x.any"), {.format = format}), archive_failure::none);
        run("rm -rf out && mkdir out && cd out && tar x" + std::string(flag) +
            "f ../x.any && diff -r ../in in");
        run("$SEVENZIP t x.any");
        run("rm -rf out");
        EXPECT_EQ(shr::unpack_archive(path("x.any"), u"", path("out")), archive_failure::none);
        run("diff -r in out/in");
    }
}

TEST_F(Archives, KeepLinksAndPermissions) {
    const std::u16string one[] = {path("in/long.txt")};
    // The link must stay a link: the new archive goes to the file it leads to, which keeps its
    // rights of 600.
    run("mkdir kept && echo old > kept/x.zip && chmod 600 kept/x.zip && ln -s kept/x.zip x.zip");
    ASSERT_EQ(shr::pack_archive(one, path("x.zip")), archive_failure::none);
    run("test -L x.zip && test $(stat -c %a kept/x.zip) = 600 && unzip -t kept/x.zip");
    // A device is written to directly, and not replaced by a new file.
    ASSERT_EQ(shr::pack_archive(one, u"/dev/null", {.format = shr::archive_kind::zip}),
              archive_failure::none);
    run("test -c /dev/null");
}

TEST_F(Archives, ThatCantBePackedLeaveTheOldOne) {
    using enum archive_failure;
    // The link up leads back to the folder that holds circle, so following it would never end.
    run("mkdir circle other && ln -s .. circle/up && echo x > other/empty && echo old > x.zip && cp x.zip "
        "x.7z");
    const auto pack = [this](std::vector<std::u16string> names, const std::string& target,
                             const shr::packing& how = {}) {
        for (std::u16string& each : names) each = path(win::to_utf8(each));
        return shr::pack_archive(names, path(target), how);
    };
    EXPECT_EQ(pack({u"in", u"missing"}, "x.zip"), no_source);
    EXPECT_EQ(pack({}, "x.zip"), no_source);
    EXPECT_EQ(pack({u"circle"}, "x.zip"), circle);
    // Both files would be called empty in the archive, as only the last part of a given path is
    // kept.
    EXPECT_EQ(pack({u"in/empty", u"other/empty"}, "x.zip"), same_names);
    EXPECT_EQ(pack({u"in"}, "x.7z", {.password = u"geheim"}), no_password);
    // Each round cancels at a later call of the listener: for the size, an entry or folder, or a block.
    for (int calls = 0; calls < 10; ++calls) {
        listener heard(calls);
        EXPECT_EQ(pack({u"in"}, "x.zip", {.watcher = &heard}), cancelled) << calls;
    }
    run("grep old x.zip && grep old x.7z");
    // The archive lies in the folder that is packed, and must not contain itself.
    EXPECT_EQ(pack({u"in"}, "in/x.zip"), none);
    // The second time the archive of the first round lies in the folder, and must be left out as
    // well.
    EXPECT_EQ(pack({u"in"}, "in/x.zip"), none);
    run("zipinfo -1 in/x.zip | grep in/long.txt && ! zipinfo -1 in/x.zip | grep x.zip");
}

TEST_F(Archives, InMemoryComeBack) {
    using enum shr::archive_kind;
    for (const std::string& bytes : {std::string(), std::string("a\0b", 3), std::string(1'000'000, 'x')})
        for (const auto format : {as_named, zip, seven_zip, tar, gzip, bzip2, xz}) {
            std::string packed;
            ASSERT_EQ(shr::pack_bytes(bytes, packed, {.format = format}), archive_failure::none);
            shr::archive_reader archive{std::string_view(packed)};
            // Bytes packed without a name come back as data in each of the formats.
            EXPECT_EQ(content(archive, u"data"), bytes) << static_cast<int>(format);
        }
}

}  // namespace
