// What a Gridlet shows can be typed and pasted back, in each country.
#include <gtest/gtest.h>

#include "gridlet/definition/shown.h"
#include "gridlet/rows/itemtext.h"
#include "gridlet/view/items/typedmask.h"

namespace {

using namespace gridlet;

// Each name must be known to find_country, because the test dereferences its result unchecked.
constexpr const char* countries[]{"C",     "de_CH", "de_DE", "en_GB", "en_IN", "en_US", "fr_FR",
                                  "he_IL", "hu_HU", "it_IT", "ja_JP", "ko_KR", "pl_PL", "ru_RU",
                                  "sv_SE", "th_TH", "tr_TR", "vi_VN", "zh_CN", "ar_EG"};

// A plain text that can't be read fails the test but doesn't stop it, so the caller goes on with
// whatever read_item has left in the value.
value item_of(type its_type, std::u16string_view plain) {
    value made;
    EXPECT_TRUE(read_item(plain, its_type, made)) << testing::PrintToString(std::u16string(plain));
    return made;
}

// Formats an item through a column element made just for this, so the text comes from item_format
// with the given format and country, and no Gridlet is needed.
std::u16string shown(const value& item, const std::u16string& format, const shr::country& there) {
    element column{kinds::column, u"each", {item.type}};
    column.set[property::format] = format;
    return item_format(column, there).text(item);
}

// Types or pastes a text into a field with a mask, over another value.
std::u16string through_mask(const typed_form& form, std::u16string_view written, bool is_typed) {
    // A decimal uses its display format as the mask, while the other types have theirs derived
    // from the form by mask_to_type.
    const std::u16string its_mask = form.its_type == type::decimal ? form.format : mask_to_type(form);
    const auto mask = gui::make_text_mask(mask_kind_of(form.its_type), its_mask, *form.there);
    // Some forms get no mask; their text is then read as in a plain field.
    if (!mask) return text_behind(form, written);
    // The field first shows another value, and the whole of it is selected and replaced. Digits
    // that stayed behind from 7.5 or from 2019 would spoil the value that is read.
    const std::u16string before =
        mask->shown(form.its_type == type::decimal ? u"7.5" : u"2019-08-23 08:30:00");
    const gui::masked_text made = is_typed ? mask->typed(before, 0, before.size(), written)
                                           : mask->pasted(before, 0, before.size(), written);
    return mask->begun_value(made.text, form.this_year);
}

// Every format is tried with every value of its type in every listed country, in three ways: read
// directly, pasted into a mask and typed into one.
TEST(TypedTexts, AreReadAsTheyAreShown) {
    const struct {
        type its_type;
        // Several formats have digits or month names in their fixed text, such as 'Q1', "Gate 2,"
        // or "Ende Mai:". Reading back must not take these for a part of the value.
        std::vector<const char16_t*> formats;
        // The first two dates, 5 March and 3 May, turn into each other when day and month are
        // swapped, so a wrong order can't go unnoticed.
        std::vector<const char16_t*> values;
    } rows[]{
        {type::date,
         {u"", u"[shortdate]", u"[longdate]", u"ddd [shortdate]", u"dddd, d. mmmm yyyy", u"mmm d, yyyy",
          u"d mmm yyyy", u"dd/mm/yy", u"mm/dd/yyyy", u"yyyy. mm. dd.", u"yyyymmdd", u"'le' d mmmm yyyy",
          u"'KW' dd.mm.yyyy", u"yyyy \"år\" mm-dd", u"d mmmm yyyy \"år\"", u"\"Ende Mai:\" dd.mm.yyyy",
          u"'Q1' yyyy-mm-dd", u"dd/mm/yyyy '(2. Termin)'", u"yyyy\\年m\\月d\\日"},
         {u"2026-03-05", u"2026-05-03", u"2026-12-29", u"2027-01-01", u"2028-11-12"}},
        {type::datetime,
         {u"", u"[shortdate] hh:mm", u"[longdate] [time]", u"ddd d mmm yyyy, h:mm am/pm", u"dd.mm.yy hh:mm",
          u"dd.mm.yyyy 'Schicht' hh:mm", u"[shortdate] 'bis' hh:mm 'Std'"},
         {u"2026-03-05 14:07:00", u"2026-12-11 00:30:00", u"2027-01-31 12:00:00"}},
        {type::time,
         {u"", u"hh:mm", u"h:mm am/pm", u"[time]", u"hh.mm", u"hh:mm 'Std'", u"'halb' hh:mm", u"hh'h'mm",
          u"\"Gate 2,\" hh:mm"},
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
                    // Formats may round, so the shown texts are compared.
                    const std::u16string seen = shown(item_of(its_type, plain), format, there);
                    const typed_form form{its_type, &there, format};
                    // The value read back may differ from the first one as long as it looks the
                    // same: -1234567.25 in 0.00E+00 shows as -1.23E+06, is read as -1230000 and
                    // shows as -1.23E+06 again.
                    EXPECT_EQ(shown(item_of(its_type, text_behind(form, seen)), format, there), seen) << name;
                    for (const bool is_typed : {false, true})
                        EXPECT_EQ(shown(item_of(its_type, through_mask(form, seen, is_typed)), format, there),
                                  seen)
                            << name << " in a mask, typed: " << is_typed;
                }
    }
}

// In a column with a percent format, a number means hundredths whether or not the sign is written:
// "12,5" and "12,5 %" both give 0.125, and "150" gives 1.5. Texts that are no such number, such as
// "12 %%" or "twelve", come back as they were written.
TEST(TypedTexts, AreHundredthsWhereTheseAreShown) {
    const shr::country& there = *shr::find_country("de_DE");
    constexpr const char16_t* rows[][2] = {
        {u"12,5", u"0.125"},   {u"12,5 %", u"0.125"}, {u"12,55%", u"0.1255"}, {u"150", u"1.5"},
        {u"-3%", u"-0.03"},    {u"0,5", u"0.005"},    {u"12 %%", u"12 %%"},   {u"", u""},
        {u"twelve", u"twelve"}};
    const typed_form form{type::decimal, &there, u"0.0%"};
    for (const auto& [written, plain] : rows) {
        EXPECT_EQ(typed_behind(form, written), plain);
        // The way back must agree: 0.125 is offered for typing as "12,5%", which gives 0.125
        // again. Texts that can't be read have to survive both conversions, too.
        EXPECT_EQ(typed_behind(form, text_to_type(form, plain)), plain);
    }
    EXPECT_EQ(text_to_type(form, u"0.1250"), u"12,5%");
    // Without a percent sign, or with one that is only quoted text, nothing is divided: 12,5 stays
    // 12.5.
    for (const char16_t* const format : {u"0.0", u"0.0 '%'"})
        EXPECT_EQ(typed_behind({type::decimal, &there, format}, u"12,5"), u"12.5");
    EXPECT_EQ(text_behind({type::decimal, &there, u"0.0 '%'"}, u"5,5 %"), u"5.5") << "as it shows 5.5";
    // A whole number can't hold hundredths, so 12 stays 12 in spite of the percent format.
    EXPECT_EQ(typed_behind({type::int64, &there, u"0%"}, u"12"), u"12");
}

// A text that is ambiguous, or has something left over, is refused rather than guessed. In en_GB
// the comma separates groups of three digits, so "1,23" is no number, while "12,345,678" is one.
// In en_IN groups of two are accepted before the last three, and so are plain groups of three.
TEST(TypedTexts, AreNoneWhenNoUserMeansThem) {
    const struct {
        // The country decides the order of day and month: "30/12" is read in en_GB, but "12/30"
        // only in en_US. sv_SE reads both "12-30" and "30/12" as 30 December.
        const char* country;
        // A date column accepts a time of midnight but refuses 13:00, which it would lose. A
        // weekday must fit its date: 5 May 2026 is a Tuesday, so "Di 5.5.26 14:30" is read and "Di
        // 6.5.26 14:30" is not. In Slovak, "št" is Thursday and "st" is Wednesday, so the accent
        // counts.
        type its_type;
        const char16_t *written, *plain;  // null: refused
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
        {"C", type::date, u"2026-03-05 00:00:00", u"2026-03-05"},
        {"en_GB", type::date, u"2026-03-05T00:00:00.000Z", u"2026-03-05"},
        {"de_DE", type::date, u"05.03.2026 00:00", u"2026-03-05"},
        {"C", type::date, u"2026-03-05 13:00:00", u""},
        {"en_GB", type::date, u"12/30", u""},
        {"en_US", type::date, u"5.3", u""},
        {"en_GB", type::date, u"12/2026", u""},
        {"en_GB", type::date, u"1/3/20266", u""},
        {"en_GB", type::date, u"250269991234567", u""},
        {"en_GB", type::date, u"250269991234567", u""},
        {"en_GB", type::date, u"2.251/3/2026", u""},
        {"de_DE", type::date, u"12 Stueck Mai 40", u""},
        {"de_DE", type::date, u"Bestellung 5 Mai 26", u""},
        {"de_DE", type::date, u"Bestellung 5.5.26", u""},
        {"de_DE", type::datetime, u"Bestellung 5.5.26", u""},
        {"de_DE", type::datetime, u"Di 5.5.26 14:30", u"2026-05-05 14:30:00"},
        {"de_DE", type::datetime, u"Di 6.5.26 14:30", u""},
        {"sk_SK", type::date, u"št 5.3.2026", u"2026-03-05"},
        {"sk_SK", type::date, u"st 4.3.2026", u"2026-03-04"},
        {"de_DE", type::datetime, u"Di 6. Mai 26 14:30", u""},
        {"de_DE", type::datetime, u"Bestellung Di 5.5.26 14:30", u""},
        {"de_DE", type::datetime, u"5.5.26 Bestellung", u""},
        {"de_DE", type::datetime, u"5. Mai 26 Bestellung", u""},
        {"de_DE", type::datetime, u"5.5.26 Bestellung 14:30", u""},
        {"de_DE", type::date, u"5 Mai 26 A", u""},
    };
    for (const auto& each : rows) {
        value item;
        // The form is given 2024 as the current year, so "30/12" becomes 2024-12-30 whatever the
        // clock says.
        const std::u16string plain =
            text_behind({each.its_type, shr::find_country(each.country), {}, 2024}, each.written);
        // What text_behind gives for a refused text need not be empty; it is enough that read_item
        // can't read it. The text used then is the one that refused rows have as their plain
        // value.
        EXPECT_EQ(read_item(plain, each.its_type, item) ? text_of(item) : u"", each.plain)
            << each.country << testing::PrintToString(each.written);
    }
    // The format has no day, so the first of the month is taken.
    EXPECT_EQ(text_behind({type::date, shr::find_country("de_DE"), u"mmmm yyyy"}, u"März 2026"),
              u"2026-03-01")
        << "its column shows no day";
}

// What users write in each country, typed and pasted, gives the value that they mean, or none when it is
// ambiguous.
TEST(TypedTexts, AreWrittenAsInTheirCountry) {
    struct writing {
        const char* country;
        const char16_t* text;
    };
    // Each row has one value and the writings that must all lead to it, or writings that must all
    // be refused. Country matters here as well: "12:50" is 12.5 in sv_SE and refused in en_GB, and
    // "1,15" is a time in it_IT.
    const struct {
        type its_type;
        // Minutes and hundredths need both digits, so "9,5" is no time and "12:5" no amount. Years
        // of other calendars are refused, not converted, as with 2569 in th_TH or 1404 in fa_IR.
        const char16_t* plain;
        std::vector<writing> written;
    } rows[]{
        {type::time,
         u"14:30:00",
         {{"C", u"14:30"},          {"fr_FR", u"14h30"},       {"fr_CA", u"14 h 30 min"},
          {"nl_BE", u"14u30"},      {"nl_NL", u"14.30 uur"},   {"de_DE", u"14 Uhr 30"},
          {"sv_SE", u"kl. 14.30"},  {"fi_FI", u"klo 14.30"},   {"it_IT", u"ore 14,30"},
          {"ru_RU", u"14-30"},      {"ru_RU", u"14 ч 30 мин"}, {"pl_PL", u"godz. 14:30"},
          {"en_US", u"2:30 PM"},    {"en_GB", u"2.30 p.m."},   {"en_GB", u"1430 hrs"},
          {"es_ES", u"2:30 p. m."}, {"el_GR", u"2:30 μ.μ."},   {"ja_JP", u"午後2時30分"},
          {"ja_JP", u"１４：３０"}, {"zh_CN", u"下午2:30"},    {"ko_KR", u"오후 2시 30분"},
          {"ar_EG", u"٢:٣٠ م"}}},
        {type::time,
         u"14:00:00",
         {{"fr_FR", u"14h"}, {"de_DE", u"14 Uhr"}, {"en_GB", u"2pm"}, {"da_DK", u"kl. 14"}}},
        {type::time,
         u"09:00:00",
         {{"C", u"9"}, {"fr_FR", u"9 h"}, {"en_GB", u"9 o'clock"}, {"en_US", u"9 a.m."}}},
        {type::time, u"01:15:00", {{"nl_BE", u"1u15"}, {"ja_JP", u"1時15分"}, {"it_IT", u"1,15"}}},
        {type::time,
         u"",
         {{"de_DE", u"halb 3"},
          {"sv_SE", u"halv 3"},
          {"en_GB", u"quarter to 3"},
          {"fr_FR", u"8h du soir"},
          {"de_DE", u"9,5"},
          {"C", u"14x30"},
          {"C", u"30"}}},
        {type::datetime,
         u"2026-03-05 14:30:00",
         {{"fr_FR", u"5 mars 2026 à 14h30"},
          {"de_DE", u"am 5.3.2026 um 14 Uhr 30"},
          {"es_ES", u"5 de marzo de 2026 a las 2:30 p. m."},
          {"ja_JP", u"2026年3月5日 午後2時30分"}}},
        {type::decimal,
         u"12.5",
         {{"sv_SE", u"12:50"},
          {"fr_FR", u"12€50"},
          {"fr_FR", u"12,50 €"},
          {"C", u"12.50"},
          {"ar_EG", u"١٢٫٥٠"},
          {"ja_JP", u"１２．５"}}},
        {type::decimal,
         u"1250.75",
         {{"sv_SE", u"1250:75"}, {"sv_SE", u"1 250:75 kr"}, {"fa_IR", u"۱۲۵۰٫۷۵"}}},
        {type::decimal,
         u"12",
         {{"de_DE", u"12,-"},
          {"de_DE", u"12,– €"},
          {"de_CH", u"12.–"},
          {"nb_NO", u"kr 12,-"},
          {"sv_SE", u"12:-"},
          {"en_IN", u"12/-"}}},
        {type::decimal, u"-12", {{"de_DE", u"12-"}, {"de_DE", u"-12,-"}, {"C", u"\u221212"}, {"C", u"(12)"}}},
        {type::decimal,
         u"",
         {{"en_GB", u"12:50"},
          {"sv_SE", u"12:5"},
          {"en_GB", u"12·50"},
          {"C", u"1/2"},
          {"C", u"12x5"},
          {"fr_FR", u"12F50"},
          {"ja_JP", u"3万5000"},
          {"es_ES", u"12'50"}}},
        {type::date,
         u"2026-03-05",
         {{"da_DK", u"5/3-26"},
          {"da_DK", u"den 5. marts 2026"},
          {"es_ES", u"jueves, 5 de marzo de 2026"},
          {"de_DE", u"am 5. März 2026"},
          {"de_DE", u"am 5.3.2026"},
          {"fr_FR", u"le 5/3/2026"},
          {"it_IT", u"il 5 marzo 2026"},
          {"pl_PL", u"dnia 5 marca 2026 r."},
          {"ru_RU", u"5 марта 2026 г."},
          {"vi_VN", u"Thứ Năm, 5 tháng 3, 2026"},
          {"sv_SE", u"5/3 2026"},
          {"en_GB", u"5th March 2026"},
          {"pt_BR", u"5 de março de 2026"},
          {"hr_HR", u"5. 3. 2026."},
          {"lt_LT", u"2026 m. kovo 5 d."},
          {"lv_LV", u"2026. gada 5. marts"},
          {"ja_JP", u"2026年3月5日"},
          {"ko_KR", u"26.3.5"},
          {"ar_EG", u"٥/٣/٢٠٢٦"}}},
        {type::date,
         u"2024-03-05",
         {{"ja_JP", u"3/5"}, {"ja_JP", u"3月5日"}, {"de_DE", u"5.3."}, {"sv_SE", u"03-05"}}},
        {type::date,
         u"",
         {{"ja_JP", u"5/3/2026"},
          {"ja_JP", u"令和8年3月5日"},
          {"th_TH", u"5/3/2569"},
          {"th_TH", u"5/3/69"},
          {"th_TH", u"5/3/26"},
          {"fa_IR", u"4/12/14"},
          {"fa_IR", u"1404/12/14"},
          {"en_GB", u"12/31/2026"},
          {"en_GB", u"1/3/20266"},
          {"en_GB", u"2.251/3/2026"}}},
    };
    // Fills in dates written without a year, so "5.3." must give 2024-03-05.
    constexpr int year = 2024;
    for (const auto& [its_type, plain, written] : rows)
        for (const auto& [country, text] : written) {
            const typed_form form{its_type, shr::find_country(country), {}, year};
            // No mask is passed, so the default one for the type is used. Unlike in through_mask,
            // the result is dereferenced unchecked, so time, datetime, decimal and date must each
            // have one in every country of the table.
            const auto mask = gui::make_text_mask(mask_kind_of(its_type), {}, *form.there);
            // Only the mask gets the text with its digits converted. text_behind below gets it as
            // written and has to read digits such as those of "１４：３０" itself.
            const std::u16string empty = mask->shown(u""),
                                 letters = shr::with_usual_digits(text, *form.there);
            // The text is finished before its value is taken, which through_mask leaves out. Both
            // calls get the year, as the writing may lack one.
            const auto value_of = [&](const gui::masked_text& made) {
                return mask->begun_value(mask->finished(made.text, year), year);
            };
            // The position in this array is the number in the failure message: 0 is read without a
            // mask, 1 is typed and 2 is pasted. Both masks start empty with nothing selected.
            const std::u16string ways[]{text_behind(form, text), value_of(mask->typed(empty, 0, 0, letters)),
                                        value_of(mask->pasted(empty, 0, 0, letters))};
            for (const std::u16string& each : ways) {
                value item;
                const bool is_read = read_typed(each, its_type, *form.there, item);
                // text_of keeps zeros at the end, as "-1250.50" in the earlier table shows.
                // Decimals go through comparable_text instead, so that "12,50 €" and "１２．５" both
                // match 12.5.
                EXPECT_EQ(!is_read                    ? u""
                          : its_type == type::decimal ? comparable_text(item)
                                                      : text_of(item),
                          plain)
                    << country << testing::PrintToString(text) << " in way " << &each - ways;
            }
        }
}

}  // namespace
