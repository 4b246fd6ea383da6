// Decides which thread reads from a link: the link's own, or one that waits for an answer, which gets it
// sooner by reading itself.
//
// The link's thread leaves the turn to waiting threads, and takes it back when none of them has read for a
// while, since they may be running scripts. While the link's thread only waits for bytes it doesn't have the
// turn, so the link is never taken without being read.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace distrib {

class reading_turn {
  public:
    // For the link's thread: returns when nobody else has read for a while. False when there is nothing more
    // to read.
    bool wait_for_need();
    // False when somebody else has begun to read.
    bool take();
    void leave();
    // For others. No turn comes after a failure to read.
    bool try_take();
    void give_back(bool has_failed);
    // The link's thread alone reads what still comes.
    void close();

  private:
    std::mutex lock_;
    std::condition_variable changed_;
    std::uint32_t visits_ = 0, seen_visits_ = 0;  // of others
    bool is_taken_ = false, is_closed_ = false, has_failed_ = false;
    bool is_awaited_ = false;  // the link's thread wants to be told when the turn is free
};

}  // namespace distrib
