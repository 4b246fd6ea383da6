// Sorts rows by the columns of the groups, then by the `sort` property of the definition.
#include "calculator.h"
#include "compiler/syntax/parser.h"
#include "shr/textview.h"
#include "sort.h"
#include "win/allowance.h"

namespace gridlet {

namespace {

void skip_blanks(std::u16string_view text, std::uint32_t& place) {
    while (place < text.size() && shr::is_blank(text[place])) ++place;
}

// Skips blanks, and the word if it comes next; returns whether it does.
bool take_word(std::u16string_view text, std::uint32_t& place, std::u16string_view word) {
    skip_blanks(text, place);
    const std::u16string_view next = text.substr(place, word.size());
    const std::size_t end = place + word.size();
    if (!same_name(next, word) || (end < text.size() && quillon::continues_name(text[end]))) return false;
    place = static_cast<std::uint32_t>(end);
    return true;
}

}  // namespace

// Reads the order: EXPRESSION [asc | desc], ...
bool calculator::read_sort(std::u16string_view fields, std::vector<sort_field>& read) const {
    quillon::report mistakes;
    quillon::name_table words;
    quillon::arena memory;
    std::uint32_t place = 0, line = 1;
    skip_blanks(fields, place);
    if (place == fields.size()) return true;
    do {
        skip_blanks(fields, place);
        const std::uint32_t start = place;
        quillon::parser(fields, 1, words, memory, mistakes).parse_part(place, line);
        if (!mistakes.is_empty() || place <= start) return false;
        sort_field made{std::u16string(fields.substr(start, place - start))};
        made.steps = analyser(names(), mistakes).analyse(made.text, 1);
        if (!made.steps) return false;
        made.is_descending = take_word(fields, place, u"desc");
        if (!made.is_descending) (void)take_word(fields, place, u"asc");
        read.push_back(std::move(made));
        skip_blanks(fields, place);
    } while (place < fields.size() && fields[place++] == u',');
    return place == fields.size() && fields.back() != u',';
}

bool calculator::set_sort(std::u16string_view fields) {
    std::vector<sort_field> read;
    if (!read_sort(fields, read)) return false;
    if (read.empty())
        definition_.whole.set.erase(property::sort);
    else
        definition_.whole.set[property::sort] = fields;
    return true;
}

// Returns false when a script that an expression calls has failed.
bool calculator::sort_by(std::span<const sort_field> fields) {
    const std::span<const rows::row> list = rows_.list(buffer::main);
    std::vector<std::unique_ptr<computed_column>> columns;
    std::vector<sort_key> keys;
    for (const sort_field& each : fields) {
        columns.push_back(std::make_unique<computed_column>(*each.steps, sees(), list));
        if (columns.back()->has_failed()) return false;
        keys.push_back({&columns.back()->get(), each.is_descending});
    }
    gridlet::sort(rows_.all(buffer::main), keys);
    return true;
}

bool calculator::sort() {
    std::vector<sort_field> given, all;
    if (!read_sort(definition_.whole[property::sort], given)) return false;
    for (const std::u16string& group : definition_.groups) {
        const auto found =
            std::ranges::find_if(given, [&](const auto& each) { return same_name(each.text, group); });
        if (!read_sort(group, all)) return false;
        all.back().is_descending = found != given.end() && found->is_descending;
    }
    const std::size_t groups = all.size();
    std::ranges::move(given, std::back_inserter(all));
    // An order within groups may use their sums, so the groups must be complete first.
    const bool has_computed = std::ranges::any_of(
        all, [](const sort_field& each) { return each.steps->result->run != steps::read_column; });
    if (groups && has_computed && !sort_by(std::span(all).first(groups))) return false;
    return all.empty() || sort_by(all);
}

void check_expressions(const definition& given, host* session, quillon::report& mistakes) {
    const win::opened_allowance opened(given.elements.size());
    const scope names{given, session};
    for (const element& each : given.elements) {
        const std::uint32_t line = std::max(each.line, 1u);
        if (each.kind & (kinds::column | kinds::computed) && each.set.contains(property::value))
            analyser(names, mistakes).analyse(each[property::value], line);
        if (each.set.contains(property::check))
            analyser(names, mistakes).analyse_condition(each[property::check], line);
        for (const property which : {property::category, property::series})
            if (each.set.contains(which)) analyser(names, mistakes).analyse(each[which], line);
        if (each.set.contains(property::amount))
            analyser(names, mistakes).analyse_amount(each[property::amount], line);
    }
    if (given.crosstab)
        for (const std::u16string* each :
             {&given.crosstab->row, &given.crosstab->column, &given.crosstab->expression})
            analyser(names, mistakes).analyse(*each, std::max(given.crosstab->line, 1u));
    if (given.whole.set.contains(property::filter))
        analyser({given, session, false, false}, mistakes)
            .analyse_condition(given.whole[property::filter], std::max(given.whole.line, 1u));
}

}  // namespace gridlet
