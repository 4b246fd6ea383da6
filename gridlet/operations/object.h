// One Gridlet: its definition, its rows, and where its user is in them.
//
// Each operation of scripts is a member; the files of this folder have their bodies, which are thin. An
// operation that runs scripts asks after each whether the Gridlet `has_ended`, and holds a `row_lock` while
// it counts on the order of the rows: all that would change it fails meanwhile.
#pragma once

#include <unordered_set>

#include "gridlet.h"
#include "gridlet/compute/calculator.h"
#include "gridlet/compute/closedgroups.h"
#include "gridlet/compute/crosstab.h"
#include "gridlet/database/access.h"
#include "gridlet/definition/shown.h"
#include "gridlet/view/layout.h"
#include "gridletgraph.h"

namespace gui {
class long_work;
}

namespace gridlet {

class object;
class state_reader;
class view_control;

// Null for one that has gone.
std::shared_ptr<object> find_gridlet(number wanted);
number make_gridlet(host& session);
void end_gridlet(number ended);

// What Gridlets share that share their data.
struct row_data {
    explicit row_data(gridlet::rows begins) : rows(std::move(begins)) {}

    gridlet::rows rows;
    const object* owner = nullptr;  // whose rows they are; null when they are nobody's any more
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

class object final : public semantic_functions {
  public:
    object(gridlet::number number, gridlet::host& host);

    gridlet::host& host() const { return host_; }
    void end();
    void connection_ends(const shr::db::connection& ended) { database_.connection_ends(ended); }

    // How it looks. Whoever keeps it holds the Gridlet.
    gridlet::layout& layout() { return layout_; }
    const gridlet::definition& shown_definition() const { return definition_; }
    const gridlet::rows& shown_rows() const { return data_->rows; }
    row_lock lock_rows() const { return row_lock(data_); }
    bool has_ended() const { return has_ended_; }
    // Equal as long as everything looks the same.
    struct look_version {
        const void* data = nullptr;
        std::uint64_t rows = 0, definition = 0, chosen = 0, children = 0;

        bool operator==(const look_version&) const = default;
    };
    look_version version_of_look() const;
    // Where the groups of each level begin, the highest first. Places count from 0.
    std::vector<std::vector<std::uint32_t>> group_starts();
    bool has_closed_groups() const { return closed_.any(); }
    bool is_closed(std::int32_t level, std::size_t place);
    // What people read there. Row 0: without a row.
    std::u16string text_in_band(const element_place& shown, std::int32_t row);
    bool is_group_chosen(std::int32_t row, std::int32_t level);
    bool is_ticked(std::int32_t row, column_place column);
    graph graph_in_band(const element& shown, const band_place& band);
    void set_page(std::int32_t page, std::int32_t pages);

    // What its window needs beside the operations of scripts.
    void note_click(std::int32_t row, std::int32_t column);
    void set_width(column_place column, std::int32_t width);
    const row_mark& mark() const { return mark_; }
    // Why the text being edited was refused, as long as it stands there; empty when a script has told it.
    std::u16string refusal() const { return edited_ ? edited_->refusal : u""; }
    bool forget_text();  // false when there is none
    // The Gridlet that a column offers, with its rows.
    std::shared_ptr<object> retrieved_child_of(std::u16string_view column);
    void retrieve_children();  // before somebody reads what their columns show
    // For a child: the row whose first column has this value, 0 for none, and what people see of a row there.
    std::int32_t row_offering(const value& item);
    std::u16string offered_text(std::int32_t row);

    // Rows that could not be copied come here, and go again.
    template <typename Work>
    std::int32_t take_refused(const Work& work) {
        if (!is_movable()) return answer::failed;
        const std::shared_ptr<row_data> data = data_;
        const row_lock lock(data);
        const std::int32_t answer = work(data->rows);
        keep_current_row();
        return answer;
    }

#define OPERATION(exported, name, script_type, type, parameters) type name parameters override;
#include "gridlet.def"
#undef OPERATION
    bool has_definition() const override { return has_definition_; }
    bool define(std::u16string_view text, std::u16string& mistakes, std::u16string_view entry) override;
    std::int32_t column_number(std::u16string_view name) const override;
    std::optional<type> type_of(column_place column) override;
    std::int32_t get_item(std::int32_t row, column_place column, buffer in, bool retrieved,
                          value& item) override;
    std::int32_t get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved, bool formatted,
                             std::u16string& text) override;
    std::int32_t set_item(std::int32_t row, column_place column, const value& item) override;
    void use_connection(current_connection given) override { database_.use(std::move(given)); }
    void use_login(const shr::db::settings& given) override { database_.use(given); }
    const shr::db::settings* login() const override { return database_.login(); }
    std::int32_t retrieve(std::span<const argument_values> arguments) override;
    gridlet::number child_of(std::u16string_view column) override;
    gridlet::number copy(buffer in) override;
    std::vector<shr::db::column> columns() const override;
    bool take_result(std::span<const shr::db::column> given,
                     const std::function<bool(std::span<value>)>& next) override;
    std::vector<std::byte> get_state(bool whole) override;
    std::int32_t set_state(bool whole, std::span<const std::byte> state) override;
    std::int32_t save_as(std::u16string_view file, std::int32_t type, bool has_headings,
                         std::int32_t encoding) override;
    std::int32_t import_file(std::u16string_view file, std::int32_t type, const import_range& range) override;
    std::int32_t import_text(std::u16string_view text, std::int32_t type, const import_range& range) override;
    std::int32_t import_json(std::u16string_view json, const import_range& range, bool by_key,
                             std::u16string& mistake) override;
    std::int32_t retrieve_json(std::u16string_view json, std::u16string& mistake) override;
    std::int32_t import_json_row(std::u16string_view json, std::int32_t row, buffer in,
                                 std::u16string& mistake) override;
    std::u16string export_json(const json_choice& choice) override;
    std::int32_t print_on(const draw::size& room, const next_page& next) override;
    std::int32_t get_pdf(std::string& pdf) override;

    void show_in(HWND window) override;
    pointed_place under_pointer() override;
    void mark_current_row(const row_mark& mark) override;

  private:
    friend class view_control;

    // What the script answers. It may have destroyed the Gridlet.
    std::int32_t notify(event happened, std::initializer_list<value> arguments) const {
        return has_ended_ ? 0 : host_.notify(number_, happened, {arguments.begin(), arguments.size()});
    }
    gridlet::rows& rows() { return data_->rows; }
    const gridlet::rows& rows() const { return data_->rows; }
    // Whether rows may come, go and change places now.
    bool is_movable() const { return !data_->locks; }
    // Computing may call functions of the application.
    template <typename Work>
    auto compute(const Work& work) {
        const row_lock lock(data_);
        if (!calculator_) calculator_.emplace(definition_, data_->rows, &host_, is_from_outside_);
        return work(*calculator_);
    }
    template <typename Work>
    std::int32_t arrange(const Work& work);
    std::int32_t show_retrieved();
    template <typename Read>
    std::int32_t import_rows(const Read& read);
    std::int32_t refuse_text(const element& of, std::u16string message);
    // Whether the text being edited may stand in the item; its value is then in `item`.
    std::int32_t check_text(const element& of, std::size_t place, value& item);
    void leave_to_database(buffer in, std::size_t first, std::size_t count);
    gridlet::rows without_rows() const;  // of the same columns
    bool define_as_entry(const state_reader& state);
    void take_definition(gridlet::definition given);
    void take_data(std::shared_ptr<row_data> taken);
    std::int32_t show_crosstab();
    // Up to a last page below the first one: all that follow.
    std::int32_t print_pages(draw::size room, const next_page& next, gui::long_work& work,
                             std::int32_t first = 1, std::int32_t last = 0);
    std::int32_t print_job(std::u16string_view title, const gui::printer_choice& choice,
                           HWND dialog_over = nullptr);
    std::int32_t print_pdf(std::u16string_view file, std::string* bytes);
    void change_definition();  // after each change of it
    std::u16string name_of_group(std::int32_t level, std::size_t place);
    bool is_group(std::int32_t row, std::int32_t level) const;
    std::int32_t open_or_close(std::int32_t row, std::int32_t level, bool closes);
    std::int32_t open_or_close_children(std::int32_t row, std::int32_t level, bool closes);
    std::int32_t open_or_close_level(std::int32_t level, bool closes);
    std::int32_t open_or_close_all(bool closes);
    std::u16string get_property(column_place column, property which);
    std::int32_t set_property(column_place column, property which, std::u16string_view text);
    // The place in the columns; none for a row that is not there.
    rows::row find_row(std::int32_t row, buffer in = buffer::main) const;
    // Null for a number that is not there.
    element* find_column(column_place column);
    const element* find_column(column_place column) const {
        return const_cast<object*>(this)->find_column(column);
    }
    // The place of a column that is stored; none for all others.
    std::optional<std::size_t> stored_place(column_place column) const;
    void end_children();
    bool take_copy(const std::shared_ptr<object>& from, buffer in);
    std::u16string shown_text_of(const element& column, const value& item);
    std::optional<std::size_t> computed_element(column_place column) const;
    // There always is a current row when there are rows.
    void keep_current_row();

    // Scripts may close the window meanwhile: the control stays until the work is done. False without one.
    bool with_view(const std::function<void(view_control&)>& work) const;
    std::int32_t scroll_page(std::int32_t by);

    const gridlet::number number_;
    gridlet::host& host_;
    bool has_ended_ = false, has_definition_ = false;
    bool is_printing_ = false, is_cancelled_ = false;

    gridlet::definition definition_;
    std::map<const element*, item_format> formats_;  // of columns that were shown
    std::u16string entry_;                           // the name of the one that has it; empty for none
    std::vector<std::size_t> columns_;  // places in the definition's elements: stored columns, then computed
    std::size_t stored_ = 0;            // so many are stored
    std::shared_ptr<row_data> data_;
    std::unique_ptr<crosstab_source> crosstab_;      // null when what was retrieved is shown
    std::optional<gridlet::calculator> calculator_;  // of this definition and these rows
    database_access database_;

    std::map<std::u16string, gridlet::number> children_;  // by columns and entries
    bool has_children_ = false;                           // they have been retrieved
    struct {
        std::pair<const void*, std::uint64_t> version = {};
        std::unordered_map<std::u16string, std::int32_t> rows = {};
    } offered_;  // by the values of the first column, when this is a child
    // The definition came with a state: it calls nothing that does more than compute.
    bool is_from_outside_ = false;

    // The item that is being edited; its row is known by the id.
    struct edit {
        std::uint32_t row;
        std::int32_t column;
        std::u16string text;
        std::u16string refusal = {};
    };
    std::optional<edit> edited_;
    bool is_accepting_ = false;
    std::u16string message_;  // about the text that was refused last

    HWND window_ = nullptr;
    row_mark mark_;
    std::int32_t clicked_row_ = 0, clicked_column_ = 0;
    gridlet::layout layout_{*this};
    closed_groups closed_;
    std::set<std::pair<std::int32_t, std::u16string>> chosen_groups_;  // by level and name
    std::uint64_t definition_version_ = 0, choice_version_ = 0;        // of rows and groups that are chosen
    std::int32_t row_ = 0, column_ = 0;                                // the current ones
    std::unordered_set<std::uint32_t> selected_;                       // by their ids
};

}  // namespace gridlet
