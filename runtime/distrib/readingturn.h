// Decides which thread reads from a link: the link's own, or one that waits for an answer, which gets it
// sooner by reading itself.
//
// The link's thread leaves the turn to waiting threads, and takes it back when none of them has read for a
// while, since they may be running scripts. It doesn't have the turn while it only waits for bytes, so that a
// waiting thread can take it at any time.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>

namespace distrib {

class reading_turn {
  public:
    // For the link's thread: returns when no other thread has read for a while. False when there is nothing
    // more to read.
    bool wait_for_need();
    // Returns false when another thread has begun to read, or after a failure to read.
    bool take();
    void leave();
    // For threads that wait for an answer. After a failure to read, try_take() returns false.
    bool try_take();
    void give_back(bool has_failed);
    // From now on only the link's thread reads.
    void close();

  private:
    std::mutex lock_;
    std::condition_variable changed_;
    std::uint32_t visits_ = 0, seen_visits_ = 0;  // how often other threads have read
    bool is_taken_ = false, is_closed_ = false, has_failed_ = false;
    bool is_awaited_ = false;  // the link's thread wants to be told when the turn is free
};

}  // namespace distrib
