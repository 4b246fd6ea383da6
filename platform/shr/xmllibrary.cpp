/*
 * Bounds the work that libxml2 spends on comparing attributes, or the listed values of a grammar,
 * which grows with the square of their number. A text is either handed over piece by piece, with a
 * look at the parser's arrays before each piece, or scanned as a whole beforehand. The scans and
 * the handler for HTML elements draw that square from the shared allowance; the pieces don't.
 */
#include "shr/xmllibrary.h"

#include <libxml/SAX2.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <cstring>

#include "win/allowance.h"

namespace shr::xml {

int text_in_pieces::read(void* self, char* to, int length) {
    constexpr int longest = 4096;
    auto& its = *static_cast<text_in_pieces*>(self);
    // A refusal is final. The parser takes the 0 for the end of the text, so callers need
    // `is_refused` to tell the two apart. With 5 entries the limit is 80,000.
    its.is_refused_ |= its.room_ > its.most_ || (its.namespaces_ && *its.namespaces_ > 2 * most_attributes);
    if (its.is_refused_) return 0;
    const std::string_view piece = its.rest_.substr(0, static_cast<std::size_t>(std::min(length, longest)));
    std::ranges::copy(piece, to);
    its.rest_.remove_prefix(piece.size());
    return static_cast<int>(piece.size());
}

namespace {

bool is_blank(char each) { return each && std::strchr(" \t\r\n", each); }

// Counts attributes as XML has them, from behind the "<" of an element. In whatever text this is, no parser
// finds more of them, since an attribute has no "<" in it.
std::int64_t count_attributes(std::string_view bytes, std::size_t& at) {
    // Stops at any "<", even within a value, and leaves `at` there, so that the caller's next
    // search finds it.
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
    for (std::int64_t count = 0;; ++count) {
        // Another attribute needs a blank before it: behind the "<" of <a x="1" y="2"> this counts
        // 2, then finds no blank at the ">".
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

// Whether so many items may be compared with each other.
bool allows(std::int64_t count) {
    constexpr std::int64_t most = 10'000;
    // 10,000 items draw 100,000,000 from the allowance; 10,001 are refused without drawing on it.
    return count <= most && win::allow_work(count * count);
}

}  // namespace

void begin_html_element(void* parser, const unsigned char* name, const unsigned char** attributes) {
    // Names and values alternate up to a null name; the array itself is null for an element
    // without attributes.
    std::int64_t count = 0;
    while (attributes && attributes[2 * count]) ++count;
    if (!win::allow_work(count * count)) return XML(xmlStopParser)(static_cast<xmlParserCtxt*>(parser));
    XML(xmlSAX2StartElement)(parser, name, attributes);
}

bool has_too_many_attributes(std::string_view xml) {
    for (std::size_t at = xml.find('<'); at != xml.npos; at = xml.find('<', at))
        if (!allows(count_attributes(xml, ++at))) return true;
    return false;
}

bool has_too_long_choice(std::string_view xml) {
    constexpr std::string_view begin = "<!ATTLIST";
    for (std::size_t at = 0; (at = xml.find(begin, at)) != xml.npos;) {
        at += begin.size();
        // Without a ">" the length is huge, and `substr` cuts it to the rest. The bars of all
        // attributes in one declaration add up.
        const std::string_view declared = xml.substr(at, xml.find('>', at) - at);
        if (!allows(std::ranges::count(declared, '|'))) return true;
    }
    return false;
}

}  // namespace shr::xml
