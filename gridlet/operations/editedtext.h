// The text that is being edited, and what it has to pass before it is an item: the column's type, `required`,
// `check`, then the script of event itemchange.
#pragma once

#include <unordered_set>
#include <utility>

#include "contents.h"
#include "win/cause.h"

namespace gridlet {

class looks;

class edited_text {
  public:
    explicit edited_text(looks& in);

    // Of the current item. Scripts write numbers in their own form, and learn it where theirs is refused.
    std::int32_t set_by_script(std::u16string_view text);
    // What its column does not offer is refused, whatever its type, until it does.
    std::int32_t set(std::u16string_view text, bool is_offered = true);
    std::u16string text();
    // Whether this stands there already, maybe in another form: 12. and 12.00. So does what a script has made
    // of the text when it was accepted.
    bool means(std::u16string_view typed);
    // Makes the typed text the item, unless it is refused; then it stays in the editor. Until the user does
    // something else, a refused text is refused again without running a script, for example when a timer
    // saves: a second message would take the keys by which the user corrects the text.
    std::int32_t accept(bool by_script = false);
    // `begin` notes what stands in the item when the user begins to type. `go_on` is called when rows were
    // retrieved anew while the editor is open: where the item no longer has the accepted text, that text
    // counts as typed again.
    void begin();
    void go_on(std::uint32_t row);
    bool is_accepting() const { return is_accepting_ && edited_; }
    // Whether the rows that the user has worked on may be written. What they began with was never asked for:
    // the first item that lacks a value, or has one that can't be, becomes the current one and is refused as
    // if it had been typed. Unless `leads`, the current item stays and only a message tells of the fault.
    std::int32_t check_rows(bool leads);
    // Forgets the accepted text, which is saved now: when its row is retrieved again, the user sees what
    // others have stored since.
    void rows_are_written();
    // A script has set the item. The script that is asked about a typed text may do so, and then keep its own
    // value. A refused text in this item is forgotten when the script runs because of something that the user
    // has done.
    void item_is_set(std::uint32_t row, std::int32_t column);
    bool forget() { return std::exchange(edited_, std::nullopt).has_value(); }  // false when there is none
    // Takes back the typed text, also what has been accepted since the user began to type: what stood there
    // before is stored again as if the user had typed it. A value that a script has set meanwhile stays.
    void take_back();
    bool has_begun_in(std::uint32_t row, std::int32_t column) const {
        return begun_.row == row && begun_.column == column;
    }
    bool has_begun_here() const;  // in the current item

    bool is_kept(std::uint32_t row) const;  // the row still exists, maybe filtered out

    // About the text that was refused last, or the rows of an import.
    const std::u16string& message() const { return message_; }
    void tell(std::u16string message) { message_ = std::move(message); }
    std::uint32_t typed_row() const { return edited_ && !edited_->is_by_script ? edited_->row : 0; }
    bool is_pending() const { return is_there(); }  // typed, and not accepted yet
    // Why the text was refused, as long as it stands there; empty when a script has told it.
    std::u16string refusal() const { return is_there() ? edited_->refusal : u""; }

  private:
    struct edit {
        std::uint32_t row;  // its id
        std::int32_t column;
        std::u16string text;
        bool is_offered = true, is_by_script = false;
        std::u16string refusal = {};
        bool is_back = false;                       // it stood there before, and is not checked again
        std::optional<std::uint32_t> refused = {};  // the user's latest act when it was refused
    };

    // The item in which the user has begun to type: what stood there, and what the typed text has made of it
    // since. Texts are plain; none is null.
    struct begun_item {
        std::uint32_t row = 0;
        std::int32_t column = 0;
        std::optional<std::u16string> before = {}, made = {};
        bool was_changed = false;
        bool is_set = false;  // by the script that is being asked
    };

    // An accepted text, and that of its item since then.
    struct taken_text {
        std::uint32_t row = 0;
        std::int32_t column = 0;
        std::u16string typed = {}, made = {};
    };

    // Whether the typed text is still that of the current row, which may have been deleted, filtered out or
    // retrieved anew.
    bool is_there() const {
        return edited_ && of_.get_row_id(of_.current_row(), 0) == static_cast<std::int32_t>(edited_->row);
    }
    std::int32_t row_of(const edit& of) const;                                            // its number now
    std::optional<std::u16string> text_in(std::uint32_t row, column_place column) const;  // of the item there
    std::int32_t refuse(const element& column, std::u16string message);
    std::optional<std::u16string> stored_for(const element& column, const edit& typed) const;
    // What keeps the text from being the item; empty for nothing. It is then as it is stored, with its value.
    std::u16string fault_of(const element& column, std::size_t place, std::u16string& text,
                            value& item) const;

    std::optional<std::u16string> plain_text_in(std::uint32_t row, column_place column) const;
    begun_item as_it_stands(std::uint32_t row, column_place column) const;
    bool is_known_refusal(bool by_script) const;
    std::optional<std::int32_t> ask(const element& its_column, std::int32_t row);

    // Columns of a row that may be written, but not with what they hold.
    std::vector<std::int32_t> faults_of(std::int32_t row);

    looks& in_;
    contents& of_;
    std::optional<edit> edited_;
    taken_text taken_;
    begun_item begun_;
    std::unordered_set<std::uint32_t> rows_;  // that texts were accepted in, by their ids
    bool is_accepting_ = false;
    std::u16string message_;
};

}  // namespace gridlet
