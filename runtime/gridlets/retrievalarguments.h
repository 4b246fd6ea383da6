// Converts the arguments of Retrieve() for the engine.
#pragma once

#include <deque>

#include "gridlets/gridlets.h"
#include "objmgr/arrays.h"
#include "sql/transactions.h"

namespace gridlets {

// The arguments of one call. Texts are not copied, so they must stay valid during the call.
class retrieval_arguments {
  public:
    explicit retrieval_arguments(COB_THIS* session) : session_(session) {}

    // Returns false for objects, and for arrays whose items have different types.
    bool add(const value_record& given) {
        gridlet::argument_values& added = values_.emplace_back();
        added.is_array = given.is_array();
        if (!given.is_array()) return add_item(added, given);
        auto* array = given.is_null() ? nullptr : given.pointer<ob_array>();
        for (std::uint32_t i = 0; array && i < array->size(); ++i)
            if (!add_item(added, *array_item(array, i)) || added.items[i].type != added.items[0].type)
                return false;
        return true;
    }
    std::span<const gridlet::argument_values> all() const { return values_; }

  private:
    bool add_item(gridlet::argument_values& to, const value_record& given) {
        return sql::to_database(session_, given, to.items.emplace_back(), rooms_.emplace_back());
    }

    COB_THIS* session_;
    std::vector<gridlet::argument_values> values_;
    std::deque<std::u16string> rooms_;  // a deque, since values point to these texts
};

}  // namespace gridlets
