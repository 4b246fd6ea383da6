#include "items.h"

#include <bit>

namespace gridlet {

items::items(type of, std::size_t room) : of_(of), nulls_(room) {
    if (of == type::text)
        cells_.emplace<std::vector<std::u16string_view>>(room);
    else if (of == type::decimal)
        cells_.emplace<std::vector<shr_dec>>(room);
    else if (of == type::real || of == type::double_)
        cells_.emplace<std::vector<double>>(room);
    else
        cells_.emplace<std::vector<std::int64_t>>(room);
}

value items::get(std::size_t place) const {
    value given{of_, nulls_[place] != 0};
    if (given.is_null) return given;
    if (of_ == type::text)
        given.text = cells<std::u16string_view>()[place];
    else if (of_ == type::decimal)
        given.decimal = cells<shr_dec>()[place];
    else if (of_ == type::real || of_ == type::double_)
        given.number = cells<double>()[place];
    else if (of_ >= type::date)
        given.moment = unpack_moment(cells<std::int64_t>()[place]);
    else
        given.integer = cells<std::int64_t>()[place];
    return given;
}

void items::set(std::size_t place, const value& given) {
    nulls_[place] = given.is_null;
    if (given.is_null) return;
    if (of_ == type::text)
        cells<std::u16string_view>()[place] = given.text;
    else if (of_ == type::decimal)
        cells<shr_dec>()[place] = given.decimal;
    else if (of_ == type::real || of_ == type::double_)
        cells<double>()[place] = given.number;
    else
        cells<std::int64_t>()[place] = of_ >= type::date ? pack_moment(given.moment) : given.integer;
}

namespace {

template <typename To, typename From, typename Turn>
void load_cells(To* to, std::span<const From> from, std::span<const column::row> rows, const Turn& turn) {
    for (std::size_t i = 0; i < rows.size(); ++i) {
        fetch_ahead(from, rows, i);
        if (rows[i] < from.size()) to[i] = turn(from[rows[i]]);
    }
}

}  // namespace

void items::load(const column& from, std::span<const column::row> rows) {
    for (std::size_t i = 0; i < rows.size(); ++i) nulls_[i] = rows[i] >= from.size() || from.is_null(rows[i]);
    auto load = [&]<typename From>(auto* to, From, const auto& turn) {
        load_cells(to, from.cells<From>(), rows, turn);
    };
    constexpr std::identity same;
    const texts& all = from.texts();
    switch (of_) {
        case type::text:
            return load(cells<std::u16string_view>(), texts::number(), [&](auto cell) { return all[cell]; });
        case type::decimal:
            if (from.is_wide()) return load(cells<shr_dec>(), shr_dec(), same);
            return load(cells<shr_dec>(), std::int64_t(), unpack_decimal);
        case type::double_:
            return load(cells<double>(), std::int64_t(),
                        [](auto cell) { return std::bit_cast<double>(cell); });
        case type::real:
            return load(cells<double>(), std::uint32_t(),
                        [](auto cell) { return double{std::bit_cast<float>(cell)}; });
        case type::boolean:
        case type::uint32: return load(cells<std::int64_t>(), std::uint32_t(), same);
        case type::int32:
            return load(cells<std::int64_t>(), std::uint32_t(),
                        [](auto cell) { return static_cast<std::int32_t>(cell); });
        default: return load(cells<std::int64_t>(), std::int64_t(), same);
    }
}

}  // namespace gridlet
