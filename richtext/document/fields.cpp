/*
 * Finds, fills, inserts and removes the fields of paragraphs in the bands of a document.
 * Paragraphs are shared and never change, so each change is made in a copy that then takes the old
 * one's place in the story. Filling asks a data source about one field after another and puts the
 * paragraphs of a table row back together. A `found_field` holds mere indices, which are not
 * checked here, so it must come from the present state of the contents.
 */
#include "fields.h"

#include <algorithm>
#include <utility>

#include "shr/text.h"

namespace rich_text {

namespace {

// An empty name fits every field, so `locate` can search without one.
bool fits(const field& each, std::u16string_view name) {
    return name.empty() || is_same_name(each.name, name);
}

// Returns null when no field changes.
paragraph_pointer with_data(const paragraph& of, const data_source& data, std::size_t& count) {
    std::shared_ptr<paragraph> changed;
    for (std::size_t number = 0; number < of.fields.size(); ++number) {
        const field& each = of.fields[number];
        const std::u16string_view now =
            std::u16string_view(of.text).substr(each.begin, each.end - each.begin);
        const std::u16string* const given = data(each.name, now);
        if (!given) continue;
        // The copy is made only at the first new data. `of` stays as it was, so its positions and
        // `now` remain right while fields in the copy grow or shrink; the index serves both, since
        // `set_data` neither removes nor reorders fields.
        if (!changed) changed = std::make_shared<paragraph>(of);
        set_data(*changed, number, *given);
        ++count;
    }
    return changed;
}

// Replaces all paragraphs of a table row at once, since each change lays out the whole row.
template <class Replace>
std::size_t change_data(const contents& in, const data_source& data, std::span<const band> bands,
                        Replace replace) {
    std::size_t count = 0;
    for (const band which : bands) {
        const story& text = in.of(which);
        for (std::size_t first = 0, next = 0; first < text.size(); first = next) {
            next = first + 1;
            const paragraph_pointer changed = with_data(*text[first], data, count);
            if (!changed) continue;
            story made{changed};
            // Gathers the rest of the row, told from the next row by the address of its object.
            // Unchanged paragraphs go in as they are, so `made` is as long as the part it
            // replaces, and `next` stays right afterwards.
            for (; text[first]->row && next < text.size() && text[next]->row == text[first]->row; ++next) {
                made.push_back(with_data(*text[next], data, count));
                if (!made.back()) made.back() = text[next];
            }
            replace(which, first, made);
        }
    }
    return count;
}

}  // namespace

bool is_same_name(std::u16string_view a, std::u16string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char16_t one, char16_t other) {
        return shr_fold_case(one) == shr_fold_case(other);
    });
}

const field& field_of(const contents& in, const found_field& which) {
    return in.of(which.in)[which.paragraph]->fields[which.number];
}

range range_of(const contents& in, const found_field& which) {
    const field& found = field_of(in, which);
    return {{which.paragraph, found.begin}, {which.paragraph, found.end}};
}

std::u16string data_of(const contents& in, const found_field& which) {
    const field& found = field_of(in, which);
    std::u16string data = in.of(which.in)[which.paragraph]->text.substr(found.begin, found.end - found.begin);
    std::replace(data.begin(), data.end(), line_end, u'\n');
    return data;
}

std::optional<found_field> field_at(const contents& in, band which, place where) {
    const paragraph& around = *in.of(which)[where.paragraph];
    const field* found = field_at(around, where.unit);
    if (!found) return {};
    return found_field{which, where.paragraph, static_cast<std::size_t>(found - around.fields.data())};
}

std::optional<found_field> locate(const contents& in, band which, location where, place from,
                                  std::u16string_view name) {
    const bool is_forward = where == location::first || where == location::next;
    const story& searched = in.of(which);
    const place start = where == location::first  ? place{}
                        : where == location::last ? end_of(searched)
                                                  : nearest(searched, from);
    // Both comparisons are strict, so a search from the beginning of a field moves on to another
    // one. With a field [2, 5), `next` passes it from unit 2, and `previous` finds it from unit 6
    // but not from 5.
    const auto is_beyond = [&](const found_field& each) {
        const range its = range_of(in, each);
        if (where == location::next) return its.begin > start;
        return where != location::previous || its.end < start;
    };
    // Going back from paragraph 0 wraps the unsigned index to its largest value, which ends the
    // loop too.
    for (std::size_t paragraph = start.paragraph; paragraph < searched.size();
         paragraph += is_forward ? 1 : -1) {
        const std::size_t count = searched[paragraph]->fields.size();
        for (std::size_t step = 0; step < count; ++step) {
            const found_field each{which, paragraph, is_forward ? step : count - 1 - step};
            if (fits(field_of(in, each), name) && is_beyond(each)) return each;
        }
    }
    return {};
}

std::optional<found_field> find_field(const contents& in, std::u16string_view name) {
    for (const band each : all_bands)
        if (const auto found = locate(in, each, location::first, {}, name)) return found;
    return {};
}

std::size_t change_data(document& of, const data_source& data, std::span<const band> bands) {
    const document::step whole(of);
    return change_data(of.all(), data, bands, [&](band in, std::size_t first, const story& made) {
        of.replace(in, first, first + made.size(), made);
    });
}

std::size_t change_data(contents& of, const data_source& data, std::span<const band> bands) {
    return change_data(std::as_const(of), data, bands, [&](band in, std::size_t first, const story& made) {
        // Only pointers are overwritten, so another holder of the old paragraphs does not see the
        // new data.
        std::ranges::copy(made, of.of(in).begin() + first);
    });
}

bool insert_field(document& of, band in, range where, std::u16string_view name) {
    if (where.begin.paragraph != where.end.paragraph || name.empty()) return false;
    const std::size_t begin = where.begin.unit, end = where.end.unit;
    auto changed = std::make_shared<paragraph>(*of.of(in)[where.begin.paragraph]);
    // Fields may touch but not overlap: beside a field [3, 7), the range [7, 9) is accepted and
    // [6, 9) refused. An empty range is refused at unit 5, but not at 3.
    const bool has_other =
        std::any_of(changed->fields.begin(), changed->fields.end(),
                    [&](const field& each) { return each.begin < end && begin < each.end; });
    if (has_other) return false;
    add_field(*changed, begin, end, name);
    of.replace(in, where.begin.paragraph, changed);
    return true;
}

void remove_field(document& of, const found_field& which) {
    auto changed = std::make_shared<paragraph>(*of.of(which.in)[which.paragraph]);
    // The text goes first, while the field still tells its range; the index stays valid for the
    // removal after it.
    set_data(*changed, which.number, {});
    changed->fields.erase(changed->fields.begin() + which.number);
    of.replace(which.in, which.paragraph, changed);
}

}  // namespace rich_text
