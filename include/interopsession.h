// Lets native code run Quillon programs. A session has a runtime for a list of libraries, which
// starts when it is first needed, and makes instances of their classes.
#pragma once

#include "interop.h"

class OB_ICONTEXT;
class OB_OBJECT;
class OVIArgument;
class OVIClassDef;
class OVIContext;
class OVIInstance;
class OVIScriptDef;
class OVITypeDef;
class OVIValue;
struct COB_THIS;

class OV_INTERFACE OVISession : public OVIUnknown {
  public:
    virtual OVRESULT CreateInstance(OVIString* class_name, OVIInstance** instance) = 0;
    virtual OVRESULT FindClassDefinition(OVIString* name, OVIClassDef** definition) = 0;
    virtual OVRESULT FindTypeDefinition(OVIString* name, OVITypeDef** definition) = 0;
    virtual OVRESULT FindScriptDefinition(OVIString* name, OVIScriptDef** definition) = 0;
    virtual OVRESULT GetContext(OVIContext** context) = 0;
    // Gives the list as CreateOVISession got it, separated by ";".
    virtual OVRESULT GetLibraryList(OVIString** libraries) = 0;
    virtual OVRESULT GetRuntimeContext(COB_THIS** runtime) = 0;

  protected:
    ~OVISession() = default;
};

// Has flags from 0 to 6, each of which forbids something to the scripts of a running session.
class OV_INTERFACE OVISessionSecurity : public OVIUnknown {
  public:
    virtual OVRESULT GetSecurityFlag(std::uint32_t flag, std::uint32_t* value) = 0;
    virtual OVRESULT SetSecurityFlag(std::uint32_t flag, std::uint32_t value) = 0;

  protected:
    ~OVISessionSecurity() = default;
};

class OV_INTERFACE OVISessionRuntime : public OVIUnknown {
  public:
    virtual OVRESULT WrapInstance(OB_OBJECT* object, OVIInstance** instance) = 0;
    virtual OVRESULT GetRuntimeContext(COB_THIS** runtime) = 0;
    virtual OVRESULT StartRuntime() = 0;
    // Does nothing to a runtime that the session has not started.
    virtual OVRESULT StopRuntime() = 0;

  protected:
    ~OVISessionRuntime() = default;
};

class OV_INTERFACE OVIContext : public OVIUnknown {
  public:
    virtual OVRESULT GetService(OVISession* session, OVIString* name, OVIInstance* asking,
                                OVIInstance** service) = 0;

  protected:
    ~OVIContext() = default;
};

class OV_INTERFACE OVIContextRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetContextInterface(OB_ICONTEXT** context) = 0;

  protected:
    ~OVIContextRuntime() = default;
};

class OV_INTERFACE OVIException : public OVIUnknown {
  public:
    // Releases the text that `*message` points to before it is replaced, so set that to null first.
    virtual OVRESULT GetMessage(OVIString** message) = 0;
    virtual OVRESULT SetMessage(OVIString* message) = 0;
    virtual OVRESULT Clone(OVIException** copy) = 0;

  protected:
    ~OVIException() = default;
};

// A Quillon object. Its members are found by name, or by the ids from GetIDsOfNames.
class OV_INTERFACE OVIInstance : public OVIUnknown {
  public:
    virtual OVRESULT GetProperty(OVIString* name, OVIValue** value) = 0;
    virtual OVRESULT SetProperty(OVIString* name, OVIValue* value) = 0;
    // Call it before Invoke, and LeaveCallLevel after it.
    virtual OVRESULT EnterCallLevel() = 0;
    // `result` may be null. `exception` gets what the function throws, `failing_argument` the position of an
    // argument that does not fit.
    virtual OVRESULT Invoke(OVIString* name, OVIArgument** arguments, std::uint32_t count, OVIValue** result,
                            OVIException** exception, std::uint32_t* failing_argument) = 0;
    virtual OVRESULT LeaveCallLevel() = 0;
    virtual OVRESULT GetPropertyByID(std::uint32_t id, OVIValue** value) = 0;
    virtual OVRESULT SetPropertyByID(std::uint32_t id, OVIValue* value) = 0;
    virtual OVRESULT InvokeByID(std::uint32_t id, OVIArgument** arguments, std::uint32_t count,
                                OVIValue** result, OVIException** exception,
                                std::uint32_t* failing_argument) = 0;
    // Looks up only the first name; the others get the ids 3, 4, 5 and so on.
    virtual OVRESULT GetIDsOfNames(OVIString** names, std::int32_t count, std::uint32_t* ids) = 0;
    virtual OVRESULT GetSession(OVISession** session) = 0;
    virtual OVRESULT GetReserved(std::uint32_t* value) = 0;  // always 0
    virtual OVRESULT GetContext(OVIContext** context) = 0;
    virtual OVRESULT Clone(OVIInstance** copy) = 0;

  protected:
    ~OVIInstance() = default;
};

class OV_INTERFACE OVIInstanceRuntime : public OVIUnknown {
  public:
    virtual OVRESULT IsSameObject(OB_OBJECT* object, std::uint32_t* same) = 0;
    virtual OVRESULT GetObjectInstance(OB_OBJECT** object) = 0;

  protected:
    ~OVIInstanceRuntime() = default;
};

// Makes a session for libraries, whose names are separated by ";". Its runtime starts when it is first
// needed, with the application object of that name, or a standard one for null. Unless `interprets` is set,
// it runs machine code. Services come from `context`, which may be null, before the session's own.
OV_EXPORT_RESULT OVRESULT CreateOVISession(OVIString* application, OVIString* libraries,
                                           std::uint32_t interprets, OVIContext* context,
                                           OVISession** session);
OV_EXPORT_RESULT OVRESULT CreateOVISessionEx(OVIString* application, OVIString* libraries,
                                             std::uint32_t interprets, OVIContext* context,
                                             OVISession** session);
// Makes a session for an existing runtime, which it does not end.
OV_EXPORT_RESULT OVRESULT CreateOVISessionRuntime(COB_THIS* runtime, OVISessionRuntime** session);
// A null pointer makes a context without services.
OV_EXPORT_RESULT OVRESULT CreateOVIContextRuntime(OB_ICONTEXT* services, OVIContextRuntime** context);

OV_EXPORT_RESULT OVRESULT CreateOVIInstanceByName(OVIString* class_name, OVISession* session,
                                                  OVIInstance** instance);
// Makes an instance for an existing object. Structures, which are part of a variable, are copied.
OV_EXPORT_RESULT OVRESULT CreateOVIInstanceByID(OB_OBJECT* object, OVISession* session,
                                                OVIInstance** instance);
OV_EXPORT_RESULT OVRESULT CreateOVIInstanceRuntime(OB_OBJECT* object, OVISession* session,
                                                   OVIInstanceRuntime** instance);
// Gives the error that ended the last failed call, or access to a property, of an instance on this thread,
// and its source. Each error is given once.
OV_EXPORT_RESULT OVRESULT OVUtil_GetErrorInfo(OVIString** description, OVIString** source);
// A null message is an empty one.
OV_EXPORT_RESULT OVRESULT CreateOVIException(OVIString* message, OVIException** exception);

// These give a definition by its name, without a session.
OV_EXPORT_RESULT OVRESULT CreateOVIClassDef(OVIString* name, OVIString* libraries, OVIClassDef** definition);
OV_EXPORT_RESULT OVRESULT CreateOVITypeDef(OVIString* name, OVIString* libraries, OVITypeDef** definition);
OV_EXPORT_RESULT OVRESULT CreateOVIScriptDef(OVIString* name, OVIString* libraries,
                                             OVIScriptDef** definition);
