// Documents of rows that the user or a script has opened. All others lie in the database alone.
#pragma once

#include <list>

#include "gridlet.h"
#include "shr/database.h"

namespace gridlet {

struct opened_document {
    std::uint32_t row;      // its id
    std::u16string column;  // as the definition names it
    std::string stored;     // what the table has
    std::string now;        // what it is to have
    std::unique_ptr<shown_document> shown;
    struct earlier {
        std::shared_ptr<const shr::db::fate> work;
        std::string stored;  // before it
    };
    std::vector<earlier> written = {};  // in transactions that were open then

    bool has_changed() const { return now != stored; }
    // The table has what is to be there. Null: for good.
    void keep(std::shared_ptr<const shr::db::fate> work) {
        if (work) written.push_back({std::move(work), std::move(stored)});
        stored = now;
    }
    void bring_back_lost() {
        std::erase_if(written, [](const earlier& each) { return *each.work == shr::db::fate::committed; });
        for (; !written.empty() && *written.back().work == shr::db::fate::lost; written.pop_back())
            stored = std::move(written.back().stored);
    }
};
using opened_documents = std::list<opened_document>;  // they stay where they are

}  // namespace gridlet
