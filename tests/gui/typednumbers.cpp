// A typed or pasted number is stored as the number that the user means, in each country and mask, or stays
// visible as a wrong one.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "form.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace {

using namespace gui;
using namespace tests;

// Keeps the digits as text, so that the expected values come from no arithmetic and no rounding.
// The two parts stay apart until a test asks for a way to write them.
struct some_number {
    bool negative = false;
    std::u16string whole, places;

    // This is the form that edit_mask::value() is compared with. Zeros at the end of the places
    // go, and the point goes with the last of them: 12 and 50 give 12.5, while 12 and 00 give 12.
    std::u16string plain() const {
        std::u16string rest = places;
        while (rest.ends_with(u'0')) rest.pop_back();
        return (negative ? u"-" : u"") + whole + (rest.empty() ? u"" : u".") + rest;
    }
    std::u16string with(std::u16string_view group, char16_t point) const {
        std::u16string text = whole;
        // Goes from the right end to the left, so an insertion never moves a place that is still
        // to come. With 1234567 the group sign is put in at 4 and then at 1, which gives
        // 1,234,567. Numbers of up to three digits get none.
        for (std::size_t at = text.size(); at > 3;) text.insert(at -= 3, group);
        // Unlike plain(), this keeps zeros at the end of the places, as people write 12.50.
        return (negative ? u"-" : u"") + text + (places.empty() ? u"" : std::u16string(1, point)) + places;
    }
};

class numbers {
  public:
    some_number any() {
        // The sign is drawn before the first digit, since a braced list is evaluated from left to
        // right. One number in four is negative, and up to six digits may follow the first one.
        some_number made{!next(4), shr::digits(1 + next(9)), {}};
        for (int digits = next(7); digits; --digits) made.whole += static_cast<char16_t>(u'0' + next(10));
        if (!next(5)) made.whole = u"0";
        for (int digits = next(4); digits; --digits) made.places += static_cast<char16_t>(u'0' + next(10));
        // A zero has no sign in plain values. Without this line a drawn -0.00 would make the tests
        // expect -0.
        if (made.plain() == u"-0") made.negative = false;
        return made;
    }

  private:
    // The count has to be above 0; the result lies between 0 and count - 1.
    int next(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

    // The seed is fixed, and each test makes its own object, so a test gets the same numbers in
    // each run and a failure can be repeated.
    std::mt19937 random_{1};
};

// How people of a country write numbers. The tests take the point and one of the group signs from
// here, and the flag tells where a point may also stand between groups.
struct habit {
    const char* country;
    char16_t point;
    const char16_t* groups[3];  // signs between groups; "" for none
    bool has_points_in_groups = false;
};
constexpr habit habits[]{{"C", u'.', {u"", u",", u","}},           {"en_GB", u'.', {u"", u",", u" "}},
                         {"de_DE", u',', {u"", u".", u" "}, true}, {"de_AT", u',', {u"", u".", u" "}, true},
                         {"fr_FR", u',', {u"", u" ", u"\u202F"}},  {"sv_SE", u',', {u"", u" ", u"\u00A0"}},
                         {"de_CH", u'.', {u"", u"'", u"’"}}};

// Returns the number that columns of Gridlets, and functions such as Dec, read from a text.
std::u16string value_elsewhere(const std::u16string& text, const shr::country& there, shr::written by) {
    // The text first becomes a plain one by the rules of the country and of its writer; only then
    // is it read as a decimal number. A text that can't be read gives an empty result, which no
    // expected number equals.
    const std::u16string plain = shr::number_as_plain(text, there, by);
    shr_dec number;
    std::array<char16_t, shr_dec_text_size> usual;
    if (!shr_dec_from_string(&number, plain.c_str())) return {};
    std::u16string made(usual.data(), shr_dec_to_string(usual.data(), &number));
    // Zeros are cut only behind a point, so 1200 stays as it is. 12.50 becomes 12.5, and 12.00
    // loses both zeros and then its point, where the loop returns.
    while (made.find(u'.') != made.npos && (made.back() == u'0' || made.back() == u'.'))
        if (made.back() == u'.')
            return made.pop_back(), made;
        else
            made.pop_back();
    return made;
}

// Writes each random number with each group sign and point of the country, types it and pastes it,
// and asks for the same value three times: in the field while it has the focus, in the field when
// it has lost it, and from the functions that read numbers elsewhere.
TEST(TypedNumbers, AreThoseThatPeopleMean) {
    form form;
    user user;
    numbers random;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    for (const habit& its : habits) {
        const shr::country& by = *shr::find_country(its.country);
        for (const char16_t* const mask : {u"#,##0.000", u"", u"0.###", u"$#,##0.000;($#,##0.000)"}) {
            edit_mask::set_mask(edit, mask_kind::number, mask, by);
            SCOPED_TRACE(its.country + (" in " + testing::PrintToString(mask)));
            for (int turn = 0; turn < 20; ++turn) {
                const some_number meant = random.any();
                for (const char16_t* const group : its.groups)
                    for (const char16_t point : {its.point, u'.'}) {
                        // Where the country has a comma, a point is tried for the decimal places
                        // too, as many people type it. That is done only without group signs.
                        std::u16string text = meant.with(group, point);
                        if (point != its.point && *group) continue;  // people don't write 1.234.5
                        some_number read = meant;
                        // In Germany and Austria 5.125 is 5125: three digits follow the point and
                        // one to three stand before it. 0.125 stays a fraction because no group
                        // follows a lone 0, and 1234.125 stays one because four digits before the
                        // point can't be a first group.
                        const bool is_group = its.has_points_in_groups && point == u'.' &&
                                              meant.places.size() == 3 && meant.whole.size() < 4 &&
                                              meant.whole != u"0";
                        // The digits behind the point move to the whole part, so 5 and 125 are
                        // expected as 5125 without places.
                        if (is_group) read = {meant.negative, meant.whole + meant.places, {}};
                        for (const bool is_pasted : {false, true}) {
                            // The field begins with another number that is then selected, so each
                            // text replaces a whole value, as it does for somebody who corrects a
                            // field.
                            SetWindowTextW(edit, u"7.5");
                            SetFocus(edit);
                            user.press("Ctrl+A");
                            if (is_pasted)
                                put_text_on_clipboard(text), user.press("Ctrl+V");
                            else
                                user.type(text);
                            EXPECT_EQ(edit_mask::value(edit), read.plain()) << testing::PrintToString(text);
                            SetFocus(form.window);
                            // Asked once more without the focus, since leaving the field must not
                            // change the number that was read while typing.
                            EXPECT_EQ(edit_mask::value(edit), read.plain()) << testing::PrintToString(text);
                            EXPECT_EQ(value_elsewhere(text, by, shr::written::by_user), read.plain())
                                << testing::PrintToString(text);
                            // In texts of programs a single point always begins the decimal places.
                            const bool has_point_alone = its.has_points_in_groups &&
                                                         std::ranges::count(text, u'.') == 1 &&
                                                         text.find(u',') == text.npos;
                            // A German 1234 written as 1.234 is 1234 from a user but 1.234 from a
                            // program. With a comma or a second point in the text both readings
                            // agree on the number that was meant.
                            EXPECT_EQ(value_elsewhere(text, by, shr::written::by_programs),
                                      has_point_alone ? value_elsewhere(text, shr::plain_country,
                                                                        shr::written::by_programs)
                                                      : meant.plain())
                                << testing::PrintToString(text);
                        }
                    }
            }
        }
    }
}

// A negative number can be copied to another field, and from programs that write its sign in other ways.
TEST(TypedNumbers, KeepTheirSignsWhenTheyAreCopied) {
    // Copies the shown text, with its currency, unit, parentheses or minus at the end, from one
    // field to another of the same mask. The second field has to find the sign again in whatever
    // form the mask gave it.
    form form;
    user user;
    const HWND from = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    const HWND to = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 50, 300, 32});
    for (const habit& its : habits)
        for (const char16_t* const mask : {u"#,##0.00", u"$#,##0.00", u"#,##0.00 €;(#,##0.00 €)",
                                           u"$#,##0.00;($#,##0.00)", u"0.00 kg;0.00- kg"}) {
            const shr::country& by = *shr::find_country(its.country);
            for (const HWND each : {from, to}) edit_mask::set_mask(each, mask_kind::number, mask, by);
            for (const char16_t* const value : {u"-1234.5", u"1234.5"}) {
                SetWindowTextW(from, value);
                SetFocus(from);
                user.press("Ctrl+A Ctrl+C");
                SetFocus(to);
                // Selecting all first makes the pasted text replace the value of the turn before.
                user.press("Ctrl+A Ctrl+V");
                EXPECT_EQ(edit_mask::value(to), value)
                    << testing::PrintToString(text_of(from)) << " in " << its.country;
            }
        }
    // The second field still has the focus and the last mask and country of the loop above. Its
    // point is the Swiss one, so 12.50 can be read here, and the signs to be understood are ones
    // that this mask doesn't write itself.
    for (const char16_t* const written : {u"(12.50)", u"-$12.50", u"($12.50)", u"\u221212.50", u"12.50-"}) {
        put_text_on_clipboard(written);
        user.press("Ctrl+A Ctrl+V");
        EXPECT_EQ(edit_mask::value(to), u"-12.5") << testing::PrintToString(written);
    }
    // Here the parentheses are typed, so the field has to bear an opening one before there is any
    // number behind it.
    edit_mask::set_mask(to, mask_kind::number, u"0.00;(0.00)", *shr::find_country("C"));
    user.press("Ctrl+A Delete");
    user.type(u"(12.5)");
    EXPECT_EQ(edit_mask::value(to), u"-12.5");
}

// The program may set the mask, the text or the focus between two letters.
TEST(TypedNumbers, GoOnAfterWhatAProgramDoes) {
    form form, other;
    user user;
    numbers random;
    const shr::country& german = *shr::find_country("de_DE");
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    // Each deed is done after every single letter, also when the text is only a minus or ends with
    // the comma. None of them may move the caret, drop a letter or fix the meaning of an
    // unfinished text.
    const std::function<void()> deeds[]{
        [&] { edit_mask::set_mask(edit, mask_kind::number, u"#,##0.000", german); },
        [&] { edit_mask::set_steps(edit, 1); },
        [&] { SetWindowTextW(edit, text_of(edit).c_str()); },
        [&] {
            const std::u16string value = edit_mask::value(edit);
            // An empty value is not written back, as that would wipe out what has been typed so
            // far.
            if (!value.empty()) SetWindowTextW(edit, value.c_str());
        },
        [&] { SetFocus(other.window), SetFocus(edit); },
    };
    for (const auto& deed : deeds)
        for (int turn = 0; turn < 10; ++turn) {
            const some_number meant = random.any();
            // Odd turns have points between the groups. While 1.234,5 is being typed, the field
            // passes through 1.2 and 1.23, which must not be settled as fractions by the deed.
            const std::u16string text = meant.with(turn % 2 ? u"." : u"", u',');
            // Each turn begins from the same mask and text, whatever the deed did in the turn
            // before.
            edit_mask::set_mask(edit, mask_kind::number, u"#,##0.000", german);
            SetWindowTextW(edit, u"7.5");
            SetFocus(edit);
            user.press("Ctrl+A");
            for (const char16_t letter : text) {
                user.type({&letter, 1});
                deed();
            }
            EXPECT_EQ(edit_mask::value(edit), meant.plain())
                << testing::PrintToString(text) << " and deed " << &deed - deeds;
        }
    SetWindowTextW(edit, u"7.5");
    user.press("Ctrl+A Space");
    EXPECT_EQ(edit_mask::value(edit), u"7.5") << "a blank is no number";
    SetWindowTextW(edit, u"");
    user.type(u"12");
    // The new mask comes when 12 is already there. The caret has to stay behind it, or 34,56 would
    // not make 1234,56.
    edit_mask::set_mask(edit, mask_kind::number, u"0.00", german);
    user.type(u"34,56");
    EXPECT_EQ(edit_mask::value(edit), u"1234.56") << "the mask is another one now";
}

TEST(TypedNumbers, HaveTheSignOfTheNumberPad) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    edit_mask::set_mask(edit, mask_kind::number, u"#,##0.000", *shr::find_country("de_DE"));
    SetFocus(edit);
    // The key of the number pad means the decimal point whatever the country writes, so 1 and 250
    // make 1.25. The same digits with a typed point are 1250 in Germany, as the second half shows.
    user.press("1 NumPoint 2 5 0");
    EXPECT_EQ(edit_mask::value(edit), u"1.25");
    user.press("Ctrl+A");
    user.type(u"1.250");
    EXPECT_EQ(edit_mask::value(edit), u"1250");
}

// A text with a letter or a wrong sign in it is no number, and stays visible.
TEST(TypedNumbers, AreNoOthersWithSlips) {
    form form;
    user user;
    numbers random;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    for (const habit& its : habits) {
        const shr::country& by = *shr::find_country(its.country);
        for (const char16_t* const mask : {u"#,##0.000", u"", u"$#,##0.000;($#,##0.000)", u"0.000 kg"}) {
            edit_mask::set_mask(edit, mask_kind::number, mask, by);
            for (int turn = 0; turn < 8; ++turn) {
                // Without group signs the only signs in the text are digits, the point and perhaps
                // a minus, so each slip below spoils exactly one of them or adds letters.
                const std::u16string text = random.any().with(u"", its.point);
                std::vector<std::u16string> slips{text + u" Mio", text + u"M", u"x" + text};
                // Starts behind a minus, which stays right. Each other place is spoilt in three
                // ways: 1.5 gives nine such texts, among them l.5, 1;5 and 1.O, besides the three
                // with added letters.
                for (std::size_t at = text[0] == u'-'; at < text.size(); ++at)
                    for (const char16_t each : std::u16string_view(text[at] == its.point ? u";?m" : u"loO"))
                        slips.emplace_back(text).at(at) = each;
                for (const std::u16string& each : slips)
                    for (const bool is_pasted : {false, true}) {
                        SetWindowTextW(edit, u"7.5");
                        SetFocus(edit);
                        user.press("Ctrl+A");
                        if (is_pasted)
                            put_text_on_clipboard(each), user.press("Ctrl+V");
                        else
                            user.type(each);
                        SetFocus(form.window);
                        const std::u16string seen = text_of(edit), value = edit_mask::value(edit);
                        // A 5 that became l has no digit left, and nothing is asked of such a
                        // text.
                        if (each.find_first_of(u"0123456789") == each.npos) continue;  // no digits
                        EXPECT_EQ(value, u"") << its.country << testing::PrintToString(each) << " in "
                                              << testing::PrintToString(mask) << (is_pasted ? " pasted" : "");
                        // The minus is left out of the search because a mask with parentheses may
                        // show it in another way. The rest has to be there letter for letter, so
                        // that the slip can be seen.
                        EXPECT_NE(seen.find(each.substr(each[0] == u'-')), seen.npos)
                            << testing::PrintToString(each) << " is " << testing::PrintToString(seen);
                    }
            }
        }
    }
    edit_mask::set_mask(edit, mask_kind::number, u"#,##0.00", *shr::find_country("de_DE"));
    // Currency signs and codes are no slips, although this mask has none. They may stand on either
    // side, and need not be those of the country.
    for (const char16_t* const typed :
         {u"12,50 €", u"€ 12,50", u"12,50 EUR", u"EUR 12,50", u"12,50€", u"$12,50"}) {
        SetFocus(edit);
        user.press("Ctrl+A");
        user.type(typed);
        EXPECT_EQ(edit_mask::value(edit), u"12.5") << testing::PrintToString(typed);
    }
}

// Numbers may have signs of their country that the mask doesn't have.
TEST(TypedNumbers, HaveTheSignsOfTheirCountry) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    // All texts of one case have to give the same value. With a percent mask the typed number
    // counts in hundredths even if its sign is left out: 12,5 is 0.125.
    const struct {
        const char* country;
        const char16_t *value, *mask;
        std::vector<const char16_t*> written;
    } cases[]{
        {"tr_TR", u"0.125", u"0.0%", {u"%12,5", u"12,5%", u"12,5 %", u"12,5"}},
        {"tr_TR", u"12.5", u"#,##0.00", {u"12,50 TL", u"12,50 ₺", u"₺12,50", u"12,50 TRY"}},
        {"fr_CH", u"1234.5", u"#,##0.00", {u"1'234.50", u"1'234,50", u"1 234.50", u"CHF 1'234.50"}},
        {"fa_IR", u"0.125", u"0.0%", {u"۱۲٫۵٪", u"۱۲٫۵", u"12.5%"}},
    };
    for (const auto& its : cases) {
        edit_mask::set_mask(edit, mask_kind::number, its.mask, *shr::find_country(its.country));
        for (const char16_t* const written : its.written)
            for (const bool is_pasted : {false, true}) {
                SetWindowTextW(edit, u"7.5");
                SetFocus(edit);
                user.press("Ctrl+A");
                if (is_pasted)
                    put_text_on_clipboard(written), user.press("Ctrl+V");
                else
                    user.type(written);
                SetFocus(form.window);
                EXPECT_EQ(edit_mask::value(edit), its.value)
                    << its.country << testing::PrintToString(written) << (is_pasted ? " pasted" : "");
            }
    }
}

// Each text could be meant in two ways or breaks the rules of its country or mask. 12,5 in Britain
// has a comma for groups but no three digits behind it, and the mask 0 has no room for places.
// Such a text has to stay as typed, with an empty value rather than a guess.
TEST(TypedNumbers, AreNoOthersWhenTheyAreAmbiguous) {
    const struct {
        const char* country;
        // The last text is what the field shows when it has lost the focus. It differs from the
        // typed one only where the mask adds its currency.
        const char16_t *mask, *typed, *left;
    } cases[]{
        {"en_GB", u"#,##0.00", u"1234,56", u"1234,56"},
        {"en_GB", u"#,##0.00", u"12,5", u"12,5"},
        {"C", u"$#,##0.00", u"12,5", u"$12,5"},
        {"en_GB", u"#,##0.000", u"0,005", u"0,005"},
        {"C", u"0.000", u"0,005", u"0,005"},
        {"de_DE", u"#,##0.00", u"1.25.0", u"1.25.0"},
        {"fr_FR", u"#,##0.00", u"12 50", u"12 50"},
        {"fr_FR", u"#,##0.00", u"12-50", u"12-50"},
        {"de_DE", u"0", u"12,5", u"12,5"},
    };
    for (const auto& each : cases)
        for (const bool is_pasted : {false, true}) {
            form form;
            user user;
            const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
            edit_mask::set_mask(edit, mask_kind::number, each.mask, *shr::find_country(each.country));
            SetFocus(edit);
            if (is_pasted)
                put_text_on_clipboard(each.typed), user.press("Ctrl+V");
            else
                user.type(each.typed);
            SetFocus(form.window);
            EXPECT_EQ(text_of(edit), each.left);
            EXPECT_EQ(edit_mask::value(edit), u"") << testing::PrintToString(each.typed);
            SetFocus(edit);
            // Seven times Backspace is enough for the longest text here, 1234,56. The 7 then shows
            // that the field takes a number again after a wrong one.
            user.press("End Backspace Backspace Backspace Backspace Backspace Backspace Backspace 7");
            EXPECT_EQ(edit_mask::value(edit), u"7") << "it can be mended";
        }
}

}  // namespace
