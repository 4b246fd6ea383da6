/*
 * Reads an XML document from memory as a sequence of element beginnings, element ends and texts.
 * The constructor turns UTF-16 into UTF-8 and makes its checks before libxml2 sees a byte; if one
 * fails, there is no parser and `next` reports a mistake. Each call of `next` moves the one cursor
 * of the libxml2 reader and keeps the name or text it finds, while the attribute methods look at
 * the element where that cursor stands. So attributes must be fetched before the next call.
 */
#include "shr/xmlreader.h"

#include <libxml/xmlreader.h>

#include "shr/textfile.h"
#include "shr/xmllibrary.h"
#include "win/utf8.h"

namespace shr::xml {

namespace {

// Copies, because the strings that the reader lends out last only until it moves on.
std::string text_of(const xmlChar* given) { return given ? reinterpret_cast<const char*>(given) : ""; }

// UTF-16 may lack a byte-order mark, but not the "<" at its beginning.
shr::encoding wide_encoding(std::string_view bytes) {
    // The length is given because the literal would otherwise end at its zero byte.
    if (bytes.starts_with(std::string_view("<\0", 2))) return shr::encoding::utf16le;
    if (bytes.starts_with(std::string_view("\0<", 2))) return shr::encoding::utf16be;
    return shr::encoding_by_mark(bytes);
}

// libxml2 reads a type that the document declares itself before it can be refused. A text that doesn't begin
// with "<" may be in an encoding that hides such a type.
bool has_own_type(std::string_view xml) {
    // Drops blanks even when it returns false, so the text then begins with whatever follows them.
    // The end is searched behind the beginning, so "<!-->" doesn't pass as a whole comment.
    const auto pass = [&xml](std::string_view begin, std::string_view end) {
        xml.remove_prefix(std::min(xml.find_first_not_of(" \t\r\n"), xml.size()));
        const std::size_t at = xml.starts_with(begin) ? xml.find(end, begin.size()) : xml.npos;
        if (at != xml.npos) xml.remove_prefix(at + end.size());
        return at != xml.npos;
    };
    if (const auto mark = shr::byte_order_mark(shr::encoding::utf8); xml.starts_with(mark))
        xml.remove_prefix(mark.size());
    while (pass("<?", "?>") || pass("<!--", "-->")) {
    }
    // An empty text counts as having its own type, too, and is refused.
    if (!xml.starts_with("<!DOCTYPE")) return !xml.starts_with('<');
    char quote = 0;
    for (const char each : xml) {
        // Only a bracket outside quotes opens declarations: in <!DOCTYPE a SYSTEM "x[1]>"> the
        // quoted "[" and ">" are skipped, and the last ">" gives false.
        if (!quote && (each == '[' || each == '>')) return each == '[';
        if (quote ? each == quote : each == '"' || each == '\'') quote = quote ? '\0' : each;
    }
    return false;
}

}  // namespace

struct reader::parser {
    xmlTextReader* reader;
    type_name named;
};

reader::reader(std::string_view bytes, type_name named, encoding of) : opened_(bytes.size()) {
    // UTF-16 is converted, since its attributes could not be counted.
    const shr::encoding wide = wide_encoding(bytes);
    if (of == encoding::declared && unit_size(wide) == 2) {
        // The text may still declare UTF-16, so the parser is told below to ignore that.
        of = encoding::utf8;
        if (const std::string_view mark = shr::byte_order_mark(wide); bytes.starts_with(mark))
            bytes.remove_prefix(mark.size());
        // `bytes` now points into `plain_`, a member, so the converted text outlasts the
        // constructor.
        bytes = plain_ = win::to_utf8(shr::decode(wide, bytes));
    }
    // The size is checked after the conversion, which can lengthen a text: 2 bytes of UTF-16 may
    // become 3 of UTF-8. The attributes come last, since counting them uses up allowance.
    if (!library() || bytes.size() > INT32_MAX || has_own_type(bytes) || has_too_many_attributes(bytes))
        return;
    static const auto open = XML(xmlReaderForMemory);
    // Without XML_PARSE_NOENT, a reference to a declared entity stays a node of its own, which
    // `next` refuses.
    xmlTextReader* made = open(bytes.data(), static_cast<int>(bytes.size()), nullptr, nullptr,
                               XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING | XML_PARSE_NOCDATA |
                                   (of == encoding::utf8 ? XML_PARSE_IGNORE_ENC : 0));
    if (made) parser_.reset(new parser{made, named});
}

reader::~reader() {
    // Runs before the members are destroyed, so `plain_` is still there while the parser is freed.
    if (parser_) XML(xmlFreeTextReader)(parser_->reader);
}

piece reader::next() {
    if (!parser_) return piece::mistake;
    // libxml2 reports no end for <a/>, so one is supplied here, and callers get an end for each
    // element.
    if (std::exchange(ends_next_, false)) return piece::element_end;
    static const auto read = XML(xmlTextReaderRead);
    static const auto type = XML(xmlTextReaderNodeType);
    static const auto is_empty = XML(xmlTextReaderIsEmptyElement);
    static const auto name = XML(xmlTextReaderConstLocalName);
    static const auto value = XML(xmlTextReaderConstValue);
    constexpr std::int64_t work_for_element = 50;
    for (;;) {
        const int found = read(parser_->reader);
        if (found != 1) return found == 0 ? piece::end : piece::mistake;
        switch (type(parser_->reader)) {
            case XML_READER_TYPE_ELEMENT:
                // 1,000 elements draw 50,000. A used-up allowance looks like a malformed document
                // to the caller.
                if (!win::allow_work(work_for_element)) return piece::mistake;
                // The local name lacks the prefix: <p:a> gives "a".
                text_ = text_of(name(parser_->reader));
                ends_next_ = is_empty(parser_->reader) == 1;
                return piece::element;
            case XML_READER_TYPE_END_ELEMENT: return piece::element_end;
            case XML_READER_TYPE_TEXT:
            case XML_READER_TYPE_CDATA:
            case XML_READER_TYPE_WHITESPACE:
            case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
                // A comment splits text: a<!--c-->b arrives as two pieces, which the caller has to
                // join.
                text_ = text_of(value(parser_->reader));
                return piece::text;
            case XML_READER_TYPE_DOCUMENT_TYPE:
                if (!passes_over_type()) return piece::mistake;
                break;
            case XML_READER_TYPE_ENTITY_REFERENCE: return piece::mistake;
            default: break;  // comments and instructions
        }
    }
}

bool reader::passes_over_type() const {
    static const auto current = XML(xmlTextReaderCurrentNode);
    const auto* const type = reinterpret_cast<const xmlDtd*>(current(parser_->reader));
    // A type with children has declarations of its own. This asks the parsed tree, after
    // `has_own_type` has judged the bytes.
    return parser_->named == type_name::passed_over && type && !type->children;
}

std::string reader::attribute(const char* name) const {
    static const auto get = XML(xmlTextReaderGetAttribute);
    static const auto free = LATE_FUNCTION(library(), xmlFree);
    // A missing attribute and an empty one both give an empty string.
    xmlChar* found = parser_ ? get(parser_->reader, reinterpret_cast<const xmlChar*>(name)) : nullptr;
    std::string text = text_of(found);
    // `xmlFree` is a variable of libxml2 that holds a function, so `free` points to that variable
    // and needs the extra step.
    if (found) (*free)(found);
    return text;
}

std::vector<std::pair<std::string, std::string>> reader::attributes() const {
    static const auto next = XML(xmlTextReaderMoveToNextAttribute);
    static const auto back = XML(xmlTextReaderMoveToElement);
    static const auto name = XML(xmlTextReaderConstLocalName);
    static const auto value = XML(xmlTextReaderConstValue);
    std::vector<std::pair<std::string, std::string>> all;
    if (!parser_) return all;
    // Namespace declarations are listed, too. Since prefixes are dropped, p:x and q:x both appear
    // as "x".
    while (next(parser_->reader) == 1)
        all.emplace_back(text_of(name(parser_->reader)), text_of(value(parser_->reader)));
    // Otherwise the cursor would stay on the last attribute, and a second call would find none.
    back(parser_->reader);
    return all;
}

}  // namespace shr::xml
