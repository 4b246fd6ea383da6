// Calls objects of another program, a service in Python, over a real D-Bus.
#include <gtest/gtest.h>

#include <thread>

#include "com/com.h"
#include "patience.h"
#include "sshserver.h"
#include "testbus.h"
#include "win/utf8.h"

namespace {

using com::reference, com::variant;

// Both addresses lead nowhere, and the statuses are the same as for a name that nobody has on a
// working bus.
TEST(BusAbsence, MeansThatNamesAreUnknown) {
    const char* const buses[] = {"DBUS_SESSION_BUS_ADDRESS", "DBUS_SYSTEM_BUS_ADDRESS"};
    for (const char* const each : buses) setenv(each, "unix:path=/nowhere", 1);
    CLSID id;
    reference<IUnknown> none;
    EXPECT_EQ(CLSIDFromProgID(u"org.test.Service", &id), CO_E_CLASSSTRING);
    EXPECT_EQ(CoGetObject(u"dbus:org.test.Service", nullptr, IUnknown::id, none.receive()),
              REGDB_E_CLASSNOTREG);
    for (const char* const each : buses) unsetenv(each);
}

// Has a service on a bus of its own, so that it can end the bus. The next request for an object makes a new
// connection.
class BusTrouble : public testing::Test {
  protected:
    BusTrouble() {
        com::thread_use::begin();
        EXPECT_EQ(CoGetObject(u"dbus:org.test.Service", nullptr, IDispatch::id, object.receive()), S_OK);
    }
    ~BusTrouble() override { com::thread_use::end(); }

    // Passes the arguments in the order given, although DISPPARAMS wants the last one first. That
    // is enough for the tests of this fixture, which pass one argument at most.
    HRESULT call(const char16_t* name, std::vector<variant> arguments) const {
        DISPID id;
        EXPECT_EQ(object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK);
        DISPPARAMS given{arguments.data(), nullptr, static_cast<std::uint32_t>(arguments.size()), 0};
        return object->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &given, nullptr, nullptr, nullptr);
    }

    // The service is started on the bus, so the bus has to be declared first. Both run before the
    // constructor's body asks for the object.
    std::unique_ptr<test_bus> bus = std::make_unique<test_bus>(1);
    test_bus::program service = bus->start("service.py");
    reference<IDispatch> object;
};

TEST_F(BusTrouble, EndsCallsThatWait) {
    // The task runs while the first call waits, so the bus disappears under a call that would
    // never be answered. The second round calls when the connection is already lost and has to
    // fail the same way.
    com::home::here().post([&] { bus.reset(); });
    for (int i = 0; i < 2; ++i) EXPECT_EQ(call(u"Never", {}), RPC_E_DISCONNECTED);
}

// The bus refuses the second call until the first one has been answered.
TEST_F(BusTrouble, IsTriedAgainAfterAWhile) {
    // Starts as a failure, so S_OK below can only come from the posted call. That one runs nested
    // in the wait for Late and returns before Late does.
    HRESULT other = E_FAIL;
    com::home::here().post([&] { other = call(u"Echo_i", {5}); });
    EXPECT_EQ(call(u"Late", {1000}), S_OK);
    EXPECT_EQ(other, S_OK);
}

// One service process serves a whole suite, and each test gets its own reference to an object.
// What a test changes in the service stays for the tests after it, so call counts are compared
// with a count taken before.
class Bus : public testing::Test {
  protected:
    static void SetUpTestSuite() { service = test_bus::shared().start("service.py"); }
    static void TearDownTestSuite() { service.reset(); }

    Bus() {
        com::thread_use::begin();
        object = create(u"org.test.Service");
    }
    ~Bus() override { com::thread_use::end(); }

    static reference<IDispatch> create(const char16_t* name) {
        CLSID id;
        reference<IDispatch> made;
        EXPECT_EQ(CLSIDFromProgID(name, &id), S_OK);
        EXPECT_EQ(CoCreateInstance(id, nullptr, CLSCTX_LOCAL_SERVER, IDispatch::id, made.receive()), S_OK);
        return made;
    }
    static bool is_alive(const reference<IDispatch>& one) { return one.as<com::remote_object>()->is_alive(); }
    // Asks the service behind the current object how many calls it has had. The question itself
    // isn't counted: after one Notice the tests expect exactly one more.
    std::int32_t calls() {
        variant number;
        EXPECT_EQ(call(u"Calls", {}, &number), S_OK);
        return number.lVal;
    }

    // Arguments are written first to last, and for an assignment the index comes before the value.
    // A name that isn't found ends the call here with the status of GetIDsOfNames, such as
    // DISP_E_UNKNOWNNAME.
    HRESULT run(const char16_t* name, std::uint16_t flags, std::vector<variant> arguments, variant* result) {
        DISPID id;
        const HRESULT found = object->GetIDsOfNames(GUID_NULL, &name, 1, LOCALE_SYSTEM_DEFAULT, &id);
        if (FAILED(found)) return found;
        // DISPPARAMS holds the last argument first. Setting Tracks with {2, u"c"} thus passes c,
        // 2, and the value stands at the front, where the one named argument, DISPID_PROPERTYPUT,
        // refers to it.
        std::ranges::reverse(arguments);
        DISPID assigned = DISPID_PROPERTYPUT;
        const bool is_assignment = flags & DISPATCH_PROPERTYPUT;
        DISPPARAMS given{arguments.data(), is_assignment ? &assigned : nullptr,
                         static_cast<std::uint32_t>(arguments.size()), is_assignment};
        // Clears the texts of an earlier failure, so that a test reads what this call reported.
        failure = com::exception();
        return object->Invoke(id, GUID_NULL, LOCALE_SYSTEM_DEFAULT, flags, &given,
                              result ? result->receive() : nullptr, &failure, nullptr);
    }
    HRESULT call(const char16_t* name, std::vector<variant> arguments, variant* result = nullptr) {
        return run(name, DISPATCH_METHOD, std::move(arguments), result);
    }

    static inline test_bus::program service;
    reference<IDispatch> object;
    com::exception failure;
};

// Returns the value's type and text. Arrays have their bounds, too: `4[1..2](1 2)`.
std::string told(const VARIANT& value) {
    const VARTYPE type = value.vt & VT_TYPEMASK;
    if (value.vt & VT_ARRAY) {
        std::string text = std::to_string(type);
        // A SAFEARRAY stores the bounds of its last dimension first, so counting down prints them
        // from left to right: 2 by 3 items give [1..2][1..3].
        for (std::uint32_t dimension = value.parray->cDims; dimension-- > 0;) {
            const SAFEARRAYBOUND& bound = value.parray->rgsabound[dimension];
            // The upper bound needs a wide signed type, since cElements is unsigned. An empty
            // array from 0 gives 0 + 0 - 1 = -1 and the text [0..-1], where 32 bits would wrap to
            // 4294967295.
            text += '[' + std::to_string(bound.lLbound) + ".." +
                    std::to_string(bound.lLbound + static_cast<std::int64_t>(bound.cElements) - 1) + ']';
        }
        text += '(';
        // Items are told in the order of memory, in which the leftmost index changes fastest.
        // Items that are variants may hold arrays themselves, which the recursion tells with their
        // own bounds.
        auto* const items = static_cast<std::byte*>(value.parray->pvData);
        for (std::size_t i = 0; i < com::item_count(*value.parray); ++i)
            text += (i ? " " : "") +
                    told(com::value_in(com::variant_to(type, items + i * value.parray->cbElements)));
        return text + ')';
    }
    if (type == VT_NULL) return "null";
    // An empty object pointer has to be caught before the end of this function, which calls the
    // object.
    if (type == VT_DISPATCH && !value.pdispVal) return "none";
    variant text;
    // The flag turns booleans into True and False. The number in front is the VARTYPE, so that
    // 3:5, a VT_I4, differs from the text 8:5.
    if (SUCCEEDED(VariantChangeType(&text, &value, VARIANT_ALPHABOOL, VT_BSTR)))
        return std::to_string(type) + ":" + win::to_utf8(com::view(text.bstrVal));
    // An object that has no text is asked for member 2, which gives a dictionary's number of
    // entries: two pairs are told as "9 with 3:2". Anything else ends in a question mark.
    DISPPARAMS none{};
    const HRESULT counted = type != VT_DISPATCH
                                ? E_FAIL
                                : value.pdispVal->Invoke(2, GUID_NULL, 0, DISPATCH_PROPERTYGET, &none,
                                                         text.receive(), nullptr, nullptr);
    return std::to_string(type) + (SUCCEEDED(counted) ? " with " + told(text) : "?");
}

// VT_CY counts ten-thousandths in a 64-bit integer: 12'345 is 1.2345 and 20'000 is 2.
variant money(std::int64_t ten_thousandths) {
    variant value(std::int64_t{0});
    value.vt = VT_CY;
    value.cyVal.int64 = ten_thousandths;
    return value;
}

variant decimal(std::uint64_t digits, std::uint8_t scale) {
    variant value;
    // The type has to be set after this. A DECIMAL fills the whole VARIANT, and its first field,
    // set to 0 here, lies on vt. The value is digits divided by ten to the power of scale: 25 and
    // 1 make 2.5.
    value.decVal = {0, scale, 0, 0, digits};
    value.vt = VT_DECIMAL;
    return value;
}

// Builds an array whose dimensions all begin at 0. Items go to memory as listed, with the leftmost
// index changing fastest: lengths {2, 3} and items {11, 21, 12, 22, 13, 23} put 21 at (1, 0) and
// 12 at (0, 1).
template <class Item>
variant array(VARTYPE type, std::vector<std::uint32_t> lengths, const std::vector<Item>& items) {
    std::vector<SAFEARRAYBOUND> bounds;
    for (const std::uint32_t each : lengths) bounds.push_back({each, 0});
    SAFEARRAY* const made = SafeArrayCreate(type, static_cast<std::uint32_t>(bounds.size()), bounds.data());
    for (std::size_t i = 0; i < items.size(); ++i) {
        // Variants may own texts and arrays, so each item needs a copy of its own. VariantCopy
        // clears its target first, which works because SafeArrayCreate fills the items with zeros.
        if constexpr (std::is_same_v<Item, variant>)
            EXPECT_EQ(VariantCopy(static_cast<VARIANT*>(made->pvData) + i, &items[i]), S_OK);
        else
            static_cast<Item*>(made->pvData)[i] = items[i];
    }
    return variant::taken(made);
}
variant list(const std::vector<variant>& items) {
    return array(VT_VARIANT, {static_cast<std::uint32_t>(items.size())}, items);
}

// What does not fit the declared type is refused before anything is sent.
TEST_F(Bus, GivesBackEveryValueOrRefusesIt) {
    constexpr HRESULT mismatch = DISP_E_TYPEMISMATCH, overflow = DISP_E_OVERFLOW;
    const std::uint64_t most = std::numeric_limits<std::uint64_t>::max();
    // Each row calls the method Echo_ plus type, which returns what it was given. Byte arrays come
    // back with bounds from 0 and others from 1, whatever was sent. In the rows for aai, inner
    // arrays of equal length become one array with two dimensions, as in 3[1..2][1..3], while
    // unequal ones stay a list of arrays.
    const struct {
        const char16_t* type;
        variant sent;
        const char* received;  // null: refused
        HRESULT status = S_OK;
    } rows[] = {
        {u"y", 200, "17:200"},
        {u"y", 256, nullptr, overflow},
        {u"b", true, "11:True"},
        {u"b", 0, "11:False"},
        {u"n", -5, "2:-5"},
        {u"q", 40'000, "18:40000"},
        {u"i", std::int16_t{-7}, "3:-7"},
        {u"i", true, "3:1"},
        {u"i", 2.0, "3:2"},
        {u"i", 2.5, nullptr, mismatch},
        {u"i", decimal(25, 1), nullptr, mismatch},
        {u"i", decimal(30, 1), "3:3"},
        {u"i", money(20'000), "3:2"},
        {u"i", u"12", "3:12"},
        {u"i", u"1.5", nullptr, mismatch},
        {u"i", u"a dozen", nullptr, mismatch},
        {u"i", variant::null(), nullptr, mismatch},
        {u"i", variant::of_date(46384), nullptr, mismatch},
        {u"u", 3'000'000'000U, "19:3000000000"},
        {u"u", -1, nullptr, overflow},
        {u"x", std::numeric_limits<std::int64_t>::min(), "20:-9223372036854775808"},
        {u"t", most, "21:18446744073709551615"},
        {u"t", u"18446744073709551615", "21:18446744073709551615"},
        {u"d", money(12'345), "5:1.2345"},
        {u"d", u"-1e40", "5:-1e+40"},
        {u"d", 5, "5:5"},
        // Texts
        {u"s", u"Grüße, 世界 😀", "8:Grüße, 世界 😀"},
        {u"s", std::u16string_view(u"a\0b", 3), nullptr, mismatch},
        {u"s", variant(), "8:"},
        {u"s", variant::null(), "8:"},
        {u"s", decimal(12345678901234567890U, 4), "8:1234567890123456.7890"},
        {u"s", variant::of_date(46384), "8:2026-12-28"},
        {u"s", variant::of_date(0.25), "8:06:00:00"},
        {u"s", variant::of_date(-2.25), "8:1899-12-28T06:00:00"},
        {u"o", u"/org/test/Other", "9:/org/test/Other"},
        {u"o", u"no path", nullptr, mismatch},
        {u"o", variant::null(), "none"},
        {u"g", u"a{sv}", "8:a{sv}"},
        {u"g", u"a{s", nullptr, mismatch},
        // Values of any type
        {u"v", u"text", "8:text"},
        {u"v", std::int16_t{5}, "3:5"},
        {u"v", std::uint8_t{5}, "17:5"},
        {u"v", variant::null(), nullptr, mismatch},
        {u"v", array<std::int32_t>(VT_I4, {2}, {1, 2}), "3[1..2](3:1 3:2)"},
        // Arrays
        {u"ay", array<std::uint8_t>(VT_UI1, {3}, {1, 0, 255}), "17[0..2](17:1 17:0 17:255)"},
        {u"ay", variant(), "17[0..-1]()"},
        {u"ai", array<std::int16_t>(VT_I2, {2}, {1, -2}), "3[1..2](3:1 3:-2)"},
        {u"ai", list({u"5", 6.0}), "3[1..2](3:5 3:6)"},
        {u"ai", list({u"five"}), nullptr, mismatch},
        {u"ai", 5, nullptr, mismatch},
        {u"ab", list({true, false}), "11[1..2](11:True 11:False)"},
        {u"as", list({u"a", 2}), "8[1..2](8:a 8:2)"},
        {u"ao", list({u"/a", variant::null()}), "9[1..2](9:/a none)"},
        {u"av", list({u"a", 2, list({3})}), "12[1..3](8:a 3:2 12[1..1](3:3))"},
        {u"aay", list({array<std::uint8_t>(VT_UI1, {1}, {1}), array<std::uint8_t>(VT_UI1, {1}, {2})}),
         "12[1..2](17[0..0](17:1) 17[0..0](17:2))"},
        {u"aai", array<std::int32_t>(VT_I4, {2, 3}, {11, 21, 12, 22, 13, 23}),
         "3[1..2][1..3](3:11 3:21 3:12 3:22 3:13 3:23)"},
        {u"aai", list({list({1, 2}), list({3})}), "12[1..2](3[1..2](3:1 3:2) 3[1..1](3:3))"},
        {u"aai", list({}), "3[1..0][1..0]()"},
        {u"aai", array<std::int32_t>(VT_I4, {2}, {1, 2}), nullptr, mismatch},
        {u"aaai", array<std::int32_t>(VT_I4, {2, 2, 2}, {1, 2, 3, 4, 5, 6, 7, 8}),
         "3[1..2][1..2][1..2](3:1 3:2 3:3 3:4 3:5 3:6 3:7 3:8)"},
        {u"aas", list({list({u"a"}), list({u"b"})}), "8[1..2][1..1](8:a 8:b)"},
        // Structures and dictionaries
        {u"structure", list({1, u"a", 0.5}), "12[1..3](3:1 8:a 5:0.5)"},
        {u"structure", list({1, u"a"}), nullptr, mismatch},
        {u"structures", list({list({1, u"a"}), list({2, u"b"})}),
         "12[1..2](12[1..2](3:1 8:a) 12[1..2](3:2 8:b))"},
        {u"dictionary", list({u"urgency", 1, u"sound", u"bell"}), "9 with 3:2"},
        {u"dictionary", list({u"urgency"}), nullptr, mismatch},
        {u"dictionaries", list({list({u"a", 1}), variant()}), "9[1..2](9 with 3:1 9 with 3:0)"},
        {u"numbers", list({u"a", -1}), nullptr, overflow},
    };
    // Counts the calls that should reach the service. A refused row adds nothing, so the
    // comparison after the loop fails if a bad value was sent after all.
    std::int32_t sent = calls();
    for (const auto& each : rows) {
        const std::u16string name = std::u16string(u"Echo_") + each.type;
        SCOPED_TRACE(win::to_utf8(name) + " " + told(each.sent));
        variant received;
        EXPECT_EQ(call(name.c_str(), {each.sent}, &received), each.status)
            << win::to_utf8(com::view(failure.bstrDescription));
        EXPECT_EQ(SUCCEEDED(each.status) ? told(received) : "", each.received ? each.received : "");
        sent += each.received != nullptr;
    }
    EXPECT_EQ(calls(), sent);
}

TEST_F(Bus, SendsAsManyBytesAsTheBusAllows) {
    const auto bytes = [](std::uint32_t size) {
        return variant::taken(SafeArrayCreateVector(VT_UI1, 0, size));
    };
    // A D-Bus array may have at most 64 MiB, that is 1 << 26 or 67,108,864 bytes, so too_many is
    // one byte over the limit.
    constexpr std::uint32_t size = 25'000'000, too_many = (1 << 26) + 1;
    const variant sent = bytes(size);
    // New arrays hold zeros. Another value shows that the contents came back, not just an array of
    // the right length.
    std::memset(sent.parray->pvData, 7, size);
    variant received;
    ASSERT_EQ(call(u"Echo_ay", {sent}, &received), S_OK);
    // These checks have to stop the test, since memcmp reads size bytes from the received array.
    ASSERT_EQ(received.vt, VT_ARRAY | VT_UI1);
    ASSERT_EQ(com::item_count(*received.parray), size);
    EXPECT_EQ(std::memcmp(sent.parray->pvData, received.parray->pvData, size), 0);
    EXPECT_EQ(call(u"Echo_ay", {bytes(too_many)}), DISP_E_OVERFLOW);
    EXPECT_EQ(call(u"Echo_ay", {bytes(1)}), S_OK);
}

// Each name is found at once, without a search through the list.
TEST_F(Bus, LargeDictionariesAreNoLists) {
    constexpr int count = 40'000;
    std::vector<variant> entries;
    const auto name_of = [](int i) { return u"name" + win::from_utf8(std::to_string(i)); };
    for (int i = 0; i < count; ++i) {
        entries.emplace_back(name_of(i));
        entries.emplace_back(i);
    }
    variant received;
    ASSERT_EQ(call(u"Echo_dictionary", {list(std::move(entries))}, &received), S_OK);
    ASSERT_EQ(received.vt, VT_DISPATCH);
    // The lookups are measured without the transfer. A search through a list would compare about
    // 20,000 names for each of them, some 800 million in all.
    const auto begin = tests::time_at_work();
    for (int i = 0; i < count; ++i) {
        const std::u16string name = name_of(i);
        const char16_t* const letters = name.c_str();
        DISPID id;
        ASSERT_EQ(received.pdispVal->GetIDsOfNames(GUID_NULL, &letters, 1, 0, &id), S_OK);
    }
    EXPECT_LT(tests::time_at_work() - begin, std::chrono::seconds(5));
}

// The first result is that of the call. The others go to the variables behind the arguments.
TEST_F(Bus, GivesFurtherResultsToVariables) {
    variant number, text, fraction;
    std::int16_t small = 0;
    const auto reference_to = [](variant& variable) {
        return variant::taken(com::variant_to(VT_VARIANT, &variable));
    };
    // Several takes two values and returns three: 2 goes to number, a! to text and 0.5 to
    // fraction.
    EXPECT_EQ(call(u"Several", {u"a", 1, reference_to(text), reference_to(fraction)}, &number), S_OK);
    EXPECT_EQ(told(number) + " " + told(text) + " " + told(fraction), "3:2 8:a! 5:0.5");
    // The second result is the text a!, which can't go into a 16-bit integer. This is told as an
    // exception, not as the DISP_E_TYPEMISMATCH of an argument that was never sent.
    EXPECT_EQ(call(u"Several", {u"a", 1, variant::taken(com::variant_to(VT_I2, &small))}, &number),
              DISP_E_EXCEPTION);
    EXPECT_EQ(call(u"Several", {u"a"}), DISP_E_BADPARAMCOUNT);
    // An argument marked as missing counts as one that was left out.
    EXPECT_EQ(call(u"Several", {u"a", variant::missing()}), DISP_E_BADPARAMCOUNT);
}

// This service doesn't list its properties in its description.
TEST_F(Bus, ReadsAndWritesProperties) {
    variant value;
    EXPECT_EQ(run(u"title", DISPATCH_PROPERTYGET, {}, &value), S_OK);
    EXPECT_EQ(told(value), "8:First");
    // An argument picks one item of an array, counted from 1. Tracks starts with a and b, so 2
    // gives b and 3 is out of range. A second index, or an index for the text Title, is a wrong
    // number of arguments.
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYGET, {2}, &value), S_OK);
    EXPECT_EQ(told(value), "8:b");
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYGET, {3}, &value), DISP_E_BADINDEX);
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYGET, {1, 1}, &value), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(run(u"Title", DISPATCH_PROPERTYGET, {1}, &value), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYPUT, {2, u"c"}, nullptr), S_OK);
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYGET, {}, &value), S_OK);
    EXPECT_EQ(told(value), "8[1..2](8:a 8:c)");
    // An assignment behind the end extends the array and fills the gap: setting item 4 of an array
    // of two leaves item 3 as an empty text. Index 0 is still refused.
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYPUT, {4, u"d"}, nullptr), S_OK);
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYGET, {}, &value), S_OK);
    EXPECT_EQ(told(value), "8[1..4](8:a 8:c 8: 8:d)");
    EXPECT_EQ(run(u"Tracks", DISPATCH_PROPERTYPUT, {0, u"c"}, nullptr), DISP_E_BADINDEX);
    EXPECT_EQ(run(u"Title", DISPATCH_PROPERTYPUT, {1, u"c"}, nullptr), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(run(u"Volume", DISPATCH_PROPERTYPUT, {9}, nullptr), S_OK);
    // With both flags set, a property is read as if DISPATCH_PROPERTYGET stood alone.
    // DISPATCH_METHOD by itself, as below, doesn't find it.
    EXPECT_EQ(run(u"Volume", DISPATCH_METHOD | DISPATCH_PROPERTYGET, {}, &value), S_OK);
    EXPECT_EQ(told(value), "18:9");
    EXPECT_EQ(run(u"Volume", DISPATCH_PROPERTYPUT, {-9}, nullptr), DISP_E_OVERFLOW);
    EXPECT_EQ(run(u"Volume", DISPATCH_METHOD, {}, nullptr), DISP_E_MEMBERNOTFOUND);
    EXPECT_EQ(run(u"Missing", DISPATCH_PROPERTYGET, {}, &value), DISP_E_UNKNOWNNAME);
}

// Services may pass on errors of other programs. Only an error from the bus proves that nothing ran.
TEST_F(Bus, TellsWhyACallFailed) {
    // Fail raises the error whose name it is given. AccessDenied has a status of its own. Names
    // such as NoReply or ServiceUnknown, which from the bus would mean that the call didn't get
    // through, count as ordinary exceptions here. The error in the last row stands for a null
    // result and makes the call succeed.
    const struct {
        const char16_t* error;
        HRESULT status;
    } rows[] = {{u"org.test.Closed", DISP_E_EXCEPTION},
                {u"org.freedesktop.DBus.Error.AccessDenied", E_ACCESSDENIED},
                {u"org.freedesktop.DBus.Error.UnknownMethod", DISP_E_EXCEPTION},
                {u"org.freedesktop.DBus.Error.NoReply", DISP_E_EXCEPTION},
                {u"org.freedesktop.DBus.Error.ServiceUnknown", DISP_E_EXCEPTION},
                {u"org.freedesktop.DBus.Error.LimitsExceeded", DISP_E_EXCEPTION},
                {u"org.orvant.Error.Null", S_OK}};
    for (const auto& [error, status] : rows) {
        variant result;
        EXPECT_EQ(call(u"Fail", {error, u"It is late"}, &result), status) << win::to_utf8(error);
        EXPECT_EQ(result.vt, status == S_OK ? VT_NULL : VT_EMPTY);
        if (status != DISP_E_EXCEPTION) continue;
        EXPECT_EQ(com::view(failure.bstrSource), error);
        EXPECT_EQ(com::view(failure.bstrDescription), u"It is late");
    }
    // From here on the object is the bus itself. The test has to stop if this fails, or the call
    // below would go to the service.
    ASSERT_EQ(CoGetObject(u"dbus:org.freedesktop.DBus", nullptr, IDispatch::id, object.receive()), S_OK);
    EXPECT_EQ(call(u"GetNameOwner", {u"org.test.Nobody"}), DISP_E_EXCEPTION);
    EXPECT_EQ(com::view(failure.bstrSource), u"org.freedesktop.DBus.Error.NameHasNoOwner");
}

TEST_F(Bus, GivesUpWhenTheTimeIsOver) {
    const std::int32_t before = calls();
    com::thread_use::current()->set_time_out(1);
    EXPECT_EQ(call(u"Never", {}), RPC_E_CALL_CANCELED);
    EXPECT_EQ(call(u"Late", {5000}), RPC_E_CALL_CANCELED);
    com::thread_use::current()->set_time_out(0);
    variant answer;
    EXPECT_EQ(call(u"Late", {500}, &answer), S_OK);
    EXPECT_EQ(told(answer), "8:late");
    // The two calls that were given up had reached the service and are counted with the third:
    // RPC_E_CALL_CANCELED doesn't mean that nothing ran.
    EXPECT_EQ(calls(), before + 3);
}

// Code that runs while a call waits may release the object.
TEST_F(Bus, KeepsAnObjectUntilItsCallHasEnded) {
    // Drops the test's own reference in the midst of Invoke, so the call has to hold the object
    // until its answer is there. The last check proves that the task did run.
    com::home::here().post([this] { object = nullptr; });
    variant answer;
    EXPECT_EQ(call(u"Late", {100}, &answer), S_OK);
    EXPECT_EQ(told(answer), "8:late");
    EXPECT_FALSE(object);
}

// The service declares that this method sends no answer.
TEST_F(Bus, WaitsForNoAnswerThatWillNotCome) {
    const std::int32_t before = calls();
    EXPECT_EQ(call(u"Notice", {u"a"}), S_OK);
    EXPECT_EQ(calls(), before + 1);
}

TEST_F(Bus, NoticesWhenTheOtherProgramEnds) {
    // Die ends the process, so this test uses one of its own and leaves the suite's service
    // running.
    const auto other = test_bus::shared().start("service.py", "org.test.Mortal");
    object = create(u"org.test.Mortal");
    EXPECT_TRUE(is_alive(object));
    EXPECT_EQ(call(u"Die", {}), RPC_E_DISCONNECTED);
    EXPECT_FALSE(is_alive(object));
    EXPECT_EQ(call(u"Calls", {}), RPC_E_DISCONNECTED);
}

// Many services end when they are idle, and the next call starts them again.
TEST_F(Bus, StartsServicesWhenTheyAreCalled) {
    CLSID id;
    reference<IUnknown> active;
    ASSERT_EQ(CLSIDFromProgID(u"org.test.Startable", &id), S_OK);
    // The name is known although nothing runs yet. This check has to come before create, which
    // starts the service and makes GetActiveObject succeed.
    EXPECT_EQ(GetActiveObject(id, nullptr, active.receive()), MK_E_UNAVAILABLE);
    object = create(u"org.test.Startable");
    EXPECT_EQ(GetActiveObject(id, nullptr, active.receive()), S_OK);
    EXPECT_EQ(call(u"Die", {}), RPC_E_DISCONNECTED);
    EXPECT_FALSE(is_alive(object));
    // The same object is used again: this call starts a new process, whose count begins at 0.
    EXPECT_EQ(calls(), 0);
    EXPECT_TRUE(is_alive(object));
}

TEST_F(Bus, FindsObjectsByNameAndPath) {
    // What follows the first slash is the path of an object. The statuses tell apart a service
    // without such an object, a path with an empty part between two slashes, and a name that
    // nobody has. A text that can't be a bus name is treated like the last of these.
    const struct {
        const char16_t* name;
        HRESULT status;
    } rows[] = {{u"dbus:org.test.Service", S_OK},
                {u"dbus:org.test.Service/org/test/Service", S_OK},
                {u"dbus:org.test.Service/org/test/Nobody", MK_E_NOOBJECT},
                {u"dbus:org.test.Service/org//test", MK_E_SYNTAX},
                {u"dbus:org.test.Nobody", REGDB_E_CLASSNOTREG},
                {u"dbus:org.test.Broken", E_FAIL},
                {u"dbus:no name", REGDB_E_CLASSNOTREG},
                {u"dbus:org.freedesktop.DBus", S_OK}};
    for (const auto& [name, status] : rows) {
        reference<IDispatch> found;
        EXPECT_EQ(CoGetObject(name, nullptr, IDispatch::id, found.receive()), status) << win::to_utf8(name);
    }
    CLSID id;
    EXPECT_EQ(CLSIDFromProgID(u"org.test.Nobody", &id), CO_E_CLASSSTRING);
}

// This service makes an object for each caller, who has to release it.
TEST_F(Bus, ReleasesObjectsOfItsOwn) {
    const auto server = test_bus::shared().start("ownobjects.py");
    // Fetches the service's main object, which isn't counted, and asks it how many others are
    // held. This replaces object, so a reference that the test left there is gone.
    const auto held = [&] {
        variant number;
        EXPECT_EQ(CoGetObject(u"dbus:org.test.Orders", nullptr, IDispatch::id, object.receive()), S_OK);
        EXPECT_EQ(call(u"Held", {}, &number), S_OK);
        return number.lVal;
    };
    {
        const auto first = create(u"org.test.Orders"), second = create(u"org.test.Orders");
        object = first;
        variant copy;
        EXPECT_EQ(call(u"Copy", {}, &copy), S_OK);
        EXPECT_EQ(told(copy), "9:/order/3");
        variant date;
        EXPECT_EQ(call(u"When", {}, &date), S_OK);
        EXPECT_EQ(told(date), "7:2026-12-28 07:36:00");
        // The three are first, second and the copy, which got the path /order/3. All end with this
        // block, and the service has to know it when it answers the next held().
        EXPECT_EQ(held(), 3);
    }
    EXPECT_EQ(held(), 0);
}

TEST_F(Bus, ReachesOtherMachines) {
    const ssh_server office(test_bus::shared().folder());
    const struct {
        const char16_t* host;
        HRESULT status;
    } rows[] = {{u"office", S_OK},
                {u"stranger", E_ACCESSDENIED},
                {u"impostor", E_ACCESSDENIED},
                {u"gone", RPC_E_SERVER_UNAVAILABLE},
                {u"-oProxyCommand=false", RPC_E_SERVER_UNAVAILABLE}};
    CLSID id;
    ASSERT_EQ(CLSIDFromProgID(u"org.test.Service", &id), S_OK);
    for (const auto& [host, status] : rows) {
        const COSERVERINFO server{0, host, nullptr, 0};
        MULTI_QI wanted{&IDispatch::id, nullptr, S_OK};
        EXPECT_EQ(CoCreateInstanceEx(id, nullptr, CLSCTX_REMOTE_SERVER, &server, 1, &wanted), status)
            << win::to_utf8(host);
        // A host that fails leaves pItf null, so object is replaced by the one from office, and
        // the call after the loop goes to that machine.
        if (wanted.pItf) object = reference<IDispatch>::taken(static_cast<IDispatch*>(wanted.pItf));
    }
    variant answer;
    EXPECT_EQ(call(u"Echo_s", {u"far away"}, &answer), S_OK);
    EXPECT_EQ(told(answer), "8:far away");
}

// A file is opened by the program that the desktop has for its type, if that program is on the bus.
TEST_F(Bus, OpensFilesWithTheirPrograms) {
    const auto viewer = test_bus::shared().start("viewer.py");
    const ssh_server office(test_bus::shared().folder());
    const temporary_folder folder;
    // Both files have the same contents, so only their names can decide which program opens them.
    for (const char* const name : {"Grüße & more.pdf", "notes.txt"})
        write_file(folder.path() / name, "%PDF-1.4");
    const std::u16string letter = (folder.path() / "Grüße & more.pdf").u16string(),
                         notes = (folder.path() / "notes.txt").u16string(), missing = letter + u"x";
    // The address holds the bytes of UTF-8, escaped where a URL needs it: ü is C3 BC and becomes
    // %C3%BC, a space %20 and & %26. The 8: in front comes from told.
    const std::string address = "8:file://" + folder.path().string() + "/Gr%C3%BC%C3%9Fe%20%26%20more.pdf";
    const auto opened = [&] {
        variant told_address;
        EXPECT_EQ(call(u"Opened", {}, &told_address), S_OK);
        return told(told_address);
    };
    ASSERT_EQ(CoGetObject(letter.c_str(), nullptr, IDispatch::id, object.receive()), S_OK);
    EXPECT_EQ(opened(), address);
    reference<IUnknown> none;
    EXPECT_EQ(CoGetObject(notes.c_str(), nullptr, IUnknown::id, none.receive()), MK_E_CANTOPENFILE);

    const auto file = object.as<IPersistFile>();
    ASSERT_TRUE(file);
    // Load asks a program that is already chosen, so it takes the text file for which CoGetObject
    // found no program. The file still has to exist.
    EXPECT_EQ(file->Load(notes.c_str(), STGM_READ), S_OK);
    EXPECT_EQ(opened(), "8:file://" + folder.path().string() + "/notes.txt");
    EXPECT_EQ(file->Load(missing.c_str(), STGM_READ), MK_E_CANTOPENFILE);
    EXPECT_FALSE(create(u"org.test.Service").as<IPersistFile>());

    // Opens a file on another host and, if that succeeds, makes the result the current object,
    // which opened() then asks.
    const auto open_there = [&](const char16_t* host, const std::u16string& path) {
        const COSERVERINFO server{0, host, nullptr, 0};
        MULTI_QI wanted{&IDispatch::id, nullptr, S_OK};
        const HRESULT result = CoGetInstanceFromFile(&server, nullptr, nullptr, CLSCTX_REMOTE_SERVER,
                                                     STGM_READ, path.c_str(), 1, &wanted);
        if (wanted.pItf) object = reference<IDispatch>::taken(static_cast<IDispatch*>(wanted.pItf));
        return result;
    };
    EXPECT_EQ(open_there(u"office", letter), S_OK);
    EXPECT_EQ(opened(), address);
    EXPECT_EQ(open_there(u"office", notes), MK_E_CANTOPENFILE);
    EXPECT_EQ(open_there(u"office", missing), MK_E_CANTOPENFILE);
    EXPECT_EQ(open_there(u"stranger", letter), E_ACCESSDENIED);
}

// A class whose objects can't be made, as when its database is down. Each call tries it again, and the server
// may end while the caller is still there.
TEST_F(Bus, KeepsNoObjectThatCouldNotBeMade) {
    struct closed_class : com::offered_class {
        std::atomic<int> tries = 0;
        HRESULT create(reference<IDispatch>&, com::exception&) override { return ++tries, E_FAIL; }
    };
    const auto offered = std::make_shared<closed_class>();
    std::unique_ptr<com::offer> offer;
    ASSERT_EQ(com::open_transport()->serve(u"org.test.Closed", offered, offer), S_OK);
    const auto caller = test_bus::shared().start("patient.py");
    tests::patience waits;
    bool is_over = false;
    // Ends early only when exactly 200 tries have been made and the offer reports that it is
    // unused. One try more would make the count wrong for good, and the loop would run out its 20
    // seconds. The result is stored because the loop can end for either reason.
    while (!(is_over = offered->tries == 200 && offer->unused_for()) &&
           !waits.has_ended(std::chrono::seconds(20)))
        EXPECT_TRUE(offer->has_name());
    EXPECT_TRUE(is_over) << offered->tries;
}

using BusThreads = Bus;

// Four sessions use one object at once.
TEST_F(BusThreads, ShareAnObject) {
    // The alias gives this test a suite of its own, for which the service is started anew. The
    // object was made on the fixture's thread, and the four threads call it through the same
    // pointer.
    std::vector<std::thread> sessions;
    for (std::int32_t session = 0; session < 4; ++session)
        sessions.emplace_back([this, session] {
            com::thread_use::begin();
            DISPID id;
            const char16_t* const name = u"Echo_ai";
            EXPECT_EQ(object->GetIDsOfNames(GUID_NULL, &name, 1, 0, &id), S_OK);
            for (std::int32_t i = 0; i < 50; ++i) {
                // The numbers of session and round make each answer unique, so one that reached
                // the wrong thread shows: session 2 in round 7 expects 3[1..2](3:2 3:7).
                variant sent = array<std::int32_t>(VT_I4, {2}, {session, i}), received;
                DISPPARAMS given{&sent, nullptr, 1, 0};
                EXPECT_EQ(
                    object->Invoke(id, GUID_NULL, 0, DISPATCH_METHOD, &given, &received, nullptr, nullptr),
                    S_OK);
                EXPECT_EQ(told(received),
                          "3[1..2](3:" + std::to_string(session) + " 3:" + std::to_string(i) + ")");
            }
            com::thread_use::end();
        });
    // The threads use the fixture's object, so they have to end before the test does.
    for (std::thread& each : sessions) each.join();
}

}  // namespace
