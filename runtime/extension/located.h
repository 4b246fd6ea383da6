// A value that a session was asked for by object and field, by variable, or by array and indexes. A value
// that doesn't exist reads as null, and can't be written.
#pragma once

#include <type_traits>

#include "extensionsession.h"

namespace extension {

class located {
  public:
    located(COB_THIS* session, value_record* record, std::uint16_t group_id)
        : value_({session, record, group_id}, is_wide), is_there_(record) {}

    explicit operator bool() const { return is_there_; }
    const place& where() const { return value_.where(); }
    bool is_null() { return !is_there_ || value_.IsNull(); }
    bool is_any() const;

    // A number that lies in the record itself is read whatever its type is. A value in a cell of its own
    // reads as null if it has another type.
    template <typename Result>
    Result read(Result (value::*get)(), OVBool* is_null) {
        const Result found = is_there_ ? (value_.*get)() : Result();
        bool has_none = this->is_null();
        if constexpr (std::is_pointer_v<Result>) has_none |= !found;
        if constexpr (std::is_same_v<Result, double>) has_none |= value_.GetType() != ov_double;
        if constexpr (std::is_same_v<Result, std::int64_t>) has_none |= value_.GetType() != ov_longlong;
        if (is_null) *is_null = has_none;
        return found;
    }
    template <typename Given, typename Taken>
    OVStatus write(OVStatus (value::*set)(Taken), Given given) {
        return is_there_ ? (value_.*set)(given) : OVStatus{ov_failed};
    }
    void clear() {
        if (is_there_) value_.SetToNull();
    }
    // Returns the value itself, but only for places of type any.
    IOV_Value* show(COV_Session& session, OVBool* is_null);

  private:
    static constexpr bool is_wide = true;  // 8-bit texts are converted before

    value value_;
    bool is_there_;
};

// Find an item by one index for each dimension. reach_item() extends an unbounded array up to the item.
located find_item(COB_THIS* session, OVArray array, const std::int32_t* indexes);
located reach_item(COB_THIS* session, OVArray array, const std::int32_t* indexes);

}  // namespace extension
