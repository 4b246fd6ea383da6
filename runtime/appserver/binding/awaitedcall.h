// What an instance of a component waits for, so that a ring of calls is noticed: each would wait for the next
// one for ever.
//
// A server knows only whom its own instances have called. So a call that finds an instance busy has it asked
// whether it waits for the caller itself, and this one asks whom it has called, wherever that is. The latest
// call of a ring is refused, and the others go on.
//
// Programs of others don't know the question, and tell nobody whom they work for. One that calls back is only
// noticed by the time that both wait, and looks like any other client.
#pragma once

#include <chrono>
#include <mutex>

#include "recording.h"

namespace appserver {

inline constexpr std::string_view ring_question = "_waits_for";
// In place of the latest call, when the last one of those who wait has called a program that can't be asked.
// It sorts behind all calls.
inline constexpr std::string_view waits_for_stranger = "?";

class awaited_call {
  public:
    explicit awaited_call(std::string instance) : instance_(std::move(instance)) {}

    // The instance waits as long as this lasts. Without one nobody does.
    class entry {
      public:
        entry(awaited_call* of, orb::handle called);
        ~entry();
        entry(const entry&) = delete;
        entry& operator=(const entry&) = delete;

      private:
        awaited_call* const of_;
    };

    // The instances are those that wait for this one, from the call that is looked at. Gives the latest call
    // of the ring, which ends with its caller's id; empty without a ring.
    std::string latest_in_ring(const std::string& instances) const;
    // Whether the instance has waited so long for one answer.
    bool lasts(std::chrono::seconds time) const;

  private:
    const std::string instance_;
    mutable std::mutex lock_;
    held_reference called_;
    std::string begin_;  // sorts by time; no two calls have the same
    std::chrono::steady_clock::time_point since_;
};

}  // namespace appserver
