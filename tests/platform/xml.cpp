#include <gtest/gtest.h>

#include "shr/xmllibrary.h"
#include "shr/xmlreader.h"

namespace {

TEST(Xml, ElementsWithTensOfThousandsOfAttributesAreRefused) {
    std::string values, names;
    for (int i = 0; i < 40'000; ++i) {
        names += " a" + std::to_string(i);
        values += " a" + std::to_string(i) + " = '<'";
    }
    std::string wide;
    for (const char each : "<r" + values + "/>") wide.append({each, '\0'});
    const std::pair<std::string, bool> cases[] = {{"<r" + values + "/>", true},
                                                  {wide, true},
                                                  {"<p" + names + ">", true},
                                                  {"<p a=x'" + names + " y='>", true},
                                                  {"<p title=\"" + names + "\" a>", false},
                                                  {"<r>1 < 2" + names + "</r>", false},
                                                  {"<!--<r" + values + "/>--><r/>", false}};
    for (const auto& [text, is_refused] : cases)
        EXPECT_EQ(shr::xml::has_too_many_attributes(text), is_refused) << text.substr(0, 20);
    EXPECT_EQ(shr::xml::reader(cases[0].first).next(), shr::xml::piece::mistake);
}

}  // namespace
