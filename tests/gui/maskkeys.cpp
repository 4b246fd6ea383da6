// Keys in a masked field do what they do in a plain text: they type and erase the signs that people type, and
// the mask lays its own over them. What is stored is what people read.
#include <gtest/gtest.h>

#include <random>

#include "form.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "shr/textview.h"

namespace {

using namespace gui;
using namespace tests;

struct number_mask {
    const char16_t* mask;
    std::size_t least = 2, most = 2;  // places
};

// A number without groups and words, such as -1234.50, and what is selected there.
struct plain_number {
    std::u16string text;
    std::size_t from = 0, to = 0;
    number_mask its;

    plain_number(HWND edit, const number_mask& its) : its(its) {
        const std::u16string seen = text_of(edit);
        const edit::selection chosen = edit::selected(edit);
        for (std::size_t at = 0; at <= seen.size(); ++at) {
            if (at == chosen.begin) from = text.size();
            if (at == chosen.end) to = text.size();
            if (at == seen.size()) break;
            const char16_t sign = seen[at] == u'(' ? u'-' : seen[at];
            if (shr::is_digit(sign) || sign == u'.' || sign == u'-') text += sign;
        }
    }
    std::size_t point() const { return std::min(text.find(u'.'), text.size()); }
    std::size_t first() const { return text.starts_with(u'-'); }
    bool has_lone_zero() const { return text[first()] == u'0' && point() == first() + 1; }

    void replace(std::u16string_view with) {
        const bool keeps_point = its.least && from <= point() && point() < to && to < text.size();
        text.replace(from, to - from, std::u16string(with) + (keeps_point ? u"." : u""));
        from = to = from + with.size();
    }
    void erase(bool forth) {
        if (forth ? to == text.size() : !from) return;
        (forth ? to : from) += forth ? 1 : -1;
        if (its.least && text[from] == u'.')
            from = to = forth ? to : from;  // it stays, and the caret has gone by
        else
            replace(u"");
    }
    void type(char16_t sign) {
        if (sign == u'-') {
            replace(u"");
            first() ? text.erase(0, 1) : text.insert(0, 1, u'-');
            from = to = first();
            return;
        }
        if (from == to) from = to = std::max(from, first());
        if (sign == u'.') {
            replace(u"");
            if (point() == text.size()) text.insert(its.least ? text.size() : from, 1, u'.');
            from = to = point() + 1;
        } else {
            // 0.50 becomes 5.50.
            to += to == first() && has_lone_zero();
            replace({&sign, 1});
        }
        if (from > point()) text.resize(std::max(text.find_last_not_of(u'0') + 1, from));
    }
    void lay(bool is_typed) {
        const std::size_t begin = first();
        if (!is_typed && point() == begin && text.find_first_not_of(u".0", begin) == text.npos) text.resize(begin);
        if (text.size() > begin) {
            if (point() == begin) text.insert(begin, 1, u'0'), ++from;
            for (; is_typed && point() > begin + 1 && text[begin] == u'0'; text.erase(begin, 1))
                from -= from > begin;
            if (its.least && point() == text.size()) text += u'.';
            if (point() < text.size())
                text.resize(point() + 1 + std::clamp(text.size() - point() - 1, its.least, its.most), u'0');
        }
        from = to = std::min(from, text.size());
    }
    // Before or behind the 0 of 0.50 is the same place.
    std::size_t caret() const { return from == first() && has_lone_zero() ? from + 1 : from; }
    double value() const { return std::strtod(std::string(text.begin(), text.end()).c_str(), nullptr); }
    std::u16string without_last_zeros() const {
        return point() == text.size() ? text : text.substr(0, text.find_last_not_of(u'0') + 1);
    }
    bool operator==(const plain_number& other) const {
        return without_last_zeros() == other.without_last_zeros() && caret() == other.caret();
    }
};

// Somebody who presses anything, and what he has seen.
class restless_user {
  public:
    restless_user(form& form) : edit(form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32})) {}

    std::size_t next(std::size_t count) { return random_() % count; }
    char16_t any_of(std::u16string_view letters) { return letters[next(letters.size())]; }
    void begin(const char16_t* value) {
        for (const char16_t* const each : {u"1", value}) SetWindowTextW(edit, each);
        SetFocus(edit);
        way.clear();
        seen = {text_of(edit)};
        press("Home");
    }
    void press(const char* keys) {
        way += std::string(" ") + keys;
        user_.press(keys);
        saw();
    }
    void type(char16_t letter) {
        way += std::string(" ") + static_cast<char>(letter);
        user_.type({&letter, 1});
        saw();
    }
    void paste(const std::u16string& text) {
        put_text_on_clipboard(text);
        way += testing::PrintToString(text);
        press("Ctrl+V");
    }
    // What was there before comes back, and goes again.
    void undo() {
        const std::u16string now = text_of(edit);
        user_.press("Ctrl+Z");
        EXPECT_NE(std::ranges::find(seen, text_of(edit)), seen.end()) << way << testing::PrintToString(text_of(edit));
        user_.press("Ctrl+Y");
        EXPECT_EQ(text_of(edit), now) << way;
    }
    void move() {
        constexpr const char* keys[]{"Home", "End", "Left", "Right", "Shift+Left", "Shift+Right", "Ctrl+A"};
        press(keys[next(std::size(keys))]);
    }
    std::pair<std::size_t, std::size_t> chosen() const {
        const edit::selection found = edit::selected(edit);
        return {found.begin, found.end};
    }

    const HWND edit;
    std::string way;
    std::vector<std::u16string> seen;

  private:
    void saw() {
        seen.push_back(text_of(edit));
        way += "=" + testing::PrintToString(seen.back()).substr(1);
    }
    std::mt19937 random_{1};
    user user_;
};

TEST(MaskKeys, EditNumbersAsPlainTexts) {
    form form;
    restless_user he(form);
    const HWND other = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 50, 300, 62});
    int wrong = 0;
    for (const number_mask& its : {number_mask{u"#,##0.00"}, number_mask{u"$#,##0.00;($#,##0.00)"}, number_mask{u"0.00 kg"}, number_mask{u"#,##0", 0, 0}, number_mask{u"0.####", 0, 4}, number_mask{u"0.0#%", 1, 2}}) {
        for (const HWND each : {he.edit, other}) edit_mask::set_mask(each, mask_kind::number, its.mask);
        for (int turn = 0; turn < 500; ++turn) {
            he.begin(u"");
            for (int step = 0; step < 20; ++step) {
                const std::size_t what = he.next(20);
                if (what < 8) { he.move(); continue; }
                if (what == 8) { he.undo(); continue; }
                const bool erases = what < 13, pastes = what == 13;
                const char16_t letter = he.any_of(its.most && !pastes ? u"0123456789.-" : u"0123456789");
                if (!erases && letter == u'-') he.press("Home");
                plain_number expected(he.edit, its);
                // A 0 in front says nothing, and a second point makes it none.
                const bool is_odd = (letter == u'0' && expected.from <= expected.first()) || (letter == u'.' && expected.from > expected.point());
                if (!erases && is_odd) continue;
                if (erases) {
                    const bool forth = he.next(2);
                    const auto [from, to] = he.chosen();
                    he.press(forth ? "Delete" : "Backspace");
                    from < to ? expected.replace(u"") : expected.erase(forth);
                } else {
                    expected.type(letter);
                    pastes ? he.paste({letter}) : he.type(letter);
                }
                expected.lay(!erases && letter != u'-');
                const std::u16string value = edit_mask::value(he.edit);
                SetWindowTextW(other, value.c_str());
                const plain_number got(he.edit, its), stored(other, its);
                if (!(got == expected)) {
                    if (wrong++ < 25) ADD_FAILURE() << he.way.substr(he.way.size() - std::min<std::size_t>(he.way.size(), 160)) << "\n expected " << testing::PrintToString(expected.text) << expected.from << " got " << got.from;
                    break;
                }
                if (got.value() != stored.value()) {
                    if (wrong++ < 25) ADD_FAILURE() << he.way.substr(he.way.size() - std::min<std::size_t>(he.way.size(), 160)) << "\n stored " << testing::PrintToString(stored.text);
                    break;
                }
                const auto [from, to] = he.chosen();
                if (he.next(5) || from < to) continue;
                he.type(u'x');
                if (text_of(he.edit).find(u'x') == value.npos) {
                    he.press("Home");
                    continue;
                }
                const std::u16string raw = edit_mask::value(he.edit);
                he.press("Backspace");
                const plain_number back(he.edit, its);
                if (!(got == back) || !raw.empty()) {
                    if (wrong++ < 25) ADD_FAILURE() << he.way.substr(he.way.size() - std::min<std::size_t>(he.way.size(), 160)) << "\n slip " << testing::PrintToString(raw) << got.from << back.from;
                    break;
                }
            }
        }
    }
    std::cout << wrong << " wrong\n";
}


// The number of the field that has this place.
int number_at(std::u16string_view text, std::size_t place) {
    while (place && shr::is_digit(text[place - 1])) --place;
    int number = 0;
    for (; place < text.size() && shr::is_digit(text[place]); ++place) number = 10 * number + (text[place] - u'0');
    return number;
}

// A year may be short.
bool shows(std::u16string_view whole, std::u16string_view typed) {
    for (std::size_t at = 0; at < typed.size(); ++at) {
        if (!shr::is_digit(typed[at])) continue;
        const int read = number_at(typed, at), stored = at < whole.size() ? number_at(whole, at) : -1;
        if (read != stored && (stored < 1900 || read != stored % 100)) return false;
    }
    return true;
}

TEST(MaskKeys, StoreTheDateThatPeopleRead) {
    form form;
    restless_user he(form);
    const HWND other = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 50, 300, 62});
    using enum mask_kind;
    int wrong = 0, values = 0;
    for (const auto& [kind, mask] : {std::pair(date, u"dd/mm/yyyy"), std::pair(date, u"yyyy-mm-dd"), std::pair(time, u"hh:mm"), std::pair(time, u"hh:mm:ss"), std::pair(datetime, u"dd.mm.yyyy hh:mm")}) {
        for (const HWND each : {he.edit, other}) edit_mask::set_mask(each, kind, mask);
        for (int turn = 0; turn < 500; ++turn) {
            he.begin(he.next(2) ? u"" : kind == time ? u"12:34:56" : u"2026-11-27 12:34");
            for (int step = 0; step < 20; ++step) {
                const std::size_t what = he.next(20);
                if (what < 6) he.move();
                else if (what == 6) he.undo();
                else if (what < 9) he.press("Delete");
                else if (what < 11) he.press("Backspace");
                else if (what == 11) he.paste(std::u16string(1 + he.next(2), he.any_of(u"012")));
                else he.type(he.any_of(kind == time ? u"0123456789:" : u"0123456789/"));
                const std::u16string value = edit_mask::value(he.edit);
                if (value.empty()) continue;
                ++values;
                SetWindowTextW(other, value.c_str());
                const bool same = shows(text_of(other), text_of(he.edit));
                if (!same && wrong++ < 25) ADD_FAILURE() << testing::PrintToString(mask) << he.way.substr(he.way.size() - std::min<std::size_t>(he.way.size(), 200)) << "\n stored " << testing::PrintToString(value);
                if (!same) break;
            }
        }
    }
    std::cout << wrong << " wrong of " << values << "\n";
}

TEST(MaskKeys, TakeBackSlipsInDates) {
    form form;
    restless_user he(form);
    using enum mask_kind;
    int wrong = 0, count = 0;
    for (const auto& [kind, mask] : {std::pair(date, u"dd/mm/yyyy"), std::pair(date, u"yyyy-mm-dd"), std::pair(date, u"dd.mm.yy"), std::pair(time, u"hh:mm"), std::pair(time, u"hh:mm:ss"), std::pair(datetime, u"dd.mm.yyyy hh:mm"), std::pair(time, u"h:mm am/pm")}) {
        edit_mask::set_mask(he.edit, kind, mask);
        for (const char16_t* const text : {u"5/3/2026", u"05/03/2026", u"05032026", u"31/12/26", u"2026-3-5", u"20260305", u"12/11/2026", u"9:05", u"0905", u"14:30", u"14:30:20", u"5.3.2026 9:05", u"05.03.2026 14:30", u"1:20 PM"})
            for (int turn = 0; turn < 60; ++turn) {
                he.begin(turn % 2 ? u"" : kind == time ? u"12:34:56" : u"2026-11-27 12:34");
                he.press("Ctrl+A");
                for (const char16_t* each = text; *each; ++each) he.type(*each);
                const std::u16string meant = edit_mask::value(he.edit);
                if (meant.empty()) continue;
                he.begin(turn % 2 ? u"" : kind == time ? u"12:34:56" : u"2026-11-27 12:34");
                he.press("Ctrl+A");
                for (const char16_t* each = text; *each; ++each) {
                    if (!he.next(3)) {
                        he.type(he.any_of(u"0123456789/:-x"));
                        he.press("Backspace");
                    }
                    he.type(*each);
                }
                ++count;
                if (edit_mask::value(he.edit) != meant && wrong++ < 25)
                    ADD_FAILURE() << testing::PrintToString(mask) << testing::PrintToString(text) << he.way << "\n stored " << testing::PrintToString(edit_mask::value(he.edit)) << " meant " << testing::PrintToString(meant);
            }
    }
    std::cout << wrong << " wrong of " << count << "\n";
}

}  // namespace
