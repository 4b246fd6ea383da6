// Whether the other end of a link still works, while somebody waits for its answer.
//
// Scripts may work for hours, so only the time counts in which nothing comes at all. Ends are asked whether
// they are there, and answer beside the scripts. Older ones don't: once they have spoken they have all the
// time that they want.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>

namespace distrib {

class signs_of_life {
  public:
    // Any thread. Each byte makes up for a millisecond, so that single ones keep nobody waiting.
    void moved(std::size_t bytes) { moved_ += bytes; }
    // True for the first time.
    bool spoke(bool answers_questions) {
        answers_questions_ = answers_questions;
        has_spoken_ = true;
        return !was_heard_.exchange(true);
    }

    enum class finding { lively, quiet, lost };
    // For the one who has waited so many milliseconds again.
    finding look(std::size_t waited) {
        constexpr std::size_t usual_pause = 10'000, patience = 60'000;
        if (has_spoken_.exchange(false)) silence_ = asked_at_ = 0;
        silence_ += waited;
        silence_ -= std::min(silence_, moved_.exchange(0));
        if (was_heard_ && !answers_questions_) return finding::lively;
        if (silence_ >= patience) return finding::lost;
        if (!was_heard_ || silence_ < asked_at_ + usual_pause) return finding::lively;
        asked_at_ = silence_;
        return finding::quiet;
    }

  private:
    std::atomic<std::size_t> moved_{0};
    std::atomic<bool> has_spoken_{false}, was_heard_{false}, answers_questions_{false};
    std::size_t silence_ = 0, asked_at_ = 0;  // milliseconds
};

}  // namespace distrib
