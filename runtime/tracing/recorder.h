// A recorder takes the activities of a session. It is attached to that session.
//
// The clock stands while an activity is taken: what that costs is taken out of all later times.
#pragma once

#include <array>

#include "objmgr/activities.h"
#include "systemtypes/enumerations.h"

namespace tracing {

using outcome = system_type::tracestatus::item;

struct told_activity {
    activity kind;
    moment when;
    std::uint64_t time;  // in ticks of the timer
    std::array<std::uint32_t, 3> values;
    std::u16string_view text;
};

// What a profile is made of.
inline constexpr std::uint32_t profiled_activities =
    activity_bit(activity::routine) | activity_bit(activity::sql) | activity_bit(activity::object_create) |
    activity_bit(activity::object_destroy) | activity_bit(activity::garbage_collect);

// The section itself counts as a routine of this class and slot.
inline constexpr std::uint32_t section_class = 0xFFFFFFFF, section_slot = 0xFFFF;

}  // namespace tracing

class activity_recorder {
  public:
    virtual ~activity_recorder() = default;
    activity_recorder(const activity_recorder&) = delete;
    activity_recorder& operator=(const activity_recorder&) = delete;

    // False when it can't go on.
    [[nodiscard]] bool tell(tracing::told_activity& what);
    // The session's run ends, and with it the recorder.
    virtual void end(COB_THIS* session) = 0;
    std::uint64_t recording_time() const { return recording_time_; }
    // 0 without a clock. It is the more exact the later it is asked.
    std::uint64_t ticks_per_second() const;

  protected:
    explicit activity_recorder(std::uint32_t timer);  // of a system_type::timerkind
    virtual bool take(const tracing::told_activity& what) = 0;

    const std::uint32_t timer_;

  private:
    std::uint64_t read_clock() const;

    const bool uses_counter_;
    std::uint64_t begun_ = 0, counted_from_ = 0;
    std::uint64_t recording_time_ = 0;
};
