// What a session does, told one activity after the other: calls, lines, statements on databases, objects.
//
// A recorder that hangs in the session takes them: it writes a trace or makes a profile. It is told of the
// kinds that it wants, and only within a section; at all other times one test of one word is what it costs.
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

// The values that the kind has, behind them the text, if it has one. Answers as the operations below do.
std::uint32_t _ob_trace_event(COB_THIS* session, activity kind, moment when, ...);

template <typename... Values>
inline void tell_activity(COB_THIS* session, activity kind, moment when, Values... values) {
    if (is_told(session, kind)) [[unlikely]]
        _ob_trace_event(session, kind, when, values...);
}

namespace engine {
// What is told from now on. Translated code changes with it.
void choose_activities(COB_THIS* session, std::uint32_t kinds);
}  // namespace engine
namespace tracing {
// Tells the recorder of a trace that the run ends.
void end_recording(COB_THIS* session);
}  // namespace tracing

namespace objmgr {

// What is told of a call.
struct told_call {
    ob_class_hndl handle;
    std::uint16_t slot;
    OB_OBJECT* object;

    void tell(COB_THIS* session, moment when) const {
        tell_activity(session, activity::routine, when, handle, std::uint32_t{slot}, object);
    }
};

}  // namespace objmgr
