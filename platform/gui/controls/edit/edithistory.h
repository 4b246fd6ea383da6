// The changes of a text that can be taken back and brought again.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace gui {

struct text_change {
    std::size_t place;
    std::u16string removed, inserted;
};

class edit_history {
  public:
    // What is typed or deleted letter by letter becomes one change.
    void add(text_change change, bool letter);
    void clear();
    void pause() { joins_ = false; }  // the next letter begins a new change

    // The change to take back, or to make again; null when there is none.
    const text_change* back();
    const text_change* forth();
    bool can_go_back() const { return done_ > 0; }
    bool can_go_forth() const { return done_ < changes_.size(); }

  private:
    static constexpr std::size_t most_units = 4'000'000;

    std::vector<text_change> changes_;
    std::size_t done_ = 0;  // those before it stand in the text
    std::size_t units_ = 0;
    bool joins_ = false;
};

}  // namespace gui
