#include "shr/profile.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "shr/text.h"

namespace shr {

static std::u16string_view trimmed(std::u16string_view text) {
    constexpr std::u16string_view blanks = u" \t\r";
    std::size_t start = text.find_first_not_of(blanks);
    if (start == text.npos) return {};
    return text.substr(start, text.find_last_not_of(blanks) - start + 1);
}

// Section and key, without case; no line contains the line end that parts them.
static std::u16string place_of(std::u16string_view section, std::u16string_view key) {
    std::u16string place(section);
    place += u'\n';
    place += key;
    std::transform(place.begin(), place.end(), place.begin(), shr_fold_case);
    return place;
}

settings::settings(std::string_view bytes) {
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
    std::u16string text(bytes.size(), u'\0');
    text.resize(shr_utf8_to_wide(text.data(), text.size(), bytes.data(), bytes.size()));
    std::u16string_view rest = text, section;
    while (!rest.empty()) {
        std::size_t end = std::min(rest.find(u'\n'), rest.size());
        std::u16string_view line = trimmed(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (line.empty() || line[0] == u';' || line[0] == u'#') continue;
        if (line[0] == u'[') {
            std::size_t close = line.find(u']');
            if (close != line.npos) section = trimmed(line.substr(1, close - 1));
            continue;
        }
        std::size_t equals = line.find(u'=');
        if (equals == line.npos || equals == 0) continue;
        std::u16string_view value = trimmed(line.substr(equals + 1));
        if (value.size() >= 2 && value.front() == value.back() && (value[0] == u'"' || value[0] == u'\''))
            value = value.substr(1, value.size() - 2);
        values_.try_emplace(place_of(section, trimmed(line.substr(0, equals))), value);
    }
}

const std::u16string* settings::find(std::u16string_view section, std::u16string_view key) const {
    auto found = values_.find(place_of(section, key));
    return found == values_.end() ? nullptr : &found->second;
}

std::optional<std::int32_t> settings::number(std::u16string_view section, std::u16string_view key) const {
    const std::u16string* text = find(section, key);
    if (!text) return std::nullopt;
    std::string digits;
    for (char16_t unit : *text) digits += unit < 0x80 ? static_cast<char>(unit) : '?';
    const char* start = digits.data() + digits.starts_with('+');
    const char* end = digits.data() + digits.size();
    std::int32_t value = 0;
    auto [stop, error] = std::from_chars(start, end, value);
    if (error != std::errc{} || stop != end) return std::nullopt;
    return value;
}

static const settings& product_settings() {
    static const settings read = [] {
        const char* named = std::getenv("ORVANT_SETTINGS");
        const char* home = std::getenv("HOME");
        std::ifstream file(
            named ? std::string(named) : std::string(home ? home : "") + "/.config/orvant/settings.ini",
            std::ios::binary);
        return settings(std::string(std::istreambuf_iterator<char>(file), {}));
    }();
    return read;
}

}  // namespace shr

static std::u16string_view view(const char16_t* text) { return text ? text : u""; }

std::uint32_t shr_profile_get_string(const char16_t* section, const char16_t* key, const char16_t* fallback,
                                     char16_t* buffer, std::uint32_t size) {
    if (!buffer || size == 0) return 0;
    const std::u16string* found = shr::product_settings().find(view(section), view(key));
    std::u16string_view value = found ? *found : view(fallback);
    std::size_t length = value.copy(buffer, size - 1);
    buffer[length] = 0;
    return static_cast<std::uint32_t>(length);
}

std::int32_t shr_profile_get_int(const char16_t* section, const char16_t* key, std::int32_t fallback) {
    return shr::product_settings().number(view(section), view(key)).value_or(fallback);
}
