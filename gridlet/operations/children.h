// Child Gridlets, whose rows a column offers: their first column is stored, their second one is shown.
#pragma once

#include <map>
#include <unordered_map>

#include "contents.h"

namespace gridlet {

class object;

// The child Gridlets of one Gridlet, by the columns that name them.
class children {
  public:
    explicit children(contents& of) : of_(of) {}

    void end();
    // Lets `retrieve_all` retrieve again, after a change of the definition.
    void forget() { are_retrieved_ = false; }
    // Changes when the rows of any child change.
    std::uint64_t version() const;

    number find(const element& column) const;  // 0 for none
    number make(const element& column);        // has no connection yet; 0 when it can't be made
    // Returns the child of this column, with its rows; null for a column without one.
    std::shared_ptr<object> retrieved(std::u16string_view column);
    // Retrieves the rows of all children, before the texts of their columns are shown. Each child is
    // retrieved only once, and those that want arguments are left to scripts.
    void retrieve_all();
    // Returns the stored value for each text that the column offers; null where two values have one text.
    std::unordered_map<std::u16string, std::optional<std::u16string>> stored_texts(
        std::u16string_view column);
    // The text that people see for the item; null when the child has no row with this value, or no second
    // column.
    std::optional<std::u16string> text(const element& column, const value& item) const;

  private:
    contents& of_;
    std::map<std::u16string, number> all_;  // the keys are made of a column's name and its property `child`
    bool are_retrieved_ = false;
};

// Finds rows of a child Gridlet by the value in their first column.
class offered_rows {
  public:
    explicit offered_rows(contents& of) : of_(of) {}

    std::int32_t find(const value& item);  // 0 for none
    std::u16string text(std::int32_t row) const;

  private:
    contents& of_;
    contents::version seen_;
    std::unordered_map<std::u16string, std::int32_t> rows_;  // row numbers by stored values
};

}  // namespace gridlet
