// States carry rows from one program to another, with all that has happened to them: all rows and the
// definition, or only changes.
//
//     state  = "OVGT" version:1 kind:1 definition:text entry:text columns:4 { type:1 } { row }
//              ( 0xFF or 0xFE graphs )
//     row    = buffer:1 status:1 { item }
//     item   = flags:1 [ cell ] [ retrieved cell ]
//     cell   = 8 bytes, 16 of a decimal, or the number of a text: one that is new follows as a text
//     text   = units:4 { unit:2 }
//     graphs = count:4 { name:text categories places series }
//              categories = count:4 { text }, places = count:4 { 8 bytes },
//              series = count:4 { text { 8 bytes for each category } }
//
// The graphs are those of a crosstab: they show rows that are no part of the state.
//
// A state comes from outside: each length is compared with what is left, and each number with what it counts.
#pragma once

#include <deque>

#include "gridlet/definition/definition.h"
#include "gridletgraph.h"
#include "rowrecord.h"

namespace gridlet {

using bytes = std::vector<std::byte>;
using summed_graphs = std::map<std::u16string, graph>;  // what they show, by the names of their elements

// States come without `retrieve` and `update`, so that a sender can't decide what runs on the receiver's
// database. The receiver's library may have them, in the entry of that name.
bytes write_state(const definition& given, std::u16string_view entry, const rows& from,
                  const summed_graphs& graphs = {});
// Changed, new and deleted rows.
bytes write_changes(const definition& given, const rows& from);

// Reads a state from the front. It stays the caller's.
class state_reader {
  public:
    // Items go to the columns of the same names. Where these differ, they go by their order.
    explicit state_reader(std::span<const std::byte> state, const gridlet::definition* to = nullptr);

    bool is_sound() const { return is_sound_; }  // what has been read so far
    bool is_whole() const { return is_whole_; }
    const std::u16string& definition() const { return definition_; }
    const std::u16string& entry() const { return entry_; }
    bool has_columns_of(const rows& given) const;
    // False at the end. Texts stay as long as the reader.
    bool next(buffer& in, row_record& row);
    // Behind the last row.
    const summed_graphs& graphs() const { return graphs_; }

  private:
    void find_places(const gridlet::definition& to);
    template <typename T>
    bool take(T& taken);
    bool take_text(std::u16string& text);
    bool take_cell(std::size_t column, value& item);
    bool take_row(buffer& in, row_record& row);
    bool take_graphs();
    bool take_graph(graph& made);
    bool take_numbers(std::size_t count, std::vector<double>& numbers);

    std::span<const std::byte> left_;
    bool is_sound_, is_whole_ = false, has_ended_ = false;
    std::u16string definition_, entry_;
    std::vector<type> columns_;
    std::vector<std::size_t> places_;                                    // of their items, in a row
    std::unordered_map<std::size_t, std::deque<std::u16string>> texts_;  // by their columns
    summed_graphs graphs_;
};

// Both functions give `done`, `damaged` or `failed`; unless it is `done` they have changed nothing.
// `take_rows` replaces all rows. The columns have to be the same. Rows that an open transaction has written
// are known again by their keys.
std::int32_t take_rows(const definition& of, rows& to, std::span<const std::byte> state,
                       summed_graphs* graphs = nullptr);
// Each takes the place of the row with the same key, as that was retrieved; new rows come to the end.
std::int32_t take_changes(const definition& of, rows& to, std::span<const std::byte> state);

}  // namespace gridlet
