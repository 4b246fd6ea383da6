// One Gridlet: what scripts ask of it, over the parts that do the work.
//
// Each operation of scripts is a member; the files of this folder have their bodies, which are thin. What it
// holds stands in contents.h, with what an operation has to observe. Each part knows that and little else:
// the text being edited (editedtext.h), groups that open and close (grouptree.h), Gridlets that columns offer
// (children.h), how all of it looks (view/looks.h), and printing (view/printing.h).
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "contents.h"
#include "editedtext.h"
#include "gridlet/compute/crosstab.h"
#include "gridlet/exchange/import.h"
#include "gridlet/exchange/state.h"
#include "gridlet/view/printing.h"
#include "win/cause.h"

namespace gridlet {

class object;
class view_control;

// Null for one that has gone.
std::shared_ptr<object> find_gridlet(number wanted);
number make_gridlet(host& session);
void end_gridlet(number ended);

class object final : public contents {
  public:
    object(gridlet::number number, gridlet::host& host);

    void end();
    void connection_ends(const shr::db::connection& ended) { database_.connection_ends(ended); }
    // Whoever has ended the transaction of an update: what it has lost are changes again.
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

    // Whoever has gone to a record, or types there, stays when a filter or a retrieval takes it away, unless
    // a script leads him elsewhere after that. What brings him back may run scripts.
    void begin_typing();
    void go_on_from_here() { taken_away_ = {}, left_ = {}, forget_asked(); }  // he has chosen the current row
    void show_again(std::uint32_t record);  // that a filter has hidden, and he is about to go to
    // A row as people have seen it. Its key finds it when it has been retrieved or inserted anew since.
    struct seen_row {
        std::uint32_t id = 0;
        std::u16string key = {};
        bool operator==(const seen_row&) const = default;
    };
    std::vector<std::size_t> key_places() const;
    seen_row see_row(std::int32_t row, const std::vector<std::size_t>& its_key) const;
    std::uint32_t id_of_seen(const seen_row& seen) const;
    // He has gone there, but a script has hidden or deleted it just then.
    void await(std::uint32_t record, std::int32_t column);
    bool is_taken_away(std::uint32_t record) const { return record && taken_away_.record == record; }
    bool has_lost_record() const { return taken_away_.record == gone; }
    void bring_back(std::uint32_t record);
    // After each script, but not within one that is told of a row. What is out of sight waits for his next
    // key.
    void script_has_ended() {
        if (!telling_row_) forget_asked(), led_by_command_ = 0;
        left_.is_over |= can_be_seen();
    }
    void bring_back_awaited(bool is_at_work, bool goes_on);
    void bring_back_meant(bool has_left);  // the same where nobody works
    std::uint32_t awaited_record() const;  // that his next key is for; 0: for the current one
    // Where a script has led him while he was typing, he goes when he has done.
    void lead_later_to(HWND focus) { led_to_.focus = focus; }
    void forget_lead() { led_to_ = {}; }
    bool is_led() const { return led_to_.record || led_to_.focus; }
    void follow_lead();
    // Others have taken it, and he goes nowhere until he chooses. Where his own command was it he goes on,
    // unless he types as if it were there.
    bool misses_record() const { return has_lost_record() && !taken_away_.is_known; }
    void miss_record() { taken_away_.is_known = false; }

    // What its window needs beside the operations of scripts.
    void note_click(std::int32_t row, std::int32_t column);
    void set_width(column_place column, std::int32_t width);
    // As `ole_activate`; whoever has asked in this window gets a message when no program shows the document.
    std::int32_t run_document(std::int32_t row, column_place column, std::int32_t verb, HWND asked_by);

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
    std::int32_t meant_row(std::int32_t row) const override;
    void note_given_row(std::int32_t row) override;
    void note_told_row(std::int32_t row) override;
    void note_counted_rows() override;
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
    // Around whatever makes all rows anew, for each Gridlet that shows them.
    void note_typed_records();
    void find_typed_records();
    // What runs comes neither of a timer nor of a text that he is still typing.
    static bool is_his_command();
    std::uint32_t his_record() const;  // in which he types, or would, or that he has chosen; 0 for none
    bool put_back(std::uint32_t record);
    bool is_typing() const;
    bool stays_at_work() const;
    bool is_only_followed() const;
    void note_lead(std::uint32_t record, std::int32_t column);
    void take_away(std::uint32_t record);
    void note_asked_row();
    bool can_be_seen() const;  // no question or response window keeps him from it
    void note_left_row();
    bool has_lost_left_row() const;
    void follow_asked_rows();
    void lead_to(std::int32_t row);  // by a script
    bool has_lost(std::uint32_t record) const;
    bool means_lost_record(std::int32_t row) const;  // 0: the current one
    void note_typed_record();
    void find_typed_record();
    void note_new_row(rows::row row);
    std::unordered_set<std::u16string> retrieved_keys() const;
    bool is_among_its_own() const;
    bool hold_new_argument() const;  // all rows that are shown
    void keep_new_rows();
    void keep_new_row();
    bool is_typed_record(rows::row row) const;
    void find_typed_row();
    std::u16string key_of(rows::row row, const std::vector<std::size_t>& places) const;
    void note_rows_around();
    void find_rows_around();
    // Its rows are others now, and may bring that record again.
    void wait_for_typed_record();
    void take_saved_documents();
    std::int32_t notify_of_database(event happened, std::initializer_list<value> arguments);
    // The names that its columns offer come from there: its own database, or that of others who show the same
    // rows.
    const database_access& source() const;
    template <typename Read>
    std::int32_t import_rows(const Read& read);
    people_texts texts_of_people(int this_year);
    void leave_to_database(buffer in, std::size_t first, std::size_t count);
    bool define_as_entry(const state_reader& state);
    void take_definition(gridlet::definition given);
    void take_data(std::shared_ptr<row_data> taken);
    std::int32_t show_crosstab();
    summed_graphs graphs_for_state();
    std::u16string get_property(column_place column, property which);
    std::int32_t set_property(column_place column, property which, std::u16string_view text);
    bool take_copy(const std::shared_ptr<object>& from, buffer in);
    // After each change of the rows, or of their order: the same row stays the current one, in all Gridlets
    // that show them. There always is one when there are rows.
    void keep_current_row();
    std::int32_t find_near(std::uint32_t id, std::int32_t row) const;  // 0 for none
    void follow_current_row();
    void follow_current_rows();
    void rows_leave(std::size_t first, std::size_t count);  // that are shown: others become the current ones
    std::vector<std::shared_ptr<object>> users() const;     // all that show these rows
    // The last step of whatever may have made another row the current one: a script is told. Gives the
    // answer.
    std::int32_t tell_row(std::int32_t answer);
    // What has been typed counts, in whichever Gridlet of these rows. The one whose text was refused, else
    // null.
    std::shared_ptr<object> who_refuses_text();
    bool take_texts();  // for a copy, which goes without what was refused. False when this one has ended
    std::int32_t apply_filter();
    std::int32_t apply_sort();

    // Scripts may close the window meanwhile: the control stays until the work is done. False without one.
    bool with_view(const std::function<void(view_control&)>& work) const;
    HWND editor() const;  // of the current item; null while none is edited
    std::int32_t read_letters(rich_text::letter_format& format) const;
    std::int32_t change_letters(rich_text::letter_format format);
    std::int32_t scroll_page(std::int32_t by);

    std::u16string entry_;  // the name of the one that has the definition; empty for none
    std::unique_ptr<crosstab_source> crosstab_;  // null when what was retrieved is shown
    summed_graphs graphs_;                       // of a crosstab that came as a state
    database_access database_;

    group_tree groups_{*this};
    gridlet::children children_{*this};
    offered_rows offers_{*this};
    gridlet::looks looks_{*this, groups_, children_};
    edited_text edited_{looks_};
    printing printing_{looks_};

    HWND window_ = nullptr;
    std::int32_t clicked_row_ = 0, clicked_column_ = 0;
    std::int32_t row_ = 0, column_ = 0;  // the current ones
    std::uint32_t current_ = 0;          // the id of that row
    std::uint32_t told_row_ = 0;         // the id of the current row that scripts know of
    std::int32_t telling_row_ = 0;       // a script is being told of it
    bool returns_ = false;               // to a record; a script that is told may lead elsewhere
    // What a script means by the numbers that it has got from `get_row`, until it ends.
    struct asked_rows {
        std::uint32_t script = 0;
        std::uint32_t record = 0;
        std::unordered_set<std::int32_t> rows = {};
        bool is_refused = false;   // to delete one; a script that asks again means whatever stands there
        bool has_counted = false;  // all rows since: numbers are what they say
        struct place {
            std::int32_t number, row;  // as the script knows it, and where others have moved it
            std::uint32_t id;
        };
        std::vector<place> places = {};  // the latest ones
        void forget_record() { record = 0, rows.clear(), is_refused = has_counted = false; }
    };
    mutable std::vector<asked_rows> all_asked_;
    asked_rows& asked() const;  // by the script that runs
    void forget_asked() { asked() = {win::current_script()}; }
    // The current record before others have changed the rows behind a question. The command that has asked it
    // means no other one.
    struct {
        std::uint32_t record = 0, script = 0;
        bool is_over = false;  // he sees the list again
    } left_;
    std::uint32_t led_by_command_ = 0;  // the record to which his own has led him, until it ends
    static constexpr std::uint32_t gone = ~0U;
    struct {
        std::uint32_t record = 0;  // `gone` when nothing brings it back
        std::int32_t column = 0;
        bool is_begun = false;      // he has typed there, or it is new
        bool is_meant = false;      // by a script that has gone back to it, or by his own choice
        bool is_known = false;      // to him, whose own command it was
        std::uint32_t seen_at = 0;  // when he could see it first; 0: not yet
    } taken_away_;
    struct {
        std::uint32_t record = 0;  // 0: he stays in the row
        std::int32_t column = 0;
        HWND focus = nullptr;
    } led_to_;
    // In which somebody types, with its key, or with all that it has.
    struct {
        std::uint32_t id = 0;
        struct part {
            std::u16string name;
            value item;
            std::u16string text = {};
            std::size_t column = 0;
        };
        std::vector<part> key = {};
        // No table has a new row: it is kept here until the rows come again among which it stood.
        std::optional<gridlet::rows> added = {};
        std::size_t place = 0;
        std::u16string arguments = {};
        std::unordered_set<std::u16string> others = {};  // the keys of those rows
    } typed_;
    std::unordered_map<std::uint32_t, std::u16string> around_;  // the keys of those to which he may go on
    std::unordered_set<std::uint32_t> selected_;                // by their ids
};

}  // namespace gridlet
