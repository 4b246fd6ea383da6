#include "automation/threads.h"

#include "com/threaduse.h"
#include "objmgr/attachments.h"
#include "objmgr/serverhost.h"
#include "objmgr/session.h"
#include "olethreads.h"

namespace {

constexpr std::int32_t no_memory = -4006;

std::uint32_t packed(std::int32_t code) {
    constexpr std::uint16_t failed = 0xFF9D, counted = 99;
    return code == 0 ? 0 : static_cast<std::uint32_t>(code) << 16 | (code < 0 ? failed : counted);
}

struct begun_uses {
    int count = 0;
};

}  // namespace

void automation::use_components(COB_THIS* session) {
    if (com::thread_use::current()) return;
    com::thread_use::begin();
    ++session->attached->get<begun_uses>().count;
}

void automation::end_use(COB_THIS* session) {
    begun_uses* const begun = session->attached->find<begun_uses>();
    for (; begun && begun->count > 0; --begun->count) OVROI_Term();
}

std::uint32_t OVROI_Init() {
    try {
        com::thread_use::begin();
        return 0;
    } catch (const std::bad_alloc&) {
        return packed(no_memory);
    }
}

std::uint32_t OVROI_Term() { return packed(com::thread_use::end()); }

std::uint32_t OVROI_IsNonInteractiveHost() { return !server_host::shows_dialogs(); }

std::uint32_t OVROI_GetActiveObjectCount() {
    const com::thread_use* const use = com::thread_use::current();
    return use ? use->active_objects() : 0;
}
