/*
 * Checks the RTF reader by turning each body it reads into a one-line description and comparing
 * that with an expected string; the writer is checked by a round trip. The first test runs a table
 * of small inputs through shown(), which stands between the reader and the describing functions of
 * stories.h. The second reads a stored document, compares it with its stored description, writes
 * it, reads the result and expects the same page, the same description and, on a second writing,
 * the same bytes.
 */
#include <gtest/gtest.h>

#include "folders.h"
#include "richtext/formats/formats.h"
#include "stories.h"

namespace {

using namespace rich_text;

// Describes only the body band. A refused input becomes "nothing", which keeps it apart from a
// document without text, whose description is the empty string.
std::string shown(std::string_view rtf, extent what = extent::document) {
    reading how;
    how.what = what;
    const auto read = read_rtf(rtf, how);
    return read ? tests::shown(read->of(band::body)) : "nothing";
}

TEST(Rtf, ReadsWhatProgramsWrite) {
    // Leaves the outermost group open, so a case appends its text and the closing brace. The font
    // decides what a byte means: \'e4 gives д under \f3 and ä under \f0, and under \f2 the byte
    // \'83 joins the plain letter A behind it to make ア.
    const std::string fonts =
        R"({\rtf1\ansi{\fonttbl{\f0 A;}{\f1\fcharset2 Symbol;}{\f2\fcharset128 B;}{\f3\fcharset204 C;}})";
    const std::pair<std::string, std::string> cases[] = {
        {"", "nothing"},
        {"plain text", "nothing"},
        {"{\\rtf1}", ""},
        {"{\\rtf1 a\\par b", "a¶b"},
        {"{\\rtf1 a\\par b\\par}", "a¶b"},
        {"{\\rtf1 a\\\nb\\par\\par}", "a¶b¶"},
        {"{\\rtf1 {\\b x\\i0\\ul y}z\\b}", "<b>x<bu>y<>z"},
        // Letters: code pages, Unicode with replacements of any length, and symbols.
        {"{\\rtf1\\ansicpg1250 \\'b9}", "ą"},
        {fonts + R"(\f3\'e4\f0\'e4\f2\'8a\'bf\'83A\f1\'b7\'61})", "дä漢ア•α"},
        {R"({\rtf1 \u8364?5 \uc2\u8364\'80\'80 5{\uc0\u8364 5}\u8364 ab5\u-10179 ??\u-8704 ??})",
         "€5 € 5€5€5😀"},
        {R"({\rtf1\uc1 \u8211\endash\tab\~\-\_\bullet\{\}\\})", "–~\u00A0\u00AD‑•{}\\"},
        {R"({\rtf1{\field{\*\fldinst MERGEFIELD a}{\fldrslt b\u10 ?c}}})", "{a:b/c}"},
        // Groups that are not text, and unknown ones.
        {R"({\rtf1{\info{\title T}}{\*\unknown{\b x}}{\unknown y}{\stylesheet{\s1 N;}}\v hidden\v0 z})",
         "yz"},
        {R"({\rtf1\bin3 }{}x})", "x"},
        {R"({\rtf1{\upr{x}{\*\ud{y}}}a{\footnote \pard b\par c}d})", "a (b c)d"},
        // Fields: data fields by name, page numbers, and others, whose result becomes text.
        {R"({\rtf1{\field{\*\fldinst MERGEFIELD  first name \\* MERGEFORMAT}{\fldrslt A\par B}}})",
         "{first name:A/B}"},
        {R"({\rtf1{\field{\*\fldinst mergefield "a \\"b\\""}{\fldrslt\b }}{\field{\*\fldinst MERGEFIELD c}}})",
         "{a \"b\":b}{c:}"},
        {R"({\rtf1{\field{\*\fldinst PAGE}{\fldrslt {\b 12}}}/{\field{\*\fldinst NUMPAGES}}\chpgn})",
         "<b><page><>/<pages><page>"},
        {R"({\rtf1{\field{\*\fldinst HYPERLINK "x"}{\fldrslt a{\field{\*\fldinst MERGEFIELD b}{\fldrslt c}}}}})",
         "a{b:c}"},
        {R"({\rtf1{\field{\*\fldinst IF {\field{\*\fldinst MERGEFIELD b}{\fldrslt c}} = 1}{\fldrslt d}}})",
         "d"},
        // Paragraphs.
        {R"({\rtf1\qc\li720\fi-360\sb100\sl360\slmult1 a\par\pard\sl-240\tqr\tldot\tx1440\tx720 b\par\sl300 c})",
         "[centre left 3600 first -1800 before 500 lines 0:150]a¶[lines 2:1200 tab 3600l  tab 7200r.]b¶"
         "[lines 1:1500 tab 3600l  tab 7200r.]c"},
        {R"({\rtf1 a\page b\par\sect c\par\sect\sbknone d\par{\page}\par e})",
         "a¶[page]b¶[page]c¶d¶[page]¶e"},
        // Tables: an unfinished row becomes paragraphs, and so do the cells of nested tables.
        {R"({\rtf1\trowd\cellx1000\cellx2000\intbl a\par b\cell c\cell\row d\cell\row\pard e})",
         "a¶b|c||d||e"},
        {R"({\rtf1\trowd\cellx1000\intbl a\cell b\pard\par c})", "a¶b¶c"},
        {R"({\rtf1\row\trowd\cellx9\clmrg\cellx99\cellx999\intbl a\cell\cell b\cell\row})", "a|b||"},
        {R"({\rtf1\trowd\cellx9\intbl a{\itap2 b\nestcell{\*\nesttableprops\nestrow}{\nonesttables\par}}c\cell\row})",
         "ab¶c||"},
        {R"({\rtf1\trowd\cellx9\intbl a{\shp{\*\shpinst{\sp{\sn x}{\sv 1}}{\shptxt\pard b\par}}{\shprslt x}}c\cell\row})",
         "a¶b¶c||"},
    };
    for (const auto& [rtf, expected] : cases) EXPECT_EQ(shown(rtf), expected) << rtf;
    // A piece keeps the paragraph end that a document drops, so an empty paragraph follows the a.
    EXPECT_EQ(shown("{\\rtf1 a\\par}", extent::piece), "a¶");
    // Unclosed groups alone are accepted, as a case above shows; here the depth of nesting must
    // lead to a refusal instead of using up the stack.
    EXPECT_EQ(shown(std::string("{\\rtf1 ") + std::string(100'000, '{')), "nothing");
}

TEST(Rtf, ReadsAndWritesADocumentOfAnOfficeProgram) {
    const auto read = read_rtf(read_file(test_data("/richtext/office.rtf")));
    ASSERT_TRUE(read);
    EXPECT_EQ(tests::shown(*read), read_file(test_data("/richtext/office.rtf.txt")));
    // The written text is not compared with the office file, only with what the writer makes of
    // its own output further down.
    const std::string written = write_rtf(*read);
    const auto again = read_rtf(written);
    ASSERT_TRUE(again);
    // The page is compared by itself because the description covers only the bands.
    EXPECT_EQ(read->page, again->page);
    EXPECT_EQ(tests::shown(*again), tests::shown(*read));
    EXPECT_EQ(write_rtf(*again), written);
}

}  // namespace
