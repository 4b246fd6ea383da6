// How objects get from scripts to components and back: by way of their dispatchers.
#pragma once

#include "automation/values.h"

namespace automation {

struct component_objects : object_gate {
    // None for objects of other classes.
    com::reference<IDispatch> to_component(COB_THIS* session, OB_OBJECT* object) override;
    OB_OBJECT* to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) override;
};

}  // namespace automation
