// Context services: what a host, or the session itself, gives scripts that ask for a service by name.
#pragma once

#include "interop.h"
#include "status.h"

struct COB_THIS;
class OB_OBJECT;

class OV_INTERFACE OB_ICONTEXT : public OVIUnknown {
  public:
    virtual ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT* current,
                                 OB_OBJECT** object) = 0;

  protected:
    ~OB_ICONTEXT() = default;
};

// The session's own context, made and destroyed with the session.
class OV_INTERFACE OB_CONTEXT : public OB_ICONTEXT {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;

  protected:
    ~OB_CONTEXT() = default;
};

OB_CONTEXT* ob_create_context();
