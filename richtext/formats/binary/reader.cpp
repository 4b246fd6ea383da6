/*
 * Reads the text of an opened .doc file into the contents of a document. The constructor gathers
 * where notes, shapes and boxes are, so that they are known when the text is read. Reading then
 * takes sections, headers and footers, and the body, in that order. For each paragraph it works
 * out the look, puts the list mark and the letters, and lets the closing mark decide whether a
 * paragraph, cell, row or page ends. letters_left_ is a budget shared by these steps, so stretches
 * that overlap or recur cannot make the work grow without bound.
 */
#include "reader.h"

#include <utility>

#include "win/allowance.h"

namespace rich_text {

namespace binary {

namespace {

enum mark : char16_t { cell_end = 7, page_end = 12, paragraph_end = 13 };

}  // namespace

reader::reader(const file& from, const reading& how)
    : file_(from),
      how_(how),
      done_(how.usual),
      styles_(from, how.usual),
      lists_(from),
      shape_pictures_(from),
      letters_left_(from.text().size() * 2 + 10'000),
      picture_bytes_left_((from.main().size() + from.data().size()) * 2) {
    // A starting value, which the first section may change.
    done_.page = how.page;
    find_notes(table::note_places, table::note_texts, section::notes);
    find_notes(table::end_note_places, table::end_note_texts, section::end_notes);
    find_shapes();
}

// The note at the nth place has the nth text, so surplus entries on either side are ignored.
// Places of texts count from the beginning of their own section and are shifted to count from the
// start of the whole text.
void reader::find_notes(table places, table texts, section in) {
    const place_table from(file_.table_of(places), 2), to(file_.table_of(texts), 0);
    const std::size_t begin = file_.text_of(in).begin;
    for (std::size_t each = 0; each < std::min(from.count(), to.count()); ++each)
        notes_[from.begin(each)] = {begin + to.begin(each), begin + to.end(each)};
}

void reader::find_shapes() {
    constexpr std::size_t shape_size = 26, box_size = 22, box_shape = 14;
    const place_table shapes(file_.table_of(table::shape_places), shape_size);
    for (std::size_t each = 0; each < shapes.count(); ++each) {
        const std::string_view told = shapes[each];
        const auto length = [&](std::size_t begin, std::size_t end) {
            // The difference of two 32-bit numbers may not fit in 32 bits, hence the wider type.
            // Edges in the wrong order give 0, which shape_pictures::find treats as no size told.
            const std::int64_t twips = std::int64_t{static_cast<std::int32_t>(number_at(told, end, 4))} -
                                       static_cast<std::int32_t>(number_at(told, begin, 4));
            return length_of(static_cast<std::int32_t>(std::clamp<std::int64_t>(twips, 0, 100'000)));
        };
        shapes_[shapes.begin(each)] = {number_at(told, 0, 4), length(4, 12), length(8, 16)};
    }
    const place_table boxes(file_.table_of(table::box_texts), box_size);
    const std::size_t begin = file_.text_of(section::boxes).begin;
    for (std::size_t each = 0; each < boxes.count(); ++each)
        boxes_[number_at(boxes[each], box_shape, 4)] = {begin + boxes.begin(each), begin + boxes.end(each)};
}

// Sections come first, because end_paragraph looks them up to tell a section's end from a page
// break. Headers and footers are taken out one by one before the body is read.
contents reader::read() {
    read_sections();
    read_bands();
    read(file_.text_of(section::body));
    done_.of(band::body) = text().take({}, how_.usual, extent::document);
    return finished(std::move(done_), how_);
}

void reader::read_sections() {
    const place_table sections(file_.table_of(table::sections), 12);
    for (std::size_t each = 0; each < sections.count(); ++each) {
        const std::size_t place = number_at(sections[each], 2, 4);
        const std::size_t size = number_at(file_.main(), place, 2);
        // Two bytes of size come first, then the changes. They count against the budget and are
        // cut short when it runs out.
        const std::string_view changes = part_of(file_.main(), place + 2, std::min(size, letters_left_));
        letters_left_ -= changes.size();
        // The key is the first letter of the section, which is why end_paragraph looks for the
        // letter behind a mark.
        sections_[sections.begin(each)] = section_begins_page(changes);
        // The document has a single page setup, so the first section decides it.
        if (each == 0) apply(done_.page, changes);
    }
}

void reader::read_bands() {
    // The first six texts are separators of notes. Each section has six more, beginning with the header of
    // even pages.
    constexpr std::pair<std::size_t, band> bands[] = {
        {7, band::header}, {9, band::footer}, {10, band::first_header}, {11, band::first_footer}};
    const place_table texts(file_.table_of(table::bands), 0);
    const std::size_t begin = file_.text_of(section::bands).begin;
    for (const auto& [number, which] : bands) {
        // A text from 40 to 41 holds nothing but the extra mark and is skipped like an empty one.
        // The count is checked first, since the places of a missing text must not be asked for.
        if (number >= texts.count() || texts.end(number) <= texts.begin(number) + 1) continue;
        in_ = which;
        // Without the extra mark at its end.
        read({begin + texts.begin(number), begin + texts.end(number) - 1});
        done_.of(which) = text().take({}, how_.usual, extent::document);
    }
    // end_paragraph lets page breaks count in the body only, so this has to be reset before the
    // body is read.
    in_ = band::body;
}

void reader::read(stretch where) {
    where.end = std::min(where.end, file_.text().size());
    // A stretch that exceeds the remaining budget is left out whole, not cut.
    if (where.begin >= where.end || where.end - where.begin > letters_left_) return;
    letters_left_ -= where.end - where.begin;
    const paragraph_look around = paragraph_;  // the paragraph around a note or box
    const std::u16string_view all = std::u16string_view(file_.text()).substr(0, where.end);
    while (where.begin < where.end) {
        constexpr char16_t marks[] = {cell_end, page_end, paragraph_end, 0};
        // Without a further mark the search yields the largest number, and the end of the stretch
        // is taken. Such a last paragraph has its look from its last letter and is not ended here.
        const std::size_t mark = std::min(all.find_first_of(marks, where.begin), where.end);
        paragraph_ = look_of_paragraph(std::min(mark, where.end - 1));
        if (!in_note_) put_list_mark(where.begin);
        put_letters(where.begin, mark, paragraph_.style);
        if (mark < where.end) end_paragraph(mark);
        where.begin = mark + 1;
    }
    paragraph_ = around;
}

// The mark has the format of the text behind it, but its symbols are those of its own font.
void reader::put_list_mark(std::size_t letter) {
    // Taking the mark also counts the item, so this must happen exactly once for a paragraph.
    const std::u16string mark = lists_.take_mark(paragraph_.list, paragraph_.level);
    if (mark.empty()) return;
    const letter_look look = look_of_letter(letter, paragraph_.style);
    letter_look own = look;
    // The level's changes go to a copy, whose font alone is used, to translate the symbols.
    apply(own, lists_.find(paragraph_.list, paragraph_.level)->letters, look, styles_.faces());
    put(readable_mark(mark, own.format.face.text()), look);
}

paragraph_look reader::look_of_paragraph(std::size_t mark) {
    const format_run* run = file_.paragraph_format_at(file_.byte_of(mark));
    const std::uint32_t style = run ? run->style : 0;
    paragraph_look look = styles_[style].paragraph;
    look.style = style;
    if (!run) return look;
    // Used twice below. The offset is cleared as it is read, and the changes found there are
    // applied without following an offset among them.
    const auto apply_all = [&] {
        apply(look, run->changes);
        if (const std::size_t more = std::exchange(look.more_changes, 0)) {
            const std::string_view changes =
                part_of(file_.data(), more + 2, number_at(file_.data(), more, 2));
            if (changes.size() > letters_left_) return;
            letters_left_ -= changes.size();
            apply(look, changes);
        }
    };
    apply_all();
    // The list's format is applied before the paragraph's own changes.
    if (const list_table::level* level = lists_.find(look.list, look.level)) {
        // The first pass was needed to learn the list and level. The look is now built again from
        // the style, so that the list overrides the style and the paragraph overrides the list:
        // indents of 0, 720 and 360 twips give 360.
        look = styles_[style].paragraph;
        look.style = style;
        apply(look, level->paragraph);
        apply_all();
    }
    // This has to come last, when both the alignment and the direction are final. Centred and
    // justified text stays as it is.
    if (look.aligns_logically && look.format.right_to_left) {
        alignment& to = look.format.alignment;
        if (to == alignment::left || to == alignment::right)
            to = to == alignment::left ? alignment::right : alignment::left;
    }
    return look;
}

void reader::end_paragraph(std::size_t mark) {
    const char16_t which = file_.text()[mark];
    paragraph_look& look = paragraph_;
    // A note is kept as running text, so the ends of its paragraphs become spaces.
    if (in_note_) return put(u" ", last_look_);
    const text_format letters = look_of_letter(mark, look.style).format;
    if (which == page_end) {
        const auto section = sections_.find(mark + 1);
        const bool is_section = section != sections_.end();
        // A section mark right behind a paragraph adds no empty one, but each further mark does.
        const bool is_alone = mark > 0 && file_.text()[mark - 1] != page_end;
        if (text().has_text() || (is_section && !is_alone))
            text().end_paragraph(look.format, letters, look.in_table || box_in_cell_);
        // Remembered for the next paragraph, as the break itself has none to carry it. A plain
        // page break always counts in the body, a section only if it begins a page.
        begins_page_ = in_ == band::body && (!is_section || section->second);
        return;
    }
    // Cells of inner tables and of boxes within cells are not built; their ends fall through and
    // become ends of paragraphs in the outer cell.
    const bool ends_cell = which == cell_end && look.depth <= 1 && !box_in_cell_;
    if (ends_cell && look.ends_row) {
        // The mark that ends a row carries the row's look, so the borders are merged here, once
        // for each row.
        put_row_borders(look);
        return text().end_row(look.row, look.cells, look.joined);
    }
    if (look.ends_inner_row) return;
    if (ends_cell) return text().end_cell(look.format, letters);
    paragraph_format format = look.format;
    // Fetching the flag also clears it, so that one break moves one paragraph only.
    format.begins_page |= std::exchange(begins_page_, false);
    text().end_paragraph(format, letters, look.in_table || box_in_cell_);
}

}  // namespace binary

// Returns nothing when the file cannot be opened. The allowance is declared first and so lasts
// until reading is done, as unpacking pictures asks for it.
std::optional<contents> read_binary(std::string_view bytes, const reading& how) {
    const win::opened_allowance opened(bytes.size());
    binary::file file;
    if (!file.open(bytes)) return {};
    return binary::reader(file, how).read();
}

}  // namespace rich_text
