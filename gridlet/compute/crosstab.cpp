#include "crosstab.h"

#include "gridlet/definition/shown.h"
#include "shr/textview.h"
#include "win/allowance.h"

namespace gridlet {

namespace {

class crosstab_maker {
  public:
    crosstab_maker(crosstab_source& from, host* session, bool only_computing, const shr::country& seen_in)
        : from_(from),
          session_(session),
          only_computing_(only_computing),
          seen_in_(seen_in),
          by_(from.of, from.rows, session, only_computing) {
        quillon::report mistakes;
        const scope names{from.of, session, only_computing};
        const std::u16string& text = from.of.crosstab->expression;
        const auto steps = analyser(names, mistakes).analyse(text, 1);
        if (!steps) return;
        // Cells have the format of the first column that the expression names.
        for (const step& each : steps->steps)
            if (each.run == steps::read_column && !summed_) summed_ = *columns_of(from.of)[each.source];
        element cell{kinds::computed, u"", {steps->type()}};
        const bool sums = is_number(steps->type()) && reads_row(*steps->result);
        cell.set[property::value] = sums ? u"sum(" + text + u")" : text;
        cell_ = from.of.elements.size();
        from.of.elements.push_back(std::move(cell));
        by_.forget();
    }
    ~crosstab_maker() {
        if (cell_) from_.of.elements.resize(cell_);
        from_.of.groups.clear();
    }

    bool make(crosstab_source& made) {
        const crosstab& wanted = *from_.of.crosstab;
        const element *row = from_.of.find(wanted.row), *column = from_.of.find(wanted.column);
        if (!cell_ || !row || !column || !by_.filter()) return false;
        const std::size_t row_place = place_of(*row), column_place = place_of(*column);

        made.of.whole = from_.of.whole;
        for (const property each : {property::sort, property::filter}) made.of.whole.set.erase(each);
        made.of.elements = {column_for(*row, row->name, by_.type_of(row_place))};
        if (!group_by({wanted.column})) return false;
        std::map<std::u16string, std::size_t> columns;
        for (const std::uint32_t start : starts(1)) {
            const value item = item_at(column_place, start);
            columns.emplace(key_of(item), made.of.elements.size());
            made.of.elements.push_back(value_column(*column, item, made.of));
            // Texts look the same in every country, and `item` doesn't own its text.
            if (!item.is_null && item.type != type::text && item.type != type::blob)
                made.headings.emplace(made.of.elements.back().name, item);
        }

        if (!group_by({wanted.row, wanted.column})) return false;
        // The values of both columns may differ in each row, so the number of cells can be the square of the
        // number of rows.
        constexpr std::int64_t cell_size = 16;
        const auto cells = static_cast<std::int64_t>(starts(1).size() * made.of.elements.size());
        const win::opened_allowance opened(from_.rows.count(buffer::main));
        if (!win::allow_memory(cells * cell_size)) return false;
        made.rows = gridlet::rows(types_of(made.of));
        take_bands(made.of);
        return fill(made.rows, row_place, column_place, columns);
    }

  private:
    static bool reads_row(const step& of) {
        return of.run == steps::read_column || of.run == steps::row_number ||
               (!of.is_summary &&
                std::ranges::any_of(of.operands, [](const step* each) { return reads_row(*each); }));
    }

    std::size_t place_of(const element& of) const {
        return static_cast<std::size_t>(&of - from_.of.elements.data());
    }

    bool group_by(std::vector<std::u16string> groups) {
        from_.of.groups = std::move(groups);
        by_.forget();
        return by_.sort();
    }
    std::vector<std::uint32_t> starts(std::int32_t level) {
        const auto found = by_.groups()->starts(level);
        return {found.begin(), found.end()};
    }

    value item_at(std::size_t element, std::size_t place) {
        if (from_.of.elements[element].kind == kinds::computed)
            return by_.compute(element, buffer::main, place);
        const auto columns = columns_of(from_.of);
        const auto column = std::ranges::find(columns, &from_.of.elements[element]) - columns.begin();
        return from_.rows.get(from_.rows.at(buffer::main, place), static_cast<std::size_t>(column));
    }

    // Null differs from an empty text here.
    static std::u16string key_of(const value& item) {
        return item.is_null ? u"" : u"=" + comparable_text(item);
    }

    // Takes over the bands around the rows, such as titles and graphs, without fields that name columns which
    // the crosstab doesn't have. Graphs lose their expressions: they are drawn from the crosstab's rows.
    void take_bands(definition& made) const {
        for (const band& each : from_.of.bands) {
            if (!each.group.empty() || each.kind == u"detail") continue;
            band taken{each.kind, {}, each.height, each.background};
            for (const std::size_t place : each.shown) {
                element shown = from_.of.elements[place];
                if (shown.kind & (kinds::column | kinds::document)) continue;
                if (shown.kind == kinds::computed && !can_compute(shown, made)) continue;
                for (const property one : {property::category, property::series, property::amount})
                    shown.set.erase(one);
                while (!shown.name.empty() && made.find(shown.name)) shown.name += u'_';
                taken.shown.push_back(made.elements.size());
                made.elements.push_back(std::move(shown));
            }
            made.bands.push_back(std::move(taken));
        }
        if (!made.bands.empty()) made.whole.set[property::style] = u"crosstab";
    }

    bool can_compute(const element& field, const definition& in) const {
        quillon::report mistakes;
        return analyser({in, session_, only_computing_}, mistakes).analyse(field[property::value], 1) !=
               nullptr;
    }

    static element column_for(const element& like, std::u16string name, type type) {
        element made{kinds::column, std::move(name), {type, like.type.detail}};
        for (const property each : {property::label, property::format, property::values, property::font,
                                    property::size, property::align, property::color})
            if (const auto found = like.set.find(each); found != like.set.end()) made.set.insert(*found);
        return made;
    }

    // Makes the column of a value, named "state_paid" for scripts in every country, with the heading "paid".
    element value_column(const element& of, const value& item, const definition& others) const {
        const std::u16string shown = shown_text(of, item, seen_in_);
        std::u16string name = of.name + u"_";
        for (const char16_t each : shown_text(of, item, shr::plain_country))
            name += quillon::is_name(std::u16string{u'a', each}) ? each : u'_';
        for (int i = 2; others.find(name); ++i) name += shr::digits(i);
        element made = column_for(summed_ ? *summed_ : of, name, from_.of.elements[cell_].type.type);
        made.set.erase(property::values);
        made.set[property::label] = shown.empty() ? u"-" : shown;
        return made;
    }

    // Computes each cell with only its rows in the main buffer, since summaries add up the whole buffer.
    bool fill(rows& made, std::size_t row_place, std::size_t column_place,
              const std::map<std::u16string, std::size_t>& columns) {
        const scratch<rows::row> all = from_.rows.copy(buffer::main);
        std::vector<std::uint32_t> row_starts = starts(1), cells = starts(2);
        cells.push_back(static_cast<std::uint32_t>(all.size()));
        from_.of.groups.clear();
        by_.forget();
        auto next_row = row_starts.begin();
        rows::row row = rows::none;
        bool is_sound = true;
        for (std::size_t i = 0; i + 1 < cells.size(); ++i) {
            from_.rows.arrange(buffer::main, std::span(all).subspan(cells[i], cells[i + 1] - cells[i]));
            if (next_row != row_starts.end() && *next_row == cells[i]) {
                ++next_row;
                row = made.insert(buffer::main, made.count(buffer::main), status::unchanged);
                is_sound = made.fill(row, 0, item_at(row_place, 0)) && is_sound;
            }
            // There is no column when a function in the expression returns another value than before.
            const auto column = columns.find(key_of(item_at(column_place, 0)));
            is_sound = column != columns.end() &&
                       made.fill(row, column->second, by_.compute(cell_, buffer::main, 0)) && is_sound;
        }
        from_.rows.arrange(buffer::main, all);
        return is_sound;
    }

    crosstab_source& from_;
    host* const session_;
    const bool only_computing_;
    const shr::country& seen_in_;
    calculator by_;
    std::optional<element> summed_;
    // Index of the cells' expression, which stays in the definition until the destructor.
    std::size_t cell_ = 0;
};

}  // namespace

bool make_crosstab(crosstab_source& from, host* session, bool only_computing, const shr::country& seen_in,
                   crosstab_source& made) {
    return from.of.crosstab && crosstab_maker(from, session, only_computing, seen_in).make(made);
}

void change_headings(const crosstab_source& from, definition& shown, const shr::country& before,
                     const shr::country& seen_in) {
    const element* const column = from.of.crosstab ? from.of.find(from.of.crosstab->column) : nullptr;
    if (!column) return;
    for (const auto& [name, item] : from.headings)
        if (element* const headed = shown.find(name);
            headed && (*headed)[property::label] == shown_text(*column, item, before))
            headed->set[property::label] = shown_text(*column, item, seen_in);
}

}  // namespace gridlet
