#include "shr/http/headers.h"

#include <algorithm>

#include "shr/http.h"

namespace shr::http {

namespace {

char16_t lower(char16_t unit) { return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit; }

std::u16string_view trimmed(std::u16string_view text) {
    constexpr std::u16string_view white = u" \t";
    text.remove_prefix(std::min(text.find_first_not_of(white), text.size()));
    return text.substr(0, text.find_last_not_of(white) + 1);
}

}  // namespace

bool is_token(std::u16string_view text) {
    static constexpr std::u16string_view separators = u"\"(),/:;<=>?@[\\]{}";
    return !text.empty() && std::ranges::all_of(text, [](char16_t unit) {
        return unit > u' ' && unit < 0x7F && separators.find(unit) == separators.npos;
    });
}

bool header::is_valid() const {
    return is_token(name) && std::ranges::all_of(value, [](char16_t unit) {
               return (unit >= u' ' && unit != 0x7F) || unit == u'\t';
           });
}

bool header::has_name(std::u16string_view other) const {
    return !name.empty() && std::ranges::equal(name, other, {}, lower, lower);
}

bool header::name_begins_with(std::u16string_view beginning) const {
    return header{name.substr(0, beginning.size()), {}}.has_name(beginning);
}

void header::add_to(std::u16string& headers) const {
    headers.append(name).append(u": ").append(value).append(u"\r\n");
}

std::optional<header> next_header(std::u16string_view& lines) {
    constexpr std::u16string_view ends = u"\r\n";
    lines.remove_prefix(std::min(lines.find_first_not_of(ends), lines.size()));
    if (lines.empty()) return {};
    const std::u16string_view line = lines.substr(0, lines.find_first_of(ends));
    lines.remove_prefix(line.size());
    const std::size_t colon = line.find(u':');
    if (colon == line.npos) return header{{}, line};
    return header{line.substr(0, colon), trimmed(line.substr(colon + 1))};
}

std::optional<std::u16string> find_header(std::u16string_view headers, std::u16string_view name) {
    while (auto line = next_header(headers))
        if (line->has_name(name)) return std::u16string(line->value);
    return {};
}

bool set_header(std::u16string& headers, std::u16string_view name, std::u16string_view value, bool replaces) {
    const header wanted{name, trimmed(value)};
    if (!wanted.is_valid()) return false;
    std::u16string changed;
    std::u16string_view rest = headers;
    while (auto line = next_header(rest))
        if (!replaces || !line->has_name(name)) line->add_to(changed);
    wanted.add_to(changed);
    headers = std::move(changed);
    return true;
}

std::optional<std::u16string> read_headers(std::u16string_view lines) {
    std::u16string headers;
    while (auto line = next_header(lines)) {
        if (!line->is_valid()) return {};
        line->add_to(headers);
    }
    return headers;
}

}  // namespace shr::http
