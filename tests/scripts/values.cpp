// The functions on values in cases that scripts can't make themselves: with arguments of any type, in other
// code pages, and with the desktop's programs.
#include <gtest/gtest.h>
#include <iconv.h>

#include <random>
#include <thread>

#include "../../runtime/sysfunc/formatting.h"
#include "../runtime/testvalues.h"
#include "engine/runstate.h"
#include "objmgr/calls.h"
#include "otherlocale.h"
#include "script.h"
#include "shr/profile.h"
#include "values/arguments.h"
#include "win/module.h"

namespace {

namespace fs = std::filesystem;

class Values : public testing::Test {
  protected:
    // A fatal failure here keeps the body of the test from running without a session.
    void SetUp() override { ASSERT_TRUE(run); }

    // Calls a system function and frees its arguments. The result lasts until the next call.
    const value_record& call(const std::string& name, std::vector<value_record> arguments) {
        auto function = reinterpret_cast<objmgr::native_routine>(GetProcAddress(nullptr, name.c_str()));
        expr_stack_slot* result = objmgr::begin_call(session, nullptr);
        ot_set_arglist(session, arguments.data(), nullptr);
        function(session, static_cast<std::uint32_t>(arguments.size()));
        objmgr::end_call(session);
        // The arguments belong to this function, so callers must hand over values of their own.
        // They are freed only after end_call, when the function is done with them.
        for (value_record& each : arguments) ot_free_out_node(session, &each);
        return result->value;
    }

    // Runs a line such as "fnMod, long 7, long 2" and returns the result, behind the number of an error.
    std::string answer(const std::string& line) {
        std::istringstream words(line);
        std::string name;
        std::getline(words, name, ',');
        std::vector<value_record> arguments;
        // Skips the blank behind each comma, so "fnMod, long 7, long 2" gives "long 7" and "long
        // 2". An argument therefore can't contain a comma.
        for (std::string word; std::getline(words >> std::ws, word, ',');)
            arguments.push_back(texts.make(word));
        std::string result = texts.text(call(name, arguments));
        if (!session->pending_exception) return result;
        std::int32_t number = ob_get_long_field(session, session->pending_exception, 6);
        // Left in place, the exception would turn the next answer into an error as well.
        ob_clear_instance_ref(session, &session->pending_exception);
        return "error " + std::to_string(number) + ", " + result;
    }

    static value_record item(std::uint16_t number) { return {number, value_word::inline16, type_int}; }
    std::string encode(const std::u16string& text, std::uint16_t encoding) {
        value_record given{0, value_word::heap, type_string};
        // Duplicated because call() frees its arguments.
        given.set_pointer(ob_dup_string(session, text.c_str()));
        auto* blob = call("fnBlob", {given, item(encoding)}).pointer<ob_blob>();
        // Copies the bytes by length, as they may contain zeros and the blob lasts only until the
        // next call.
        return {reinterpret_cast<const char*>(blob->data), blob->length};
    }
    // The result is read up to its first zero character, so texts to compare must not contain one.
    std::u16string decode(const std::string& bytes, std::uint16_t encoding) {
        return call("fnString", {texts.make("blob " + bytes), item(encoding)}).pointer<char16_t>();
    }
    void expect_as_iconv(std::u16string text, std::uint16_t encoding, const char* name) {
        // Four bytes for each UTF-16 unit are enough: UTF-8 needs at most three, the other
        // encodings used here at most two. What is left in room is cut off below.
        std::string bytes(4 * text.size(), '\0');
        char *from = reinterpret_cast<char*>(text.data()), *to = bytes.data();
        std::size_t left = 2 * text.size(), room = bytes.size();
        iconv_t converter = iconv_open(name, "UTF-16LE");
        // Zero means that every character was converted exactly. A positive result would count
        // replacements, and an error gives -1.
        ASSERT_EQ(iconv(converter, &from, &left, &to, &room), 0u) << name;
        iconv_close(converter);
        bytes.resize(bytes.size() - room);
        EXPECT_TRUE(encode(text, encoding) == bytes) << name;
        EXPECT_TRUE(decode(bytes, encoding) == text) << name;
    }

    // Each member is made from the one before it, so the order must stay.
    script_program program{"values/help.sru"};
    script_run run{program};
    COB_THIS* session = run.session();
    value_texts texts{session};
};

TEST_F(Values, AreComputedWithWhateverTheirType) {
    // Many cases lie where a narrower type would go wrong. The absolute value of long -2147483648
    // doesn't fit a long. An integer keeps the low 16 bits: 40000 becomes 40000 - 65536 = -25536,
    // and 4294967297, which is 2^32 + 1, becomes 1. The low half of longptr -4294967296 is zero,
    // yet its sign is -1. 9007199254740993 is 2^53 + 1, which a double would round to an even
    // number, giving 2 instead of 3. Dividing the smallest long by -1 overflows, though the
    // remainder is 0. 171! exceeds the range of a double.
    const std::pair<const char*, const char*> cases[] = {
        {"fnAbs, long -2147483648", "double 2147483648"},
        {"fnAbs, longptr -4294967297", "double 4294967297"},
        {"fnAbs, longlong -5", "double 5"},
        {"fnAbs, decimal -1.5", "double 1.5"},
        {"fnAbs, string -5", "double 0"},
        {"fnAbs, null long", "null double"},
        {"fnSign, longptr -4294967296", "integer -1"},
        {"fnCeiling, decimal -2.5", "double -2"},
        {"fnInt, double 40000.5", "integer -25536"},
        {"fnInt, decimal -0.5", "integer -1"},
        {"fnInt, longlong 4294967297", "integer 1"},
        {"fnIntHigh, long -65536", "integer -1"},
        {"fnIntLow, long 65537", "integer 1"},
        {"fnFact, integer 5", "double 120"},
        {"fnFact, integer 171", "null double"},
        {"fnLogTen, integer 0", "double 0"},
        {"fnLogTen, integer -1", "error 5, double -1"},
        {"fnLog, integer 0", "error 5, double 0"},
        {"fnSqrt, integer -4", "error 5, double -4"},
        {"fnSqrt, real 6.25", "double 2.5"},
        {"fnMod, long -7, integer 3", "double -1"},
        {"fnMod, double 7.5, integer 2", "double 1.5"},
        {"fnMod, decimal 0.3, decimal 0.1", "double 0"},
        {"fnMod, longlong 9007199254740993, long 10", "double 3"},
        {"fnMod, long -2147483648, long -1", "double 0"},
        {"fnMod, longptr -9223372036854775808, longptr -1", "double 0"},
        {"fnMod, long 7, long 0", "error 1, null double"},
        {"fnMod, decimal 7, decimal 0", "error 1, null double"},
        {"fnMax, integer 3, double 2.5", "double 3"},
        {"fnMin, longlong -5000000000, byte 2", "double -5000000000"},
        {"fnMax, null long, long 1", "null double"},
        {"fnRand, double 1.9", "long 1"},
        {"fnRand, long -5", "long 0"},
        {"fnIsDate, string 2024-02-29", "boolean true"},
        {"fnIsTime, string 25:00", "boolean false"},
        {"fnIsNumber, null string", "null boolean"},
        {"fnIsNull, null long", "boolean true"},
        {"fnIsValid, long 5", "boolean false"},
        {"fnSetNull, long 5", "integer -1"},
    };
    for (auto [line, expected] : cases) EXPECT_EQ(answer(line), expected) << line;
}

TEST_F(Values, KeepANumberBeneathANull) {
    for (const auto& [name, number] : {std::pair{"fnHour", -1}, {"fnSecond", -1}, {"fnYear", 0}}) {
        // The reference is good for this round only, since the next call replaces the result.
        const value_record& result = call(name, {texts.make("null time")});
        EXPECT_TRUE(result.is_null()) << name;
        // The bits beneath a null are compared as a signed 16-bit number, so that -1 is
        // recognized.
        EXPECT_EQ(static_cast<std::int16_t>(result.bits), number) << name;
    }
}

TEST_F(Values, AreWrittenToBuffers) {
    const std::pair<const char*, const char*> cases[] = {{"null long", "null"},
                                                         {"character x", "x"},
                                                         {"boolean false", "false"},
                                                         {"real 0.1", "0.1"},
                                                         {"unsignedinteger 50000", "50000"},
                                                         {"string too long a text", "too long"},
                                                         {"time 10:11:12", "10:11:12"},
                                                         {"date 2026-12-26", "2026-12-"},
                                                         {"blob bytes", ""}};
    for (auto [given, expected] : cases) {
        value_record value = texts.make(given);
        // Room for eight characters and the closing zero, hence "too long" and "2026-12-".
        char16_t text[9];
        // A text that was cut still counts as written and gives 1. Only the blob gives 0, and even
        // then the buffer must hold an empty text for the next comparison.
        EXPECT_EQ(FN_FormatData(session, &value, text, std::size(text)), *expected != 0) << given;
        EXPECT_EQ(win::to_utf8(text), expected);
        ot_free_out_node(session, &value);
    }
}

TEST_F(Values, AreReadFromAddresses) {
    // A temporary text lives until the whole expression is done, so its address is still good
    // during the call.
    auto text_at = [&](const std::u16string& text) {
        return answer("fnString, longptr " + std::to_string(reinterpret_cast<std::intptr_t>(text.c_str())) +
                      ", string address");
    };
    EXPECT_EQ(text_at(u"some text"), "string some text");
    // Of 40000 characters, 32767 are read. EXPECT_TRUE keeps a failure from printing both long
    // texts.
    EXPECT_TRUE(text_at(std::u16string(40000, u'x')) == "string " + std::string(32767, 'x'));
}

TEST_F(Values, AreEncodedAsIconvDoes) {
    std::u16string all;
    // Takes every code point below 0x10100 and then each 257th. It starts at 1 because decode
    // stops at a zero, and leaves out surrogates, which are no characters by themselves. Higher
    // ones become pairs: for 0x10100 the shift gives 0x40, so the first unit is 0xD800 and the
    // second 0xDD00.
    for (char32_t each = 1; each <= 0x10FFFF; each += each < 0x10100 ? 1 : 257)
        if (each > 0xFFFF)
            all += {static_cast<char16_t>(0xD7C0 + (each >> 10)),
                    static_cast<char16_t>(0xDC00 | (each & 0x3FF))};
        else if (each < 0xD800 || each > 0xDFFF)
            all += static_cast<char16_t>(each);
    // The position in the list is the number of the encoding. Number 0 follows the locale, as the
    // test of code page 932 shows, and here must equal UTF-8.
    std::uint16_t encoding = 0;
    for (const char* name : {"UTF-8", "UTF-16LE", "UTF-8", "UTF-16BE"})
        expect_as_iconv(all, encoding++, name);
    // An unknown encoding raises no error: it gives a blob of one zero byte, or an empty text.
    EXPECT_EQ(encode(u"AB", 7), std::string(1, '\0'));
    EXPECT_EQ(decode("AB", 7), u"");
}

TEST_F(Values, SurviveBytesThatAreNoText) {
    // The fixed seed gives the same bytes in every run, so a failure can be repeated.
    std::mt19937 random(1);
    const std::string_view hard = "a\x80\xBF\xC0\xC2\xE0\xED\xA0\xEF\xBB\xF0\xF4\x90\xFF";
    for (int round = 0; round < 5000; ++round) {
        std::string bytes(random() % 9, '\0');
        for (char& each : bytes) each = hard[random() % hard.size()];
        // A broken sequence must not swallow the sound letter behind it. The UTF-16 encodings are
        // left out, as there the z could become half of a unit.
        for (std::uint16_t encoding : {0, 2})
            ASSERT_TRUE(decode(bytes + "z", encoding).ends_with(u'z')) << testing::PrintToString(bytes);
        // Holds for all four encodings: a text never has more units than there were bytes, even
        // when none of them make sense.
        for (std::uint16_t encoding = 0; encoding < 4; ++encoding)
            ASSERT_LE(decode(bytes, encoding).size(), bytes.size());
    }
}

TEST_F(Values, AreShownToPeopleAsInTheirCountry) {
    // In the usual locale the test only hands over to start_again. The lines below need the other
    // locale.
    if (!other_locale()) return start_again("de_DE.UTF-8");
    script_program("values/decimalcomma.sru").run();
    char16_t text[40];
    value_record amount = texts.make("double 12.5");
    EXPECT_EQ(FN_FormatData(session, &amount, text, std::size(text)), 1u);
    EXPECT_EQ(text, std::u16string_view(u"12,5")) << "in message boxes";
}

TEST_F(Values, CountBytesInCodePage932) {
    if (!other_locale()) return start_again("ja_JP.CP932");
    // Mixes characters of one and two bytes. The second byte of 表 is 0x5C, the same as a
    // backslash, so code that looks at single bytes would mistake it for one.
    expect_as_iconv(u"a表ｱ\\~日本語のテキスト①", 0, "CP932");
    script_program("values/codepage932.sru").run();

    // A text that doesn't exist in the file's code page is refused, and the file stays as it is.
    write_file("a.ini", "[s]\nk=old\n");
    EXPECT_FALSE(WritePrivateProfileStringW(u"s", u"k", u"café", u"a.ini"));
    EXPECT_EQ(read_file("a.ini"), "[s]\nk=old\n");
    EXPECT_TRUE(WritePrivateProfileStringW(u"s", u"k", u"表", u"a.ini"));
    // The backslash is the second byte of 表 and must be written unchanged.
    EXPECT_EQ(read_file("a.ini"), "[s]\nk=\x95\\\n");
}

TEST_F(Values, ShowHelpOnTheDesktop) {
    // The names are awkward on purpose: a blank, an extension in capitals and a leading dash that
    // could pass for an option.
    for (const char* file : {"a b.HTML", "-old.hlp", "run.desktop"}) write_file(file, "");
    // Stands in for the desktop's program and records its first argument. The text is written to
    // another file and then renamed, so the loop below never finds half an address. mv needs its
    // full path because PATH will name only the test's folder.
    write_file("xdg-open", "#!/bin/sh\nprintf %s \"$1\" >part && /bin/mv part opened\n");
    fs::permissions("xdg-open", fs::perms::owner_all);
    std::string former_path = std::getenv("PATH"), folder = "file://" + fs::current_path().string();
    setenv("PATH", run.folder().c_str(), 1);
    run.run_tests();
    for (auto [routine, address] : {std::pair{"by_context", "/a%20b.HTML#42"},
                                    {"by_keyword", "/a%20b.HTML#tax%20rate"},
                                    {"old_contents", "/-old.hlp"}}) {
        EXPECT_EQ(run.call(routine), "integer 1");
        // The script can be back before the program has run, so this waits for up to 6000 * 5 ms =
        // 30 seconds.
        for (int waited = 0; waited < 6000 && !fs::exists("opened"); ++waited)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_EQ(read_file("opened"), folder + address);
        // Otherwise the next round would find this address at once and not wait for its own.
        fs::remove("opened");
    }
    // With nothing left in PATH to open the help, the call must answer -1 rather than raise an
    // error.
    fs::remove("xdg-open");
    EXPECT_EQ(run.call("by_context"), "integer -1");
    // The environment belongs to the whole process, so later tests need the former value.
    setenv("PATH", former_path.c_str(), 1);
    // With this flag the call must raise error 69, even though PATH is complete again.
    session->service_flags = 1;
    EXPECT_TRUE(run.call("by_context").starts_with("error 69 "));
}

// The test removes the runner's hook for errors, which would count those that scripts signal as failures.
TEST(Signals, RunTheSystemErrorEvent) {
    script_program program("values/signals.sra");
    script_run run(program);
    // The next line reaches through the session, so a failed start has to end the test here.
    ASSERT_TRUE(run);
    run.session()->run->host_error_hook = nullptr;
    run.run_tests();
}

}  // namespace
