/*
 * Turns the bytes of an HTML document into rich text. read_html decodes them, lets libxml2 build a
 * tree and gives its root to the reader, which collects styles and page setup first and then walks
 * the tree, handing each element the look of the one around it. Blanks, line ends, list marks,
 * page breaks and the space below lists are held in members until text or a paragraph needs them,
 * so put_pending and end_block decide what is written. Headers and footers go through the same
 * walk but are stored as bands of their own.
 */
#include "reader.h"

#include <libxml/HTMLparser.h>

#include <algorithm>
#include <utility>

#include "../letters.h"
#include "../picturefiles.h"
#include "../plaintext.h"
#include "shr/base64.h"
#include "shr/text.h"
#include "shr/xmllibrary.h"
#include "win/allowance.h"
#include "win/utf8.h"

namespace rich_text {

namespace html {

namespace {

// Each list level moves its items in by this much, and end_block pulls the mark back by half of
// it.
constexpr std::int32_t list_indent = units_per_inch / 2;
constexpr char16_t bullet = u'•';

// A no-break space isn't among these, so it survives when `put` joins blanks.
bool is_blank(char16_t unit) { return unit == u' ' || (unit >= u'\t' && unit <= u'\r'); }

}  // namespace

// Gives empty text for nodes that aren't elements, so callers can compare names without checking
// the type. The view points into the tree and must not outlive it.
std::string_view name_of(const xmlNode* node) {
    return node->type == XML_ELEMENT_NODE ? reinterpret_cast<const char*>(node->name) : "";
}

// A missing attribute and an empty one both give empty text, so callers can't tell them apart.
std::string attribute(const xmlNode* of, const char* name) {
    for (const xmlAttr* each = of->properties; each; each = each->next) {
        if (std::string_view(reinterpret_cast<const char*>(each->name)) != name) continue;
        return each->children && each->children->content
                   ? reinterpret_cast<const char*>(each->children->content)
                   : "";
    }
    return {};
}

// Styles must be read before the walk, since look_of asks for them at every element. The body is
// taken last, once the walk has ended its paragraphs and filled the other bands.
std::optional<contents> reader::read(const xmlNode* root) {
    read_styles(root);
    read_page();
    look plain;
    plain.format = how_.usual;
    read_element(root, plain, nullptr);
    done_.of(band::body) = text().take({}, how_.usual, extent::document);
    return finished(std::move(done_), how_);
}

void reader::read_styles(const xmlNode* from) {
    for (const xmlNode* each = from->children; each; each = each->next) {
        if (name_of(each) == "style")
            for (const xmlNode* part = each->children; part; part = part->next)
                if (part->content) styles_.read(reinterpret_cast<const char*>(part->content));
        // Style sheets are in the head, seldom in the body.
        if (name_of(each) == "head" || name_of(each) == "body") read_styles(each);
    }
}

// A length that can't be read keeps the value already there. "size" needs two words, so a named
// paper size is ignored. "margin" with one length fills four sides, which later declarations for
// single sides can change.
void reader::read_page() {
    page_setup& told = done_.page;
    const auto length = [](std::string_view value, std::int32_t usual) {
        return length_of(value, 0, 0).value_or(usual);
    };
    for (const auto& [property, value] : styles_.page()) {
        const std::vector<std::string> words = words_of(value);
        if (property == "size" && words.size() == 2) {
            told.width = length(words[0], told.width);
            told.height = length(words[1], told.height);
            told.has_size = true;
        }
        if (property == "margin" && words.size() == 1)
            told.left = told.right = told.top = told.bottom = length(words[0], told.left);
        if (property == "margin-left") told.left = length(value, told.left);
        if (property == "margin-right") told.right = length(value, told.right);
        if (property == "margin-top") told.top = length(value, told.top);
        if (property == "margin-bottom") told.bottom = length(value, told.bottom);
    }
}

// `listed` is passed on unchanged, so an "li" wrapped in another element still counts in its list.
// Comments and other kinds of node are skipped.
void reader::read_children(const xmlNode* of, const look& with, list* listed) {
    for (const xmlNode* each = of->children; each; each = each->next) {
        if (each->type == XML_TEXT_NODE || each->type == XML_CDATA_SECTION_NODE)
            put(win::from_utf8(reinterpret_cast<const char*>(each->content)), with);
        else if (each->type == XML_ELEMENT_NODE)
            read_element(each, with, listed);
    }
}

// The order of steps sets the precedence: element name, attributes, style sheet rules, then the
// "style" attribute, each overriding the ones before.
look reader::look_of(const xmlNode* node, std::string_view name, const look& around) const {
    look made = around;
    made.box = {};
    const bool block = is_block(name);
    if (block) {
        // Spacing and page breaks belong to the block that declares them. If they were inherited,
        // the paragraphs inside would repeat them. Alignment and indents do pass on.
        made.paragraph.space_before = made.paragraph.space_after = 0;
        made.paragraph.begins_page = made.paragraph.stays_with_next = false;
    }
    apply_element(made, name, how_.usual.size);
    for (const xmlAttr* each = node->properties; each; each = each->next) {
        const std::string_view property = reinterpret_cast<const char*>(each->name);
        if (each->children && each->children->content)
            apply_attribute(made, name, property, reinterpret_cast<const char*>(each->children->content));
    }
    apply(made, block, styles_.of(name, attribute(node, "class")));
    apply(made, block, read_declarations(attribute(node, "style")));
    // Margins add to the inherited indent, so a "blockquote" within another stands 80 pixels in.
    made.paragraph.left_indent += made.box.left_margin;
    made.paragraph.right_indent += made.box.right_margin;
    return made;
}

void reader::read_element(const xmlNode* node, const look& around, list* listed) {
    constexpr std::string_view unseen[] = {"head",  "script",   "style", "template",
                                           "title", "noscript", "select"};
    const std::string_view name = name_of(node);
    if (std::find(std::begin(unseen), std::end(unseen), name) != std::end(unseen)) return;
    if (name == "br") return break_line(around);
    const look with = look_of(node, name, around);
    // Leaves before end_block, so the text on both sides of a hidden block stays in one paragraph.
    if (with.is_hidden) return;
    if (!is_block(name)) return read_content(node, name, with, listed);
    // Text before the block still belongs to the element around it. In "<div>a<p>b</p>c</div>",
    // "a" is ended here with the format of the "div", "b" below with that of the "p", and "c" when
    // the "div" closes.
    end_block(around);
    // Held until a body paragraph is written, because the block may start with elements that have
    // no text.
    begins_page_ |= with.paragraph.begins_page;
    if (name == "li") begin_item(node, listed);
    read_content(node, name, with, listed);
    // A mark still waiting means that the item had no text. Writing it keeps the number or bullet
    // of an empty item.
    if (name == "li" && !mark_.empty()) put_pending(with);
    end_block(with);
}

void reader::read_content(const xmlNode* node, std::string_view name, const look& with, list* listed) {
    constexpr std::pair<std::string_view, band> bands[] = {
        {"header", band::header},
        {"footer", band::footer},
        {"first header", band::first_header},
        {"first footer", band::first_footer},
    };
    // The pointer turns into a bool here: a list found while another is being read counts as
    // inner.
    if (name == "ul" || name == "ol") return read_list(node, with, listed);
    if (name == "img") return read_picture(node, with);
    // With in_table already set, a table falls through to read_children and its text is read as
    // ordinary blocks.
    if (name == "table" && !with.in_table) return read_table(node, with);
    if (name == "sdfield") {
        const bool is_page = attribute(node, "type") == "page",
                   is_count = attribute(node, "subtype") == "page";
        // The text inside such a field gives way to an inset that stands for the number. Other
        // kinds of field fall through and keep their text.
        if (is_page) return text().add(inset_of_number(inset::kind::page_number), with.format);
        if (is_count) return text().add(inset_of_number(inset::kind::page_count), with.format);
    }
    // Left empty, and so matching no band, unless this is a "div" in the body and outside tables.
    // That also keeps one band from starting inside another.
    const std::string title =
        name == "div" && in_ == band::body && !with.in_table ? attribute(node, "title") : "";
    for (const auto& [told, which] : bands)
        if (title == told) return read_band(node, which, with);
    const std::string field = attribute(node, "data-field");
    if (!field.empty()) text().begin_field(win::from_utf8(field));
    read_children(node, with, listed);
    if (!field.empty()) text().end_field(with.format);
}

void reader::read_band(const xmlNode* node, band which, const look& with) {
    in_ = which;
    read_children(node, with);
    // Loose text at the end of the band has no block to close it, so its paragraph is ended here,
    // before the text is taken. `in_` is reset last, since end_block depends on it.
    end_block(with);
    done_.of(which) = text().take(with.paragraph, with.format, extent::document);
    done_.page.first_differs |= which == band::first_header || which == band::first_footer;
    in_ = band::body;
}

void reader::read_list(const xmlNode* node, const look& with, bool is_inner) {
    list made;
    made.is_numbered = name_of(node) == "ol";
    const std::string type = attribute(node, "type"), start = attribute(node, "start");
    constexpr std::string_view types = "1IiAa";
    // The position in `types` is cast to `numbering`, so the order of the letters must match that
    // enum: "a" gives 4. The check of the size rejects text such as "Ii", which `find` would
    // accept.
    if (type.size() == 1 && types.find(type) != types.npos)
        made.as = static_cast<numbering>(types.find(type));
    if (!start.empty()) made.next = std::atoi(start.c_str());
    look items = with;
    items.paragraph.left_indent += list_indent;
    read_children(node, items, &made);
    // An "li" clears its own space below, so the space of the outermost list is kept here until
    // end_block puts it above the next paragraph.
    if (!is_inner) space_ = with.paragraph.space_after;
}

// Prepares the mark, which put_pending writes once text arrives. A "value" of 5 gives "5." and the
// next item "6.". Outside a list an "li" gets no mark.
void reader::begin_item(const xmlNode* node, list* listed) {
    if (!listed) return;
    const std::string value = attribute(node, "value");
    if (!value.empty()) listed->next = std::atoi(value.c_str());
    mark_ = listed->is_numbered ? numbered(listed->next++, listed->as) + u"." : std::u16string(1, bullet);
}

std::shared_ptr<const inset> reader::picture_of(const std::string& source, bool has_size) {
    constexpr std::string_view data = "data:", coded = ";base64,";
    const std::size_t begin = source.starts_with(data) ? source.find(coded) : source.npos;
    const bool is_own = begin != source.npos;
    std::string file;
    if (is_own)
        file = shr::from_base64(std::string_view(source).substr(begin + coded.size())).value_or("");
    else if (how_.file_beside)
        file = how_.file_beside(win::from_utf8(source));
    if (file.empty()) return nullptr;
    // Different names may lead to the same file.
    const auto [same, is_new] = files_.try_emplace(std::hash<std::string>()(file));
    if (!is_new) return same->second;
    // Pictures inside the document were counted with its bytes in read_html, so just files beside
    // it add to the allowance, and repeated ones have already returned above.
    if (!is_own) win::add_to_allowance(file.size());
    // A metafile inside the document is kept unread when its size is given. All other files must be readable
    // pictures.
    const bool is_kept = is_own && has_size && is_metafile(kind_of_picture(file));
    // An inch is provisional: is_kept requires both lengths to be given, and read_picture then
    // sets them.
    const std::int32_t known = is_kept ? units_per_inch : 0;
    return same->second = inset_of_picture(std::move(file), known, known);
}

void reader::read_picture(const xmlNode* node, const look& with) {
    const std::string source = attribute(node, "src");
    const std::int64_t width = with.box.width.value_or(0), height = with.box.height.value_or(0);
    const auto [known, is_new] = pictures_.try_emplace(source);
    // The result is remembered even when it is null, so a missing picture isn't looked for again
    // under the same source.
    if (is_new) known->second = picture_of(source, width > 0 && height > 0);
    const std::shared_ptr<const inset>& found = known->second;
    if (!found) return;
    // The inset found is shared between uses of the picture, so the size goes into a copy.
    auto shown = std::make_shared<inset>(*found);
    if (width > 0) shown->width = static_cast<std::int32_t>(width);
    if (height > 0) shown->height = static_cast<std::int32_t>(height);
    // A missing width or height follows from the other one.
    const auto scaled = [](std::int64_t told, std::int64_t to, std::int64_t from) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(told * to / from, 1, longest_length));
    };
    // A picture 200 wide and 100 high, shown 300 wide, becomes 300 * 100 / 200 = 150 high. The
    // proportions come from `found`, since `shown` has been changed already.
    if (width > 0 && height <= 0) shown->height = scaled(width, found->height, found->width);
    if (height > 0 && width <= 0) shown->width = scaled(height, found->width, found->height);
    // A blank, line end or list mark that is waiting belongs before the picture.
    put_pending(with);
    text().add(std::move(shown), with.format);
}

// Each round takes a run of blanks and the word after it. Unless blanks are kept, a run merely
// sets blank_: "a  b " writes "a" and " b", and the last blank waits until more text follows or
// end_block drops it.
void reader::put(std::u16string_view letters, const look& with) {
    while (!letters.empty()) {
        const auto word = std::find_if_not(letters.begin(), letters.end(), is_blank);
        const auto end = std::find_if(word, letters.end(), is_blank);
        const std::u16string_view blanks = letters.substr(0, word - letters.begin());
        // Kept blanks are written one by one as if they were words, so they survive at the start
        // of a line. Dropping the carriage return makes "\r\n" a single break.
        for (const char16_t each : blanks) {
            if (!with.keeps_blanks)
                blank_ = with.format;
            else if (each == u'\n')
                break_line(with);
            else if (each != u'\r')
                put_word({&each, 1}, with);
        }
        if (word != end) put_word({&*word, static_cast<std::size_t>(end - word)}, with);
        letters.remove_prefix(end - letters.begin());
    }
}

void reader::put_word(std::u16string_view letters, const look& with) {
    put_pending(with);
    const auto plain = without_symbols(letters, with.format.face.text());
    text().add(plain ? *plain : letters, with.format);
}

// Writes a blank, line end or list mark that was held back until text follows. Drops leading blanks.
void reader::put_pending(const look& with) {
    // Both are cleared whichever is written: a list mark replaces a waiting line end or blank, and
    // a line end replaces a blank. The formats held are those of the place where they stood.
    const auto line = std::exchange(line_, std::nullopt), blank = std::exchange(blank_, std::nullopt);
    if (!mark_.empty()) {
        text().add(std::exchange(mark_, {}) + u"\t", with.format);
        begins_item_ = true;
    } else if (line) {
        text().add({&line_end, 1}, *line);
    } else if (blank && text().has_text()) {
        text().add(u" ", *blank);
    }
}

void reader::break_line(const look& with) {
    // Another break follows, so the one waiting is a real line end. The last break stays held, and
    // end_block turns it into the end of the paragraph: "a<br>" at the end of a "p" adds no empty
    // line.
    if (line_) put_pending(with);
    line_ = with.format;
    blank_.reset();
}

void reader::end_block(const look& of) {
    const auto line = std::exchange(line_, std::nullopt);
    blank_.reset();
    // Nested blocks such as "<div><p>" make no empty paragraph, and the held space and page break
    // wait for the next one. A lone "<br>" does make an empty paragraph.
    if (!text().has_text() && !line) return;
    paragraph_format format = of.paragraph;
    const std::int32_t space = std::exchange(space_, 0);
    // The larger of the two spaces counts, not their sum: 1200 held and 800 of its own give 1200.
    if (!of.in_table) format.space_before = std::max(format.space_before, space);
    if (std::exchange(begins_item_, false)) format.first_indent = -list_indent / 2;
    // Replaces the block's own value, so that just its first paragraph starts a page. `in_` is
    // tested first, which leaves begins_page_ set for the body while a header or footer is read.
    format.begins_page = in_ == band::body && std::exchange(begins_page_, false);
    text().end_paragraph(format, line ? *line : of.format, of.in_table);
}

}  // namespace html

namespace {

const char* text_of(const xmlChar* given) { return reinterpret_cast<const char*>(given); }

// Browsers and office programs nest far fewer.
constexpr int most_elements = 400;

void begin_element(void* given, const xmlChar* name, const xmlChar** attributes) {
    auto* parser = static_cast<xmlParserCtxt*>(given);
    // nodeNr is the number of open elements. The reader calls itself for each level, so this also
    // bounds its recursion. Stopping sets disableSAX, which read_html checks.
    if (parser->nodeNr > most_elements) return XML(xmlStopParser)(parser);
    // libxml2 puts loose text into a "p", which would have space below. It becomes a "div".
    const char next = static_cast<char>(*parser->input->cur);
    // For a "p" written in the document the parser stands at '>' or '/' at this moment; for one it
    // made up, it stands at the loose text.
    const bool is_own = !attributes && next != '>' && next != '/' && std::string_view("p") == text_of(name);
    shr::xml::begin_html_element(parser, is_own ? reinterpret_cast<const xmlChar*>("div") : name, attributes);
}

// Expects small letters. The table is searched first because "iso-8859-1" is read as 1252, as
// browsers do, and not as 28591. Unknown names, "utf-8" among them, give 0, which sends
// decode_html to decode_text.
std::uint32_t code_page_of(std::string_view name) {
    constexpr std::pair<std::string_view, std::uint32_t> pages[] = {
        {"iso-8859-1", 1252}, {"us-ascii", 1252}, {"koi8-r", 20866},  {"koi8-u", 21866}, {"shift_jis", 932},
        {"gb2312", 936},      {"gbk", 936},       {"gb18030", 54936}, {"big5", 950},     {"euc-kr", 949},
    };
    for (const auto& [told, page] : pages)
        if (told == name) return page;
    for (const std::string_view family : {"windows-125", "iso-8859-"}) {
        if (!name.starts_with(family)) continue;
        const std::uint32_t number = std::atoi(std::string(name.substr(family.size())).c_str());
        // "windows-1251" leaves "1" and gives 1251; "iso-8859-15" leaves "15" and gives 28605.
        return family.front() == 'w' ? 1250 + number : 28590 + number;
    }
    return 0;
}

// Returns the encoding that the document declares, in small letters.
std::string told_encoding(std::string_view bytes) {
    constexpr std::string_view told = "charset=";
    std::string head(bytes.substr(0, 4096));
    for (char& each : head)
        if (each >= 'A' && each <= 'Z') each += 'a' - 'A';
    const std::size_t begin = head.find(told);
    if (begin == head.npos) return {};
    // Skipping quotes handles both charset="koi8-r" and content="text/html; charset=koi8-r".
    // Without a closing character the name runs to the end of `head`.
    const std::size_t first = head.find_first_not_of("\"' ", begin + told.size());
    return first == head.npos ? "" : head.substr(first, head.find_first_of("\"' ;/>", first) - first);
}

std::optional<std::u16string> decode_html(std::string_view bytes) {
    // A byte-order mark takes precedence over the declared encoding.
    const bool is_marked = shr::encoding_by_mark(bytes) != shr::encoding::ansi;
    const std::uint32_t page = is_marked ? 0 : code_page_of(told_encoding(bytes));
    // One unit for each byte is enough, since these code pages don't turn a byte into more than
    // one UTF-16 unit.
    std::u16string text(bytes.size(), u'\0');
    std::size_t size = 0;
    if (!page || !shr_code_page_to_wide(page, text.data(), text.size(), bytes.data(), bytes.size(), &size))
        return decode_text(bytes);
    text.resize(std::min(size, text.size()));
    if (text.find(u'\0') != text.npos) return {};
    return text;
}

}  // namespace

std::optional<contents> read_html(std::string_view bytes, const reading& how) {
    // Stays in scope during the whole read, because picture_of adds to the allowance.
    const win::opened_allowance opened(bytes.size());
    const auto text = decode_html(bytes);
    if (!text || !shr::xml::library()) return {};
    // The text is UTF-8 from here on, so a charset declared inside it no longer holds. That is why
    // the parser is told "UTF-8" and to ignore the declaration.
    const std::string plain = win::to_utf8(*text);
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxt*)> parser(XML(htmlNewParserCtxt)(),
                                                                          XML(htmlFreeParserCtxt));
    if (!parser) return {};
    parser->options |= XML_PARSE_HUGE;  // documents may exceed libxml2's usual limits
    parser->sax->startElement = begin_element;
    shr::xml::text_in_pieces pieces(plain, parser->maxatts, 2);
    const std::unique_ptr<xmlDoc, void (*)(xmlDoc*)> document(
        XML(htmlCtxtReadIO)(parser.get(), pieces.read, nullptr, &pieces, nullptr, "UTF-8",
                            HTML_PARSE_RECOVER | HTML_PARSE_NOERROR | HTML_PARSE_NOWARNING |
                                HTML_PARSE_NONET | HTML_PARSE_IGNORE_ENC),
        XML(xmlFreeDoc));
    // A stopped parser may leave part of a tree, which is refused as a whole.
    if (parser->disableSAX || pieces.is_refused()) return {};
    const xmlNode* root = document ? XML(xmlDocGetRootElement)(document.get()) : nullptr;
    // A document without elements counts as empty text, not as a failure.
    if (!root) return read_text("", how);
    return html::reader(how, bytes.size()).read(root);
}

}  // namespace rich_text
