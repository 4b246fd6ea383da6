#include "shr/mail/imapanswer.h"

#include <strings.h>

#include <charconv>
#include <chrono>

namespace shr::mail {

namespace {

constexpr std::size_t longest_line = 64 << 20, longest_literal = 1 << 30;

bool same_word(std::string_view a, std::string_view b) {
    return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

// The size of the literal that a line ends with, as in "BODY[] {310}".
std::optional<std::size_t> literal_size(std::string_view line) {
    if (!line.ends_with('}')) return std::nullopt;
    const std::size_t open = line.rfind('{');
    if (open == line.npos) return std::nullopt;
    return number_in(line.substr(open + 1, line.size() - open - 2));
}

}  // namespace

std::optional<std::uint32_t> number_in(std::string_view digits) {
    std::uint32_t number = 0;
    const char* end = digits.data() + digits.size();
    const auto [stopped, error] = std::from_chars(digits.data(), end, number);
    return error == std::errc() && stopped == end ? std::optional(number) : std::nullopt;
}

std::optional<std::string> answer_reader::next() {
    while (!is_broken_ && searched_ <= bytes_.size()) {
        const std::size_t end = bytes_.find("\r\n", searched_);
        if (end == bytes_.npos) {
            is_broken_ = bytes_.size() - line_ > longest_line;
            searched_ = std::max(line_, bytes_.size() - !bytes_.empty());  // a CR may be the last
            return std::nullopt;
        }
        const auto literal = literal_size(std::string_view(bytes_).substr(line_, end - line_));
        if (!literal) {
            std::string answer = bytes_.substr(0, end);
            bytes_.erase(0, end + 2);
            line_ = searched_ = 0;
            return answer;
        }
        line_ = searched_ = end + 2 + *literal;
        is_broken_ = line_ > longest_literal;
    }
    return std::nullopt;
}

std::optional<std::string> word_reader::next() {
    while (rest_.starts_with(' ')) rest_.remove_prefix(1);
    if (rest_.empty()) return std::nullopt;
    if (rest_[0] == '"') return quoted();
    if (rest_[0] == '{') return literal();
    if (rest_[0] == '(') return list();
    // A name such as BODY[HEADER.FIELDS (DATE)] has blanks within its brackets.
    std::size_t length = 0;
    for (bool is_within = false; length < rest_.size(); ++length) {
        const char each = rest_[length];
        if (each == '[') is_within = true;
        if (each == ']') is_within = false;
        if (!is_within && (each == ' ' || each == '(' || each == ')')) break;
    }
    if (!length) return std::nullopt;
    std::string word(rest_.substr(0, length));
    rest_.remove_prefix(length);
    return word;
}

std::optional<std::string> word_reader::quoted() {
    std::string text;
    for (std::size_t i = 1; i < rest_.size(); ++i) {
        if (rest_[i] == '"') return rest_.remove_prefix(i + 1), text;
        if (rest_[i] == '\\' && i + 1 < rest_.size()) ++i;
        text += rest_[i];
    }
    return std::nullopt;
}

std::optional<std::string> word_reader::literal() {
    const std::size_t end = rest_.find("\r\n");
    const auto size = end == rest_.npos ? std::nullopt : literal_size(rest_.substr(0, end));
    if (!size || *size > rest_.size() - end - 2) return std::nullopt;
    std::string bytes(rest_.substr(end + 2, *size));
    rest_.remove_prefix(end + 2 + *size);
    return bytes;
}

// Only lists of atoms, as flags are, matter here. In others a bracket within a quoted text does no harm.
std::optional<std::string> word_reader::list() {
    int depth = 0;
    for (std::size_t i = 0; i < rest_.size(); ++i) {
        depth += (rest_[i] == '(') - (rest_[i] == ')');
        if (depth) continue;
        std::string inside(rest_.substr(1, i - 1));
        rest_.remove_prefix(i + 1);
        return inside;
    }
    return std::nullopt;
}

std::optional<std::vector<std::uint32_t>> code_values(std::string_view answer, std::string_view code) {
    const std::size_t open = answer.find('['), close = answer.find(']', open);
    if (open == answer.npos || close == answer.npos) return std::nullopt;
    word_reader words(answer.substr(open + 1, close - open - 1));
    if (const auto first = words.next(); !first || !same_word(*first, code)) return std::nullopt;
    std::vector<std::uint32_t> values;
    while (const auto word = words.next())
        if (const auto value = number_in(*word)) values.push_back(*value);
    return values;
}

void add_search(std::string_view answer, std::vector<std::uint32_t>& numbers) {
    word_reader words(answer);
    if (words.next() != "*") return;
    if (const auto kind = words.next(); !kind || !same_word(*kind, "SEARCH")) return;
    while (const auto word = words.next())
        if (const auto number = number_in(*word)) numbers.push_back(*number);
}

bool fetched::has(std::string_view flag) const {
    word_reader words(flags);
    while (const auto each = words.next())
        if (same_word(*each, flag)) return true;
    return false;
}

std::optional<fetched> read_fetch(std::string_view answer) {
    word_reader words(answer);
    if (words.next() != "*" || !words.next()) return std::nullopt;
    if (const auto kind = words.next(); !kind || !same_word(*kind, "FETCH")) return std::nullopt;
    const std::size_t open = words.rest().find('(');
    if (open == answer.npos) return std::nullopt;
    word_reader items(words.rest().substr(open + 1));
    fetched found;
    while (const auto name = items.next()) {
        const bool is_there = !items.rest().starts_with(" NIL");  // NIL: the message has just gone
        auto value = items.next();
        if (!value) return std::nullopt;
        if (same_word(*name, "UID")) found.uid = number_in(*value).value_or(0);
        if (same_word(*name, "FLAGS"))
            found.flags = std::move(*value);
        else if (same_word(*name, "INTERNALDATE"))
            found.date = std::move(*value);
        else if (is_there && same_word(std::string_view(*name).substr(0, 5), "BODY["))
            found.bytes = std::move(value);
    }
    return found;
}

std::optional<std::int64_t> moment_of(std::string_view date) {
    constexpr std::string_view months = "JanFebMarAprMayJunJulAugSepOctNovDec";
    // A day below ten may have a blank in front.
    if (date.size() != 26 || (date[21] != '+' && date[21] != '-')) return std::nullopt;
    const std::size_t month = months.find(date.substr(3, 3));
    const auto day = number_in(date.substr(date[0] == ' ', 2 - (date[0] == ' ')));
    const auto year = number_in(date.substr(7, 4)), hour = number_in(date.substr(12, 2)),
               minute = number_in(date.substr(15, 2)), second = number_in(date.substr(18, 2)),
               zone = number_in(date.substr(22, 4));
    if (month == months.npos || month % 3 || !day || !year || !hour || !minute || !second || !zone)
        return std::nullopt;
    namespace c = std::chrono;
    const c::year_month_day named{c::year(static_cast<int>(*year)),
                                  c::month(static_cast<unsigned>(month / 3 + 1)), c::day(*day)};
    if (!named.ok()) return std::nullopt;
    const std::int64_t offset = (*zone / 100 * 60 + *zone % 100) * std::int64_t{60};
    const std::int64_t days = c::sys_days(named).time_since_epoch().count();
    return days * 86400 + *hour * 3600 + *minute * 60 + *second - (date[21] == '-' ? -offset : offset);
}

}  // namespace shr::mail
