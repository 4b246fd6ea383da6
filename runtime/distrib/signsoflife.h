// Finds out whether the other end of a link still works, while a thread waits for its answer.
//
// Scripts may work for hours, so only silence counts: the other end is asked whether it is there, and its
// link answers even while scripts run. Older versions don't answer; once they have sent anything, they are
// never given up.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>

namespace distrib {

class signs_of_life {
  public:
    // Any thread reports bytes sent or received. Each cancels only a millisecond of silence, so single bytes
    // don't keep a link alive.
    void moved(std::size_t bytes) { moved_ += bytes; }
    // Called when a record has arrived. Returns true for the first one.
    bool spoke(bool answers_questions) {
        answers_questions_ = answers_questions;
        has_spoken_ = true;
        return !was_heard_.exchange(true);
    }

    enum class finding { lively, quiet, lost };
    // Called by a waiting thread when it has waited so many milliseconds more.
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
