// Values in the ORB's messages.
#pragma once

#include <omniORB4/CORBA.h>

#include <exception>

#include "orb/network/references.h"

namespace orb {

// Serves one message. Once a value has failed, the object can't be used for another message, since
// nothing resets its `status`.
class message_values final : public stream {
  public:
    // Both are kept by reference and must live longer than this object.
    message_values(cdrStream& message, references& objects) : message_(message), objects_(objects) {}

    // The number is a new entry of `objects_`, which the receiver has to release; a nil reference
    // gives 0.
    handle read_object() override;
    void write_object(handle value) override;
    std::int16_t read_short() override { return read<CORBA::Short>(); }
    void write_short(std::int16_t value) override { write<CORBA::Short>(value); }
    std::uint16_t read_ushort() override { return read<CORBA::UShort>(); }
    void write_ushort(std::uint16_t value) override { write<CORBA::UShort>(value); }
    std::int32_t read_long() override { return read<CORBA::Long>(); }
    void write_long(std::int32_t value) override { write<CORBA::Long>(value); }
    std::uint32_t read_ulong() override { return read<CORBA::ULong>(); }
    void write_ulong(std::uint32_t value) override { write<CORBA::ULong>(value); }
    std::int64_t read_longlong() override { return read<CORBA::LongLong>(); }
    void write_longlong(std::int64_t value) override { write<CORBA::LongLong>(value); }
    float read_float() override { return read<CORBA::Float>(); }
    void write_float(float value) override { write<CORBA::Float>(value); }
    double read_double() override { return read<CORBA::Double>(); }
    void write_double(double value) override { write<CORBA::Double>(value); }
    bool read_boolean() override;
    void write_boolean(bool value) override;
    std::uint8_t read_octet() override;
    void write_octet(std::uint8_t value) override;
    std::string read_octets() override;
    void write_octets(std::string_view value) override;
    char read_char() override;
    void write_char(char value) override;
    std::string read_string() override;
    void write_string(std::string_view value) override;
    // Gives 0 for an empty sequence and also after a failure; only `status` tells them apart.
    std::uint32_t read_count(std::uint32_t item_size) override;

    // Both throw the first failure as an exception of the ORB.
    void finish_writing(bool may_have_run) const;
    // To be called after the last value has been read, because bytes left in a message in memory
    // count as a failure.
    void finish_reading(bool may_have_run);

  private:
    // Keeps an exception of the ORB, which ends the message, until all values have been worked through.
    template <typename Action>
    auto guarded(const Action& action) -> decltype(action());
    // The type has to be named, as in `read<CORBA::Short>()`, because no argument tells it.
    template <typename Value>
    Value read();
    // Callers name the CORBA type, so the ORB's operator for it is chosen even where the `std`
    // type of that size is another one.
    template <typename Value>
    void write(Value value);

    cdrStream& message_;
    references& objects_;
    std::exception_ptr thrown_;
};

}  // namespace orb
