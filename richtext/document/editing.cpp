/*
 * Changes text and formats of a band by building new paragraphs and handing them to
 * `document::replace`; the stored ones are shared and const, so the work is done on copies.
 * Inserted text goes from `put_text` to `put_story`, which either rebuilds a single paragraph or
 * erases the range first and splits the paragraph there. Erasing, and inserting by such a split,
 * end with `separate_cells`. Ranges must be in order and use existing places; the paragraph of
 * their end belongs to them.
 */
#include "editing.h"

#include <algorithm>

#include "tables.h"
#include "texts.h"

namespace rich_text {

namespace {

using changeable = std::shared_ptr<paragraph>;

changeable copy_of(const paragraph_pointer& of) { return std::make_shared<paragraph>(*of); }

bool has_content(const paragraph& of) { return !of.text.empty() || !of.fields.empty(); }

// A paragraph that takes over another's format still begins the page that it has begun.
void take_format(paragraph& to, const paragraph_format& from) {
    const bool begins_page = to.format.begins_page || from.begins_page;
    to.format = from;
    to.format.begins_page = begins_page;
}

// Appends a paragraph to another. An empty one takes over the format of the appended one.
void join(paragraph& to, const paragraph& behind) {
    if (!has_content(to) && has_content(behind)) take_format(to, behind.format);
    replace(to, to.text.size(), to.text.size(), behind);
}

// Cuts the text of a range out of its paragraphs, which the caller then joins.
struct cut_range {
    const story& from;
    range where;

    changeable at(std::size_t number) const {
        changeable made = copy_of(from[number]);
        // The first paragraph loses its end, the last its beginning, and those between lose
        // everything. With neither flag set, the range lies within this paragraph.
        const bool begins_before = number > where.begin.paragraph, goes_on = number < where.end.paragraph;
        const std::size_t begin = begins_before ? 0 : where.begin.unit;
        const std::size_t end = goes_on ? made->text.size() : where.end.unit;
        // A field goes when more than its text is cut.
        std::erase_if(made->fields, [&](const field& each) {
            // Fields that reach beyond the cut stay. For a range from unit 4 into the next
            // paragraph, a field from 4 to 7 goes, but an empty one at 4 stays. Within a single
            // paragraph none goes here.
            if (each.begin < begin || each.end > end) return false;
            return (begins_before && goes_on) || (goes_on && each.end > begin) ||
                   (begins_before && each.begin < end);
        });
        replace(*made, begin, end, {});
        return made;
    }
    bool is_edge(std::size_t number) const {
        return number == where.begin.paragraph || number == where.end.paragraph;
    }
    // Whether the whole row is cut: it must lie within the range, which must reach beyond the table.
    bool takes(const paragraphs& row, const paragraphs& table) const {
        const place begin{row.begin, 0}, end{row.end - 1, from[row.end - 1]->text.size()};
        // A range that starts and ends in the same table empties cells but keeps the rows, even
        // those it covers completely.
        const bool is_within = table.begin <= where.begin.paragraph && where.end.paragraph < table.end;
        return where.begin <= begin && end <= where.end && !is_within;
    }
};

// Returns what replaces the paragraphs from the first to the last of the range. Those between them
// drop out if they are outside of tables, and are emptied if their row stays. Neighbouring pieces
// of one cell, or of plain text, are joined: "ab", "cd", "ef" cut from {0, 1} to {2, 1} leave
// "af".
story without_text(const story& from, range where) {
    const cut_range cut{from, where};
    std::vector<changeable> kept;
    paragraphs row, table;  // the row and table found last
    for (std::size_t number = where.begin.paragraph; number <= where.end.paragraph; ++number) {
        if (!from[number]->row && !cut.is_edge(number)) continue;
        if (from[number]->row && number >= row.end) {
            if (number >= table.end) table = table_around(from, number);
            row = row_around(from, number);
            if (cut.takes(row, table)) {
                number = row.end - 1;
                continue;
            }
        }
        const changeable each = cut.at(number);
        // This compares the row pointers, not what the rows contain; outside of tables both are
        // null.
        if (!kept.empty() && kept.back()->row == each->row && kept.back()->cell == each->cell)
            join(*kept.back(), *each);
        else
            kept.push_back(each);
    }
    return {kept.begin(), kept.end()};
}

// The paragraphs that replace the target, and the unit of the last one where the inserted text ends.
struct put_paragraphs {
    std::vector<changeable> made;
    std::size_t end = 0;
};

// Splits the target and puts the story, which must not be empty, between the halves: "a" and "b"
// put into "xy" at 1 give "xa" and "by", with `end` 1.
put_paragraphs put_into(const paragraph& target, std::size_t at, const story& put) {
    const auto left = std::make_shared<paragraph>(part(target, 0, at)),
               right = std::make_shared<paragraph>(part(target, at, target.text.size()));
    // `part` has put an empty field at this place into both parts.
    std::erase_if(right->fields, [](const field& each) { return each.end == 0; });
    // The left part still begins the page; otherwise the right one would begin another.
    right->format.begins_page = false;
    put_paragraphs result;
    std::vector<changeable>& made = result.made;
    for (const paragraph_pointer& each : target.row ? put : with_own_rows(put)) {
        made.push_back(copy_of(each));
        // In a cell, everything joins the target's row and cell, so tables in `put` are dissolved
        // into plain paragraphs.
        if (target.row) made.back()->row = target.row, made.back()->cell = target.cell;
    }
    const bool ends_in_table = !target.row && made.back()->row;
    if (target.row || !made.front()->row) {
        join(*left, *made.front());
        made.front() = left;
    } else if (has_content(*left) || left->format.begins_page) {
        // Before a table, an empty left part is dropped unless it begins a page, which would be
        // lost with it.
        made.insert(made.begin(), left);
    }
    if (ends_in_table) {
        // Joining the rest of the target would move it into the table's last cell. It follows as
        // its own paragraph instead, and the insertion ends at its unit 0.
        made.push_back(right);
    } else {
        result.end = made.back()->text.size();
        if (has_content(*right) || !has_content(*made.back())) take_format(*made.back(), right->format);
        replace(*made.back(), result.end, result.end, *right);
    }
    return result;
}

// Puts `line_end` where paragraphs met, for text that must stay in one paragraph, such as inside a
// field.
paragraph on_one_line(const story& of) {
    paragraph made = *of.front();
    for (std::size_t number = 1; number < of.size(); ++number) {
        const text_format format = format_for_typing(made, made.text.size());
        replace(made, made.text.size(), made.text.size(), plain_paragraph({line_end}, format));
        replace(made, made.text.size(), made.text.size(), *of[number]);
    }
    return made;
}

place put_paragraph(document& of, band in, range where, const paragraph& put, at_field edges) {
    const std::size_t number = where.begin.paragraph;
    const changeable changed = copy_of(of.of(in)[number]);
    if (!has_content(*changed) && has_content(put)) take_format(*changed, put.format);
    replace(*changed, where.begin.unit, where.end.unit, put, edges);
    of.replace(in, number, changed);
    return {number, where.begin.unit + put.text.size()};
}

}  // namespace

place put_text(document& of, band in, range where, std::u16string_view text,
               const std::optional<text_format>& format, at_field edges) {
    const paragraph& target = *of.of(in)[where.begin.paragraph];
    story put;
    for (std::u16string& each : split(text)) {
        auto made = std::make_shared<paragraph>(
            plain_paragraph(std::move(each), format ? *format : format_for_typing(target, where.begin.unit)));
        made->format = target.format;
        // Without this, each line put into a paragraph that begins a page would begin one, too.
        made->format.begins_page = false;
        put.push_back(std::move(made));
    }
    return put_story(of, in, where, put, edges);
}

place put_story(document& of, band in, range where, const story& put, at_field edges) {
    const document::step whole(of);
    const bool has_table =
        std::any_of(put.begin(), put.end(), [](const auto& each) { return each->row != nullptr; });
    if (where.begin.paragraph == where.end.paragraph && put.size() == 1 && !has_table)
        return put_paragraph(of, in, where, *put.front(), edges);
    const place at = erase(of, in, where);
    const paragraph_pointer target = of.of(in)[at.paragraph];
    const field* around = field_at(*target, at.unit);
    // A field's bounds are units of one paragraph, so text inside it must not split the paragraph.
    // With a field from 3 to 6, unit 4 is inside; if `field_at` finds it at 3 or 6, `edges`
    // decides.
    const bool is_inside = around && around->begin < at.unit && at.unit < around->end;
    if (is_inside || (around && edges == at_field::goes_inside))
        return put_paragraph(of, in, {at, at}, on_one_line(put), edges);
    const auto [made, end] = put_into(*target, at.unit, put);
    of.replace(in, at.paragraph, at.paragraph + 1, story(made.begin(), made.end()));
    const std::size_t last = at.paragraph + made.size() - 1;
    separate_cells(of, in, at.paragraph, last);
    return {last, end};
}

place erase(document& of, band in, range where) {
    if (where.is_empty()) return where.begin;
    const document::step whole(of);
    const story left = without_text(of.of(in), where);
    of.replace(in, where.begin.paragraph, where.end.paragraph + 1, left);
    // Goes one paragraph further than what is left, as the one behind may have a new neighbour.
    separate_cells(of, in, where.begin.paragraph, where.begin.paragraph + left.size());
    return where.begin;
}

void change_formats(document& of, band in, range where, const text_change& change) {
    // The copies are gathered and put in with one replacement, so the listener is called once for
    // the whole range.
    story changed;
    for (std::size_t number = where.begin.paragraph; number <= where.end.paragraph; ++number) {
        const changeable made = copy_of(of.of(in)[number]);
        const std::size_t begin = number == where.begin.paragraph ? where.begin.unit : 0;
        change_formats(*made, begin, number == where.end.paragraph ? where.end.unit : made->text.size(),
                       change);
        changed.push_back(made);
    }
    of.replace(in, where.begin.paragraph, where.end.paragraph + 1, changed);
}

// The units are ignored: a caret, or a range that touches just a part, changes whole paragraphs.
void change_paragraphs(document& of, band in, range where,
                       const std::function<void(paragraph_format&)>& change) {
    story changed;
    for (std::size_t number = where.begin.paragraph; number <= where.end.paragraph; ++number) {
        const changeable made = copy_of(of.of(in)[number]);
        change(made->format);
        changed.push_back(made);
    }
    of.replace(in, where.begin.paragraph, where.end.paragraph + 1, changed);
}

story copy(const story& from, range where) {
    const std::size_t first = where.begin.paragraph, last = where.end.paragraph;
    // A range within one cell is copied as plain paragraphs. A larger one that starts or ends in a
    // table is widened to the whole row there, so that no row loses cells.
    const bool in_one_cell = from[first]->row && last < cell_around(from, first).end;
    const std::size_t begin = from[first]->row && !in_one_cell ? row_around(from, first).begin : first;
    const std::size_t end = from[last]->row && !in_one_cell ? row_around(from, last).end : last + 1;
    story copied;
    for (std::size_t number = begin; number < end; ++number) {
        const paragraph& each = *from[number];
        if (number < first || number > last) {
            // A cell outside of the range stays in the row, with one empty paragraph.
            const paragraphs cell = cell_around(from, number);
            // With cells of paragraphs 4 to 5, 6 and 7, a range from 5 to 6 drops 4, because its
            // cell still gets 5, and puts an empty paragraph for 7.
            const bool is_touched = cell.begin <= last && first < cell.end;
            if (!is_touched && number == cell.begin)
                copied.push_back(std::make_shared<paragraph>(part(each, 0, 0)));
            continue;
        }
        const std::size_t from_unit = number == first ? where.begin.unit : 0;
        const std::size_t to_unit = number == last ? where.end.unit : each.text.size();
        auto made = std::make_shared<paragraph>(part(each, from_unit, to_unit));
        if (number == first) made->format.begins_page = false;
        if (in_one_cell) made->row = nullptr, made->cell = 0;
        copied.push_back(std::move(made));
    }
    return copied;
}

}  // namespace rich_text
