// Hands objects from scripts to components and back: an oleobject as the component behind its dispatcher, any
// other object as one that components can call.
#pragma once

#include "automation/values.h"

namespace automation {

class dispatcher;

class component_objects : public object_gate {
  public:
    // `giver` is connected to the object whose member gives the objects; null when they come from elsewhere.
    explicit component_objects(dispatcher* giver = nullptr) : giver_(giver) {}

    // Returns null for a structure.
    com::reference<IDispatch> to_component(COB_THIS* session, OB_OBJECT* object) override;
    OB_OBJECT* to_script(COB_THIS* session, IUnknown& object, OB_OBJECT* present) override;

  private:
    dispatcher* const giver_;
};

}  // namespace automation
