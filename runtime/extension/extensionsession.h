// What extensions see of a session: the operations of ovxslots.def, and what the session keeps for them.
//
// Each group of operations has a source file of its own. Those whose texts differ in width are also called by
// the 8-bit session, which turns its texts into UTF-16 and back.
#pragma once

#include <memory>
#include <vector>

#include "frames.h"
#include "ovx.h"

class OV_INTERFACE COV_Session final : public IOV_Session {
  public:
    explicit COV_Session(COB_THIS* session);
    COV_Session(const COV_Session&) = delete;
    ~COV_Session();

#define OV_SLOT(number, result, name, parameters, arguments) result name parameters override;
#include "ovxslots.def"
#undef OV_SLOT

    // The same for libraries with 8-bit texts; it belongs to this one.
    IOV_SessionA* narrow();

    extension::native_call& call() { return calls_.back(); }
    // These belong to the innermost frame from then on. Without one they end at once, and null comes back.
    value_record* own(value_record value);
    OB_OBJECT* own(OB_OBJECT* object);
    IOV_Value* show(const extension::place& place);

    void mark();

    COB_THIS* const session;
    // Of the library that is called.
    bool texts_are_wide = true;

  private:
    std::list<extension::native_call> calls_;  // the first one is there without any call
    extension::references global_;
    std::shared_ptr<IOV_SessionA> narrow_;
};

// Made when somebody first asks for it.
COV_Session* ob_get_extension_session(COB_THIS* session);
