#include "gui/controls/masks/textmask.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

namespace {

using namespace gui;

struct typed_case {
    mask_kind kind;
    const char16_t *mask, *typed, *text, *value;  // | in the text is the caret
    const char* country = "C";
};

std::unique_ptr<text_mask> make(mask_kind kind, std::u16string_view mask, const char* country = "C") {
    return make_text_mask(kind, mask, *shr::find_country(country));
}

// Returns what an empty edit shows after these letters are typed; < is the backspace key.
masked_text typed_into(const text_mask& mask, std::u16string_view letters) {
    masked_text before{mask.shown(u""), 0}, now = before;
    for (std::size_t first = 0, at = 0; at < letters.size(); ++at) {
        if (letters[at] == u'<') {
            now = before = mask.replaced(now.text, now.caret ? now.caret - 1 : 0, now.caret, {});
            first = at + 1;
        } else if (mask.takes(letters[at])) {
            now = mask.typed(before.text, before.caret, before.caret, letters.substr(first, at + 1 - first));
        }
    }
    return now;
}

TEST(TextMasks, AreFilledInAsPeopleType) {
    using enum mask_kind;
    const typed_case cases[]{
        {text, u"(###) ###-####", u"5551234", u"(555) 123-4|___", u"5551234"},
        {text, u"(###) ###-####", u"(555) 123", u"(555) 123-|____", u"555123"},
        {text, u"(###) ###-####", u"030 12 34 567", u"(030) 123-4567|", u"0301234567"},
        {text, u"(###) ###-####", u"+49 30-123456", u"(493) 012-3456|", u"4930123456"},
        {text, u"!!-##", u"abc12x", u"AB-12|", u"AB12"},
        {text, u"^@\\#@", u"ABC", u"aB#C|", u"aBC"},
        {text, u"", u"any text", u"any text|", u"any text"},
        {number, u"#,##0.00", u"1234567.891", u"1,234,567.89|", u"1234567.89"},
        {number, u"#,##0.00", u"5", u"5|.00", u"5"},
        {number, u"#,##0.00", u"1234", u"1,234|.00", u"1234"},
        {number, u"#,##0.00", u"1234<", u"123|.00", u"123"},
        {number, u"#,##0.00", u"5<", u"|", u""},
        {number, u"#,##0.00", u".5", u"0.5|0", u"0.5"},
        {number, u"#,##0.00", u"12.<3", u"123|.00", u"123"},
        {number, u"#,##0.00", u"12-", u"-12|.00", u"-12"},
        {number, u"#,##0.00", u"-7", u"-7|.00", u"-7"},
        {number, u"$#,##0;($#,##0)", u"1500-", u"($1,500|)", u"-1500"},
        {number, u"0.0#%", u"12.5", u"12.5|%", u"0.125"},
        {number, u"0.00 kg", u"5k", u"5|.00 kg", u"5"},
        {number, u"0.00 kg", u"5g", u"5g| kg", u""},
        {number, u"000", u"7", u"007|", u"7"},
        {number, u"0", u"0012.5", u"0012.5|", u""},
        {number, u"", u"-3.25", u"-3.25|", u"-3.25"},
        {date, u"dd.mm.yyyy", u"05032026", u"05.03.2026|", u"2026-03-05"},
        {date, u"dd.mm.yyyy", u"5.3.2026", u"05.03.2026|", u"2026-03-05"},
        {date, u"dd.mm.yyyy", u"4526", u"04.05.26|__", u"2026-05-04"},
        {date, u"dd.mm.yyyy", u"5.3.26", u"05.03.26|__", u"2026-03-05"},
        {date, u"dd.mm.yyyy", u"5.3.202", u"05.03.202|_", u""},
        {date, u"dd.mm.yyyy", u"31", u"31.|__.____", u""},
        {date, u"", u"20261231", u"2026-12-31|", u"2026-12-31"},
        {date, u"", u"99-3-5", u"1999-03-05|", u"1999-03-05"},
        {time, u"hh:mm", u"930", u"09:30|", u"09:30:00"},
        {time, u"hh:mm", u"0612345678", u"0612345678|", u""},
        {time, u"h:mm am/pm", u"0930p", u"09:30 PM|", u"21:30:00"},
        {datetime, u"", u"202601020304", u"2026-01-02 03:04:|__", u""},
        {number, u"#,##0.00", u"1234,5", u"1\u00A0234,5|0", u"1234.5", "de_DE"},
        {number, u"#,##0.00", u"1.234,50", u"1\u00A0234,50|", u"1234.5", "de_DE"},
        {number, u"", u"-3,25", u"-3,25|", u"-3.25", "sv_SE"},
        {date, u"", u"05032026", u"05.03.2026|", u"2026-03-05", "de_DE"},
        {date, u"", u"3/5/26", u"03.05.26|__", u"2026-05-03", "fr_CH"},
        {date, u"", u"260305", u"2026-03-05|", u"2026-03-05", "sv_SE"},
        {date, u"", u"201231", u"2020-12-31|", u"2020-12-31", "sv_SE"},
        {date, u"", u"20101205", u"2010-12-05|", u"2010-12-05", "sv_SE"},
        {date, u"", u"20260305", u"2026-03-05|", u"2026-03-05", "sv_SE"},
        {date, u"", u"3-5-26", u"03/05/26|__", u"2026-03-05", "en_US"},
        {date, u"dd/mm/yy", u"5-3-26", u"05/03/26|", u"2026-03-05", "th_TH"},
        {date, u"yy-mm-dd", u"26-3-5", u"26-03-05|", u"2026-03-05", "th_TH"},
        {date, u"dd/mm/yyyy", u"5/3/69", u"05/03/69|__", u"", "th_TH"},
    };
    for (const typed_case& each : cases) {
        const auto mask = make(each.kind, each.mask, each.country);
        ASSERT_TRUE(mask) << testing::PrintToString(each.mask);
        masked_text made = typed_into(*mask, each.typed);
        EXPECT_EQ(mask->value(made.text), each.value) << testing::PrintToString(each.typed);
        EXPECT_EQ(made.text.insert(made.caret, u"|"), each.text) << testing::PrintToString(each.typed);
    }
}

TEST(TextMasks, ShowValues) {
    using enum mask_kind;
    const typed_case cases[]{
        {number, u"#,##0.00", u"1234.567", u"1,234.57", u"1234.57"},
        {number, u"#,##0.00", u"1,234.5", u"1,234.50", u"1234.5"},
        {number, u"0%", u"0.25", u"25%", u"0.25"},
        {number, u"#,##0.00", u"12E45", u"12E45", u""},
        {date, u"dd.mm.yyyy", u"2026-03-05", u"05.03.2026", u"2026-03-05"},
        {date, u"dd.mm.yyyy", u"05.03.2026", u"05.03.2026", u"2026-03-05"},
        {date, u"dd.mm.yyyy", u"31.02.2026", u"31.02.2026", u""},
        {text, u"(###) ###", u"123456", u"(123) 456", u"123456"},
        {text, u"(###) ###", u"(123) 456", u"(123) 456", u"123456"},
    };
    for (const typed_case& each : cases) {
        const auto mask = make(each.kind, each.mask, each.country);
        EXPECT_EQ(mask->shown(each.typed), each.text);
        EXPECT_EQ(mask->value(mask->shown(each.typed)), each.value);
    }
    const auto euros = make(number, u"#,##0.00 €", "de_DE");
    EXPECT_EQ(euros->shown(u"1234.5"), u"1\u00A0234,50 €");
    for (const char16_t* pasted : {u"1.234,50", u"1,234.50", u"1234.5"})
        EXPECT_EQ(euros->replaced({}, 0, 0, pasted).text, u"1\u00A0234,50 €");
    const auto weight = make(number, u"0.00 kg");
    EXPECT_EQ(weight->value(weight->pasted({}, 0, 0, u"500 kg").text), u"500");
    EXPECT_EQ(weight->value(weight->pasted({}, 0, 0, u"500 g").text), u"");
    const auto phone = make(text, u"(###) ###-####");
    EXPECT_EQ(phone->pasted(u"(___) ___-____", 0, 14, u"+49 30 123456 ").text, u"(493) 012-3456");
    EXPECT_EQ(phone->pasted(u"(030) ___-____", 0, 14, u"+49 30 1234567").text, u"(030) ___-____")
        << "cut, it would be another number";
    EXPECT_EQ(make(date, u"dd.mm.yyyy")->finished(u"31.02.2026"), u"31.02.2026");
    EXPECT_EQ(make(date, u"dd.mm.yyyy")->finished(u"05.03.26__"), u"05.03.2026");
    for (const auto& [typed, moment] : {std::pair(u"05/03/2026 __:__:__ _M", u"2026-03-05 00:00:00"),
                                        std::pair(u"05/03/2026 02:1_:__ _M", u"2026-03-05 02:01:00"),
                                        std::pair(u"05/__/____ __:__:__ _M", u"")})
        EXPECT_EQ(make(datetime, u"dd/mm/yyyy hh:mm:ss am/pm")->begun_value(typed), moment);
    for (const auto& [typed, moment] :  // typed without am or pm
         {std::pair(u"9:05", u"09:05:00"), std::pair(u"12:05", u"12:05:00"), std::pair(u"9", u"09:00:00")}) {
        const auto mask = make(time, u"h:mm am/pm");
        EXPECT_EQ(mask->begun_value(mask->replaced({}, 0, 0, typed).text), moment);
    }
    EXPECT_EQ(make(text, u"##-##")->seen(u"12-3_"), u"12-3");
    EXPECT_EQ(make(text, u"##-##")->seen(u"__-__"), u"");
}

// The text that a mask shows can be typed and pasted into the same mask, with all of its words.
TEST(TextMasks, TakeWhatTheyShow) {
    using enum mask_kind;
    const struct {
        mask_kind kind;
        std::vector<const char16_t*> masks, values;
    } rows[]{
        {date,
         {u"", u"dd.mm.yyyy", u"dd/mm/yy", u"yyyymmdd", u"'KW' dd.mm.yyyy", u"yyyy \"år\"", u"mm/yyyy",
          u"yyyy\\年m\\月d\\日", u"'Q1' yyyy-mm-dd", u"dd.mm.yyyy '(2. Termin)'", u"\"Ende Mai:\" dd.mm.yy"},
         {u"2026-03-05", u"2027-12-31", u"1999-11-10"}},
        {time,
         {u"", u"hh:mm", u"h:mm am/pm", u"hh:mm 'Std'", u"hh 'Std' mm 'Min'", u"'halb' hh:mm", u"hh'h'mm",
          u"\"Gate 2,\" hh:mm", u"mm:ss", u"hh:mm 'am Platz'"},
         {u"14:07:00", u"00:30:00", u"09:05:00", u"12:00:00"}},
        {datetime,
         {u"", u"dd.mm.yyyy hh:mm", u"'am' dd.mm.yyyy 'um' hh:mm 'Uhr'", u"dd.mm.yyyy 'Schicht' hh:mm",
          u"hh:mm 'vom' dd/mm/yy"},
         {u"2026-03-05 14:07:00", u"2027-12-31 00:30:00"}},
    };
    for (const char* const country :
         {"C", "de_DE", "en_US", "fr_FR", "hu_HU", "ja_JP", "sv_SE", "th_TH", "ar_EG"})
        for (const auto& [kind, masks, values] : rows)
            for (const char16_t* const form : masks)
                for (const char16_t* const value : values) {
                    const auto mask = make(kind, form, country);
                    ASSERT_TRUE(mask) << testing::PrintToString(form);
                    const std::u16string seen = mask->shown(value), own = mask->value(seen),
                                         before = mask->shown(values.back());
                    ASSERT_FALSE(own.empty()) << country << testing::PrintToString(seen);
                    const std::u16string ways[]{typed_into(*mask, seen).text,
                                                mask->typed(before, 0, before.size(), seen).text,
                                                mask->pasted(before, 0, before.size(), seen).text,
                                                mask->pasted(mask->shown(u""), 0, 0, seen).text};
                    for (const std::u16string& each : ways)
                        EXPECT_EQ(mask->value(mask->finished(each)), own)
                            << country << testing::PrintToString(seen) << " in way " << &each - ways;
                }
}

// A date may be typed or pasted in another order than that of the mask. The mask reads it from the whole
// text: at each letter, an edit passes on all that have been typed so far.
TEST(TextMasks, TakeDatesInAnyOrder) {
    const struct {
        const char16_t *mask, *written, *text;
        const char* country = "C";
    } cases[]{
        {u"dd.mm.yyyy", u"2026-12-31", u"31.12.2026|"},
        {u"dd.mm.yyyy", u"2026-1", u"__.1|_.2026"},
        {u"dd.mm.yyyy", u"2026-3-5", u"05.03.2026|"},
        {u"mm/dd/yyyy", u"5.3.2026", u"03/05/2026|"},
        {u"", u"5.3.2026", u"2026-03-05|"},
        {u"", u"12/31/2026", u"2026-12-31|"},
        {u"yyyy-mm-dd", u"3/5/26", u"26|__-05-03", "de_DE"},
        {u"dd.mm.yy", u"5.3.2026", u"05.03.26|"},
        {u"dd.mm.yyyy", u"17032026", u"17.03.2026|"},
        {u"dd.mm.yyyy", u"170326", u"17.03.26|__"},
        {u"dd.mm.yyyy", u"20260317", u"17.03.2026|"},
        {u"dd.mm.yyyy", u"20101203", u"03.12.2010|"},
        {u"mm/dd/yyyy", u"20260317", u"03/17/2026|"},
        {u"dd.mm.yy", u"17032026", u"17.03.26|"},
        {u"dd.mm.yyyy", u"31129999", u"31.12.9999|"},
        {u"dd.mm.yyyy", u"5032026", u"05.03.2026|"},
    };
    for (const auto& each : cases) {
        const auto mask = make(mask_kind::date, each.mask, each.country);
        masked_text made = mask->replaced(mask->shown(u""), 0, 10, each.written);
        EXPECT_EQ(made.text.insert(made.caret, u"|"), each.text);
    }
    for (const char16_t* none : {u"2026031", u"2022031", u"20260231", u"31022026", u"99999999", u"991231"}) {
        const auto mask = make(mask_kind::date, u"dd.mm.yyyy");
        EXPECT_EQ(mask->value(mask->replaced({}, 0, 0, none).text), u"") << testing::PrintToString(none);
    }
    EXPECT_EQ(make(mask_kind::date, u"")->replaced({}, 0, 0, u"17032026").text, u"1703-20-26");
    EXPECT_EQ(make(mask_kind::date, u"dd.mm.yy")->replaced({}, 0, 0, u"29022001").text, u"29.02.__");
    EXPECT_TRUE(make(mask_kind::date, u"dd.mm.yyyy dd.mm")
                    ->replaced({}, 0, 0, u"17032026")
                    .text.starts_with(u"17.03.2026"));
    const auto moment = make(mask_kind::datetime, u"dd.mm.yyyy hh:mm");
    for (const char16_t* typed : {u"2026-12-31 18:30", u"20261231 1830", u"202612311830", u"311220261830"})
        EXPECT_EQ(moment->replaced({}, 0, 0, typed).text, u"31.12.2026 18:30");
    EXPECT_EQ(make(mask_kind::datetime, u"hh:mm dd.mm.yyyy")->replaced({}, 0, 0, u"183011032026").text,
              u"18:30 11.03.2026");
}

TEST(TextMasks, Step) {
    using enum mask_kind;
    const auto step = [](mask_kind kind, const char16_t* mask, const char16_t* text, std::size_t caret,
                         int by, double increment = 1) {
        return make(kind, mask)->stepped(text, caret, by, increment).text;
    };
    EXPECT_EQ(step(number, u"#,##0.00", u"999.50", 3, 1, 0.5), u"1,000.00");
    EXPECT_EQ(step(number, u"0", u"", 0, -1, 5), u"-5");
    EXPECT_EQ(step(date, u"dd.mm.yyyy", u"31.01.2026", 4, 1), u"28.02.2026");
    EXPECT_EQ(step(date, u"dd.mm.yyyy", u"28.02.2026", 0, 1), u"01.02.2026");
    EXPECT_EQ(step(time, u"hh:mm", u"23:59", 1, 1), u"00:59");
}

// Types and pastes any letters at any place. Afterwards the caret stands within the text, and its value stays
// the same when the text is finished or shown again.
TEST(TextMasks, TakeAnyLettersAnywhere) {
    std::mt19937 random(1);
    const auto next = [&](std::size_t count) { return random() % count; };
    constexpr std::u16string_view letters = u"0123456789012345678901234567890123456789.,-/: '$()%APMmayhx_";
    for (const auto& [kind, all] :
         {std::pair(mask_kind::number, std::array{u"", u"0", u"#,##0.00", u"$#,##0;($#,##0)", u"0.0%"}),
          std::pair(mask_kind::date, std::array{u"", u"dd.mm.yy", u"mm/dd/yyyy", u"yyyy", u"dd.mm."}),
          std::pair(mask_kind::time, std::array{u"", u"hh:mm", u"h:mm am/pm", u"ss", u"a/p"}),
          std::pair(mask_kind::datetime,
                    std::array{u"", u"hh:mm dd.mm.yyyy", u"dd.mm.yy h a/p", u"yyyymmddhhmm", u"mm.yyyy hh"}),
          std::pair(mask_kind::text, std::array{u"", u"(###) ###-####", u"@@", u"!!-^#", u"# #"})})
        for (const char16_t* const form : all)
            for (const char* const country : {"C", "de_DE", "fr_FR"}) {
                const auto mask = make(kind, form, country);
                masked_text now{mask->shown(u""), 0};
                for (int turn = 0; turn < 2000; ++turn) {
                    std::size_t from = next(now.text.size() + 1), to = next(now.text.size() + 1);
                    if (next(3)) from = to = now.caret;
                    std::u16string typed;
                    for (std::size_t count = next(9); count; --count) typed += letters[next(letters.size())];
                    now = (mask.get()->*(next(2) ? &text_mask::typed : &text_mask::pasted))(
                        now.text, std::min(from, to), std::max(from, to), typed);
                    ASSERT_LE(now.caret, now.text.size()) << testing::PrintToString(form);
                    const std::u16string value = mask->value(now.text);
                    if (!value.empty() && kind != mask_kind::text) {
                        EXPECT_EQ(mask->value(mask->finished(now.text)), value)
                            << testing::PrintToString(form) << testing::PrintToString(now.text);
                        EXPECT_EQ(mask->value(mask->shown(mask->seen(now.text))), value)
                            << testing::PrintToString(form) << testing::PrintToString(now.text) << country;
                    }
                    if (now.text.size() > 60) now = {mask->shown(u""), 0};
                }
            }
}

TEST(TextMasks, RefuseWhatCannotBeTyped) {
    using enum mask_kind;
    const std::pair<mask_kind, const char16_t*> wrong[]{{text, u"abc"},    {number, u"abc"},
                                                        {number, u"0E+0"}, {date, u"[longdate]"},
                                                        {date, u"..."},    {mask_kind{0}, u"0"}};
    for (const auto& [kind, mask] : wrong) EXPECT_FALSE(make(kind, mask));
}

}  // namespace
