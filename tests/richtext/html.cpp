/*
 * Checks reading of HTML by turning the result into a short notation and comparing that with the
 * expected text. Small inputs go through a helper that shows the body only, while a whole file is
 * compared with a text file beside it. That file is also written and read again, which must lose
 * nothing that the notation shows.
 */
#include <gtest/gtest.h>

#include "folders.h"
#include "richtext/formats/formats.h"
#include "stories.h"
#include "win/utf8.h"

namespace {

using namespace rich_text;

// Gives "nothing" when read_html refuses the input, which differs from the empty string of an
// empty document.
std::string shown(std::string_view html) {
    const auto read = read_html(html);
    return read ? tests::shown(read->of(band::body)) : "nothing";
}

TEST(Html, ReadsWhatProgramsWrite) {
    // Lengths are hundredths of a point, so 1in gives 7200 and the usual paragraph margin 1200.
    // Colours have red in the lowest byte: red is 255 and blue 16711680. Item 28 of a list with
    // letters is bb, as 28 = 26 + 2.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"plain", "plain"},
        // Blanks and line ends that browsers don't show are no text.
        {" <p> a \n b<b> </b>c </p>\n<p>d<br>e<br></p><p></p><p><br></p>f",
         "[after 1200]a b<b> <>c¶[after 1200]d/e¶[after 1200]¶f"},
        {"<pre> a\tb\n c\n</pre>", " a~b/ c"},
        {"<p style='white-space:pre-wrap;margin:0'>a  b</p>", "a  b"},
        {"a&nbsp;&lt;&euro;&#128512;", "a\u00A0<€😀"},
        // Formats from elements, attributes, styles and rules; the most specific one counts.
        {"<b>a<i>b</i></b><font color=red size=5>c</font><span style='font-weight:700;color:rgb(0, "
         "0,255)'>d</span>",
         "<b>a<bi>b<#255 18pt>c<b#16711680>d"},
        {"<style>/* x */ p, .n { margin: 1pt 2pt 3pt } p.n { color: #0f0 } @media x { p { color: red } } "
         ".m{color:red}"
         "</style><p class='n m'>a",
         "[left 200 right 200 before 100 after 300]<#65280>a"},
        {"<div style='margin-left:1in'><p align=center style='margin:0 0 0 "
         "10%;text-indent:12pt;line-height:1.5'>a</div>",
         "[centre left 7200 first 1200 lines 0:150]a"},
        {"<p dir=rtl style='margin:0'>a<script>b</script><span style='display:none'>c</span>",
         "[right rtl]a"},
        // Lists.
        {"<ol start=3 type=a><li>x<ul><li>y</ul><li value=28><p style='margin:0'>z</ol>",
         "[left 3600 first -1800]c.~x¶[left 7200 first -1800]•~y¶[left 3600 first -1800]bb.~z"},
        {"<ul><li>x<ul><li>y</ul></ul>a<ol style='margin:0'><li>z</ol>b",
         "[left 3600 first -1800]•~x¶[left 7200 first -1800]•~y¶[before 1200]a¶[left 3600 first "
         "-1800]1.~z¶b"},
        // Tables with spans, empty cells, and tables in cells.
        {"<table><tr><td rowspan=2>a<td>b<tr><td>c<tr><td colspan=2>d</table>e", "a|b|||c||d||e"},
        {"<table><tr><td rowspan=2>a<td rowspan=2>b<tr><tr><td>c<td>d</table>", "a|b||c|d||"},
        {"<table><tr><td>a<table><tr><td>b<td>c</table><td></table>", "a¶b¶c|||"},
        {"<p style='margin:0'><span data-field='a b'>c</span><sdfield type=page>1</sdfield>",
         "{a b:c}<page>"},
        {"<img src='/etc/hostname'><img src='data:;base64,AAAA'>a", "a"},
        {std::string("a\0b", 3), "nothing"},
        {"<meta charset=iso-8859-1>\xFC", "ü"},
        {"Gr\xF6\xDF\x80", "Größ€"},
        {" \n<meta charset=windows-1251>\xE4", "д"},
    };
    for (const auto& [html, expected] : cases) EXPECT_EQ(shown(html), expected) << html;
    // The </i> closes nothing, so each round opens another <b> within the last. Nesting this deep
    // must be refused rather than exhaust the stack.
    std::string deep;
    for (int depth = 0; depth < 100'000; ++depth) deep += "<b></i>";
    EXPECT_EQ(shown(deep), "nothing");
}

TEST(Html, ReadsAndWritesADocumentOfAnOfficeProgram) {
    const std::string path = test_data("/richtext/office.html");
    reading how;
    how.file_beside = files_beside(win::from_utf8(path));
    const auto read = read_html(read_file(path), how);
    ASSERT_TRUE(read);
    EXPECT_EQ(tests::shown(*read), read_file(path + ".txt"));
    // Not compared with the file itself, whose markup may differ. Writing the document that was
    // read again must instead give exactly the same text.
    const std::string written = write_html(*read);
    const auto again = read_html(written);
    ASSERT_TRUE(again);
    EXPECT_EQ(tests::shown(*again), tests::shown(*read));
    EXPECT_EQ(write_html(*again), written);
}

}  // namespace
