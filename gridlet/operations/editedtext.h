// The text that is being edited, and what it has to pass before it is an item: the column's type, `required`,
// `check`, then the script of event itemchange.
#pragma once

#include <unordered_set>

#include "contents.h"

namespace gridlet {

class looks;

class edited_text {
  public:
    explicit edited_text(looks& in);

    // Of the current item. What its column does not offer is refused, whatever its type, until it does.
    // Scripts write numbers in their own form, and learn it where theirs is refused.
    std::int32_t set(std::u16string_view text, bool is_offered = true, bool by_script = false);
    std::u16string text();
    // Whether this stands there already, maybe in another form: 12. and 12.00. So does what a script has made
    // of the text when it was accepted.
    bool means(std::u16string_view typed) const;
    // Makes the typed text the item, unless it is refused; then it stays in the editor. Until the user does
    // something else, a refused text is refused again without running a script, for example when a timer
    // saves: a second message would take the keys by which the user corrects the text.
    std::int32_t accept(bool by_script = false);
    bool is_accepting() const { return asked_.has_value(); }
    // The rows were retrieved anew while the user types. What was accepted there, and not saved, counts as
    // typed again.
    void go_on();
    // Whether the rows that the user has worked on may be written. What they began with was never asked for:
    // the first item that lacks a value, or has one that can't be, becomes the current one and is refused as
    // if it had been typed. Unless `leads`, the current item stays and only a message tells of the fault.
    std::int32_t check_rows(bool leads);
    void rows_are_written();
    // A script has set the item. The script that is asked about a typed text may do so, and then keeps its
    // own value. A refused text in this item is forgotten when the script runs because of something that the
    // user has done.
    void item_is_set(std::uint32_t row, std::int32_t column);
    void forget();
    // Takes back the typed text, also what has been accepted since the user began to type: what stood there
    // before is stored again as if the user had typed it. A value that a script has set meanwhile stays.
    void take_back();
    bool has_begun_here() const { return has_begun_in(current_record(), of_.get_column()); }

    // About the text that was refused last, or the rows of an import.
    const std::u16string& message() const { return message_; }
    void tell(std::u16string message) { message_ = std::move(message); }
    std::uint32_t typed_row() const {
        return typed_.its_state == state::pending && !typed_.is_by_script ? item_.row : 0;
    }
    // Whether a typed text is still to be accepted in the current row, which may be another one since the
    // text's own row was deleted, filtered out or retrieved anew.
    bool is_pending() const { return typed_.its_state == state::pending && has_begun_here(); }
    // Why the text was refused, as long as it stands there; empty when a script has told it.
    std::u16string refusal() const { return is_pending() ? typed_.refusal : u""; }

  private:
    enum class state : std::uint8_t { saved, accepted, pending };
    struct typed_text {
        std::u16string text = {};
        state its_state = state::saved;
        bool is_offered = true, is_by_script = false;
        std::u16string refusal = {};
        std::uint32_t refused = 0;  // the user's latest act when it was refused
    };
    // The item that the text is for: what stood there before, and what the text has made of it. These are
    // plain texts; none is null.
    struct begun_item {
        std::uint32_t row = 0;  // its id
        std::int32_t column = 0;
        std::optional<std::u16string> before = {}, made = {};
        bool was_changed = false;
    };

    std::uint32_t current_record() const {
        return static_cast<std::uint32_t>(of_.get_row_id(of_.current_row(), 0));
    }
    bool has_begun_in(std::uint32_t row, std::int32_t column) const {
        return item_.row == row && item_.column == column;
    }
    begun_item as_it_stands(std::uint32_t row, std::int32_t column) const;
    bool is_as_made() const { return as_it_stands(item_.row, item_.column).before == item_.made; }
    bool is_kept() const;  // the row still exists, maybe filtered out

    // What keeps the text from being the item; empty for nothing. It is then as it is stored, with its value.
    std::u16string fault_of(const element& column, std::size_t place, std::u16string& text,
                            value& item) const;
    std::optional<std::u16string> stored_for(const element& column) const;
    std::int32_t ask(event about);  // the script, about the text
    std::int32_t refuse(const element& column, std::u16string fault);
    void store(const value& item);
    void restore();

    // Columns of a row that may be written, but not with what they hold.
    std::vector<std::int32_t> faults_of(std::int32_t row);

    looks& in_;
    contents& of_;
    typed_text typed_;
    begun_item item_;
    std::optional<std::u16string> asked_;     // the text that a script is being asked about
    std::unordered_set<std::uint32_t> rows_;  // that texts were accepted in, by their ids
    std::u16string message_;
};

}  // namespace gridlet
