/*
 * Builds a story from text, insets, fields and table cells in the order in which they come, and
 * brings page and font values into a usable range. Text gathers in current_; the end of a
 * paragraph moves it to done_, or to row_ while its table row is open. end_row gives the
 * paragraphs of row_ a shared table_row and moves them on, while give_up_row makes them usual
 * paragraphs. take comes last and ends what is still open.
 */
#include "storybuilder.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "richtext/document/tables.h"
#include "win/allowance.h"

namespace rich_text {

namespace {

constexpr std::int32_t usual_cell_width = units_per_inch;

// Limits all lengths, so that sums of them can't overflow.
paragraph_format limited(paragraph_format format) {
    for (std::int32_t* each : {&format.left_indent, &format.right_indent, &format.first_indent,
                               &format.space_before, &format.space_after, &format.spacing.amount})
        *each = std::clamp(*each, -longest_length, longest_length);
    const auto is_sound = [](const tab_stop& each) {
        return each.place >= -longest_length && each.place <= longest_length;
    };
    if (!std::ranges::all_of(format.tabs, is_sound))
        for (tab_stop& each : format.tabs.change())
            each.place = std::clamp(each.place, -longest_length, longest_length);
    return format;
}

// A cell gets no more width than is left up to longest_length. The edge starts at or below that
// limit, so what is left is never negative, as std::clamp requires.
void limit_widths(table_row& row) {
    row.left = std::clamp(row.left, -longest_length, longest_length);
    std::int32_t edge = row.left;
    for (table_cell& each : row.cells) edge += each.width = std::clamp(each.width, 0, longest_length - edge);
}

bool is_control(char16_t unit) { return unit < u' ' && unit != u'\t'; }

std::u16string clean_name(std::u16string_view name) {
    std::u16string clean(name);
    std::erase_if(clean, [](char16_t unit) { return unit < u' '; });
    return clean;
}

}  // namespace

face_name clean_face(std::u16string_view name, const face_name& usual) {
    const std::u16string clean = clean_name(name.substr(0, name.find(u';')));
    return clean.empty() ? usual : face_name(clean);
}

contents finished(contents read, const reading& how) {
    constexpr std::int32_t least = units_per_inch / 2, most = 50 * units_per_inch;
    const auto is_usable = [](std::int32_t size, std::int32_t before, std::int32_t behind) {
        // Half an inch must remain between the margins: 8 inches with margins of 4 and 3.75 leave
        // 0.25, which isn't enough.
        return size <= most && std::min(before, behind) >= 0 && size - before - behind >= least;
    };
    const page_setup& page = read.page;
    const bool has_room = is_usable(page.width, page.left, page.right) &&
                          is_usable(page.height, page.top, page.bottom) &&
                          std::min(page.header, page.footer) >= 0;
    if (!has_room) {
        // page refers to read.page, so the flag is saved before the assignment overwrites it.
        const bool first_differs = page.first_differs;
        read.page = how.page;
        read.page.first_differs = first_differs;
    }
    const contents empty(how.usual);
    for (const band each : {band::first_header, band::first_footer})
        if (!read.page.first_differs) read.of(each) = empty.of(each);
    return read;
}

std::shared_ptr<const inset> inset_of_number(inset::kind which) {
    auto made = std::make_shared<inset>();
    made->is = which;
    return made;
}

void story_builder::add(std::u16string_view text, const text_format& format) {
    const std::size_t old_size = current_.text.size();
    std::remove_copy_if(text.begin(), text.end(), std::back_inserter(current_.text), is_control);
    const std::size_t size = current_.text.size();
    if (size == old_size) return;
    // A run that an empty paragraph may have goes when the first text arrives.
    if (old_size == 0) current_.runs.clear();
    // Text in the same format extends the last run: "ab" and "c" in bold make one run that ends at
    // 3, and a plain "d" adds a second that ends at 4.
    if (old_size == 0 || current_.runs.back().format != format) current_.runs.push_back({0, format});
    current_.runs.back().end = size;
}

void story_builder::add(std::shared_ptr<const inset> shown, const text_format& format) {
    text_format with = format;
    with.inset = std::move(shown);
    add({&inset_letter, 1}, with);
}

void story_builder::begin_field(std::u16string_view given) {
    std::u16string name = clean_name(given);
    // Fields inside a field are counted but not kept, so that end_field can tell their ends from
    // the outer one.
    if (field_)
        ++field_->inner;
    else if (!name.empty())
        field_ = {current_.text.size(), std::move(name)};
}

void story_builder::end_field(const text_format& usual) {
    if (!field_ || field_->inner-- > 0) return;
    // The format of the first letter counts for the whole field, without its inset.
    text_format format = field_->begin < current_.text.size() ? format_of(current_, field_->begin) : usual;
    format.inset = nullptr;
    // A limit for damaged files: changing the data of very many fields would take forever.
    constexpr std::size_t most_fields = 1000;
    if (current_.fields.size() < most_fields)
        current_.fields.push_back(
            {field_->begin, current_.text.size(), std::move(field_->name), std::move(format)});
    field_.reset();
}

void story_builder::close_field(const text_format& format) {
    if (field_) field_->inner = 0;
    end_field(format);
}

// Shares equal tab stops, since some documents list dozens for each paragraph.
void story_builder::share_tabs(tab_stops& tabs) {
    // Assigning the equal value lets the paragraph use the shared tab stops and drop its own. When
    // memory for new ones is refused, the paragraph loses its tab stops.
    if (tabs == tabs_before_)
        tabs = tabs_before_;
    else if (win::allow_memory(static_cast<std::int64_t>(tabs.size() * sizeof(tab_stop))))
        tabs_before_ = tabs;
    else
        tabs = {};
}

std::shared_ptr<paragraph> story_builder::take_current(const paragraph_format& format,
                                                       const text_format& usual) {
    // A field ends at the present size of the text, so it is closed before the text moves away.
    close_field(usual);
    auto made = std::make_shared<paragraph>(std::move(current_));
    current_ = {};
    // Even an empty paragraph has a run, on which the writer relies.
    if (made->text.empty()) made->runs = {{0, usual}};
    made->format = limited(format);
    share_tabs(made->format.tabs);
    return made;
}

void story_builder::end_paragraph(const paragraph_format& format, const text_format& usual, bool in_table) {
    // A field can't reach across paragraphs, so inside one the end is passed on as line_end and
    // the paragraph stays open.
    if (field_) return add({&line_end, 1}, usual);
    auto made = take_current(format, usual);
    if (in_table) {
        made->cell = cells_;
        row_.push_back(std::move(made));
    } else {
        // The paragraphs of an unfinished row go to done_ first, which keeps the order of the
        // text.
        give_up_row();
        done_.push_back(std::move(made));
    }
}

void story_builder::end_cell(const paragraph_format& format, const text_format& usual) {
    auto made = take_current(format, usual);
    made->cell = cells_++;
    row_.push_back(std::move(made));
}

void story_builder::close_cell(const paragraph_format& format, const text_format& usual) {
    // The last paragraph in row_ may belong to this cell already. Then the cell just ends, without
    // another empty paragraph.
    if (has_text() || row_.empty() || row_.back()->cell != cells_)
        end_cell(format, usual);
    else
        ++cells_;
}

void story_builder::end_row(table_row row, std::span<const table_cell> cells,
                            const std::vector<bool>& joined) {
    if (!cells_) return give_up_row();
    // Some programs end more cells than they define: the others are merged with the last one.
    const auto is_joined = [&](std::size_t cell) {
        // Cell 0 is never joined, so row.cells has an element when back is used below. Without any
        // definitions no cell is joined, and each gets usual_cell_width.
        return cell > 0 && (cell < cells.size() ? cell < joined.size() && joined[cell] : !cells.empty());
    };
    // Maps the cells as they were ended to those that remain: three ended cells with two
    // definitions, neither joined, give 0, 1, 1.
    std::vector<std::size_t> places;
    for (std::size_t cell = 0; cell < cells_; ++cell) {
        table_cell defined;
        if (cell < cells.size())
            defined = cells[cell];
        else if (cells.empty())
            defined.width = usual_cell_width;
        if (is_joined(cell))
            row.cells.back().width = std::min(row.cells.back().width + defined.width, longest_length);
        else
            row.cells.push_back(defined);
        places.push_back(row.cells.size() - 1);
    }
    limit_widths(row);
    separate_cells(row, done_.empty() ? nullptr : done_.back()->row.get());
    // One object for all paragraphs of the row, since the writer tells rows apart by this pointer.
    const auto shared = std::make_shared<const table_row>(std::move(row));
    for (std::shared_ptr<paragraph>& each : row_) {
        const std::size_t cell = std::min(each->cell, cells_ - 1);  // text may follow the last cell
        const bool has_text = !each->text.empty() || !each->fields.empty();
        // An empty paragraph of a merged cell would add an empty line to the cell it joins.
        if (is_joined(cell) && !has_text) continue;
        each->cell = places[cell];
        each->row = shared;
        done_.push_back(std::move(each));
    }
    row_.clear();
    cells_ = 0;
}

void story_builder::give_up_row() {
    for (std::shared_ptr<paragraph>& each : row_) {
        each->cell = 0;
        done_.push_back(std::move(each));
    }
    row_.clear();
    cells_ = 0;
}

story story_builder::take(const paragraph_format& format, const text_format& usual, extent what) {
    // Text behind the last \par counts in a piece even when it is empty: "a\par" gives two
    // paragraphs as a piece, but one as a document. Empty input gives one paragraph in both cases.
    if (has_text() || what == extent::piece || (done_.empty() && row_.empty())) {
        // Closed first, or end_paragraph would take the end for a line end in the field.
        close_field(usual);
        end_paragraph(format, usual);
    }
    give_up_row();
    // A story doesn't end with a table row: a usual paragraph follows. The steps above leave at
    // least one paragraph in done_, so back has an element.
    if (done_.back()->row) end_paragraph({}, usual);
    return std::exchange(done_, {});
}

}  // namespace rich_text
