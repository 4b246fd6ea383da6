/*
 * Reads style sheets and single values of CSS. style_sheet::read() strips the comments, cuts the
 * text into selectors and blocks with take_until(), and stores the declarations by selector; of()
 * then collects those that fit an element. length_of() and colour_of() turn the values into
 * numbers, and compare units and names in small letters, as read_declarations() leaves them.
 */
#include "css.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace rich_text::html {

namespace {

bool is_blank(char letter) { return letter == ' ' || (letter >= '\t' && letter <= '\r'); }

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
    return text;
}

std::string in_small_letters(std::string_view text) {
    std::string made(text);
    char quote = 0;
    for (char& each : made) {
        // Only the same sign that opened a quote ends it, so the apostrophe in "it's" doesn't.
        if (quote ? each == quote : each == '"' || each == '\'') quote = quote ? 0 : each;
        if (!quote && each >= 'A' && each <= 'Z') each += 'a' - 'A';
    }
    return made;
}

// Removes and returns the text up to one of `ends` outside of quotes and brackets; removes that, too.
std::string_view take_until(std::string_view& from, std::string_view ends) {
    // With ";" as the end, "url(a;b);c" gives "url(a;b)" and leaves "c". A quote that is never
    // closed takes the rest of the text.
    char quote = 0;
    // A stray ) takes this below 0, where the ends must still be found.
    int brackets = 0;
    std::size_t size = 0;
    for (; size < from.size(); ++size) {
        const char each = from[size];
        if (quote) {
            if (each == quote) quote = 0;
        } else if (each == '"' || each == '\'') {
            quote = each;
        } else if (brackets <= 0 && ends.find(each) != ends.npos) {
            break;
        }
        if (!quote) brackets += (each == '(') - (each == ')');
    }
    const std::string_view taken = from.substr(0, size);
    from.remove_prefix(std::min(size + 1, from.size()));
    return taken;
}

std::string without_comments(std::string_view text) {
    std::string made;
    while (!text.empty()) {
        const std::size_t begin = std::min(text.find("/*"), text.size());
        made += text.substr(0, begin);
        // A comment that isn't closed drops the rest of the text. Without any comment, begin is
        // the end of the text, and the loop ends the same way.
        const std::size_t end = text.find("*/", begin);
        text.remove_prefix(end == text.npos ? text.size() : end + 2);
    }
    return made;
}

// Returns a rule's selector in small letters; empty unless it is like "p", ".note" or "p.note". "a:link"
// stands for any link.
std::string selector_of(std::string_view text) {
    std::string made = in_small_letters(trimmed(text));
    // Has to come before the test, which refuses every colon: "A:link" becomes "a", while
    // "a:hover" gives an empty selector.
    if (made.ends_with(":link")) made.resize(made.size() - 5);
    const bool is_known =
        made.find_first_of(" >+~:[#*\t\r\n") == made.npos && std::count(made.begin(), made.end(), '.') < 2;
    return is_known ? made : "";
}

// A limit for damaged files, as each element reads all its declarations.
constexpr std::size_t most_declarations = 60;

void add(declarations& to, const declarations& more) {
    // With 55 declarations present and 10 more, the first 5 are added and the others dropped. The
    // inner minimum keeps the subtraction from wrapping around.
    const std::size_t room = most_declarations - std::min(to.size(), most_declarations);
    to.insert(to.end(), more.begin(), more.begin() + std::min(room, more.size()));
}

constexpr std::pair<std::string_view, std::uint32_t> named_colours[] = {
    {"aqua", 0x00FFFF},   {"black", 0x000000},   {"blue", 0x0000FF},    {"brown", 0xA52A2A},
    {"cyan", 0x00FFFF},   {"fuchsia", 0xFF00FF}, {"gray", 0x808080},    {"green", 0x008000},
    {"grey", 0x808080},   {"lime", 0x00FF00},    {"magenta", 0xFF00FF}, {"maroon", 0x800000},
    {"navy", 0x000080},   {"olive", 0x808000},   {"orange", 0xFFA500},  {"pink", 0xFFC0CB},
    {"purple", 0x800080}, {"red", 0xFF0000},     {"silver", 0xC0C0C0},  {"teal", 0x008080},
    {"white", 0xFFFFFF},  {"yellow", 0xFFFF00},
};

std::optional<draw::colour> colour_of_digits(std::string_view digits) {
    std::uint32_t number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
    if (error != std::errc() || end != digits.data() + digits.size()) return {};
    if (digits.size() == 6) return draw::colour::of_rgb(number);
    if (digits.size() != 3) return {};
    // Doubles each digit: "f80" becomes 0xFF8800.
    return draw::colour::of_rgb((number >> 8) * 0x110000 | (number >> 4 & 15) * 0x1100 |
                                (number & 15) * 0x11);
}

// Reads the parts of rgb(1, 2, 3). With an opacity of 0, the colour is transparent.
std::optional<draw::colour> colour_of_parts(std::string_view parts) {
    std::uint8_t values[3]{};
    for (std::uint8_t& each : values) {
        const std::string_view part = trimmed(take_until(parts, ", "));
        double number = 0;
        const auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), number);
        if (error != std::errc()) return {};
        // Anything left after the number counts as a percent sign, so "50%" gives 127.
        if (end != part.data() + part.size()) number *= 2.55;  // percent
        each = static_cast<std::uint8_t>(std::clamp(number, 0.0, 255.0));
        // Removes the blank after a comma, which would otherwise end the next part at once and
        // leave it empty.
        parts = trimmed(parts);
    }
    const std::string_view share = trimmed(parts);
    if (share == "0" || share == "0.0") return draw::transparent;
    return draw::colour{values[0], values[1], values[2]};
}

}  // namespace

declarations read_declarations(std::string_view text) {
    declarations made;
    while (!text.empty()) {
        std::string_view one = take_until(text, ";");
        // Only the first colon divides, so a value may contain others.
        const std::string_view property = trimmed(take_until(one, ":"));
        std::string_view value = trimmed(one);
        // Cuts off marks such as !important, which thus have no effect on precedence.
        if (const std::size_t mark = value.find('!'); mark != value.npos)
            value = trimmed(value.substr(0, mark));
        if (property.empty() || value.empty()) continue;
        std::string name = in_small_letters(property);
        const bool keeps_case = name == "font-family";  // fonts are found by their name
        made.push_back({std::move(name), keeps_case ? std::string(value) : in_small_letters(value)});
    }
    return made;
}

void style_sheet::read(std::string_view given) {
    const std::string plain = without_comments(given);
    std::string_view text = plain;
    while (!trimmed(text).empty()) {
        std::string_view selectors = trimmed(take_until(text, "{"));
        // A rule with inner blocks, such as @media, is read only up to the first }, so its own
        // closing bracket may stand before the next selector. The other two marks wrap style
        // sheets within HTML.
        for (const std::string_view mark : {"}", "<!--", "-->"})
            if (selectors.starts_with(mark)) selectors = trimmed(selectors.substr(mark.size()));
        const declarations told = read_declarations(take_until(text, "}"));
        if (selectors == "@page") add(page_, told);
        if (selectors.starts_with('@')) continue;
        while (!selectors.empty())
            if (const std::string each = selector_of(take_until(selectors, ","));
                !each.empty() && told.size() <= room_) {
                // Each selector has its own copy and pays for it: "h1, h2, h3" with 5 declarations
                // takes 15. A rule that no longer fits is left out for that selector.
                room_ -= told.size();
                add(rules_[each], told);
            }
    }
}

declarations style_sheet::of(std::string_view element, std::string_view classes) const {
    declarations found;
    // The order of the calls sets the precedence: for a p with the class "Note" they look up "p",
    // ".note" and "p.note", and the last one wins.
    const auto look = [&](const std::string& selector) {
        if (const auto rule = rules_.find(selector); rule != rules_.end()) add(found, rule->second);
    };
    if (rules_.empty()) return found;
    const std::string name(element);
    look(name);
    constexpr std::size_t most_classes = 16;
    std::vector<std::string> all = words_of(in_small_letters(classes));
    // Bounds the work for each element to 1 + 2 * 16 searches.
    all.resize(std::min(all.size(), most_classes));
    for (const std::string& each : all) look('.' + each);
    for (const std::string& each : all) look(name + '.' + each);
    return found;
}

std::optional<std::int32_t> length_of(std::string_view value, std::int32_t relative, std::int32_t em) {
    double number = 0;
    const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), number);
    // from_chars() also accepts "inf" and "nan", which have no place in a length.
    if (error != std::errc() || !std::isfinite(number)) return {};
    // In "1em" the e isn't taken for an exponent, as no digits follow it, so the unit is "em".
    // With em = 200, "1.5em" gives 300.
    const std::string_view unit(end, value.data() + value.size() - end);
    const std::pair<std::string_view, double> units[] = {
        {"pt", units_per_point},
        {"px", units_per_inch / 96},
        {"", units_per_inch / 96},
        {"in", units_per_inch},
        {"mm", units_per_inch / 25.4},
        {"cm", units_per_inch / 2.54},
        {"pc", 12 * units_per_point},
        {"em", em},
        {"rem", em},
        {"ex", em / 2.0},
        {"%", relative / 100.0},
    };
    // Limits the product before it is rounded, so that it fits into 32 bits.
    constexpr double longest = 1'000'000;
    for (const auto& [name, size] : units)
        if (name == unit)
            return static_cast<std::int32_t>(std::lround(std::clamp(number * size, -longest, longest)));
    return {};
}

std::optional<draw::colour> colour_of(std::string_view value) {
    if (value == "transparent") return draw::transparent;
    if (value.starts_with('#')) return colour_of_digits(value.substr(1));
    if (value.starts_with("rgb")) {
        const std::size_t begin = value.find('('), end = value.find(')');
        // Without a (, begin is npos and so never less than end.
        return begin < end && end != value.npos ? colour_of_parts(value.substr(begin + 1, end - begin - 1))
                                                : std::nullopt;
    }
    for (const auto& [name, rgb] : named_colours)
        if (name == value) return draw::colour::of_rgb(rgb);
    return {};
}

// Several separators in a row give empty words, which are dropped. With a comma between, "'Times
// New Roman', serif" gives two words, the first still in its quotes.
std::vector<std::string> words_of(std::string_view value, char between) {
    std::vector<std::string> words;
    while (!value.empty())
        if (const std::string_view each = trimmed(take_until(value, {&between, 1})); !each.empty())
            words.emplace_back(each);
    return words;
}

}  // namespace rich_text::html
