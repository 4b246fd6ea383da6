// How objects get from scripts to components and back: those of components by way of their dispatchers, all
// others as what components call.
#pragma once

#include "automation/values.h"

namespace automation {

struct component_objects : object_gate {
    // None for a structure.
    com::reference<IDispatch> to_component(COB_THIS* session, OB_OBJECT* object) override;
    OB_OBJECT* to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) override;
};

}  // namespace automation
