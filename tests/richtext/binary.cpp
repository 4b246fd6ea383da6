#include <gtest/gtest.h>

#include <utility>

#include "folders.h"
#include "richtext/formats/formats.h"
#include "shr/compound.h"
#include "stories.h"

namespace {

using namespace rich_text;

// Changes the document's main part and its tables, and returns what is read then.
template <class Change>
std::string shown_with(Change change) {
    const auto root = shr::read_compound(read_file(test_data("/richtext/office.doc")));
    change(root->find(u"WordDocument")->bytes, root->find(u"1Table")->bytes);
    const auto read = read_document(*shr::write_compound(*root));
    return read ? tests::shown(*read) : "";
}

TEST(BinaryDocument, IsReadWithItsFormats) {
    const std::string path = test_data("/richtext/office.doc");
    const auto read = read_document(read_file(path));
    ASSERT_TRUE(read);
    EXPECT_EQ(tests::shown(*read), read_file(path + ".txt"));
}

// Some programs write the distance by which letters are raised, instead of "superscript".
TEST(BinaryDocument, ReadsHowHighLettersStand) {
    const std::string shown = shown_with([](std::string& main, std::string&) {
        const std::string size = "\x43\x4A", height = "\x45\x48";
        for (std::size_t at = 0; (at = main.find(size, at)) != main.npos; at += 4)
            main.replace(at, 4, height + "\xFA\xFF");
    });
    EXPECT_NE(shown.find("<_ 11pt>boxed text"), shown.npos) << shown;
}

// The style of the link gets based on one that raises letters.
TEST(BinaryDocument, CharacterStylesHaveWhatTheyAreBasedOn) {
    const std::string shown = shown_with([](std::string&, std::string& tables) {
        constexpr std::size_t link = 214;
        constexpr char of_letters = 2, raised = 17;
        tables[link] = static_cast<char>(raised << 4 | of_letters);
        tables[link + 1] = raised >> 4;
    });
    EXPECT_NE(shown.find("<u^#8388608 11pt>a link"), shown.npos) << shown;
}

// The bullet becomes an item of the numbered list before it, but begins at 7.
TEST(BinaryDocument, ListsBeginAnew) {
    const std::string shown = shown_with([](std::string& main, std::string& tables) {
        constexpr std::size_t size_of_uses = 154 + 74 * 8 + 4, use = 3233 + 4 + 2 * 16, behind = 3297;
        tables[use] = 2;
        tables[use + 12] = 1;  // one changed level; such changes stand behind all uses
        tables.replace(behind, 8, {7, 0, 0, 0, 16, 0, 0, 0});
        main[size_of_uses] += 8;
    });
    EXPECT_NE(shown.find("2.~second\n[left 3600 first -1800]<11pt>7.~bullet"), shown.npos) << shown;
}

// The note gets another alignment than the paragraph that refers to it.
TEST(BinaryDocument, NotesLeaveTheirParagraphAsItIs) {
    const std::string shown = shown_with([](std::string& main, std::string&) {
        constexpr std::size_t formats = 11 * 512 + 21 * 4, size = 13, justified = 1, note = 4;
        main[formats + note * size] = main[formats + justified * size];
    });
    EXPECT_EQ(shown, read_file(test_data("/richtext/office.doc.txt")));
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
