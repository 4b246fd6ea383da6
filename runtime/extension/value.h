// The values of arguments, results, fields, variables and items as extensions see them.
#pragma once

#include <bit>
#include <cstring>

#include "place.h"

namespace extension {

// A thin view: it keeps no value of its own, and reads and writes go straight through to the
// place. Small numbers travel as inline bits, while doubles, 64-bit integers, decimals, dates and
// texts live in cells. The typed getters do not convert: they read the bits or the cell as the
// type asked for.
class value final : public IOV_Value {
  public:
    // The flag tells whether the running call uses UTF-16 or 8-bit texts. It belongs to the session, and may
    // change.
    value(place of, const bool& texts_are_wide) : place_(of), texts_are_wide_(texts_are_wide) {}

    const place& where() const { return place_; }

    OVClass GetClass() override;
    OVType GetType() override;
    OVBool IsArray() override { return place_.record().is_array(); }
    OVBool IsObject() override;
    OVBool IsEnum() override;
    // IsArray and IsByRef ask the record of the place itself, whereas GetType, IsObject and IsEnum
    // ask the target it leads to. For an argument by reference the two may be different records.
    OVBool IsByRef() override { return place_.record().is_packet(); }
    OVBool IsNull() override { return place_.is_null(); }
    OVBool IsReadOnly() override { return place_.is_read_only(); }
    OVStatus SetToNull() override { return place_.set_null(); }

    std::int16_t GetInt() override { return static_cast<std::int16_t>(place_.inline_bits()); }
    OVStatus SetInt(std::int16_t number) override {
        // The cast to unsigned keeps the sign from spreading into the wider inline bits: -1 is
        // stored as 0xFFFF, with the bits above clear. GetInt casts the low 16 bits back to -1.
        return place_.set_inline(ov_int, static_cast<std::uint16_t>(number));
    }
    std::uint16_t GetUint() override { return static_cast<std::uint16_t>(place_.inline_bits()); }
    OVStatus SetUint(std::uint16_t number) override { return place_.set_inline(ov_uint, number); }
    OVBool GetBoolean() override { return static_cast<OVBool>(place_.inline_bits()); }
    OVStatus SetBoolean(OVBool number) override { return place_.set_inline(ov_boolean, number); }
    std::int32_t GetLong() override { return static_cast<std::int32_t>(place_.inline_bits()); }
    OVStatus SetLong(std::int32_t number) override {
        // As in SetInt, but for 32 bits: -1 becomes 0xFFFFFFFF.
        return place_.set_inline(ov_long, static_cast<std::uint32_t>(number));
    }
    std::uint32_t GetUlong() override { return static_cast<std::uint32_t>(place_.inline_bits()); }
    OVStatus SetUlong(std::uint32_t number) override { return place_.set_inline(ov_ulong, number); }
    float GetReal() override {
        // The bits are taken as they are, without converting a number: 0x3F800000 is read as 1.0.
        // SetReal is the exact reverse.
        return std::bit_cast<float>(static_cast<std::uint32_t>(place_.inline_bits()));
    }
    OVStatus SetReal(float number) override {
        return place_.set_inline(ov_real, std::bit_cast<std::uint32_t>(number));
    }
    char16_t GetChar() override { return static_cast<char16_t>(place_.inline_bits()); }
    OVStatus SetChar(char16_t number) override { return place_.set_inline(ov_char, number); }
    std::uint8_t GetByte() override { return static_cast<std::uint8_t>(place_.inline_bits()); }
    OVStatus SetByte(std::uint8_t number) override { return place_.set_inline(ov_byte, number); }
    // Read from a cell through number(), so a place without such a cell gives 0. IsNull tells this
    // apart from a stored 0.
    double GetDouble() override { return number<double>(ov_double); }
    OVStatus SetDouble(double number) override { return place_.set_cell(ov_double, &number); }
    std::int64_t GetLongLong() override { return number<std::int64_t>(ov_longlong); }
    OVStatus SetLongLong(std::int64_t number) override { return place_.set_cell(ov_longlong, &number); }
    // Hands out the pointer to the cell, not a copy made here; it is null when the place gives no
    // such cell. The dates and times below work alike.
    shr_dec* GetDecimal() override { return static_cast<shr_dec*>(place_.cell(ov_decimal)); }
    OVStatus SetDecimal(shr_dec* given) override { return place_.set_cell(ov_decimal, given); }
    shr_datetime* GetDate() override { return static_cast<shr_datetime*>(place_.cell(ov_date)); }
    OVStatus SetDate(shr_datetime* given) override { return place_.set_cell(ov_date, given); }
    shr_datetime* GetTime() override { return static_cast<shr_datetime*>(place_.cell(ov_time)); }
    OVStatus SetTime(shr_datetime* given) override { return place_.set_cell(ov_time, given); }
    shr_datetime* GetDateTime() override { return static_cast<shr_datetime*>(place_.cell(ov_datetime)); }
    OVStatus SetDateTime(shr_datetime* given) override { return place_.set_cell(ov_datetime, given); }
    // The handle of a text is the record itself, which COV_Session::GetString then reads. A place
    // without a text cell gives a null handle. GetBlob does the same for blobs.
    OVString GetString() override { return place_.cell(ov_string) ? place_.target() : nullptr; }
    OVStatus SetStringHandle(OVString given) override { return set_from_handle(ov_string, given); }
    OVStatus SetString(const void* text) override;
    OVBlob GetBlob() override { return place_.cell(ov_blob) ? place_.target() : nullptr; }
    OVStatus SetBlob(OVBlob given) override { return set_from_handle(ov_blob, given); }
    OVObject GetObject() override { return place_.object(); }
    OVStatus SetObject(OVObject given) override { return place_.set_object(given); }
    OVArray GetArray() override { return place_.array(); }
    OVStatus SetArray(OVArray given) override { return place_.set_array(given); }

  private:
    template <typename Number>
    Number number(OVType type) const {
        Number found = 0;
        // Copied bytewise, so the cell's address needs no particular alignment or declared type.
        if (const void* cell = place_.cell(type)) std::memcpy(&found, cell, sizeof found);
        return found;
    }
    // Takes the cell out of the given record and stores it under the wanted type; the record's own
    // type is not compared here. A null handle is passed on as a null cell.
    OVStatus set_from_handle(OVType type, const value_record* given) {
        return place_.set_cell(type, given ? given->pointer<void>() : nullptr);
    }

    place place_;
    // A reference, so that a change of the session's flag is seen at once. The flag must outlive
    // this object.
    const bool& texts_are_wide_;
};

}  // namespace extension
