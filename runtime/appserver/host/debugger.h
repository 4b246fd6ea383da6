// Reports the work of components to a debugger (include/componentdebugger.h), if there is one.
#pragma once

#include <optional>

#include "objmgr/objects.h"

namespace appserver {

class component;

// Reports that an instance is working, while this object exists.
class debugged_work {
  public:
    debugged_work(const component& its_component, COB_THIS* session, const OB_OBJECT* instance);
    ~debugged_work();
    debugged_work(const debugged_work&) = delete;
    debugged_work& operator=(const debugged_work&) = delete;

  private:
    COB_THIS* const session_;
    const std::uint32_t instance_;
    const bool is_told_;
};
void tell_debugger_of_end(const component& its_component, COB_THIS* session, const OB_OBJECT* instance);

}  // namespace appserver
