/*
 * Converts between contents and a string that holds either plain text or RTF. Writing chooses RTF
 * as soon as a paragraph, field, table or band goes beyond the usual format. Reading goes by how
 * the string begins, and falls back to plain text when read_rtf gives nothing. RTF has 8-bit
 * characters in its reader and writer but 16-bit ones here, so it is converted both ways.
 */
#include "storedtext.h"

#include <algorithm>

#include "plaintext.h"
#include "richtext/document/texts.h"

namespace rich_text {

namespace {

bool is_plain(const paragraph& of, const text_format& usual) {
    return of.fields.empty() && !of.row && of.runs.size() == 1 && of.runs.front().format == usual &&
           of.format == paragraph_format();
}

bool is_plain(const contents& of, const text_format& usual) {
    const story& body = of.of(band::body);
    const bool has_bands = std::any_of(all_bands.begin(), all_bands.end(), [&](band each) {
        return each != band::body && !is_empty(of.of(each));
    });
    return !has_bands && std::all_of(body.begin(), body.end(),
                                     [&](const paragraph_pointer& each) { return is_plain(*each, usual); });
}

// Writes other letters as \u: RTF has only ASCII, but a script's text may have gained others.
std::string as_ascii(std::u16string_view rtf) {
    std::string ascii;
    ascii.reserve(rtf.size());
    for (const char16_t unit : rtf) {
        if (unit < 0x80)
            ascii += static_cast<char>(unit);
        else
            ascii += "{\\uc0\\u" + std::to_string(static_cast<std::int16_t>(unit)) + " }";
    }
    return ascii;
}

}  // namespace

bool is_rtf(std::u16string_view text) { return text.starts_with(u"{\\rtf"); }

contents read_stored(std::u16string_view text, const reading& how) {
    if (is_rtf(text))
        if (auto read = read_rtf(as_ascii(text), how)) return std::move(*read);
    return document_of(text, how);
}

std::u16string write_stored(const contents& from, const text_format& usual) {
    const story& body = from.of(band::body);
    if (is_plain(from, usual)) return text_of(body, all_of(body));
    const std::string rtf = write_rtf(from);
    // The RTF is ASCII, so each byte becomes one unit.
    return {rtf.begin(), rtf.end()};
}

}  // namespace rich_text
