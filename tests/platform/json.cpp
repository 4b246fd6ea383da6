/*
 * Tests a JSON document that is read from text, bytes or files, or built item by item, and written
 * again. Items are handles that a document gives out and takes back in its methods; no_item stands
 * for a failure or a missing value and may be passed on. rewritten() joins reading and writing for
 * whole texts, and the other tests ask for single items. Several tests use huge or repetitive
 * input, where slow searches or recursion would show.
 */
#include "shr/json.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <limits>
#include <random>
#include <string>
#include <utility>
#include <vector>

namespace {

using namespace shr::json;
using shr::encoding;

std::u16string wide(std::string_view text) { return shr::decode(encoding::utf8, text); }

// Reads the text and writes it again. Returns the error message when it can't be read.
std::string rewritten(std::string_view text) {
    // A document has a root exactly when reading gave no error message. The text or the message
    // leaves as UTF-8, so the cases can be plain byte strings.
    document read;
    const std::u16string mistake = read.read_bytes(text);
    EXPECT_EQ(read.root() == no_item, !mistake.empty()) << text;
    std::string bytes;
    return shr::encode(encoding::utf8, mistake.empty() ? read.text(read.root()) : mistake, bytes) ? bytes
                                                                                                  : "";
}

TEST(Json, WritesWhatItHasRead) {
    // Spaces go, but order, repeated keys and the digits of numbers stay: -0.10 isn't shortened,
    // and 23 digits aren't rounded. Strings are written anew, so an escaped slash or letter loses
    // its escape, while control characters below U+0020 get one.
    const struct {
        std::string_view text, written;
    } cases[] = {
        {" { \"b\" : [ 1 , true , null ] , \"a\" : { } , \"\" : \"\" } ",
         R"({"b":[1,true,null],"a":{},"":""})"},
        {"\xEF\xBB\xBF[]", "[]"},
        {"-0.10", "-0.10"},
        {"12345678901234567890123", "12345678901234567890123"},
        {"[9223372036854775807,-9223372036854775808,18446744073709551615,1E5,3.141592653589793238462643]",
         "[9223372036854775807,-9223372036854775808,18446744073709551615,1E5,3.141592653589793238462643]"},
        {R"("\u00e4\ud83d\ude00\/\"\\\b\f\n\r\t\u0001\u007f\u0000")",
         "\"\u00e4\U0001F600/\\\"\\\\\\b\\f\\n\\r\\t\\u0001\x7f\\u0000\""},
        {R"({"a":1,"a":2})", R"({"a":1,"a":2})"},
    };
    for (const auto& each : cases) EXPECT_EQ(rewritten(each.text), each.written);
}

TEST(Json, TellsWhatIsWrongAndWhere) {
    using namespace std::string_view_literals;
    // Columns count characters, not bytes: in the second line of the second case x is in column 8,
    // though the two letters before it take four bytes. A lone surrogate is noticed at the closing
    // quote, hence column 8 there.
    const struct {
        std::string_view text, mistake;
    } cases[] = {
        {"", "line 1, column 1: unexpected end of input"},
        {"{\"\u00e4\": 1,\n \"\u00e4\u00e4\": x}", "line 2, column 8: invalid literal"},
        {"[1,]", "line 1, column 4: unexpected ']'"},
        {"[1] 2", "line 1, column 5: unexpected number literal"},
        {"\"\xff\"", "line 1, column 2: invalid string"},
        {"\"\\ud800\"", "line 1, column 8: invalid string"},
        {"\"a\nb\"", "line 1, column 3: invalid string"},
        {"[1e999]", "line 1, column 6: number overflow"},
        {"01", "line 1, column 2: unexpected number literal"},
        {"[1]\0[2]"sv, "unexpected character 0"},
    };
    // Only the beginning is compared, as a message may go on after the given part.
    for (const auto& each : cases)
        EXPECT_EQ(rewritten(each.text).substr(0, each.mistake.size()), each.mistake) << each.text;
}

TEST(Json, ReadsAndWritesAllEncodings) {
    document made;
    made.begin(u"\u00e4\U0001F600");
    // Beyond ASCII this encoding writes escapes, with a surrogate pair for the emoji, so nothing
    // is lost.
    EXPECT_EQ(made.bytes(made.root(), encoding::ansi), R"("\u00e4\ud83d\ude00")");
    // The rounds without a mark make the reader recognise the encoding from the bytes alone.
    for (const encoding how : {encoding::ansi, encoding::utf16le, encoding::utf8, encoding::utf16be})
        for (const std::string_view mark : {std::string_view(), shr::byte_order_mark(how)})
            EXPECT_EQ(rewritten(std::string(mark) + made.bytes(made.root(), how)), "\"\u00e4\U0001F600\"");
}

TEST(Json, IsKeptInFiles) {
    const auto path = std::filesystem::temp_directory_path() / ("json" + std::to_string(getpid()));
    document made, read;
    made.begin(u"\u00e4");
    for (const encoding how : {encoding::ansi, encoding::utf16le, encoding::utf8, encoding::utf16be}) {
        EXPECT_TRUE(made.save(made.root(), path.u16string(), how));
        EXPECT_EQ(read.read_file(path.u16string()), u"");
        EXPECT_EQ(read.string(read.root()), u"\u00e4");
    }
    EXPECT_FALSE(made.save(no_item, path.u16string()));
    std::filesystem::remove(path);
    // A missing file gives a message and also empties the document, which still held the text read
    // before.
    EXPECT_EQ(read.read_file(path.u16string()), u"The file was not found.");
    EXPECT_EQ(read.root(), no_item);
}

TEST(Json, GivesValuesOfTheirKindAlone) {
    document read;
    ASSERT_EQ(
        read.read(uR"({"s":"1","n":1.5,"w":2e3,"big":9223372036854775808,"t":true,"f":false,"z":null})"),
        u"");
    const auto at = [&](std::u16string_view key) { return read.find(read.root(), key); };
    EXPECT_EQ(read.string(at(u"s")), u"1");
    EXPECT_EQ(read.string(at(u"n")), std::nullopt);
    EXPECT_EQ(read.number(at(u"n")), 1.5);
    EXPECT_EQ(read.number(at(u"s")), std::nullopt);
    EXPECT_EQ(read.integer(at(u"n")), std::nullopt);
    // 2e3 is a whole number despite its exponent. 9223372036854775808 is one more than a signed
    // 64-bit integer holds, so only its digits are available.
    EXPECT_EQ(read.integer(at(u"w")), 2000);
    EXPECT_EQ(read.integer(at(u"big")), std::nullopt);
    EXPECT_EQ(read.digits(at(u"big")), "9223372036854775808");
    EXPECT_EQ(read.boolean(at(u"t")), true);
    EXPECT_EQ(read.boolean(at(u"f")), false);
    EXPECT_EQ(read.boolean(at(u"z")), std::nullopt);
    EXPECT_EQ(read.kind_of(at(u"z")), kind::null);
    EXPECT_EQ(read.kind_of(at(u"none")), std::nullopt);
    // A value that is no list or object has 0 children, while a missing item has -1, so the two
    // can be told apart.
    EXPECT_EQ(read.count(at(u"s")), 0);
    EXPECT_EQ(read.count(no_item), -1);
}

TEST(Json, RefusesItemsOfAnEarlierText) {
    document read;
    ASSERT_EQ(read.read(u"[1,2]"), u"");
    const item old = read.child(read.root(), 1);
    EXPECT_EQ(read.integer(old), 2);
    EXPECT_EQ(read.child(read.root(), 2), no_item);
    EXPECT_EQ(read.child(read.root(), -1), no_item);
    ASSERT_EQ(read.read(u"[3,4,5]"), u"");
    // The new list has a child 1 as well, but the old item must not turn into it.
    EXPECT_EQ(read.kind_of(old), std::nullopt);
    EXPECT_NE(read.read(u"["), u"");
    EXPECT_EQ(read.root(), no_item);
}

TEST(Json, HasNoKeyThatTakesLong) {
    constexpr int count = 200'000;
    std::string text = "{";
    for (int i = 0; i < count; ++i) text += R"("key":)" + std::to_string(i) + ",";
    document read;
    ASSERT_EQ(read.read_bytes(text + R"("Key":-1})"), u"");
    for (int i = 0; i < count; ++i) {
        // All the keys are alike, so the last one of the same spelling is found, 199,999, and not
        // "Key" with its -1. A search that walked through the equal keys would need up to 200,000
        // steps in each of 200,000 rounds.
        const item found =
            read.find(read.root(), read.key(read.child(read.root(), i)), matching::ignore_case);
        ASSERT_EQ(read.integer(found), count - 1);
    }
}

// Most functions take a character zero for the end of a text, so keys and strings have U+FFFD in its place.
TEST(Json, ShowsCharacterZero) {
    document read;
    const std::u16string text = uR"({"a\u0000b":"admin\u0000evil"})";
    ASSERT_EQ(read.read(text), u"");
    const item only = read.child(read.root(), 0);
    EXPECT_EQ(read.string(only), u"admin\uFFFDevil");
    EXPECT_EQ(read.key(only), u"a\uFFFDb");
    // The replacement shows only in string() and key(); the written text still has the true zero.
    EXPECT_EQ(read.text(read.root()), text);
}

TEST(Json, IsBuiltItemByItem) {
    document made;
    const item root = made.begin(empty_object());
    const item list = made.set(root, u"list", empty_array());
    // Whole numbers are written without a fraction, even 2 to the power of 63, and large ones like
    // 1e21 with an exponent.
    for (const double number : {3.0, 0.1, 1e21, -1.5e-7, 9223372036854775808.0}) made.add(list, number);
    made.add(list, std::int64_t{-5});
    made.add(list, json_text{uR"({"deep":[[]]})"});
    made.set(root, u"t\"", true);
    made.set(root, u"z", nullptr);
    const std::u16string text =
        uR"({"list":[3,0.1,1e+21,-1.5e-7,9223372036854775808,-5,{"deep":[[]]}],"t\"":true,"z":null})";
    EXPECT_EQ(made.text(root), text);
    // Refused are a value without a key in an object, a key in a list, broken JSON, a missing
    // parent, and numbers that JSON can't express. The text afterwards must be unchanged, so the
    // NaN doesn't even remove the old z.
    for (const item refused :
         {made.add(root, 1.0), made.set(list, u"key", 1.0), made.add(list, json_text{u"[1"}),
          made.add(list, std::numeric_limits<double>::infinity()), made.add(no_item, 1.0),
          made.set(root, u"z", std::numeric_limits<double>::quiet_NaN())})
        EXPECT_EQ(refused, no_item);
    EXPECT_EQ(made.text(root), text);
    EXPECT_EQ(made.text(made.find(root, u"z")), u"null");
}

TEST(Json, PrefersTheEqualKeyAndTheLastOne) {
    for (const int others : {0, 1000}) {  // many keys get an index
        document read;
        std::string text = R"({"Straße":1,"STRAßE":2,"a":3,"a":4)";
        for (int i = 0; i < others; ++i) text += ",\"" + std::to_string(i) + "\":0";
        ASSERT_EQ(read.read_bytes(text + "}"), u"");
        const item root = read.root();
        for (int round = 0; round < 20; ++round) {
            const auto at = [&](std::u16string_view key, matching how) {
                return read.integer(read.find(root, key, how)).value_or(0);
            };
            // An equal spelling wins over a later one in other case. "straße" equals neither key,
            // so the last match counts, 2.
            EXPECT_EQ(at(u"Straße", matching::ignore_case), 1);
            EXPECT_EQ(at(u"straße", matching::ignore_case), 2);
            EXPECT_EQ(at(u"straße", matching::exact), 0);
            EXPECT_EQ(at(u"a", matching::exact), 4);
            EXPECT_EQ(at(u"", matching::ignore_case), 0);
        }
        // Removes both keys "a" at once, which leaves two of the first four.
        EXPECT_TRUE(read.remove(root, u"A", matching::ignore_case));
        EXPECT_EQ(read.find(root, u"a"), no_item);
        EXPECT_EQ(read.count(root), others + 2);
        EXPECT_FALSE(read.remove(root, u"A", matching::ignore_case));
        const item former = read.find(root, u"Straße");
        // Changes the last match and keeps its spelling; the item of the other key stays valid.
        read.set(root, u"straße", 5.0, matching::ignore_case);
        EXPECT_EQ(read.text(root).substr(0, 25),
                  others ? uR"({"Straße":1,"STRAßE":5,"0)" : uR"({"Straße":1,"STRAßE":5})");
        EXPECT_EQ(read.integer(former), 1);
    }
}

// Makes the same changes to a document and to a plain list of keys and values.
TEST(Json, StaysRightThroughManyChanges) {
    std::mt19937 random(1);
    document made;
    made.begin(empty_object());
    std::vector<std::pair<std::u16string, std::int64_t>> expected;
    for (std::int64_t step = 0; step < 20'000; ++step) {
        // With only 200 different keys, many steps meet one that exists. A changed key keeps its
        // place and a new one goes to the end, as in the plain list.
        const std::u16string key = wide("k\u00e4" + std::to_string(random() % 200));
        const auto found = std::ranges::find(expected, key, &decltype(expected)::value_type::first);
        if (random() % 3) {
            const item item = made.set(made.root(), key, step);
            ASSERT_EQ(made.integer(item), step);
            if (found == expected.end())
                expected.emplace_back(key, step);
            else
                found->second = step;
        } else {
            ASSERT_EQ(made.remove(made.root(), key), found != expected.end());
            if (found != expected.end()) expected.erase(found);
        }
        // Runs after every change, and the root is asked for anew each time, so no item is kept
        // across it.
        made.tidy();
        ASSERT_EQ(made.count(made.root()), static_cast<std::int32_t>(expected.size()));
    }
    for (std::size_t i = 0; i < expected.size(); ++i) {
        const item item = made.child(made.root(), static_cast<std::int64_t>(i));
        EXPECT_EQ(made.key(item), expected[i].first);
        EXPECT_EQ(made.integer(item), expected[i].second);
        // Searching by key and counting by position must lead to the same item.
        EXPECT_EQ(made.find(made.root(), expected[i].first), item);
    }
}

TEST(Json, HasNoLimitOfDepth) {
    constexpr std::size_t depth = 1'000'000;
    // A call per level would exhaust the stack at a million levels. The unclosed text is reported
    // one column behind its last bracket.
    const std::string open(depth, '['), whole = open + std::string(depth, ']');
    EXPECT_EQ(rewritten(whole), whole);
    EXPECT_EQ(rewritten(open).substr(0, 38), "line 1, column 1000001: unexpected end");
}

}  // namespace
