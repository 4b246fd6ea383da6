// Computes summaries of groups and of all rows: when they are first needed, and again after rows have
// changed.
#include "arithmetic.h"
#include "groups.h"

namespace gridlet {

namespace {

bool add_up(std::int64_t& total, std::int64_t each) { return add(total, total, each); }
bool add_up(double& total, double each) { return add(total, total, each); }
bool add_up(shr_dec& total, const shr_dec& each) { return add(total, total, each); }

value made_of(std::int64_t number) {
    value made{type::int64};
    made.integer = number;
    return made;
}
value made_of(double number) {
    value made{type::double_};
    made.number = number;
    return made;
}
value made_of(const shr_dec& number) {
    value made{type::decimal};
    made.decimal = number;
    return made;
}
value made_of(const std::u16string& text) {
    value made{type::text};
    made.text = text;
    return made;
}

// The summaries. `take` gets the items of a group that are not null, one after the other.
template <typename T>
struct sum {
    T total = {};
    std::int64_t count = 0;
    bool fits = true;

    void take(const T& each) { fits = (count++ ? add_up(total, each) : (total = each, true)) && fits; }
    value result() const { return count && fits ? made_of(total) : value{type::text, true}; }
};

template <typename T>
struct average : sum<T> {
    value result() const {
        if (!this->count || !this->fits) return {type::text, true};
        if constexpr (std::is_same_v<T, shr_dec>) {
            shr_dec count, part;
            shr_dec_from_longlong(&count, this->count);
            divide(part, this->total, count);
            return made_of(part);
        } else {
            return made_of(static_cast<double>(this->total) / static_cast<double>(this->count));
        }
    }
};

template <typename T, int wanted>
struct extreme {
    using kept = std::conditional_t<std::is_same_v<T, std::u16string_view>, std::u16string, T>;
    kept best = {};
    bool is_there = false;

    void take(const T& each) {
        if (is_there && order_of(each, T(best)) != wanted) return;
        best = kept(each);
        is_there = true;
    }
    value result() const { return is_there ? made_of(best) : value{type::text, true}; }
};
template <typename T>
using lowest = extreme<T, -1>;
template <typename T>
using highest = extreme<T, 1>;

template <typename T>
struct number_of {
    std::int64_t count = 0;

    void take(const T&) { ++count; }
    value result() const { return made_of(count); }
};

// Converts a result to the type of the summary. Dates and times come as packed numbers.
value fitting(value total, type to) {
    if (to >= type::date && !total.is_null) total.moment = unpack_moment(total.integer);
    if (to >= type::date) total.type = to;
    return convert(total, to) ? total : value{to, true};
}

// Sums decimals whose column has a fixed number of decimal places, as whole numbers. Returns false for other
// steps, and when a sum doesn't fit.
bool sum_digits(const step& summed, const rows& of, std::span<const rows::row> list,
                std::span<const std::uint32_t> starts, column& totals) {
    if (summed.run != steps::read_column) return false;
    const column& from = of.columns()[summed.source];
    if (from.type().type != type::decimal || from.type().detail < 0 || from.is_wide()) return false;
    const auto cells = from.cells<std::int64_t>();
    std::size_t first = 0;
    for (column::row group = 0; group < totals.size(); ++group) {
        const std::size_t end = group + 1 < starts.size() ? starts[group + 1] : list.size();
        __int128 total = 0;
        value sum{type::decimal, true};
        for (; first < end; ++first) {
            fetch_ahead(cells, list, first);
            if (from.is_null(list[first])) continue;
            sum.is_null = false;
            total += cells[list[first]] >> 4;
        }
        if (total != static_cast<std::int64_t>(total)) return false;
        shr::small_decimal::put_together(sum.decimal, static_cast<std::int64_t>(total),
                                         static_cast<unsigned>(from.type().detail));
        (void)totals.set(group, sum);
    }
    return true;
}

template <typename T, template <typename> typename Summary>
void total_up(const step& own, frame& at, column& totals) {
    surroundings sees = at.sees();
    sees.typed = nullptr;
    std::span<const rows::row> list = sees.rows.list(buffer::main);
    scratch<rows::row> both;
    if (sees.sees_filtered) {
        const std::span<const rows::row> more = sees.rows.list(buffer::filtered);
        both = sees.rows.copy(buffer::main);
        both.insert(both.end(), more.begin(), more.end());
        list = both;
    }
    const auto starts = own.level ? sees.groups->starts(own.level) : std::span<const std::uint32_t>();
    totals.resize(std::max<std::size_t>(starts.size(), 1));
    if constexpr (std::is_same_v<Summary<T>, sum<shr_dec>>)
        if (sum_digits(*own.operands[0], sees.rows, list, starts, totals)) return;
    frame inner(at.whole(), *own.operands[0], sees, list.size());
    Summary<T> summary;
    column::row group = 0;
    for (std::size_t first = 0; first < list.size(); first += frame::block) {
        const auto part = std::span(list).subspan(first, std::min(frame::block, list.size() - first));
        const items& taken = inner.compute(part, first);
        for (std::size_t i = 0; i < part.size(); ++i) {
            if (group + 1 < starts.size() && starts[group + 1] == first + i) {
                (void)totals.set(group++, fitting(summary.result(), own.type));  // the value fits the column
                summary = {};
            }
            if (!taken.nulls()[i]) summary.take(taken.cells<T>()[i]);
        }
    }
    (void)totals.set(group, fitting(summary.result(), own.type));
    if (inner.has_failed()) at.fail();
}

template <typename T, template <typename> typename Summary>
void read_totals(const step& own, frame& at, items& made) {
    const std::uint64_t version = at.sees().rows.version();
    if (!own.totals || own.version != version) {
        column totals({own.type});
        total_up<T, Summary>(own, at, totals);
        own.totals = std::move(totals);
        own.version = version;
    }
    std::vector<column::row> group_of(at.count(own));
    if (own.level && at.sees().at != buffer::main) {
        std::ranges::fill(group_of, rows::none);
    } else if (own.level) {
        const auto starts = at.sees().groups->starts(own.level);
        auto next = std::ranges::upper_bound(starts, at.first());
        for (std::size_t i = 0; i < group_of.size(); ++i) {
            if (next != starts.end() && *next == at.first() + i) ++next;
            group_of[i] = static_cast<column::row>(next - starts.begin()) - 1;
        }
    }
    made.load(*own.totals, group_of);
}

template <template <typename> typename Summary>
step::body for_numbers(type of) {
    if (of == type::decimal) return read_totals<shr_dec, Summary>;
    return is_whole(of) ? read_totals<std::int64_t, Summary> : read_totals<double, Summary>;
}
template <template <typename> typename Summary>
step::body for_all(type of) {
    if (of == type::text) return read_totals<std::u16string_view, Summary>;
    return is_number(of) ? for_numbers<Summary>(of) : read_totals<std::int64_t, Summary>;
}

}  // namespace

step::body steps::summarize(std::u16string_view name, type of) {
    if (name == u"sum") return is_number(of) ? for_numbers<sum>(of) : nullptr;
    if (name == u"average") return is_number(of) ? for_numbers<average>(of) : nullptr;
    if (name == u"lowest") return for_all<lowest>(of);
    if (name == u"highest") return for_all<highest>(of);
    return name == u"count" ? for_all<number_of>(of) : nullptr;
}

}  // namespace gridlet
