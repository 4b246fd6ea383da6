// Tells which of the user's acts has caused the code that runs.
//
// Each key, press or drop that a thread takes is an act and has a number. Code that runs because of it finds
// that number by cause(), also when it runs later by a posted message. So it can be told whether the user has
// asked for a window or a timer has opened it, and whether all that the user has begun has ended.
#pragma once

#include <cstddef>
#include <cstdint>

struct MSG;

namespace win {

// Counts a new act and returns its number: the tick count at that moment, or slightly more.
std::uint32_t count_act();
std::uint32_t latest_act();
std::uint32_t cause();  // the act that has begun the code that runs now; 0: a timer or another program has
std::uint32_t cause_of(const MSG& taken);  // the act behind a message that has just been taken, or 0
bool is_by_user();                         // whether the latest act has begun the code that runs now

// Call it when the user has answered a question or window for which a script has waited. If the user has
// begun that script, the answer becomes the cause of what it does from now on.
void go_on_by_answer();
// Whether this act or an earlier one has begun the code that runs now. An answer (see go_on_by_answer)
// doesn't count as its beginning.
bool has_run_since(std::uint32_t act);

// Sets the cause, as cause() gives it, for the code that runs in its scope.
class brought_about {
  public:
    explicit brought_about(std::uint32_t cause);
    ~brought_about();
    brought_about(const brought_about&) = delete;
    brought_about& operator=(const brought_about&) = delete;

  private:
    const std::size_t depth_;
};

// Marks a loop that waits for the user, such as that of a message box, while the loop runs.
class waiting_for_user {
  public:
    waiting_for_user();
    ~waiting_for_user();
    waiting_for_user(const waiting_for_user&) = delete;
    waiting_for_user& operator=(const waiting_for_user&) = delete;

  private:
    const std::size_t depth_;
};

}  // namespace win
