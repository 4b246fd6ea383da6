// The text that is being edited, and what it has to pass before it is an item: the column's type, `required`,
// `check`, then the script of event itemchange.
#pragma once

#include "contents.h"

namespace gridlet {

class edited_text {
  public:
    explicit edited_text(contents& of) : of_(of) {}

    // Of the current item.
    std::int32_t set(std::u16string_view text);
    std::u16string text();
    std::int32_t accept();
    bool forget() { return std::exchange(edited_, std::nullopt).has_value(); }  // false when there is none

    // About the text that was refused last, or the rows of an import.
    const std::u16string& message() const { return message_; }
    void tell(std::u16string message) { message_ = std::move(message); }
    // Why the text was refused, as long as it stands there; empty when a script has told it.
    std::u16string refusal() const { return edited_ ? edited_->refusal : u""; }

  private:
    struct edit {
        std::uint32_t row;  // its id
        std::int32_t column;
        std::u16string text;
        std::u16string refusal = {};
    };

    std::int32_t refuse(const element& column, std::u16string message);
    // Whether the text may stand in the item; its value is then in `item`.
    std::int32_t check(const element& column, std::size_t place, value& item);

    contents& of_;
    std::optional<edit> edited_;
    bool is_accepting_ = false;
    std::u16string message_;
};

}  // namespace gridlet
