// What the user does, and what comes of it.
//
// Each key, press or drop that a thread takes has a number, and what runs because of it knows that number,
// also when it was posted. So it can be told whether the user has asked for a window or a timer has opened
// it, and whether all that the user has begun has ended.
#pragma once

#include <cstddef>
#include <cstdint>

struct MSG;

namespace win {

// Counts one more act, and gives its number. That is the act's time, too, or little later.
std::uint32_t count_act();
std::uint32_t latest_act();
std::uint32_t cause();  // the act that has begun what runs now; 0: a timer or another program
std::uint32_t cause_of(const MSG& taken);  // just now
bool is_by_hand();                         // the latest act has begun what runs now

// The user has answered a question or a window for which a script has waited. If the user has begun that
// script, what follows comes of the answer.
void go_on_by_answer();
// Whether the user has begun what runs now before or by that act. An answer begins nothing.
bool has_run_since(std::uint32_t act);
// Whether what runs now comes of a later act than that one.
bool is_by_hand_since(std::uint32_t act);

// For what runs in its scope.
class brought_about {
  public:
    explicit brought_about(std::uint32_t cause);
    ~brought_about();
    brought_about(const brought_about&) = delete;
    brought_about& operator=(const brought_about&) = delete;

  private:
    const std::size_t depth_;
};

// A loop in which something waits for the user, until that is over.
class waiting_for_people {
  public:
    waiting_for_people();
    ~waiting_for_people();
    waiting_for_people(const waiting_for_people&) = delete;
    waiting_for_people& operator=(const waiting_for_people&) = delete;

  private:
    const std::size_t depth_;
};

}  // namespace win
