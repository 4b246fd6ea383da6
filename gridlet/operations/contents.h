// What a Gridlet holds: its definition, its rows, and what is computed of them. All its parts build on it,
// and ask for anything else by the operations that scripts use.
//
// An operation that runs scripts asks after each whether the Gridlet `has_ended`, and holds a `row_lock`
// while it counts on the order of the rows: all that would change it fails meanwhile.
#pragma once

#include "gridlet.h"
#include "gridlet/compute/calculator.h"
#include "gridlet/database/access.h"
#include "shr/country.h"

namespace gridlet {

class contents;

// What Gridlets share that share their data.
struct row_data {
    explicit row_data(gridlet::rows begins) : rows(std::move(begins)) {}

    gridlet::rows rows;
    opened_documents documents;       // of these rows
    const contents* owner = nullptr;  // the Gridlet that the rows belong to; null when it shares them no more
    std::vector<number> users;        // all Gridlets that show them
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
    // The country by whose customs people see and type numbers and dates.
    const shr::country& country() const { return country_ ? *country_ : shr::user_country(); }
    // Whether there is a database to retrieve from.
    virtual bool is_connected() const = 0;
    virtual std::int32_t current_row() const = 0;
    // Of a letter, as it is now.
    virtual std::u16string document() const = 0;
    // That of the rows which a crosstab sums up; none where rows are shown as they were retrieved.
    virtual std::optional<graph> graph_of_summed(const element& drawn, const shr::country& seen_in) = 0;
    // What the script answers. It may have destroyed the Gridlet.
    std::int32_t notify(event happened, std::initializer_list<value> arguments) const;

    const gridlet::definition& shown_definition() const { return definition_; }
    const gridlet::rows& shown_rows() const { return data_->rows; }
    // The numbers change with the definition, with the rows, and when other rows are used.
    struct version {
        const void* data = nullptr;
        std::uint64_t rows = 0, definition = 0;

        bool operator==(const version&) const = default;
    };
    version now() const { return {data_.get(), data_->rows.version(), definition_version_}; }

    row_lock lock_rows() const { return row_lock(data_); }
    // Whether rows may come, go and change places now.
    bool is_movable() const { return !data_->locks; }
    // Computing may call functions of the application.
    template <typename Work>
    auto compute(const Work& work) {
        const row_lock lock(data_);
        if (!calculator_) calculator_.emplace(definition_, data_->rows, &host_, is_from_outside_);
        return work(*calculator_);
    }

    // The items of the rows that are shown, a block at a time. False where a function of the application
    // would have to run, and must not.
    bool read_items(column_place column, bool runs_scripts, const calculator::taking& take);

    // Null for a number that is not there.
    const element* find_column(column_place column) const;
    // The place of a column that is stored; none for all others.
    std::optional<std::size_t> stored_place(column_place column) const;
    // The place in the definition's elements of a computed field; none for all others.
    std::optional<std::size_t> computed_element(column_place column) const;
    // The place in the columns; none for a row that is not there.
    gridlet::rows::row find_row(std::int32_t row, buffer in = buffer::main) const;

    bool has_definition() const override { return has_definition_; }
    std::int32_t column_number(std::u16string_view name) const override;
    std::optional<type> type_of(column_place column) override;
    std::int32_t get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                          value& item) override;
    std::int32_t set_item(std::int32_t row, column_place column, const value& item) override {
        return set_item_of(find_row(row), column, item);
    }
    // Of a row in any buffer.
    std::int32_t set_item_of(gridlet::rows::row row, column_place column, const value& item);
    void take_back_change(std::uint32_t row, column_place column);  // of a row's id

  protected:
    contents(gridlet::number number, gridlet::host& host);
    ~contents() = default;

    gridlet::rows& rows() { return data_->rows; }
    const gridlet::rows& rows() const { return data_->rows; }
    gridlet::rows without_rows() const;              // of the same columns
    void use_definition(gridlet::definition given);  // without rows
    void use_data(std::shared_ptr<row_data> given);
    void definition_has_changed();

    const gridlet::number number_;
    gridlet::host& host_;
    bool has_ended_ = false, has_definition_ = false;
    // The definition came with a state: it calls nothing that does more than compute.
    bool is_from_outside_ = false;
    const shr::country* country_ = nullptr;  // null: the user's
    gridlet::definition definition_;
    std::vector<std::size_t> columns_;  // places in the definition's elements: stored columns, then computed
    std::size_t stored_ = 0;            // so many are stored
    std::shared_ptr<row_data> data_;

  private:
    std::optional<gridlet::calculator> calculator_;  // of this definition and these rows
    std::uint64_t definition_version_ = 0;
};

}  // namespace gridlet
