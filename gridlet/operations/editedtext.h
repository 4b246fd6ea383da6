// The text that is typed into an item. It becomes the item's value when it fits the column's type, `required`
// and `check`, and the script of the event `itemchange` does not refuse it.
#pragma once

#include <unordered_set>

#include "contents.h"

namespace gridlet {

class looks;

class edited_text {
  public:
    explicit edited_text(looks& in);

    // Notes a text for the current item, which `accept` stores. `is_offered` is false for letters with which
    // nothing in the column's list begins: they are refused until the list has such a text. `by_script` is
    // true for SetText().
    std::int32_t set(std::u16string_view text, bool is_offered = true, bool by_script = false);
    std::u16string text();
    // Whether an editor may keep showing this text, since the current item has that value already, such as
    // 12.00 for "12.". An accepted text also stays when the script of `itemchange` has decided on another
    // value.
    bool means(std::u16string_view typed) const;
    // Stores the typed text, unless it is refused; then it stays in the editor. When a timer calls this, a
    // text that was refused before is refused again without running a script: another message would take the
    // keys by which the user corrects the text.
    std::int32_t accept(bool by_script = false);
    bool is_accepting() const { return asked_.has_value(); }
    // Call it after rows were retrieved while the user types. An accepted text whose value the retrieval has
    // replaced counts as typed again.
    void go_on();
    // Whether the rows that the user has worked on may be written. In a new row, values that the user has not
    // typed are checked here for the first time. When an item is empty but required, or its `check` fails, it
    // becomes the current item and is refused as if it had been typed. When `leads` is false, the current
    // item stays and only message() tells of the fault.
    std::int32_t check_rows(bool leads);
    void rows_are_written();
    // Call it when a script sets an item. The script of `itemchange` may set the item in place of the typed
    // text. When a command of the user sets an item, a refused text there is forgotten.
    void item_is_set(std::uint32_t row, std::int32_t column);
    void forget();
    // Forgets the typed text and stores again the value that the item had before the user began to type, also
    // when some of the text was accepted since. A value that something else has set later stays.
    void take_back();
    bool has_begun_here() const { return has_begun_in(current_record(), of_.get_column()); }

    // Why the last text was refused, or what was wrong with an import, a filter or an order.
    const std::u16string& message() const { return message_; }
    void tell(std::u16string message) { message_ = std::move(message); }
    std::uint32_t typed_row() const {
        return typed_.its_state == state::pending && !typed_.is_by_script ? item_.row : 0;
    }
    // Whether the current item has a typed text that is still to be accepted.
    bool is_pending() const { return typed_.its_state == state::pending && has_begun_here(); }
    // Why the text of the current item was refused; empty when a script has told the user.
    std::u16string refusal() const { return is_pending() ? typed_.refusal : u""; }

  private:
    enum class state : std::uint8_t { saved, accepted, pending };
    struct typed_text {
        std::u16string text = {};
        state its_state = state::saved;
        bool is_offered = true, is_by_script = false;
        std::u16string refusal = {};
        std::uint32_t refused = 0;  // the user's latest act when the text was refused
    };
    // The item that the text is for: its value before the user began to type, and after the last text was
    // accepted, both as plain text. Null values have no text.
    struct begun_item {
        std::uint32_t row = 0;  // the row's id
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
    bool is_kept() const;  // whether the row still exists, maybe filtered out

    // Returns why the typed text can't be stored, or nothing. Sets `text` as scripts get it, and the value.
    std::u16string fault_of(const element& column, std::size_t place, std::u16string& text,
                            value& item) const;
    std::optional<std::u16string> stored_for(const element& column) const;
    std::int32_t ask(event about);  // runs the script of an event about the text in `asked_`
    std::int32_t refuse(const element& column, std::u16string fault);
    void store(const value& item);
    void restore();

    // Numbers of the columns whose items in this row are empty but required, or fail their `check`.
    std::vector<std::int32_t> faults_of(std::int32_t row);

    looks& in_;
    contents& of_;
    typed_text typed_;
    begun_item item_;
    std::optional<std::u16string> asked_;     // the text that a script is being asked about
    std::unordered_set<std::uint32_t> rows_;  // rows with accepted texts, until these are saved
    std::u16string message_;
};

}  // namespace gridlet
