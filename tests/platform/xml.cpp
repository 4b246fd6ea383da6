#include <gtest/gtest.h>

#include "shr/mail/message.h"
#include "shr/xmlreader.h"

namespace {

TEST(Xml, ElementsWithTensOfThousandsOfAttributesAreRefused) {
    std::string values;
    for (int i = 0; i < 40'000; ++i) values += " a" + std::to_string(i) + " = '>'";
    std::string wide;
    for (const char each : "<r" + values + "/>") wide.append({each, '\0'});
    const std::pair<std::string, bool> cases[] = {
        {"<r" + values + "/>", true},
        {wide, true},
        {"<r><!--> <![CDATA[ --><p" + values + "/></r>", true},
        {"<r>1 &lt; 2" + values + "</r>", false},
        {"<r b=\"" + values + "\"/>", false},
    };
    for (const auto& [text, is_refused] : cases)
        EXPECT_EQ(shr::xml::reader(text).next() == shr::xml::piece::mistake, is_refused)
            << text.substr(0, 20);
}

TEST(Xml, PagesOfOthersMayHaveAnythingInScripts) {
    std::string html = "<script>if (a<b) c = [";
    for (int i = 0; i < 12'000; ++i) html += " " + std::to_string(i) + ",";
    EXPECT_EQ(shr::mail::text_of_html(html + "]</script>seen"), u"seen");
    for (const std::string begin : {"<!-- x --!>", "<? x>", "<![CDATA[ x>", "<p < "}) {
        std::string page = begin + "<p";
        for (int i = 0; i < 120'000; ++i) page += " a" + std::to_string(i);
        EXPECT_EQ(shr::mail::text_of_html(page + ">x"), u"") << begin;
    }
}

}  // namespace
