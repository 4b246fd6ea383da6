/*
 * Calls the classes of a sample .NET assembly and compares each answer, written as text, with the
 * expected text. Small functions build the cells that go in as arguments, and show turns a cell or
 * an answer back into text such as "2:5" or "status -7". The fixture loads the assembly with the
 * runtime that the test's parameter names, makes one Sample object for the test and releases it
 * afterwards. Most tests go through its shortcuts; those that need one place for several calls, or
 * the changed arguments, call the home directly.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cstring>
#include <thread>
#include <tuple>
#include <vector>

#include "dotnet/dotnet.h"
#include "win/guard.h"
#include "win/module.h"
#include "win/utf8.h"

using dotnet::cell;
using dotnet::kind;

namespace {

const std::u16string sample_file = win::runtime_folder() + u"/dotnetsample.dll";

// The bits are the number itself, so this also serves for dates, times, booleans, characters,
// addresses and references to objects.
cell whole(kind type, std::int64_t value) { return {value, type}; }
// The cell only points at the characters, which must therefore live until the call is over. The
// length counts UTF-16 units, so the emoji in the first test counts as two.
cell text(std::u16string_view value) {
    return {reinterpret_cast<std::int64_t>(value.data()), kind::text, 0,
            static_cast<std::uint32_t>(value.size())};
}
cell real64(double value) { return {std::bit_cast<std::int64_t>(value), kind::real64}; }
// The 32 bits of the float are widened with their sign, so a negative value fills the upper half
// with ones. That is harmless, because show cuts the bits back to 32 before it reads them.
cell real(float value) { return {std::bit_cast<std::int32_t>(value), kind::real}; }
// The value is the digits divided by ten to the power of scale, and the sign is a flag, not part
// of the digits: decimal(12345, 2, true) is -123.45. The scale shares the flags with the sign,
// which is why it is shifted.
cell decimal(std::int64_t digits, unsigned scale, bool negative = false) {
    return {digits, kind::decimal,
            static_cast<std::uint16_t>(scale << dotnet::decimal_scale_shift |
                                       (negative ? dotnet::decimal_negative : 0))};
}
// With dotnet::array among the flags this is an array that is null itself, not an array of nulls.
cell null(kind type, std::uint16_t flags = 0) {
    return {0, type, static_cast<std::uint16_t>(dotnet::null | flags)};
}
// The cell points at the items, and these point at their cells, so both must outlive the call.
cell array(kind type, const dotnet::items& items) {
    return {reinterpret_cast<std::int64_t>(&items), type, dotnet::array};
}
// Works on a copy, so the cell that was passed in stays without the flag.
cell reference(cell value) {
    value.flags |= dotnet::by_reference;
    return value;
}

// Nine digits are enough to tell any two floats apart. They also reveal narrowing: 0.1 as a double
// gives "0.1", but after passing through a float it gives "0.100000001".
std::string number(double value) {
    char buffer[40];
    std::snprintf(buffer, sizeof buffer, "%.9g", value);
    return buffer;
}

// Returns a value as text: "2:5" is the long 5, after the number that Quillon has for its type.
std::string show(const cell& value) {
    std::string shown = std::to_string(static_cast<int>(value.type)) + ":";
    // Comes before the test for null, so that a null array reads "6:array null" and differs from a
    // null text. No pointer of a null is followed.
    if (value.flags & dotnet::array) shown += "array ";
    if (value.flags & dotnet::null) return shown + "null";
    if (value.flags & dotnet::array) {
        const auto& items = *reinterpret_cast<const dotnet::items*>(value.bits);
        shown += std::to_string(items.first) + "x" + std::to_string(items.second);
        // An array of one dimension has -1 as its second number, and the absolute value makes that
        // a factor of 1. So 3x-1 shows three items, 2x3 shows six, and 0x-1 shows none and never
        // touches its null pointer.
        for (int i = 0; i < items.first * std::abs(items.second); ++i) shown += " " + show(items.cells[i]);
        return shown;
    }
    switch (value.type) {
        case kind::text:
            return shown + win::to_utf8({reinterpret_cast<const char16_t*>(value.bits), value.length});
        case kind::blob: return shown + std::string(reinterpret_cast<const char*>(value.bits), value.length);
        case kind::real64: return shown + number(std::bit_cast<double>(value.bits));
        case kind::real: return shown + number(std::bit_cast<float>(static_cast<std::int32_t>(value.bits)));
        // The reference itself is left out, so the expected texts needn't know its value.
        case kind::object: return shown + "object";
        // Shows sign, length, comma, bits, slash and scale, so -123.45 becomes "-0,12345/2". The
        // bits are taken as unsigned; otherwise 18446744073709551615 would read -1. The mask keeps
        // the five bits of the scale.
        case kind::decimal:
            return shown + (value.flags & dotnet::decimal_negative ? "-" : "") +
                   std::to_string(value.length) + "," +
                   std::to_string(static_cast<std::uint64_t>(value.bits)) + "/" +
                   std::to_string(value.flags >> dotnet::decimal_scale_shift & 0x1F);
        default: return shown + std::to_string(value.bits);
    }
}

// A failure is shown by its number alone. The message in answer.error is left out, and a test that
// cares about it must look there itself.
std::string show(const dotnet::answer& answer) {
    return answer.status == dotnet::done ? show(answer.result) : "status " + std::to_string(answer.status);
}

// Runs each test with Mono, and with .NET if that is installed.
class DotNet : public testing::TestWithParam<const char*> {
  protected:
    void SetUp() override {
        const bool with_mono = std::strcmp(GetParam(), "Mono") == 0;
        if (!with_mono && dotnet::net_version().empty())
            GTEST_SKIP() << "there is no .NET: only Mono is tested";
        loaded_ = with_mono ? dotnet::load_with_mono(sample_file) : dotnet::load_with_net(sample_file);
        ASSERT_EQ(loaded_.status, dotnet::done) << win::to_utf8(loaded_.error);
        // The status isn't checked here: a Sample that couldn't be made is noticed by its
        // reference being 0.
        object_ = make(u"Sample").result.bits;
        ASSERT_TRUE(object_);
    }
    void TearDown() override {
        // GoogleTest calls TearDown even after SetUp has skipped or failed, when there may be no
        // home that could release anything.
        if (loaded_.home) loaded_.home->release(object_);
    }

    dotnet::answer make(std::u16string_view name, std::vector<cell> arguments = {}) {
        return loaded_.home->make(loaded_.assembly, name, arguments);
    }
    dotnet::answer use(dotnet::member member, std::u16string name, std::vector<cell> arguments = {}) {
        return use(object_, member, name, arguments);
    }
    // Each call gets a new place, so nothing found by one call helps or misleads the next. The
    // arguments are a copy, too: what a method writes into arguments by reference is lost here,
    // and a test that wants to see it must call the home itself.
    dotnet::answer use(dotnet::reference object, dotnet::member member, std::u16string name,
                       std::vector<cell> arguments = {}) {
        dotnet::place place{member, name};
        return loaded_.home->call(object, place, arguments);
    }
    dotnet::answer call(std::u16string name, std::vector<cell> arguments = {}) {
        return use(dotnet::member::method, name, arguments);
    }

    dotnet::loaded loaded_;
    dotnet::reference object_ = 0;
};

TEST_P(DotNet, TakesAndGivesValuesOfEveryType) {
    const std::int64_t ticks = 637'219'000'001'234'560;  // 2020-04, with a fraction of a second
    // Both arrays below use these cells: row takes the first three, grid all six as two rows of
    // three. The null comes back as 0 because the items of an int array can't be null.
    const cell longs[] = {whole(kind::int32, 1), null(kind::int32),     whole(kind::int32, 3),
                          whole(kind::int32, 4), whole(kind::int32, 5), whole(kind::int32, 6)};
    const dotnet::items row{longs, 3, -1}, grid{longs, 2, 3}, none{nullptr, 0, -1};
    // Echo returns what it gets, so a difference between the two sides comes from the crossing.
    // Dates, times and datetimes all return as type 14, a time being counted from 1900-01-01. A
    // null text returns as a null object, type 16384.
    const std::vector<std::pair<cell, std::string>> cases = {
        {whole(kind::int16, -5), "1:-5"},
        {whole(kind::int32, -70000), "2:-70000"},
        {real(1.5F), "3:1.5"},
        {real64(-2.25), "4:-2.25"},
        {decimal(12345, 2, true), "5:-0,12345/2"},
        {text(u"größer \U0001F600"), "6:größer 😀"},
        {text(u""), "6:"},
        {whole(kind::boolean, 1), "7:1"},
        {whole(kind::uint16, 65535), "9:65535"},
        {whole(kind::uint32, 4294967295), "10:4294967295"},
        {{reinterpret_cast<std::int64_t>("abc"), kind::blob, 0, 3}, "11:abc"},
        {whole(kind::date, ticks), "14:637219000001234560"},
        {whole(kind::time, 36'000'000'000), "14:599266116000000000"},  // 1900-01-01 01:00:00
        {whole(kind::datetime, ticks), "14:637219000001234560"},
        {whole(kind::character, 0x20AC), "18:8364"},
        {whole(kind::address, 4096), "19:4096"},
        {whole(kind::int64, -5'000'000'000), "20:-5000000000"},
        {whole(kind::byte, 200), "21:200"},
        {whole(kind::object, object_), "16384:object"},
        {null(kind::text), "16384:null"},
        {array(kind::int32, row), "2:array 3x-1 2:1 2:0 2:3"},
        {array(kind::int32, grid), "2:array 2x3 2:1 2:0 2:3 2:4 2:5 2:6"},
        {array(kind::text, none), "6:array 0x-1"},
    };
    for (const auto& [value, expected] : cases) EXPECT_EQ(show(call(u"Echo", {value})), expected);
    // Arrays have the same indexes in .NET, from 0: (1, 2) is the last item of the second row.
    EXPECT_EQ(show(call(u"ItemOf", {array(kind::int32, grid), whole(kind::int16, 1), whole(kind::int16, 2)})),
              "2:6");
    EXPECT_EQ(show(call(u"ItemOf", {array(kind::int32, grid), whole(kind::int16, 1), whole(kind::int16, 0)})),
              "2:0");
}

TEST_P(DotNet, ConvertsWhatLosesNothing) {
    // Sum gets these as an array and must return 40 + 2 = 42, as a 64-bit number.
    const cell numbers[] = {whole(kind::int16, 40), whole(kind::int16, 2)};
    const dotnet::items row{numbers, 2, -1};
    const std::u16string id = u"12345678-1234-1234-1234-123456789abc";
    // Numbers of another type are taken if their value survives: 2.0 and 30 with one decimal place
    // give 2 + 3 = 5, but 2.5 gives -7, as do a text for a number and 256 for Small. A wrong count
    // of arguments gives -8 and an unknown method -9, while "add" in lower case still finds Add. A
    // null number counts as 0 for Add, so 0 + 1 = 1, but Maybe keeps it null. Arguments that are
    // left out of Optional get their defaults.
    const std::vector<std::tuple<std::u16string, std::vector<cell>, std::string>> cases = {
        {u"Add", {whole(kind::int16, 2), whole(kind::int64, 3)}, "2:5"},
        {u"add", {real64(2), decimal(30, 1)}, "2:5"},
        {u"Add", {real64(2.5), whole(kind::int16, 1)}, "status -7"},
        {u"Add", {null(kind::int32), whole(kind::int16, 1)}, "2:1"},
        {u"Add", {text(u"2"), whole(kind::int16, 1)}, "status -7"},
        {u"Add", {whole(kind::int16, 2)}, "status -8"},
        {u"Subtract", {}, "status -9"},
        {u"Small", {whole(kind::int16, 256)}, "status -7"},
        {u"Narrow", {real64(0.1)}, "3:0.100000001"},
        {u"Maybe", {null(kind::int32)}, "2:null"},
        {u"Maybe", {whole(kind::int16, 3)}, "2:3"},
        {u"Paint", {whole(kind::int16, 7)}, "21:1"},
        {u"Id", {text(id)}, "6:" + win::to_utf8(id)},
        {u"Id", {text(u"no id")}, "status -7"},
        {u"Span", {whole(kind::time, 36'000'000'000)}, "6:01:00:00"},
        {u"Huge", {}, "5:0,18446744073709551615/0"},
        {u"Address", {whole(kind::address, 77)}, "19:77"},
        {u"Sum", {array(kind::int16, row)}, "20:42"},
        {u"ItemOf",
         {null(kind::int32, dotnet::array), whole(kind::int16, 0), whole(kind::int16, 0)},
         "status -15"},
        {u"NoWords", {}, "6:array null"},
        {u"Mixed", {}, "16384:array 4x-1 2:1 6:a 16384:null 4:2.5"},
        {u"Cube", {}, "16384:object"},
        {u"Nothing", {}, "0:0"},
        {u"Optional", {whole(kind::int16, 1)}, "6:1 Blue x"},
        {u"Optional", {whole(kind::int16, 1), whole(kind::int16, 1), null(kind::text)}, "6:1 Red "},
    };
    for (const auto& [name, arguments, expected] : cases)
        EXPECT_EQ(show(call(name, arguments)), expected) << win::to_utf8(name);
}

// `place` caches what a call has found. Other types of arguments must find another overload.
TEST_P(DotNet, ChoosesTheNearestOverload) {
    // The first case returns at the end, after six others have used the same place, and must find
    // "short" again. A boolean has no overload of its own and falls to the one for objects.
    const std::vector<std::pair<cell, std::string>> cases = {
        {whole(kind::int16, 1), "short"},
        {whole(kind::int32, 1), "long"},
        {real(1), "double"},
        {text(u"a"), "string"},
        {whole(kind::object, object_), "Sample"},
        {whole(kind::boolean, 1), "object"},
        {reference(whole(kind::int16, 1)), "ref"},
        {whole(kind::int16, 1), "short"},
    };
    dotnet::place place{dotnet::member::method, u"Pick"};
    for (const auto& [value, expected] : cases) {
        // A named array, because call works on the caller's cells and not on a copy.
        cell arguments[] = {value};
        EXPECT_EQ(show(loaded_.home->call(object_, place, arguments)), "6:" + expected);
    }
}

TEST_P(DotNet, ChangesArgumentsByReference) {
    // One day in ticks of 100 nanoseconds. Change must leave two days there, 1728000000000.
    const cell moments[] = {whole(kind::datetime, 864'000'000'000)};
    const dotnet::items row{moments, 1, -1};
    // The results are read from these same cells after the call: 21 becomes 42, and the null text
    // gets a value.
    cell arguments[] = {reference(whole(kind::int16, 21)), reference(null(kind::text)),
                        reference(array(kind::datetime, row))};
    dotnet::place place{dotnet::member::method, u"Change"};
    EXPECT_EQ(show(loaded_.home->call(object_, place, arguments)), "0:0");
    EXPECT_EQ(show(arguments[0]), "2:42");
    EXPECT_EQ(show(arguments[1]), "6:changed");
    EXPECT_EQ(show(arguments[2]), "14:array 1x-1 14:1728000000000");
}

TEST_P(DotNet, HasPropertiesFieldsAndItems) {
    using enum dotnet::member;
    const cell zero = whole(kind::int16, 0), one = whole(kind::int16, 1), two = whole(kind::int16, 2);
    // The order matters, since all steps work on the same object and many read what an earlier one
    // has set: Name must be "Ann" before "name" can give it back, and item 1 of Numbers must be 2.
    // Values of a wrong type give -13, unknown names -11, indexes beyond the end -16, and a wrong
    // count of indexes -8. Setting Fixed or Locked and reading Broken all give -18.
    const std::vector<std::tuple<dotnet::member, std::u16string, std::vector<cell>, std::string>> steps = {
        {set_property, u"Name", {text(u"Ann")}, "0:0"},
        {get_property, u"name", {}, "6:Ann"},
        {set_property, u"Count", {two}, "0:0"},
        {get_property, u"Count", {}, "2:2"},
        {set_property, u"Count", {text(u"2")}, "status -13"},
        {set_property, u"Name", {two}, "status -13"},
        {set_property, u"Fixed", {two}, "status -18"},
        {set_property, u"Locked", {text(u"x")}, "status -18"},
        {get_property, u"Broken", {}, "status -18"},
        {get_property, u"Nowhere", {}, "status -11"},
        {set_property, u"Other", {whole(kind::object, object_)}, "0:0"},
        {get_property, u"Other", {}, "16384:object"},
        {set_item, u"Numbers", {one, two}, "0:0"},
        {get_item, u"Numbers", {one}, "2:2"},
        {get_item, u"Numbers", {whole(kind::int16, 3)}, "status -16"},
        {get_item, u"Numbers", {one, one}, "status -8"},
        {get_item, u"Grid", {one, two}, "2:6"},
        {set_item, u"Words", {zero, text(u"none")}, "0:0"},
        {get_item, u"Words", {zero}, "6:none"},
        {get_item, u"Words", {two}, "status -16"},
        {get_item, u"Other", {zero}, "status -11"},
    };
    for (const auto& [member, name, arguments, expected] : steps)
        EXPECT_EQ(show(use(member, name, arguments)), expected) << win::to_utf8(name);
}

TEST_P(DotNet, MakesObjects) {
    const dotnet::answer named = make(u"sample", {text(u"Bob")});
    EXPECT_EQ(show(use(named.result.bits, dotnet::member::get_property, u"Name")), "6:Bob");
    EXPECT_EQ(show(use(named.result.bits, dotnet::member::get_property, u"Count")), "2:3");
    // TearDown releases only object_, so a test must release each further object that it is given.
    loaded_.home->release(named.result.bits);
    // Pay turns 1.25 into an object, whose Doubled gives 2.50 with its scale kept: 250/2.
    const dotnet::answer money = call(u"Pay", {decimal(125, 2)});
    EXPECT_EQ(show(use(money.result.bits, dotnet::member::method, u"Doubled")), "5:0,250/2");
    loaded_.home->release(money.result.bits);
    // A name without a class and a class of which no object can be made give the same status.
    EXPECT_EQ(show(make(u"Nobody")), "status -6");
    EXPECT_EQ(show(make(u"Shape")), "status -6");
    EXPECT_EQ(show(make(u"Sample", {text(u"a"), text(u"b")})), "status -7");
    // The arguments of Add are lacking as well, which alone would give -8. The missing object is
    // reported first.
    EXPECT_EQ(show(use(0, dotnet::member::method, u"Add")), "status -5");
}

// Started with 1, the depth only grows, so the stack ends before the recursion does; started with
// 0 it returns at once. The volatile array makes each frame large, and adding room[0] after the
// inner call keeps the compiler from making a loop of it, which would need no stack.
[[gnu::noinline]] int run_out_of_stack(int depth) {
    volatile char room[1000];
    room[0] = 1;
    return depth ? run_out_of_stack(depth + 1) + room[0] : 0;
}

// Exceptions come on many threads at once. After them, crashes of native code are still caught.
TEST_P(DotNet, TurnsExceptionsIntoStatuses) {
    // Eight threads run this at once on the same object, which makes 8 * 200 * 4 = 6400
    // exceptions. They share no place, because call makes a new one each time. A failed ASSERT
    // leaves only this lambda, so the other threads go on.
    const auto fail = [this] {
        for (int i = 0; i < 200; ++i) {
            ASSERT_EQ(call(u"Divide", {whole(kind::int32, 1), whole(kind::int32, 0)}).status,
                      dotnet::divided_by_zero);
            ASSERT_EQ(call(u"LengthOf", {null(kind::text)}).status, dotnet::null_reference);
            ASSERT_EQ(call(u"At", {whole(kind::int32, 9)}).status, dotnet::out_of_bounds);
            const dotnet::answer thrown = call(u"Throw", {text(u"too late")});
            ASSERT_EQ(thrown.status, dotnet::method_threw);
            ASSERT_EQ(thrown.error, u"System.InvalidOperationException: too late");
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) threads.emplace_back(fail);
    for (std::thread& thread : threads) thread.join();
    // Both runtimes handle SIGSEGV themselves to make exceptions of null references. A fault in
    // native code must still reach the guard after they have been busy with it.
    const auto crash = win::guard([] { *static_cast<volatile int*>(nullptr) = 1; });
    ASSERT_TRUE(crash);
    EXPECT_EQ(crash->code, EXCEPTION_ACCESS_VIOLATION);
    const auto overflow = win::guard([] { (void)run_out_of_stack(1); });
    ASSERT_TRUE(overflow);
    EXPECT_EQ(overflow->code, EXCEPTION_STACK_OVERFLOW);
    // After two native crashes the runtime must still answer calls.
    EXPECT_EQ(show(call(u"Add", {whole(kind::int32, 1), whole(kind::int32, 2)})), "2:3");
}

// SetUp compares the parameter with "Mono" and takes any other for .NET. It is also the end of the
// test's name, so it may hold only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Runtimes, DotNet, testing::Values("Mono", "NET"),
                         [](const auto& test) { return std::string(test.param); });

}  // namespace
