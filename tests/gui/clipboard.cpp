#include "gui/clipboard.h"

#include "user.h"

namespace {

using namespace gui;
using namespace tests;

std::vector<std::byte> bytes(std::string_view text) {
    const auto* const begin = reinterpret_cast<const std::byte*>(text.data());
    return {begin, begin + text.size()};
}

TEST(Clipboard, KindsAreMadeWhenTheyAreAskedFor) {
    user user;
    int made = 0;
    put_on_clipboard(
        {{"text/rtf", [&] { return ++made, bytes("{\\rtf1 one}"); }}, text_for_clipboard(u"one")});
    EXPECT_EQ(kinds_on_clipboard(), (std::vector<std::string>{"text/rtf", "text/plain;charset=utf-8"}));
    EXPECT_EQ(text_on_clipboard(), u"one");
    EXPECT_EQ(made, 0);
    EXPECT_EQ(fetch_from_clipboard("text/rtf"), bytes("{\\rtf1 one}"));
    EXPECT_EQ(made, 1);
    EXPECT_EQ(fetch_from_clipboard("text/html"), std::nullopt);

    // The function that makes the data may itself copy something else.
    put_on_clipboard({{"text/html", [last = std::make_shared<std::string>("last")] {
                           put_text_on_clipboard(u"next");
                           return bytes(*last);
                       }}});
    EXPECT_EQ(fetch_from_clipboard("text/html"), bytes("last"));
    EXPECT_EQ(text_on_clipboard(), u"next");
    put_text_on_clipboard(u"one\rtwo\nthree\r\n");
    EXPECT_EQ(text_on_clipboard(), u"one\r\ntwo\r\nthree\r\n") << "whatever its lines end with";
    put_on_clipboard({});
    EXPECT_FALSE(clipboard_has_text());
}

}  // namespace
