// A running call of a compressor or extractor, and its events.
//
// The events run on the same thread, and a script may do anything in them: cancel the call, begin another one
// with the same object, or destroy it. After an error that the script did not handle, a halt or the object's
// end, no more events fire, and the work ends as if it were cancelled. So nothing that a script can change
// may be used after the first event: callers copy texts and blobs.
#pragma once

#include <array>
#include <chrono>

#include "objmgr/callscopes.h"
#include "shr/archive.h"
#include "sysfunc/arguments.h"

namespace services {

class archive_run final : public shr::archive_watcher {
  public:
    // `total` is the slot of the first event. The others follow in the same order in both classes.
    archive_run(COB_THIS* session, std::uint16_t total);
    ~archive_run();
    archive_run(const archive_run&) = delete;
    archive_run& operator=(const archive_run&) = delete;

    bool total(std::int64_t bytes) override;
    bool done(std::int64_t bytes) override;
    bool begun(std::u16string_view name) override;
    // Fires the last events, and gives the function's result: 1 or -1.
    std::uint32_t end(shr::archive_failure failure);

    // Cancels the current object's innermost running call. Gives 1, or 0 when there is none.
    static std::uint32_t cancel(COB_THIS* session);

  private:
    using clock = std::chrono::steady_clock;
    enum event : std::uint16_t { event_total, event_done, event_begun, event_ended, event_failed };

    template <std::size_t count>
    bool tell(event which, std::array<value_record, count> arguments);
    bool tell(event which, std::int64_t number);
    value_record text_argument(std::u16string_view text) const;
    bool goes_on() const;

    COB_THIS* session_;
    objmgr::object_in_use object_;
    const OB_OBJECT* earlier_exception_;
    std::uint16_t first_event_;
    std::int64_t outer_state_ = 0;  // state of the call in whose event this one runs
    std::int64_t done_ = 0, told_ = 0;
    clock::time_point last_told_ = clock::now();
};

}  // namespace services
