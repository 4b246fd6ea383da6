#include <gtest/gtest.h>

#include "embed/storedfile.h"
#include "embed/storedpicture.h"

namespace {

using namespace embed;

std::shared_ptr<shr::compound_member> reread(const shr::compound_member& storage) {
    const auto bytes = shr::write_compound(storage);
    return bytes ? shr::read_compound(*bytes) : nullptr;
}

TEST(Storages, FilesComeBackWithTheirNames) {
    const std::string long_ending(300, 'x');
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
        for (const auto& holder : {read, read_older_object(*older)}) {
            ASSERT_TRUE(holder);
            const auto file = file_in(*holder);
            ASSERT_TRUE(file);
            EXPECT_EQ(file->name, back);
            EXPECT_EQ(file->bytes, bytes);
        }
    }
    EXPECT_EQ(safe_name(std::u16string(300, u'x') + u".pdf").substr(75), u"x.pdf");
}

TEST(Storages, DocumentsWrittenElsewhereAreFound) {
    shr::compound_member storage;
    storage.is_folder = true;
    EXPECT_FALSE(file_in(storage));
    put_stream(storage, u"Workbook", "cells");
    auto file = file_in(storage);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->name, u"document.xls");
    EXPECT_EQ(shr::read_compound(file->bytes)->find(u"Workbook")->bytes, "cells");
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
    drawn->pixels()[1] = 0;  // clear
    ASSERT_TRUE(put_picture(storage, {drawn, 2000, 1200, true}));
    const auto older = write_older_object(storage);
    ASSERT_TRUE(older);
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
    EXPECT_TRUE(picture_in(storage)->is_icon);
}

TEST(Storages, DamagedOnesHoldNothing) {
    shr::compound_member storage;
    ASSERT_TRUE(put_file(storage, {u"a.txt", "text"}));
    const auto drawn = std::make_shared<draw::picture>(draw::size{5, 3}, draw::colour{200, 100, 0});
    ASSERT_TRUE(put_picture(storage, {drawn, 2000, 1200, false}));
    const std::string older = *write_older_object(storage);
    for (std::size_t length = 0; length < older.size(); ++length)
        (void)read_older_object(std::string_view(older).substr(0, length));
    EXPECT_FALSE(read_older_object(std::string_view(older).substr(0, 40)));
    for (const std::u16string_view name : {u"\1Ole10Native", u"\2OlePres000"}) {
        const std::string whole = storage.find(name)->bytes;
        put_stream(storage, name, whole.substr(0, 30));
        EXPECT_FALSE(name[0] == 1 ? file_in(storage).has_value() : picture_in(storage).has_value());
    }
}

}  // namespace
