// Sources that are cut, mixed and doubled at random.
#include <filesystem>
#include <fstream>
#include <random>

#include "../folders.h"
#include "anysource.h"

namespace {

std::vector<std::u16string> words_of(const std::filesystem::path& file) {
    std::ifstream in(file);
    std::string text{std::istreambuf_iterator<char>(in), {}};
    std::vector<std::u16string> words(1);
    auto kind = [](char each) {
        return std::isalnum(static_cast<unsigned char>(each)) ? 1 : each == ' ' ? 2 : 3;
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (i && (kind(text[i]) != kind(text[i - 1]) || kind(text[i]) == 3)) words.emplace_back();
        words.back() += static_cast<char16_t>(text[i]);
    }
    return words;
}

void mutate(std::vector<std::u16string>& words, std::mt19937& random) {
    std::size_t a = random() % words.size(), b = random() % words.size();
    switch (random() % 4) {
        case 0: words[a] = words[b]; break;
        case 1: std::swap(words[a], words[b]); break;
        case 2: words[a].clear(); break;
        default: words[a] += words[b];
    }
}

TEST(Mutations, DoNoHarm) {
    any_source compiler;
    std::mt19937 random(5);
    for (const std::string& folder : {test_data("/scripts/language"), test_data("/compiler/errors")})
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
            if (file.is_directory()) continue;
            const std::vector<std::u16string> whole = words_of(file.path());
            for (int i = 0; i < (getenv("MANY") ? 3000 : 40); ++i) {
                std::vector<std::u16string> words = whole;
                if (i % 4 == 0) words.resize(random() % words.size() + 1);
                for (std::uint32_t count = random() % 8; count--;) mutate(words, random);
                std::u16string text;
                for (const std::u16string& each : words) text += each;
                EXPECT_EQ(compiler.compile(text), "") << file.path() << i;
            }
        }
}

}  // namespace
