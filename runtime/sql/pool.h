// A transaction pool: connections that stay open for the next CONNECT with the same settings, in its session
// or in one that this has started.
//
// A connection is counted from before it is opened until after it is closed, so there are never more than the
// maximum. The lock is never held during a call to a database.
#pragma once

#include <chrono>
#include <condition_variable>
#include <list>
#include <mutex>
#include <optional>

#include "shr/database.h"

namespace sql {

class pool : public std::enable_shared_from_this<pool> {
  public:
    static constexpr std::int32_t exhausted = 999;  // the DBMS code when the wait was in vain

    pool(std::size_t minimum, std::size_t maximum, std::chrono::seconds wait)
        : minimum_(minimum), maximum_(maximum), wait_(wait) {}

    // The connection returns to the pool when its last pointer goes. What was not committed is rolled back.
    shr::db::outcome acquire(const shr::db::settings& wanted, std::shared_ptr<shr::db::connection>& taken);
    bool is_exhausted() const;
    // Disconnects idle connections at once, and the others when they come back.
    void close();

  private:
    struct entry {
        shr::db::settings settings;
        std::unique_ptr<shr::db::connection> connection;
    };

    std::optional<entry> take_place(const shr::db::settings& wanted);
    void release(entry returned);

    std::size_t minimum_;
    const std::size_t maximum_;
    const std::chrono::seconds wait_;
    mutable std::mutex lock_;
    std::condition_variable has_place_;
    std::list<entry> idle_;
    std::size_t in_use_ = 0;
    std::size_t leaving_ = 0;  // connections in use that are being disconnected
};

}  // namespace sql
