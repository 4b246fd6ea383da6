// Which instances wait for which: a script that calls another instance goes on when that one has answered. A
// call that would close a ring of them is refused, since all would wait for ever.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace appserver {

class waiting_calls {
  public:
    // The caller waits as long as this lasts.
    class entry {
      public:
        entry(waiting_calls& owner, std::string caller, std::string called)
            : owner_(owner), caller_(std::move(caller)), called_(std::move(called)) {}
        ~entry();
        entry(const entry&) = delete;
        entry& operator=(const entry&) = delete;

      private:
        waiting_calls& owner_;
        const std::string caller_, called_;
    };

    // Null when the one that is called waits for the caller, also by way of others.
    [[nodiscard]] std::unique_ptr<entry> begin(const std::string& caller, const std::string& called);

  private:
    std::mutex lock_;
    std::map<std::string, std::string> waits_for_;  // by the ids of both
};

}  // namespace appserver
