// What the rest of the runtime asks of the Gridlet engine and its controls.
#pragma once

#include <string>

#include "session.h"
#include "win/types.h"

struct gridlet_object;

class gridlet_engine {
  public:
    // Null, and the engine's message, when the syntax has mistakes. The caller releases the object.
    virtual gridlet_object* compile(COB_THIS* session, const char16_t* syntax, std::u16string& message) = 0;
    [[nodiscard]] virtual bool store(gridlet_object* object, const char16_t* library,
                                     const char16_t* entry) = 0;
    virtual void release(gridlet_object* object) = 0;
    // What the event that runs in the control gives back to the engine.
    [[nodiscard]] virtual bool set_action_code(HWND control, std::int32_t code) = 0;

  protected:
    ~gridlet_engine() = default;
};

// Loads the engine once for the process; null when it is not available.
gridlet_engine* FN_GTEngineLoad();
// The window of a Gridlet control, data store or child; null for none.
OV_EXPORT HWND FN_GTGetHandle(COB_THIS* session, OB_OBJECT* object);
