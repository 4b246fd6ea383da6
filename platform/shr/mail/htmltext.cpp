/*
 * Turns an HTML message into plain text. libxml builds a tree, which is walked in document order;
 * the writer is told of the beginning and the end of every node reached and decides there about
 * blanks and line breaks. Elements that show nothing are passed without their contents.
 */
#include <libxml/HTMLparser.h>

#include <algorithm>
#include <initializer_list>
#include <memory>

#include "shr/mail/message.h"
#include "shr/textview.h"
#include "shr/xmllibrary.h"
#include "win/allowance.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

// The comparison is exact, which suffices because libxml's HTML parser makes element names lower
// case.
bool is_one_of(const xmlNode* node, std::initializer_list<std::string_view> names) {
    const auto* name = reinterpret_cast<const char*>(node->name);
    return node->type == XML_ELEMENT_NODE && name && std::ranges::find(names, name) != names.end();
}

bool is_hidden(const xmlNode* node) { return is_one_of(node, {"head", "script", "style", "title"}); }

bool has_own_lines(const xmlNode* node) {
    return is_one_of(node, {"p",  "div", "tr",    "li",      "dt",      "dd",     "blockquote", "pre",
                            "h1", "h2",  "h3",    "h4",      "h5",      "h6",     "hr",         "ul",
                            "ol", "dl",  "table", "caption", "address", "center", "section"});
}

class text_writer {
  public:
    void begin(const xmlNode* node) {
        if (node->type == XML_TEXT_NODE) add(reinterpret_cast<const char*>(node->content));
        if (has_own_lines(node)) begin_line();
        // Only the outermost <pre> is remembered, so the end of one nested in it doesn't switch
        // white space back to normal.
        if (!preformatted_ && is_one_of(node, {"pre"})) preformatted_ = node;
    }
    void end(const xmlNode* node) {
        if (node == preformatted_) preformatted_ = nullptr;
        if (has_own_lines(node)) begin_line();
        // Keeps the cells of a row apart; begin_line() removes the blank behind the last one.
        if (is_one_of(node, {"td", "th"})) add(" ");
        if (is_one_of(node, {"br"})) end_line();
    }
    std::u16string_view text() const { return trimmed(text_); }

  private:
    // White space becomes one blank, and is left out where a line begins.
    void add(const char* bytes) {
        for (const char16_t unit : win::from_utf8(bytes)) {
            if (preformatted_ ? unit != u'\r' : !is_blank(unit))
                text_ += unit;
            else if (!preformatted_ && !text_.empty() && text_.back() != u' ' && text_.back() != u'\n')
                text_ += u' ';
        }
    }
    // Leaves at most one empty line: "a", three <br> and "b" give "a", an empty line and "b". At
    // the very start it adds nothing.
    void end_line() {
        while (text_.ends_with(u' ')) text_.pop_back();
        if (!text_.empty() && !text_.ends_with(u"\n\n")) text_ += u'\n';
    }
    // Does nothing on a fresh line, so the end of one <div> and the beginning of the next make a
    // single break.
    void begin_line() {
        while (text_.ends_with(u' ')) text_.pop_back();
        if (!text_.ends_with(u'\n')) end_line();
    }

    std::u16string text_;
    const xmlNode* preformatted_ = nullptr;  // the <pre> element around the node, if any
};

}  // namespace

// No recursion: elements may be nested deeper than the stack allows.
std::u16string text_of_html(std::string_view utf8) {
    const win::opened_allowance opened(utf8.size());
    if (!xml::library()) return {};
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(XML(htmlNewParserCtxt)(),
                                                                          XML(htmlFreeParserCtxt));
    if (!parser) return {};
    parser->sax->startElement = xml::begin_html_element;
    // Broken markup is read as far as possible, and the parser loads nothing from the network.
    constexpr int options = HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET;
    xml::text_in_pieces text(utf8, parser->maxatts, 2);
    const std::unique_ptr<xmlDoc, void (*)(xmlDoc*)> document(
        XML(htmlCtxtReadIO)(parser.get(), text.read, nullptr, &text, nullptr, "UTF-8", options),
        XML(xmlFreeDoc));
    if (text.is_refused()) return {};
    text_writer writer;
    const xmlNode* node = document ? document->children : nullptr;
    while (node) {
        writer.begin(node);
        // Only elements are entered. A hidden or empty one goes straight on to its end.
        if (node->type == XML_ELEMENT_NODE && node->children && !is_hidden(node)) {
            node = node->children;
            continue;
        }
        writer.end(node);
        // After a last child, its parents end from the inside out, until one has a next sibling.
        // The climb stops below the document node, which is no element; `next` is then null and
        // ends the walk.
        while (!node->next && node->parent && node->parent->type == XML_ELEMENT_NODE) {
            node = node->parent;
            writer.end(node);
        }
        node = node->next;
    }
    // Copied, because the view points into the writer, which ends here.
    return std::u16string(writer.text());
}

}  // namespace shr::mail
