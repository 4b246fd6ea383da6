#include "com/variant.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>

#include "com/array.h"
#include "com/dates.h"
#include "com/decimals.h"
#include "com/declaredtype.h"
#include "com/dispatch.h"
#include "win/utf8.h"

namespace {

using com::variant;

variant money(std::int64_t ten_thousandths) {
    variant value(std::int64_t{0});
    value.vt = VT_CY;
    value.cyVal.int64 = ten_thousandths;
    return value;
}

variant decimal(std::uint32_t high, std::uint64_t low, std::uint8_t scale, bool is_negative = false) {
    variant value;
    value.decVal = {0, scale, static_cast<std::uint8_t>(is_negative ? 0x80 : 0), high, low};
    value.vt = VT_DECIMAL;
    return value;
}

std::string told(const variant& value) {
    variant text;
    if (value.vt == VT_BSTR) return "text " + win::to_utf8(com::view(value.bstrVal));
    if (FAILED(VariantChangeType(&text, &value, 0, VT_BSTR))) return "type " + std::to_string(value.vt);
    return win::to_utf8(com::view(text.bstrVal));
}

TEST(Variants, ChangeTheirTypeOrStayAsTheyWere) {
    constexpr std::int64_t most = std::numeric_limits<std::int64_t>::max();
    const struct {
        variant from;
        VARTYPE type;
        const char* gives;  // null: refused
        HRESULT result = S_OK;
    } changes[] = {
        // Halves are rounded to the even number.
        {2.5, VT_I4, "2"},
        {3.5, VT_I2, "4"},
        {-2.5, VT_I8, "-2"},
        {money(25'000), VT_I4, "2"},
        {decimal(0, 35, 1, true), VT_I4, "-4"},
        {40'000, VT_I2, nullptr, DISP_E_OVERFLOW},
        {-1, VT_UI4, nullptr, DISP_E_OVERFLOW},
        {3'000'000'000U, VT_I4, nullptr, DISP_E_OVERFLOW},
        {3'000'000'000U, VT_I8, "3000000000"},
        {std::numeric_limits<std::uint64_t>::max(), VT_I8, nullptr, DISP_E_OVERFLOW},
        {std::numeric_limits<std::uint64_t>::max(), VT_DECIMAL, "18446744073709551615"},
        {most, VT_UI8, "9223372036854775807"},
        {9.3e18, VT_I8, nullptr, DISP_E_OVERFLOW},
        {std::nan(""), VT_I4, nullptr, DISP_E_OVERFLOW},
        {1e300, VT_R4, nullptr, DISP_E_OVERFLOW},
        {1e300, VT_DECIMAL, nullptr, DISP_E_OVERFLOW},
        {1e15, VT_CY, nullptr, DISP_E_OVERFLOW},
        {0.1F, VT_BSTR, "text 0.1"},
        {0.1, VT_DECIMAL, "0.1"},
        {1.00004, VT_CY, "1"},
        {money(15'000), VT_BSTR, "text 1.5"},
        {money(-most), VT_R8, "-922337203685477.6"},
        {decimal(0xFFFFFFFF, ~std::uint64_t{0}, 28), VT_BSTR, "text 7.9228162514264337593543950335"},
        {u"79228162514264337593543950335.4", VT_DECIMAL, "79228162514264337593543950335"},
        {u"79228162514264337593543950336", VT_DECIMAL, nullptr, DISP_E_OVERFLOW},
        // Texts
        {u" -12.5 ", VT_R8, "-12.5"},
        {u"9223372036854775807", VT_I8, "9223372036854775807"},
        {u"1e40", VT_R8, "1e+40"},
        {u"1e40", VT_I8, nullptr, DISP_E_OVERFLOW},
        {u"12x", VT_I4, nullptr, DISP_E_TYPEMISMATCH},
        {u"", VT_I4, nullptr, DISP_E_TYPEMISMATCH},
        {std::u16string_view(u"5\0x", 3), VT_I4, nullptr, DISP_E_TYPEMISMATCH},
        {u"TRUE", VT_BOOL, "-1"},
        {u"0", VT_BOOL, "0"},
        {u"yes", VT_BOOL, nullptr, DISP_E_TYPEMISMATCH},
        {true, VT_UI1, "255"},
        {true, VT_I4, "-1"},
        {variant(), VT_R8, "0"},
        {variant(), VT_BSTR, "text "},
        // Dates
        {u"2026-12-28 07:36:00", VT_DATE, "2026-12-28 07:36:00"},
        {u"07:36", VT_DATE, "07:36:00"},
        {u"tomorrow", VT_DATE, nullptr, DISP_E_TYPEMISMATCH},
        {variant::of_date(2.5), VT_R8, "2.5"},
        {variant::of_date(-1.25), VT_BSTR, "text 1899-12-29 06:00:00"},
        {1e9, VT_DATE, nullptr, DISP_E_OVERFLOW},
        // Values that other types don't have.
        {variant::null(), VT_I4, nullptr, DISP_E_TYPEMISMATCH},
        {variant::missing(), VT_BSTR, nullptr, DISP_E_TYPEMISMATCH},
        {5, VT_DISPATCH, nullptr, DISP_E_TYPEMISMATCH},
        {5, VT_ARRAY | VT_I4, nullptr, DISP_E_TYPEMISMATCH},
        {5, VT_RECORD, nullptr, DISP_E_BADVARTYPE},
    };
    for (const auto& [from, type, gives, result] : changes) {
        SCOPED_TRACE(told(from) + " to " + std::to_string(type));
        variant value = from;
        EXPECT_EQ(value.change_type(type), result);
        EXPECT_EQ(value.vt, gives ? type : from.vt);
        EXPECT_EQ(told(value), gives ? gives : told(from));
    }
}

TEST(Variants, LeadToVariablesWithoutOwningThem) {
    std::int16_t number = 7;
    BSTR text = com::new_bstr(u"kept");
    variant any(u"inner");
    const VARIANT places[] = {com::variant_to(VT_I2, &number), com::variant_to(VT_BSTR, &text),
                              com::variant_to(VT_VARIANT, &any)};
    const char* const values[] = {"7", "text kept", "text inner"};
    for (std::size_t i = 0; i < std::size(places); ++i) {
        variant copy, place = variant::taken(places[i]);
        ASSERT_EQ(VariantCopyInd(&copy, &place), S_OK);
        EXPECT_EQ(told(copy), values[i]);
        ASSERT_EQ(VariantCopyInd(&place, &place), S_OK);
        EXPECT_EQ(told(place), values[i]);
    }
    EXPECT_EQ(com::view(text), u"kept");
    SysFreeString(text);
}

class counted : public com::object<IUnknown> {
  public:
    explicit counted(int& alive) : alive_(alive) { ++alive_; }
    ~counted() override { --alive_; }

  private:
    int& alive_;
};

TEST(Arrays, OwnTheirItems) {
    int alive = 0;
    com::owned_array array(SafeArrayCreateVector(VT_VARIANT, 5, 3)), copy;
    {
        const auto object = com::make<counted>(alive);
        const variant items[] = {u"one", variant(object.get()), u"three"};
        for (std::int32_t i = 5; i < 8; ++i)
            ASSERT_EQ(SafeArrayPutElement(array.get(), &i, &items[i - 5]), S_OK);
    }
    SAFEARRAY* copied;
    ASSERT_EQ(SafeArrayCopy(array.get(), &copied), S_OK);
    copy.reset(copied);
    const SAFEARRAYBOUND shorter{1, 5};
    {
        const com::array_items<VARIANT> items(*array);
        EXPECT_EQ(items.size(), 3u);
        EXPECT_EQ(SafeArrayRedim(array.get(), &shorter), DISP_E_ARRAYISLOCKED);
        EXPECT_EQ(SafeArrayDestroy(array.get()), DISP_E_ARRAYISLOCKED);
    }
    ASSERT_EQ(SafeArrayRedim(array.get(), &shorter), S_OK);
    EXPECT_EQ(alive, 1);
    const std::int32_t first = 5, second = 6;
    variant item;
    EXPECT_EQ(SafeArrayGetElement(array.get(), &second, item.receive()), DISP_E_BADINDEX);
    ASSERT_EQ(SafeArrayGetElement(array.get(), &first, item.receive()), S_OK);
    EXPECT_EQ(told(item), "text one");
    variant whole = variant::taken(copy.release());
    EXPECT_EQ(whole.vt, VT_ARRAY | VT_VARIANT);
    const variant another = whole;
    whole = variant();
    EXPECT_EQ(alive, 1);
    EXPECT_EQ(told(com::array_items<variant>(*another.parray)[2]), "text three");
}

TEST(Arrays, CountTheFirstDimensionFastest) {
    const SAFEARRAYBOUND bounds[] = {{2, 1}, {3, -1}};
    const com::owned_array array(SafeArrayCreate(VT_I4, 2, bounds));
    std::int32_t number = 0, lower, upper;
    for (std::int32_t column = -1; column < 2; ++column)
        for (std::int32_t row = 1; row < 3; ++row, ++number)
            ASSERT_EQ(SafeArrayPutElement(array.get(), std::array{row, column}.data(), &number), S_OK);
    const com::array_items<std::int32_t> items(*array);
    for (number = 0; number < 6; ++number) EXPECT_EQ(items[static_cast<std::size_t>(number)], number);
    ASSERT_EQ(SafeArrayGetLBound(array.get(), 2, &lower), S_OK);
    ASSERT_EQ(SafeArrayGetUBound(array.get(), 1, &upper), S_OK);
    EXPECT_EQ(lower, -1);
    EXPECT_EQ(upper, 2);
    for (const auto& outside : {std::array{0, 0}, std::array{3, 0}, std::array{1, 2}})
        EXPECT_EQ(SafeArrayPutElement(array.get(), outside.data(), &number), DISP_E_BADINDEX);
}

TEST(Arrays, AreRefusedWhenNoMemoryCouldHoldThem) {
    const SAFEARRAYBOUND many[] = {{1U << 31, 0}, {1U << 31, 0}, {4, 0}};
    EXPECT_EQ(SafeArrayCreate(VT_I4, 3, many), nullptr);
    EXPECT_EQ(SafeArrayCreate(VT_PTR, 1, many), nullptr);
}

TEST(Decimals, GoThereAndBackOrLoseTheirLastPlaces) {
    const std::pair<const char16_t*, const char16_t*> numbers[] = {
        {u"-1.50", u"-1.50"},
        {u"79228162514264337593543950335", u"79228162514264337593543950335"},
        {u"0.123456789012345678901234567890123", u"0.1234567890123456789012345679"},
        {u"-0.00000000000000000000000000000001", u"0.0000000000000000000000000000"},
        {u"79228162514264337593543950336", nullptr}};
    for (const auto& [text, back] : numbers) {
        shr_dec decimal;
        ASSERT_TRUE(shr_dec_from_string(&decimal, text));
        const auto converted = com::to_automation(decimal);
        ASSERT_EQ(converted.has_value(), back != nullptr);
        if (!converted) continue;
        char16_t written[shr_dec_text_size];
        const auto read = com::to_decimal(*converted);
        EXPECT_EQ(std::u16string_view(written, shr_dec_to_string(written, &*read)), back);
    }
}

TEST(Dates, GoThereAndBackToTheMicrosecond) {
    const shr_datetime records[] = {{999'999, 126, 11, 28, 23, 59, 59, 0},
                                    {1, 0, 0, 1, 0, 0, 0, 0},
                                    {0, -1, 11, 29, 6, 0, 0, 0},
                                    {0, -1899, 0, 1, 12, 0, 0, 0},
                                    {0, 8099, 11, 31, 18, 0, 0, 0}};
    for (const shr_datetime& record : records) {
        const auto back = com::datetime_of(com::date_of(record));
        ASSERT_TRUE(back);
        EXPECT_EQ(shr_datetime_compare(&*back, &record), 0) << record.year;
    }
    // A moment that is rounded up to midnight belongs to the next day.
    const auto next = com::datetime_of(std::nextafter(20'000.0, 0));
    EXPECT_EQ(next->hour, 0);
    EXPECT_EQ(next->day, com::datetime_of(20'000)->day);
    EXPECT_FALSE(com::datetime_of(std::nan("")));
    EXPECT_FALSE(com::datetime_of(-700'000));
}

// A VARIANT's reserved fields hold the declared type. A component may change the value and leave these fields
// as they were, or may never have set them.
TEST(DeclaredTypes, HoldForTheirValueAlone) {
    variant day = variant::of_date(46'000);
    EXPECT_EQ(com::declared_type(day), u"");
    com::tell_declared_type(day, u"date");
    variant copy = day;
    EXPECT_EQ(com::declared_type(copy), u"date");
    copy.date += 0.5;
    EXPECT_EQ(com::declared_type(copy), u"");
    day.wReserved1 = 60'000;
    EXPECT_EQ(com::declared_type(day), u"");

    variant list = variant::taken(SafeArrayCreateVector(VT_DATE, 0, 2));
    com::tell_declared_type(list, u"time");
    EXPECT_EQ(com::declared_type(variant(list)), u"time");
}

}  // namespace
