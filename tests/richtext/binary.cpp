#include <gtest/gtest.h>

#include <utility>

#include "folders.h"
#include "richtext/formats/formats.h"
#include "shr/compound.h"
#include "stories.h"

namespace {

using namespace rich_text;

TEST(BinaryDocument, IsReadWithItsFormats) {
    const std::string path = test_data("/richtext/office.doc");
    const auto read = read_document(read_file(path));
    ASSERT_TRUE(read);
    EXPECT_EQ(tests::shown(*read), read_file(path + ".txt"));
}

// Some programs write the distance by which letters are raised, instead of "superscript".
TEST(BinaryDocument, ReadsHowHighLettersStand) {
    const auto root = shr::read_compound(read_file(test_data("/richtext/office.doc")));
    ASSERT_TRUE(root);
    std::string& main = root->find(u"WordDocument")->bytes;
    const std::string size = "\x43\x4A", height = "\x45\x48";
    for (std::size_t at = 0; (at = main.find(size, at)) != main.npos; at += 4)
        main.replace(at, 4, height + "\xFA\xFF");
    const auto read = read_document(*shr::write_compound(*root));
    ASSERT_TRUE(read);
    const std::string shown = tests::shown(*read);
    EXPECT_NE(shown.find("<_ 11pt>boxed text"), shown.npos) << shown;
}

TEST(BinaryDocument, RefusesWhatItCantRead) {
    const auto root = shr::read_compound(read_file(test_data("/richtext/office.doc")));
    ASSERT_TRUE(root);
    std::string& main = root->find(u"WordDocument")->bytes;
    const auto with = [&](std::size_t place, char value) {
        const char old = std::exchange(main[place], value);
        const auto read = read_document(*shr::write_compound(*root));
        main[place] = old;
        return read.has_value();
    };
    EXPECT_TRUE(with(0, main[0]));
    EXPECT_FALSE(with(11, static_cast<char>(main[11] | 1)));  // encrypted
    EXPECT_FALSE(with(3, 0));                                 // older
    EXPECT_FALSE(with(0x1A3, 0x7F));                          // a text beyond the file
    EXPECT_FALSE(read_document("PK\3\4" + std::string(10, '\0')));
}

}  // namespace
