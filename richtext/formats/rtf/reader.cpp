/*
 * Carries RTF from tokens to document contents. Braces copy or drop the last entry of groups,
 * control words are looked up in one table and change the reader's state, and letters gather in
 * letters_ until flush() decodes them. Then put() sends the text where the group's target says.
 * Tokens other than letters flush first, so that letters are decoded and formatted by the state in
 * which they were read.
 */
#include "reader.h"

#include <algorithm>
#include <utility>

#include "win/allowance.h"

namespace rich_text {

std::optional<contents> read_rtf(std::string_view bytes, const reading& how) {
    // Has a name so that it lives until the read is done.
    const win::opened_allowance opened(bytes.size());
    return rtf::reader(bytes, how).read();
}

namespace rtf {

namespace {

// A limit for damaged files, as each group takes memory for its formats.
constexpr std::size_t most_groups = 1000;

// Inserting keeps the first entry for a name, so an earlier table wins over a later one.
const std::unordered_map<std::string_view, word>& all_words() {
    static const std::unordered_map<std::string_view, word> all = [] {
        std::unordered_map<std::string_view, word> made;
        for (const word_table* each : {&letter_words(), &underline_words(), &paragraph_words(),
                                       &table_words(), &picture_words(), &destinations(), &document_words()})
            made.insert(each->begin(), each->end());
        return made;
    }();
    return all;
}

}  // namespace

std::int32_t length_of(std::int32_t twips) {
    // Limiting before multiplying keeps the product within longest_length.
    constexpr std::int32_t longest = longest_length / units_per_twip;
    return std::clamp(twips, -longest, longest) * units_per_twip;
}

std::optional<contents> reader::read() {
    const token first = scanner_.next(), second = scanner_.next();
    if (first.is != token::kind::open || second.is != token::kind::word || second.text != "rtf") return {};
    groups.emplace_back().format = how.usual;
    while (!has_ended_) {
        if (groups.size() > most_groups) return {};
        const token next = scanner_.next();
        // A file cut short keeps what was read so far; a wrong start or too many groups give
        // nullopt.
        if (next.is == token::kind::end) break;
        read(next);
    }
    // Must come before the band is set to the body, as a file cut short may end inside a header.
    flush();
    in = band::body;
    paragraph_format last = top().paragraph;
    last.begins_page |= begins_page;
    done.of(band::body) = story().take(last, top().format, how.what);
    return finished(std::move(done), how);
}

void reader::read(const token& next) {
    // Letters such as \'82\'a0 arrive as two tokens but may form one double-byte character, so
    // they are gathered before decoding.
    if (next.is != token::kind::letters && next.is != token::kind::letter) flush();
    switch (next.is) {
        case token::kind::open: return begin_group();
        case token::kind::close: return end_group();
        case token::kind::letters: return read_letters(next.text);
        case token::kind::letter: {
            const char letter = static_cast<char>(next.number);
            return read_letters({&letter, 1});
        }
        case token::kind::word: return read_word(next);
        case token::kind::symbol: return read_symbol(next.text.front());
        case token::kind::bytes:
            if (top().to == target::picture) picture.bytes += next.text;
            return;
        case token::kind::end: return;
    }
}

void reader::begin_group() {
    groups.push_back(group(top()));
    // Otherwise the outer group's function would run at the end of this one, too.
    top().at_end = nullptr;
    is_optional_ = false;
    replacements_ = 0;
}

void reader::end_group() {
    // Runs before the group is dropped, as these functions read its formats. The outermost group
    // is never dropped, since read() still needs top() afterwards.
    if (top().at_end) top().at_end(*this);
    replacements_ = 0;
    if (groups.size() > 1)
        groups.pop_back();
    else
        has_ended_ = true;
}

void reader::read_word(const token& read) {
    const bool was_optional = std::exchange(is_optional_, false);
    if (top().to == target::nowhere) return;
    const auto found = all_words().find(read.text);
    // After \* an unknown word, or one that begins no destination, silences the group; without \*
    // an unknown word is ignored and the text after it is read.
    if (found == all_words().end() || (was_optional && found->second.is != word::kind::destination)) {
        if (was_optional) top().to = target::nowhere;
        return;
    }
    // Words of kind letter keep the count, so that put_letter() can still take one as a
    // replacement to be skipped.
    if (found->second.is != word::kind::letter) replacements_ = 0;
    found->second.read(*this, read.has_number ? read.number : found->second.usual);
}

void reader::read_symbol(char symbol) {
    switch (symbol) {
        case '*': is_optional_ = true; return;
        case '~': return put_letter(u'\xA0');
        case '-': return put_letter(u'\xAD');
        case '_': return put_letter(u'\x2011');
        case '\\':
        case '{':
        case '}': return read_letters({&symbol, 1});
        case '\t': return put_letter(u'\t');
        // A backslash before a line end ends the paragraph. Of \r\n only \r is taken here and the
        // scanner passes over \n, so one paragraph ends, not two.
        case '\r':
        case '\n': return end_paragraph();
        default: return;
    }
}

void reader::read_letters(std::string_view bytes) {
    const std::size_t passed = std::min<std::size_t>(replacements_, bytes.size());
    replacements_ -= static_cast<std::int32_t>(passed);
    bytes.remove_prefix(passed);
    if (top().to == target::picture)
        add_digits(picture, bytes);
    else if (top().to != target::nowhere)
        letters_ += bytes;
}

void reader::flush() {
    if (letters_.empty()) return;
    std::u16string text;
    const font* font = top().letters;
    const auto is_plain = [](char each) { return static_cast<signed char>(each) >= 0; };
    // Bytes of a symbol font go to the private range at F000, so B7 becomes F0B7. Letters that are
    // all below 128 are copied as they are, which saves loading a code page.
    if (font && !font->letters && top().to == target::story)
        for (const char each : letters_)
            text += static_cast<char16_t>(0xF000 + static_cast<unsigned char>(each));
    else if (std::all_of(letters_.begin(), letters_.end(), is_plain))
        text.assign(letters_.begin(), letters_.end());
    else
        (font && font->letters ? *font->letters : *page(usual_page)).decode(letters_, text);
    letters_.clear();
    put(text);
}

void reader::put_letter(char16_t letter) {
    flush();
    if (replacements_ > 0)
        --replacements_;
    else
        put({&letter, 1});
}

// Units above 32767 are written as negative numbers and the cast wraps them, so -4051 gives F02D.
void reader::put_unicode(std::int32_t number) {
    // Programs write line ends in fields as \u10.
    const char16_t unit = number == '\n' ? line_end : static_cast<char16_t>(number);
    put({&unit, 1});
    replacements_ = top().replacements;
}

void reader::put(std::u16string_view text) {
    switch (top().to) {
        case target::story:
            if (!top().is_hidden) put_in_story(text);
            return;
        // A name can come in pieces, so it is gathered until its semicolon.
        case target::fonts:
            font_name += text;
            if (text.find(u';') != text.npos)
                fonts[told_font].face = clean_face(std::exchange(font_name, {}), how.usual.face);
            return;
        case target::colours:
            for (auto ends = std::count(text.begin(), text.end(), u';'); ends > 0; --ends)
                colours.push_back(std::exchange(next_colour, draw::transparent));
            return;
        case target::instruction:
            if (!fields.empty()) fields.back().instruction += text;
            return;
        case target::form_name:
            if (!fields.empty()) fields.back().form_name += text;
            return;
        // The first piece of text gives way to the number; later pieces find null and are dropped.
        case target::page_number:
            if (!fields.empty() && fields.back().number)
                story().add(std::exchange(fields.back().number, nullptr), top().format);
            return;
        case target::property_name: property_name += text; return;
        default: return;
    }
}

void reader::put_in_story(std::u16string_view text) {
    const group& from = top();
    const bool begins_note = from.is_note && !note_began, begins_mark = from.is_list_mark && !list_mark_began;
    if (begins_note || begins_mark) {
        // The mark of a heading without a number may be a single tab, which is not shown.
        text.remove_prefix(std::min(text.find_first_not_of(u" \t"), text.size()));
        if (text.empty()) return;
        (begins_note ? note_began : list_mark_began) = true;
        if (begins_note) story().add(u" (", from.format);
    }
    // The mark's own face serves only to make it readable; it is added in the format kept by
    // begin_list_mark.
    if (from.is_list_mark) return story().add(readable_mark(text, from.format.face.text()), list_format);
    add_letters(story(), text, from.format, from.complex, from.asian, plain().face);
}

void reader::end_paragraph() {
    if (top().to != target::story) return;
    // While the note has no text yet, put_in_story trims this space away.
    if (top().is_note) return put(u" ");
    // A copy, so that the page break does not pass to later paragraphs of the group.
    paragraph_format format = top().paragraph;
    if (std::exchange(begins_page, false)) format.begins_page = true;
    story().end_paragraph(format, top().format, top().in_table || top().is_in_cell);
}

text_format reader::plain() const {
    if (fonts.empty()) return how.usual;
    text_format format;
    const auto found = fonts.find(usual_font);
    format.face = found == fonts.end() ? how.usual.face : found->second.face;
    return format;
}

draw::colour reader::colour(std::int32_t number) const {
    const std::size_t place = static_cast<std::size_t>(number);
    return number >= 0 && place < colours.size() ? colours[place] : draw::transparent;
}

// Groups may keep the pointer while fonts are added, as an unordered_map does not move its entries
// when it grows.
const font* reader::find_font(std::int32_t number) const {
    const auto found = fonts.find(number);
    return found == fonts.end() ? nullptr : &found->second;
}

std::shared_ptr<const code_page> reader::page(std::uint32_t number) {
    constexpr std::size_t most = 50;  // documents use fewer, and loading one takes time
    // At the limit a page that is already loaded stands in for a new number, so callers still get
    // one.
    if (pages_.size() == most && !pages_.contains(number)) return pages_.begin()->second;
    std::shared_ptr<const code_page>& found = pages_[number];
    if (!found) found = std::make_shared<const code_page>(number);
    return found;
}

}  // namespace rtf

}  // namespace rich_text
