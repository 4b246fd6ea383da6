#include "column.h"

#include <bit>
#include <cmath>
#include <limits>

namespace gridlet {

using shr::db::type;

namespace {

// Clears the fields of a moment that the type does not use.
shr_datetime used_part(shr_datetime moment, type of) {
    if (of == type::date) return {0, moment.year, moment.month, moment.day};
    if (of == type::time) moment.year = moment.month = moment.day = 0;
    return moment;
}

// The scale stands in the lowest 4 bits.
bool pack(const shr_dec& number, std::int64_t& packed) {
    constexpr std::int64_t most = std::int64_t{1} << 59;
    shr::small_decimal::parts parts;
    if (!shr::small_decimal::take_apart(number, parts) || parts.digits >= most || parts.digits <= -most)
        return false;
    packed = parts.digits * 16 + parts.scale;
    return true;
}

// The smallest and the largest whole number of a type.
std::pair<std::int64_t, std::int64_t> range_of(type of) {
    switch (of) {
        case type::boolean: return {0, 1};
        case type::byte: return {0, 0xFF};
        case type::int16: return {INT16_MIN, INT16_MAX};
        case type::uint16: return {0, UINT16_MAX};
        case type::int32: return {INT32_MIN, INT32_MAX};
        case type::uint32: return {0, UINT32_MAX};
        default: return {INT64_MIN, INT64_MAX};
    }
}

// Fractions are dropped.
bool to_whole(const value& given, std::int64_t& whole) {
    if (is_whole(given.type)) {
        whole = given.integer;
        return true;
    }
    if (given.type == type::decimal) {
        shr_dec cut, back;
        shr_dec_truncate(&cut, &given.decimal, 0);
        whole = shr_dec_to_longlong(&cut);
        shr_dec_from_longlong(&back, whole);
        return shr_dec_compare(&cut, &back) == 0;
    }
    constexpr double limit = 9223372036854775808.0;
    if (!(given.number >= -limit && given.number < limit)) return false;
    whole = static_cast<std::int64_t>(given.number);
    return true;
}

bool to_decimal(const value& given, shr_dec& number) {
    if (given.type == type::real) return shr_dec_from_real(&number, static_cast<float>(given.number));
    if (given.type == type::double_) return shr_dec_from_double(&number, given.number);
    shr_dec_from_longlong(&number, given.integer);
    return true;
}

bool convert_number(value& given, type to) {
    if (is_whole(to)) {
        std::int64_t whole;
        const auto [lowest, highest] = range_of(to);
        if (!to_whole(given, whole) || whole < lowest || whole > highest) return false;
        given.integer = whole;
    } else if (to == type::decimal) {
        shr_dec number;
        if (!to_decimal(given, number)) return false;
        given.decimal = number;
    } else {
        double number = given.number;
        if (is_whole(given.type)) number = static_cast<double>(given.integer);
        if (given.type == type::decimal) number = shr_dec_to_double(&given.decimal);
        if (to == type::real && std::isfinite(number) && std::abs(number) > std::numeric_limits<float>::max())
            return false;
        given.number = number;
    }
    given.type = to;
    return true;
}

}  // namespace

// The highest bits are the year, the lowest the microseconds.
std::int64_t pack_moment(const shr_datetime& moment) {
    std::int64_t packed = moment.year + 1900;
    packed = packed << 4 | (moment.month & 15);
    packed = packed << 5 | (moment.day & 31);
    packed = packed << 5 | (moment.hour & 31);
    packed = packed << 6 | (moment.minute & 63);
    packed = packed << 6 | (moment.second & 63);
    return packed << 20 | (moment.microsecond & 0xFFFFF);
}
shr_datetime unpack_moment(std::int64_t packed) {
    auto take = [&](int bits) {
        const std::int64_t part = packed & ((1 << bits) - 1);
        packed >>= bits;
        return part;
    };
    shr_datetime moment{};
    moment.microsecond = static_cast<std::uint32_t>(take(20));
    moment.second = static_cast<std::uint8_t>(take(6));
    moment.minute = static_cast<std::uint8_t>(take(6));
    moment.hour = static_cast<std::uint8_t>(take(5));
    moment.day = static_cast<std::uint8_t>(take(5));
    moment.month = static_cast<std::uint8_t>(take(4));
    moment.year = static_cast<std::int16_t>(packed - 1900);
    return moment;
}

bool convert(value& given, type to) {
    if (given.type == to) return true;
    if (given.is_null) {
        given = {to, true};
        return true;
    }
    if (is_number(given.type) && is_number(to)) return convert_number(given, to);
    const bool is_part = given.type == type::datetime && to >= type::date;
    if (!is_part && (given.type != type::date || to != type::datetime)) return false;
    given.moment = used_part(given.moment, is_part ? to : type::date);
    given.type = to;
    return true;
}

bool convert_exactly(value& given, type to) {
    if (given.type == to) return true;
    const value before = given;
    if (!convert(given, to)) return false;
    if (before.is_null || is_whole(before.type) || before.type == type::date) return true;
    value back = given;
    if (!is_whole(to)) return before.type != type::datetime;
    if (!convert(back, before.type)) return false;
    return before.type == type::decimal ? shr_dec_compare(&back.decimal, &before.decimal) == 0
                                        : back.number == before.number;
}

column::column(const column_type& type) : type_(type) {
    const bool is_narrow = type.type == type::text || type.type == type::real ||
                           (is_whole(type.type) && type.type != type::int64);
    if (!is_narrow) cells_ = numbers<std::int64_t>();
}

void column::resize(std::size_t rows) {
    for (std::size_t each = rows; each < size(); ++each) set_null(static_cast<row>(each));
    std::visit([&](auto& cells) { cells.resize(rows); }, cells_);
    nulls_.resize(rows, true);
    for (column& each : whole_) each.resize(rows);
}

value column::get(row at) const {
    value given{type_.type, nulls_[at]};
    if (given.is_null) return given;
    if (const auto* wide = std::get_if<numbers<shr_dec>>(&cells_)) {
        given.decimal = (*wide)[at];
        return given;
    }
    if (const auto* narrow = std::get_if<numbers<std::uint32_t>>(&cells_)) {
        const std::uint32_t cell = (*narrow)[at];
        if (type_.type == type::text)
            given.text = texts_[cell];
        else if (type_.type == type::real)
            given.number = std::bit_cast<float>(cell);
        else
            given.integer = type_.type == type::int32 ? static_cast<std::int32_t>(cell) : std::int64_t{cell};
        return given;
    }
    const std::int64_t cell = cells<std::int64_t>()[at];
    switch (type_.type) {
        case type::decimal: given.decimal = unpack_decimal(cell); break;
        case type::double_: given.number = std::bit_cast<double>(cell); break;
        case type::int64: given.integer = cell; break;
        default: given.moment = unpack_moment(cell);
    }
    return given;
}

value column::get_whole(row at) const {
    return whole_.empty() || whole_[0].is_null(at) ? get(at) : whole_[0].get(at);
}

bool column::is_same(row a, row b) const {
    if (nulls_[a] || nulls_[b]) return nulls_[a] == nulls_[b];
    if (const auto* narrow = std::get_if<numbers<std::uint32_t>>(&cells_))
        return (*narrow)[a] == (*narrow)[b];
    if (type_.type != type::decimal) return cells<std::int64_t>()[a] == cells<std::int64_t>()[b];
    const shr_dec left = get(a).decimal, right = get(b).decimal;
    return shr_dec_compare(&left, &right) == 0;
}

void column::mark_changes(std::span<const row> rows, std::span<std::uint8_t> changes) const {
    if (rows.empty()) return;
    const auto mark = [&](const auto& cells) {
        bool was_null = nulls_[rows[0]];
        auto before = cells[rows[0]];
        for (std::size_t i = 1; i < rows.size(); ++i) {
            fetch_ahead(cells, rows, i);
            const bool is_null = nulls_[rows[i]];
            const auto cell = cells[rows[i]];
            changes[i] |= is_null != was_null || (!is_null && cell != before);
            was_null = is_null;
            before = cell;
        }
    };
    const bool has_one_form = type_.type != type::decimal || type_.detail >= 0;
    if (const auto* narrow = std::get_if<numbers<std::uint32_t>>(&cells_)) return mark(*narrow);
    if (const auto* cells = std::get_if<numbers<std::int64_t>>(&cells_); cells && has_one_form)
        return mark(*cells);
    for (std::size_t i = 1; i < rows.size(); ++i) changes[i] |= !is_same(rows[i - 1], rows[i]);
}

bool column::fill(row at, const value& given) {
    if (!set(at, given)) return false;
    if (type_.type != type::decimal || type_.detail < 0 || given.is_null) return true;
    shr::small_decimal::parts parts;
    if (given.type == type::decimal && shr::small_decimal::take_apart(given.decimal, parts) &&
        parts.scale <= static_cast<unsigned>(type_.detail))
        return true;
    value whole = given;
    const shr_dec kept = get(at).decimal;
    if (!convert(whole, type::decimal) || shr_dec_compare(&whole.decimal, &kept) == 0) return true;
    if (whole_.empty()) whole_.emplace_back(column_type{type::decimal}).resize(size());
    return whole_[0].set(at, whole);
}

bool column::set(row at, const value& given) {
    value converted = given;
    if (!convert_exactly(converted, type_.type)) return false;
    if (type_.type == type::decimal && type_.detail >= 0 && !converted.is_null)
        shr_dec_round(&converted.decimal, &converted.decimal, type_.detail);
    for (column& each : whole_) each.set_null(at);
    if (converted.is_null) {
        set_null(at);
        return true;
    }
    if (type_.type == type::text) {
        set_text(at, texts_.use(converted.text));  // use() first: the text may be the cell's own
    } else if (type_.type == type::decimal) {
        set_decimal(at, converted.decimal);
    } else if (auto* narrow = std::get_if<numbers<std::uint32_t>>(&cells_)) {
        (*narrow)[at] = type_.type == type::real
                            ? std::bit_cast<std::uint32_t>(static_cast<float>(converted.number + 0.0))
                            : static_cast<std::uint32_t>(converted.integer);
    } else {
        std::int64_t cell = converted.integer;
        if (type_.type == type::double_)
            cell = std::bit_cast<std::int64_t>(converted.number + 0.0);  // -0 is 0
        if (type_.type >= type::date) cell = pack_moment(used_part(converted.moment, type_.type));
        std::get<numbers<std::int64_t>>(cells_)[at] = cell;
    }
    nulls_[at] = false;
    return true;
}

void column::set_decimal(row at, const shr_dec& number) {
    if (auto* narrow = std::get_if<numbers<std::int64_t>>(&cells_)) {
        if (pack(number, (*narrow)[at])) return;
        numbers<shr_dec> wide(narrow->size());
        std::ranges::transform(*narrow, wide.begin(), unpack_decimal);
        cells_ = std::move(wide);
    }
    std::get<numbers<shr_dec>>(cells_)[at] = number;
}

// Only an item that wasn't null has a text to release.
void column::set_text(row at, texts::number text) {
    texts::number& cell = std::get<numbers<texts::number>>(cells_)[at];
    if (!nulls_[at]) texts_.release(cell);
    cell = text;
    nulls_[at] = false;
}

void column::drop_unused_texts() {
    if (!texts_.is_wasteful()) return;
    const std::vector<texts::number> made = texts_.renumber();
    for (texts::number& cell : std::get<numbers<texts::number>>(cells_)) cell = made[cell];
}

void column::set_null(row at) {
    if (nulls_[at]) return;
    for (column& each : whole_) each.set_null(at);
    if (type_.type == type::text) {
        texts::number& cell = std::get<numbers<texts::number>>(cells_)[at];
        texts_.release(cell);
        cell = 0;
    }
    nulls_[at] = true;
}

void column::copy(row from, row to) {
    if (nulls_[from]) return set_null(to);
    if (type_.type == type::text) {
        const texts::number text = cells<texts::number>()[from];
        texts_.use_again(text);
        return set_text(to, text);
    }
    std::visit([&](auto& cells) { cells[to] = cells[from]; }, cells_);
    nulls_[to] = false;
    for (column& each : whole_) each.copy(from, to);
}

}  // namespace gridlet
