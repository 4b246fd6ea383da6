// Steps that report calls and lines, such as to a trace or profile (activities.h).
#include "../calls/callsteps.h"
#include "../calls/calltargets.h"
#include "engine/runstate.h"
#include "objmgr/activities.h"
#include "objmgr/prototypes.h"
#include "steps.h"

namespace engine {

namespace {

// Reports a call that translated code has done. The exact loop reports those that are left to it.
[[gnu::noinline]] void tell_whole_call(COB_THIS* session, const ob_called_routine& routine) {
    const objmgr::told_call told{routine.handle(), routine.prototype().slot, nullptr};
    told.tell(session, moment::entry);
    told.tell(session, moment::exit);
}

}  // namespace

position tell_computed(COB_THIS* session, const rt_instruction* ip, frame* at) {
    tell_whole_call(session, static_cast<const call_target*>(ip->data)->routine);
    NEXT(ip + 1, at);
}

position tell_line(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto line = static_cast<std::uint16_t>(ip->bits);
    if (std::exchange(session->run->trace_last_line, line) != line)
        tell_activity(session, activity::line, moment::point, std::uint32_t{line});
    NEXT(ip + 1, at);
}

}  // namespace engine
