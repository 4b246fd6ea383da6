#include "shr/windowspage.h"

#include <algorithm>
#include <utility>

#include "shr/ansi.h"
#include "shr/text.h"

namespace shr {

static std::uint32_t page_for(std::string_view locale) {
    constexpr std::pair<std::string_view, std::uint32_t> pages[] = {{"cs hr hu pl ro sk sl sq", 1250},
                                                                    {"be bg mk ru sr uk", 1251},
                                                                    {"el", 1253},
                                                                    {"az tr", 1254},
                                                                    {"he", 1255},
                                                                    {"ar fa ur", 1256},
                                                                    {"et lt lv", 1257},
                                                                    {"vi", 1258},
                                                                    {"th", 874},
                                                                    {"ja", 932},
                                                                    {"ko", 949}};
    if (locale.starts_with("zh")) return locale.starts_with("zh_CN") ? 936 : 950;
    const std::string_view language = locale.substr(0, locale.find_first_of("_.@"));
    for (const auto& [languages, page] : pages)
        if (language.size() == 2 && languages.find(language) != languages.npos) return page;
    return 1252;
}

std::optional<std::u16string> from_windows_page(std::string_view bytes) {
    std::u16string text(bytes.size(), u'\0');
    std::size_t length = 0;
    if (!shr_code_page_to_wide(page_for(locale_for("LC_CTYPE")), text.data(), text.size(), bytes.data(),
                               bytes.size(), &length))
        return std::nullopt;
    text.resize(std::min(length, text.size()));
    // Bytes that are no character in the code page are converted to these.
    const auto is_no_letter = [](char16_t unit) { return (unit >= 0x80 && unit < 0xA0) || unit == 0xFFFD; };
    return std::ranges::any_of(text, is_no_letter) ? std::nullopt : std::optional(std::move(text));
}

}  // namespace shr
