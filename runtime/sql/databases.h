// What a session keeps of its databases.
#pragma once

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "sql/transactions.h"

namespace sql {

class pool;

struct databases {
    // In the order of their connects. The record of an object stays while the object lives, so that a
    // statement whose event has disconnected it, and even connected it again, still knows whom to tell.
    std::vector<transaction> records;
    std::shared_ptr<sql::pool> pool;  // other sessions read it under the session's lock
    bool had_pool = false;            // and makes no other
    bool have_failed = false;         // with the program; other sessions read it as well
    shr::db::outcome refused;         // see take_refusal
    std::uint32_t last_event = 1;
    std::vector<std::uint32_t> events{last_event};  // that run, each of which waits for the next
};

inline databases* databases_of(const COB_THIS* session) { return session->attached->find<databases>(); }
// A copy, which scripts can't change.
std::vector<transaction> connected_records(const COB_THIS* session);

}  // namespace sql
