// What people do, and what comes of it.
//
// Each key, press or drop that a thread takes has a number, and what runs because of it knows that number,
// also when it was posted. So it can be told whether somebody has asked for a window himself, or a timer has
// opened it, and whether all that he has begun has ended.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>

struct MSG;

namespace win {

// The number of one more. It is its time, too, or little later, unless it was pressed earlier and has waited.
std::uint32_t count_act();
std::uint32_t count_act(std::uint32_t pressed_at);
std::uint32_t latest_act();
std::uint32_t cause();                     // of what runs now; 0: nobody's hand
std::uint32_t cause_of(const MSG& taken);  // just now
bool is_by_hand();                         // nobody has done anything since what has brought this about

// Somebody has answered what has waited for him, such as a script that has opened a window. If his hand has
// brought that about, what follows comes of the answer.
void go_on_by_answer();

// All that people have done until some moment.
struct past {
    std::uint32_t act, time;
};
past all_until_now();
// Whether somebody has brought about what runs now by something that he did later. A key that he had pressed
// before that moment, and that has waited, doesn't count.
bool is_by_hand_since(const past& then);

// What runs comes of a text that was taken while somebody types it. Where it leads him he goes when he has
// done, as if it had been taken then.
bool is_ahead_of_him();

// A script that has been called from outside, until it ends. Those that begin later have higher numbers.
class running_script {
  public:
    running_script();
    ~running_script();
    running_script(const running_script&) = delete;
    running_script& operator=(const running_script&) = delete;

  private:
    const std::size_t depth_;
};
std::uint32_t current_script();            // 0: none, or it waits for what runs now
bool is_unfinished(std::uint32_t script);  // it runs, or waits
std::uint32_t next_script();               // the one that is about to begin

// For what runs in its scope.
class brought_about {
  public:
    explicit brought_about(std::uint32_t cause, bool is_ahead = false);
    ~brought_about();
    brought_about(const brought_about&) = delete;
    brought_about& operator=(const brought_about&) = delete;

  private:
    const std::size_t depth_;
};

// A loop in which something waits for people, until that is over.
class waiting_for_people {
  public:
    waiting_for_people(bool (*is_over)(void*), void* of);
    ~waiting_for_people();
    waiting_for_people(const waiting_for_people&) = delete;
    waiting_for_people& operator=(const waiting_for_people&) = delete;

  private:
    const std::size_t depth_;
};

// Runs when the latest of these loops ends. It posts what is to follow, and runs no script.
void when_answered(std::function<void()> then);

// What somebody has begun by hand, and what neither has ended nor waits for him.
struct unfinished_work {
    std::uint32_t act;    // that has begun it
    std::uint32_t since;  // it runs, or could go on if nothing lay above it
    bool is_held_up;      // by that
    std::uint32_t awake;  // as long as somebody has asked for it, but for times when the thread stood still
};
std::optional<unfinished_work> work_by_hand();

}  // namespace win
