// The steps in which a text was changed, whatever kind of text it is: they can be taken back, one after the
// other, and made again. Either way the selection from that moment comes back, too.
#pragma once

#include <cstddef>
#include <deque>
#include <utility>

namespace gui {

// Letters that are typed one after the other in a line are one step, and so are letters that are erased so.
enum class text_step : unsigned char {
    alone,
    begins,  // a letter that begins a line, or replaces what was selected
    letter,
    erased,
    follows  // a change that the control adds to the last step by itself
};

constexpr bool goes_on(text_step last, text_step next) {
    if (next == text_step::letter) return last == text_step::begins || last == text_step::letter;
    return next == text_step::follows || (next == text_step::erased && last == next);
}

// `Change` has `join`, which takes the next change in or returns false, and `units`, its length.
template <class Change, class Selection>
class text_history {
  public:
    struct step {
        Change change;
        Selection before, after;
        text_step kind = text_step::alone;
    };

    explicit text_history(std::size_t most_units) : most_units_(most_units) {}

    void add(step made) {
        while (can_go_forth()) {
            units_ -= steps_.back().change.units();
            steps_.pop_back();
        }
        if (!join(made)) {
            units_ += made.change.units();
            steps_.push_back(std::move(made));
        }
        // The last step is kept, however large it is.
        while (steps_.size() > 1 && (depth_ ? steps_.size() > depth_ : units_ > most_units_)) {
            units_ -= steps_.front().change.units();
            steps_.pop_front();
        }
        done_ = steps_.size();
        is_open_ = true;
    }
    void clear() {
        steps_.clear();
        done_ = units_ = 0;
        is_open_ = false;
    }
    void pause() { is_open_ = false; }                     // the next letter begins a new step
    void set_depth(std::size_t steps) { depth_ = steps; }  // 0: as many as have room

    // The step to take back, or to make again; null when there is none.
    const step* back() {
        if (!can_go_back()) return nullptr;
        is_open_ = false;
        return &steps_[--done_];
    }
    const step* forth() {
        if (!can_go_forth()) return nullptr;
        is_open_ = false;
        return &steps_[done_++];
    }
    bool can_go_back() const { return done_ > 0; }
    bool can_go_forth() const { return done_ < steps_.size(); }

  private:
    bool join(const step& next) {
        if (steps_.empty() || !goes_on(steps_.back().kind, next.kind)) return false;
        step& last = steps_.back();
        if (next.kind != text_step::follows && !(is_open_ && last.after == next.before)) return false;
        const std::size_t before = last.change.units();
        if (!last.change.join(next.change)) return false;
        units_ += last.change.units() - before;
        last.after = next.after;
        return true;
    }

    std::deque<step> steps_;
    std::size_t done_ = 0;  // how many steps are in the text; the others were taken back
    std::size_t units_ = 0, most_units_, depth_ = 0;
    bool is_open_ = false;  // the next letter may join the last step
};

}  // namespace gui
