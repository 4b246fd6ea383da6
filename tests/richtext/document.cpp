// Makes random changes to documents, and compares them with a plain list of letters.
#include "richtext/document/document.h"

#include <gtest/gtest.h>

#include <random>

#include "richtext/document/editing.h"
#include "richtext/document/fields.h"
#include "richtext/document/search.h"
#include "richtext/document/tables.h"
#include "richtext/document/texts.h"
#include "stories.h"

namespace {

using namespace rich_text;
using tests::bold;

// One unit of the plain list that a document is checked against, with bold as the only format
// followed. The defaulted comparison lets ASSERT_EQ compare whole lists.
struct letter {
    char16_t unit;
    bool bold;
    friend bool operator==(const letter&, const letter&) = default;
};
using letters = std::vector<letter>;  // includes paragraph ends, which are never bold

// Flattens a story by putting a paragraph end before each paragraph but the first, so "ab" and "c"
// give a, b, \n, c. The last paragraph gets no end.
letters letters_of(const story& from) {
    letters all;
    for (const paragraph_pointer& each : from) {
        // After an empty first paragraph the list is still empty, so the pointer has to tell that
        // the next paragraph isn't the first: "" and "b" give \n, b.
        if (!all.empty() || each != from.front()) all.push_back({u'\n', false});
        for (std::size_t unit = 0; unit < each->text.size(); ++unit)
            all.push_back({each->text[unit], format_of(*each, unit).bold});
    }
    return all;
}

// Turns an index in the list of letters into a place, counting each paragraph as its size plus one
// for its end. With "ab" and "c", number 2 gives {0, 2}, and 3 becomes 3 - 3 = 0 in the next
// paragraph, {1, 0}. The loop has no other stop, so number may be at most the length of the list.
place place_of_letter(const story& in, std::size_t number) {
    for (std::size_t each = 0;; ++each) {
        if (number <= in[each]->text.size()) return {each, number};
        number -= in[each]->text.size() + 1;
    }
}

// Draws all choices from one generator that is seeded with the test's parameter, so a seed that
// fails makes the same changes when it is run again.
class RandomChanges : public testing::TestWithParam<unsigned> {
  protected:
    // Gives 0 to count - 1. Count must not be zero, as the subtraction would wrap around.
    std::size_t below(std::size_t count) {
        return std::uniform_int_distribution<std::size_t>(0, count - 1)(random_);
    }

    // Gives zero to five units, of which any may be a paragraph end. There is no \r among them, so
    // each unit makes exactly one letter, which the sums in AgreeWithPlainText need.
    std::u16string random_text() {
        std::u16string text;
        for (std::size_t count = below(6); count > 0; --count) text += u"abc \n"[below(5)];
        return text;
    }

    place random_place(const story& in) {
        const std::size_t paragraph = below(in.size());
        // The added 1 allows the place after the last unit, and keeps the argument above zero for
        // an empty paragraph.
        return {paragraph, below(in[paragraph]->text.size() + 1)};
    }

    // Makes one change of a random kind, which may leave the stories as they were, for example
    // when insert_field refuses. Callers therefore can't expect a new state from each call.
    void change_somehow(document& changing) {
        const story& now = changing.of(band::body);
        const place one = random_place(now), other = random_place(now);
        // The two places come in any order, so they are sorted to make a range that runs forwards.
        // The caret stays at the first one drawn, which may be either end of that range.
        const range where = one < other ? range{one, other} : range{other, one}, caret{one, one};
        const auto edges = below(2) ? at_field::goes_inside : at_field::stays_outside;
        // Above 200 paragraphs it only erases, since pasted copies and tables of six cells could
        // otherwise make the story grow without limit.
        switch (now.size() > 200 ? 0 : below(8)) {
            case 0: erase(changing, band::body, where); break;
            case 1: put_story(changing, band::body, caret, tests::table(2, 3, random_text())); break;
            case 2: put_story(changing, band::body, caret, copy(now, where), edges); break;
            case 3: put_text(changing, band::body, where, random_text(), {}, edges); break;
            case 4:
                // Case 5 asks for "amount" and still reaches the fields inserted here as "Amount",
                // because names match regardless of case.
                changes_ += insert_field(changing, band::body, caret, below(2) ? u"name" : u"Amount");
                break;
            case 5: changes_ += change_data(changing, u"amount", random_text()); break;
            case 6:
                if (const auto found = locate(changing.all(), band::body, location::next, one))
                    remove_field(changing, *found);
                break;
            default: put_text(changing, band::body, caret, random_text(), {}, edges);
        }
    }

    std::mt19937 random_{GetParam()};
    std::size_t changes_ = 0;  // fields that were inserted or got other data
};

// Makes each change in the document and in the list, and compares them after every step, so that a
// failure names the step that caused it.
TEST_P(RandomChanges, AgreeWithPlainText) {
    document changing;
    letters expected;
    for (int step = 0; step < 300; ++step) {
        const story& now = changing.of(band::body);
        const std::size_t one = below(expected.size() + 1), other = below(expected.size() + 1);
        // Steps 0, 3, 6 and so on replace a range, the others only insert at its beginning. This
        // lets the text grow on the whole, so that later steps have something to work on.
        const std::size_t begin = std::min(one, other), end = step % 3 ? begin : std::max(one, other);
        // Has to be worked out before the change, while the story and the list still agree on
        // where each letter is.
        const range where{place_of_letter(now, begin), place_of_letter(now, end)};
        if (below(4) == 0) {
            // Takes both drawn numbers, unlike the range above, which is empty in two of three
            // steps.
            const range all{place_of_letter(now, std::min(one, other)),
                            place_of_letter(now, std::max(one, other))};
            change_formats(changing, band::body, all, [](text_format& format) { format.bold = true; });
            // Paragraph ends within the range stay without bold, as letters_of never reports them
            // as bold.
            for (std::size_t each = std::min(one, other); each < std::max(one, other); ++each)
                expected[each].bold = expected[each].unit != u'\n';
        } else {
            const std::u16string text = random_text();
            const bool is_bold = below(2) == 0;
            const place after = put_text(changing, band::body, where, text, bold(is_bold));
            letters put;
            for (const char16_t unit : text) put.push_back({unit, is_bold && unit != u'\n'});
            // Erasing first keeps begin valid as the index for the insertion.
            expected.erase(expected.begin() + begin, expected.begin() + end);
            expected.insert(expected.begin() + begin, put.begin(), put.end());
            // The returned place must be right after the new text: putting "a\nb" at 4 has to give
            // the place of letter 7.
            ASSERT_EQ(after, place_of_letter(changing.of(band::body), begin + text.size()));
        }
        ASSERT_EQ(letters_of(changing.of(band::body)), expected) << step;
    }
}

// Also with tables and fields, which the list of letters doesn't have.
TEST_P(RandomChanges, CanBeTakenBackAndMadeAgain) {
    document changing;
    // The first state is the empty document, to which undoing everything must lead back.
    std::vector<contents> states{changing.all()};
    // Adds a state only if the stories differ from the last one noted, so that changes without
    // effect don't upset the comparison of the lists at the end.
    const auto note = [&changing](std::vector<contents>& in) {
        if (in.back().stories != changing.all().stories) in.push_back(changing.all());
    };
    for (int step = 0; step < 300; ++step) {
        change_somehow(changing);
        ASSERT_EQ(tests::fault_of(changing.of(band::body)), "") << step;
        note(states);
    }
    // Starts with the present state, since undo is called before the first note. The list then
    // runs from the newest state to the oldest.
    std::vector<contents> back{changing.all()}, forth;
    while (changing.undo()) note(back);
    // Everything has been undone here, so this is the oldest state, and redo adds the later ones
    // in their first order.
    forth.push_back(changing.all());
    while (changing.redo()) note(forth);
    const auto same = [](const contents& a, const contents& b) { return a.stories == b.stories; };
    // Guards against a run in which most changes did nothing, which would make the comparisons
    // below pass without showing much.
    EXPECT_GT(states.size(), 100u);
    EXPECT_GT(changes_, 20u);
    EXPECT_TRUE(std::equal(states.begin(), states.end(), forth.begin(), forth.end(), same));
    // The same states are expected in reverse, hence the reverse iterators.
    EXPECT_TRUE(std::equal(states.rbegin(), states.rend(), back.begin(), back.end(), same));
}
// The end of the range is excluded, so both tests run with the seeds 0 to 19.
INSTANTIATE_TEST_SUITE_P(RichText, RandomChanges, testing::Range(0u, 20u));

// Edits "a{f:bc}d{g:}e", whose second field is empty.
TEST(RichText, FieldsKeepTheirText) {
    const struct {
        std::size_t begin, end;
        std::u16string_view put;
        // Decides only at the edge of a field: at 1 or 3 text goes in or stays out accordingly,
        // but at 2, inside f, it joins the field even with stays_outside. Replacing all of f, 1 to
        // 3, also keeps the new text inside.
        at_field edges;
        std::string expected;
    } cases[] = {
        {1, 1, u"x", at_field::stays_outside, "ax{f:bc}d{g:}e"},
        {1, 1, u"x", at_field::goes_inside, "a{f:xbc}d{g:}e"},
        {2, 2, u"x\r\ny", at_field::stays_outside, "a{f:bx/yc}d{g:}e"},
        {3, 3, u"x", at_field::stays_outside, "a{f:bc}xd{g:}e"},
        {3, 3, u"x\ny", at_field::goes_inside, "a{f:bcx/y}d{g:}e"},
        {4, 4, u"x", at_field::stays_outside, "a{f:bc}d{g:}xe"},
        {4, 4, u"x", at_field::goes_inside, "a{f:bc}d{g:x}e"},
        {1, 3, u"", at_field::stays_outside, "a{f:}d{g:}e"},
        {1, 3, u"x", at_field::stays_outside, "a{f:x}d{g:}e"},
        {0, 3, u"", at_field::stays_outside, "d{g:}e"},
        {0, 2, u"x", at_field::stays_outside, "x{f:c}d{g:}e"},
        {2, 4, u"", at_field::stays_outside, "a{f:b}{g:}e"},
        {3, 5, u"", at_field::stays_outside, "a{f:bc}"},
        {2, 3, u"\n", at_field::stays_outside, "a{f:b}¶d{g:}e"},
        {3, 4, u"\n", at_field::stays_outside, "a{f:bc}{g:}¶e"},
    };
    for (const auto& each : cases) {
        document changing;
        put_text(changing, band::body, {}, u"abcde");
        ASSERT_TRUE(insert_field(changing, band::body, {{0, 1}, {0, 3}}, u"f"));
        // An empty range makes an empty field, here between d and e.
        ASSERT_TRUE(insert_field(changing, band::body, {{0, 4}, {0, 4}}, u"g"));
        // This range begins inside f and ends outside it, and fields may not overlap in part, so
        // it must be refused.
        ASSERT_FALSE(insert_field(changing, band::body, {{0, 2}, {0, 4}}, u"h"));
        put_text(changing, band::body, {{0, each.begin}, {0, each.end}}, each.put, {}, each.edges);
        EXPECT_EQ(tests::shown(changing.of(band::body)), each.expected) << each.begin << ' ' << each.end;
    }
}

// Edits "a" and, on the next page, "bc".
TEST(RichText, OnePageBeginsWhereOneBegan) {
    // When a paragraph is split, the page begins with the first part only. When it is joined to
    // the one before, as in the last case, that one's format counts and the page beginning is
    // gone.
    const struct {
        range where;
        std::u16string_view put;
        std::string expected;
    } cases[] = {
        {{{1, 1}, {1, 1}}, u"\n", "a¶[page]b¶c"},        {{{1, 0}, {1, 0}}, u"\n", "a¶[page]¶bc"},
        {{{1, 0}, {1, 2}}, u"x\ny\nz", "a¶[page]x¶y¶z"}, {{{1, 0}, {1, 2}}, u"x", "a¶[page]x"},
        {{{0, 1}, {0, 1}}, u"\n", "a¶¶[page]bc"},        {{{0, 1}, {1, 0}}, u"", "abc"},
    };
    document changing;
    put_text(changing, band::body, {}, u"a\nbc");
    change_paragraphs(changing, band::body, {{1, 0}, {1, 0}},
                      [](auto& format) { format.begins_page = true; });
    for (const auto& each : cases) {
        put_text(changing, band::body, each.where, each.put);
        EXPECT_EQ(tests::shown(changing.of(band::body)), each.expected);
        // Each case starts from the same text, so one undo has to take back the whole of put_text.
        changing.undo();
    }
    const story copied = copy(changing.of(band::body), {{1, 0}, {1, 2}});
    // The table takes the place of "bc", and the page beginning stays on an empty paragraph before
    // it. Paragraph 2 is then the cell and 3 the empty one after the table, where the copy goes
    // without beginning another page.
    put_story(changing, band::body, {{1, 0}, {1, 2}}, tests::table(1, 1, u"x"));
    EXPECT_EQ(tests::shown(changing.of(band::body)), "a¶[page]¶x||");
    put_story(changing, band::body, {{3, 0}, {3, 0}}, copied);
    EXPECT_EQ(tests::shown(changing.of(band::body)), "a¶[page]¶x||bc");
}

TEST(RichText, FieldsGetTheirDataInAllBandsWithTheirFormat) {
    document letter;
    put_text(letter, band::body, {}, u"Dear Ada,", bold());
    put_text(letter, band::header, {}, u"Ada");
    ASSERT_TRUE(insert_field(letter, band::body, {{0, 5}, {0, 8}}, u"Customer"));
    ASSERT_TRUE(insert_field(letter, band::header, {{0, 0}, {0, 3}}, u"customer"));
    // Both spellings of the name are found, hence 2. The b in the next result shows that the
    // emptied field stays bold, which is why "Bob" is bold later on.
    EXPECT_EQ(change_data(letter, u"CUSTOMER", u""), 2u);
    EXPECT_EQ(tests::shown(letter.of(band::body)), "<b>Dear {Customer:b},");
    // The \r\n becomes a line break within the paragraph, shown as a slash, and data_of gives it
    // back as a single \n.
    EXPECT_EQ(change_data(letter, u"customer", u"Bob\r\nBorough"), 2u);
    EXPECT_EQ(tests::shown(letter.of(band::body)), "<b>Dear {Customer:Bob/Borough},");
    EXPECT_EQ(data_of(letter.all(), *find_field(letter.all(), u"customer")), u"Bob\nBorough");
    // A copy of the contents, so the change for the header alone isn't a step of the letter. The
    // undo below takes back "Bob" in both bands, not "Eve".
    contents printed = letter.all();
    EXPECT_EQ(change_data(printed, u"customer", u"Eve", std::array{band::header}), 1u);
    EXPECT_EQ(tests::shown(printed.of(band::header)), "{customer:Eve}");
    EXPECT_TRUE(letter.undo());
    EXPECT_EQ(tests::shown(letter.of(band::header)), "{customer:}");
}

TEST(RichText, FindsText) {
    document searched;
    put_text(searched, band::body, {}, u"One stone\none St\x2028one ones");
    // The flags after the text are backwards, equal case and whole words. Going backwards from {1,
    // 8} skips the match at {1, 7}, which would end after the start. "st one" matches across the
    // line break, which counts as a blank.
    const struct {
        search what;
        place from;
        std::vector<place> found;
    } cases[] = {
        {{u"one"}, {}, {{0, 0}, {0, 6}, {1, 0}, {1, 7}, {1, 11}}},
        {{u"one", false, true}, {}, {{0, 6}, {1, 0}, {1, 7}, {1, 11}}},
        {{u"one", false, false, true}, {}, {{0, 0}, {1, 0}, {1, 7}}},
        {{u"ONE", true}, {1, 8}, {{1, 0}, {0, 6}, {0, 0}}},
        {{u"one", true, false, true}, {1, 15}, {{1, 7}, {1, 0}, {0, 0}}},
        {{u"st one"}, {}, {{1, 4}}},
        {{u""}, {}, {}},
        {{u"a text that is longer than all of them", true}, {1, 3}, {}},
    };
    for (const auto& each : cases) {
        std::vector<place> found;
        // Goes on from the end of a match, or from its beginning when searching backwards, so that
        // none is found twice.
        for (place from = each.from; const auto next = find(searched.of(band::body), each.what, from);) {
            found.push_back(next->begin);
            from = each.what.backwards ? next->begin : next->end;
        }
        EXPECT_EQ(found, each.found) << found.size();
    }
}

TEST(RichText, PositionsAgreeWithTheText) {
    document counted;
    // The literal is in two parts because the d would otherwise be read as another digit of the
    // escape.
    put_text(counted, band::body, {},
             u"ab\n\nc\x2028"
             u"d");
    const story& all = counted.of(band::body);
    EXPECT_EQ(text_of(all, all_of(all)), u"ab\r\n\r\nc\nd");
    // Paragraph ends count as two and the line break as one: 2 + 2 + 0 + 2 + 3 = 9.
    EXPECT_EQ(position_of(all, end_of(all)), 9u);
    // Position 3 lies between \r and \n and gives the place before the paragraph end. Position 10
    // is past the text and gives its end.
    const place places[] = {{0, 0}, {0, 1}, {0, 2}, {0, 2}, {1, 0}, {1, 0},
                            {2, 0}, {2, 1}, {2, 2}, {2, 3}, {2, 3}};
    for (std::size_t position = 0; position < std::size(places); ++position)
        EXPECT_EQ(place_of(all, position), places[position]) << position;
}

// Deleting a range removes rows that it covers whole, but only the text of others.
TEST(RichText, TablesStayTables) {
    // Paragraph 0 is "a", 1 to 4 are the cells and 5 is "b". From {0, 1} to {3, 1} covers the
    // first row whole and removes it, whereas {1, 0} to {4, 2} stays within the table and only
    // empties its cells.
    const struct {
        range gone;
        std::string expected;
    } cases[] = {
        {{{1, 1}, {2, 1}}, "a¶x|y||xy|xy||b"},
        {{{0, 1}, {2, 1}}, "a¶|y||xy|xy||b"},
        {{{0, 1}, {3, 1}}, "a¶y|xy||b"},
        {{{2, 1}, {5, 1}}, "a¶xy|x||"},
        {{{1, 0}, {4, 2}}, "a¶||||||b"},
        {{{0, 1}, {5, 0}}, "ab"},
        {{{0, 0}, {5, 1}}, ""},
    };
    for (const auto& each : cases) {
        document changing;
        put_text(changing, band::body, {}, u"ab");
        put_story(changing, band::body, {{0, 1}, {0, 1}}, tests::table(2, 2, u"xy"));
        ASSERT_EQ(tests::shown(changing.of(band::body)), "a¶xy|xy||xy|xy||b");
        erase(changing, band::body, each.gone);
        EXPECT_EQ(tests::shown(changing.of(band::body)), each.expected);
    }
}

// Copies a cell and whole rows, and pastes rows into a cell.
TEST(RichText, TablesAreCopiedWithWholeRows) {
    document changing;
    put_story(changing, band::body, {}, tests::table(2, 2, u"xy"));
    const story one_cell = copy(changing.of(band::body), {{1, 0}, {1, 1}});
    // Begins in the second cell and ends in the third, yet copies both rows whole, with the cells
    // outside the range empty.
    const story two_rows = copy(changing.of(band::body), {{1, 1}, {2, 1}});
    EXPECT_EQ(one_cell.front()->row, nullptr);
    put_story(changing, band::body, {{4, 0}, {4, 0}}, two_rows);
    EXPECT_EQ(tests::shown(changing.of(band::body)), "xy|xy||xy|xy|||y||x|||");
    EXPECT_EQ(tests::fault_of(changing.of(band::body)), "");
    // Rows put into a cell become paragraphs rather than a table within a table. The empty first
    // and last cells merge with the x and y around the caret.
    put_story(changing, band::body, {{0, 1}, {0, 1}}, two_rows);
    EXPECT_EQ(tests::shown(changing.of(band::body)), "x¶y¶x¶y|xy||xy|xy|||y||x|||");
}

// Removes the first of three rows that one merged cell covers.
TEST(RichText, CellsStandAloneWithoutThoseAbove) {
    story three = tests::table(3, 1, u"x");
    // With one column, paragraph number and row number are the same. Row and paragraph are copied
    // and the pointer is replaced, so the objects that tests::table made stay unchanged.
    for (std::size_t number : {1, 2}) {
        auto row = std::make_shared<table_row>(*three[number]->row);
        row->cells[0].joins_above = true;
        auto joined = std::make_shared<paragraph>(*three[number]);
        joined->row = row;
        three[number] = joined;
    }
    document changing;
    put_text(changing, band::body, {}, u"ab");
    put_story(changing, band::body, {{0, 1}, {0, 1}}, three);
    // This reference is read again after the erase and the undo, so the test relies on it
    // following the document.
    const story& now = changing.of(band::body);
    const auto joins = [&](std::size_t paragraph) { return now[paragraph]->row->cells[0].joins_above; };
    EXPECT_TRUE(!joins(1) && joins(2) && joins(3));
    erase(changing, band::body, {{0, 0}, {1, 1}});
    // The former second row is now on top and has no cell above to join, while the third still
    // joins it.
    EXPECT_TRUE(!joins(1) && joins(2)) << tests::shown(now);
    changing.undo();
    EXPECT_TRUE(!joins(1) && joins(2) && joins(3));
}

// Moving the caret between the letters ends a step, so "abc" and "xy" are taken back separately.
TEST(RichText, LettersTypedInARowAreOneStep) {
    document typed;
    const auto type = [&](std::u16string_view letter) {
        // Has to live until the caret is moved, so that text and selection belong to the same
        // step.
        const document::step step(typed, gui::text_step::letter);
        const place after = put_text(typed, band::body, typed.selected().range(), letter);
        typed.select({band::body, after, after});
    };
    for (const char16_t* each : {u"a", u"b", u"c"}) type(each);
    typed.select({band::body, {0, 1}, {0, 1}});
    for (const char16_t* each : {u"x", u"y"}) type(each);
    std::vector<std::string> states;
    do states.push_back(tests::shown(typed.of(band::body)));
    while (typed.undo());
    EXPECT_EQ(states, (std::vector<std::string>{"axybc", "abc", ""}));
    EXPECT_TRUE(typed.redo());
    // Redoing "abc" puts the caret where typing had left it, not at {0, 1}, where it was moved
    // afterwards.
    EXPECT_EQ(typed.selected().caret, (place{0, 3}));
}

}  // namespace
