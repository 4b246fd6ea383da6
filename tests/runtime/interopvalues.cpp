// Blobs, lists, dates, times and decimals as native components see them.
#include <gtest/gtest.h>

#include <fstream>

#include "../folders.h"
#include "interopblob.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "interoplist.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"
#include "shr/datetime.h"
#include "shr/decimal.h"

namespace {

// Returns the object that the call gives. A call that fails must give null.
template <typename Interface, typename Call>
slots::counted<Interface> made(Call call) {
    Interface* object = nullptr;
    OVRESULT result = call(&object);
    EXPECT_EQ(result, object ? 0 : OVRESULT_FAIL);
    return slots::counted<Interface>::adopt(object);
}

auto string(const char16_t* text) {
    return made<OVIString>([=](auto** out) { return CreateOVIString(text, out); });
}
auto blob(std::string_view bytes) {
    return made<OVIBlob>([=](auto** out) {
        return CreateOVIBlob(static_cast<std::uint32_t>(bytes.size()), bytes.data(), out);
    });
}
auto date(int year, unsigned month, unsigned day) {
    return made<OVIDate>(
        [=](auto** out) { return CreateOVIDate(static_cast<std::int16_t>(year), month, day, out); });
}
auto time(unsigned hour, unsigned minute, unsigned second) {
    return made<OVITime>([=](auto** out) {
        return CreateOVITime(static_cast<std::uint8_t>(hour), static_cast<std::uint8_t>(minute),
                             static_cast<std::uint8_t>(second), out);
    });
}
auto null_date() {
    auto runtime = made<OVIDateRuntime>([](auto** out) { return CreateOVIDateRuntime(nullptr, out); });
    return interop::query<OVIDate>(runtime.get(), OVIID_OVIDate);
}
auto datetime(OVIDate* day, OVITime* hour) {
    return made<OVIDateTime>([=](auto** out) { return CreateOVIDateTime(day, hour, out); });
}

std::string bytes_of(OVIBlob* blob) {
    std::uint32_t length = 0;
    std::uint8_t* data = nullptr;
    if (!blob || blob->GetLength(&length) || blob->GetData(&data)) return "null";
    return {reinterpret_cast<char*>(data), length};
}
template <typename Object>
std::string stored(Object* object) {
    return bytes_of(made<OVIBlob>([=](auto** out) { return object->ToBlob(out); }).get());
}

std::string shown(OVIDate* date) {
    std::uint16_t year = 0;
    std::uint32_t month = 0, day = 0;
    if (!date || date->GetYear(&year) || date->GetMonth(&month) || date->GetDay(&day)) return "null";
    return std::to_string(year) + "-" + std::to_string(month) + "-" + std::to_string(day);
}
std::string shown(OVITime* time) {
    std::uint32_t hour = 0, minute = 0, second = 0;
    if (!time || time->GetHour(&hour) || time->GetMinute(&minute) || time->GetSecond(&second)) return "null";
    return std::to_string(hour) + ":" + std::to_string(minute) + ":" + std::to_string(second);
}

template <typename Interface>
std::string difference(const slots::counted<Interface>& a, const slots::counted<Interface>& b) {
    std::int32_t result = 0;
    return a->Compare(b.get(), &result) == 0 ? std::to_string(result) : "fails";
}

TEST(InteropBlob, CopiesWithinItsLength) {
    auto zeros = made<OVIBlob>([](auto** out) { return CreateOVIBlob(4, nullptr, out); });
    EXPECT_EQ(zeros->CopyFrom(1, blob("ab").get()), 0);
    EXPECT_EQ(bytes_of(zeros.get()), std::string("\0ab\0", 4));
    EXPECT_EQ(zeros->CopyFrom(0, zeros.get()), 0);
    for (std::uint32_t offset : {3u, 0xFFFFFFFFu})
        EXPECT_EQ(zeros->CopyFrom(offset, blob("ab").get()), OVRESULT_FAIL);
    struct {
        std::uint32_t offset, length;
        const char* part;
    } const parts[] = {{1, 2, "ab"}, {4, 0, ""}, {4, 1, "null"}, {5, 0, "null"}, {2, 0xFFFFFFFF, "null"}};
    for (const auto& each : parts) {
        auto part =
            made<OVIBlob>([&](auto** out) { return zeros->GetSubBlob(each.offset, each.length, out); });
        EXPECT_EQ(bytes_of(part.get()), each.part);
    }

    auto runtime = interop::query<OVIBlobRuntime>(zeros.get(), OVIID_OVIBlobRuntime);
    void* buffer = nullptr;
    EXPECT_EQ(runtime->GetBuffer(&buffer), 0);
    auto copy = made<OVIBlobRuntime>([=](auto** out) { return CreateOVIBlobRuntime(buffer, out); });
    EXPECT_EQ(bytes_of(interop::query<OVIBlob>(copy.get(), OVIID_OVIBlob).get()), bytes_of(zeros.get()));
    auto none = made<OVIBlobRuntime>([](auto** out) { return CreateOVIBlobRuntime(nullptr, out); });
    auto null_blob = interop::query<OVIBlob>(none.get(), OVIID_OVIBlob);
    std::uint32_t is_null = 0;
    EXPECT_EQ(null_blob->IsNull(&is_null), 0);
    EXPECT_EQ(is_null, 1u);
    EXPECT_EQ(bytes_of(made<OVIBlob>([&](auto** out) { return null_blob->Clone(out); }).get()), "null");
}

TEST(InteropStringList, HoldsItsStrings) {
    auto list = made<OVIStringList>([](auto** out) { return CreateOVIStringList(out); });
    auto text = string(u"a");
    EXPECT_EQ(list->Add(text.get()), 0);
    EXPECT_EQ(list->Add(text.get()), 0);
    EXPECT_EQ(list->Remove(text.get()), 0);
    EXPECT_EQ(list->Add(nullptr), OVRESULT_FAIL);
    EXPECT_EQ(text->AddRef(), 3u);
    text->Release();
    auto step = [&](OVRESULT (OVIStringList::*move)(OVIString**)) {
        return made<OVIString>([&](auto** out) { return (list.get()->*move)(out); }).get();
    };
    EXPECT_EQ(step(&OVIStringList::GetFirst), text.get());
    EXPECT_EQ(step(&OVIStringList::GetNext), nullptr);
    EXPECT_EQ(step(&OVIStringList::GetLast), text.get());
    EXPECT_EQ(step(&OVIStringList::GetPrevious), nullptr);
    OVIString* kept = text.release();
    list = {};
    EXPECT_EQ(kept->Release(), 0u);
}

TEST(InteropDate, CountsAsTheCalendarDoes) {
    auto day = date(2020, 4, 8);
    EXPECT_EQ(stored(interop::query<OVIDateToBlob>(day.get(), OVIID_OVIDateToBlob).get()),
              std::string("\0\0\0\0\xE4\x07\x04\x08\0\0\0\0", 12));
    EXPECT_EQ(difference(day, date(2019, 12, 31)), "1");
    EXPECT_EQ(difference(day, date(2020, 1, 8)), "3");
    EXPECT_EQ(difference(day, null_date()), "fails");
    EXPECT_EQ(difference(null_date(), day), "fails");
    std::int32_t days = 0;
    EXPECT_EQ(day->DaysAfter(date(2020, 3, 1).get(), &days), 0);
    EXPECT_EQ(days, -38);
    auto moved = [&](std::int32_t by) {
        return shown(made<OVIDate>([&](auto** out) { return day->RelativeDate(by, out); }).get());
    };
    EXPECT_EQ(moved(-38), "2020-3-1");
    EXPECT_EQ(moved(INT32_MAX), "null");
    std::uint32_t number = 9;
    EXPECT_EQ(day->GetDayNumber(&number), 0);
    EXPECT_EQ(number, 3u);

    // The runtime's own record counts years from 1900 and months from 0.
    shr_datetime* cell = nullptr;
    interop::query<OVIDateRuntime>(day.get(), OVIID_OVIDateRuntime)->GetCell(&cell);
    EXPECT_EQ(cell->year, 120);
    EXPECT_EQ(cell->month, 3);
}

TEST(InteropDate, AgreesWithTheTableOfDays) {
    std::ifstream table(test_data("/dates.txt"));
    const auto first = date(1900, 1, 1);
    std::string text;
    std::uint32_t weekday = 0;
    for (std::int32_t days = 0; table >> text >> weekday >> days;) {
        SCOPED_TRACE(text);
        auto day = null_date();
        EXPECT_EQ(interop::query<OVIDateToString>(day.get(), OVIID_OVIDateToString)
                      ->FromString(string(std::u16string(text.begin(), text.end()).c_str()).get()),
                  0);
        std::uint32_t number = 9;
        std::int32_t after = 0;
        EXPECT_EQ(day->GetDayNumber(&number), 0);
        EXPECT_EQ(number, weekday);
        EXPECT_EQ(first->DaysAfter(day.get(), &after), 0);
        EXPECT_EQ(after, days);
        EXPECT_EQ(difference(made<OVIDate>([&](auto** out) { return first->RelativeDate(days, out); }), day),
                  "0");
    }
    EXPECT_TRUE(table.eof());
}

TEST(InteropDate, ComesFromTextsAndBlobs) {
    auto day = null_date();
    auto as_text = interop::query<OVIDateToString>(day.get(), OVIID_OVIDateToString);
    auto as_blob = interop::query<OVIDateToBlob>(day.get(), OVIID_OVIDateToBlob);
    EXPECT_EQ(stored(as_blob.get()), "");
    EXPECT_EQ(as_text->FromString(string(u"abc").get()), OVRESULT_FAIL);
    EXPECT_EQ(shown(day.get()), "1900-0-0");
    EXPECT_EQ(as_text->FromString(string(u"2026-12-26").get()), 0);
    EXPECT_EQ(shown(day.get()), "2026-12-26");
    const char16_t* name = nullptr;
    auto day_name = made<OVIString>([&](auto** out) { return as_text->GetDayName(out); });
    EXPECT_EQ(day_name->GetString(&name), 0);
    EXPECT_EQ(std::u16string(name), u"Saturday");

    std::string bytes =
        stored(interop::query<OVIDateToBlob>(date(1999, 2, 28).get(), OVIID_OVIDateToBlob).get());
    EXPECT_EQ(as_blob->FromBlob(blob(bytes.substr(1)).get()), OVRESULT_FAIL);
    EXPECT_EQ(as_blob->FromBlob(blob(bytes + "more").get()), 0);
    EXPECT_EQ(shown(day.get()), "1999-2-28");
    EXPECT_EQ(
        interop::query<OVIDateToBlob>(null_date().get(), OVIID_OVIDateToBlob)->FromBlob(blob(bytes).get()),
        0);
}

TEST(InteropTime, StaysWithinTheDay) {
    struct {
        unsigned hour, minute, second;
        std::int32_t step;
        const char* moved;
    } const cases[] = {{23, 0, 0, 7200, "23:59:59"},
                       {0, 0, 10, -20, "0:0:0"},
                       {10, 0, 0, 90, "10:1:30"},
                       {10, 0, 0, INT32_MAX, "23:59:59"},
                       {10, 0, 0, INT32_MIN, "0:0:0"}};
    for (const auto& each : cases) {
        auto start = time(each.hour, each.minute, each.second);
        EXPECT_EQ(shown(made<OVITime>([&](auto** out) { return start->RelativeTime(each.step, out); }).get()),
                  each.moved);
    }
    EXPECT_EQ(stored(time(1, 2, 3).get()), std::string("\0\0\0\0\0\0\0\0\x01\x02\x03\0", 12));
    EXPECT_EQ(difference(time(10, 0, 0), time(9, 30, 0)), "1");
    std::int32_t seconds = 0;
    EXPECT_EQ(time(10, 0, 0)->SecondsAfter(time(10, 1, 0).get(), &seconds), 0);
    EXPECT_EQ(seconds, 60);
    auto read = time(0, 0, 0);
    EXPECT_EQ(read->FromString(string(u"13:05:09").get()), 0);
    EXPECT_EQ(shown(read.get()), "13:5:9");
}

TEST(InteropDateTime, JoinsADateAndATime) {
    auto text = [](const slots::counted<OVIDateTime>& from) {
        auto as_text = interop::query<OVIDateTimeToString>(from.get(), OVIID_OVIDateTimeToString);
        const char16_t* written = nullptr;
        auto string = made<OVIString>([&](auto** out) { return as_text->ToString(out); });
        string->GetString(&written);
        return std::u16string(written);
    };
    auto day = date(2020, 4, 8);
    auto both = datetime(day.get(), time(13, 5, 9).get());
    EXPECT_EQ(text(both), u"2020/4/8 13:5:9");
    EXPECT_EQ(text(datetime(null_date().get(), time(1, 2, 3).get())), u"1900/0/0 1:2:3");
    EXPECT_EQ(shown(made<OVIDate>([&](auto** out) { return both->GetDate(out); }).get()), "2020-4-8");
    EXPECT_EQ(shown(made<OVITime>([&](auto** out) { return both->GetTime(out); }).get()), "13:5:9");
    auto none = made<OVITimeRuntime>([](auto** out) { return CreateOVITimeRuntime(nullptr, out); });
    auto midnight = datetime(day.get(), interop::query<OVITime>(none.get(), OVIID_OVITime).get());
    EXPECT_EQ(difference(midnight, datetime(day.get(), time(0, 0, 0).get())), "0");
    EXPECT_EQ(difference(both, midnight), "13");
    EXPECT_FALSE(datetime(nullptr, time(0, 0, 0).get()));
    auto empty = made<OVIDateTimeRuntime>([](auto** out) { return CreateOVIDateTimeRuntime(nullptr, out); });
    EXPECT_EQ(text(interop::query<OVIDateTime>(empty.get(), OVIID_OVIDateTime)), u"(Null)");
}

TEST(InteropDecimal, KeepsItsValueWhenATextIsNone) {
    auto number = made<OVIDecimal>([](auto** out) { return CreateOVIDecimal(out); });
    auto as_text = interop::query<OVIDecimalToString>(number.get(), OVIID_OVIDecimalToString);
    double value = 0;
    EXPECT_EQ(number->ToDouble(&value), OVRESULT_FAIL);
    EXPECT_EQ(as_text->FromString(string(u"12.50").get()), 0);
    for (const char16_t* text : {u"abc", u"", u"1e99", static_cast<const char16_t*>(nullptr)})
        EXPECT_EQ(as_text->FromString(string(text).get()), OVRESULT_FAIL);
    EXPECT_EQ(number->FromDouble(1e300), OVRESULT_FAIL);
    EXPECT_EQ(number->ToDouble(&value), 0);
    EXPECT_EQ(value, 12.5);
    auto other = made<OVIDecimal>([&](auto** out) { return number->Clone(out); });
    EXPECT_EQ(difference(number, other), "0");
    EXPECT_EQ(other->FromDouble(-0.1), 0);
    EXPECT_EQ(difference(number, other), "1");
    auto as_blob = interop::query<OVIDecimalToBlob>(other.get(), OVIID_OVIDecimalToBlob);
    EXPECT_EQ(
        as_blob->FromBlob(
            blob(stored(interop::query<OVIDecimalToBlob>(number.get(), OVIID_OVIDecimalToBlob).get())).get()),
        0);
    EXPECT_EQ(as_blob->FromBlob(blob(std::string(sizeof(shr_dec), 'B')).get()), OVRESULT_FAIL);
    EXPECT_EQ(difference(number, other), "0");
}

TEST(InteropDecimal, BecomesTheNearestDouble) {
    std::ifstream table(test_data("/decimals.txt"));
    auto number = made<OVIDecimal>([](auto** out) { return CreateOVIDecimal(out); });
    auto as_text = interop::query<OVIDecimalToString>(number.get(), OVIID_OVIDecimalToString);
    std::string operation, text, rest;
    while (table >> operation >> text && std::getline(table, rest)) {
        if (operation != "to_double") continue;
        double value = 0;
        if (as_text->FromString(string(std::u16string(text.begin(), text.end()).c_str()).get()) ||
            number->ToDouble(&value))
            ADD_FAILURE() << text;
        EXPECT_EQ(value, std::strtod(text.c_str(), nullptr)) << text;
    }
    EXPECT_TRUE(table.eof());
}

}  // namespace
