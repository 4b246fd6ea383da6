/*
 * Checks registration texts in the REGEDIT4 form: how they are read into lines of key, name and
 * text, and how these are added to the registry and removed again. Reading is tested with pairs of
 * input and expected result, adding and removing on a registry in a temporary folder.
 */
#include "com/registrationtext.h"

#include <gtest/gtest.h>

#include "folders.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace {

struct reading_case {
    const char* text;
    const char* read;  // KEY|NAME|TEXT for each value, or the number of the wrong line
};

class RegistrationTexts : public testing::TestWithParam<reading_case> {};

// Keys come without their root, which may be written in any case, and "@" gives an empty name. A
// key without values adds no line.
TEST_P(RegistrationTexts, AreReadWhole) {
    const auto text = com::registration_text::read(GetParam().text);
    std::string read;
    for (const com::registered_line& each : text.lines)
        read += win::to_utf8(each.key + u'|' + each.name + u'|' + each.text) + '\n';
    // Replaces whatever was read before the wrong line, so a faulty text is judged by the line's
    // number alone.
    if (text.wrong_line) read = "line " + std::to_string(text.wrong_line);
    EXPECT_EQ(read, GetParam().read) << GetParam().text;
}

// The wrong ones lack the heading, a key or a closing quote, name another root or an empty key, or
// hold something other than one quoted text. In "open\" the last quote is escaped and closes
// nothing.
INSTANTIATE_TEST_SUITE_P(
    All, RegistrationTexts,
    testing::Values(
        reading_case{
            "REGEDIT4\r\n; a remark\r\n\r\n[HKEY_CLASSES_ROOT\\A\\B]\r\n@=\"one\"\r\n\"two\"=\"\"\r\n",
            "A\\B||one\nA\\B|two|\n"},
        reading_case{"REGEDIT4\n[hkey_classes_root\\Ä]\n@=\"a \\\"quote\\\" and a \\\\\"\n",
                     "Ä||a \"quote\" and a \\\n"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\A]", ""},
        reading_case{"[HKEY_CLASSES_ROOT\\A]\n", "line 1"},
        reading_case{"REGEDIT4\n[HKEY_LOCAL_MACHINE\\A]\n@=\"x\"\n", "line 2"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\]\n", "line 2"},
        reading_case{"REGEDIT4\n@=\"no key\"\n", "line 2"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\A]\n@=\"open\n", "line 3"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\A]\n@=\"open\\\"\n", "line 3"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\A]\n@=\"more\" than that\n", "line 3"},
        reading_case{"REGEDIT4\n[HKEY_CLASSES_ROOT\\A]\n@=dword:00000001\n", "line 3"}));

TEST(RegistrationTexts, AreTakenOutAgain) {
    const temporary_folder folder;
    // Leads the registry calls below to the temporary folder, so the user's own registry isn't
    // touched.
    setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
    // Counts the direct subkeys and values of a key; a missing key gives 0.
    const auto keys = [](std::u16string_view path) {
        const auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, path);
        return key ? RegEnumKeyExW(*key)->size() + RegEnumValueW(*key)->size() : 0;
    };
    // Stands for another program's class, which has to survive the removal.
    ASSERT_TRUE(RegCreateKeyExW(HKEY_CLASSES_ROOT, u"CLSID\\{others}"));
    const auto text = com::registration_text::read(
        "REGEDIT4\n[HKEY_CLASSES_ROOT\\Shop\\CLSID]\n@=\"{1}\"\n[HKEY_CLASSES_ROOT\\CLSID\\{1}"
        "\\Orvant\\ClassName]\n"
        "@=\"order\"\n[HKEY_CLASSES_ROOT\\CLSID\\{1}]\n@=\"An order\"\n\"AppID\"=\"{1}\"\n");
    EXPECT_TRUE(text.add());
    EXPECT_EQ(keys(u"CLSID"), 2u);
    // The subkey Orvant, the default value and AppID make three.
    EXPECT_EQ(keys(u"CLSID\\{1}"), 3u);
    EXPECT_TRUE(text.remove());
    // CLSID itself remains because {others} is still in it.
    EXPECT_EQ(keys(u"CLSID"), 1u);
    // The text gives Shop no value of its own, yet it goes too once its only subkey is removed.
    EXPECT_FALSE(RegOpenKeyExW(HKEY_CLASSES_ROOT, u"Shop"));
    unsetenv("ORVANT_REGISTRY");
}

}  // namespace
