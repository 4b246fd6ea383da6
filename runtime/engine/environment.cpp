// Settings of the process that the runtime lives in, and the start and end of a session's runs.
#include <cctype>
#include <clocale>
#include <mutex>
#include <string_view>

#include <langinfo.h>
#include <unistd.h>

#include "engine/engine.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "shr/ansi.h"
#include "sql/transactions.h"
#include "stepping.h"
#include "systemtypes/base.h"

namespace {

// Whether the environment asks for C.UTF-8 at most. That only differs from C in its code page, so the other
// parts of the locale, for which a dozen files are loaded, need not be set.
bool asks_for_code_page_alone() {
    for (char** each = environ; *each; ++each) {
        const std::string_view variable = *each;
        if ((variable.starts_with("LC_") || variable.starts_with("LANG=")) && !variable.ends_with("=C.UTF-8"))
            return false;
    }
    return true;
}

// In Turkish, the small letter of I is not i, so drivers and other libraries would not find their own words.
bool folds_letters_of_its_own() {
    return std::tolower('I') != 'i' && std::string_view(nl_langinfo(CODESET)) == "UTF-8";
}

// Sets the locale of the environment or the system. Programs read and write numbers with a point, though.
void set_locale() {
    const std::string wanted = shr::wanted_locale();
    std::setlocale(wanted.empty() && asks_for_code_page_alone() ? LC_CTYPE : LC_ALL, wanted.c_str());
    std::setlocale(LC_NUMERIC, "C");
    if (folds_letters_of_its_own()) std::setlocale(LC_CTYPE, "C.UTF-8");
}

}  // namespace

// Only the first session sets the locale: later on, other threads may be reading it.
COB_THIS* rt_init(COB_THIS* session, shr_heap*) {
    static std::once_flag once;
    std::call_once(once, set_locale);
    return session;
}

std::uint32_t rt_set_class_handle(COB_THIS* session, ob_class_hndl application_class,
                                  OB_OBJECT* application) {
    session->appl_class = application_class;
    if (application == session->appl_object) return application != nullptr;
    if (application) ob_insert_instance_ref(session, application, &session->appl_object);
    if (session->appl_object) ob_clear_instance_ref(session, &session->appl_object);
    session->appl_object = application;
    return application != nullptr;
}

std::uint32_t rt_start_run(COB_THIS* session) {
    rt_reset_breakpoint_hits(session);
    ob_run_start_prepare(session);
    session->stop_requested = session->close_event_ran = 0;
    session->run->is_given_up = false;
    sql::begin_run(session);
    return 1;
}

std::uint32_t rt_stop_run(COB_THIS* session) {
    if (OVIUnknown* accessibility = std::exchange(session->run->accessibility, nullptr))
        accessibility->Release();
    rtdb_free_all_transactions(session);
    ob_run_stop_cleanup(session);
    session->stop_requested = 0;
    ot_free_loaded_dlls(session);
    return 1;
}

// A HALT in the close event that another HALT has led to only ends that event.
std::uint32_t ot_halt(COB_THIS* session, std::uint32_t close) {
    if (session->run->in_close_event) return 0;
    sql::halt(session);
    FN_RtTerminate(session, 1);
    session->run->is_given_up = !session->run->host_error_hook;
    if (close && session->appl_object) {
        const rt_call_target application{0, session->appl_object, target_object, 0};
        session->stop_requested = 0;
        session->close_event_ran = 1;
        sql::end_event(session);  // an error in the close event undoes only what that event has begun
        rtRoutineExec(session, &application, nullptr, 0, system_type::application::slot::close, 1, 0);
        session->stop_requested = 0;
        rt_report_unhandled_exception(session);  // no script runs that could catch it
    }
    session->close_event_ran = session->stop_requested = 1;
    return 0;
}
