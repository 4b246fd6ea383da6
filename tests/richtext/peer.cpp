// Compares documents after an office program has read and written them. Skipped where there is none.
#include <gtest/gtest.h>

#include <cstdlib>

#include "folders.h"
#include "richtext/formats/formats.h"
#include "stories.h"

namespace {

using namespace rich_text;

TEST(RichTextPeer, AnOfficeProgramReadsTheSameDocument) {
    if (std::system("command -v soffice >/dev/null") != 0) GTEST_SKIP() << "no office program";
    const temporary_folder folder;
    const std::string path = folder.path().string();
    const auto written = read_rtf(
        R"({\rtf1{\fonttbl{\f0 Liberation Serif;}}{\colortbl;\red255\green0\blue0;}\paperw12240\paperh15840)"
        R"(\margl1440\margr1440\margt1440\margb1440\titlepg{\header usual\par}{\headerf\qr first\par}{\footer \chpgn\par})"
        R"(\qj\li720\fi-360\sb120\sl360\slmult1\tqr\tldot\tx4320 a{\b b}{\i c}{\ul d}{\strike e}x{\super 2}{\cf1 f}\tab g\line h\par)"
        R"(\pard Dear {\field{\*\fldinst MERGEFIELD "first name"}{\fldrslt Ada}}, \u1513?\u1500? \u28450? \u8364?\{\}\\\par)"
        R"(\trowd\cellx2000\clvmgf\cellx6000\intbl one\par two\cell{\b tall}\cell\row)"
        R"(\trowd\cellx2000\clvmrg\cellx6000\intbl three\cell\cell\row\pard\pagebb end\par})");
    ASSERT_TRUE(written);
    write_file(path + "/in.rtf", write_rtf(*written));
    const std::string convert = "HOME='" + path +
                                "' timeout 400 soffice --headless --convert-to rtf --outdir '" + path +
                                "/out' '" + path + "/in.rtf' >/dev/null 2>&1";
    ASSERT_EQ(std::system(convert.c_str()), 0);
    if (!std::filesystem::exists(path + "/out/in.rtf")) GTEST_SKIP() << "an office program without texts";
    const auto back = read_rtf(read_file(path + "/out/in.rtf"));
    ASSERT_TRUE(back);
    EXPECT_EQ(tests::shown(*back), tests::shown(*written));
}

}  // namespace
