// What other programs send over the bus. An input is a signature, a line end and the bytes of a message's
// body. What can be read must be written and read again as the same.
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "combus/frombus.h"
#include "combus/proxy.h"
#include "combus/value.h"

namespace {

void require(bool condition) {
    if (!condition) std::abort();
}

void add(std::string& bytes, const void* data, std::size_t size) {
    bytes.append(static_cast<const char*>(data), size);
}
// Rounds up to a multiple of 8: 13 bytes become 16, and 16 stay 16.
void align(std::string& bytes) { bytes.resize((bytes.size() + 7) / 8 * 8); }

// Returns the bytes of a D-Bus signal.
std::string message_with(std::string_view signature, std::string_view body) {
    const auto body_size = static_cast<std::uint32_t>(body.size());
    std::string fields;
    // A header field starts at a multiple of 8 with its code and the signature of its value, which
    // is one type long. The text follows, with its length before it and a zero after it that the
    // length does not count.
    const auto field = [&](char code, char type, std::string_view text) {
        align(fields);
        fields += {code, 1, type, 0};
        const auto size = static_cast<std::uint32_t>(text.size());
        // The length of a signature is a single byte, here the low one of size, so signatures of
        // more than 255 characters must be kept out beforehand.
        add(fields, &size, type == 'g' ? 1 : sizeof size);
        fields.append(text) += '\0';
    };
    field(1, 'o', "/test");
    field(2, 's', "org.test.Fuzz");
    field(3, 's', "Input");
    field(8, 'g', signature);
    // Taken before the message is padded, as this size must not include the padding.
    const auto fields_size = static_cast<std::uint32_t>(fields.size());
    // The 'l' promises little-endian numbers, and the sizes are copied as they lie in memory, so
    // this needs a machine of that order.
    std::string message{'l', SD_BUS_MESSAGE_SIGNAL, 1, 1};
    const std::uint32_t serial = 1;
    add(message, &body_size, sizeof body_size);
    add(message, &serial, sizeof serial);
    add(message, &fields_size, sizeof fields_size);
    // 4 + 3 x 4 = 16 bytes stand before the fields, so what was aligned to 8 within fields is
    // aligned in the message too.
    message += fields;
    align(message);
    return message.append(body);
}

// The other end of a connection, which has sent this one message.
class peer {
  public:
    // Leads the library through the start of a connection before sending the message, so that
    // receive only has to process what has arrived.
    explicit peer(const std::string& message) {
        int ends[2];
        require(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) == 0);
        own_end_ = ends[1];
        require(sd_bus_new(&bus_) >= 0 && sd_bus_set_fd(bus_, ends[0], ends[0]) >= 0);
        sd_bus_set_anonymous(bus_, 1);
        // With an anonymous login and no file descriptors to negotiate, the one OK line below is
        // all that the library needs as an answer.
        sd_bus_negotiate_fds(bus_, 0);
        require(sd_bus_start(bus_) >= 0);
        say("OK 00112233445566778899aabbccddeeff\r\n");
        while (sd_bus_is_ready(bus_) == 0) require(sd_bus_process(bus_, nullptr) >= 0);
        say(message);
    }
    ~peer() {
        sd_bus_close_unref(bus_);
        close(own_end_);
    }

    // Returns the message that was sent; null when the library refuses it.
    sd_bus_message* receive() {
        sd_bus_message* message = nullptr;
        // A positive result can mean progress without a message, so this goes on until there is
        // one or nothing more happens.
        while (!message && sd_bus_process(bus_, &message) > 0) {
        }
        return message;
    }
    sd_bus* bus() const { return bus_; }

  private:
    // One thread serves both ends, so nobody reads while this sends; a text has to fit into the
    // socket's buffer.
    void say(std::string_view text) const {
        require(send(own_end_, text.data(), text.size(), 0) == static_cast<ssize_t>(text.size()));
    }

    sd_bus* bus_ = nullptr;
    int own_end_;
};

com::variant object_of(std::string path) { return combus::object_at({nullptr, "org.test", std::move(path)}); }

bool is_same(const combus::value& a, const combus::value& b) {
    // Once both are known to hold the same alternative, std::get on b can't throw below.
    if (a.type != b.type || a.held.index() != b.held.index()) return false;
    const auto* const inside = std::get_if<std::vector<combus::value>>(&a.held);
    if (const auto* const bits = std::get_if<std::uint64_t>(&a.held))
        return *bits == std::get<std::uint64_t>(b.held);
    if (!inside) return std::get<std::string>(a.held) == std::get<std::string>(b.held);
    const auto& other = std::get<std::vector<combus::value>>(b.held);
    // Compares the lengths too, and each item by this same function, to any depth.
    return std::equal(inside->begin(), inside->end(), other.begin(), other.end(), is_same);
}

// Writes a value into a new message, reads it back and compares the bus forms of both. A value
// that can't be converted to the type ends the check quietly; after that, any failure aborts.
void write_and_read(sd_bus* bus, const com::variant& given, std::string_view type) {
    combus::value first, second;
    if (combus::to_bus(given, type, first) != S_OK) return;
    sd_bus_message* message = nullptr;
    require(sd_bus_message_new_signal(bus, &message, "/test", "org.test.Fuzz", "Output") >= 0);
    require(combus::append(message, first) >= 0);
    // A message can be read only once it is sealed, and the rewind puts the reader at its start.
    require(sd_bus_message_seal(message, 1, 0) >= 0 && sd_bus_message_rewind(message, 1) >= 0);
    std::vector<com::variant> values;
    require(combus::read_all(message, object_of, values) && values.size() == 1);
    require(combus::to_bus(values[0], type, second) == S_OK && is_same(first, second));
    sd_bus_message_unref(message);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const std::size_t end = input.find('\n');
    // Also true when there is no line end, as npos is the largest number.
    if (end > 255) return 0;
    const std::string_view signature = input.substr(0, end);
    peer other(message_with(signature, input.substr(end + 1)));
    sd_bus_message* const message = other.receive();
    // The library may refuse a malformed message; that is no failure.
    if (!message) return 0;
    std::vector<com::variant> values;
    // write_and_read handles one value of one type, so a body with none or several is only read.
    if (combus::read_all(message, object_of, values) && values.size() == 1)
        write_and_read(other.bus(), values[0], signature);
    sd_bus_message_unref(message);
    return 0;
}
