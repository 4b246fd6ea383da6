// Gridlets whose rows a column offers: the first column of them is stored, the second shown.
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
    // After a change of the definition all children are retrieved again.
    void forget() { are_retrieved_ = false; }
    // Changes with their rows.
    std::uint64_t version() const;

    number find(const element& column) const;  // 0 for none
    number make(const element& column);        // without a connection; 0 when it can't be made
    // With its rows; null for a column that offers none.
    std::shared_ptr<object> retrieved(std::u16string_view column);
    // Retrieves the rows of all children, before the texts of their columns are shown. Each child is
    // retrieved only once, and those that want arguments are left to scripts.
    void retrieve_all();
    // What is stored for each text that the column offers; nothing where two rows have one text.
    std::unordered_map<std::u16string, std::optional<std::u16string>> stored_texts(
        std::u16string_view column);
    // What people see of the item; empty when no row offers it.
    std::optional<std::u16string> text(const element& column, const value& item) const;

  private:
    contents& of_;
    std::map<std::u16string, number> all_;  // by columns and entries
    bool are_retrieved_ = false;
};

// The rows of one that is a child, by what they offer.
class offered_rows {
  public:
    explicit offered_rows(contents& of) : of_(of) {}

    std::int32_t find(const value& item);  // 0 for none
    std::u16string text(std::int32_t row) const;

  private:
    contents& of_;
    contents::version seen_;
    std::unordered_map<std::u16string, std::int32_t> rows_;  // by the values of the first column
};

}  // namespace gridlet
