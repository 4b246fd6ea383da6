// How objects get from scripts to components and back: those of components by way of their dispatchers, all
// others as what components call.
#pragma once

#include "automation/values.h"

namespace automation {

class dispatcher;

class component_objects : public object_gate {
  public:
    // With the object whose member gives the objects; null when they come from elsewhere.
    explicit component_objects(dispatcher* giver = nullptr) : giver_(giver) {}

    // None for a structure.
    com::reference<IDispatch> to_component(COB_THIS* session, OB_OBJECT* object) override;
    OB_OBJECT* to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) override;

  private:
    dispatcher* const giver_;
};

}  // namespace automation
