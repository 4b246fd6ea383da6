// Keys in a masked field do what they do in a plain text: they type and erase letters, and the mask adds its
// own signs. The stored value is what the user reads.
#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <span>

#include "form.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/typing.h"
#include "shr/textview.h"

namespace {

using namespace gui;
using namespace tests;
using enum mask_kind;

constexpr std::u16string_view all_digits = u"0123456789";

// A user who presses any keys in any order.
class restless_user {
  public:
    explicit restless_user(form& form)
        : edit(form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32})),
          other_(form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 50, 300, 72})) {}

    std::size_t next(std::size_t count) { return random_() % count; }
    char16_t any_of(std::u16string_view letters) { return letters[next(letters.size())]; }

    void set_mask(mask_kind kind, std::u16string_view mask, const char* country = "C") {
        for (const HWND each : {edit, other_})
            edit_mask::set_mask(each, kind, mask, *shr::find_country(country));
        its_mask_ = testing::PrintToString(std::u16string(mask));
    }
    void begin(const char16_t* value) {
        for (const char16_t* const each : {u"1", value}) SetWindowTextW(edit, each);
        SetFocus(edit);
        seen_ = {text_of(edit)};
        way_ = its_mask_;
        press("Home");
    }
    void press(const char* keys) {
        user_.press(keys);
        saw(keys);
    }
    void move() {
        constexpr const char* keys[]{"Home", "End", "Left", "Right", "Shift+Left", "Shift+Right", "Ctrl+A"};
        press(keys[next(std::size(keys))]);
    }
    void type(char16_t letter) {
        user_.type({&letter, 1});
        saw({static_cast<char>(letter)});
    }
    // Types the letter, or sometimes pastes it. Returns whether it was typed.
    bool type_or_paste(char16_t letter) {
        if (next(8)) return type(letter), true;
        put_text_on_clipboard({&letter, 1});
        press("Ctrl+V");
        return false;
    }
    // Undo must show an earlier text, and redo the present one. Returns whether the selection is as before.
    bool undo() {
        const auto before = chosen();
        const std::u16string now = text_of(edit);
        user_.press("Ctrl+Z");
        EXPECT_TRUE(std::ranges::count(seen_, text_of(edit)))
            << way() << testing::PrintToString(text_of(edit));
        user_.press("Ctrl+Y");
        EXPECT_EQ(text_of(edit), now) << way();
        return chosen() == before;
    }

    std::pair<std::size_t, std::size_t> chosen() const {
        const edit::selection found = edit::selected(edit);
        return {found.begin, found.end};
    }
    // Returns the stored value as another field with this mask shows it.
    std::u16string stored() {
        SetWindowTextW(other_, edit_mask::value(edit).c_str());
        return text_of(other_);
    }
    void click() {
        user_.click({edit, {static_cast<int>(next(120)), 10}});
        saw("click");
    }
    // Whether the text has been there before, such as after pasting what was cut.
    bool has_put_back() const { return std::ranges::count(seen_, seen_.back()) > 1; }
    void leave() { SetFocus(other_), saw("leaves"); }
    void come_back() { SetFocus(edit), press("Home"); }
    void note(const std::string& deed) { saw(deed); }
    std::string way() const {
        constexpr std::size_t most = 300;
        return way_.size() > most ? its_mask_ + " ..." + way_.substr(way_.size() - most) : way_;
    }

    const HWND edit;

  private:
    void saw(const std::string& after) {
        seen_.push_back(text_of(edit));
        way_ += ' ' + after + '=' + testing::PrintToString(seen_.back()).substr(1);
    }

    const HWND other_;
    std::mt19937 random_{1};
    user user_;
    std::string its_mask_, way_;
    std::vector<std::u16string> seen_;
};

struct number_form {
    const char16_t* mask;
    std::size_t least = 2, most = 2;  // decimal places
    const char* country = "C";
    char16_t point = u'.';
};

// The number in a mask without its groups and words, such as -1234.50, and the selection in it.
struct plain_number {
    std::u16string text;
    std::size_t from = 0, to = 0;
    number_form its;

    plain_number(const std::u16string& seen, std::pair<std::size_t, std::size_t> chosen,
                 const number_form& its)
        : its(its) {
        for (std::size_t at = 0; at <= seen.size(); ++at) {
            if (at == chosen.first) from = text.size();
            if (at == chosen.second) to = text.size();
            if (at == seen.size()) break;
            const char16_t sign = seen[at] == u'(' ? u'-' : seen[at];
            if (shr::is_digit(sign) || sign == u'-') text += sign;
            if (sign == its.point) text += u'.';
        }
    }
    std::size_t point() const { return std::min(text.find(u'.'), text.size()); }
    std::size_t first() const { return text.starts_with(u'-'); }
    bool has_lone_zero() const { return text[first()] == u'0' && point() == first() + 1; }

    // A point that the mask always shows is kept when decimal places follow.
    void replace(std::u16string_view with) {
        const bool keeps_point = its.least && from <= point() && point() < to && to < text.size();
        text.replace(from, to - from, std::u16string(with) + (keeps_point ? u"." : u""));
        from = to = from + with.size();
    }
    void erase(bool forth) {
        if (forth ? to == text.size() : !from) return;
        (forth ? to : from) += forth ? 1 : -1;
        if (its.least && text[from] == u'.')
            from = to = forth ? to : from;  // the caret only passes the point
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
            to += to == first() && has_lone_zero();  // 0.50 becomes 5.50
            replace({&sign, 1});
        }
        if (from > point()) text.resize(std::max(text.find_last_not_of(u'0') + 1, from));
    }
    // Adds the zeros that the mask always shows, and removes those that change nothing.
    void lay(bool is_typed) {
        const std::size_t begin = first();
        if (!is_typed && point() == begin && text.find_first_not_of(u".0", begin) == text.npos)
            text.resize(begin);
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
    // Returns the number with | for the caret, which is always behind the 0 of 0.50. Last zeros are left out.
    std::u16string with_caret() const {
        std::u16string made = point() == text.size() ? text : text.substr(0, text.find_last_not_of(u'0') + 1);
        const std::size_t caret = from == first() && has_lone_zero() ? from + 1 : from;
        made.resize(std::max(made.size(), caret), u'0');
        return made.insert(caret, 1, u'|');
    }
    double value() const { return std::strtod(std::string(text.begin(), text.end()).c_str(), nullptr); }
};

TEST(MaskKeys, EditNumbersAsPlainTexts) {
    form form;
    restless_user user(form);
    for (const number_form& its :
         {number_form{u"#,##0.00"}, number_form{u"$#,##0.00;($#,##0.00)"}, number_form{u"0.00 kg"},
          number_form{u"#,##0", 0, 0}, number_form{u"0.####", 0, 4}, number_form{u"0.0#%", 1, 2},
          number_form{u"#,##0.00 €", 2, 2, "de_DE", u','}}) {
        user.set_mask(number, its.mask, its.country);
        const auto seen = [&] { return plain_number(text_of(user.edit), user.chosen(), its); };
        for (int turn = 0; turn < 500; ++turn) {
            user.begin(u"");
            std::vector<plain_number> before_letters;  // states before each letter typed in a row
            for (int step = 0; step < 20; ++step) {
                const std::size_t what = user.next(20);
                if (what < 8) user.move(), before_letters.clear();
                if (what == 8 && !user.undo()) user.press("Home"), before_letters.clear();
                if (what < 9) continue;
                const bool erases = what < 14, forth = user.next(2);
                const char16_t letter = user.any_of(its.most ? u"0123456789.-" : u"0123456789-");
                if (!erases && letter == u'-') user.press("Home"), before_letters.clear();
                plain_number expected = seen();
                // Leaves out a 0 in front, which changes nothing, and a second point.
                const bool is_in_front =
                    expected.text.find_first_not_of(u'0', expected.first()) >= expected.from;
                if (!erases &&
                    ((letter == u'0' && is_in_front) || (letter == u'.' && expected.from > expected.point())))
                    continue;
                const auto [from, to] = user.chosen();
                if (erases && forth && from == text_of(user.edit).size()) continue;  // nothing to delete
                if (erases && !forth && from == to && !before_letters.empty()) {
                    expected = before_letters.back();
                    before_letters.pop_back();
                    user.press("Backspace");
                } else if (erases) {
                    from < to ? expected.replace(u"") : expected.erase(forth);
                    user.press(forth ? "Delete" : "Backspace");
                    before_letters.clear();
                } else {
                    plain_number before = expected;
                    if (from < to) before.replace(u""), before.lay(false), before_letters.clear();
                    before_letters.push_back(before);
                    expected.type(letter);
                    if (!shr::is_digit(letter))
                        user.type(letter == u'.' ? its.point : letter);
                    else if (!user.type_or_paste(letter))
                        if (before_letters.clear(); user.has_put_back()) continue;
                }
                expected.lay(!erases && letter != u'-');
                const plain_number now = seen();
                ASSERT_EQ(now.with_caret(), expected.with_caret()) << user.way();
                ASSERT_EQ(plain_number(user.stored(), {}, its).value(), now.value()) << user.way();
                if (user.next(5)) continue;
                user.type(u'x');
                if (text_of(user.edit).find(u'x') == std::u16string::npos) {
                    user.press("Home");
                    before_letters.clear();
                    continue;
                }
                ASSERT_EQ(edit_mask::value(user.edit), u"") << user.way();
                user.press("Backspace");
                ASSERT_EQ(seen().with_caret(), now.with_caret()) << user.way();
            }
        }
    }
}

// The expected text of a mask with places: a letter fills the next place, an erasing key empties one.
struct places {
    std::u16string text;
    std::u16string empty = text;
    std::size_t anchor = 0, caret = 0;

    void put(std::size_t at) { anchor = caret = at; }
    bool is_place(std::size_t at) const { return empty[at] == u'_'; }
    bool is_filled(std::size_t at) const { return is_place(at) && text[at] != u'_'; }
    std::size_t end_of_letters() const {
        std::size_t end = text.size();
        while (end && !is_filled(end - 1)) --end;
        return end;
    }
    std::size_t next_place(std::size_t at) const {
        while (at < text.size() && !is_place(at)) ++at;
        return at;
    }
    bool erase_chosen() {
        const auto [from, to] = std::minmax({anchor, caret});
        put(from);
        for (std::size_t at = from; at < to; ++at) text[at] = empty[at];
        return from < to;
    }
    void type(char16_t letter) {
        erase_chosen();
        const std::size_t at = next_place(caret == text.size() ? end_of_letters() : caret);
        if (at == text.size()) return;
        text[at] = letter;
        put(next_place(at + 1));
    }
    void erase(bool forth) {
        if (erase_chosen()) return;
        std::size_t at = caret;
        if (forth) {
            while (at < text.size() && !is_filled(at)) ++at;
            if (at < text.size()) text[at] = u'_';
        } else {
            while (at && !is_filled(at - 1)) --at;
            if (at) text[at - 1] = u'_', put(at - 1);
        }
    }
    std::u16string seen() const {
        std::u16string made = text.find(u'_') == text.npos ? text : text.substr(0, end_of_letters());
        std::ranges::replace(made, u'_', u' ');
        return made;
    }
};

TEST(MaskKeys, EditTextsPlaceByPlace) {
    form form;
    restless_user user(form);
    for (const auto& [mask, empty, letters] :
         {std::tuple(u"(###) ###-####", u"(___) ___-____", all_digits),
          std::tuple(u"!!-!!!", u"__-___", std::u16string_view(u"abcxyz")),
          std::tuple(u"@@/@@", u"__/__", std::u16string_view(u"ABC123"))}) {
        user.set_mask(text, mask);
        for (int turn = 0; turn < 300; ++turn) {
            user.begin(u"");
            places expected{empty};
            std::vector<places> before_letters;  // states before each letter typed in a row
            for (int step = 0; step < 30; ++step) {
                const std::size_t what = user.next(20);
                if (what < 6) {
                    user.move();
                    before_letters.clear();
                } else if (what == 6) {
                    if (!user.undo()) user.press("Home"), before_letters.clear();
                } else if (what < 11) {
                    const bool forth = what % 2;
                    if (forth && expected.caret == expected.text.size() && expected.anchor == expected.caret)
                        continue;
                    if (forth || expected.anchor != expected.caret) before_letters.clear();
                    if (before_letters.empty())
                        expected.erase(forth);
                    else
                        expected.text = before_letters.back().text, before_letters.pop_back();
                    user.press(forth ? "Delete" : "Backspace");
                } else {
                    if (expected.anchor != expected.caret) before_letters.clear();
                    before_letters.push_back(expected);
                    before_letters.back().erase_chosen();
                    char16_t letter = user.any_of(letters);
                    if (!user.type_or_paste(letter)) before_letters.clear();
                    if (mask[0] == u'!') shr::make_upper({&letter, 1});
                    expected.type(letter);
                }
                ASSERT_EQ(text_of(user.edit), expected.seen()) << user.way();
                std::tie(expected.anchor, expected.caret) = user.chosen();
            }
        }
    }
}

int number_at(std::u16string_view text, std::size_t place) {
    while (place && shr::is_digit(text[place - 1])) --place;
    int found = 0;
    for (; place < text.size() && shr::is_digit(text[place]); ++place)
        found = 10 * found + (text[place] - u'0');
    return found;
}

// Whether each typed number is the one that stands there in `whole`. Years may have two digits.
bool tells(std::u16string_view typed, std::u16string_view whole) {
    for (std::size_t at = 0; at < typed.size(); ++at) {
        if (!shr::is_digit(typed[at])) continue;
        const int read = number_at(typed, at), stored = at < whole.size() ? number_at(whole, at) : -1;
        if (read != stored && (stored < 1900 || read != stored % 100)) return false;
    }
    return true;
}

struct known_mask {
    mask_kind kind;
    const char16_t* mask;
    const char* country = "C";
};
constexpr known_mask masks_of_dates[]{{date, u"dd/mm/yyyy"},
                                      {date, u"yyyy-mm-dd"},
                                      {date, u"dd.mm.yy"},
                                      {time, u"hh:mm"},
                                      {time, u"hh:mm:ss"},
                                      {time, u"h:mm am/pm"},
                                      {datetime, u"dd.mm.yyyy hh:mm"}},
    masks_of_numbers[]{{number, u"#,##0.00"},
                       {number, u"0.0%"},
                       {number, u"0.##"},
                       {number, u"0.00 kg"},
                       {number, u"$#,##0.00;($#,##0.00)"},
                       {number, u"#,##0.00 €", "de_DE"}},
    masks_of_phones[]{{text, u"(###) ###-####"}}, masks_of_goods[]{{text, u"!!-@@@"}},
    masks_of_anything[]{{text, u""}};

// What users write over another text, and letters that they may type by mistake.
struct writing {
    std::span<const known_mask> masks;
    std::u16string_view slips;
    std::vector<std::u16string_view> before, written;
};
const writing writings[]{
    {masks_of_dates,
     u"0123456789/:-x",
     {u"2026-11-27 12:34", u""},
     {u"5/3/2026", u"05/03/2026", u"05032026", u"31/12/26", u"2026-3-5", u"20260305", u"9:05", u"0905",
      u"14:30:20", u"1:20 PM", u"5.3.2026 9:05", u"05.03.2026 14:30"}},
    {masks_of_numbers,
     u"0123456789.,-%$€x ",
     {u"987.65", u""},
     {u"12", u"12.5", u"0.75", u".5", u"1234.50", u"1,234.50", u"1.234,50", u"-7", u"12%", u"12,50 €"}},
    {masks_of_phones,
     u"0123456789()- x",
     {u"9876543210", u""},
     {u"5551234567", u"(555) 123-4567", u"555 123"}},
    {masks_of_goods, u"abc12-x ", {u"zzyyy", u""}, {u"abc12", u"ab-c12"}},
    {masks_of_anything, u"abc12-é ", {u"zz", u""}, {u"abc12"}},
};

// The stored value is the one that the user reads in the field, also after a step to another field, which
// changes no value.
TEST(MaskKeys, StoreTheDateThatPeopleRead) {
    form form;
    restless_user user(form);
    for (const char* const country : {"C", "de_DE", "en_GB", "en_US", "fr_FR", "hu_HU", "sv_SE"})
        for (const auto& [kind, mask] :
             {std::pair(date, u"dd/mm/yyyy"), std::pair(date, u"yyyy-mm-dd"), std::pair(date, u"[shortdate]"),
              std::pair(date, u"dd.mm.yy"), std::pair(time, u"hh:mm"), std::pair(time, u"hh:mm:ss"),
              std::pair(time, u"h:mm am/pm"), std::pair(datetime, u"dd.mm.yyyy hh:mm"),
              std::pair(datetime, u"mm/dd/yyyy h:mm am/pm")}) {
            user.set_mask(kind, mask, country);
            edit_mask::set_steps(user.edit, 1);
            for (int turn = 0; turn < 100; ++turn) {
                user.begin(user.next(2) ? u"" : kind == time ? u"12:34:56" : u"2026-11-27 12:34");
                for (int step = 0; step < 20; ++step) {
                    const std::size_t what = user.next(24);
                    if (what < 6)
                        user.move();
                    else if (what == 6)
                        user.undo();
                    else if (what < 11)
                        user.press(what % 2 ? "Delete" : "Backspace");
                    else if (what == 11)
                        user.press(user.next(2) ? "Up" : "Down");
                    else if (what == 12)
                        user.click();
                    else
                        user.type_or_paste(user.any_of(kind == time ? u"0123456789: " : u"0123456789/.- "));
                    const std::u16string stored = user.stored(), value = edit_mask::value(user.edit);
                    ASSERT_TRUE(value.empty() || tells(text_of(user.edit), stored))
                        << country << user.way() << " is " << testing::PrintToString(stored);
                    if (value.empty() || user.next(5)) continue;
                    user.leave();
                    ASSERT_EQ(edit_mask::value(user.edit), value) << country << user.way();
                    ASSERT_EQ(text_of(user.edit), stored) << country << user.way();
                    user.come_back();
                }
            }
        }
}

// Letters that are typed and erased at once leave no trace, whatever they did in the mask.
TEST(MaskKeys, TakeBackSlips) {
    form form;
    restless_user user(form);
    const auto type_with_slips = [&](std::u16string_view written, std::u16string_view slips) {
        for (const char16_t letter : written) {
            const std::size_t count = user.next(3) ? 0 : 1 + user.next(3);
            for (std::size_t slip = 0; slip < count; ++slip) user.type(user.any_of(slips));
            for (std::size_t slip = 0; slip < count; ++slip) user.press("Backspace");
            user.type(letter);
        }
    };
    for (const auto& [masks, slips, values, texts] : writings)
        for (const known_mask& its : masks) {
            user.set_mask(its.kind, its.mask, its.country);
            for (const std::u16string_view written : texts)
                for (int turn = 0; turn < 60; ++turn) {
                    const auto begin = [&, value = values[turn % values.size()]] {
                        user.begin(its.kind == time && !value.empty() ? u"12:34:56" : value.data());
                        if (turn % 3) user.press("Ctrl+A");
                    };
                    begin();
                    for (const char16_t letter : written) user.type(letter);
                    const std::u16string meant = text_of(user.edit), value = edit_mask::value(user.edit);
                    begin();
                    type_with_slips(written, slips);
                    ASSERT_EQ(text_of(user.edit), meant) << user.way();
                    ASSERT_EQ(edit_mask::value(user.edit), value) << user.way();
                }
        }
}

// When the user marks the whole text and types another one, the field has that one: whatever was done there
// before, and whatever the program does between two letters.
TEST(MaskKeys, WriteAnewOverAnything) {
    form form;
    restless_user user(form);
    const std::function<void()> deeds[]{
        [&] { user.type(u'7'), user.press("Backspace"); },
        [&] { SetWindowTextW(user.edit, text_of(user.edit).c_str()); },
        [&] {
            const std::u16string value = edit_mask::value(user.edit);
            if (!value.empty()) SetWindowTextW(user.edit, value.c_str());
        },
        [&] { SetFocus(form.window), SetFocus(user.edit); },
        [&] { take_typed(); },
    };
    constexpr const char* keys[]{"Home",        "End",        "Left",      "Right",      "Shift+Left",
                                 "Shift+Right", "Ctrl+A",     "Ctrl+Z",    "Ctrl+Y",     "Backspace",
                                 "Delete",      "Ctrl+X",     "Ctrl+V",    "Up",         "Down",
                                 "Ctrl+Left",   "Shift+Home", "Shift+End", "Ctrl+Delete"};
    constexpr const char* countries[]{"C",     "de_CH", "de_DE", "en_GB", "en_IN",
                                      "en_US", "fr_FR", "hu_HU", "sv_SE"};
    for (const auto& [masks, slips, values, texts] : writings)
        for (const known_mask& its : masks) {
            user.set_mask(its.kind, its.mask, countries[user.next(std::size(countries))]);
            if (its.kind != text) edit_mask::set_steps(user.edit, 1);
            for (const std::u16string_view written : texts) {
                const auto write = [&](bool is_disturbed) {
                    user.press("Ctrl+A");
                    for (const char16_t& letter : written) {
                        if (is_disturbed && &letter != written.data() && !user.next(4)) {
                            const std::size_t deed = user.next(std::size(deeds));
                            deeds[deed]();
                            user.note("deed " + std::to_string(deed));
                        }
                        user.type(letter);
                    }
                    user.leave();
                    return std::pair(text_of(user.edit), edit_mask::value(user.edit));
                };
                user.begin(u"");
                const auto meant = write(false);
                for (int turn = 0; turn < 20; ++turn) {
                    user.begin(its.kind == time ? u"12:34:56" : values[0].data());
                    for (std::size_t count = user.next(12); count; --count)
                        if (!user.next(8))
                            user.click();
                        else
                            user.next(2) ? user.type(user.any_of(slips))
                                         : user.press(keys[user.next(std::size(keys))]);
                    EXPECT_EQ(write(turn % 2), meant) << user.way();
                }
            }
        }
}

// A part of the text may be marked and pasted over itself, or cut and pasted again.
TEST(MaskKeys, PutPartsBack) {
    form form;
    restless_user user(form);
    struct {
        std::span<const known_mask> masks;
        const char16_t* value;
    } const all[]{{masks_of_dates, u"2026-12-05 14:30:27"},
                  {masks_of_numbers, u"12345.67"},
                  {masks_of_numbers, u"-0.5"},
                  {masks_of_phones, u"5551234567"},
                  {masks_of_goods, u"ABc12"},
                  {masks_of_anything, u"ab c"}};
    for (const auto& [masks, value] : all)
        for (const known_mask& its : masks) {
            user.set_mask(its.kind, its.mask, its.country);
            user.begin(its.kind == time ? u"14:30:27" : value);
            const std::u16string whole = text_of(user.edit);
            for (std::size_t from = 0; from < whole.size(); ++from)
                for (std::size_t to = from + 1; to <= whole.size(); ++to)
                    for (const char* const taken : {"Ctrl+C", "Ctrl+X"}) {
                        user.begin(its.kind == time ? u"14:30:27" : value);
                        SendMessageW(user.edit, EM_SETSEL, from, static_cast<LPARAM>(to));
                        user.press(taken);
                        user.press("Ctrl+V");
                        EXPECT_EQ(text_of(user.edit), whole) << from << " to " << to << user.way();
                    }
        }
    // A part may also be replaced by another one.
    for (const bool is_typed : {false, true}) {
        user.set_mask(date, u"dd.mm.yyyy");
        user.begin(u"2026-12-05");
        SendMessageW(user.edit, EM_SETSEL, 3, 8);
        put_text_on_clipboard(u"11.20");
        if (is_typed)
            for (const char16_t letter : std::u16string_view(u"11.20")) user.type(letter);
        else
            user.press("Ctrl+V");
        EXPECT_EQ(text_of(user.edit), u"05.11.2026") << is_typed;
    }
}

}  // namespace
