// A recorder gets the activities of the session that it is attached to.
//
// The time that recording takes is subtracted from all later times.
#pragma once

#include <array>

#include "objmgr/activities.h"
#include "systemtypes/enumerations.h"

namespace tracing {

using outcome = system_type::tracestatus::item;

struct told_activity {
    activity kind;
    moment when;
    std::uint64_t time;  // in ticks of the recorder's clock
    std::array<std::uint32_t, 3> values;
    std::u16string_view text;
};

// The activities that a profile needs.
inline constexpr std::uint32_t profiled_activities =
    activity_bit(activity::routine) | activity_bit(activity::sql) | activity_bit(activity::object_create) |
    activity_bit(activity::object_destroy) | activity_bit(activity::garbage_collect);

// A section is recorded as a routine with this class and slot.
inline constexpr std::uint32_t section_class = 0xFFFFFFFF, section_slot = 0xFFFF;

}  // namespace tracing

class activity_recorder {
  public:
    virtual ~activity_recorder() = default;
    activity_recorder(const activity_recorder&) = delete;
    activity_recorder& operator=(const activity_recorder&) = delete;

    // Returns false when recording can't continue.
    [[nodiscard]] bool tell(tracing::told_activity& what);
    // Called when the session's run ends: finishes the recording and destroys the recorder.
    virtual void end(COB_THIS* session) = 0;
    std::uint64_t recording_time() const { return recording_time_; }
    // Returns 0 without a clock. The longer the recording, the more exact is the result.
    std::uint64_t ticks_per_second() const;

  protected:
    explicit activity_recorder(std::uint32_t timer);  // a system_type::timerkind::item
    virtual bool take(const tracing::told_activity& what) = 0;

    const std::uint32_t timer_;

  private:
    std::uint64_t read_clock() const;

    const bool uses_counter_;
    std::uint64_t begun_ = 0, counted_from_ = 0;
    std::uint64_t recording_time_ = 0;
};
