// Documents under random changes, beside a text that is kept letter by letter.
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

struct letter {
    char16_t unit;
    bool bold;
    friend bool operator==(const letter&, const letter&) = default;
};
using letters = std::vector<letter>;  // a paragraph's end is one, too, and never bold

letters letters_of(const story& from) {
    letters all;
    for (const paragraph_pointer& each : from) {
        if (!all.empty() || each != from.front()) all.push_back({u'\n', false});
        for (std::size_t unit = 0; unit < each->text.size(); ++unit)
            all.push_back({each->text[unit], format_of(*each, unit).bold});
    }
    return all;
}

place place_of_letter(const story& in, std::size_t number) {
    for (std::size_t each = 0;; ++each) {
        if (number <= in[each]->text.size()) return {each, number};
        number -= in[each]->text.size() + 1;
    }
}

class RandomChanges : public testing::TestWithParam<unsigned> {
  protected:
    std::size_t below(std::size_t count) {
        return std::uniform_int_distribution<std::size_t>(0, count - 1)(random_);
    }

    std::u16string random_text() {
        std::u16string text;
        for (std::size_t count = below(6); count > 0; --count) text += u"abc \n"[below(5)];
        return text;
    }

    place random_place(const story& in) {
        const std::size_t paragraph = below(in.size());
        return {paragraph, below(in[paragraph]->text.size() + 1)};
    }

    void change_somehow(document& changing) {
        const story& now = changing.of(band::body);
        const place one = random_place(now), other = random_place(now);
        const range where = one < other ? range{one, other} : range{other, one}, caret{one, one};
        const auto edges = below(2) ? at_field::goes_inside : at_field::stays_outside;
        switch (now.size() > 200 ? 0 : below(8)) {
            case 0: erase(changing, band::body, where); break;
            case 1: put_story(changing, band::body, caret, tests::table(2, 3, random_text())); break;
            case 2: put_story(changing, band::body, caret, copy(now, where), edges); break;
            case 3: put_text(changing, band::body, where, random_text(), {}, edges); break;
            case 4:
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
    std::size_t changes_ = 0;  // of fields
};

TEST_P(RandomChanges, AgreeWithPlainText) {
    document changing;
    letters expected;
    for (int step = 0; step < 300; ++step) {
        const story& now = changing.of(band::body);
        const std::size_t one = below(expected.size() + 1), other = below(expected.size() + 1);
        const std::size_t begin = std::min(one, other), end = step % 3 ? begin : std::max(one, other);
        const range where{place_of_letter(now, begin), place_of_letter(now, end)};
        if (below(4) == 0) {
            const range all{place_of_letter(now, std::min(one, other)),
                            place_of_letter(now, std::max(one, other))};
            change_formats(changing, band::body, all, [](text_format& format) { format.bold = true; });
            for (std::size_t each = std::min(one, other); each < std::max(one, other); ++each)
                expected[each].bold = expected[each].unit != u'\n';
        } else {
            const std::u16string text = random_text();
            const bool is_bold = below(2) == 0;
            const place after = put_text(changing, band::body, where, text, bold(is_bold));
            letters put;
            for (const char16_t unit : text) put.push_back({unit, is_bold && unit != u'\n'});
            expected.erase(expected.begin() + begin, expected.begin() + end);
            expected.insert(expected.begin() + begin, put.begin(), put.end());
            ASSERT_EQ(after, place_of_letter(changing.of(band::body), begin + text.size()));
        }
        ASSERT_EQ(letters_of(changing.of(band::body)), expected) << step;
    }
}

// With tables and fields, which a plain text has not.
TEST_P(RandomChanges, CanBeTakenBackAndMadeAgain) {
    document changing;
    std::vector<contents> states{changing.all()};
    const auto note = [&changing](std::vector<contents>& in) {
        if (in.back().stories != changing.all().stories) in.push_back(changing.all());
    };
    for (int step = 0; step < 300; ++step) {
        change_somehow(changing);
        ASSERT_EQ(tests::fault_of(changing.of(band::body)), "") << step;
        note(states);
    }
    std::vector<contents> back{changing.all()}, forth;
    while (changing.undo()) note(back);
    forth.push_back(changing.all());
    while (changing.redo()) note(forth);
    const auto same = [](const contents& a, const contents& b) { return a.stories == b.stories; };
    EXPECT_GT(states.size(), 100u);
    EXPECT_TRUE(std::equal(states.begin(), states.end(), forth.begin(), forth.end(), same));
    EXPECT_TRUE(std::equal(states.rbegin(), states.rend(), back.begin(), back.end(), same));
}
INSTANTIATE_TEST_SUITE_P(RichText, RandomChanges, testing::Range(0u, 20u));

}  // namespace
