#include <libxml/HTMLparser.h>

#include <algorithm>
#include <array>
#include <memory>

#include "shr/mail/message.h"
#include "shr/textview.h"
#include "shr/xmllibrary.h"
#include "win/utf8.h"

namespace shr::mail {

namespace {

template <std::size_t Count>
bool is_one_of(const xmlNode* node, const std::array<std::string_view, Count>& names) {
    const auto* name = reinterpret_cast<const char*>(node->name);
    return node->type == XML_ELEMENT_NODE && name &&
           std::find(names.begin(), names.end(), name) != names.end();
}

bool is_hidden(const xmlNode* node) {
    static constexpr std::array<std::string_view, 4> names{"head", "script", "style", "title"};
    return is_one_of(node, names);
}

bool ends_line(const xmlNode* node) {
    static constexpr std::array<std::string_view, 14> names{
        "br", "p", "div", "tr", "li", "blockquote", "pre", "h1", "h2", "h3", "h4", "h5", "h6", "hr"};
    return is_one_of(node, names);
}

// White space counts as one blank, and as none where a line begins.
void append_words(std::u16string& text, const xmlChar* bytes) {
    for (const char16_t unit : win::from_utf8(reinterpret_cast<const char*>(bytes))) {
        if (!is_blank(unit)) {
            text += unit;
        } else if (!text.empty() && text.back() != u' ' && text.back() != u'\n') {
            text += u' ';
        }
    }
}

void end_line(std::u16string& text) {
    while (text.ends_with(u' ')) text.pop_back();
    if (!text.empty() && !text.ends_with(u"\n\n")) text += u'\n';
}

}  // namespace

// Elements may be nested deeper than the stack is.
std::u16string text_of_html(std::string_view utf8) {
    std::u16string text;
    if (!xml::library() || utf8.size() > INT32_MAX) return text;
    constexpr int options = HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING | HTML_PARSE_NONET;
    const std::unique_ptr<xmlDoc, void (*)(xmlDoc*)> document(
        XML(htmlReadMemory)(utf8.data(), static_cast<int>(utf8.size()), nullptr, "UTF-8", options),
        XML(xmlFreeDoc));
    const xmlNode* node = document ? document->children : nullptr;
    while (node) {
        if (node->type == XML_TEXT_NODE) append_words(text, node->content);
        if (node->type == XML_ELEMENT_NODE && node->children && !is_hidden(node)) {
            node = node->children;
            continue;
        }
        if (ends_line(node)) end_line(text);
        while (!node->next && node->parent && node->parent->type == XML_ELEMENT_NODE) {
            node = node->parent;
            if (ends_line(node)) end_line(text);
        }
        node = node->next;
    }
    return std::u16string(trimmed(text));
}

}  // namespace shr::mail
