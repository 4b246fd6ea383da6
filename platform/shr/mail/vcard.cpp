#include "shr/mail/vcard.h"

#include <algorithm>
#include <iterator>

#include "shr/fileaddress.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

std::string in_capitals(std::string_view text) {
    std::string made(text);
    for (char& each : made)
        if (each >= 'a' && each <= 'z') each = static_cast<char>(each - 32);
    return made;
}

// Cards of version 2.1 may write letters as =C3=84, and end a line that goes on with "=".
bool is_encoded(std::string_view start) {
    return in_capitals(start).find("QUOTED-PRINTABLE") != std::string::npos;
}

// Returns the size of a line with its continuations: they begin with a blank, or follow "=" in encoded text.
std::size_t line_size(std::string_view bytes) {
    const bool encoded = is_encoded(bytes.substr(0, bytes.find_first_of(":\n")));
    std::size_t end = 0;
    bool goes_on = false;
    do {
        end = std::min(bytes.find('\n', end), bytes.size() - 1) + 1;
        const std::string_view known = bytes.substr(0, end);
        goes_on = known.ends_with("=\n") || known.ends_with("=\r\n");
    } while (end < bytes.size() && (bytes[end] == ' ' || bytes[end] == '\t' || (encoded && goes_on)));
    return end;
}

std::string in_one(std::string_view bytes, bool encoded = false) {
    std::string line;
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        if (bytes[i] != '\r' && bytes[i] != '\n') line += bytes[i];
        if (bytes[i] != '\n') continue;
        if (encoded && line.ends_with('='))
            line.pop_back();
        else
            ++i;
    }
    return line;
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

// Returns family name and given names. The last word is the family name, as in most countries.
std::string in_parts(std::u16string_view name) {
    const std::size_t last = name.rfind(u' ');
    if (last == name.npos) return ";" + escaped(name) + ";;;";
    return escaped(name.substr(last + 1)) + ";" + escaped(trimmed(name.substr(0, last))) + ";;;";
}

}  // namespace

vcard::line vcard::read_line(std::string_view bytes) {
    line made{std::string(bytes), {}, {}, 0};
    bool is_quoted = false;
    std::size_t colon = 0;
    while (colon < bytes.size() && (is_quoted || bytes[colon] != ':')) is_quoted ^= bytes[colon++] == '"';
    if (colon == bytes.size()) return made;
    made.start = in_one(bytes.substr(0, colon));
    const std::string_view name = std::string_view(made.start).substr(0, made.start.find(';'));
    made.name = in_capitals(name.substr(name.rfind('.') + 1));
    made.value = colon + 1;
    return made;
}

// A line that names another character set than UTF-8 is read as Latin 1.
std::u16string vcard::line::text() const {
    const bool encoded = is_encoded(start);
    const std::string joined = in_one(std::string_view(bytes).substr(value), encoded);
    const std::string known = plain(encoded ? without_escapes(joined, '=') : joined),
                      parameters = in_capitals(start);
    const bool is_latin =
        parameters.find("CHARSET=") != parameters.npos && parameters.find("CHARSET=UTF-8") == parameters.npos;
    if (!is_latin) return win::from_utf8(known);
    std::u16string made;
    for (const char each : known) made += static_cast<unsigned char>(each);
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
        is_whole_ = lines_.back().name == "END" && lines_.size() > 1;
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
    return found == lines_.end() ? std::u16string() : std::u16string(trimmed(found->text()));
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
    std::vector<std::u16string> preferred, others;
    for (const line& each : lines_) {
        if (each.name != "EMAIL") continue;
        const std::u16string known = each.text();
        const std::u16string_view address = trimmed(known);
        if (address.empty()) continue;
        const bool is_preferred = in_capitals(each.start).find("PREF") != each.start.npos;
        (is_preferred ? preferred : others).emplace_back(address);
    }
    std::ranges::move(others, std::back_inserter(preferred));
    return preferred;
}

void vcard::change_address(std::u16string_view former, std::u16string_view now) {
    if (former == now) return;
    const auto found = std::ranges::find_if(lines_, [&](const line& each) {
        return each.name == "EMAIL" && !former.empty() && trimmed(each.text()) == former;
    });
    if (found == lines_.end())
        lines_.insert(lines_.end() - 1, make_line("EMAIL;TYPE=INTERNET", escaped(now)));
    else if (now.empty())
        lines_.erase(found);
    else
        *found = make_line(is_encoded(found->start) ? "EMAIL" : found->start, escaped(now));
}

}  // namespace shr::mail
