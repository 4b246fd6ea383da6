/*
 * Changes the text, fields and formats of a single paragraph and keeps its runs and fields
 * consistent. `replace` works out whether a field takes the new text, while `set_data` names the
 * field outright; both end in `replace_text`, which builds the new fields and runs from the old
 * state before it touches the text. Positions are UTF-16 units and are expected to lie within the
 * text.
 */
#include "paragraph.h"

#include <algorithm>

namespace rich_text {

namespace {

// Skips an empty run and extends the last one when the formats are equal, so neighbours differ.
// For an empty text `runs` stays empty, and the caller must add a run.
void add_run(std::vector<run>& runs, std::size_t end, const text_format& format) {
    if (end == (runs.empty() ? 0 : runs.back().end)) return;
    if (!runs.empty() && runs.back().format == format)
        runs.back().end = end;
    else
        runs.push_back({end, format});
}

// Adds the runs of [begin, end), moved so that they begin at `to`.
void add_runs(std::vector<run>& runs, const paragraph& from, std::size_t begin, std::size_t end,
              std::size_t to) {
    for_runs(from, begin, end, [&](const text_format& format, std::u16string_view text) {
        add_run(runs, to += text.size(), format);
    });
}

// Moves a field when [begin, end) is replaced by `size` units. Returns false when it is removed.
bool move_field(field& moved, std::size_t begin, std::size_t end, std::size_t size) {
    const auto move = [&](std::size_t unit) { return unit - (end - begin) + size; };
    if (moved.end <= begin) return true;
    if (moved.begin >= end) {
        moved.begin = move(moved.begin), moved.end = move(moved.end);
        return true;
    }
    // From here on the range cuts the field. When [4, 10) gives way to 2 units, a field [5, 9) is
    // removed, [6, 15) keeps its tail as [6, 11), and [1, 7) keeps its head as [1, 4). A field
    // around the whole range does not get here, since `replace` lets it take the text.
    if (moved.begin >= begin && moved.end <= end) return false;
    if (moved.begin >= begin) {
        moved.begin = begin + size;
        moved.end = move(moved.end);
    } else {
        moved.end = begin;
    }
    return true;
}

text_format without_inset(text_format format) {
    format.inset = nullptr;
    return format;
}

void note_formats(paragraph& in) {
    for (field& each : in.fields)
        if (each.begin < each.end) each.format = without_inset(format_of(in, each.begin));
}

void sort(std::vector<field>& fields) {
    std::stable_sort(fields.begin(), fields.end(), [](const field& a, const field& b) {
        return std::pair(a.begin, a.end) < std::pair(b.begin, b.end);
    });
}

// Replaces text. The new text belongs to the field with the index `taking`, if there is one; otherwise the
// fields of `by` are added.
void replace_text(paragraph& in, std::size_t begin, std::size_t end, const paragraph& by,
                  std::size_t taking) {
    const std::size_t size = by.text.size(), old_size = end - begin;
    std::vector<field> fields;
    // With a taking field, the index decides what moves, not the position: of several fields at
    // the same unit, those with a lower index stay before the new text and those with a higher one
    // move behind it.
    for (std::size_t number = 0; number < in.fields.size(); ++number) {
        field moved = in.fields[number];
        if (number > taking) moved.begin = moved.begin - old_size + size;
        if (number >= taking) moved.end = moved.end - old_size + size;
        if (taking < in.fields.size() || move_field(moved, begin, end, size))
            fields.push_back(std::move(moved));
    }
    if (taking >= in.fields.size()) {
        for (field added : by.fields) {
            added.begin += begin, added.end += begin;
            fields.push_back(std::move(added));
        }
        sort(fields);
    }
    in.fields = std::move(fields);

    std::vector<run> runs;
    // These calls read the old runs and text, so both must stay unchanged until the new list is
    // complete.
    add_runs(runs, in, 0, begin, 0);
    add_runs(runs, by, 0, size, begin);
    add_runs(runs, in, end, in.text.size(), begin + size);
    // When no text is left, the old format at `begin` is kept for the letters typed next.
    if (runs.empty()) runs.push_back({0, without_inset(format_of(in, begin))});
    in.runs = std::move(runs);
    in.text.replace(begin, old_size, by.text);
    note_formats(in);
}

}  // namespace

paragraph plain_paragraph(std::u16string text, const text_format& format) {
    paragraph made;
    made.runs = {{text.size(), format}};
    made.text = std::move(text);
    return made;
}

const text_format& format_of(const paragraph& in, std::size_t unit) {
    // A run holds the units before its end: with runs ending at 3 and 8, unit 3 is in the second.
    const auto found = std::upper_bound(in.runs.begin(), in.runs.end(), unit,
                                        [](std::size_t wanted, const run& of) { return wanted < of.end; });
    return (found == in.runs.end() ? in.runs.back() : *found).format;
}

text_format format_for_typing(const paragraph& in, std::size_t unit) {
    return without_inset(format_of(in, unit ? unit - 1 : 0));
}

const field* field_at(const paragraph& in, std::size_t unit) {
    const field* found = nullptr;
    for (const field& each : in.fields) {
        // Between two fields, the first one counts, unless the second is empty.
        if (each.begin <= unit && unit <= each.end && (!found || each.begin == each.end)) found = &each;
    }
    return found;
}

void replace(paragraph& in, std::size_t begin, std::size_t end, const paragraph& by, at_field edges) {
    // A field takes the text when it encloses the range. Replacing may reach its edges, so a field
    // outlives the loss of all its text; for inserting at an edge, `edges` decides. With a field
    // [3, 7), replacing [3, 5) changes its data, while inserting at 3 moves it along by default.
    const auto takes = [&](const field& each) {
        if (each.begin > begin || each.end < end) return false;
        const bool is_inside = each.begin < begin && end < each.end;
        return is_inside || begin < end || edges == at_field::goes_inside;
    };
    const auto taking = std::find_if(in.fields.begin(), in.fields.end(), takes);
    replace_text(in, begin, end, by, static_cast<std::size_t>(taking - in.fields.begin()));
}

void set_data(paragraph& in, std::size_t field, std::u16string_view data) {
    const auto [begin, end, name, format] = in.fields[field];
    // All of the new data gets the one format kept in the field. `data` is copied before the
    // change, so it may be a view of this paragraph's text.
    replace_text(in, begin, end, plain_paragraph(std::u16string(data), format), field);
}

std::size_t moved_unit(const paragraph& from, const paragraph& to, std::size_t unit) {
    std::size_t before = 0, after = 0;  // end of the last field before `unit`, in both versions
    for (std::size_t number = 0; number < from.fields.size(); ++number) {
        const field &old = from.fields[number], &now = to.fields[number];
        // Both versions must have the same number of fields. The beginning of a field with text
        // counts as before it. If [4, 10) becomes [4, 6), unit 8 is held at the new end, 6, and
        // unit 12 becomes 6 + (12 - 10) = 8.
        if (unit < old.begin || (unit == old.begin && old.begin < old.end)) break;
        if (unit < old.end) return now.begin + std::min(unit - old.begin, now.end - now.begin);
        before = old.end;
        after = now.end;
    }
    return after + (unit - before);
}

void add_field(paragraph& in, std::size_t begin, std::size_t end, std::u16string_view name) {
    const text_format format = begin < end ? format_of(in, begin) : format_for_typing(in, begin);
    in.fields.push_back({begin, end, std::u16string(name), without_inset(format)});
    sort(in.fields);
}

void change_formats(paragraph& in, std::size_t begin, std::size_t end, const text_change& change) {
    if (begin == end && !in.text.empty()) return;
    // Empty fields have no letters to take a format from, so theirs is changed directly, even at
    // the ends of the range.
    for (field& each : in.fields)
        if (each.begin == each.end && begin <= each.begin && each.end <= end) change(each.format);
    if (in.text.empty()) return change(in.runs.front().format);
    std::vector<run> runs;
    add_runs(runs, in, 0, begin, 0);
    for_runs(in, begin, end, [&](text_format format, std::u16string_view text) {
        change(format);
        // `for_runs` has its own copy of `begin`, so this one can move on as the end of each
        // changed run.
        add_run(runs, begin += text.size(), format);
    });
    add_runs(runs, in, end, in.text.size(), end);
    in.runs = std::move(runs);
    note_formats(in);
}

paragraph part(const paragraph& of, std::size_t begin, std::size_t end) {
    paragraph made;
    made.text = of.text.substr(begin, end - begin);
    made.format = of.format;
    made.row = of.row;
    made.cell = of.cell;
    made.runs.clear();
    add_runs(made.runs, of, begin, end, 0);
    if (made.runs.empty()) made.runs.push_back({0, format_for_typing(of, begin)});
    for (const field& each : of.fields) {
        // A field that the range cuts is left out, and its letters are copied without it.
        if (each.begin < begin || each.end > end) continue;
        made.fields.push_back(each);
        made.fields.back().begin -= begin, made.fields.back().end -= begin;
    }
    return made;
}

}  // namespace rich_text
