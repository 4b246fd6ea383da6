#include "state.h"

#include <cstring>
#include <unordered_map>

#include "gridlet/rows/itemtext.h"
#include "import.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

constexpr char mark[] = {'O', 'V', 'G', 'T', 1};
constexpr std::byte end{0xFF}, graphs_follow{0xFE};
enum item_flags : std::uint8_t { has_value = 1, is_marked = 2, has_retrieved = 4 };

class writer {
  public:
    writer(bool is_whole, std::u16string_view definition, std::u16string_view entry, const rows& from)
        : from_(from), numbers_(from.columns().size()), counts_(from.columns().size()) {
        put(mark);
        put(is_whole);
        put_text(definition);
        put_text(entry);
        put(static_cast<std::uint32_t>(from.columns().size()));
        for (const column& each : from.columns()) put(each.type().type);
    }

    void put_row(buffer in, rows::row row) {
        put(in);
        const row_record record = take_record(from_, row);
        put(record.status);
        for (std::size_t i = 0; i < record.items.size(); ++i) {
            const bool retrieves = record.marked[i] && !record.retrieved[i].is_null;
            put(static_cast<std::uint8_t>((record.items[i].is_null ? 0 : has_value) |
                                          (record.marked[i] ? is_marked : 0) |
                                          (retrieves ? has_retrieved : 0)));
            if (!record.items[i].is_null) put_cell(i, record.items[i]);
            if (retrieves) put_cell(i, record.retrieved[i]);
        }
    }
    void put_graphs(const summed_graphs& graphs) {
        put(static_cast<std::uint32_t>(graphs.size()));
        for (const auto& [name, shown] : graphs) {
            put_text(name);
            put(static_cast<std::uint32_t>(shown.categories.size()));
            for (const std::u16string& each : shown.categories) put_text(each);
            put(static_cast<std::uint32_t>(shown.places.size()));
            for (const double each : shown.places) put(each);
            put(static_cast<std::uint32_t>(shown.all.size()));
            for (const graph::series& each : shown.all) {
                put_text(each.name);
                for (const double amount : each.amounts) put(amount);
            }
        }
    }
    bytes take(const summed_graphs& graphs = {}) {
        put(graphs.empty() ? end : graphs_follow);
        if (!graphs.empty()) put_graphs(graphs);
        return std::move(made_);
    }

  private:
    template <typename T>
    void put(const T& given) {
        const auto* first = reinterpret_cast<const std::byte*>(&given);
        made_.insert(made_.end(), first, first + sizeof given);
    }
    void put_text(std::u16string_view text) {
        put(static_cast<std::uint32_t>(text.size()));
        const auto units = std::as_bytes(std::span(text));
        made_.insert(made_.end(), units.begin(), units.end());
    }
    void put_cell(std::size_t column, const value& item) {
        if (item.type == type::decimal) return put(item.decimal);
        if (item.type == type::real || item.type == type::double_) return put(item.number);
        if (item.type != type::text)
            return put(item.type >= type::date ? pack_moment(item.moment) : item.integer);
        // A column keeps each distinct text once, so the pointer identifies it.
        const auto [found, is_new] = numbers_[column].try_emplace(item.text.data(), counts_[column]);
        counts_[column] += is_new;
        put(found->second);
        if (is_new) put_text(item.text);
    }

    const rows& from_;
    bytes made_;
    std::vector<std::unordered_map<const char16_t*, std::uint32_t>> numbers_;
    std::vector<std::uint32_t> counts_;
};

bool is_column_type(type of) {
    return of == type::boolean || (of >= type::int32 && of <= type::text) ||
           (of >= type::date && of <= type::datetime);
}

}  // namespace

bytes write_state(const definition& given, std::u16string_view entry, const rows& from,
                  const summed_graphs& graphs) {
    gridlet::definition sent = given;
    sent.table.clear();
    sent.select.clear();
    sent.arguments.clear();
    writer made(true, write(sent), entry, from);
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (std::size_t i = 0; i < from.count(in); ++i) made.put_row(in, from.at(in, i));
    return made.take(graphs);
}

bytes write_changes(const definition& given, const rows& from) {
    gridlet::definition columns;
    for (const element* each : columns_of(given))
        columns.elements.push_back({each->kind, each->name, each->type});
    writer made(false, write(columns), {}, from);
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (std::size_t i = 0; i < from.count(in); ++i) {
            const status now = from.status_of(from.at(in, i));
            if (in == buffer::deleted || now == status::changed || now == status::new_changed)
                made.put_row(in, from.at(in, i));
        }
    return made.take();
}

state_reader::state_reader(std::span<const std::byte> state, const gridlet::definition* to) : left_(state) {
    char found[sizeof mark];
    std::uint8_t whole;
    std::uint32_t count;
    is_sound_ = take(found) && std::ranges::equal(found, mark) && take(whole) && take_text(definition_) &&
                take_text(entry_) && take(count) && count <= left_.size();
    if (!is_sound_) return;
    is_whole_ = whole;
    columns_.resize(count);
    for (type& each : columns_) is_sound_ = is_sound_ && take(each) && is_column_type(each);
    for (std::size_t i = 0; i < count; ++i) places_.push_back(i);
    if (to) find_places(*to);
}

void state_reader::find_places(const gridlet::definition& to) {
    quillon::report mistakes;
    const gridlet::definition sent = gridlet::read(definition_, mistakes);
    text_row names;
    for (const element* each : columns_of(sent)) names.emplace_back(each->name);
    const std::vector<const element*> columns = columns_of(to);
    std::vector<std::size_t> found = columns_for(columns, names), sorted = found;
    std::ranges::sort(sorted);
    bool fits = sorted == places_ && columns.size() == places_.size();
    for (std::size_t i = 0; fits && i < found.size(); ++i) fits = columns[found[i]]->type.type == columns_[i];
    if (fits) places_ = std::move(found);
}

template <typename T>
bool state_reader::take(T& taken) {
    if (left_.size() < sizeof taken) return false;
    std::memcpy(static_cast<void*>(&taken), left_.data(), sizeof taken);
    left_ = left_.subspan(sizeof taken);
    return true;
}

bool state_reader::take_text(std::u16string& text) {
    std::uint32_t units;
    if (!take(units) || units > left_.size() / sizeof(char16_t)) return false;
    text.resize(units);
    if (units) std::memcpy(text.data(), left_.data(), units * sizeof(char16_t));
    left_ = left_.subspan(units * sizeof(char16_t));
    return true;
}

bool state_reader::take_cell(std::size_t column, value& item) {
    item.is_null = false;
    if (item.type == type::decimal) return take(item.decimal);
    if (item.type < type::text) {  // the value may be outside the range of the type
        const bool has_no_fraction = gridlet::is_whole(item.type);
        const type wanted = std::exchange(item.type, has_no_fraction ? type::int64 : type::double_);
        return (has_no_fraction ? take(item.integer) : take(item.number)) && convert(item, wanted);
    }
    if (item.type != type::text) {
        std::int64_t cell;
        if (!take(cell)) return false;
        item.moment = unpack_moment(cell);
        return shr_datetime_valid(&item.moment, moment_kind(item.type));
    }
    std::deque<std::u16string>& texts = texts_[column];
    std::uint32_t number;
    if (!take(number) || number > texts.size()) return false;
    if (number == texts.size() && !take_text(texts.emplace_back())) return false;
    item.text = texts[number];
    return true;
}

bool state_reader::take_row(buffer& in, row_record& row) {
    if (!take(in) || in > buffer::deleted || !take(row.status) || row.status > status::new_changed)
        return false;
    row.items.resize(columns_.size());
    row.retrieved.resize(columns_.size());
    row.marked.resize(columns_.size());
    for (std::size_t i = 0; i < columns_.size(); ++i) {
        std::uint8_t flags;
        if (!take(flags)) return false;
        value &item = row.items[places_[i]], &retrieved = row.retrieved[places_[i]];
        item = retrieved = {columns_[i], true};
        row.marked[places_[i]] = flags & is_marked;
        if (flags & has_value && !take_cell(i, item)) return false;
        if (flags & has_retrieved && !take_cell(i, retrieved)) return false;
    }
    return true;
}

bool state_reader::take_numbers(std::size_t count, std::vector<double>& numbers) {
    if (count > left_.size() / sizeof(double)) return false;
    numbers.resize(count);
    return std::ranges::all_of(numbers, [this](double& each) { return take(each); });
}

bool state_reader::take_graph(graph& made) {
    std::uint32_t categories, places, series;
    constexpr std::size_t shortest_text = 4;
    if (!take(categories) || !categories || categories > left_.size() / shortest_text) return false;
    made.categories.resize(categories);
    for (std::u16string& each : made.categories)
        if (!take_text(each)) return false;
    if (!take(places) || (places && places != categories) || !take_numbers(places, made.places)) return false;
    if (!take(series) || !series || series > left_.size() / shortest_text) return false;
    made.all.resize(series);
    return std::ranges::all_of(made.all, [&](graph::series& each) {
        return take_text(each.name) && take_numbers(categories, each.amounts);
    });
}

bool state_reader::take_graphs() {
    std::uint32_t count;
    std::u16string name;
    if (!take(count)) return false;
    for (; count; --count)
        if (!take_text(name) || !take_graph(graphs_[name])) return false;
    return left_.empty();
}

bool state_reader::next(buffer& in, row_record& row) {
    if (!is_sound_ || has_ended_) return false;
    const std::byte next = left_.empty() ? std::byte{} : left_[0];
    has_ended_ = next == end || next == graphs_follow;
    if (!has_ended_) return is_sound_ = take_row(in, row);
    left_ = left_.subspan(1);
    is_sound_ = next == end ? left_.empty() : take_graphs();
    return false;
}

bool state_reader::has_columns_of(const rows& given) const {
    const auto has = [&](std::size_t place, type sent) { return given.columns()[place].type().type == sent; };
    return columns_.size() == given.columns().size() && std::ranges::equal(places_, columns_, has);
}

namespace {

std::int32_t check(const definition& of, const rows& to, std::span<const std::byte> state, bool is_whole) {
    state_reader read(state, &of);
    if (read.is_sound() && (read.is_whole() != is_whole || !read.has_columns_of(to))) return answer::failed;
    rows scratch(types_of(of));
    row_record row;
    buffer in;
    while (read.next(in, row)) {
        if (!insert_record(scratch, buffer::main, 0, row)) return answer::damaged;
        scratch.discard(buffer::main, 0);
    }
    return read.is_sound() ? answer::done : answer::damaged;
}

// Finds rows by the keys with which they were retrieved.
class key_index {
  public:
    key_index(const definition& of, const rows& from) : keys_(key_columns(of)) {
        for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
            for (std::size_t i = 0; i < from.count(in); ++i) {
                const rows::row row = from.at(in, i);
                if (from.status_of(row) >= status::new_) continue;
                rows_[text_for([&](std::size_t column) { return from.in_table(row, column); })] = row;
            }
    }
    bool has_keys() const { return !keys_.empty(); }
    rows::row find(const row_record& row) const {
        const auto found = rows_.find(text_for([&](std::size_t column) {
            return row.marked[column] ? row.retrieved[column] : row.items[column];
        }));
        return found == rows_.end() ? rows::none : found->second;
    }

  private:
    std::u16string text_for(const auto& item_of) const {
        std::u16string text;
        for (const std::size_t each : keys_) {
            const std::u16string item = text_of(item_of(each));
            text += shr::digits(static_cast<std::int64_t>(item.size())) + u' ' + item;
        }
        return text;
    }

    std::vector<std::size_t> keys_;
    std::unordered_map<std::u16string, rows::row, text_hash> rows_;
};

// Moves rows to the end of the buffers that `places` gives for them.
void put_into_buffers(rows& of, const std::unordered_map<rows::row, buffer>& places) {
    std::vector<rows::row> lists[3], moved[3];
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted})
        for (std::size_t i = 0; i < of.count(in); ++i) {
            const rows::row row = of.at(in, i);
            const auto found = places.find(row);
            const buffer to = found == places.end() ? in : found->second;
            (to == in ? lists : moved)[static_cast<std::size_t>(to)].push_back(row);
        }
    for (const buffer in : {buffer::main, buffer::filtered, buffer::deleted}) {
        auto& list = lists[static_cast<std::size_t>(in)];
        list.insert(list.end(), moved[static_cast<std::size_t>(in)].begin(),
                    moved[static_cast<std::size_t>(in)].end());
        of.arrange(in, list);
    }
}

bool is_same(const row_record& a, const row_record& b) {
    if (a.status != b.status || a.marked != b.marked || !std::ranges::equal(a.items, b.items, is_equal))
        return false;
    for (std::size_t i = 0; i < a.marked.size(); ++i)
        if (a.marked[i] && a.status < status::new_ && !is_equal(a.retrieved[i], b.retrieved[i])) return false;
    return true;
}

// Whether the state has exactly these rows.
bool are_same(const rows& given, state_reader& state) {
    std::array<std::size_t, 3> places{};
    row_record row;
    buffer in;
    while (state.next(in, row)) {
        const std::size_t place = places[static_cast<std::size_t>(in)]++;
        if (place >= given.count(in) || !is_same(take_record(given, given.at(in, place)), row)) return false;
    }
    return places ==
           std::array{given.count(buffer::main), given.count(buffer::filtered), given.count(buffer::deleted)};
}

}  // namespace

std::int32_t take_rows(const definition& of, rows& to, std::span<const std::byte> state,
                       summed_graphs* graphs) {
    if (const std::int32_t checked = check(of, to, state, true); checked < 0) return checked;
    // When the rows are the same as in the state, they stay: so they keep their ids, their documents, and
    // what updates have written.
    if (state_reader same(state, &of); are_same(to, same) && same.graphs().empty()) {
        if (graphs) graphs->clear();
        return answer::done;
    }
    state_reader read(state, &of);
    row_record row;
    buffer in;
    const bool is_reset = !to.awaits_reset();
    rows earlier = to.set_aside();
    // `insert_record` can't fail: check() has read all rows.
    while (read.next(in, row)) (void)insert_record(to, in, to.count(in), row);
    if (is_reset) to.take_place_of(std::move(earlier), key_columns(of));
    if (graphs) *graphs = read.graphs();
    return answer::done;
}

std::int32_t take_changes(const definition& of, rows& to, std::span<const std::byte> state) {
    if (const std::int32_t checked = check(of, to, state, false); checked < 0) return checked;
    key_index index(of, to);
    if (!index.has_keys()) return answer::failed;
    state_reader read(state, &of);
    row_record row;
    buffer in;
    std::unordered_map<rows::row, buffer> places;  // the new buffers of existing rows
    while (read.next(in, row)) {
        const rows::row found = row.status >= status::new_ ? rows::none : index.find(row);
        if (found != rows::none && put_record(to, found, row))
            places[found] = in;
        else
            (void)insert_record(to, in, to.count(in), row);
    }
    put_into_buffers(to, places);
    return answer::done;
}

}  // namespace gridlet
