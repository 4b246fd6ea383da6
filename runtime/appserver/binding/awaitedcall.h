// The call for whose answer an instance of a component waits. This serves to find rings of calls, in which
// each instance would wait for the next one for ever.
//
// A server knows only the calls of its own instances. So when a call finds an instance busy, that instance is
// asked whether it waits for the caller, and asks in turn the instance that it has called, on whatever
// server. The latest call of a ring is refused, and the others go on.
//
// CORBA programs of other makers don't know this question. A ring through one of them is only noticed by the
// time that the instances wait.
#pragma once

#include <chrono>
#include <mutex>

#include "recording.h"

namespace appserver {

inline constexpr std::string_view ring_question = "_waits_for";
// What latest_in_ring() returns when the last instance that waits has called a program that can't be asked.
// It sorts behind all calls.
inline constexpr std::string_view waits_for_stranger = "?";

class awaited_call {
  public:
    explicit awaited_call(std::string instance) : instance_(std::move(instance)) {}

    // The instance counts as waiting while this object exists. `of` may be null.
    class entry {
      public:
        entry(awaited_call* of, orb::handle called);
        ~entry();
        entry(const entry&) = delete;
        entry& operator=(const entry&) = delete;

      private:
        awaited_call* const of_;
    };

    // `instances` are the ids of those that already wait for this one, the caller first. Returns the latest
    // call of the ring, which ends with the id of its caller; empty without a ring.
    std::string latest_in_ring(const std::string& instances) const;
    // Whether the instance has waited for one answer at least that long.
    bool lasts(std::chrono::seconds time) const;

  private:
    const std::string instance_;
    mutable std::mutex lock_;
    held_reference called_;
    std::string begin_;  // time and caller of the call; sorts by time
    std::chrono::steady_clock::time_point since_;
};

}  // namespace appserver
