// A Gridlet. Each operation that scripts can call is a member of this class, and the files of this folder
// have their short bodies. The work is done by parts that know little but contents.h, the base class: the
// text being edited (editedtext.h), groups that open and close (grouptree.h), child Gridlets (children.h),
// the look (view/looks.h), and printing (view/printing.h).
#pragma once

#include <unordered_set>

#include "contents.h"
#include "editedtext.h"
#include "gridlet/compute/crosstab.h"
#include "gridlet/exchange/import.h"
#include "gridlet/exchange/state.h"
#include "gridlet/view/printing.h"

namespace gridlet {

class object;
class view_control;

// Returns null when the Gridlet has been destroyed.
std::shared_ptr<object> find_gridlet(number wanted);
number make_gridlet(host& session);
void end_gridlet(number ended);

class object final : public contents {
  public:
    object(gridlet::number number, gridlet::host& host);

    void end();
    void connection_ends(const shr::db::connection& ended) { database_.connection_ends(ended); }
    // Asks how the transaction of an update has ended. After a rollback the rows count as changed again.
    void follow_transaction();
    bool is_connected() const override { return source().is_connected(); }
    std::int32_t current_row() const override { return row_; }
    std::u16string document() const override;
    std::optional<graph> graph_of_summed(const element& drawn, const shr::country& seen_in) override;

    gridlet::looks& looks() { return looks_; }
    gridlet::layout& layout() { return looks_.layout(); }
    group_tree& groups() { return groups_; }
    gridlet::children& children() { return children_; }
    offered_rows& offers() { return offers_; }
    edited_text& edited() { return edited_; }

    // Called by the window that shows the Gridlet.
    void note_click(std::int32_t row, std::int32_t column);
    void set_width(column_place column, std::int32_t width);
    // As `ole_activate`, but tells the user of the window `asked_by` when no program can show the document.
    std::int32_t run_document(std::int32_t row, column_place column, std::int32_t verb, HWND asked_by);

    // Lets a pipeline put rows into this Gridlet that it could not copy, and take them out again.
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
    std::int32_t set_item(std::int32_t row, column_place column, const value& item) override;
    bool define(std::u16string_view text, std::u16string& mistakes, std::u16string_view entry) override;
    std::int32_t get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved, bool formatted,
                             std::u16string& text) override;
    void use_connection(current_connection given) override { database_.use(std::move(given)); }
    void use_login(const shr::db::settings& given) override { database_.use(given); }
    const shr::db::settings* login() const override { return database_.login(); }
    std::int32_t retrieve(std::span<const argument_values> arguments) override;
    gridlet::number child_of(std::u16string_view column) override;
    gridlet::number copy(buffer in) override;
    std::vector<shr::db::column> columns() const override;
    bool take_result(std::span<const shr::db::column> given,
                     const std::function<bool(std::span<value>)>& next) override;
    std::int32_t retrieve_result(std::size_t column_count, const next_row& next) override;
    std::vector<std::byte> get_state(bool whole) override;
    std::int32_t set_state(bool whole, std::span<const std::byte> state) override;
    std::int32_t save_as(std::u16string_view file, std::int32_t type, bool has_headings,
                         std::int32_t encoding) override;
    std::int32_t import_file(std::u16string_view file, std::int32_t type, const import_range& range) override;
    std::int32_t import_text(std::u16string_view text, std::int32_t type, const import_range& range) override;
    std::int32_t import_clipboard(std::int32_t type, const import_range& range) override;
    std::int32_t import_json(std::u16string_view json, const import_range& range, bool by_key,
                             std::u16string& mistake) override;
    std::int32_t retrieve_json(std::u16string_view json, std::u16string& mistake) override;
    std::int32_t import_json_row(std::u16string_view json, std::int32_t row, buffer in,
                                 std::u16string& mistake) override;
    std::u16string export_json(const json_choice& choice) override;
    std::int32_t print_on(const draw::size& room, const next_page& next) override;
    std::int32_t get_pdf(std::string& pdf) override;

    std::shared_ptr<rich_text::rows> share_rows() override;
    HWND letter() const override;
    void show_in(HWND window) override;
    pointed_place under_pointer() override;
    bool choose_under_pointer() override;
    void mark_current_row(const row_mark& mark) override;

  private:
    template <typename Work>
    std::int32_t arrange(const Work& work);
    std::int32_t show_retrieved();
    void lead_on();                  // when a key or click has led to the current row, typing goes on there
    std::uint32_t user_row() const;  // the id of the row that the user is in, or 0
    void go_on_typing();             // keeps typed texts after a retrieval
    void take_saved_documents();
    std::int32_t notify_of_database(event happened, std::initializer_list<value> arguments);
    // The database that child Gridlets read: the own one, or that of a Gridlet which shares the rows.
    const database_access& source() const;
    std::int32_t write_file(std::u16string_view file, std::int32_t type, bool has_headings,
                            std::int32_t encoding);
    template <typename Read>
    std::int32_t import_rows(const Read& read);
    enum class origin { script, clipboard, file };
    user_texts texts_of_user(origin from, bool are_typed);
    std::int32_t import_lines(std::u16string_view given, std::int32_t type, const import_range& range,
                              origin from);
    void leave_to_database(buffer in, std::size_t first, std::size_t count);
    bool define_as_entry(const state_reader& state);
    void take_definition(gridlet::definition given);
    void take_data(std::shared_ptr<row_data> taken);
    std::int32_t show_crosstab();
    summed_graphs graphs_for_state();
    std::u16string get_property(column_place column, property which);
    std::int32_t set_property(column_place column, property which, std::u16string_view text);
    // Call it after each change of the rows or their order. The same row stays the current one, in all
    // Gridlets that share the rows. When it has gone, another one becomes current.
    void keep_current_row();
    std::int32_t find_near(std::uint32_t id, std::int32_t row) const;  // 0 for none
    void follow_current_row();
    void follow_current_rows();
    void rows_leave(std::size_t first, std::size_t count);  // rows of the main buffer are about to leave it
    std::vector<std::shared_ptr<object>> users() const;     // all Gridlets that show these rows
    // Runs the script of `rowchange` if the current row is another one now. Returns `answer`.
    std::int32_t tell_row(std::int32_t answer);
    // Call it with the answer when a script has a text accepted. If the user has started the script and has
    // left the refused text for another control, such as a button "Save", the focus goes back. Returns
    // `answer`.
    std::int32_t lead_to_refused(std::int32_t answer) const;
    // Accepts typed texts in all Gridlets of these rows. Returns the one whose text was refused, or null.
    std::shared_ptr<object> gridlet_refusing_text();
    bool take_texts();  // accepts typed texts before a copy; false when this Gridlet has ended
    std::int32_t apply_filter();
    std::int32_t apply_sort();

    // Calls `work` with the control, which stays until the end, also when a script closes its window. False
    // for data stores, which have no control.
    bool with_view(const std::function<void(view_control&)>& work) const;
    HWND editor() const;  // of the current item; null when none is open
    std::int32_t read_letters(rich_text::letter_format& format) const;
    std::int32_t change_letters(rich_text::letter_format format);
    std::int32_t scroll_page(std::int32_t by);

    std::u16string entry_;                       // the library entry that has the definition; empty for none
    std::unique_ptr<crosstab_source> crosstab_;  // null when there is no crosstab
    summed_graphs graphs_;                       // graphs of a crosstab that came with a state
    database_access database_;

    group_tree groups_{*this};
    gridlet::children children_{*this};
    offered_rows offers_{*this};
    gridlet::looks looks_{*this, groups_, children_};
    edited_text edited_{looks_};
    printing printing_{looks_};

    HWND window_ = nullptr;
    std::int32_t clicked_row_ = 0, clicked_column_ = 0;
    std::int32_t row_ = 0, column_ = 0;           // the numbers of the current row and column
    std::uint32_t current_ = 0;                   // the id of the current row
    std::uint32_t told_row_ = 0;                  // the id of the row for which `rowchange` ran last
    std::int32_t telling_row_ = 0;                // the row for which `rowchange` runs now, or 0
    std::uint32_t lost_at_ = 0;                   // the user's latest act when a timer removed the row
    std::unordered_set<std::uint32_t> selected_;  // ids of the rows that are marked
};

}  // namespace gridlet
