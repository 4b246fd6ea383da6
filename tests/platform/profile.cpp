/*
 * Checks the reading, looking up and changing of settings in INI form. Most tests work on settings
 * made from bytes in memory, while one goes through a file named by the environment and the
 * shr_profile functions, and another covers files that can't be read.
 */
#include "shr/profile.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "../folders.h"
#include "shr/plainread.h"

// Names are found regardless of case, even Ö, and the first of two equal keys wins. Lines that
// make no sense are passed over: "[broken" opens no section, so the key below it still belongs to
// the one before. Quotes around a value go, the blanks inside them stay.
TEST(Profile, ReadsWhatMakesSense) {
    shr::settings read(
        "\xEF\xBB\xBF"
        "early = 1\r\n"
        "[ DataStore Behavior ]\r\n"
        "; UseHwnd = comment\n"
        "usehwnd =  yes, please \r\n"
        "UseHwnd = second\n"
        "no sense\n"
        "=nothing\n"
        "[broken\n"
        "Größe = \" a=b \"\n"
        "\xFF\xFE = x\n"
        "[Numbers]\n"
        "a=-12\nb=+7\nc=12x\nd=99999999999\ne=\nlast=5");
    struct {
        const char16_t *section, *key, *value;
    } cases[] = {{u"", u"early", u"1"},
                 {u"datastore behavior", u"USEHWND", u"yes, please"},
                 {u"DataStore Behavior", u"GRÖßE", u" a=b "},
                 {u"Numbers", u"e", u""},
                 {u"Numbers", u"last", u"5"}};
    for (auto& test : cases) {
        const std::optional<std::u16string> value = read.find(test.section, test.key);
        ASSERT_TRUE(value);
        EXPECT_EQ(*value, test.value);
    }
    // A key is looked for only in the section asked for: "early" stands before the first heading
    // and belongs to the section with the empty name.
    for (const char16_t* key : {u"", u"no sense", u"early"}) EXPECT_FALSE(read.find(u"Numbers", key));
    EXPECT_EQ(read.number(u"Numbers", u"a"), -12);
    EXPECT_EQ(read.number(u"Numbers", u"b"), 7);
    // A number must fill the whole value and fit: 12x, 99999999999 and an empty value give none,
    // just like a missing key.
    for (const char16_t* key : {u"c", u"d", u"e", u"none"})
        EXPECT_EQ(read.number(u"Numbers", key), std::nullopt);
}

// No other test may ask for the product's settings, since they are read only once.
TEST(Profile, TheFileNamedByTheEnvironmentCounts) {
    const temporary_folder folder;
    const std::string path = folder.path() / "orvant settings.ini";
    std::ofstream(path) << "[colors]\ncolor1=12345\n";
    // Has to be set before the first lookup, which reads the file.
    setenv("ORVANT_SETTINGS", path.c_str(), 1);
    // The filling shows that nothing is written past the given size: with 3, the text is cut to
    // "12" and a null, and the fourth character stays.
    char16_t text[4] = {u'~', u'~', u'~', u'~'};
    EXPECT_EQ(shr_profile_get_string(u"Colors", u"Color1", u"9", text, 3), 2u);
    EXPECT_EQ(std::u16string_view(text, 4), std::u16string_view(u"12\0~", 4));
    EXPECT_EQ(shr_profile_get_string(u"Colors", u"Color2", u"9", text, 3), 1u);
    EXPECT_EQ(std::u16string(text), u"9");
    EXPECT_EQ(shr_profile_get_int(u"colors", u"color1", 1), 12345);
    EXPECT_EQ(shr_profile_get_int(u"colors", u"color2", 1), 1);
}

// A folder stands in for a file that can't be read. It is reported, while a missing file is passed
// over silently; both give empty settings.
TEST(Profile, SettingsThatCantBeReadAreMissing) {
    const temporary_folder folder;
    testing::internal::CaptureStderr();
    EXPECT_EQ(shr::read_settings(folder.path()), "");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              folder.path().string() + " can't be read: Is a directory\n");
    testing::internal::CaptureStderr();
    EXPECT_EQ(shr::read_settings(folder.path() / "missing.ini"), "");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

// An existing key keeps its place, and the other bytes stay, even invalid UTF-8. A new key goes
// right below its section's heading, and a new section to the end. Names or values that would read
// back as something else, such as a value with a line break, are refused.
TEST(Profile, AChangeTouchesOneLine) {
    struct {
        const char* before;
        const char16_t *section, *key, *value;
        const char* after;  // null: refused
    } cases[] = {{"", u"s", u"k", u"v", "[s]\r\nk=v\r\n"},
                 {"[s]\r\xFF=\xC3\rk = 'old' \rk=2", u" S", u"K ", u"v", "[s]\r\xFF=\xC3\rk = v\rk=2"},
                 {"[s]\n[t]\nk=1\n[s]\nk=\n", u"s", u"k", u"v", "[s]\n[t]\nk=1\n[s]\nk=v\n"},
                 {"[s]\n;k=1\n\n[t]\n", u"s", u"k", u"v", "[s]\nk=v\n;k=1\n\n[t]\n"},
                 {"[s]\n#1=a\n", u"s", u"#1", u"b", "[s]\n#1=b\n"},
                 {"[s]\n", u"s", u"k", u"v\nadmin=1", nullptr},
                 {"[s]\n", u"s", u"admin=1;k", u"v", nullptr},
                 {"[s]\n", u"s", u"[t]", u"v", nullptr},
                 {"[s]\n", u"s", u"", u"v", nullptr},
                 {"[s]\n", u"s]", u"k", u"v", nullptr}};
    for (auto& test : cases) {
        const std::optional<shr::settings> changed =
            shr::settings(test.before).with(test.section, test.key, test.value);
        // EXPECT_STREQ takes two null pointers as equal, which covers the refused changes.
        EXPECT_STREQ(changed ? changed->bytes().c_str() : nullptr, test.after);
    }
}
