/*
 * Writes files, pictures, links and unknown controls into storages in memory and checks what is
 * read out of them. Many tests pass a storage through bytes, either as a compound file with reread
 * or in the older form of an object, so that the answer can't come from the memory it was written
 * to. Others cut or change the stored bytes, where the readers may find nothing but must stay
 * within what is there. One test saves a real file while a second thread keeps opening it.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>

#include "../folders.h"
#include "embed/compoundfile.h"
#include "embed/heldobject.h"
#include "embed/storedfile.h"
#include "embed/storedlink.h"
#include "embed/storedpicture.h"

namespace {

using namespace embed;

// Passes a storage through the bytes of a compound file. Null when writing or reading fails.
std::shared_ptr<shr::compound_member> reread(const shr::compound_member& storage) {
    const auto bytes = shr::write_compound(storage);
    return bytes ? shr::read_compound(*bytes) : nullptr;
}

TEST(Storages, FilesComeBackWithTheirNames) {
    const std::string long_ending(300, 'x');
    // fake.xlsx has the ending of a package but not the content of an archive, so it goes to the
    // other stream. Of a path only the last part counts, without line ends or leading dots. If
    // nothing is left, the name becomes "document", with an ending where the bytes tell one, as
    // "%PDF" does.
    const struct {
        std::u16string name, back;
        std::string bytes;
        std::u16string_view stream;
    } cases[] = {
        {u"Angebot für Łódź.pdf", u"Angebot für Łódź.pdf", "%PDF-1.5 \0 text", u"\1Ole10Native"},
        {u"Prices.XLSX", u"Prices.XLSX", "PK\3\4 sheet", u"Package"},
        {u"fake.xlsx", u"fake.xlsx", "no archive", u"\1Ole10Native"},
        {u"../../.profile", u"profile", "echo", u"\1Ole10Native"},
        {u"C:\\temp\\a\nb.odt", u"ab.odt", "PK\3\4 letter", u"Package"},
        {u"", u"document", "", u"\1Ole10Native"},
        {u"/home/ann/..", u"document.pdf", "%PDF", u"\1Ole10Native"},
    };
    for (const auto& [name, back, bytes, stream] : cases) {
        shr::compound_member storage;
        ASSERT_TRUE(put_file(storage, {name, bytes}));
        const auto read = reread(storage);
        ASSERT_TRUE(read);
        EXPECT_TRUE(read->find(stream));
        const auto older = write_older_object(*read);
        ASSERT_TRUE(older);
        // The older form is made from the storage that was read back, so in the second round name
        // and bytes have gone through both conversions.
        for (const auto& holder : {read, read_older_object(*older)}) {
            ASSERT_TRUE(holder);
            const auto file = file_in(*holder);
            ASSERT_TRUE(file);
            EXPECT_EQ(file->name, back);
            EXPECT_EQ(file->bytes, bytes);
        }
    }
    // 304 characters are cut to 80: 76 times x and the ending, which must survive.
    EXPECT_EQ(safe_name(std::u16string(300, u'x') + u".pdf").substr(75), u"x.pdf");
}

// A program that reads the file while it is being replaced must not lock out the owner.
TEST(Storages, StayTheirOwnersWhileOthersLook) {
    const temporary_folder folder;
    const std::u16string path = (folder.path() / "a.ole").u16string();
    auto root = std::make_shared<shr::compound_member>();
    root->is_folder = true;
    ASSERT_TRUE(compound_file::create(path, FILE_SHARE_READ, root));
    const auto owner = compound_file::open(path, access::read_write, FILE_SHARE_READ);
    ASSERT_TRUE(owner);
    std::atomic<bool> ends = false;
    std::thread reader([&] {
        while (!ends) const win::file read = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
    });
    for (int i = 0; i < 300; ++i) {
        // Each round stores another number, so that the content differs every time; has_changed
        // announces it before save.
        put_stream(*owner->root(), u"count", std::to_string(i));
        owner->has_changed();
        // This must not be an ASSERT: returning early would destroy a thread that still runs,
        // which ends the whole program.
        EXPECT_TRUE(owner->save()) << i;
    }
    ends = true;
    reader.join();
}

TEST(Storages, DocumentsWrittenElsewhereAreFound) {
    shr::compound_member storage;
    storage.is_folder = true;
    EXPECT_FALSE(file_in(storage));
    put_stream(storage, u"Workbook", "cells");
    auto file = file_in(storage);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->name, u"document.xls");
    // The storage is itself the document here, so the bytes of the file are a whole compound file
    // that holds the stream again.
    EXPECT_EQ(shr::read_compound(file->bytes)->find(u"Workbook")->bytes, "cells");
    // Workbook is still there, so this also checks that CONTENTS comes before it.
    put_stream(storage, u"CONTENTS", "%PDF-");
    file = file_in(storage);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->name, u"document.pdf");
    EXPECT_EQ(file->bytes, "%PDF-");
}

TEST(Storages, KeepThePictureOfTheirDocument) {
    shr::compound_member storage;
    ASSERT_TRUE(put_file(storage, {u"a.txt", "text"}));
    EXPECT_FALSE(picture_in(storage));
    const auto drawn = std::make_shared<draw::picture>(draw::size{5, 3}, draw::colour{200, 100, 0});
    // This is the second pixel of the first row, at {1, 0}, which must come back white.
    drawn->pixels()[1] = 0;  // transparent
    ASSERT_TRUE(put_picture(storage, {drawn, 2000, 1200, true}));
    const auto older = write_older_object(storage);
    ASSERT_TRUE(older);
    // Both copies must keep the measures of 2000 by 1200, which are stored apart from the 5 by 3
    // pixels.
    for (const auto& holder : {reread(storage), read_older_object(*older)}) {
        ASSERT_TRUE(holder);
        const auto read = picture_in(*holder);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->width, 2000);
        EXPECT_EQ(read->height, 1200);
        EXPECT_EQ(read->shown->area(), (draw::size{5, 3}));
        EXPECT_EQ(read->shown->at({0, 0}), (draw::colour{200, 100, 0}));
        EXPECT_EQ(read->shown->at({1, 0}), (draw::colour{255, 255, 255}));
    }
    // Asked of the storage itself; the copies above are not checked for it.
    EXPECT_TRUE(picture_in(storage)->is_icon);
}

// Databases may hold controls that are not installed here. Such a control and its picture stay as they are.
TEST(Storages, ControlsThatAreUnknownHereStay) {
    const auto storage = std::make_shared<shr::compound_member>(),
               control = std::make_shared<shr::compound_member>();
    storage->is_folder = control->is_folder = true;
    control->name = u"OVOCXSTORAGE";
    // Any class that is not installed will do.
    control->class_id.fill(7);
    storage->members = {control};
    put_stream(*storage, u"\3OVOCXSTREAM", "state");
    EXPECT_TRUE(object_in(reread(*storage), [] {}));
    // storage shares control by pointer, so the picture becomes part of storage too.
    ASSERT_TRUE(
        put_picture(*control, {std::make_shared<draw::picture>(draw::size{5, 3}), 2000, 1200, false}));
    const auto read = reread(*storage);
    const auto object = object_in(read, [] {});
    ASSERT_TRUE(object);
    EXPECT_TRUE(object->data("image/png"));
    // The object was given read itself, so a member that settling dropped or rewrote would show in
    // the checks below.
    object->settle();
    EXPECT_EQ(read->members.size(), 2U);
    EXPECT_EQ(read->find(u"\3OVOCXSTREAM")->bytes, "state");
}

TEST(Storages, PicturesOfAnyColoursComeBack) {
    constexpr draw::size area{700, 9};
    const auto drawn = std::make_shared<draw::picture>(area, draw::colour{255, 255, 255});
    // Numbers the 700 x 9 = 6300 pixels from 0 and colours each by its number, counting on from
    // row to row. The upper byte makes every pixel opaque, since transparent ones would come back
    // white and not compare equal.
    const auto fill = [&](auto colour_at) {
        for (std::uint32_t place = 0; std::uint32_t & pixel : drawn->pixels())
            pixel = 0xFF000000 | (colour_at(place++) & 0xFFFFFF);
    };
    // Pixels with runs of several lengths, pixels without runs, and nearly as many colours as pixels.
    const std::function<std::uint32_t(std::uint32_t)> fills[] = {
        [](std::uint32_t place) { return place % 700 < 300 ? 0xFFFFFF : place / 7 % 5; },
        [](std::uint32_t place) { return place % 256 * 0x010101; },
        [](std::uint32_t place) { return place * 2654435761U; }};
    for (const auto& each : fills) {
        fill(each);
        shr::compound_member storage;
        ASSERT_TRUE(put_picture(storage, {drawn, 2000, 1200, false}));
        const auto read = picture_in(storage);
        ASSERT_TRUE(read);
        EXPECT_TRUE(std::ranges::equal(read->shown->pixels(), drawn->pixels()));
    }
}

TEST(Storages, KeepLinks) {
    shr::compound_member storage;
    EXPECT_FALSE(link_in(storage));
    for (const std::u16string relative : {u"", u"../Łódź.pdf"}) {
        put_link(storage, {u"/home/ann/Łódź.pdf", relative, 0x0123456789ABCDEF});
        const auto read = link_in(*reread(storage));
        ASSERT_TRUE(read);
        EXPECT_EQ(read->path, u"/home/ann/Łódź.pdf");
        EXPECT_EQ(read->relative, relative);
        EXPECT_EQ(read->seen, 0x0123456789ABCDEFU);
        // A copy, because put_stream below replaces the bytes it is taken from. The cuts go from
        // nothing to one byte short of the whole, and put_link writes a complete stream again in
        // the next round.
        const std::string whole = storage.find(u"\1Ole")->bytes;
        for (std::size_t length = 0; length < whole.size(); ++length) {
            put_stream(storage, u"\1Ole", whole.substr(0, length));
            (void)link_in(storage);  // must not read beyond the end
        }
    }
}

TEST(Storages, DocumentsChangeInTheirOwnForm) {
    shr::compound_member letter;
    letter.is_folder = true;
    put_stream(letter, u"WordDocument", "old");
    shr::compound_member changed;
    changed.is_folder = true;
    put_stream(changed, u"WordDocument", "new");
    // A document in its own form takes a whole compound file and replaces its streams with those
    // inside. A package, below, replaces only the bytes of its file and keeps the name.
    ASSERT_TRUE(put_bytes(letter, *shr::write_compound(changed)));
    EXPECT_EQ(letter.find(u"WordDocument")->bytes, "new");
    shr::compound_member package;
    // The storage holds neither a document nor a file yet, so there is nothing to replace.
    EXPECT_FALSE(put_bytes(package, "nothing to change"));
    ASSERT_TRUE(put_file(package, {u"a.txt", "old"}));
    ASSERT_TRUE(put_bytes(package, "new"));
    EXPECT_EQ(file_in(package)->name, u"a.txt");
    EXPECT_EQ(file_in(package)->bytes, "new");
}

TEST(Storages, DamagedOnesHoldNothing) {
    shr::compound_member storage;
    ASSERT_TRUE(put_file(storage, {u"a.txt", "text"}));
    const auto drawn = std::make_shared<draw::picture>(draw::size{5, 3}, draw::colour{200, 100, 0});
    ASSERT_TRUE(put_picture(storage, {drawn, 2000, 1200, false}));
    const std::string older = *write_older_object(storage);
    // The results are ignored, as a cut near the end may still leave a usable object. Only the cut
    // at 40 bytes below has to be refused.
    for (std::size_t length = 0; length < older.size(); ++length)
        (void)read_older_object(std::string_view(older).substr(0, length));
    EXPECT_FALSE(read_older_object(std::string_view(older).substr(0, 40)));
    const std::string picture = storage.find(u"\2OlePres000")->bytes;
    // Each round changes a fresh copy, so at most one byte is wrong at a time.
    for (std::size_t place = 0; place < picture.size(); ++place) {
        std::string changed = picture;
        changed[place] = '\xFF';
        put_stream(storage, u"\2OlePres000", changed);
        (void)picture_in(storage);  // must not read beyond the end
    }
    // The loop has left its last change in the stream; the cuts below start from the whole one.
    put_stream(storage, u"\2OlePres000", picture);
    for (const std::u16string_view name : {u"\1Ole10Native", u"\2OlePres000"}) {
        const std::string whole = storage.find(name)->bytes;
        put_stream(storage, name, whole.substr(0, 30));
        // The first character of the name tells which reader the stream belongs to: 1 for the
        // file, 2 for the picture.
        EXPECT_FALSE(name[0] == 1 ? file_in(storage).has_value() : picture_in(storage).has_value());
    }
}

}  // namespace
