// Whoever types a date gets that date, wherever he begins and however he writes it.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "dates.h"
#include "gui/controls/dates/datepicker.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "shr/textview.h"

namespace {

using namespace gui;
using namespace tests;

struct some_day {
    int year, month, day;
};

std::u16string two(int number) { return (number < 10 ? u"0" : u"") + shr::digits(number); }
std::u16string plain(const some_day& of) {
    return shr::digits(of.year) + u'-' + two(of.month) + u'-' + two(of.day);
}

// As people of the mask's country write it, and as programs do. Of digits alone those behind a year may be
// the time.
std::vector<std::u16string> written(const some_day& of, std::u16string_view mask, bool from_first) {
    std::vector<std::u16string> all{
        plain(of), shr::digits(of.year) + u'-' + shr::digits(of.month) + u'-' + shr::digits(of.day)};
    const std::u16string year = shr::digits(of.year), short_year = two(of.year % 100);
    const bool has_month_first = mask[0] != u'd';
    const int first = has_month_first ? of.month : of.day, second = has_month_first ? of.day : of.month;
    for (const char16_t sign : {u'/', u'-', u'.'}) {
        // The country's order; with points it is the same everywhere.
        const bool has_points = sign == u'.';
        const int one = has_points ? of.day : first, other = has_points ? of.month : second;
        all.push_back(two(one) + sign + two(other) + sign + year);
        all.push_back(shr::digits(one) + sign + shr::digits(other) + sign + year);
        if (mask[0] != u'y') all.push_back(shr::digits(one) + sign + shr::digits(other) + sign + short_year);
    }
    if (!from_first && mask.size() > 10) return all;
    all.push_back(year + two(of.month) + two(of.day));
    if (mask[0] == u'y') return all;
    all.push_back(two(first) + two(second) + year);
    return all;
}

constexpr const char16_t* masks[]{u"dd.mm.yyyy", u"dd/mm/yyyy", u"mm/dd/yyyy",
                                  u"yyyy-mm-dd", u"dd-mm-yyyy", u"dd.mm.yyyy hh:mm"};

class typing {
  public:
    some_day any() { return {1951 + next(98), 1 + next(12), 1 + next(28)}; }
    // Each way to write a date in each of them over another one.
    void try_all(const char16_t* mask, bool from_first, const std::function<void(const some_day&)>& begin,
                 const std::function<std::u16string()>& read) {
        for (int turn = 0; turn < 25; ++turn) {
            before = any();
            meant = any();
            for (const std::u16string& each : written(meant, mask, from_first)) {
                begin(before);
                user_.type(each);
                const std::u16string got = read();
                ++count;
                if (got.substr(0, 10) == plain(meant)) continue;
                ADD_FAILURE() << testing::PrintToString(each) << " over "
                              << testing::PrintToString(plain(before)) << " in "
                              << testing::PrintToString(mask) << " is " << testing::PrintToString(got);
                if (++wrong > 50) return;
            }
        }
    }

    some_day before{}, meant{};
    int count = 0, wrong = 0;

  private:
    int next(int numbers) { return static_cast<int>(random_() % static_cast<unsigned>(numbers)); }

    std::mt19937 random_{1};
    user user_;
};

TEST(TypedDates, InPickers) {
    form form;
    user user;
    typing typing;
    listener listener(form.window);
    listener.answers = [&](const NMHDR& what) {
        if (what.code != DTN_DATETIMECHANGE) return 0;
        const int year = reinterpret_cast<const NMDATETIMECHANGE&>(what).value.year + 1900;
        EXPECT_TRUE(year > 1900 && year < 2100) << "nobody means " << year;
        return 0;
    };
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32});
    for (const char16_t* const mask : masks) {
        ask(picker, DTM_SETFORMATW, 0, mask);
        for (const char* const start : {"Home", "Home Right", "Home Right Right", "Home Right Ctrl+A"}) {
            SCOPED_TRACE(start);
            typing.try_all(
                mask, std::string_view(start) == "Home",
                [&](const some_day& before) {
                    const shr_datetime value = moment(before.year, before.month, before.day, 8, 30);
                    ask(picker, DTM_SETSYSTEMTIME, 0, &value);
                    SetFocus(picker);
                    user.press(start);
                },
                [&] {
                    SetFocus(form.window);
                    shr_datetime now{};
                    ask(picker, DTM_GETSYSTEMTIME, 0, &now);
                    EXPECT_EQ(now.hour * 100 + now.minute, 830);
                    return plain({now.year + 1900, now.month + 1, now.day});
                });
        }
    }
}

TEST(TypedDates, InMasks) {
    form form;
    user user;
    typing typing;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    const auto read = [&] {
        SetFocus(form.window);
        return edit_mask::begun_value(edit);
    };
    for (const char16_t* const mask : masks) {
        const bool has_time = std::u16string_view(mask).size() > 10;
        edit_mask::set_mask(edit, has_time ? mask_kind::datetime : mask_kind::date, mask);
        for (int caret = -1; caret < 10; ++caret) {
            SCOPED_TRACE(caret);
            typing.try_all(
                mask, caret < 1,
                [&](const some_day& before) {
                    SetWindowTextW(edit, (plain(before) + (has_time ? u" 08:30:00" : u"")).c_str());
                    SetFocus(edit);
                    SendMessageW(edit, EM_SETSEL, static_cast<WPARAM>(std::max(caret, 0)), caret);
                },
                read);
        }
        typing.try_all(
            mask, true, [&](const some_day&) { SetWindowTextW(edit, u""), SetFocus(edit); }, read);
    }
}

// Whoever looks at another window goes on with the year that he has begun.
TEST(TypedDates, GoOnAfterALookElsewhere) {
    form form, other;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    edit_mask::set_mask(edit, mask_kind::date, u"dd.mm.yyyy");
    SetFocus(edit);
    user.type(u"5.3.20");
    SetFocus(other.window);
    EXPECT_EQ(edit_mask::value(edit), u"2020-03-05") << "it counts";
    SetFocus(edit);
    user.type(u"27");
    SetFocus(form.window);
    EXPECT_EQ(text_of(edit), u"05.03.2027");
}

// What was set last counts, and what a program reads and puts back disturbs nobody.
TEST(TypedDates, AndThoseOfPrograms) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32});
    ask(picker, DTM_SETFORMATW, 0, u"dd.mm.yyyy");
    shr_datetime value = moment(2026, 2, 10), other = moment(2026, 2, 20);
    ask(picker, DTM_SETSYSTEMTIME, 0, &value);
    SetFocus(picker);
    user.press("Home");
    user.type(u"31");
    ask(picker, DTM_SETSYSTEMTIME, 0, &other);
    SetFocus(form.window);
    EXPECT_EQ(text_of(picker), u"20.02.2026");
    for (const char16_t letter : std::u16string_view(u"5/3/2027")) {
        if (letter == u'5') SetFocus(picker), user.press("Home Right");
        user.type({&letter, 1});
        ask(picker, DTM_GETSYSTEMTIME, 0, &value);
        ask(picker, DTM_SETSYSTEMTIME, 0, &value);
    }
    SetFocus(form.window);
    EXPECT_EQ(text_of(picker), u"05.03.2027");
}

}  // namespace
