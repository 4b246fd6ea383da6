/*
 * Turns bytes into document contents and back by way of UTF-16. Reading decodes the bytes, splits
 * the text and makes a paragraph of each piece; a nullopt from decoding goes straight on to the
 * caller. Writing takes the letters of the body alone, so headers, footers and formats are left
 * out.
 */
#include "plaintext.h"

#include <algorithm>

#include "codepages.h"
#include "richtext/document/texts.h"
#include "shr/ansi.h"

namespace rich_text {

namespace {

// Called for bytes that have failed as UTF-8, so an ANSI code page that is itself UTF-8 would not
// help here.
std::u16string decode_ansi(std::string_view bytes) {
    constexpr std::uint32_t western = 1252;
    std::u16string text;
    if (shr::ansi_name() != std::string_view("UTF-8")) return shr::decode(shr::encoding::ansi, bytes);
    code_page(western).decode(bytes, text);
    return text;
}

}  // namespace

std::optional<std::u16string> decode_text(std::string_view bytes) {
    using shr::encoding;
    const encoding marked = shr::encoding_by_mark(bytes, encoding::ansi);
    bytes.remove_prefix(shr::byte_order_mark(marked).size());
    const encoding assumed = marked == encoding::ansi ? encoding::utf8 : marked;
    std::u16string text(shr::most_units(assumed, bytes.size()), u'\0');
    const shr::decoded decoded = shr::decode(assumed, bytes, text.data());
    text.resize(decoded.length);
    // Only unmarked bytes get a second try: a lone byte E9 is bad UTF-8 and goes to the code page,
    // while marked text keeps what was decoded.
    if (marked == encoding::ansi && decoded.has_bad_utf8) text = decode_ansi(bytes);
    if (text.find(u'\0') != text.npos) return {};
    return text;
}

contents document_of(std::u16string_view text, const reading& how) {
    contents made(how.usual);
    made.page = how.page;
    story& body = made.of(band::body);
    body.clear();
    for (std::u16string& each : split(text))
        body.push_back(std::make_shared<const paragraph>(plain_paragraph(std::move(each), how.usual)));
    return made;
}

std::optional<contents> read_text(std::string_view bytes, const reading& how) {
    const auto text = decode_text(bytes);
    return text ? std::optional(document_of(*text, how)) : std::nullopt;
}

std::optional<std::string> write_text(const contents& from, shr::encoding as) {
    std::u16string text;
    for (const paragraph_pointer& each : from.of(band::body)) {
        // Comparing addresses finds the first paragraph, so line ends stand between paragraphs and
        // none follows the last.
        if (&each != &from.of(band::body).front()) text += u"\r\n";
        for (std::size_t unit = 0; unit < each->text.size(); ++unit) {
            const char16_t letter = each->text[unit];
            // An inset letter is dropped only where its format holds an inset; the same character
            // without one is text and stays.
            if (letter == line_end)
                text += u"\r\n";
            else if (letter != inset_letter || !format_of(*each, unit).inset)
                text += letter;
        }
    }
    // UTF-8 is recognised without a byte-order mark.
    std::string bytes(as == shr::encoding::utf8 ? std::string_view() : shr::byte_order_mark(as));
    if (!shr::encode(as, text, bytes)) return {};
    return bytes;
}

}  // namespace rich_text
