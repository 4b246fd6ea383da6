// What a Gridlet holds: its definition, its rows, and what is computed from them. The other parts of a
// Gridlet work on this class, and call the operations of scripts for anything else.
//
// An operation that runs scripts checks after each script whether the Gridlet `has_ended`. While it relies on
// the order of the rows, it holds a `row_lock`: operations that add, remove or move rows fail meanwhile.
#pragma once

#include "gridlet.h"
#include "gridlet/compute/calculator.h"
#include "gridlet/database/access.h"
#include "shr/country.h"

namespace gridlet {

class contents;

// The rows, with what belongs to them. Gridlets that share their data have the same object.
struct row_data {
    explicit row_data(gridlet::rows begins) : rows(std::move(begins)) {}

    gridlet::rows rows;
    opened_documents documents;  // documents of these rows that are open in other programs
    // The Gridlet that the rows belong to; null when it has ended the sharing.
    const contents* owner = nullptr;
    std::vector<number> users;  // all Gridlets that show the rows
    int locks = 0;
};

class row_lock {
  public:
    explicit row_lock(std::shared_ptr<row_data> data) : data_(std::move(data)) { ++data_->locks; }
    ~row_lock() { --data_->locks; }
    row_lock(const row_lock&) = delete;
    row_lock& operator=(const row_lock&) = delete;

  private:
    std::shared_ptr<row_data> data_;
};

class contents : public semantic_functions {
  public:
    contents(const contents&) = delete;
    contents& operator=(const contents&) = delete;

    gridlet::host& host() const { return host_; }
    bool has_ended() const { return has_ended_; }
    // The country whose formats people see and type numbers and dates in.
    const shr::country& country() const { return country_ ? *country_ : shr::user_country(); }
    // Whether there is a connection to retrieve from.
    virtual bool is_connected() const = 0;
    virtual std::int32_t current_row() const = 0;
    // The text of a letter, with the changes that scripts have made in its window.
    virtual std::u16string document() const = 0;
    // A graph in a crosstab's titles, which shows the rows that were summed; none in other Gridlets.
    virtual std::optional<graph> graph_of_summed(const element& drawn, const shr::country& seen_in) = 0;
    // Runs the script of an event and returns its answer. The script may have destroyed the Gridlet.
    std::int32_t notify(event happened, std::initializer_list<value> arguments) const;

    const gridlet::definition& shown_definition() const { return definition_; }
    const gridlet::rows& shown_rows() const { return data_->rows; }
    // Differs when the definition or the rows have changed, or when the Gridlet shows other rows.
    struct version {
        const void* data = nullptr;
        std::uint64_t rows = 0, definition = 0;

        bool operator==(const version&) const = default;
    };
    version now() const { return {data_.get(), data_->rows.version(), definition_version_}; }

    row_lock lock_rows() const { return row_lock(data_); }
    // False while a `row_lock` keeps rows from being added, removed and moved.
    bool is_movable() const { return !data_->locks; }
    // Calls `work` with the calculator, which may run functions of the application.
    template <typename Work>
    auto compute(const Work& work) {
        const row_lock lock(data_);
        if (!calculator_) calculator_.emplace(definition_, data_->rows, &host_, is_from_outside_);
        return work(*calculator_);
    }

    // Calls `take` with blocks of the column's items. False when the column has none, or needs a function
    // that fails or must not run.
    bool read_items(column_place column, bool runs_scripts, const calculator::taking& take);

    // Returns null when there is no column with this number.
    const element* find_column(column_place column) const;
    // The index of a stored column in `rows`; none for computed fields and documents.
    std::optional<std::size_t> stored_place(column_place column) const;
    // The index of a computed field in the definition's elements; none for other columns.
    std::optional<std::size_t> computed_element(column_place column) const;
    // Where the row lies in the columns; `rows::none` when the buffer has no such row.
    gridlet::rows::row find_row(std::int32_t row, buffer in = buffer::main) const;

    bool has_definition() const override { return has_definition_; }
    std::int32_t column_number(std::u16string_view name) const override;
    std::optional<type> type_of(column_place column) override;
    std::int32_t get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                          value& item) override;
    std::int32_t set_item(std::int32_t row, column_place column, const value& item) override {
        return set_item_of(find_row(row), column, item);
    }
    // Sets an item of a row in any buffer.
    std::int32_t set_item_of(gridlet::rows::row row, column_place column, const value& item);
    void take_back_change(std::uint32_t row, column_place column);  // the row is given by its id

  protected:
    contents(gridlet::number number, gridlet::host& host);
    ~contents() = default;

    gridlet::rows& rows() { return data_->rows; }
    const gridlet::rows& rows() const { return data_->rows; }
    gridlet::rows without_rows() const;              // has the same columns
    void use_definition(gridlet::definition given);  // the Gridlet has no rows then
    void use_data(std::shared_ptr<row_data> given);
    void definition_has_changed();

    const gridlet::number number_;
    gridlet::host& host_;
    bool has_ended_ = false, has_definition_ = false;
    // Whether the definition came with a state. Its expressions may then call only functions that compute.
    bool is_from_outside_ = false;
    const shr::country* country_ = nullptr;  // null: that of the user
    gridlet::definition definition_;
    std::vector<std::size_t> columns_;  // indices in the definition's elements, stored columns first
    std::size_t stored_ = 0;            // the number of stored columns
    std::shared_ptr<row_data> data_;

  private:
    std::optional<gridlet::calculator> calculator_;  // made when it is first needed
    std::uint64_t definition_version_ = 0;
};

}  // namespace gridlet
