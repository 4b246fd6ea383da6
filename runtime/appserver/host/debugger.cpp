#include "debugger.h"

#include "automation/outsidecall.h"
#include "componentdebugger.h"
#include "server.h"
#include "win/module.h"
#include "win/utf8.h"

namespace appserver {

namespace {

struct debugger_functions {
    notify_debugger* begins = nullptr;
    notify_debugger_of_end* ends = nullptr;

    static const debugger_functions& loaded() {
        static const debugger_functions its = [] {
            const HMODULE library = LoadLibraryW(u"ovmir190.dll");
            if (!library) return debugger_functions();
            return debugger_functions{
                reinterpret_cast<notify_debugger*>(GetProcAddress(library, "DebugNotify")),
                reinterpret_cast<notify_debugger_of_end*>(GetProcAddress(library, "DebugNotifyEvent"))};
        }();
        return its;
    }
};

std::uint32_t number_of(const OB_OBJECT* instance) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(instance));
}

void tell_end(COB_THIS* session, std::uint32_t instance, std::uint32_t is_over) {
    if (const auto tell = debugger_functions::loaded().ends)
        automation::call_outside(session, [&] { tell(session, instance, is_over); });
}

}  // namespace

debugged_work::debugged_work(const component& its_component, COB_THIS* session, const OB_OBJECT* instance)
    : session_(session), instance_(number_of(instance)), is_told_(its_component.owner.is_debugged()) {
    if (!is_told_) return;
    if (const auto tell = debugger_functions::loaded().begins)
        automation::call_outside(session, [&] {
            tell(win::from_utf8(its_component.owner.application()).c_str(), its_component.class_name.c_str(),
                 session, instance_);
        });
}

debugged_work::~debugged_work() {
    if (is_told_) tell_end(session_, instance_, 0);
}

void tell_debugger_of_end(const component& its_component, COB_THIS* session, const OB_OBJECT* instance) {
    if (its_component.owner.is_debugged()) tell_end(session, number_of(instance), 1);
}

}  // namespace appserver
