// A typed date is stored as the date that the user means, wherever the caret is at the beginning and however
// it is written.
#include <gtest/gtest.h>

#include <functional>
#include <random>

#include "dates.h"
#include "gui/clipboard.h"
#include "gui/controls/dates/datefields.h"
#include "gui/controls/dates/datepicker.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/masks/editmask.h"
#include "gui/typing.h"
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

// Returns a date as people write it in a mask of this order, and as programs do. `from_first` tells whether
// the user begins at the first field. Elsewhere in a mask with a time, digits without signs may be a year and
// a time, so these forms are left out.
std::vector<std::u16string> written(const some_day& of, std::u16string_view mask, bool from_first) {
    std::vector<std::u16string> all{
        plain(of), shr::digits(of.year) + u'-' + shr::digits(of.month) + u'-' + shr::digits(of.day)};
    const std::u16string year = shr::digits(of.year), short_year = two(of.year % 100);
    const bool has_month_first = mask[0] != u'd';
    const int first = has_month_first ? of.month : of.day, second = has_month_first ? of.day : of.month;
    for (const char16_t sign : {u'/', u'-', u'.'}) {
        // With points the day comes first everywhere, with other signs the order is that of the mask.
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
    // Types dates over other dates, in every way to write them, and compares what is stored.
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
        EXPECT_TRUE(year > 1900 && year < 2100) << "no user means " << year;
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
                    SetWindowTextW(edit, u"");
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

// In an open calendar the latest input counts: typed letters, or keys that choose a day.
TEST(TypedDates, InAnOpenCalendar) {
    constexpr struct {
        const char* open;
        const char16_t* typed;
        const char* keys;
        const char16_t *then, *value;
    } cases[]{{"F4", u"24.12.2027", "Enter", u"", u"2027-12-24"},
              {"F4", u"24.12.2027", "F4 Enter", u"", u"2027-12-24"},
              {"F4", u"24.12.2027", "Escape", u"", u"2027-12-24"},
              {"F4", u"24.12.2027", "", u"", u"2027-12-24"},
              {"F4", u"24.12.2027", "Down", u"", u"2027-12-31"},
              {"F4", u"24.12.2027", "Right Enter", u"", u"2027-12-25"},
              {"F4", u"24.12.2027", "Right Left Enter", u"", u"2027-12-24"},
              {"F4", u"2", "Right Left Enter", u"", u"2026-03-05"},
              {"F4", u"24.12.2027", "Right", u"31.12.2028", u"2028-12-31"},
              {"F4", u"24.12.20288", "Backspace Backspace", u"7", u"2027-12-24"},
              {"F4 Right", u"24.12.2027", "Enter", u"", u"2027-12-24"},
              {"F4 Right", u"", "Enter", u"", u"2026-03-06"},
              {"F4", u"24.12.2027", "Enter F4", u"25.12.2027", u"2027-12-25"},
              {"F4", u"24.12.2027", "Enter F4 Enter", u"", u"2027-12-24"}};
    struct {
        const char16_t *kind, *mask;
    } constexpr fields[]{{u"editmask", u"dd.mm.yyyy"},
                         {u"editmask", u"dd.mm.yyyy hh:mm"},
                         {u"datepicker", u"dd.mm.yyyy"},
                         {u"datepicker", u"dd.mm.yyyy hh:mm"}};
    const shr_datetime before = moment(2026, 3, 5, 8, 30);
    for (const auto& [kind, mask] : fields)
        for (const auto& each : cases) {
            form form;
            user user;
            const bool has_time = std::u16string_view(mask).size() > 10;
            const bool is_picker = std::u16string_view(kind) == u"datepicker";
            const HWND field = form.add(kind, 0, u"", {10, 10, 300, 32});
            edit_mask::set_mask(field, has_time ? mask_kind::datetime : mask_kind::date, mask);
            edit_mask::set_calendar(field, edit_mask::calendar_colours{});
            SetWindowTextW(field, u"2026-03-05 08:30:00");
            ask(field, DTM_SETFORMATW, 0, mask);
            ask(field, DTM_SETSYSTEMTIME, 0, &before);
            SetFocus(field);
            user.press("Ctrl+A");
            user.press(each.open);
            user.type(each.typed);
            user.press(each.keys);
            user.type(each.then);
            if (*each.then) user.press("Enter");
            SetFocus(form.window);
            shr_datetime now{};
            ask(field, DTM_GETSYSTEMTIME, 0, &now);
            const std::u16string value =
                is_picker ? plain({now.year + 1900, now.month + 1, now.day}) : edit_mask::begun_value(field);
            EXPECT_EQ(value.substr(0, 10), each.value)
                << testing::PrintToString(kind) << has_time << ' ' << each.open
                << testing::PrintToString(each.typed) << each.keys << testing::PrintToString(each.then);
        }
}

// Months may have their names in the language of the country, or in English.
TEST(TypedDates, InWords) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    for (const char* const name : {"C", "en_GB", "en_US", "de_DE", "fr_FR", "sv_SE", "nl_NL", "pl_PL"}) {
        const shr::country& by = *shr::find_country(name);
        for (const char16_t* const mask :
             {u"dd.mm.yyyy", u"mm/dd/yyyy", u"[shortdate]", u"dd/mm/yyyy hh:mm"}) {
            const bool has_time = std::u16string_view(mask).size() > 12;
            edit_mask::set_mask(edit, has_time ? mask_kind::datetime : mask_kind::date, mask, by);
            for (std::size_t month = 0; month < 12; ++month) {
                const std::u16string names[]{std::u16string(by.months[month]),
                                             std::u16string(by.short_months[month]),
                                             std::u16string(shr::plain_country.months[month])};
                for (const std::u16string& each : names)
                    for (const std::u16string& text :
                         {u"5 " + each + u" 2027", u"05. " + each + u" 2027", each + u" 5, 2027"}) {
                        SetWindowTextW(edit, u"2026-01-31 08:30:00");
                        SetFocus(edit);
                        user.press("Ctrl+A");
                        user.type(text);
                        EXPECT_EQ(edit_mask::begun_value(edit).substr(0, 10),
                                  plain({2027, static_cast<int>(month) + 1, 5}))
                            << name << testing::PrintToString(text) << testing::PrintToString(mask);
                    }
            }
        }
    }
}

// When the user marks or erases the number of one field and types another one, the other fields stay as they
// are.
TEST(TypedDates, FieldByField) {
    form form;
    user user;
    std::mt19937 random{1};
    const auto next = [&](int numbers) {
        return static_cast<int>(random() % static_cast<unsigned>(numbers));
    };
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32}),
               picker = form.add(u"datepicker", 0, u"", {10, 40, 300, 62});
    for (const char16_t* const mask :
         {u"dd.mm.yyyy", u"mm/dd/yyyy", u"yyyy-mm-dd", u"dd/mm/yy", u"dd.mm.yyyy hh:mm",
          u"mm/dd/yyyy hh:mm am/pm", u"yyyy-mm-dd hh:mm:ss"}) {
        const std::vector<date_field> fields = fields_of_mask(mask, shr::plain_country);
        const bool has_time = std::u16string_view(mask).size() > 10,
                   halves = std::ranges::count(fields, date_field::half, &date_field::what);
        edit_mask::set_mask(edit, has_time ? mask_kind::datetime : mask_kind::date, mask);
        ask(picker, DTM_SETFORMATW, 0, mask);
        for (int turn = 0; turn < 300; ++turn) {
            const shr_datetime before = moment(1951 + next(98), 1 + next(12), 1 + next(28),
                                               has_time ? next(24) : 0, has_time ? next(60) : 0);
            std::size_t which = 0, from = 0;
            do which = static_cast<std::size_t>(next(static_cast<int>(fields.size())));
            while (fields[which].what == date_field::fixed || fields[which].what == date_field::half);
            const date_field& field = fields[which];
            for (std::size_t each = 0; each < which; ++each)
                from += text_of(fields[each], before, halves, shr::plain_country).size();
            const std::size_t length = text_of(field, before, halves, shr::plain_country).size();
            const field_range range = range_of(field, halves);
            const int number = field.what == date_field::year ? 1951 + next(98)
                               : field.what == date_field::day
                                   ? 1 + next(28)
                                   : range.least + next(range.most - range.least + 1);
            shr_datetime meant = before;
            put(field, number, halves, meant);
            std::u16string typed = field.what != date_field::year
                                       ? (next(2) ? two(number) : shr::digits(number))
                                   : next(2) ? two(number % 100)
                                             : shr::digits(number);
            const bool has_sign =
                which + 1 < fields.size() && (field.what != date_field::year || typed.size() > 2) && !next(3);
            if (has_sign) typed += fields[which + 1].text[0];
            std::array<char16_t, shr_datetime_text_size> usual;
            const int kind = has_time ? shr_kind_datetime : shr_kind_date;
            const auto plain_text = [&](const shr_datetime& of) {
                return std::u16string(usual.data(), shr_datetime_format(usual.data(), &of, kind));
            };
            SetWindowTextW(edit, plain_text(before).c_str());
            SetFocus(edit);
            const int way = next(4);
            const auto select = [&](std::size_t begin, std::size_t end) {
                SendMessageW(edit, EM_SETSEL, begin, static_cast<LPARAM>(end));
            };
            const std::u16string seen = text_of(edit);
            if (way == 0) select(from, from + length);
            if (way == 1) select(from + length, from + length);
            if (way > 1) select(from, from);
            for (std::size_t each = 0; each < length && (way == 1 || way == 2); ++each)
                user.press(way == 1 ? "Backspace" : "Delete");
            user.type(typed);
            SetFocus(picker);
            EXPECT_EQ(edit_mask::value(edit), plain_text(meant))
                << testing::PrintToString(typed) << " in " << testing::PrintToString(seen) << " at " << from
                << " way " << way;
            ask(picker, DTM_SETSYSTEMTIME, 0, &before);
            user.press("Home");
            for (std::size_t each = 0; each < which; ++each)
                if (fields[each].what != date_field::fixed) user.press("Right");
            user.type(typed);
            SetFocus(edit);
            user.wait();
            shr_datetime now{};
            ask(picker, DTM_GETSYSTEMTIME, 0, &now);
            EXPECT_EQ(plain_text(now), plain_text(meant))
                << "picker " << testing::PrintToString(typed) << " in " << testing::PrintToString(seen)
                << " at " << from;
        }
    }
}

// The user may type some fields in one go, over marked ones or not: 17/2012 from the day on.
TEST(TypedDates, FromOneFieldToAnother) {
    std::mt19937 random{1};
    const auto next = [&](int numbers) {
        return static_cast<int>(random() % static_cast<unsigned>(numbers));
    };
    const auto any = [&] { return moment(1951 + next(98), 1 + next(12), 1 + next(28), next(24), next(60)); };
    const auto plain_text = [](const shr_datetime& of) {
        std::array<char16_t, shr_datetime_text_size> usual;
        return std::u16string(usual.data(), shr_datetime_format(usual.data(), &of, shr_kind_datetime));
    };
    for (const char* const country : {"C", "de_DE", "en_GB", "en_US", "hu_HU", "sv_SE"})
        for (const char16_t* const form : {u"dd.mm.yyyy hh:mm", u"mm/dd/yyyy hh:mm", u"yyyy-mm-dd hh:mm"}) {
            const shr::country& by = *shr::find_country(country);
            const auto mask = make_text_mask(mask_kind::datetime, form, by);
            const std::vector<date_field> fields = fields_of_mask(form, by);
            for (int turn = 0; turn < 300; ++turn) {
                const shr_datetime before = any(), other = any();
                // Each second field is the sign between two numbers.
                const auto [first, last] = std::minmax({2 * next(5), 2 * next(5)});
                shr_datetime meant = before;
                std::size_t from = 0, to = 0;
                std::u16string typed;
                for (int each = 0; each <= last; ++each) {
                    date_field field = fields[static_cast<std::size_t>(each)];
                    to += text_of(field, before, false, by).size();
                    if (each < first) from = to;
                    if (each < first) continue;
                    if (field.what != date_field::fixed)
                        put(field, value_of(field, other, false), false, meant);
                    if (field.letters == 2) field.letters = 1 + next(2);
                    typed += text_of(field, other, false, by);
                }
                const masked_text made =
                    mask->typed(mask->shown(plain_text(before)), from, next(2) ? from : to, typed);
                EXPECT_EQ(mask->begun_value(made.text), plain_text(meant))
                    << country << testing::PrintToString(typed) << " at " << from << " over "
                    << testing::PrintToString(mask->shown(plain_text(before)));
            }
        }
}

// Types dates as each country writes them, from any place in the mask and over another date.
TEST(TypedDates, InTheWaysOfTheirCountry) {
    const struct {
        const char* country;
        std::vector<const char16_t*> ways;
    } rows[]{{"ar_EG", {u"d/m/yyyy", u"dd/mm/yy"}},
             {"de_CH", {u"d.m.yyyy", u"dd.mm.yy", u"d. mmmm yyyy", u"d/m/yy"}},
             {"de_DE", {u"d.m.yy", u"d. m. yyyy", u"ddd, d. mmm yyyy", u"dd-mm-yyyy"}},
             {"en_GB", {u"d/m/yy", u"d-m-yyyy", u"d mmmm yyyy", u"dddd, d mmm yyyy", u"d.m.yy"}},
             {"en_US", {u"m/d/yy", u"mm-dd-yyyy", u"mmmm d, yyyy", u"ddd, mmm d, yyyy"}},
             {"fr_FR", {u"dd/mm/yyyy", u"d/m/yy", u"dddd d mmmm yyyy", u"d.m.yyyy"}},
             {"hu_HU", {u"yyyy. mm. dd.", u"yyyy.mm.dd.", u"yy.mm.dd", u"yyyy. mmmm d."}},
             {"pl_PL", {u"d.mm.yyyy", u"dd.mm.yy", u"d mmmm yyyy"}},
             {"sv_SE", {u"yy-mm-dd", u"d/m yyyy", u"d/m/yyyy", u"d mmmm yyyy", u"ddd d/m yyyy"}},
             {"tr_TR", {u"dd.mm.yyyy", u"d/m/yy", u"d mmmm yyyy"}}};
    typing typing;
    for (const auto& [name, ways] : rows) {
        const shr::country& by = *shr::find_country(name);
        for (const char16_t* const form : {u"[shortdate]", u"[shortdate] hh:mm"})
            for (int turn = 0; turn < 20; ++turn) {
                const some_day before = typing.any(), meant = typing.any();
                const shr_datetime date = moment(meant.year, meant.month, meant.day);
                const bool has_time = std::u16string_view(form).size() > 11;
                const auto mask = make_text_mask(has_time ? mask_kind::datetime : mask_kind::date, form, by);
                const std::u16string under = mask->shown(plain(before) + u" 08:30:00");
                std::vector<const char16_t*> all = ways;
                all.push_back(u"yyyy-mm-dd");
                for (const char16_t* const way : all) {
                    std::u16string text;
                    for (const date_field& each : fields_of_mask(way, by))
                        text += text_of(each, date, false, by);
                    for (std::size_t caret = 0; caret <= 10; ++caret) {
                        const std::u16string got =
                            mask->begun_value(mask->typed(under, caret, caret, text).text);
                        EXPECT_EQ(got, plain(meant) + (has_time ? u" 08:30:00" : u""))
                            << name << testing::PrintToString(text) << " at " << caret;
                    }
                }
            }
    }
}

// Returns texts with one wrong key: the one beside a sign, or without Shift, or O and l for digits.
std::vector<std::u16string> neighbours_in(const std::u16string& text) {
    std::vector<std::u16string> all;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool is_sign = std::u16string_view(u"./-:,").find(text[at]) != std::u16string_view::npos;
        for (const char16_t each : std::u16string_view(is_sign            ? u";:?,_#"
                                                       : text[at] == u'0' ? u"oO"
                                                       : text[at] == u'1' ? u"lI"
                                                                          : u""))
            if (each != text[at]) all.emplace_back(text).at(at) = each;
    }
    return all;
}

// Returns the texts with one slip: a letter twice or left out, two letters swapped, or a wrong key.
std::vector<std::u16string> slips_in(const std::u16string& text) {
    std::vector<std::u16string> all = neighbours_in(text);
    for (std::size_t at = 0; at < text.size(); ++at) {
        all.push_back(std::u16string(text).insert(at, 1, text[at]));
        all.push_back(std::u16string(text).erase(at, 1));
        all.push_back(text);
        if (at) std::swap(all.back()[at - 1], all.back()[at]);
    }
    return all;
}

// Removes the leading 0 of days and months, which users may leave out.
std::u16string without_zeros(std::u16string text) {
    const auto is_digit = [&](std::size_t at) { return at < text.size() && shr::is_digit(text[at]); };
    for (std::size_t at = 0; at < text.size(); ++at)
        if (text[at] == u'0' && !is_digit(at - 1) && is_digit(at + 1) && !is_digit(at + 2)) text.erase(at, 1);
    return text;
}

struct ways_to_write {
    const char* country;
    std::vector<const char16_t*> masks;

    const shr::country& by() const { return *shr::find_country(country); }
    std::u16string written(const char16_t* mask, const some_day& day) const {
        std::u16string text;
        for (const date_field& each : fields_of_mask(mask, by()))
            text += text_of(each, moment(day.year, day.month, day.day), false, by());
        return text;
    }
    // Whether `text` is a way to write `day`. A text without a day, such as 3/2026, keeps the day of the date
    // before.
    bool has(const std::u16string& text, const some_day& day, const some_day& before) const {
        std::vector<const char16_t*> all = masks;
        if (day.day == before.day)
            all.insert(all.end(), {u"m.yyyy", u"m/yyyy", u"mmm-yyyy", u"mmmm yyyy", u"mmmm , yyyy"});
        const std::u16string own = without_zeros(text.substr(text.find_first_not_of(u"./- ")));
        return std::ranges::any_of(
            all, [&](const char16_t* mask) { return without_zeros(written(mask, day)) == own; });
    }
};

// A text with a slip is stored as no other date, unless people write that date so.
TEST(TypedDates, WithSlips) {
    const ways_to_write rows[]{
        {"C", {u"yyyy-mm-dd", u"d.m.yyyy", u"m/d/yyyy", u"d mmmm yyyy", u"d-mmm-yyyy", u"mmmm d, yyyy"}},
        {"cs_CZ", {u"d.m.yyyy", u"d. mmmm yyyy"}},
        {"de_DE", {u"d.m.yyyy", u"dd.mm.yy", u"d. mmmm yyyy", u"d.mmm.yyyy", u"ddd, d. mmm yyyy"}},
        {"en_GB", {u"d/m/yyyy", u"d mmmm yyyy", u"d-mmm-yyyy", u"dd/mm/yy"}},
        {"en_US", {u"m/d/yyyy", u"mmmm d, yyyy", u"d-mmm-yyyy"}},
        {"fr_FR", {u"dd/mm/yyyy", u"d mmmm yyyy", u"dddd d mmmm yyyy", u"d-mmm-yyyy"}},
        {"sv_SE", {u"yyyy-mm-dd", u"d/m yyyy", u"d mmmm yyyy"}}};
    form form;
    user user;
    typing typing;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32});
    const auto in_picker = [&](const std::u16string& text, const some_day& before) {
        const shr_datetime value = moment(before.year, before.month, before.day);
        ask(picker, DTM_SETSYSTEMTIME, 0, &value);
        SetFocus(picker);
        user.press("Home");
        user.type(text);
        SetFocus(form.window);
        shr_datetime now{};
        ask(picker, DTM_GETSYSTEMTIME, 0, &now);
        return some_day{now.year + 1900, now.month + 1, now.day};
    };
    for (const ways_to_write& ways : rows) {
        const auto mask = make_text_mask(mask_kind::date, u"[shortdate]", ways.by());
        for (int turn = 0; turn < 20; ++turn) {
            const some_day before = typing.any(), meant = typing.any();
            for (const char16_t* const way : ways.masks)
                for (const std::u16string& text : slips_in(ways.written(way, meant))) {
                    const auto check = [&](const std::u16string& got, const char* where) {
                        shr_datetime its{};
                        if (shr_datetime_parse(&its, got.c_str(), shr_kind_date)) return;
                        EXPECT_TRUE(got == plain(meant) ||
                                    ways.has(text, {its.year + 1900, its.month + 1, its.day}, before))
                            << where << ways.country << testing::PrintToString(text) << " is "
                            << testing::PrintToString(got);
                    };
                    const std::u16string under = mask->shown(plain(before)),
                                         left = mask->typed(under, 0, under.size(), text).text;
                    check(mask->begun_value(left), "mask ");
                    EXPECT_NE(mask->seen(left), u"") << ways.country << testing::PrintToString(text);
                    check(moment_behind(text, mask_kind::date, u"[shortdate]", ways.by(), 0),
                          "in one piece ");
                    if (&ways != rows) continue;
                    if (const std::u16string got = plain(in_picker(text, before)); got != plain(before))
                        check(got, "picker ");
                }
        }
    }
}

// The name of a month in another language is read as that month, or as no date.
TEST(TypedDates, WithNamesOfOtherLanguages) {
    constexpr const char* countries[]{"C",     "cs_CZ", "da_DK", "de_AT", "de_DE", "en_GB", "es_ES", "fi_FI",
                                      "fr_FR", "hr_HR", "hu_HU", "it_IT", "nl_NL", "pl_PL", "pt_PT", "tr_TR"};
    for (const char* const here : countries)
        for (const char* const elsewhere : countries) {
            const shr::country &by = *shr::find_country(here), &other = *shr::find_country(elsewhere);
            const auto mask = make_text_mask(mask_kind::date, u"[shortdate]", by);
            for (std::size_t month = 0; month < 12; ++month)
                for (const std::u16string_view name : {other.months[month], other.short_months[month]}) {
                    const std::u16string text = u"5 " + std::u16string(name) + u" 2027",
                                         got = mask->begun_value(mask->typed({}, 0, 0, text).text);
                    const std::u16string meant = plain({2027, static_cast<int>(month) + 1, 5});
                    const bool is_own = std::ranges::any_of(by.months, [&](std::u16string_view each) {
                        return shr::folded(each).starts_with(shr::folded(name.substr(0, name.find(u'.'))));
                    });
                    EXPECT_TRUE(got == meant || is_own || (got.empty() && here != elsewhere))
                        << here << testing::PrintToString(text) << " is " << testing::PrintToString(got);
                }
        }
}

// Months may be abbreviated, or lack accents. A word that is no month stays as it was typed.
TEST(TypedDates, WithOtherNamesOfMonths) {
    const struct {
        const char* country;
        const char16_t *typed, *value;
    } rows[]{{"de_DE", u"5. Sept. 2025", u"2025-09-05"},
             {"de_DE", u"5.Mrz.2025", u"2025-03-05"},
             {"de_DE", u"5. Maerz 2025", u"2025-03-05"},
             {"de_DE", u"5. Febr. 2025", u"2025-02-05"},
             {"de_AT", u"5. Janner 2025", u"2025-01-05"},
             {"fr_FR", u"5 fevrier 2025", u"2025-02-05"},
             {"fr_FR", u"5-fev-2025", u"2025-02-05"},
             {"fr_FR", u"5 aout 2025", u"2025-08-05"},
             {"fr_FR", u"5 jui 2025", u""},
             {"tr_TR", u"5 Agustos 2025", u"2025-08-05"},
             {"tr_TR", u"5 aralik 2025", u"2025-12-05"},
             {"es_ES", u"miercoles 5 marzo 2025", u"2025-03-05"},
             {"fi_FI", u"5 mar 2025", u""},
             {"pt_PT", u"1o de maio de 2025", u"2025-05-01"},
             {"pt_PT", u"2o de maio de 2025", u""},
             {"en_GB", u"1o May 2025", u""},
             {"en_GB", u"5-Sept-25", u"2025-09-05"},
             {"en_GB", u"5-Fbe-2025", u""},
             {"en_GB", u"5/Fbe/25", u""},
             {"en_GB", u"5 oktober 2025", u""},
             {"en_GB", u"5 Junk 2025", u""}};
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    for (const auto& each : rows) {
        edit_mask::set_mask(edit, mask_kind::date, u"[shortdate]", *shr::find_country(each.country));
        SetWindowTextW(edit, u"2026-12-29");
        SetFocus(edit);
        user.press("Ctrl+A");
        user.type(each.typed);
        SetFocus(form.window);
        EXPECT_EQ(edit_mask::value(edit), each.value) << testing::PrintToString(each.typed);
        EXPECT_TRUE(*each.value || text_of(edit) == each.typed) << testing::PrintToString(text_of(edit));
    }
}

// The signs may be those of the key beside the right one, or without Shift. No typed text disappears.
TEST(TypedDates, HaveOtherSigns) {
    constexpr mask_kind date = mask_kind::date, time = mask_kind::time, both = mask_kind::datetime;
    const struct {
        const char* country;
        mask_kind kind;
        const char16_t *typed, *value;
    } rows[]{{"fr_FR", date, u"1;12;26", u"2026-12-01"},
             {"fr_FR", date, u"1:12:26", u"2026-12-01"},
             {"de_DE", date, u"1:12:26", u"2026-12-01"},
             {"de_DE", date, u"1,12,26", u"2026-12-01"},
             {"de_DE", date, u"1.12;2026", u"2026-12-01"},
             {"en_GB", date, u"1?12?26", u"2026-12-01"},
             {"en_US", date, u"12?1?26", u"2026-12-01"},
             {"en_US", date, u"1;12.2026", u"2026-12-01"},
             {"sv_SE", date, u"2026;12;1", u"2026-12-01"},
             {"en_GB", date, u"1+12+26", u""},
             {"en_GB", date, u"1;;12;26", u""},
             {"en_GB", time, u"9;30", u"09:30:00"},
             {"en_GB", time, u"1;30", u"01:30:00"},
             {"en_GB", time, u"1+30", u""},
             {"en_GB", both, u"1?12?26 9;30", u"2026-12-01 09:30:00"},
             {"fr_FR", both, u"1:12:26 9:30", u""},
             {"de_DE", both, u"5.3.2O26 10:00", u""}};
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    for (const auto& [country, kind, typed, value] : rows) {
        const shr::country& by = *shr::find_country(country);
        const char16_t* const mask = kind == date   ? u"[shortdate]"
                                     : kind == time ? u"hh:mm"
                                                    : u"[shortdate] hh:mm";
        edit_mask::set_mask(edit, kind, mask, by);
        SetWindowTextW(edit, u"2024-02-10 08:30:00");
        SetFocus(edit);
        user.press("Ctrl+A");
        user.type(typed);
        SetFocus(form.window);
        EXPECT_EQ(edit_mask::value(edit), value) << country << testing::PrintToString(typed);
        EXPECT_TRUE(*value || text_of(edit) == typed) << testing::PrintToString(text_of(edit));
        EXPECT_EQ(moment_behind(typed, kind, mask, by, 0), value)
            << country << testing::PrintToString(typed) << " in one piece";
    }
}

// Letters that are typed into a picker and erased at once leave no trace. Nor does what was typed before, or
// what the program does between two letters.
TEST(TypedDates, InPickersWithSlipsThatAreTakenBack) {
    form form;
    user user;
    std::mt19937 random{1};
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32}),
               other = form.add(u"edit", 0, u"", {10, 40, 300, 62});
    const auto any_of = [&](std::u16string_view letters) { return letters[random() % letters.size()]; };
    const std::function<void()> deeds[]{[] { take_typed(); },
                                        [&] { SetFocus(form.window), SetFocus(picker); },
                                        [&] {
                                            shr_datetime now{};
                                            ask(picker, DTM_GETSYSTEMTIME, 0, &now);
                                            ask(picker, DTM_SETSYSTEMTIME, 0, &now);
                                        }};
    constexpr const char* keys[]{"Home", "End",    "Left",      "Right",  "Up",
                                 "Down", "Ctrl+A", "Backspace", "Ctrl+V", "Enter"};
    for (const char16_t* const mask : {u"dd/mm/yyyy", u"yyyy-mm-dd", u"d mmm yyyy", u"dd.mm.yy", u"hh:mm"})
        for (const std::u16string_view written :
             {u"5/3/2026", u"05/03/2026", u"05032026", u"31/12/26", u"2026-3-5", u"9:05", u"0905"})
            for (int turn = 0; turn < 60; ++turn) {
                std::u16string way;
                const auto store = [&](bool with_slips) {
                    ask(picker, DTM_SETFORMATW, 0, mask);
                    SetFocus(picker);
                    for (std::size_t count = with_slips ? random() % 9 : 0; count; --count) {
                        const char16_t letter = any_of(u"0123456789/:-x");
                        const char* const key = keys[random() % std::size(keys)];
                        way += letter;
                        for (const char* each = key; *each; ++each) way += static_cast<char16_t>(*each);
                        user.type({&letter, 1});
                        user.press(key);
                    }
                    const shr_datetime before = moment(2024, 11, 27, 12, 34);
                    ask(picker, DTM_SETSYSTEMTIME, 0, &before);
                    user.press(turn % 2 ? "Home" : "Home Ctrl+A");
                    for (const char16_t letter : written) {
                        const std::size_t slips = !with_slips || random() % 3 ? 0 : 1 + random() % 3;
                        for (std::size_t slip = 0; slip < slips; ++slip) {
                            way += any_of(u"0123456789/:-x");
                            user.type(way.substr(way.size() - 1));
                        }
                        for (std::size_t slip = 0; slip < slips; ++slip) way += u'<', user.press("Backspace");
                        if (with_slips && !(random() % 4)) {
                            const std::size_t deed = random() % std::size(deeds);
                            way += u"abc"[deed];
                            deeds[deed]();
                        }
                        way += letter;
                        user.type({&letter, 1});
                    }
                    SetFocus(other);
                    user.wait();
                    return text_of(picker);
                };
                const std::u16string meant = store(false);
                way.clear();
                EXPECT_EQ(store(true), meant) << testing::PrintToString(way) << testing::PrintToString(mask);
            }
}

// A typed date that is refused must not leave a part of it in the picker.
TEST(TypedDates, AreRefusedWhole) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32});
    for (const char16_t* const typed : {u"5-Fbe-2012", u"5 Fbe 2012", u"5.Fbe.201212", u"5/oktober/2012"}) {
        const shr_datetime before = moment(2026, 1, 1);
        ask(picker, DTM_SETSYSTEMTIME, 0, &before);
        SetFocus(picker);
        user.press("Home");
        user.type(typed);
        SetFocus(form.window);
        EXPECT_EQ(text_of(picker), typed);
        shr_datetime found{};
        EXPECT_EQ(ask(picker, DTM_GETSYSTEMTIME, 0, &found), 1) << "no date";
        EXPECT_EQ(shr_datetime_compare(&found, &before), 0);
        // A shortcut takes the text, and its script shows another record with the same date.
        ask(picker, DTM_SETSYSTEMTIME, 0, &before);
        const std::u16string shown = text_of(picker);
        SetFocus(picker);
        user.type(typed);
        take_typed();
        ask(picker, DTM_SETSYSTEMTIME, 0, &before);
        EXPECT_EQ(text_of(picker), shown);
    }
}

// Returns a time in all usual ways, but no 12:05 for a mask with AM and PM: it may mean either.
std::vector<std::u16string> written(int hour, int minute, bool has_halves, bool has_seconds) {
    const std::u16string at = two(minute), plain = two(hour) + u':' + at;
    const std::u16string half = hour < 12 ? u"AM" : u"PM",
                         twelve = shr::digits((hour + 11) % 12 + 1) + u':' + at;
    std::vector<std::u16string> all{twelve + u' ' + half, twelve + half.substr(0, 1)};
    if (has_halves && hour == 12) return all;
    for (const std::u16string& each : {plain, shr::digits(hour) + u':' + at, two(hour) + u'.' + at,
                                       two(hour) + u'h' + at, two(hour) + at, plain + u":00"})
        all.push_back(each);
    if (has_seconds) all.push_back(two(hour) + at + u"00");
    return all;
}

// Types a text over 08:30 in the picker, and returns the time that is stored.
std::u16string time_in_picker(user& user, HWND picker, const std::u16string& typed) {
    const shr_datetime before = moment(2026, 1, 2, 8, 30);
    ask(picker, DTM_SETSYSTEMTIME, 0, &before);
    SetFocus(picker);
    user.press("Home");
    user.type(typed);
    SetFocus(GetParent(picker));
    shr_datetime now{};
    ask(picker, DTM_GETSYSTEMTIME, 0, &now);
    return two(now.hour) + u':' + two(now.minute) + u":00";
}

TEST(TypedTimes, InMasksAndPickers) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32}),
               picker = form.add(u"datepicker", DTS_TIMEFORMAT, u"", {10, 40, 300, 62});
    const auto type_in = [&](const std::u16string& typed, bool chooses_all) {
        SetWindowTextW(edit, u"08:30:00");
        SetFocus(edit);
        SendMessageW(edit, EM_SETSEL, 0, chooses_all ? -1 : 0);
        user.type(typed);
        const std::u16string picked = time_in_picker(user, picker, typed);
        return std::pair(edit_mask::value(edit), picked);
    };
    for (const std::u16string_view mask :
         {u"hh:mm", u"h:mm am/pm", u"hh:mm:ss", u"hh:mm:ss am/pm", u"hh.mm"}) {
        edit_mask::set_mask(edit, mask_kind::time, mask);
        ask(picker, DTM_SETFORMATW, 0, mask.data());
        const bool has_halves = mask.ends_with(u"am/pm"), has_seconds = mask.find(u"ss") != mask.npos;
        for (int hour = 0; hour < 24; ++hour)
            for (int minute = 0; minute < 60; minute += 7)
                for (const std::u16string& text : written(hour, minute, has_halves, has_seconds))
                    for (const bool chooses_all : {false, true}) {
                        const std::u16string meant = two(hour) + u':' + two(minute) + u":00";
                        EXPECT_EQ(type_in(text, chooses_all), std::pair(meant, meant))
                            << testing::PrintToString(text) << " in " << testing::PrintToString(mask);
                    }
        for (const char16_t* const none : {u"24:00", u"12:75", u"25:10", u"1275", u"9:60"})
            EXPECT_EQ(type_in(none, true), std::pair(std::u16string(), std::u16string(u"08:30:00")))
                << testing::PrintToString(none) << " in " << testing::PrintToString(mask);
    }
}

// A time with a slip is never stored as another time, or with another day.
TEST(TypedTimes, WithSlips) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32}),
               picker = form.add(u"datepicker", DTS_TIMEFORMAT, u"", {10, 40, 300, 62});
    const shr::country& german = *shr::find_country("de_DE");
    const auto in_mask = [&](const std::u16string& typed) {
        SetWindowTextW(edit, u"2026-01-02 08:30:00");
        SetFocus(edit);
        user.press("Ctrl+A");
        user.type(typed);
        SetFocus(form.window);
        EXPECT_NE(text_of(edit), u"") << testing::PrintToString(typed);
        return edit_mask::value(edit);
    };
    const auto in_picker = [&](const std::u16string& typed) {
        const std::u16string time = time_in_picker(user, picker, typed);
        return time == u"08:30:00" ? u"" : time;
    };
    ask(picker, DTM_SETFORMATW, 0, u"hh:mm");
    for (const int hour : {0, 1, 9, 10, 11, 14, 20, 21})
        for (const int minute : {0, 1, 10, 11, 30, 50}) {
            const std::u16string time = two(hour) + u':' + two(minute) + u":00";
            const auto check = [&](const std::u16string& got, const std::u16string& day,
                                   const std::u16string& typed, const char* where) {
                EXPECT_TRUE(got.empty() || got == day + time)
                    << where << testing::PrintToString(typed) << " is " << testing::PrintToString(got);
            };
            for (const std::u16string& way :
                 {two(hour) + u':' + two(minute), shr::digits(hour) + u':' + two(minute),
                  shr::digits(hour) + u" Uhr " + two(minute)}) {
                edit_mask::set_mask(edit, mask_kind::time, u"hh:mm", german);
                for (const std::u16string& each : neighbours_in(way)) {
                    check(in_mask(each), u"", each, "mask ");
                    check(in_picker(each), u"", each, "picker ");
                    check(moment_behind(each, mask_kind::time, u"hh:mm", german, 0), u"", each,
                          "in one piece ");
                }
                edit_mask::set_mask(edit, mask_kind::datetime, u"dd.mm.yyyy hh:mm", german);
                for (const std::u16string& each : neighbours_in(u"10.3.2027 " + way)) {
                    check(in_mask(each), u"2027-03-10 ", each, "mask ");
                    check(moment_behind(each, mask_kind::datetime, u"dd.mm.yyyy hh:mm", german, 0),
                          u"2027-03-10 ", each, "in one piece ");
                }
            }
        }
}

// 20271230 may be the year 2027 and the time 12:30, or a whole date.
TEST(TypedDates, AreNoneWhenTheyAreAmbiguous) {
    form form;
    user user;
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32});
    edit_mask::set_mask(edit, mask_kind::datetime, u"dd.mm.yyyy hh:mm");
    for (const auto& [typed, value] :
         {std::pair(u"20271230", u""), std::pair(u"20122026", u""), std::pair(u"250269991234567", u""),
          std::pair(u"20271745", u"2027-01-02 17:45:00"), std::pair(u"2027 1230", u"2027-01-02 12:30:00"),
          std::pair(u"05032027", u"2027-03-05 08:30:00"),
          std::pair(u"2027-03-05T14:35", u"2027-03-05 14:35:00")}) {
        SetWindowTextW(edit, u"2026-01-02 08:30:00");
        SetFocus(edit);
        SendMessageW(edit, EM_SETSEL, 6, 6);
        user.type(typed);
        EXPECT_EQ(edit_mask::value(edit), value) << testing::PrintToString(typed);
    }
}

// When the user looks at another window in the middle of a year and comes back, the next digits complete that
// year.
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

// A script may show another form of the date between any two letters.
TEST(TypedDates, GoOnWhenTheirFormatChanges) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32}),
               edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 40, 300, 62});
    const std::u16string letters = u"5/3/2027";
    for (std::size_t change = 1; change <= letters.size(); ++change)
        for (const char16_t* const mask : {u"yyyy-mm-dd", u"mm/dd/yyyy", u"ddd, d. mmmm yyyy"}) {
            const shr_datetime before = moment(2026, 2, 10);
            ask(picker, DTM_SETFORMATW, 0, u"dd/mm/yyyy");
            ask(picker, DTM_SETSYSTEMTIME, 0, &before);
            SetFocus(picker);
            user.press("Home");
            user.type(letters.substr(0, change));
            ask(picker, DTM_SETFORMATW, 0, mask);
            user.type(letters.substr(change));
            SetFocus(edit);
            user.wait();
            shr_datetime now{};
            ask(picker, DTM_GETSYSTEMTIME, 0, &now);
            EXPECT_EQ(plain({now.year + 1900, now.month + 1, now.day}), u"2027-03-05") << change;
            ask(picker, DTM_SETFORMATW, 0, u"yyyy");
            EXPECT_EQ(text_of(picker), u"2027") << "it shows the last one";
        }
    for (std::size_t change = 0; change <= letters.size(); ++change) {
        edit_mask::set_mask(edit, mask_kind::date, u"dd/mm/yyyy");
        SetWindowTextW(edit, u"2026-02-10");
        SetFocus(edit);
        user.press("Ctrl+A");
        user.type(letters.substr(0, change));
        edit_mask::set_mask(edit, mask_kind::date, u"dd.mm.yyyy");
        user.type(letters.substr(change));
        EXPECT_EQ(edit_mask::value(edit), u"2027-03-05") << change;
    }
}

// While the user types, the program sets the same date again with another time, which the picker doesn't
// show. Typing must go on as if nothing had happened.
TEST(TypedDates, GoOnWhenNothingElseIsShown) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", 0, u"", {10, 10, 300, 32}),
               edit = form.add(u"edit", 0, u"", {10, 40, 300, 62});
    ask(picker, DTM_SETFORMATW, 0, u"dd/mm/yyyy");
    const std::u16string letters = u"24/12/2028";
    for (const char* const begins : {"Home", "Ctrl+A"})
        for (std::size_t typed = 0; typed <= letters.size(); ++typed) {
            shr_datetime now = moment(2026, 2, 10);
            ask(picker, DTM_SETSYSTEMTIME, 0, &now);
            SetFocus(picker);
            user.press(begins);
            user.type(letters.substr(0, typed));
            ask(picker, DTM_GETSYSTEMTIME, 0, &now);
            now.hour = 17;
            ask(picker, DTM_SETSYSTEMTIME, 0, &now);
            user.type(letters.substr(typed));
            SetFocus(edit);
            user.wait();
            ask(picker, DTM_GETSYSTEMTIME, 0, &now);
            EXPECT_EQ(plain({now.year + 1900, now.month + 1, now.day}), u"2028-12-24") << begins << typed;
            EXPECT_EQ(now.hour, 17) << begins << typed;
        }
}

// A date without a year, such as 30/12, gets that of the date in the field, or else this year.
TEST(TypedDates, HaveThisYearWithoutOne) {
    form form;
    user user;
    const std::u16string year = shr::digits(this_year());
    const HWND edit = form.add(u"editmask", ES_AUTOHSCROLL, u"", {10, 10, 300, 32}),
               picker = form.add(u"datepicker", DTS_APPCANPARSE, u"", {10, 40, 300, 62});
    edit_mask::set_mask(edit, mask_kind::date, u"dd/mm/yyyy");
    for (const auto& [before, typed, seen] :
         {std::tuple(u"", u"30/12", u"30/12/" + year), std::tuple(u"", u"5 mar", u"05/03/" + year),
          std::tuple(u"2024-02-10", u"30/12", std::u16string(u"30/12/2024")),
          std::tuple(u"", u"12/2026", std::u16string(u"  /12/2026")),
          std::tuple(u"2024-02-10", u"May 2026", std::u16string(u"10/05/2026")),
          std::tuple(u"", u"30", std::u16string(u"30")),
          std::tuple(u"", u"31/2", std::u16string(u"31/02"))}) {
        SetWindowTextW(edit, before);
        SetFocus(edit);
        SendMessageW(edit, EM_SETSEL, 0, 0);
        user.type(typed);
        const std::u16string value = edit_mask::value(edit);
        SetFocus(picker);
        EXPECT_EQ(text_of(edit), seen);
        EXPECT_EQ(edit_mask::value(edit), value) << "it counted before the user went on";
    }
    for (const auto& [typed, seen] :
         {std::pair(u"30/12", u"30/12/" + year), std::pair(u"5 March", u"05/03/" + year),
          std::pair(u"Thu 31/12/2026", std::u16string(u"31/12/2026"))}) {
        const shr_datetime before = moment(2024, 2, 10);
        ask(picker, DTM_SETFORMATW, 0, u"dd/mm/yyyy");
        ask(picker, DTM_SETSYSTEMTIME, 0, &before);
        SetFocus(picker);
        user.press("F2");
        user.type(typed);
        user.press("Enter F2 Enter");
        EXPECT_EQ(text_of(picker), seen) << "also when it is opened and left without a change";
    }
    // A command such as one that saves takes the typed text as a whole date. Then the user types on, or
    // erases letters that were completed.
    for (const auto& [erased, letters] : {std::pair("", u"/2027"), std::pair("Backspace Backspace", u"27")}) {
        SetWindowTextW(edit, u"");
        SetFocus(edit);
        user.type(u"5/3");
        take_typed();
        EXPECT_EQ(text_of(edit), u"05/03/" + year);
        user.press(erased);
        user.type(letters);
        SetFocus(picker);
        EXPECT_EQ(text_of(edit), u"05/03/2027") << erased;
    }
    // With all of the picker marked the user types a whole date; with the caret in a field only the typed
    // fields change.
    for (const auto& [start, typed, seen] : {std::tuple("Ctrl+A", u"24.12.", u"24/12/" + year),
                                             std::tuple("Ctrl+A", u"1.2. 10:30", u"01/02/" + year),
                                             std::tuple("Ctrl+A 1 Backspace", u"24.12.", u"24/12/" + year),
                                             std::tuple("Ctrl+A", u"3.2026", std::u16string(u"3.2026")),
                                             std::tuple("Ctrl+A", u"24", std::u16string(u"24/02/2024")),
                                             std::tuple("Home", u"24.12.", std::u16string(u"24/12/2024")),
                                             std::tuple("Home", u"1.2. 10:30", std::u16string(u"01/02/2024")),
                                             std::tuple("Home", u"3.2026", std::u16string(u"10/03/2026"))})
        for (const bool is_pasted : {false, true}) {
            const shr_datetime before = moment(2024, 2, 10);
            ask(picker, DTM_SETSYSTEMTIME, 0, &before);
            SetFocus(picker);
            user.press(start);
            if (is_pasted)
                put_text_on_clipboard(typed), user.press("Ctrl+V");
            else
                user.type(typed);
            SetFocus(form.window);
            EXPECT_EQ(text_of(picker), seen) << start << testing::PrintToString(typed);
        }
}

// The text that a picker shows can be typed into it, with all of its words: in its fields, or after F2.
TEST(TypedDates, AsPickersShowThem) {
    form form;
    user user;
    const HWND picker = form.add(u"datepicker", DTS_APPCANPARSE, u"", {10, 10, 300, 32});
    const shr_datetime before = moment(2024, 2, 10, 8, 30), meant = moment(2027, 11, 5, 14, 7);
    for (const char16_t* const mask :
         {u"dd.mm.yyyy", u"'KW' dd.mm.yyyy", u"dd.mm.yyyy '(2. Termin)'", u"hh:mm 'Std'", u"'halb' hh:mm",
          u"\"Gate 2,\" hh:mm", u"d mmmm yyyy \"år\"", u"dd/mm/yy", u"dd.mm.yyyy 'Schicht' hh:mm"})
        for (const char* const start : {"Home", "F2"}) {
            ask(picker, DTM_SETFORMATW, 0, mask);
            ask(picker, DTM_SETSYSTEMTIME, 0, &meant);
            const std::u16string seen = text_of(picker);
            ask(picker, DTM_SETSYSTEMTIME, 0, &before);
            SetFocus(picker);
            user.press(start);
            user.type(seen);
            user.press("Enter");
            SetFocus(form.window);
            EXPECT_EQ(text_of(picker), seen) << start;
        }
}

// The date that was set last counts, by the user or by the program. A program that reads the date and sets
// the same one again doesn't disturb typing.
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
