// States carry rows from one program to another, with their statuses and changes: all rows and the
// definition, or only changed rows.
//
//     state  = "OVGT" version:1 kind:1 definition:text entry:text columns:4 { type:1 } { row }
//              ( 0xFF or 0xFE graphs )
//     row    = buffer:1 status:1 { item }
//     item   = flags:1 [ cell ] [ retrieved cell ]
//     cell   = 8 bytes, 16 of a decimal, or the number of a text: a new one is followed by the text
//     text   = units:4 { unit:2 }
//     graphs = count:4 { name:text categories places series }
//              categories = count:4 { text }, places = count:4 { 8 bytes },
//              series = count:4 { text { 8 bytes for each category } }
//
// The graphs are those of a crosstab, whose rows are not part of the state.
//
// A state comes from outside: each length is compared with what is left, and each index with its range.
#pragma once

#include <deque>

#include "gridlet/definition/definition.h"
#include "gridletgraph.h"
#include "rowrecord.h"

namespace gridlet {

using bytes = std::vector<std::byte>;
using summed_graphs = std::map<std::u16string, graph>;  // by the names of their elements

// Writes all rows and the definition without `retrieve` and `update`, so that a sender can't decide what runs
// on the receiver's database. The receiver takes these from its own library entry named `entry`.
bytes write_state(const definition& given, std::u16string_view entry, const rows& from,
                  const summed_graphs& graphs = {});
// Writes changed, new and deleted rows.
bytes write_changes(const definition& given, const rows& from);

// Reads a state from beginning to end. The caller must keep the bytes of the state until then.
class state_reader {
  public:
    // Items go to the columns of `to` with the same names; where names differ, by their order.
    explicit state_reader(std::span<const std::byte> state, const gridlet::definition* to = nullptr);

    bool is_sound() const { return is_sound_; }  // no error so far
    bool is_whole() const { return is_whole_; }
    const std::u16string& definition() const { return definition_; }
    const std::u16string& entry() const { return entry_; }
    bool has_columns_of(const rows& given) const;
    // Returns false at the end. Texts stay valid as long as the reader.
    bool next(buffer& in, row_record& row);
    // Complete after the last row.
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
    std::vector<std::size_t> places_;                                    // where a row's items go
    std::unordered_map<std::size_t, std::deque<std::u16string>> texts_;  // by column
    summed_graphs graphs_;
};

// Both functions return `done`, `damaged` or `failed`; after the last two, nothing has changed. `take_rows`
// replaces all rows; the columns must be the same. If a transaction that has written earlier rows is lost,
// their changes come back, since rows are known again by their keys.
std::int32_t take_rows(const definition& of, rows& to, std::span<const std::byte> state,
                       summed_graphs* graphs = nullptr);
// Replaces the rows with the same retrieved keys; other rows of the state go to the end. Fails without keys.
std::int32_t take_changes(const definition& of, rows& to, std::span<const std::byte> state);

}  // namespace gridlet
