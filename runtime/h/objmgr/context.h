// Context services: objects that the host program or the session gives scripts that ask for them by name.
#pragma once

#include "interop.h"
#include "objmgr/status.h"

struct COB_THIS;
struct ob_array;
struct value_record;
class OB_OBJECT;

// Returned by a host's operation that leaves the work to the built-in service.
inline constexpr ob_status context_not_implemented = status::code(0x80004001);
// A bit of session->service_flags: the session may not use the Internet.
inline constexpr std::uint32_t service_withholds_internet = 8;

class OV_INTERFACE OB_ICONTEXT : public OVIUnknown {
  public:
    virtual ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT* current,
                                 OB_OBJECT** object) = 0;

  protected:
    ~OB_ICONTEXT() = default;
};

// The session's own context. Components may keep it for longer than the session.
class OV_INTERFACE OB_CONTEXT : public OB_ICONTEXT {
  public:
    virtual void* destroy(std::uint32_t flags) = 0;

  protected:
    ~OB_CONTEXT() = default;
};

namespace objmgr {
// Returns a context with one reference. Null when memory runs out.
OB_CONTEXT* make_context();
}  // namespace objmgr
// Sets the host's context, which is asked before the session's own. The session holds a reference to it.
OV_EXPORT void ob_set_session_icontext(COB_THIS* session, OB_ICONTEXT* context);

// Interfaces that a host may put into the field "interface" of its service objects, which release them at
// their end. Texts and arrays that the operations return lie in the session's heap and are the caller's.
class OV_INTERFACE OB_ICONTEXTINFO : public OVIUnknown {
  public:
    virtual ob_status getName(COB_THIS* session, char16_t** text) = 0;
    virtual ob_status getShortName(COB_THIS* session, char16_t** text) = 0;
    virtual ob_status getCompanyName(COB_THIS* session, char16_t** text) = 0;
    virtual ob_status getVersionName(COB_THIS* session, char16_t** text) = 0;
    virtual ob_status getMajorVersion(COB_THIS* session, std::int16_t* number) = 0;
    virtual ob_status getMinorVersion(COB_THIS* session, std::int16_t* number) = 0;
    virtual ob_status getFixesVersion(COB_THIS* session, std::int16_t* number) = 0;
    virtual ob_status getHostObject(COB_THIS* session, OB_OBJECT** object) = 0;

  protected:
    ~OB_ICONTEXTINFO() = default;
};

class OV_INTERFACE OB_ICONTEXTKEYWD : public OVIUnknown {
  public:
    virtual ob_status getContextKeywords(COB_THIS* session, const char16_t* name, ob_array** values) = 0;

  protected:
    ~OB_ICONTEXTKEYWD() = default;
};

// Any status but 0 is a failure. These operations can't leave the work to the built-in service.
class OV_INTERFACE OB_IINTERNET : public OVIUnknown {
  public:
    virtual ob_status getURL(COB_THIS* session, const char16_t* url, OB_OBJECT* result) = 0;
    // `length` counts units of 2 bytes.
    virtual ob_status postURL(COB_THIS* session, const char16_t* url, const void* data, std::uint32_t length,
                              const char16_t* headers, OB_OBJECT* result) = 0;
    virtual ob_status hyperlinkToURL(COB_THIS* session, const char16_t* url) = 0;

  protected:
    ~OB_IINTERNET() = default;
};

// Makes the blob for a result object's function "internetdata"; a null one without memory. Returns 1.
OV_EXPORT std::uint32_t ob_inet_binary_arg(COB_THIS* session, value_record* argument, const void* data,
                                           std::uint32_t unused, std::uint32_t length);
