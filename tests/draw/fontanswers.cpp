#include "draw/fontanswers.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "../folders.h"
#include "draw/libraries.h"

using draw::font_answers;

namespace {

FcPattern* ask() {
    FcPattern* const wanted = FONTCONFIG(PatternCreate)();
    FONTCONFIG(ConfigSubstitute)(nullptr, wanted, FcMatchPattern);
    FONTCONFIG(DefaultSubstitute)(wanted);
    FcResult result{};
    FcPattern* const found = FONTCONFIG(FontMatch)(nullptr, wanted, &result);
    FONTCONFIG(PatternDestroy)(wanted);
    return found;
}

std::string file_of(FcPattern* pattern) {
    FcChar8* file = nullptr;
    if (!pattern || FONTCONFIG(PatternGetString)(pattern, FC_FILE, 0, &file) != FcResultMatch) return {};
    std::string name = reinterpret_cast<const char*>(file);
    FONTCONFIG(PatternDestroy)(pattern);
    return name;
}

}  // namespace

TEST(FontAnswers, CountAsLongAsNothingHasChanged) {
    const temporary_folder folder;
    const std::string file = folder.path() / "kept" / "fonts";
    {
        font_answers first(file);
        EXPECT_EQ(first.find("Sans, the first"), nullptr);
        FcPattern* const found = ask();
        first.keep("Sans, the first", found);
        first.keep("a line\nand another", found);
        FONTCONFIG(PatternDestroy)(found);
    }
    const std::string font = file_of(ask());
    ASSERT_FALSE(font.empty());
    EXPECT_EQ(file_of(font_answers(file).find("Sans, the first")), font);
    EXPECT_EQ(font_answers(file).find("a line"), nullptr);
    EXPECT_EQ(font_answers("").find("Sans, the first"), nullptr);

    // Answers that were kept with other settings of the user no longer count.
    setenv("XDG_CONFIG_HOME", folder.path().c_str(), 1);
    EXPECT_EQ(font_answers(file).find("Sans, the first"), nullptr);
    {
        font_answers again(file);
        FcPattern* const found = ask();
        again.keep("Sans, the second", found);
        std::filesystem::create_directories(folder.path() / "fontconfig" / "conf.d");
        EXPECT_EQ(file_of(font_answers(file).find("Sans, the second")), "");
        again.keep("Sans, the third", found);
        FONTCONFIG(PatternDestroy)(found);
    }
    EXPECT_EQ(font_answers(file).find("Sans, the third"), nullptr);
    unsetenv("XDG_CONFIG_HOME");

    for (const char* const damaged : {"", "\n\n\n", "1\n/etc\n\nSans, the first\n", "x"}) {
        std::ofstream(file, std::ios::trunc) << damaged;
        EXPECT_EQ(font_answers(file).find("Sans, the first"), nullptr) << damaged;
    }
}
