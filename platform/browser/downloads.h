// Files that pages download. The engine saves them, and names them by ids of its own in its events.
#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "page.h"

namespace browser {

class downloads {
  public:
    explicit downloads(program& its_program) : program_(its_program) {}

    void begun(const std::shared_ptr<remote_page>& page, const json& what);
    void refuse(const json& what);
    void went_on(const json& what);
    // `how` is one of: pause, resume, cancel.
    void change(int number, const char* how);
    bool any_runs() const;
    // Called when the engine has ended.
    void end();

  private:
    using clock = std::chrono::steady_clock;
    struct one {
        std::shared_ptr<remote_page> page;
        int number = 0;
        std::int64_t id = 0;  // the extension's number for the download
        std::int64_t received = 0, total = 0, told = 0;
        clock::time_point told_at = clock::now();
        download_state state = download_state::running;
        bool is_told = false;
    };
    void tell(one& which, bool at_once);
    void refused_went_on(const std::string& name, const json& what);
    void forget_ended();

    program& program_;
    std::map<std::string, one> all_;
    std::set<std::string> refused_;  // ids of refused downloads, until they have ended
    int last_ = 0;
};

}  // namespace browser
