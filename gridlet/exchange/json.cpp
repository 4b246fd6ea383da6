#include "json.h"

#include <cmath>
#include <deque>

#include "gridlet/rows/itemtext.h"
#include "rowrecord.h"
#include "shr/json.h"
#include "shr/textview.h"
#include "text.h"

namespace gridlet {

using shr::json::document;
using shr::json::item;
using shr::json::kind;
using shr::json::no_item;

namespace {

constexpr std::u16string_view buffer_names[] = {u"main", u"filtered", u"deleted"};
constexpr std::u16string_view status_key = u"status", values_key = u"values", retrieved_key = u"retrieved";

std::u16string key_of(std::u16string_view name) {
    std::u16string key;
    shr::json::append_quoted(key, name);
    return key + u':';
}

void append_item(std::u16string& to, const value& given) {
    const bool is_floating = given.type == type::real || given.type == type::double_;
    // JSON has no infinity.
    if (given.is_null || (is_floating && !std::isfinite(given.number))) {
        to += u"null";
    } else if (given.type == type::boolean) {
        to += given.integer ? u"true" : u"false";
    } else if (given.type == type::text) {
        shr::json::append_quoted(to, given.text);
    } else if (is_number(given.type)) {
        append_text_of(to, given);
    } else {
        to += u'"';
        append_text_of(to, given);
        to += u'"';
    }
}

class writer {
  public:
    writer(const definition& of, const rows& from, const json_choice& choice) : rows_(from), choice_(choice) {
        for (const element* each : columns_of(of)) keys_.push_back(key_of(each->name));
        columns_ = places_in(choice.first_column, choice.last_column, keys_.size());
    }

    std::u16string write() {
        const bool has_names = choice_.names_buffers || choice_.has_states;
        text_ = has_names ? u"{" : u"[";
        // Deleted rows are written only with states, which tell that they are deleted.
        const std::array usual{true, choice_.only_changed, choice_.only_changed && choice_.has_states};
        const std::array buffers = choice_.buffers.value_or(usual);
        for (std::size_t in = 0; in < 3; ++in) {
            if (!buffers[in]) continue;
            if (has_names) begin(key_of(buffer_names[in]) + u'[');
            write_buffer(static_cast<buffer>(in));
            if (has_names) text_ += u']';
        }
        text_ += has_names ? u'}' : u']';
        return std::move(text_);
    }

  private:
    // Begins the next part of a list or an object.
    void begin(std::u16string_view part) {
        if (text_.back() != u'[' && text_.back() != u'{') text_ += u',';
        text_ += part;
    }

    void write_buffer(buffer in) {
        const auto [first, end] = places_in(choice_.first_row, choice_.last_row, rows_.count(in));
        const std::size_t start = text_.size();
        for (std::size_t place = first; place < end; ++place) {
            expect_rows(text_, start, place - first, end - first);
            const rows::row row = rows_.at(in, place);
            const status now = rows_.status_of(row);
            if (choice_.only_changed && !is_change(in, now)) continue;
            begin(u"{");
            if (choice_.has_states) {
                text_ += key_of(status_key) + shr::digits(static_cast<std::uint8_t>(now));
                begin(key_of(values_key) + u'{');
            }
            for (std::size_t i = columns_.first; i < columns_.end; ++i)
                write_item(i, choice_.has_states ? rows_.columns()[i].get_whole(row) : rows_.get(row, i));
            if (choice_.has_states) text_ += u'}';
            if (choice_.has_states && now == status::changed) write_retrieved(row);
            text_ += u'}';
        }
    }

    static bool is_change(buffer in, status now) {
        return in == buffer::deleted ? now < status::new_
                                     : now == status::changed || now == status::new_changed;
    }

    void write_item(std::size_t column, const value& item) {
        begin(keys_[column]);
        append_item(text_, item);
    }
    void write_retrieved(rows::row row) {
        begin(key_of(retrieved_key) + u'{');
        for (std::size_t i = 0; i < keys_.size(); ++i)
            if (rows_.status_of(row, i) == status::changed) write_item(i, rows_.in_table(row, i));
        text_ += u'}';
    }

    const rows& rows_;
    const json_choice& choice_;
    std::vector<std::u16string> keys_;
    place_range columns_;
    std::u16string text_;
};

class reader {
  public:
    reader(const definition& of, rows& to, const import_range& range, bool by_key)
        : import_(of, to, range), rows_(to), by_key_(by_key) {}

    std::int32_t read(std::u16string_view text, std::u16string& mistake) {
        mistake = given_.read(text);
        if (!mistake.empty()) return answer::failed;
        const std::size_t before[] = {rows_.count(buffer::main), rows_.count(buffer::filtered),
                                      rows_.count(buffer::deleted)};
        if (read_root()) return count_;
        mistake = mistake_;
        for (std::size_t in = 0; in < 3; ++in)
            rows_.discard(static_cast<buffer>(in), before[in],
                          rows_.count(static_cast<buffer>(in)) - before[in]);
        return answer::failed;
    }

    bool read_row(rows::row row, std::u16string_view text, std::u16string& mistake) {
        mistake = given_.read(text);
        std::vector<std::pair<std::size_t, value>> items;
        if (mistake.empty() && !take_items(given_.root(), true, items)) mistake = mistake_;
        if (!mistake.empty()) return false;
        // `set` can't refuse these items: `take_items` has converted them to the types of their columns.
        for (const auto& [column, each] : items) (void)rows_.set(row, column, each);
        return true;
    }

  private:
    bool fail(std::u16string why) {
        mistake_ = std::move(why);
        return false;
    }

    bool read_root() {
        const item root = given_.root();
        if (given_.kind_of(root) == kind::array) return read_list(root, import_.range().to);
        if (given_.kind_of(root) != kind::object) return fail(u"Rows stand in a list");
        bool has_rows = false;
        for (std::size_t in = 0; in < 3; ++in) {
            const item list = given_.find(root, buffer_names[in]);
            if (list == no_item) continue;
            has_rows = true;
            if (!read_list(list, static_cast<buffer>(in))) return false;
        }
        return has_rows || fail(u"Rows stand in a list");
    }

    bool read_list(item list, buffer to) {
        const import_range& range = import_.range();
        if (given_.kind_of(list) != kind::array) return fail(u"Rows stand in a list");
        const auto [first, end] =
            places_in(range.first_row, range.last_row, static_cast<std::size_t>(given_.count(list)));
        for (std::size_t i = first; i < end; ++i, ++count_) {
            const item row = given_.child(list, static_cast<std::int64_t>(i));
            if (!read_row(row, to)) return fail(mistake_ + u" in row " + shr::digits(i + 1));
        }
        return true;
    }

    bool read_row(item row, buffer to) {
        const item values = given_.find(row, values_key);
        const bool has_state = values != no_item && given_.kind_of(values) == kind::object &&
                               given_.find(row, status_key) != no_item;
        std::vector<std::pair<std::size_t, value>> items;
        if (!take_items(has_state ? values : row, by_key_ || has_state, items)) return false;
        if (items.empty() && by_key_ && !has_state && given_.count(row) > 0)
            return fail(u"There is no column for " + given_.key(given_.child(row, 0)));
        // With a state, the row tells which items are changed.
        const bool is_changed = !has_state && !import_.range().are_retrieved;
        row_record made{is_changed ? status::new_changed : status::unchanged};
        for (const auto* each : import_.columns()) made.items.push_back({each->type.type, true});
        made.retrieved = made.items;
        made.marked.resize(made.items.size());
        for (const auto& [column, each] : items) {
            made.items[column] = each;
            made.marked[column] = is_changed;  // columns without an item are left to the database
        }
        if (has_state && !take_state(row, made)) return false;
        const bool is_done = insert_record(rows_, to, rows_.count(to), made);
        texts_.clear();
        return is_done || fail(u"A value does not fit its column");
    }

    bool take_state(item row, row_record& made) {
        const std::int64_t status = given_.integer(given_.find(row, status_key)).value_or(-1);
        if (status < 0 || status > 3) return fail(u"There is no such status");
        made.status = static_cast<gridlet::status>(status);
        if (made.status == status::new_changed) made.marked.assign(made.marked.size(), true);
        const item held = given_.find(row, retrieved_key);
        std::vector<std::pair<std::size_t, value>> retrieved;
        if (held != no_item && !take_items(held, true, retrieved)) return false;
        for (const auto& [column, each] : retrieved) {
            made.retrieved[column] = each;
            made.marked[column] = true;
        }
        return true;
    }

    // Reads the items of an object, or of a list by their order.
    bool take_items(item from, bool by_key, std::vector<std::pair<std::size_t, value>>& items) {
        const auto what = given_.kind_of(from);
        if (what != kind::object && what != kind::array) return fail(u"A row is an object or a list");
        const import_range& range = import_.range();
        const auto [first, end] =
            places_in(range.first_column, range.last_column, static_cast<std::size_t>(given_.count(from)));
        for (std::size_t i = first; i < end; ++i) {
            const item each = given_.child(from, static_cast<std::int64_t>(i));
            std::size_t column = i - first + static_cast<std::size_t>(std::max(range.gridlet_column, 1));
            if (by_key && what == kind::object) column = import_.column_named(given_.key(each)) + 1;
            if (column > import_.columns().size()) {
                if (by_key) continue;  // other keys are ignored
                return fail(u"There are more values than columns");
            }
            value taken{import_.columns()[column - 1]->type.type};
            if (!take_item(each, taken) || !import_.fits(column - 1, taken))
                return fail(u"A value does not fit column " + import_.columns()[column - 1]->name);
            items.emplace_back(column - 1, taken);
        }
        return true;
    }

    bool take_item(item from, value& taken) {
        const type to = taken.type;
        switch (given_.kind_of(from).value_or(kind::null)) {
            case kind::null: taken.is_null = true; return true;
            case kind::string: texts_.push_back(given_.string(from).value_or(u"")); break;
            case kind::number: {
                const std::string digits = given_.digits(from).value_or("");
                texts_.emplace_back(digits.begin(), digits.end());
                break;
            }
            case kind::boolean: {
                const bool holds = given_.boolean(from).value_or(false);
                texts_.push_back(to == type::text ? (holds ? u"true" : u"false") : (holds ? u"1" : u"0"));
                break;
            }
            default: return false;
        }
        return read_item(texts_.back(), to, taken);
    }

    importer import_;
    rows& rows_;
    const bool by_key_;
    document given_;
    std::deque<std::u16string> texts_;  // the texts of the row's values
    std::u16string mistake_;
    std::int32_t count_ = 0;
};

}  // namespace

std::u16string write_json(const definition& of, const rows& from, const json_choice& choice) {
    return writer(of, from, choice).write();
}

std::int32_t read_json(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                       bool by_key, std::u16string& mistake) {
    return reader(of, to, range, by_key).read(text, mistake);
}

std::int32_t read_json_row(const definition& of, rows& to, rows::row row, std::u16string_view text,
                           std::u16string& mistake) {
    return reader(of, to, {}, true).read_row(row, text, mistake) ? answer::done : answer::failed;
}

}  // namespace gridlet
