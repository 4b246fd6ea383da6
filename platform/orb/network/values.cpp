/*
 * Moves single values between the caller and a message of the ORB. Access to the message goes
 * through `guarded`, which does nothing after a failure and turns an exception into a `status`, so
 * a caller can work through all values and check once. Object references cross as numbers of
 * `objects_`. At the end `finish_writing` or `finish_reading` throws if something has failed.
 */
#include "orb/network/values.h"

#include <algorithm>

#include "orb/network/failures.h"

namespace orb {

// What is returned without a value is `result()`: 0, false or an empty text, and nothing at all
// for an action that returns `void`.
template <typename Action>
auto message_values::guarded(const Action& action) -> decltype(action()) {
    using result = decltype(action());
    if (status() != failure::none) return result();
    try {
        return action();
    } catch (const CORBA::SystemException& error) {
        fail(outcome_of(error).status);
    } catch (const std::bad_alloc&) {
        fail(failure::no_memory);
        return result();
    } catch (...) {
        fail(failure::comm_failure);  // the ORB throws another type when a connection breaks
    }
    thrown_ = std::current_exception();
    return result();
}

template <typename Value>
Value message_values::read() {
    return guarded([&] {
        Value value;
        value <<= message_;
        return value;
    });
}

template <typename Value>
void message_values::write(Value value) {
    guarded([&] { value >>= message_; });
}

handle message_values::read_object() {
    return guarded([&] { return objects_.add(CORBA::Object::_unmarshalObjRef(message_)); });
}

void message_values::write_object(handle value) {
    guarded([&] {
        // A number that stands for nothing gives nil here, and is written as a nil reference.
        const CORBA::Object_var object = objects_.get(value);
        CORBA::Object::_marshalObjRef(object, message_);
    });
}

bool message_values::read_boolean() {
    return guarded([&] { return message_.unmarshalBoolean() != 0; });
}

void message_values::write_boolean(bool value) {
    guarded([&] { message_.marshalBoolean(value); });
}

std::uint8_t message_values::read_octet() {
    return guarded([&] { return message_.unmarshalOctet(); });
}

void message_values::write_octet(std::uint8_t value) {
    guarded([&] { message_.marshalOctet(value); });
}

std::string message_values::read_octets() {
    // The count may be wrong, so memory is used only for bytes that have come.
    constexpr std::uint32_t piece = 1 << 20, most_reserved = 64 * piece;
    std::string bytes;
    std::uint32_t left = read_count(1);
    // For a count of 100 MiB this reserves 64 MiB; the text grows beyond that only after as many
    // bytes have been read.
    guarded([&] { bytes.reserve(std::min(left, most_reserved)); });
    while (left != 0 && status() == failure::none) {
        const std::uint32_t next = std::min(left, piece);
        left -= next;
        guarded([&] {
            const std::size_t begin = bytes.size();
            bytes.resize(begin + next);
            message_.get_octet_array(reinterpret_cast<CORBA::Octet*>(bytes.data() + begin),
                                     static_cast<int>(next));
        });
    }
    // A failure halfway gives an empty text, not the pieces read so far.
    return status() == failure::none ? bytes : std::string();
}

void message_values::write_octets(std::string_view value) {
    // The ORB takes the length as an `int`. After this failure both steps below do nothing, so no
    // shortened count is written.
    if (value.size() > INT32_MAX) fail(failure::imp_limit);
    write_count(static_cast<std::uint32_t>(value.size()));
    guarded([&] {
        message_.put_octet_array(reinterpret_cast<const CORBA::Octet*>(value.data()),
                                 static_cast<int>(value.size()));
    });
}

char message_values::read_char() {
    return guarded([&] { return static_cast<char>(message_.unmarshalChar()); });
}

void message_values::write_char(char value) {
    if (value & 0x80) fail(failure::data_conversion);
    guarded([&] { message_.marshalChar(static_cast<CORBA::Char>(value)); });
}

std::string message_values::read_string() {
    return guarded([&] {
        const CORBA::String_var text = message_.unmarshalString();
        return std::string(text);
    });
}

void message_values::write_string(std::string_view value) {
    // The ORB gets a C string, which ends at the first zero: "ab\0cd" would arrive as "ab". The
    // copy below adds the final zero that a view may lack.
    if (value.find('\0') != value.npos) fail(failure::bad_param);
    guarded([&] { message_.marshalString(std::string(value).c_str()); });
}

std::uint32_t message_values::read_count(std::uint32_t item_size) {
    const std::uint32_t count = read_ulong();
    // With items of 4 bytes, a count of 1000 needs 4000 bytes. After an earlier failure this is
    // false too, but `fail` keeps the first reason.
    if (guarded([&] { return message_.checkInputOverrun(item_size, count) != 0; })) return count;
    fail(failure::marshal);
    return 0;
}

void message_values::finish_writing(bool may_have_run) const {
    if (thrown_) std::rethrow_exception(thrown_);
    if (status() != failure::none) raise(status(), may_have_run);
}

void message_values::finish_reading(bool may_have_run) {
    // The ORB itself finds what is left of a message from the network, but not of one within the process.
    if (cdrMemoryStream::downcast(&message_) && message_.checkInputOverrun(1, 1)) fail(failure::marshal);
    finish_writing(may_have_run);
}

}  // namespace orb
