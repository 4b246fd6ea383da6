#include "shr/mail/vcard.h"

#include <algorithm>

#include "shr/textview.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

// The line with those that go on from it, which begin with a blank.
std::size_t line_size(std::string_view bytes) {
    std::size_t end = 0;
    do end = std::min(bytes.find('\n', end), bytes.size() - 1) + 1;
    while (end < bytes.size() && (bytes[end] == ' ' || bytes[end] == '\t'));
    return end;
}

std::string in_one(std::string_view bytes) {
    std::string line;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (bytes[i] == '\n')
            ++i;
        else if (bytes[i] != '\r')
            line += bytes[i];
    }
    return line;
}

std::string in_capitals(std::string_view text) {
    std::string made(text);
    for (char& each : made)
        if (each >= 'a' && each <= 'z') each = static_cast<char>(each - 32);
    return made;
}

std::string plain(std::string_view value) {
    std::string text;
    for (std::size_t i = 0; i < value.size(); ++i) {
        const bool is_escaped = value[i] == '\\' && i + 1 < value.size();
        const char each = value[i += is_escaped];
        text += is_escaped && (each | 32) == 'n' ? ' ' : each;
    }
    return text;
}

std::string escaped(std::u16string_view text) {
    std::string value;
    for (const char each : win::to_utf8(text)) {
        if (each == ',' || each == ';' || each == '\\') value += '\\';
        value += static_cast<unsigned char>(each) < ' ' ? ' ' : each;
    }
    return value;
}

// Family name and given names: people of most countries write the family's last.
std::string in_parts(std::u16string_view name) {
    const std::size_t last = name.rfind(u' ');
    if (last == name.npos) return ";" + escaped(name) + ";;;";
    return escaped(name.substr(last + 1)) + ";" + escaped(trimmed(name.substr(0, last))) + ";;;";
}

}  // namespace

vcard::line vcard::read_line(std::string_view bytes) {
    line made{std::string(bytes), {}, {}, {}};
    const std::string text = in_one(bytes);
    bool is_quoted = false;
    std::size_t colon = 0;
    while (colon < text.size() && (is_quoted || text[colon] != ':')) is_quoted ^= text[colon++] == '"';
    if (colon == text.size()) return made;
    made.start = text.substr(0, colon);
    const std::string_view name = std::string_view(made.start).substr(0, made.start.find(';'));
    made.name = in_capitals(name.substr(name.rfind('.') + 1));
    made.text = win::from_utf8(plain(std::string_view(text).substr(colon + 1)));
    return made;
}

vcard::line vcard::make_line(std::string_view start, std::string_view value) {
    return read_line(std::string(start).append(":").append(value).append("\r\n"));
}

vcard::vcard(std::string_view bytes) {
    while (!bytes.empty() && !is_whole_) {
        const std::size_t size = line_size(bytes);
        lines_.push_back(read_line(bytes.substr(0, size)));
        bytes.remove_prefix(size);
        is_whole_ = lines_.back().name == "END";
    }
    rest_ = bytes;
}

vcard::vcard(std::string_view id, std::u16string_view name) {
    for (const auto& [start, value] : {std::pair<std::string_view, std::string_view>{"BEGIN", "VCARD"},
                                       {"VERSION", "3.0"},
                                       {"UID", id},
                                       {"END", "VCARD"}})
        lines_.push_back(make_line(start, value));
    is_whole_ = true;
    set_name(name);
}

std::string vcard::bytes() const {
    std::string all;
    for (const line& each : lines_) all += each.bytes;
    return all + rest_;
}

std::u16string vcard::text(std::string_view name) const {
    const auto found = std::ranges::find(lines_, name, &line::name);
    return found == lines_.end() ? std::u16string() : std::u16string(trimmed(found->text));
}

void vcard::set(std::string_view name, std::string_view value) {
    const auto found = std::ranges::find(lines_, name, &line::name);
    if (found == lines_.end())
        lines_.insert(lines_.end() - 1, make_line(name, value));
    else
        *found = make_line(name, value);
}

void vcard::set_name(std::u16string_view name) {
    if (text("FN") == name) return;
    set("FN", escaped(name));
    set("N", in_parts(name));
}

std::vector<std::u16string> vcard::addresses() const {
    std::vector<std::u16string> found;
    std::size_t preferred = 0;
    for (const line& each : lines_) {
        const std::u16string_view address = trimmed(each.text);
        if (each.name != "EMAIL" || address.empty()) continue;
        const bool is_first = in_capitals(each.start).find("PREF") != each.start.npos;
        found.emplace(found.begin() + static_cast<std::ptrdiff_t>(is_first ? preferred++ : found.size()),
                      address);
    }
    return found;
}

void vcard::change_address(std::u16string_view former, std::u16string_view now) {
    if (former == now) return;
    const auto found = std::ranges::find_if(lines_, [&](const line& each) {
        return each.name == "EMAIL" && !former.empty() && trimmed(each.text) == former;
    });
    if (found == lines_.end())
        lines_.insert(lines_.end() - 1, make_line("EMAIL;TYPE=INTERNET", escaped(now)));
    else if (now.empty())
        lines_.erase(found);
    else
        *found = make_line(found->start, escaped(now));
}

}  // namespace shr::mail
