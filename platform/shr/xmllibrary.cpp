#include "shr/xmllibrary.h"

#include <algorithm>
#include <cstring>

namespace shr::xml {

int text_in_pieces::read(void* self, char* to, int length) {
    constexpr int longest = 4096;
    auto& its = *static_cast<text_in_pieces*>(self);
    its.is_refused_ |= its.room_ > its.most_ || (its.namespaces_ && *its.namespaces_ > 2 * most_attributes);
    if (its.is_refused_) return 0;
    const std::string_view piece = its.rest_.substr(0, static_cast<std::size_t>(std::min(length, longest)));
    std::ranges::copy(piece, to);
    its.rest_.remove_prefix(piece.size());
    return static_cast<int>(piece.size());
}

namespace {

bool is_blank(char each) { return each && std::strchr(" \t\r\n", each); }

// Attributes as XML has them, from behind the "<" of an element. Whatever it is that stands there, no parser
// takes more for attributes, since none has a "<" in it.
std::size_t count_attributes(std::string_view bytes, std::size_t& at) {
    const auto skip_while = [&](auto goes_on) {
        const std::size_t begin = at;
        while (at < bytes.size() && bytes[at] != '<' && goes_on(bytes[at])) ++at;
        return at > begin;
    };
    const auto is_of_name = [](char each) {
        return !is_blank(each) && !(each && std::strchr("=>/\"'", each));
    };
    const auto is_at = [&](char wanted) { return at < bytes.size() && bytes[at] == wanted; };
    skip_while(is_of_name);
    for (std::size_t count = 0;; ++count) {
        if (!skip_while(is_blank) || !skip_while(is_of_name)) return count;
        skip_while(is_blank);
        if (!is_at('=')) return count;
        ++at;
        skip_while(is_blank);
        if (!is_at('"') && !is_at('\'')) return count;
        const char quote = bytes[at++];
        skip_while([&](char each) { return each != quote; });
        if (!is_at(quote)) return count;
        ++at;
    }
}

}  // namespace

bool has_too_many_attributes(std::string_view xml) {
    constexpr std::size_t most = 10'000;
    for (std::size_t at = xml.find('<'); at != xml.npos; at = xml.find('<', at))
        if (count_attributes(xml, ++at) > most) return true;
    return false;
}

bool has_too_long_choice(std::string_view xml) {
    constexpr std::string_view begin = "<!ATTLIST";
    constexpr int most = 10'000;
    for (std::size_t at = 0; (at = xml.find(begin, at)) != xml.npos;) {
        at += begin.size();
        const std::string_view declared = xml.substr(at, xml.find('>', at) - at);
        if (std::ranges::count(declared, '|') > most) return true;
    }
    return false;
}

}  // namespace shr::xml
