// Reads traces that may be damaged, for tests and fuzzing.
#pragma once

#include <sys/mman.h>

#include "../../runtime/tracing/activitynames.h"
#include "../../runtime/tracing/calltree.h"
#include "../../runtime/tracing/profile.h"
#include "objmgr/loader.h"
#include "testsession.h"

// Has the system classes, which traces refer to.
class traced_session : public test_session {
  public:
    traced_session() : test_session(runtime_library_name) {
        ob_open_typedef_group(*this, runtime_library_name, typedef_entry_name, 0);
    }
};

inline std::uint32_t use_trace(COB_THIS* session, std::string_view bytes) {
    using namespace tracing;
    win::file file(memfd_create("trace", MFD_CLOEXEC), true);
    trace_reader trace;
    if (!file.write(bytes) || file.seek(0, FILE_BEGIN) ||
        trace.open(std::move(file)) != outcome::tracesuccess)
        return 0;
    trace.groups();
    trace.libraries();
    trace.rewind();
    activity_names names(session);
    profile made;
    call_tree tree;
    std::uint32_t count = 0;
    for (const told_activity* each = trace.next(); each; each = trace.next(), ++count) {
        made.take(*each);
        tree.take(*each);
    }
    made.finish();
    for (profiled_routine* each : made.routines()) {
        profile::name_of(*each, names);
        each->calls_in(true);
    }
    for (profiled_class* each : made.classes()) profile::name_of(*each, names);
    return count;
}
