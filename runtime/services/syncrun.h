// A program that brings data up to date, while it runs for a script. What it writes to its standard output
// are its messages, one to a line:
//
//     @101<TAB>customers<TAB>reading       the message 101 with two texts; numbers are decimal
//     42 rows copied                       any other line is a text of message 0
//
// Each becomes an event of the script's object, whose scripts may do anything: end the run, the object or the
// program. The thread's windows stay usable meanwhile.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "objmgr/objects.h"

namespace services {

class sync_run {
  public:
    // The words of its command line, and what it learns by its environment.
    struct request {
        std::vector<std::string> words, environment;
    };

    sync_run(COB_THIS* session, OB_OBJECT* object);
    ~sync_run();
    sync_run(const sync_run&) = delete;
    sync_run& operator=(const sync_run&) = delete;

    // Its exit status; -1 when it could not be started or was ended, unless it has told a status before.
    int run(const request& wanted);
    // From its events.
    void cancel();
    // Lets messages run after it has ended. False when it is cancelled meanwhile, or the thread has to quit.
    [[nodiscard]] bool pause(std::uint32_t milliseconds);

    bool has_started() const { return has_started_; }
    bool runs_again() const { return runs_again_; }  // as its last event wants it
    const std::u16string& error() const { return error_; }

  private:
    struct messages;
    void take(const std::string& line);
    bool goes_on() const;
    void end_soon(std::uint32_t milliseconds);
    bool is_time_over() const;
    bool has_news() const;
    bool has_program_ended() const;
    [[nodiscard]] bool wait_until(bool (sync_run::*is_over)() const) const;

    COB_THIS* session_;
    OB_OBJECT* object_;  // null once it was destroyed
    const OB_OBJECT* earlier_exception_;
    std::shared_ptr<messages> messages_;
    std::u16string error_;
    int told_status_ = -1;
    std::uint32_t ends_at_ = 0;
    bool has_started_ = false, runs_again_ = false, has_ended_ = false, is_cancelled_ = false;
};

}  // namespace services
