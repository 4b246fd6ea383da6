// Quillon values, arguments and arrays that cross the interop interface. They belong to a session.
// Each is a copy, except that a value with an object refers to that object itself.
#pragma once

#include "interoplist.h"

class OVIArray;
class OVIBlob;
class OVIDate;
class OVIDateTime;
class OVIDecimal;
class OVIInstance;
class OVISession;
class OVITime;
struct value_record;

// The types of interop values, as GetType gives them.
enum ov_value_type : std::uint32_t {
    OV_NO_TYPE = 0,
    OV_ANY = 1,
    OV_LONGPTR = 2,
    OV_CHAR = 3,
    OV_BYTE = 4,
    OV_INT = 5,
    OV_UINT = 6,
    OV_INT16 = 7,   // makes an int; GetType then gives OV_INT
    OV_UINT16 = 8,  // makes a uint; GetType then gives OV_UINT
    OV_LONG = 9,
    OV_ULONG = 10,
    OV_LONGLONG = 11,
    OV_DECIMAL = 12,
    OV_REAL = 13,
    OV_DOUBLE = 14,
    OV_BOOLEAN = 15,
    OV_DATE = 16,
    OV_TIME = 17,
    OV_DATETIME = 18,
    OV_STRING = 19,
    OV_BLOB = 20,
    OV_OBJECT = 21,
    OV_ARRAY = 22
};

class OV_INTERFACE OVIValue : public OVIUnknown {
  public:
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    // Makes the value null or, with false, the zero or empty text of its type.
    virtual OVRESULT SetNull(bool null) = 0;
    virtual OVRESULT GetType(std::uint32_t* type) = 0;

    virtual OVRESULT GetChar(std::uint16_t* value) = 0;
    virtual OVRESULT GetByte(std::uint8_t* value) = 0;
    virtual OVRESULT GetInt(std::int32_t* value) = 0;
    virtual OVRESULT GetUint(std::uint32_t* value) = 0;
    virtual OVRESULT GetInt16(std::int16_t* value) = 0;
    virtual OVRESULT GetUint16(std::uint16_t* value) = 0;
    virtual OVRESULT GetLong(std::int32_t* value) = 0;
    virtual OVRESULT GetUlong(std::uint32_t* value) = 0;
    virtual OVRESULT GetLongLong(std::int64_t* value) = 0;
    virtual OVRESULT GetDecimal(OVIDecimal** value) = 0;
    virtual OVRESULT GetReal(float* value) = 0;
    virtual OVRESULT GetDouble(double* value) = 0;
    virtual OVRESULT GetBoolean(std::int32_t* value) = 0;
    virtual OVRESULT GetDate(OVIDate** value) = 0;
    virtual OVRESULT GetTime(OVITime** value) = 0;
    virtual OVRESULT GetDateTime(OVIDateTime** value) = 0;
    virtual OVRESULT GetString(OVIString** value) = 0;
    virtual OVRESULT GetBlob(OVIBlob** value) = 0;
    virtual OVRESULT GetObject(OVIInstance** value) = 0;
    virtual OVRESULT GetArray(OVIArray** value) = 0;

    virtual OVRESULT SetChar(std::uint16_t value) = 0;
    virtual OVRESULT SetByte(std::uint8_t value) = 0;
    virtual OVRESULT SetInt(std::int32_t value) = 0;
    virtual OVRESULT SetUint(std::uint32_t value) = 0;
    virtual OVRESULT SetInt16(std::int16_t value) = 0;
    virtual OVRESULT SetUint16(std::uint16_t value) = 0;
    virtual OVRESULT SetLong(std::int32_t value) = 0;
    virtual OVRESULT SetUlong(std::uint32_t value) = 0;
    virtual OVRESULT SetLongLong(std::int64_t value) = 0;  // returns 1 on success
    virtual OVRESULT SetDecimal(OVIDecimal* value) = 0;
    virtual OVRESULT SetReal(float value) = 0;
    virtual OVRESULT SetDouble(double value) = 0;  // returns 1 on success
    virtual OVRESULT SetBoolean(std::int32_t value) = 0;
    virtual OVRESULT SetDate(OVIDate* value) = 0;
    virtual OVRESULT SetTime(OVITime* value) = 0;
    virtual OVRESULT SetDateTime(OVIDateTime* value) = 0;
    virtual OVRESULT SetString(OVIString* value) = 0;
    virtual OVRESULT SetBlob(OVIBlob* value) = 0;
    virtual OVRESULT SetObject(OVIInstance* value) = 0;
    virtual OVRESULT SetArray(OVIArray* value) = 0;

    // Copies the other value. Fails when that is neither null nor of this value's type, unless this value is
    // an any, or a boolean that gets an int.
    virtual OVRESULT SetValue(OVIValue* other) = 0;
    virtual OVRESULT GetSession(OVISession** session) = 0;
    virtual OVRESULT Clone(OVIValue** copy) = 0;

  protected:
    ~OVIValue() = default;
};

class OV_INTERFACE OVIValueRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetValueRecord(value_record** record) = 0;  // the object's own record

  protected:
    ~OVIValueRuntime() = default;
};

// Codes of OVIArgument::GetMode.
enum ov_argument_mode : std::uint32_t { OV_BY_REFERENCE = 0, OV_BY_VALUE = 1, OV_READ_ONLY = 2 };

// An argument by value has a copy of the value that it was made from, any other has that value itself.
class OV_INTERFACE OVIArgument : public OVIUnknown {
  public:
    virtual OVRESULT GetValue(OVIValue** value) = 0;
    virtual OVRESULT SetValue(OVIValue* value) = 0;  // fails when the argument is read-only
    virtual OVRESULT GetMode(std::uint32_t* mode) = 0;
    virtual OVRESULT GetSession(OVISession** session) = 0;
    virtual OVRESULT Clone(OVIArgument** copy) = 0;

  protected:
    ~OVIArgument() = default;
};

// `positions` has one number for each dimension, within its bounds.
class OV_INTERFACE OVIArray : public OVIUnknown {
  public:
    virtual OVRESULT GetItem(const std::int32_t* positions, std::uint32_t count, OVIValue** item) = 0;
    virtual OVRESULT SetItem(const std::int32_t* positions, std::uint32_t count, OVIValue* item) = 0;
    virtual OVRESULT GetNumDimensions(std::uint32_t* count) = 0;
    virtual OVRESULT GetBoundsList(OVIArrayBoundsList** bounds) = 0;  // the array's own list
    virtual OVRESULT GetSession(OVISession** session) = 0;
    virtual OVRESULT Clone(OVIArray** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    virtual OVRESULT SetNull() = 0;

  protected:
    ~OVIArray() = default;
};

class OV_INTERFACE OVIArrayRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetValueRecord(value_record** record) = 0;  // the object's own record

  protected:
    ~OVIArrayRuntime() = default;
};

// Makes a null value of an ov_value_type; a boolean is false instead.
OV_EXPORT_RESULT OVRESULT CreateOVIValue(std::uint32_t type, OVISession* session, OVIValue** value);
// Copies the value in the record, or the value that it refers to.
OV_EXPORT_RESULT OVRESULT CreateOVIValueRuntime(const value_record* record, OVISession* session,
                                                OVIValueRuntime** value);
OV_EXPORT_RESULT OVRESULT CreateOVIArgument(OVIValue* value, std::uint32_t mode, OVIArgument** argument);

// Make arrays of a simple type or of a class, with as many items as the bounds say. An array without bounds
// grows when the runtime writes to it.
OV_EXPORT_RESULT OVRESULT CreateOVIArray(OVIArrayBoundsList* bounds, std::uint32_t type, OVISession* session,
                                         OVIArray** array);
OV_EXPORT_RESULT OVRESULT CreateOVIUnboundedArray(OVIArrayBoundsList* bounds, std::uint32_t type,
                                                  OVISession* session, OVIArray** array);
OV_EXPORT_RESULT OVRESULT CreateOVIArrayOfObject(OVIArrayBoundsList* bounds, OVIString* class_name,
                                                 OVISession* session, OVIArray** array);
OV_EXPORT_RESULT OVRESULT CreateOVIUnboundedArrayOfObject(OVIArrayBoundsList* bounds, OVIString* class_name,
                                                          OVISession* session, OVIArray** array);
OV_EXPORT_RESULT OVRESULT CreateOVIArrayRuntime(const value_record* record, OVISession* session,
                                                OVIArrayRuntime** array);
OV_EXPORT_RESULT OVRESULT CreateOVIArrayBounds(std::int32_t lower, std::int32_t upper, OVISession* session,
                                               OVIArrayBounds** bounds);
