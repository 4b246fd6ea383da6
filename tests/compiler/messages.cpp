// Tests the compiler's messages about sources with mistakes. A source has the expected message at the end of
// the line that it is about, after //!.
#include <fstream>

#include "../folders.h"
#include "sourceprogram.h"

namespace {

std::string expected_in(const std::string& source) {
    std::string all;
    std::istringstream lines(source);
    int number = 0;
    for (std::string line; ++number, std::getline(lines, line);) {
        std::size_t mark = line.find("//! ");
        if (mark != line.npos) all += std::to_string(number) + ": " + line.substr(mark + 4) + "\n";
    }
    return all;
}

TEST(Messages, StandBesideTheirLines) {
    for (const auto& each : std::filesystem::directory_iterator(test_data("/compiler/errors"))) {
        std::ifstream in(each.path());
        std::string source{std::istreambuf_iterator<char>(in), {}};
        source_program program;
        const char16_t* const kind = each.path().extension() == ".sra" ? u".apl" : u".udo";
        EXPECT_FALSE(program.add(each.path().stem().u16string() + kind, source));
        EXPECT_EQ(program.messages(), expected_in(source)) << each.path();
    }
}

}  // namespace
