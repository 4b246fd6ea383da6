// Control words for groups that are no plain text, such as fonts, headers, fields, notes, boxes and pictures,
// and for the document and its paper.
#include <algorithm>
#include <utility>

#include "../fieldcodes.h"
#include "reader.h"

namespace rich_text::rtf {

namespace {

// Inner groups copy the target and read_word ignores words under it, so this silences the whole
// group down to its closing brace.
void skip(reader& to, std::int32_t) { to.top().to = target::nowhere; }

// Runs while the font table's group is still the last in the list, so the group around it is the
// second from the end. Only now can the usual font's number be looked up, and the text after the
// table starts with that font.
void end_fonts(reader& to) {
    if (to.groups.size() < 2) return;
    group& around = to.groups[to.groups.size() - 2];
    around.format = to.plain();
    around.letters = to.find_font(to.usual_font);
}

void begin_fonts(reader& to, std::int32_t) {
    to.top().to = target::fonts;
    to.top().at_end = end_fonts;
}

// The words red, green and blue fill next_colour, and put() moves it into the list at each
// semicolon. An entry without such words stays transparent.
void begin_colours(reader& to, std::int32_t) { to.top().to = target::colours; }

template <std::uint8_t draw::colour::*Part>
void tell_colour(reader& to, std::int32_t number) {
    to.next_colour.*Part = static_cast<std::uint8_t>(std::clamp(number, 0, 255));
    to.next_colour.alpha = 255;
}

template <band In>
void begin_band(reader& to, std::int32_t) {
    // Only bands of the first section count, and none inside another band. Once the band is
    // changed, story() gives that band's own builder, so the function at the end must take the
    // story before it sets the body again. Of two words for one band, such as header and headerr,
    // the later replaces the earlier.
    if (!to.in_first_section || to.in != band::body) return skip(to, 0);
    to.in = In;
    group& top = to.top();
    top.paragraph = {};
    top.in_table = false;
    top.at_end = [](reader& from) {
        from.done.of(from.in) = from.story().take(from.top().paragraph, from.top().format, extent::document);
        from.in = band::body;
    };
}

// Control words for fields.

void begin_result(reader& to) {
    // Callers make sure that a field is open. Its instruction must be complete, as the code is
    // read here. The group gets back the target that the field itself had; for a page number,
    // put() then adds the number in place of the result, so the text 12 becomes one inset.
    open_field& field = to.fields.back();
    field.has_result = true;
    to.top().to = field.around;
    if (field.around != target::story) return;
    const field_code code = read_field_code(field.instruction, field.form_name);
    field.is_open = !code.name.empty();
    if (field.is_open) to.story().begin_field(code.name);
    field.number = code.number;
    if (field.number) to.top().to = target::page_number;
}

// A page number still waiting here had an empty result, so it is added now. The exchanges clear
// both marks, so nothing is added or closed twice.
void end_result(reader& to) {
    if (to.fields.empty()) return;
    open_field& field = to.fields.back();
    if (field.number) to.story().add(std::exchange(field.number, nullptr), to.top().format);
    if (std::exchange(field.is_open, false)) to.story().end_field(to.top().format);
}

void end_field(reader& to) {
    if (to.fields.empty()) return;
    // Without a result group the field's own code supplies the text, sent through the same steps
    // so that opening and closing still pair up.
    if (!to.fields.back().has_result) {
        begin_result(to);
        to.put(read_field_code(to.fields.back().instruction, {}).text);
        end_result(to);
    }
    to.fields.pop_back();
}

void begin_field(reader& to, std::int32_t) {
    to.fields.emplace_back().around = to.top().to;
    to.top().at_end = end_field;
}

template <target To>
void begin_part(reader& to, std::int32_t) {
    to.top().to = to.fields.empty() ? target::nowhere : To;
}

void begin_told_result(reader& to, std::int32_t) {
    // Outside a field the group keeps its target, so a stray result is still read as text, while
    // begin_part drops a stray instruction.
    if (to.fields.empty()) return;
    begin_result(to);
    to.top().at_end = end_result;
}

// Control words for notes, list marks, boxes and pictures.

void begin_note(reader& to, std::int32_t) {
    // The opening bracket waits in put_in_story for the first letter that is no space or tab, and
    // the closing one is added only if that came. An empty note thus leaves nothing.
    to.top().is_note = true;
    to.note_began = false;
    to.top().at_end = [](reader& from) {
        if (std::exchange(from.note_began, false)) from.story().add(u")", from.top().format);
    };
}

void begin_list_mark(reader& to, std::int32_t) {
    to.top().is_list_mark = true;
    // Taken before the mark's own words are read, as they may choose another font for it.
    to.list_format = to.top().format;
    to.list_mark_began = false;
}

void end_box_paragraph(reader& to) {
    if (to.story().has_text()) to.end_paragraph();
}

void begin_box(reader& to, std::int32_t) {
    group& top = to.top();
    // Set first, as end_paragraph does nothing outside the story and a shape has set groups_alone.
    // The text before the box then becomes a paragraph of its own.
    top.to = target::story;
    end_box_paragraph(to);
    // Kept apart from in_table, so that words in the box that change in_table do not take its
    // paragraphs out of the cell.
    top.is_in_cell = top.in_table;
    top.at_end = end_box_paragraph;
}

void begin_shape(reader& to, std::int32_t) { to.top().to = target::groups_alone; }

void begin_property(reader& to, std::int32_t) {
    to.property_name.clear();
    to.top().to = target::property_name;
}

void begin_picture(reader& to, std::int32_t) {
    const target around = to.top().to;
    // A shape's background is a picture, too; only the property "pib" is the picture itself.
    if (around != target::story && (around != target::groups_alone || to.property_name != u"pib"))
        return skip(to, 0);
    to.picture = {};
    to.top().to = target::picture;
    to.top().at_end = [](reader& from) {
        if (const auto made = finish(from.picture)) from.story().add(made, from.top().format);
    };
}

// Control words for the document and its sections.

void begin_section(reader& to, std::int32_t) {
    if (to.top().to != target::story || to.in != band::body) return;
    if (to.story().has_text()) to.end_paragraph();
    // From here on, page setup and bands are ignored, while the text goes on in the same body.
    to.in_first_section = false;
    to.begins_page = true;
}

// In A\page\page B, the first break ends A, the second ends an empty paragraph that begins page 2,
// and B begins page 3. The flag is set last because end_paragraph clears it.
void break_page(reader& to, std::int32_t) {
    if (to.top().to != target::story || to.in != band::body || to.top().is_note) return;
    // The second of two breaks makes an empty page.
    if (to.story().has_text() || to.begins_page) to.end_paragraph();
    to.begins_page = true;
}

template <std::int32_t page_setup::*Member>
void set_page(reader& to, std::int32_t number) {
    if (!to.in_first_section) return;
    to.done.page.*Member = std::abs(length_of(number));
    // Only a width counts as a told size; a height alone leaves has_size as it was.
    to.done.page.has_size |= Member == &page_setup::width;
}

template <inset::kind Is>
void add_number(reader& to, std::int32_t) {
    if (to.top().to == target::story) to.story().add(inset_of_number(Is), to.top().format);
}

template <std::uint32_t Page>
void set_code_page(reader& to, std::int32_t) {
    to.usual_page = Page;
}

void set_letters(reader& to, std::int32_t number) {
    constexpr std::int32_t symbols = 2;
    if (to.top().to != target::fonts) return;
    // Null letters make flush() treat bytes as those of a symbol font. Other charsets are resolved
    // with usual_page as it stands now, so a code page told after the font table comes too late
    // for them.
    to.fonts[to.told_font].letters =
        number == symbols ? nullptr : to.page(code_page_of(number, to.usual_page));
}

}  // namespace

const word_table& destinations() {
    constexpr auto destination = word::kind::destination;
    // The kind matters after \*, where read_word drops a group whose word is unknown or no
    // destination. That is why shppict is listed though its function does nothing.
    static const word_table words = [] {
        word_table made{
            {"fonttbl", {0, begin_fonts, destination}},
            {"colortbl", {0, begin_colours, destination}},
            {"header", {0, begin_band<band::header>, destination}},
            {"headerr", {0, begin_band<band::header>, destination}},
            {"headerf", {0, begin_band<band::first_header>, destination}},
            {"footer", {0, begin_band<band::footer>, destination}},
            {"footerr", {0, begin_band<band::footer>, destination}},
            {"footerf", {0, begin_band<band::first_footer>, destination}},
            {"field", {0, begin_field, destination}},
            {"fldinst", {0, begin_part<target::instruction>, destination}},
            {"formfield", {0, begin_part<target::groups_alone>, destination}},
            {"ffname", {0, begin_part<target::form_name>, destination}},
            {"fldrslt", {0, begin_told_result, destination}},
            {"footnote", {0, begin_note, destination}},
            {"listtext", {0, begin_list_mark, destination}},
            {"pntext", {0, begin_list_mark, destination}},
            {"shpinst", {0, begin_shape, destination}},
            {"do", {0, begin_shape, destination}},
            {"shptxt", {0, begin_box, destination}},
            {"dptxbxtext", {0, begin_box, destination}},
            {"sn", {0, begin_property, destination}},
            {"shppict", {0, [](reader&, std::int32_t) {}, destination}},
            {"pict", {0, begin_picture, destination}},
        };
        // Skipped by name, as an unknown word without \* would let the group's text into the
        // document. The groups nonshppict and shprslt repeat what is read from shppict and
        // shpinst.
        for (const char* name :
             {"filetbl", "footerl", "headerl", "info", "listoverridetable", "listtable", "nonesttables",
              "nonshppict", "revtbl", "rxe", "shprslt", "stylesheet", "tc", "upr", "xe"})
            made.push_back({name, {0, skip, destination}});
        return made;
    }();
    return words;
}

const word_table& document_words() {
    // Paper and margin words for sections write the same members as those for the document, so the
    // later one wins. A negative ansicpg becomes 1 instead of wrapping to a huge unsigned number.
    static const word_table words{
        {"deff", {0, [](reader& to, std::int32_t number) { to.usual_font = number; }}},
        {"ansi", {0, set_code_page<1252>}},
        {"mac", {0, set_code_page<10000>}},
        {"pc", {0, set_code_page<437>}},
        {"pca", {0, set_code_page<850>}},
        {"ansicpg", {1252, [](reader& to, std::int32_t number) { to.usual_page = std::max(number, 1); }}},
        {"fcharset", {0, set_letters}},
        {"red", {0, tell_colour<&draw::colour::red>}},
        {"green", {0, tell_colour<&draw::colour::green>}},
        {"blue", {0, tell_colour<&draw::colour::blue>}},
        {"sect", {0, begin_section}},
        {"sbknone", {0, [](reader& to, std::int32_t) { to.begins_page = false; }}},
        {"page", {0, break_page}},
        {"titlepg", {0, [](reader& to, std::int32_t) { to.done.page.first_differs |= to.in_first_section; }}},
        {"chpgn", {0, add_number<inset::kind::page_number>}},
        {"paperw", {0, set_page<&page_setup::width>}},
        {"paperh", {0, set_page<&page_setup::height>}},
        {"margl", {0, set_page<&page_setup::left>}},
        {"margr", {0, set_page<&page_setup::right>}},
        {"margt", {0, set_page<&page_setup::top>}},
        {"margb", {0, set_page<&page_setup::bottom>}},
        {"pgwsxn", {0, set_page<&page_setup::width>}},
        {"pghsxn", {0, set_page<&page_setup::height>}},
        {"marglsxn", {0, set_page<&page_setup::left>}},
        {"margrsxn", {0, set_page<&page_setup::right>}},
        {"margtsxn", {0, set_page<&page_setup::top>}},
        {"margbsxn", {0, set_page<&page_setup::bottom>}},
        {"headery", {0, set_page<&page_setup::header>}},
        {"footery", {0, set_page<&page_setup::footer>}},
    };
    return words;
}

}  // namespace rich_text::rtf
