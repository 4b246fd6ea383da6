// What a session keeps of its databases.
#pragma once

#include "objmgr/attachments.h"
#include "objmgr/session.h"
#include "sql/transactions.h"

namespace sql {

class pool;

struct databases {
    // In the order in which the objects were first connected. The record of an object stays while the object
    // lives, so that a statement whose event has disconnected the object, and even connected it again, can
    // still report to it.
    std::vector<transaction> records;
    std::shared_ptr<sql::pool> pool;  // other sessions read it under the session's lock
    bool had_pool = false;            // the session had a pool, and makes no other
    bool have_failed = false;         // the program has ended with an error; other sessions read this, too
    shr::db::outcome refused;         // the last failure to commit what was left open, for take_refusal()
    std::uint32_t last_event = 1;
    // The numbers of the running events, each of which waits for the next.
    std::vector<std::uint32_t> events{last_event};
};

inline databases* databases_of(const COB_THIS* session) { return session->attached->find<databases>(); }
// Returns a list of the records that are connected now. Scripts can't change this list.
std::vector<transaction> connected_records(const COB_THIS* session);

}  // namespace sql
