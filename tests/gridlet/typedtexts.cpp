// What people see can be typed and pasted back, in each country.
#include <gtest/gtest.h>

#include "gridlet/definition/shown.h"
#include "gridlet/rows/itemtext.h"
#include "gridlet/view/items/typedmask.h"

namespace {

using namespace gridlet;

constexpr const char* countries[]{"C",     "de_CH", "de_DE", "en_GB", "en_IN", "en_US", "fr_FR",
                                  "he_IL", "hu_HU", "it_IT", "ja_JP", "ko_KR", "pl_PL", "ru_RU",
                                  "sv_SE", "th_TH", "tr_TR", "vi_VN", "zh_CN", "ar_EG"};

value item_of(type its_type, std::u16string_view plain) {
    value made;
    EXPECT_TRUE(read_item(plain, its_type, made)) << testing::PrintToString(std::u16string(plain));
    return made;
}

std::u16string shown(const value& item, const std::u16string& format, const shr::country& there) {
    element column{kinds::column, u"each", {item.type}};
    column.set[property::format] = format;
    return item_format(column, there).text(item);
}

// As it is typed or pasted into a field over another value.
std::u16string through_mask(const typed_form& form, std::u16string_view written) {
    const std::u16string its_mask = form.its_type == type::decimal ? form.format : mask_to_type(form);
    const auto mask = gui::make_text_mask(mask_kind_of(form.its_type), its_mask, *form.there);
    if (!mask) return text_behind(form, written);
    const std::u16string before =
        mask->shown(form.its_type == type::decimal ? u"7.5" : u"2019-08-23 08:30:00");
    return mask->begun_value(mask->pasted(before, 0, before.size(), written).text, form.this_year);
}

TEST(TypedTexts, AreReadAsTheyAreShown) {
    const struct {
        type its_type;
        std::vector<const char16_t*> formats;
        std::vector<const char16_t*> values;
    } rows[]{
        {type::date,
         {u"", u"[shortdate]", u"[longdate]", u"ddd [shortdate]", u"dddd, d. mmmm yyyy", u"mmm d, yyyy",
          u"d mmm yyyy", u"dd/mm/yy", u"mm/dd/yyyy", u"yyyy. mm. dd.", u"yyyymmdd", u"'le' d mmmm yyyy"},
         {u"2026-03-05", u"2026-05-03", u"2026-12-29", u"2027-01-01", u"2028-11-12"}},
        {type::datetime,
         {u"", u"[shortdate] hh:mm", u"[longdate] [time]", u"ddd d mmm yyyy, h:mm am/pm", u"dd.mm.yy hh:mm"},
         {u"2026-03-05 14:07:00", u"2026-12-11 00:30:00", u"2027-01-31 12:00:00"}},
        {type::time,
         {u"", u"hh:mm", u"h:mm am/pm", u"[time]", u"hh.mm"},
         {u"14:07:00", u"00:30:00", u"09:05:00"}},
        {type::decimal,
         {u"", u"#,##0.00", u"0.0%", u"#,##0.00 €", u"$#,##0.00;($#,##0.00)", u"#,##0.00;#,##0.00-",
          u"0.00E+00", u"[general] kg", u"€ #,##0.00;-€ #,##0.00", u"0000", u"#,##0 \"pieces\""},
         {u"0", u"7", u"-12", u"1250", u"-1234567", u"0.5", u"-0.25", u"1234.5", u"-1234567.25"}},
    };
    for (const char* const name : countries) {
        const shr::country& there = *shr::find_country(name);
        for (const auto& [its_type, formats, values] : rows)
            for (const char16_t* const format : formats)
                for (const char16_t* const plain : values) {
                    // Some formats round.
                    const std::u16string seen = shown(item_of(its_type, plain), format, there);
                    const typed_form form{its_type, &there, format};
                    EXPECT_EQ(shown(item_of(its_type, text_behind(form, seen)), format, there), seen) << name;
                    EXPECT_EQ(shown(item_of(its_type, through_mask(form, seen)), format, there), seen)
                        << name << " in a mask";
                }
    }
}

TEST(TypedTexts, AreNoneWhenNobodyMeansThem) {
    const struct {
        const char* country;
        type its_type;
        const char16_t *written, *plain;  // none: refused
    } rows[]{
        {"en_GB", type::decimal, u"0,005", u""},
        {"en_GB", type::decimal, u"1,23", u""},
        {"en_GB", type::decimal, u"12,34,567", u""},
        {"en_GB", type::decimal, u"12,345,678", u"12345678"},
        {"en_IN", type::decimal, u"12,34,567.5", u"1234567.5"},
        {"en_IN", type::decimal, u"1,234,567", u"1234567"},
        {"en_IN", type::decimal, u"123,45,678", u""},
        {"de_DE", type::decimal, u"0,005", u"0.005"},
        {"de_DE", type::decimal, u"(1.250 €)", u"-1250"},
        {"sv_SE", type::decimal, u"\u22121\u202F250,50 kr", u"-1250.50"},
        {"pl_PL", type::decimal, u"12,5\u00A0zł-", u"-12.5"},
        {"fr_FR", type::decimal, u"12 50", u""},
        {"fr_FR", type::decimal, u"12\t500", u""},
        {"de_DE", type::decimal, u"12,5 Mio", u""},
        {"de_DE", type::date, u"11-7-1982", u"1982-07-11"},
        {"de_DE", type::datetime, u"11-7-1982 14:35", u"1982-07-11 14:35:00"},
        {"C", type::date, u"5.3.26", u"2026-03-05"},
        {"hu_HU", type::date, u"26.03.05", u"2026-03-05"},
        {"hu_HU", type::date, u"2026. 12. 30.", u"2026-12-30"},
        {"sv_SE", type::date, u"5/3 2026", u"2026-03-05"},
        {"en_GB", type::date, u"30/12", u"2024-12-30"},
        {"en_GB", type::datetime, u"30/12 9:15", u"2024-12-30 09:15:00"},
        {"en_US", type::date, u"12/30", u"2024-12-30"},
        {"de_DE", type::date, u"30. Dez.", u"2024-12-30"},
        {"sv_SE", type::date, u"12-30", u"2024-12-30"},
        {"sv_SE", type::date, u"30/12", u"2024-12-30"},
        {"hu_HU", type::date, u"12.30.", u"2024-12-30"},
        {"en_GB", type::date, u"12/30", u""},
        {"en_US", type::date, u"5.3", u""},
        {"en_GB", type::date, u"12/2026", u""},
    };
    for (const auto& each : rows) {
        value item;
        const std::u16string plain =
            text_behind({each.its_type, shr::find_country(each.country), {}, 2024}, each.written);
        EXPECT_EQ(read_item(plain, each.its_type, item) ? text_of(item) : u"", each.plain)
            << each.country << testing::PrintToString(each.written);
    }
}

}  // namespace
