#include "app.h"
#include "engine.h"
#include "liblist.h"

std::uint32_t FN_RuntimeDestroy(COB_THIS* session) {
    COB_THIS* outer = session->parent;
    FN_MailSetState(0);
    FN_AppReleaseResources(session);
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    FN_Uninit(session);
    ob_mgr_terminate(session);
    rt_add_task(outer);
    return 1;
}
