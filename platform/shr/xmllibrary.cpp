#include "shr/xmllibrary.h"

#include <algorithm>
#include <cstring>

namespace shr::xml {

namespace {

// ASCII characters alone count here, which UTF-16 has zero bytes between.
constexpr std::size_t most_attributes = 10'000;

// Behind the next ">" that follows these characters; at the end for none.
std::size_t skip_to(std::string_view bytes, std::size_t at, std::string_view before) {
    while ((at = bytes.find('>', at)) != bytes.npos) {
        std::size_t left = before.size();
        for (std::size_t back = at++; left && back--;) {
            if (!bytes[back]) continue;
            if (bytes[back] != before[left - 1]) break;
            --left;
        }
        if (!left) return at;
    }
    return bytes.size();
}

bool may_begin_name(char first) { return !std::strchr(" \t\r\n<>=/\"'&!?.,;", first); }

// From behind the "<" of an element. HTML has attributes without a value, and values without quotes.
bool exceeds_limit(std::string_view bytes, std::size_t& at) {
    std::size_t count = 0;
    for (char last = 'x'; at < bytes.size() && bytes[at] != '>' && bytes[at] != '<'; ++at) {
        const char each = bytes[at];
        if (!each) continue;
        const bool is_blank = std::strchr(" \t\r\n", each);
        if (last == '=' && is_blank) continue;
        const bool is_between = std::strchr(" \t\r\n/\"'", last);
        if (is_between && may_begin_name(each) && ++count > most_attributes) return true;
        if (last == '=' && (each == '"' || each == '\''))
            at = std::min(bytes.find(each, at + 1), bytes.size() - 1);
        last = each;
    }
    return false;
}

}  // namespace

bool has_too_many_attributes(std::string_view bytes) {
    for (std::size_t at = bytes.find('<'); at != bytes.npos; at = bytes.find('<', at)) {
        std::string head;
        for (std::size_t next = at + 1; next < std::min(at + 20, bytes.size()) && head.size() < 8; ++next)
            if (bytes[next]) head += bytes[next];
        if (head.starts_with("!--"))
            at = skip_to(bytes, at + 4, "--");
        else if (head == "![CDATA[")
            at = skip_to(bytes, at, "]]");
        else if (head.starts_with("?"))
            at = skip_to(bytes, at, "?");
        else if (++at; !head.empty() && may_begin_name(head[0]) && exceeds_limit(bytes, at))
            return true;
    }
    return false;
}

}  // namespace shr::xml
