// Documents of rows that somebody has opened. All others lie in the database alone.
#pragma once

#include <list>

#include "gridlet.h"

namespace gridlet {

struct opened_document {
    std::uint32_t row;      // its id
    std::u16string column;  // as the definition names it
    std::string stored;     // what the table has
    std::string now;        // what it is to have
    std::unique_ptr<shown_document> shown;

    bool has_changed() const { return now != stored; }
};
using opened_documents = std::list<opened_document>;  // they stay where they are

}  // namespace gridlet
