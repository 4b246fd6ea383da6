// What people do, and what comes of it.
//
// Each key and each press that a thread takes has a number, and what runs because of it knows that number,
// also when it was posted. So it can be told whether somebody has asked for a window himself, or a timer has
// opened it.
#pragma once

#include <cstdint>

struct MSG;

namespace win {

std::uint32_t count_act();  // the number of one more
std::uint32_t latest_act();
std::uint32_t cause();                     // of what runs now; 0: nobody's hand
std::uint32_t cause_of(const MSG& taken);  // just now
bool is_by_hand();                         // nobody has done anything since what has brought this about

// Somebody has answered what has waited for him, such as a script that has opened a window. If his hand has
// brought that about, what follows comes of the answer.
void go_on_by_answer();

// For what runs in its scope.
class brought_about {
  public:
    explicit brought_about(std::uint32_t cause);
    ~brought_about();
    brought_about(const brought_about&) = delete;
    brought_about& operator=(const brought_about&) = delete;

  private:
    const std::uint32_t outer_;
};

}  // namespace win
