// Dates and times that cross the interop interface. Each object has a value of its own, or is null. Years,
// months, days and so on are numbers as in the calendar: 2026, 12 for December, 31.
//
// As a blob, a value has 12 bytes: microseconds in 32 bits, the year in 16, then month, day, hour, minute,
// second and a spare byte.
#pragma once

#include "interop.h"

class OVIBlob;
class OVIString;
struct shr_datetime;

class OV_INTERFACE OVIDate : public OVIUnknown {
  public:
    virtual OVRESULT GetYear(std::uint16_t* year) = 0;
    virtual OVRESULT GetMonth(std::uint32_t* month) = 0;
    virtual OVRESULT GetDay(std::uint32_t* day) = 0;
    // Day of the week: 0 Sunday to 6 Saturday.
    virtual OVRESULT GetDayNumber(std::uint32_t* number) = 0;
    virtual OVRESULT DaysAfter(OVIDate* other, std::int32_t* days) = 0;
    virtual OVRESULT RelativeDate(std::int32_t days, OVIDate** date) = 0;
    virtual OVRESULT Clone(OVIDate** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    // Subtracts the other date's year, month or day, whichever differs first.
    virtual OVRESULT Compare(OVIDate* other, std::int32_t* difference) = 0;

  protected:
    ~OVIDate() = default;
};

class OV_INTERFACE OVIDateToBlob : public OVIUnknown {
  public:
    virtual OVRESULT ToBlob(OVIBlob** blob) = 0;
    virtual OVRESULT FromBlob(OVIBlob* blob) = 0;

  protected:
    ~OVIDateToBlob() = default;
};

class OV_INTERFACE OVIDateToString : public OVIUnknown {
  public:
    virtual OVRESULT ToString(OVIString** text) = 0;  // always fails
    virtual OVRESULT FromString(OVIString* text) = 0;
    virtual OVRESULT GetDayName(OVIString** name) = 0;

  protected:
    ~OVIDateToString() = default;
};

// Gives the runtime's own record, whose years count from 1900 and months from 0.
class OV_INTERFACE OVIDateRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetCell(shr_datetime** cell) = 0;

  protected:
    ~OVIDateRuntime() = default;
};

class OV_INTERFACE OVITime : public OVIUnknown {
  public:
    virtual OVRESULT GetHour(std::uint32_t* hour) = 0;
    virtual OVRESULT GetMinute(std::uint32_t* minute) = 0;
    virtual OVRESULT GetSecond(std::uint32_t* second) = 0;
    virtual OVRESULT SecondsAfter(OVITime* other, std::int32_t* seconds) = 0;
    // Adds the seconds; the result stops at 00:00:00 or 23:59:59.
    virtual OVRESULT RelativeTime(std::int32_t seconds, OVITime** time) = 0;
    virtual OVRESULT Clone(OVITime** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    // Subtracts the other time's hour, minute, second or microsecond, whichever differs first.
    virtual OVRESULT Compare(OVITime* other, std::int32_t* difference) = 0;
    virtual OVRESULT ToBlob(OVIBlob** blob) = 0;
    virtual OVRESULT FromBlob(OVIBlob* blob) = 0;
    virtual OVRESULT ToString(OVIString** text) = 0;  // always fails
    virtual OVRESULT FromString(OVIString* text) = 0;

  protected:
    ~OVITime() = default;
};

class OV_INTERFACE OVITimeRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetCell(shr_datetime** cell) = 0;

  protected:
    ~OVITimeRuntime() = default;
};

class OV_INTERFACE OVIDateTime : public OVIUnknown {
  public:
    virtual OVRESULT GetDate(OVIDate** date) = 0;
    virtual OVRESULT GetTime(OVITime** time) = 0;
    virtual OVRESULT Clone(OVIDateTime** copy) = 0;
    virtual OVRESULT IsNull(std::uint32_t* null) = 0;
    // Compares the dates, and the times when these are the same.
    virtual OVRESULT Compare(OVIDateTime* other, std::int32_t* difference) = 0;

  protected:
    ~OVIDateTime() = default;
};

class OV_INTERFACE OVIDateTimeToBlob : public OVIUnknown {
  public:
    virtual OVRESULT ToBlob(OVIBlob** blob) = 0;
    virtual OVRESULT FromBlob(OVIBlob* blob) = 0;

  protected:
    ~OVIDateTimeToBlob() = default;
};

class OV_INTERFACE OVIDateTimeToString : public OVIUnknown {
  public:
    // Writes it like 2026/4/8 13:5:9; "(Null)" for a null object.
    virtual OVRESULT ToString(OVIString** text) = 0;
    virtual OVRESULT FromString(OVIString* text) = 0;  // always fails

  protected:
    ~OVIDateTimeToString() = default;
};

class OV_INTERFACE OVIDateTimeRuntime : public OVIUnknown {
  public:
    virtual OVRESULT GetCell(shr_datetime** cell) = 0;

  protected:
    ~OVIDateTimeRuntime() = default;
};

// The date or time need not exist: that is checked when the object becomes a value.
OV_EXPORT_RESULT OVRESULT CreateOVIDate(std::int16_t year, std::uint32_t month, std::uint32_t day,
                                        OVIDate** date);
OV_EXPORT_RESULT OVRESULT CreateOVITime(std::uint8_t hour, std::uint8_t minute, std::uint8_t second,
                                        OVITime** time);
// A null `date` gives a result without a date, a null `time` one with the time 00:00:00.
OV_EXPORT_RESULT OVRESULT CreateOVIDateTime(OVIDate* date, OVITime* time, OVIDateTime** datetime);
// By the local clock. Both objects hold the date and the time.
OV_EXPORT_RESULT OVRESULT CreateOVIDateToday(OVIDate** date);
OV_EXPORT_RESULT OVRESULT CreateOVITimeNow(OVITime** time);
// These copy the record; null makes a null object.
OV_EXPORT_RESULT OVRESULT CreateOVIDateRuntime(const shr_datetime* cell, OVIDateRuntime** date);
OV_EXPORT_RESULT OVRESULT CreateOVITimeRuntime(const shr_datetime* cell, OVITimeRuntime** time);
OV_EXPORT_RESULT OVRESULT CreateOVIDateTimeRuntime(const shr_datetime* cell, OVIDateTimeRuntime** datetime);
