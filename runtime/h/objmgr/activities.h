// Events of a running session, for traces and profiles: calls, lines, statements on databases, objects.
//
// The session's recorder chooses the kinds of events that it gets, and gets them only in a section that has
// begun. At all other times an event costs the test of one word.
#pragma once

#include "objmgr/session.h"

enum class activity : std::uint32_t {
#define ACTIVITY(number, name, title, values) name = number,
#include "objmgr/activities.def"
#undef ACTIVITY
};
enum class moment : std::uint32_t { entry = 1, exit = 2, point = 3 };

constexpr std::uint32_t activity_bit(activity kind) { return 1u << static_cast<std::uint32_t>(kind); }
inline bool is_told(const COB_THIS* session, activity kind) {
    return session->told_activities & activity_bit(kind);
}

// Passes on the values that activities.def lists for the kind, then its text, if it has one. Returns an item
// of the scripts' enumeration `outcome`, such as tracesuccess.
std::uint32_t _ob_trace_event(COB_THIS* session, activity kind, moment when, ...);

template <typename... Values>
inline void tell_activity(COB_THIS* session, activity kind, moment when, Values... values) {
    if (is_told(session, kind)) [[unlikely]]
        _ob_trace_event(session, kind, when, values...);
}

namespace engine {
// Sets the kinds of events that the recorder gets from now on. Routines are translated anew for that.
void choose_activities(COB_THIS* session, std::uint32_t kinds);
}  // namespace engine
namespace tracing {
// Tells the recorder of a trace that the run ends.
void end_recording(COB_THIS* session);
}  // namespace tracing

namespace objmgr {

// The routine and object of a call, as the recorder gets them.
struct told_call {
    ob_class_hndl handle;
    std::uint16_t slot;
    OB_OBJECT* object;

    void tell(COB_THIS* session, moment when) const {
        tell_activity(session, activity::routine, when, handle, std::uint32_t{slot}, object);
    }
};

}  // namespace objmgr
