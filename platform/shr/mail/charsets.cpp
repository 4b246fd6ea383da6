// Many messages name no character set, or a wrong one: what is called Latin 1 is Windows-1252, which has
// quotes and the euro where the other has nothing, and what is called ASCII has letters beyond it.
#include <algorithm>
#include <array>
#include <string>

#include "shr/mail/parts.h"

namespace shr::mail {

namespace {

// Returns the character set that an HTML text names in its head, as <meta charset="...">.
std::string charset_in_html(std::string_view html) {
    constexpr std::string_view sought = "charset=";
    std::string head(html.substr(0, 1024));
    std::ranges::transform(head, head.begin(), [](char each) {
        return each >= 'A' && each <= 'Z' ? static_cast<char>(each | 32) : each;
    });
    std::size_t at = head.find(sought);
    if (at == head.npos) return {};
    at = std::min(head.find_first_not_of("\"' ", at + sought.size()), head.size());
    return head.substr(at, head.find_first_of("\"' ;>/", at) - at);
}

bool is_one_of(const std::string& name, std::initializer_list<const char*> names) {
    return std::ranges::any_of(
        names, [&](const char* each) { return GMIME(g_ascii_strcasecmp)(name.c_str(), each) == 0; });
}

}  // namespace

std::string utf8_of(GMimeTextPart* part, bool is_html) {
    const std::string bytes = bytes_of(reinterpret_cast<GMimePart*>(part));
    const char* const told = GMIME(g_mime_text_part_get_charset)(part);
    std::string charset = told ? told : "";
    if (is_one_of(charset, {"", "us-ascii", "ascii"})) charset = is_html ? charset_in_html(bytes) : "";
    if (is_one_of(charset, {"iso-8859-1", "latin1"})) charset = "windows-1252";
    // The first that fits all bytes is taken, else the one that fits most.
    std::array<const char*, 5> tried{charset.c_str(), "utf-8", "windows-1252", "iso-8859-1", nullptr};
    const std::unique_ptr<GMimeParserOptions, void (*)(GMimeParserOptions*)> options(
        GMIME(g_mime_parser_options_new)(), GMIME(g_mime_parser_options_free));
    GMIME(g_mime_parser_options_set_fallback_charsets)
    (options.get(), charset.empty() ? &tried[1] : tried.data());
    const owned_text text(GMIME(g_mime_utils_decode_8bit)(options.get(), bytes.data(), bytes.size()));
    return text.get();
}

}  // namespace shr::mail
