// The interface for programs that host applications: they load the runtime and call OV_GetVM.
#include "app/app.h"
#include "app/applicationruns.h"
#include "engine/engine.h"
#include "extension/hostsession.h"
#include "objmgr/processmanager.h"
#include "shr/ansi.h"

namespace {

std::u16string wide(const char* text) {
    return text ? shr::from_ansi(text).value_or(std::u16string()) : std::u16string();
}

// Converts the host's 8-bit names to UTF-16.
class wide_names {
  public:
    wide_names(const char* const* names, std::uint16_t count) {
        for (std::uint16_t i = 0; i < count; ++i) names_.push_back(wide(names[i]));
        for (const std::u16string& each : names_) pointers_.push_back(each.c_str());
    }
    const char16_t* const* get() const { return pointers_.data(); }

  private:
    std::vector<std::u16string> names_;
    std::vector<const char16_t*> pointers_;
};

// Creates sessions, which run on the host's thread. The host ends them with Release.
class COV_VM final : public IOV_VM {
  public:
    OVStatus CreateSession(const char16_t* application, const char16_t* const* libraries,
                           std::uint16_t library_count, IOV_Session** session) override {
        COB_THIS* made = create(application, libraries, library_count);
        if (made) *session = extension::session_of_host(made);
        return made ? ov_ok : ov_no_session;
    }
    OVStatus RunApplication(const char16_t* application, const char16_t* const* libraries,
                            std::uint16_t library_count, const char16_t* command_line,
                            IOV_Session** session) override {
        COB_THIS* made = create(application, libraries, library_count);
        if (made) *session = extension::session_of_host(made);
        return run(made, command_line);
    }
    OVStatus CreateSessionA(const char* application, const char* const* libraries,
                            std::uint16_t library_count, IOV_SessionA** session) override {
        COB_THIS* made = create_narrow(application, libraries, library_count, session);
        return made ? ov_ok : ov_no_session;
    }
    OVStatus RunApplicationA(const char* application, const char* const* libraries,
                             std::uint16_t library_count, const char* command_line,
                             IOV_SessionA** session) override {
        return run(create_narrow(application, libraries, library_count, session), wide(command_line).c_str());
    }
    void Reserved2() override {}

  private:
    static COB_THIS* create(const char16_t* application, const char16_t* const* libraries,
                            std::uint16_t count) {
        OB_IPROCESS* manager;
        OB_ILOCAL_SESSION* local = nullptr;
        if (!application || ob_get_process_mgr(&manager) < 0 ||
            manager->createSessionWith(application, libraries, count, 0, &local) < 0)
            return nullptr;
        rt_set_current_this(local->getObThis());
        return local->getObThis();
    }
    static COB_THIS* create_narrow(const char* application, const char* const* libraries, std::uint16_t count,
                                   IOV_SessionA** session) {
        COB_THIS* made = create(wide(application).c_str(), wide_names(libraries, count).get(), count);
        if (!made) return nullptr;
        *session = extension::narrow_session_of_host(made);
        return made;
    }
    static OVStatus run(COB_THIS* session, const char16_t* command_line) {
        if (!session) return ov_no_session;
        if (!session->appl_object) return ov_no_application;
        run_application(session,
                        [=] { return app::run_open_event(session, command_line ? command_line : u"") != 0; });
        app::close_application(session, 1);
        return ov_ok;
    }
};

}  // namespace

extern "C" {

OV_EXPORT OVStatus OV_GetVM(IOV_VM** machine) {
    static COV_VM the_machine;
    *machine = &the_machine;
    return ov_ok;
}

// Extensions export this function, too: include/ovx.h.
OV_EXPORT std::uint32_t OVX_GetVersion() { return 0x10A00; }
}
