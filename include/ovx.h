// Native extensions: libraries in C or C++ whose classes scripts use like their own.
//
// The runtime loads the library of a class at its first use, and finds these functions in it by their plain
// names (their types are below):
//
//     OVX_GetVersion              returns above 0xFFFF: all texts are UTF-16 and sessions are IOV_Session
//                                 otherwise, or without it: 8-bit texts of the user's code page, IOV_SessionA
//     OVX_GetDescription          returns the classes and global functions as text, for an import
//     OVX_CreateNonVisualObject   makes the native object for a new object of a script
//     OVX_CreateVisualObject      the same for descendants of userobject, which show a window
//     OVX_InvokeGlobalFunction    runs a function that belongs to no object
//     OVX_DrawVisualObject        draws an object without its window, as when a form is designed or printed
//     OVX_Notify                  is called when a session begins or ends to use the library
//
// All of them run on the thread of the session. Arguments belong to the runtime, and are valid until the call
// returns. What a session makes belongs to the innermost frame (PushLocalFrame): it is released when that
// frame is popped, at the latest when the call returns. AddGlobalRef and AcquireValue keep things for longer.
//
// Every interface is a table of functions that are called by position, so their order never changes.
#pragma once

#include <cstddef>
#include <cstdint>

#include "export.h"

class OB_OBJECT;
class OB_RUNTIME_CLASS;
struct ob_group;
struct ob_array;
struct shr_dec;
struct shr_datetime;
struct value_record;

using OVObject = OB_OBJECT*;
using OVClass = OB_RUNTIME_CLASS*;
using OVGroup = ob_group*;  // an entry of a library: an application, a window, a user object, ...
using OVArray = ob_array*;
using OVString = value_record*;  // IOV_Session::GetString gives the text
using OVBlob = value_record*;    // IOV_Session::GetBlob gives the bytes
using OVDecimal = shr_dec*;
using OVDateTime = shr_datetime*;  // may be only a date or only a time
using OVBool = std::uint16_t;
// The number of a method, field or variable. It is valid for the class or group in which it was found.
using OVId = std::uint16_t;
inline constexpr OVId ov_no_id = 0xFFFF;

// Numbers up to 21 are simple types, those from 0x4000 on classes.
using OVType = std::uint16_t;
enum : OVType {
    ov_void = 0,
    ov_int = 1,
    ov_long = 2,
    ov_real = 3,
    ov_double = 4,
    ov_decimal = 5,
    ov_string = 6,
    ov_boolean = 7,
    ov_any = 8,
    ov_uint = 9,
    ov_ulong = 10,
    ov_blob = 11,
    ov_date = 12,
    ov_time = 13,
    ov_datetime = 14,
    ov_char = 18,
    ov_longlong = 20,
    ov_byte = 21
};

using OVStatus = std::int32_t;
enum : OVStatus {
    ov_ok = 0,
    ov_null_argument = -4,
    ov_not_accessible = -5,
    ov_wrong_argument_count = -6,
    ov_bad_reference = -7,
    ov_ambiguous = -8,
    ov_failed = -9,
    ov_wrong_type = -10,
    ov_no_memory = -11,  // also: an argument was added without a call
    ov_no_session = -12,
    ov_no_application = -14,
    ov_no_method = -15,
    ov_read_only = -16
};

enum OVRoutineKind : std::int32_t { ov_function = 0, ov_event = 1 };
enum OVGroupKind : std::int32_t {
    ov_application_group,
    ov_gridlet_group,
    ov_function_group,
    ov_menu_group,
    ov_proxy_group,
    ov_structure_group,
    ov_userobject_group,
    ov_window_group,
    ov_any_group
};

struct OVBounds {
    std::int32_t upper;
    std::int32_t lower;
};
#pragma pack(push, 1)
struct OVArrayInfo {
    std::uint32_t grows;  // not 0: a list without bounds
    OVGroup item_group;   // null for simple types
    OVType item_type;
    std::uint16_t dimensions;
    OVBounds bounds[1];  // one for each dimension
};
#pragma pack(pop)
static_assert(sizeof(OVArrayInfo) == 24 && offsetof(OVArrayInfo, bounds) == 16);

// A variable with its value: an argument, a result, a field, an item of an array. Getters return 0 or null
// for a null value. Setters take the declared type, or any type when that is `any`; otherwise they return
// ov_wrong_type, and for a read-only argument ov_read_only. The value then stays as it was.
class OV_INTERFACE IOV_Value {
  public:
    virtual OVClass GetClass() = 0;
    virtual OVType GetType() = 0;
    virtual OVBool IsArray() = 0;
    virtual OVBool IsObject() = 0;
    virtual OVBool IsEnum() = 0;
    virtual OVBool IsByRef() = 0;
    virtual OVBool IsNull() = 0;
    virtual OVStatus SetToNull() = 0;
    virtual std::int16_t GetInt() = 0;
    virtual std::uint16_t GetUint() = 0;
    virtual OVBool GetBoolean() = 0;
    virtual std::int32_t GetLong() = 0;
    virtual std::uint32_t GetUlong() = 0;
    virtual float GetReal() = 0;
    virtual double GetDouble() = 0;
    virtual OVDecimal GetDecimal() = 0;
    virtual char16_t GetChar() = 0;
    virtual OVString GetString() = 0;
    virtual OVObject GetObject() = 0;
    virtual OVArray GetArray() = 0;
    virtual OVDateTime GetTime() = 0;
    virtual OVDateTime GetDate() = 0;
    virtual OVDateTime GetDateTime() = 0;
    virtual std::int64_t GetLongLong() = 0;
    virtual OVBlob GetBlob() = 0;
    virtual OVStatus SetInt(std::int16_t value) = 0;
    virtual OVStatus SetUint(std::uint16_t value) = 0;
    virtual OVStatus SetBoolean(OVBool value) = 0;
    virtual OVStatus SetLong(std::int32_t value) = 0;
    virtual OVStatus SetUlong(std::uint32_t value) = 0;
    virtual OVStatus SetReal(float value) = 0;
    virtual OVStatus SetDouble(double value) = 0;
    virtual OVStatus SetDecimal(OVDecimal value) = 0;
    virtual OVStatus SetChar(char16_t value) = 0;
    virtual OVStatus SetStringHandle(OVString value) = 0;
    virtual OVStatus SetString(const void* text) = 0;  // UTF-16 or 8-bit, as the library's version says
    virtual OVStatus SetArray(OVArray value) = 0;
    virtual OVStatus SetTime(OVDateTime value) = 0;
    virtual OVStatus SetDate(OVDateTime value) = 0;
    virtual OVStatus SetDateTime(OVDateTime value) = 0;
    virtual OVStatus SetLongLong(std::int64_t value) = 0;
    virtual OVStatus SetBlob(OVBlob value) = 0;
    virtual OVStatus SetObject(OVObject value) = 0;
    virtual OVBool IsReadOnly() = 0;
    virtual std::uint8_t GetByte() = 0;
    virtual OVStatus SetByte(std::uint8_t value) = 0;

  protected:
    ~IOV_Value() = default;
};

class OV_INTERFACE IOV_Arguments {
  public:
    virtual std::uint16_t GetCount() = 0;
    virtual IOV_Value* GetAt(std::int16_t index) = 0;  // from 0; null when there is no such argument

  protected:
    ~IOV_Arguments() = default;
};

// A call of a native method, or one that the extension makes with InitCallInfo and FreeCallInfo.
struct OVCallInfo {
    IOV_Arguments* arguments;
    IOV_Value* result;
    OVClass result_class;  // null unless the result is an object
};

// Gets one item of a result set. A text, also that of a decimal, is UTF-16, and its length counts the final
// 0. For all other types the length is in bytes: 1 for byte, 2 for int and uint, 4 for long, ulong, boolean
// and real, 8 for double, longlong and OVDateItem, 12 for OVTimeItem, 20 for OVDateTimeItem.
class OV_INTERFACE IOV_RSItemData {
  public:
    virtual void SetNull() = 0;
    virtual void SetData(std::uint32_t length, const void* data) = 0;

  protected:
    ~IOV_RSItemData() = default;
};

struct OVDateItem {
    std::uint16_t year, month, day, unused;
};
struct OVTimeItem {
    std::uint16_t hour, minute, second, unused;
    std::uint32_t microseconds;
};
struct OVDateTimeItem {
    OVDateItem date;
    OVTimeItem time;
};
static_assert(sizeof(OVDateItem) == 8 && sizeof(OVTimeItem) == 12 && sizeof(OVDateTimeItem) == 20);

// A result set. Rows and columns count from 1.
class OV_INTERFACE IOV_ResultSetAccessor {
  public:
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;
    virtual std::uint32_t GetRowCount() = 0;
    virtual std::uint32_t GetColumnCount() = 0;
    // `name` gets at most 1,023 units and a final 0. Each of the three pointers may be null.
    virtual void GetColumnMetaData(std::uint32_t column, char16_t* name, std::uint32_t* type,
                                   std::uint32_t* width) = 0;
    virtual OVBool GetItemData(std::uint32_t row, std::uint32_t column, IOV_RSItemData* item) = 0;

  protected:
    ~IOV_ResultSetAccessor() = default;
};

// The native object that a library makes for each object of a script. `method` is the position in the
// description, from 0; methods of an ancestor from the same library come first. Invoke returns 0 on success.
template <typename Session>
class OV_INTERFACE OVExtensionObject {
  public:
    virtual OVStatus Invoke(Session* session, OVObject object, OVId method, OVCallInfo* call) = 0;
    virtual void Destroy() = 0;

  protected:
    ~OVExtensionObject() = default;
};

// The native object for a script object with a window. Windows and modules are the system's handles.
template <typename Session>
class OV_INTERFACE OVVisualExtensionObject : public OVExtensionObject<Session> {
  public:
    virtual void Reserved2() = 0;
    virtual const char16_t* GetWindowClass() = 0;
    virtual void* CreateControl(std::uint32_t extended_style, const char16_t* text, std::uint32_t style,
                                std::int32_t x, std::int32_t y, std::int32_t width, std::int32_t height,
                                void* parent, void* module) = 0;
    // Returns the number of the event that this message stands for, or -1.
    virtual std::int32_t GetEventID(void* window, std::uint32_t message, std::uintptr_t wparam,
                                    std::intptr_t lparam) = 0;

  protected:
    ~OVVisualExtensionObject() = default;
};

// Gets the calls of a proxy object.
template <typename Session>
class OV_INTERFACE OVMarshaler {
  public:
    virtual OVStatus Invoke(Session* session, OVObject proxy, typename Session::text method,
                            OVCallInfo* call) = 0;
    virtual void* GetModuleHandle() = 0;  // of its library, or any address in it
    virtual void Destroy() = 0;

  protected:
    ~OVMarshaler() = default;
};

#define OV_SLOT(number, result, name, parameters, arguments) virtual result name parameters = 0;
class OV_INTERFACE IOV_Session {
  public:
    using text = const char16_t*;
    using extension_object = OVExtensionObject<IOV_Session>;
    using marshaler = OVMarshaler<IOV_Session>;
#include "ovxslots.def"

  protected:
    ~IOV_Session() = default;
};
class OV_INTERFACE IOV_SessionA {
  public:
    using text = const char*;
    using extension_object = OVExtensionObject<IOV_SessionA>;
    using marshaler = OVMarshaler<IOV_SessionA>;
#include "ovxslots.def"

  protected:
    ~IOV_SessionA() = default;
};
#undef OV_SLOT

using IOVX_ExtensionObject = OVExtensionObject<IOV_Session>;
using IOVX_ExtensionObjectA = OVExtensionObject<IOV_SessionA>;
using IOVX_VisualExtensionObject = OVVisualExtensionObject<IOV_Session>;
using IOVX_VisualExtensionObjectA = OVVisualExtensionObject<IOV_SessionA>;
using IOVX_Marshaler = OVMarshaler<IOV_Session>;
using IOVX_MarshalerA = OVMarshaler<IOV_SessionA>;

// The values come unchanged from the program that asks for the drawing.
struct OVXDrawRecord {
    std::int32_t place[4];
    std::uint64_t values[2];
    std::uint32_t flags[2];  // 0 or 1
    std::uint32_t more[2];
};
static_assert(sizeof(OVXDrawRecord) == 48);

enum OVNotification : std::int32_t { ov_session_begins = 1, ov_session_ends = 2 };

// The types of the functions that a library exports. If create_object returns below 0, no object was made.
template <typename Session>
struct OVLibraryFunctions {
    using text = typename Session::text;
    using create_object = OVStatus (*)(Session* session, OVObject object, text class_name,
                                       OVExtensionObject<Session>** made);
    using invoke_global_function = OVStatus (*)(Session* session, text name, OVCallInfo* call);
    using draw_visual_object = void (*)(void* device_context, text class_name, const OVXDrawRecord* record);
    using notify = void (*)(Session* session, OVNotification event);
    using get_version = std::uint32_t (*)();
    using get_description = text (*)();
};

// The virtual machine, for programs that host applications. Sessions that they have made end by Release.
class OV_INTERFACE IOV_VM {
  public:
    virtual OVStatus CreateSessionA(const char* application, const char* const* libraries,
                                    std::uint16_t library_count, IOV_SessionA** session) = 0;
    // Returns when the application has ended.
    virtual OVStatus RunApplicationA(const char* application, const char* const* libraries,
                                     std::uint16_t library_count, const char* command_line,
                                     IOV_SessionA** session) = 0;
    virtual void Reserved2() = 0;
    virtual OVStatus CreateSession(const char16_t* application, const char16_t* const* libraries,
                                   std::uint16_t library_count, IOV_Session** session) = 0;
    virtual OVStatus RunApplication(const char16_t* application, const char16_t* const* libraries,
                                    std::uint16_t library_count, const char16_t* command_line,
                                    IOV_Session** session) = 0;

  protected:
    ~IOV_VM() = default;
};
