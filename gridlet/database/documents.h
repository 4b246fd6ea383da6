// Documents in rows that the user or a script has opened. All others are read from the database when needed.
#pragma once

#include <list>

#include "gridlet.h"
#include "shr/database.h"

namespace gridlet {

struct opened_document {
    std::uint32_t row;      // the row's id
    std::u16string column;  // the name in the definition
    std::string stored;     // the document in the table
    std::string now;        // the document as it is now, to be written
    std::unique_ptr<shown_document> shown;
    struct earlier {
        std::shared_ptr<const shr::db::fate> work;
        std::string stored;  // the document before this transaction
    };
    std::vector<earlier> written = {};  // one for each write, until its transaction has been committed

    bool has_changed() const { return now != stored; }
    // Call it after `now` was written. `work` is the transaction's fate; null when nothing can undo it.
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
using opened_documents = std::list<opened_document>;  // a list, since pointers to its elements are kept

}  // namespace gridlet
