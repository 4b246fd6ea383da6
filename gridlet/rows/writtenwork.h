// What an update has written in a transaction that is still open, for whoever counts on it.
#pragma once

#include "shr/database.h"

namespace gridlet {

struct written_work {
    std::shared_ptr<const shr::db::fate> fate;
    // A script that rolls back later knows what it gives up. Before that, the update has failed.
    bool is_told = false;

    bool is_lost() const {
        return *fate == shr::db::fate::lost || (!is_told && *fate == shr::db::fate::rolled_back);
    }
    bool is_settled() const { return *fate != shr::db::fate::open && !is_lost(); }
};

}  // namespace gridlet
