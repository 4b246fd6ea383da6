// A program that synchronises data for a script. Each line of its standard output is a message:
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

#include "objmgr/callscopes.h"

namespace services {

class sync_run {
  public:
    // The words of the command line, and variables of the environment.
    struct request {
        std::vector<std::string> words, environment;
    };

    sync_run(COB_THIS* session, OB_OBJECT* object);
    ~sync_run();
    sync_run(const sync_run&) = delete;
    sync_run& operator=(const sync_run&) = delete;

    // Returns the innermost run whose program was started for the object; null without one.
    static sync_run* of(COB_THIS* session, const OB_OBJECT* object);

    // Returns the program's exit status; -1 when it did not start, or was ended before it told one.
    int run(const request& wanted);
    // Called by scripts of the run's events.
    void cancel();
    // Whether the last event wants another run. Waits before for `pause` milliseconds, handling messages.
    [[nodiscard]] bool runs_again(std::uint32_t pause);

    // Returns false when the run must end: the object was destroyed, an event has left an exception, or the
    // program or its thread ends.
    bool goes_on() const;
    bool has_started() const { return has_started_; }
    const std::u16string& error() const { return error_; }

  private:
    struct messages;
    void take(const std::string& line);
    void end_soon(std::uint32_t milliseconds);
    bool is_time_over() const;
    bool has_news() const;
    bool has_program_ended() const;
    void wait_until(bool (sync_run::*is_over)() const);

    COB_THIS* session_;
    objmgr::object_in_use object_;
    const OB_OBJECT* earlier_exception_;
    std::shared_ptr<messages> messages_;
    std::u16string error_;
    int told_status_ = -1;
    std::uint32_t ends_at_ = 0;
    bool has_started_ = false, wants_another_ = false, has_ended_ = false, is_cancelled_ = false,
         has_quit_ = false;
};

}  // namespace services
