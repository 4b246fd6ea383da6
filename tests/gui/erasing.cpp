// Erasing in a mask removes what the user erases and nothing else, and what is typed next stands there.
#include <gtest/gtest.h>

#include <random>

#include "form.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "shr/textview.h"

namespace {

using namespace gui;
using namespace tests;

// Serves both as the digits to pick from at random and as the set that finds the next digit in a
// text.
constexpr std::u16string_view all_digits = u"0123456789";

// Works on one masked field. Each turn picks a target text that the mask accepts, erases the
// digits in which it may differ, types the new ones, and expects the target. The target is tried
// in the field itself first, so the field judges which targets are possible.
class eraser {
  public:
    explicit eraser(form& form) : edit_(form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32})) {}

    HWND edit() const { return edit_; }
    std::size_t next(std::size_t count) { return random_() % count; }

    // Erases some digits beside each other, and types others in their place.
    void change_some(const std::u16string& value, bool is_number) {
        SetWindowTextW(edit_, value.c_str());
        const std::u16string before = text_of(edit_);
        std::u16string after;
        std::size_t first = 0, count = 0;
        // Draws again until at least one digit is chosen, the mask holds a whole value, and the
        // field shows the target just as it was set. A month of 19, for example, can't be a target
        // if the field alters it or gives no value for it.
        do {
            after = before;
            first = next(before.size());
            count = 0;
            // In a number the run of digits stops at the point when it starts before it, so whole
            // digits and decimals are not erased together. From place 2 of "1,234.56" only 2, 3
            // and 4 can be taken. Behind the point, find gives npos and the run may reach the end.
            const std::size_t most = 1 + next(6), point = is_number ? before.find(u'.', first) : before.npos;
            for (std::size_t at = first; at < std::min(point, before.size()) && count < most; ++at)
                if (shr::is_digit(before[at])) after[at] = all_digits[next(10)], ++count;
            SetWindowTextW(edit_, after.c_str());
        } while (!count || !is_meant(edit_mask::value(edit_)) || text_of(edit_) != after ||
                 (is_number && leaves_a_zero(before, first, count)));

        // The field still holds the target from the trial, so the first value is set again before
        // anything is erased.
        SetWindowTextW(edit_, value.c_str());
        SetFocus(edit_);
        const std::string way = erase(before, first, count);
        std::u16string typed;
        // Collects the new digits without the fixed signs, as a user would type them. The loop
        // above has counted that many digits from here on, so it can't run past the end.
        for (std::size_t at = before.find_first_of(all_digits, first); typed.size() < count; ++at)
            if (shr::is_digit(after[at])) typed += after[at];
        // Numbers are left out because erasing can take zeros along: 1,000,000.00 without its 1
        // becomes 0.00, which is far more than one digit less.
        if (!is_number) {
            EXPECT_EQ(digits_in(text_of(edit_)), digits_in(before) - count) << way;
        }
        user_.type(typed);
        EXPECT_EQ(text_of(edit_), after) << testing::PrintToString(before) << way << " at " << first;
    }

  private:
    // Whether the value is whole. A date with a year such as 7412 may have been typed only in part.
    static bool is_meant(std::u16string_view value) {
        // Only the form yyyy-mm-dd has its first hyphen at place 4, so other kinds just need a
        // value. The dates are compared as text: "1951-01-01" is greater than "1951", and
        // "2049-01-01" is not less than "2049", which leaves the years 1951 to 2048.
        return !value.empty() && (value.find(u'-') != 4 || (value > u"1951" && value < u"2049"));
    }
    // Whether a single 0 is left before the point, which the next digit replaces like the mask's own.
    static bool leaves_a_zero(std::u16string_view text, std::size_t first, std::size_t count) {
        // Gathers the whole digits that survive. For "10.50" with first 0 and count 1, the 1 is
        // used up by count and the 0 is left, so such a choice is drawn again.
        std::u16string left;
        for (std::size_t at = 0; at < text.find(u'.'); ++at) {
            if (!shr::is_digit(text[at])) continue;
            if (at >= first && count)
                --count;
            else
                left += text[at];
        }
        return left == u"0";
    }
    static std::size_t digits_in(std::u16string_view text) {
        return static_cast<std::size_t>(
            std::ranges::count_if(text, [](char16_t each) { return shr::is_digit(each); }));
    }
    std::string erase(const std::u16string& text, std::size_t first, std::size_t count) {
        std::size_t end = first;
        // Moves end behind the last digit to erase and steps over signs without counting them. In
        // "12/03/2026" with first 1 and count 3 it passes 2, the slash, 0 and 3, and stops at 5.
        // The text must have count digits from first on.
        for (std::size_t left = count; left; ++end) left -= shr::is_digit(text[end]);
        const auto select = [this](std::size_t from, std::size_t to) {
            SendMessageW(edit_, EM_SETSEL, from, static_cast<LPARAM>(to));
        };
        const char* const key = next(2) ? "Delete" : "Backspace";
        if (next(2)) {
            // The same range is chosen from either side, as a user may drag in both directions.
            // One key press must then erase all of it.
            next(2) ? select(first, end) : select(end, first);
            user_.press(key);
            return std::string(" chosen, ") + key;
        }
        // Delete works forwards from the first digit and Backspace backwards from the end. There
        // is one press for each digit, so a fixed sign in between must not use up a press.
        const std::size_t caret = key[0] == 'D' ? first : end;
        select(caret, caret);
        while (count--) user_.press(key);
        return std::string(" by ") + key;
    }

    // The fixed seed makes each run draw the same cases, so a failure can be repeated.
    std::mt19937 random_{1};
    user user_;
    HWND edit_;
};

TEST(Erasing, MakesRoomForWhatIsTypedThere) {
    form form;
    eraser eraser(form);
    // Gives two digits for a number from least up to, but not including, end: two(1, 13) gives 01
    // to 12.
    const auto two = [&](std::size_t least, std::size_t end) {
        const auto number = static_cast<int>(least + eraser.next(end - least));
        return (number < 10 ? u"0" : u"") + shr::digits(number);
    };
    const auto some = [&](mask_kind kind) {
        // Days stop at 28, so each month has them, and the years 2010 to 2048 lie within what
        // is_meant accepts.
        const std::u16string day = u"20" + two(10, 49) + u'-' + two(1, 13) + u'-' + two(1, 29),
                             time = two(0, 24) + u':' + two(0, 60) + u':' + two(0, 60);
        // Ten digits without a leading zero fill all places of the telephone mask. For numbers,
        // zero to seven of them are cut off in front, which leaves three to ten before the point.
        const auto any = static_cast<int>(1'000'000'000 + eraser.next(1'000'000'000));
        return kind == mask_kind::date       ? day
               : kind == mask_kind::time     ? time
               : kind == mask_kind::datetime ? day + u' ' + time
               : kind == mask_kind::text     ? shr::digits(any)
                                             : shr::digits(any).substr(eraser.next(8)) + u'.' + two(0, 100);
    };
    const std::pair<mask_kind, const char16_t*> masks[]{
        {mask_kind::date, u"dd/mm/yyyy"},     {mask_kind::date, u"mm/dd/yyyy"},
        {mask_kind::date, u"yyyy-mm-dd"},     {mask_kind::date, u"dd.mm.yy"},
        {mask_kind::time, u"hh:mm"},          {mask_kind::time, u"hh:mm:ss"},
        {mask_kind::text, u"(###) ###-####"}, {mask_kind::datetime, u"dd.mm.yyyy hh:mm"},
        {mask_kind::number, u"#,##0.00"},     {mask_kind::number, u"$0.00"}};
    for (const auto& [kind, mask] : masks) {
        SCOPED_TRACE(testing::PrintToString(mask));
        edit_mask::set_mask(eraser.edit(), kind, mask);
        for (int turn = 0; turn < 300; ++turn) eraser.change_some(some(kind), kind == mask_kind::number);
    }
}

// Erases beside the fixed signs and the empty places of masks.
TEST(Erasing, TakesNothingElse) {
    form form;
    user user;
    // The second field is there to take the focus from the first.
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32}),
               next = form.add(u"edit", 0, u"", {10, 40, 300, 62});
    using enum mask_kind;
    // For each row, first is typed at the start of the value, then the keys are pressed, then
    // typed is typed. The text in seen is what the field shows after the focus has left it.
    const struct {
        mask_kind kind;
        const char16_t *mask, *value, *first;
        const char* keys;
        const char16_t *typed, *seen;
    } rows[]{
        {text, u"(###) ###-####", u"5551234567", u"", "Delete Delete Delete", u"777", u"(777) 123-4567"},
        {text, u"(###) ###-####", u"5551234567", u"", "Shift+Right Delete", u"", u"(555) 123-4567"},
        {text, u"(###) ###-####", u"555", u"", "End", u"12", u"(555) 12"},
        {date, u"dd/mm/yyyy", u"2026-01-03", u"", "Delete Delete", u"15", u"15/01/2026"},
        {date, u"dd/mm/yyyy", u"2026-01-13", u"", "Delete", u"", u"03/01/2026"},
        {date, u"dd/mm/yyyy", u"2026-01-13", u"", "Delete", u"2", u"23/01/2026"},
        {date, u"dd/mm/yyyy", u"2026-01-13", u"", "Delete", u"5/3/27", u"05/03/2027"},
        {date, u"yyyy-mm-dd", u"2020-10-05", u"", "End Left Left Ctrl+Shift+Home Delete", u"201208",
         u"2012-08-05"},
        {date, u"dd/mm/yyyy", u"2026-01-03", u"1O", "", u"", u"1O/01/2026"},
        {date, u"dd/mm/yyyy", u"2026-01-03", u"1O", "Backspace", u"2", u"12/01/2026"},
        {date, u"dd/mm/yyyy", u"", u"1/3/20266", "", u"", u"1/3/20266"},
        {date, u"dd/mm/yyyy", u"", u"1/3/20266", "Backspace", u"", u"01/03/2026"},
        {number, u"#,##0.00", u"1000", u"", "Delete", u"2", u"2,000.00"},
        {number, u"#,##0.00", u"1000000", u"", "Delete", u"", u"0.00"},
        {number, u"#,##0.00", u"1234", u"", "Right Shift+Right Delete", u"", u"1,234.00"},
        {number, u"#,##0.00", u"10", u"", "Right", u"2", u"120.00"},
        {number, u"#,##0.00", u"12.40", u"", "End Backspace", u"5", u"12.45"},
    };
    for (const auto& [kind, mask, value, first, keys, typed, seen] : rows) {
        edit_mask::set_mask(edit, kind, mask);
        SetWindowTextW(edit, value);
        SetFocus(edit);
        // The keys of the rows count from the start of the text, so the caret must not stay where
        // the last row left it.
        SendMessageW(edit, EM_SETSEL, 0, 0);
        user.type(first);
        user.press(keys);
        user.type(typed);
        // The text is read only after the focus has moved on, so the rows give its finished form,
        // such as 05/03/2027 for a typed 5/3/27.
        SetFocus(next);
        EXPECT_EQ(text_of(edit), seen) << keys << testing::PrintToString(typed);
    }
}

}  // namespace
