#include "richtext/layout/layout.h"

#include <gtest/gtest.h>

#include <random>

#include "draw/draw.h"
#include "pictures.h"
#include "richtext/document/editing.h"
#include "richtext/formats/formats.h"
#include "stories.h"

namespace {

using namespace rich_text;
using tests::expect_picture;

text_format letters(std::int32_t size = 1100) {
    text_format format;
    format.face = face_name(u"Liberation Serif");
    format.size = size;
    return format;
}

paragraph_pointer text(std::u16string_view words, const std::function<void(paragraph&)>& change = {}) {
    auto made = std::make_shared<paragraph>(plain_paragraph(std::u16string(words), letters()));
    if (change) change(*made);
    return made;
}

contents with_body(story body) {
    contents made(letters());
    made.of(band::body) = std::move(body);
    return made;
}

std::u16string many(std::u16string_view words, int times) {
    std::u16string made;
    for (int i = 0; i < times; ++i) made += words;
    return made;
}

std::vector<std::u16string> lines_of(const layout& of, const paragraph& in) {
    std::vector<std::u16string> found;
    for (std::size_t i = 0; i < of.lines(band::body); ++i) {
        const std::size_t begin = of.line(band::body, i).begin.unit;
        const bool is_last = i + 1 == of.lines(band::body);
        found.push_back(
            in.text.substr(begin, is_last ? in.text.npos : of.line(band::body, i + 1).begin.unit - begin));
    }
    return found;
}

// The lines were compared with those of an office program at this width.
TEST(Layout, LinesEndWhereWordsMayBeParted) {
    const struct {
        const char16_t* words;
        std::vector<std::u16string> lines;
    } cases[]{
        {u"a state-of-the-art thing", {u"a state-of-", u"the-art ", u"thing"}},
        {u"and/or with soft\u00ADened hyphens", {u"and/or ", u"with soft\u00AD", u"ened ", u"hyphens"}},
        {u"one\u2028two three four", {u"one\u2028", u"two three ", u"four"}},
        {u"a tab\tgoes on", {u"a tab\t", u"goes on"}},
        {u"unbreakablelongword", {u"unbreakabl", u"elongword"}},
        {u"", {u""}},
        {u"ends with one\u2028", {u"ends with ", u"one\u2028", u""}},
    };
    for (const auto& [words, lines] : cases) {
        const contents of = with_body({text(words)});
        EXPECT_EQ(lines_of(layout(of, {.width = 5000}), *of.of(band::body)[0]), lines);
    }
    const contents of = with_body({text(many(u"\u4E2D\u6587", 50))});
    EXPECT_GT(layout(of, {.width = 5000}).lines(band::body), 5U) << "Chinese has no blanks";
}

// At least two lines of a paragraph stay together, a heading stays with its text, and the space before a
// paragraph is left out only at page ends that the layout has chosen.
TEST(Layout, PagesBeginWhereTheyShould) {
    contents of(letters());
    of.page = {.width = 30000, .height = 14000 + 2 * 1265, .left = 0, .right = 0, .top = 1000, .bottom = 0};
    // The page has room for 12 lines.
    const paragraph_pointer line = text(u"line");
    const auto page_of = [&](std::vector<paragraph_pointer> last) {
        story body(10, line);
        body.insert(body.end(), last.begin(), last.end());
        of.of(band::body) = body;
        const layout laid(of);
        std::vector<std::size_t> pages;
        for (std::size_t i = 10; i < laid.lines(band::body); ++i)
            pages.push_back(laid.page_of(laid.line(band::body, i).begin));
        return pages;
    };
    const auto several = [&](int count) { return text(u"1" + many(u"\u20282", count - 1)); };
    using pages = std::vector<std::size_t>;
    EXPECT_EQ(page_of({line, line, line}), (pages{0, 0, 1}));
    EXPECT_EQ(page_of({several(4)}), (pages{0, 0, 1, 1}));
    EXPECT_EQ(page_of({several(3)}), (pages{1, 1, 1}));
    EXPECT_EQ(page_of({line, several(3)}), (pages{0, 1, 1, 1}));
    const auto heading = text(u"heading", [](paragraph& each) { each.format.stays_with_next = true; });
    EXPECT_EQ(page_of({line, heading, line}), (pages{0, 1, 1}));
    of.of(band::body) = story(25, heading);
    EXPECT_EQ(layout(of).pages(), 3U);
    const auto first = text(u"first", [](paragraph& each) {
        each.format.begins_page = true;
        each.format.space_before = 500;
    });
    EXPECT_EQ(page_of({line, first, line}), (pages{0, 1, 1}));
    const auto top_of = [&](std::size_t paragraph) {
        const layout laid(of);
        const place where{paragraph, 0};
        return laid.caret(band::body, where).top - laid.page(laid.page_of(where)).top;
    };
    EXPECT_EQ(top_of(11), 1500);
    page_of({line, line, text(u"down", [](paragraph& each) { each.format.space_before = 500; })});
    EXPECT_EQ(top_of(12), 1000);
}

// A row that is higher than a page continues on the next one, without losing a line.
TEST(Layout, HighRowsGoOverPages) {
    story body = tests::table(3, 2, u"short");
    auto changed = std::make_shared<paragraph>(*body[2]);
    changed->text = many(u"line\u2028", 40) + u"end";
    changed->runs.back().end = changed->text.size();
    body[2] = changed;
    body.push_back(text(u"after"));
    contents of = with_body(body);
    of.page = {.width = 30000, .height = 20000, .left = 0, .right = 0, .top = 1000, .bottom = 1000};
    const layout laid(of);
    std::int32_t last = 0;
    for (std::size_t unit = 0; unit < changed->text.size(); unit += 5) {
        const draw::rectangle caret = laid.caret(band::body, {2, unit}),
                              room = laid.room_of(band::body, laid.page_of({2, unit}));
        EXPECT_GE(caret.top, std::max(last, room.top)) << unit;
        EXPECT_LE(caret.bottom, room.bottom) << unit;
        last = caret.bottom;
    }
    EXPECT_EQ(laid.pages(), 5U);
}

class random_document {
  public:
    explicit random_document(unsigned seed) : random_(seed) {
        of_.page.height = 30000;
        for (int i = 0; i < 60; ++i) change();
    }

    const contents& all() const { return of_; }
    unsigned below(unsigned limit) { return random_() % limit; }

    rich_text::change change() {
        const band in = below(8) ? band::body : all_bands[below(all_bands.size())];
        story& changed = of_.of(in);
        std::size_t from = below(changed.size()), to = std::min(from + below(3), changed.size() - 1);
        // Only whole rows are removed.
        if (changed[from]->row) from = row_around(changed, from).begin;
        if (to > from && changed[to]->row) to = row_around(changed, to).begin;
        const story put = below(3) ? story{words()} : table();
        changed.erase(changed.begin() + from, changed.begin() + to);
        changed.insert(changed.begin() + from, put.begin(), put.end());
        return {in, from, to - from, put.size()};
    }

  private:
    // Words without tabs when the direction changes: beside a tab, two letters could have the same position.
    paragraph_pointer words() {
        static constexpr const char16_t* plain[]{u"word ",  u"longer-ones ", u"\t",
                                                 u"12.50 ", u"\u2028",       u"(a) "};
        static constexpr const char16_t* turning[]{
            u"word ", u"\u05E9\u05DC\u05D5\u05DD ", u"\u0627\u0628 ", u"12.50 ", u"(a) ", u"\U0001F600 "};
        const bool turns = below(2);
        std::u16string made;
        for (unsigned i = below(60); i > 0; --i) made += (turns ? turning : plain)[below(std::size(plain))];
        return text(made, [&](paragraph& each) {
            each.format.alignment = static_cast<alignment>(below(4));
            each.format.right_to_left = turns && below(2);
            each.format.first_indent = static_cast<std::int32_t>(below(3)) * 1000 - 1000;
            each.format.left_indent = 1000;
            each.format.space_before = static_cast<std::int32_t>(below(2)) * 700;
            each.format.begins_page = below(20) == 0;
            each.format.stays_with_next = below(8) == 0;
            each.format.tabs = {{3000, tab_stop::kind::decimal}, {9000, tab_stop::kind::right}};
            if (each.text.size() > 4)
                change_formats(each, 1, 4, [](text_format& format) { format.size = 2000; });
        });
    }
    story table() {
        story made = tests::table(1 + below(4), 1 + below(3), many(u"cell ", static_cast<int>(below(30))));
        const bool has_heading = below(2);
        for (std::size_t i = 0; i < made.size() && has_heading && made[i]->row == made[0]->row; ++i)
            const_cast<table_row&>(*made[i]->row).is_heading = true;
        return made;
    }

    std::mt19937 random_;
    contents of_ = with_body({text(u"end")});
};

std::string places_in(const layout& of, const contents& in) {
    std::ostringstream told;
    for (std::size_t page = 0; page < of.pages(); ++page) told << of.room_of(band::body, page).top << ' ';
    for (std::size_t i = 0; i < of.lines(band::body); ++i) {
        const range line = of.line(band::body, i);
        const draw::rectangle at = of.caret(band::body, line.begin), end = of.caret(band::body, line.end);
        told << '\n'
             << line.begin.paragraph << ':' << line.begin.unit << ' ' << at.left << ' ' << at.top << ' '
             << end.left;
    }
    told << in.of(band::body).size();
    return told.str();
}

// After any change, the layout must be the same as a new one.
TEST(Layout, ChangesLeadToTheSame) {
    for (unsigned seed = 1; seed <= 12; ++seed) {
        random_document of(seed);
        layout papers(of.all()), sheet(of.all(), {.width = 20000});
        for (int i = 0; i < 40; ++i) {
            const change made = of.change();
            papers.lay_out_again(made);
            sheet.lay_out_again(made);
            ASSERT_EQ(places_in(papers, of.all()), places_in(layout(of.all()), of.all())) << seed << ' ' << i;
            ASSERT_EQ(places_in(sheet, of.all()), places_in(layout(of.all(), {.width = 20000}), of.all()))
                << seed;
        }
    }
}

// A click on a caret's position must give its place, or one with the same position.
TEST(Layout, PlacesAreFoundWhereTheyAreShown) {
    for (unsigned seed = 20; seed < 26; ++seed) {
        random_document of(seed);
        const layout laid(of.all());
        const story& body = of.all().of(band::body);
        for (std::size_t paragraph = 0; paragraph < body.size(); ++paragraph)
            for (std::size_t unit = 0; unit <= body[paragraph]->text.size();
                 unit = draw::next_letter(body[paragraph]->text, unit)) {
                const draw::rectangle shown = laid.caret(band::body, {paragraph, unit});
                const place found = laid.place_at(band::body, {shown.left, (shown.top + shown.bottom) / 2});
                ASSERT_NEAR(laid.caret(band::body, found).left, shown.left, 1)
                    << seed << ' ' << paragraph << ' ' << unit;
                ASSERT_EQ(laid.line_of(band::body, found), laid.line_of(band::body, {paragraph, unit}));
                if (unit == body[paragraph]->text.size()) break;
            }
    }
}

// One page with everything: a letter as an office program would write it.
constexpr char everything[] =
    R"({\rtf1\ansi\deff0{\fonttbl{\f0 Liberation Serif;}{\f1 Liberation Sans;}}{\colortbl;\red0\green70\blue140;\red255\green240\blue170;\red225\green235\blue245;}
\paperw8400\paperh11000\margl700\margr700\margt1100\margb900\headery400\footery400
{\header\pard\plain\f1\fs18\cf1\tqr\tx7000 Lovelace & Daughters\tab Page \chpgn\par}
{\footer\pard\plain\f1\fs16\qc A footer in the middle\par}
\pard\plain\f1\fs32\b\cf1\sa120\keepn An invoice\par
\pard\plain\f0\fs22\sa120 Dear {\field{\*\fldinst MERGEFIELD customer}{\fldrslt Ada}},\line in the same paragraph\par
\pard\plain\f0\fs22\qj\fi300\sa120 This paragraph is justified, so its blanks grow. It has {\b bold}, {\i italic}, {\ul underlined words} and {\strike those that went}, x{\super 2} and H{\sub 2}O, {\highlight2 something marked}, and words of {\fs32 another size}, which make their line higher.\par
\pard\plain\f0\fs22\fi-360\li720\tx720 1.\tab An item of a list that goes on in a second line, where it stands below its first word.\par
\pard\plain\f0\fs22\fi-360\li720\tx720\sa120 2.\tab Another one\par
\pard\plain\f0\fs22\tldot\tqr\tx4200\tqdec\tx5600 Amounts\tab dots\tab 12.50\par
\pard\plain\f0\fs22\sa120\tldot\tqr\tx4200\tqdec\tx5600 More\tab dots\tab 1,200.5\par
\pard\plain\f0\fs22\rtlpar\qr\sa120 \u1513?\u1500?\u1493?\u1501?, Ada 123 \u1513?\u1500?\u1493?\u1501?!\par
\trowd\trgaph80\trleft0\trhdr\clcbpat3\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx2300\clcbpat3\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx7000
\pard\plain\intbl\f1\fs20\b Item\cell\pard\plain\intbl\f1\fs20\b What it is\cell\row
\trowd\trgaph80\trleft0\clvmgf\clvertalc\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx2300\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx7000
\pard\plain\intbl\f0\fs20 one cell of two rows\cell\pard\plain\intbl\f0\fs20 a text that needs a second line, since the cell is not wide enough for all of its words\cell\row
\trowd\trgaph80\trleft0\clvmrg\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx2300\clbrdrt\brdrs\brdrw15\clbrdrl\brdrs\brdrw15\clbrdrb\brdrs\brdrw15\clbrdrr\brdrs\brdrw15\cellx7000
\pard\plain\intbl\f0\fs20 \cell\pard\plain\intbl\f0\fs20\qr on the right\cell\row
\pard\plain\f0\fs22\sb120\sl360\slmult1 A picture {\pict\pngblip\picw32\pich32\picwgoal720\pichgoal720 PICTURE} stands on its line, and lines may have more room between them, as these have.\par})";

contents read_everything() {
    draw::picture sign({32, 32}, draw::colour{0, 90, 160});
    draw::painter(sign).shape(draw::shape_kind::oval, {6, 6, 26, 26}, {}, draw::white);
    std::string digits;
    for (const std::byte each : write_picture(sign)) {
        constexpr char all[] = "0123456789abcdef";
        digits += all[static_cast<int>(each) >> 4];
        digits += all[static_cast<int>(each) & 15];
    }
    std::string rtf = everything;
    return *read_rtf(rtf.replace(rtf.find("PICTURE"), 7, digits));
}

TEST(Layout, Looks) {
    const contents of = read_everything();
    const layout laid(of);
    selection selected{.anchor = {2, 5}, .caret = {2, 40}};
    const painted_look usual{.fields = {210, 225, 245}, .selected = &selected};
    painted_look dark = usual;
    dark.text = {232, 232, 236}, dark.ground = {29, 30, 33}, dark.fields = {50, 58, 74};
    const struct {
        const char* name;
        double scale;
        const painted_look& look;
    } papers[]{
        {"richtext-page", 1, usual}, {"richtext-page-fine", 1.5, usual}, {"richtext-page-dark", 1, dark}};
    for (const auto& [name, scale, look] : papers) {
        const double pixel = scale * 96 / units_per_inch;
        draw::picture sheet(
            {static_cast<int>(of.page.width * pixel), static_cast<int>(of.page.height * pixel)}, look.ground);
        {
            draw::painter on(sheet);
            const auto units = on.scale(pixel, pixel);
            laid.paint_page(on, 0, look);
        }
        expect_picture(sheet, name);
    }
    EXPECT_EQ(laid.pages(), 1U);
}

// Two rows of 20 points each have one merged cell, whose text stands at their bottom.
TEST(Layout, MergedCellsShowTheirTextInAllRows) {
    for (const auto& [words, first, last] :
         {std::tuple{u"H", 28, 36}, {u"H\u2028H\u2028H\u2028H\u2028H", 3, 39}}) {
        story body = tests::table(2, 1, words);
        for (const paragraph_pointer& each : body) {
            auto& row = const_cast<table_row&>(*each->row);
            row.height = -20 * units_per_point;
            row.cells[0].text = table_cell::place::bottom;
            row.cells[0].joins_above = each != body.front();
        }
        body.push_back(text(u""));
        contents of = with_body(body);
        of.page = {.width = 5000, .height = 10000, .left = 0, .right = 0, .top = 0, .bottom = 0};
        draw::picture sheet({50, 100}, draw::white);
        {
            draw::painter on(sheet);
            const auto units = on.scale(1. / units_per_point, 1. / units_per_point);
            layout(of).paint_page(on, 0, {});
        }
        std::vector<int> lines;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 50; ++x)
                if (sheet.at({x, y}) != draw::white) lines.push_back(y);
        ASSERT_FALSE(lines.empty());
        EXPECT_EQ(lines.front(), first);
        EXPECT_EQ(lines.back(), last);
    }
}

}  // namespace
