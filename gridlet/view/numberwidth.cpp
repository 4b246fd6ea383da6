#include "numberwidth.h"

#include "gridlet/definition/shown.h"

namespace gridlet {

namespace {

// Measures the width that a column's numbers need. The least or the greatest number of a block is the widest.
// Fractions without a format may have any length: those of the first block are all measured.
class widest_number {
  public:
    widest_number(const element& column, const draw::font& font, const shr::country& by)
        : format_(column, by), font_(font), has_format_(!column[property::format].empty()) {}

    void take(const items& given, std::size_t count) {
        if (given.of() == type::decimal)
            take_extremes(given, count, given.cells<shr_dec>(), [](const shr_dec& each) {
                shr::small_decimal::parts parts;
                // A decimal with more digits than 64 bits hold counts as the greatest.
                return shr::small_decimal::take_apart(each, parts) ? parts.digits : INT64_MAX;
            });
        else if (is_whole(given.of()))
            take_extremes(given, count, given.cells<std::int64_t>(), std::identity());
        else
            take_extremes(given, count, given.cells<double>(), std::identity());
        const bool has_any_length = given.of() == type::real || given.of() == type::double_;
        for (std::size_t i = 0; is_first_ && has_any_length && !has_format_ && i < count; ++i)
            measure(given.get(i));
        is_first_ = false;
    }
    std::int32_t width() const { return width_; }

  private:
    template <typename Cell, typename Size>
    void take_extremes(const items& given, std::size_t count, const Cell* cells, const Size& size_of) {
        std::size_t least = count, greatest = count;
        for (std::size_t i = 0; i < count; ++i) {
            if (given.nulls()[i]) continue;
            if (least == count || size_of(cells[i]) < size_of(cells[least])) least = i;
            if (greatest == count || size_of(cells[i]) > size_of(cells[greatest])) greatest = i;
        }
        if (least == count) return;
        measure(given.get(least));
        measure(given.get(greatest));
    }

    void measure(const value& item) { width_ = std::max(width_, font_.width(format_.text(item))); }

    item_format format_;
    const draw::font& font_;
    const bool has_format_;
    bool is_first_ = true;
    std::int32_t width_ = 0;
};

}  // namespace

std::int32_t width_of_numbers(contents& of, const element& column, const draw::font& font,
                              bool runs_scripts) {
    const column_place place{of.column_number(column.name)};
    if (!place.number || !is_number(of.type_of(place).value_or(type::text))) return 0;
    widest_number widest(column, font, of.country());
    const bool is_known = of.read_items(
        place, runs_scripts, [&](const items& given, std::size_t count) { widest.take(given, count); });
    return is_known ? widest.width() : 0;
}

}  // namespace gridlet
