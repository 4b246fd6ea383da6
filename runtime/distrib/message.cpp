#include "message.h"

#include <bit>
#include <cstring>
#include <new>

#include "shr/bytes.h"
#include "shr/decimalparts.h"
#include "shr/heap.h"
#include "win/sync.h"

namespace distrib {

namespace {

constexpr std::string_view signature = "SMIMSG";
constexpr std::uint32_t null_text = 0xFFFFFFFF;
enum : std::uint8_t { reply_flag = 1, succeeded_flag = 2, more_flag = 4 };

ob_status read_header(std::string_view bytes, message_header& header) {
    if (bytes.empty()) return no_header;
    message_reader reader(bytes);
    const std::uint16_t length = reader.read_uint16();
    if (reader.failed()) return message_ends_early;
    if (length != message_header_size) return wrong_header_length;
    if (bytes.size() < message_header_size) return message_ends_early;
    if (reader.read_bytes(signature.size()) != signature) return wrong_signature;
    const std::uint8_t flags = reader.read_byte();
    header.is_reply = flags & reply_flag;
    header.succeeded = flags & succeeded_flag;
    header.more = flags & more_flag;
    header.service = reader.read_byte();
    header.sequence = reader.read_uint32();
    header.time = reader.read_uint32();
    return status::ok;
}

// Never destroyed, since threads may still hold messages while the process ends.
shr_heap* message_heap() {
    static shr_heap* const only = shr_heap_create(0);
    return only;
}

}  // namespace

void* allocate_for_message(std::size_t size) {
    void* const block = shr_heap_alloc(message_heap(), size, 0);
    if (!block) throw std::bad_alloc();
    return block;
}

void free_of_message(void* block) { shr_heap_free(message_heap(), block); }

void message_reader::fail() {
    failed_ = true;
    rest_ = {};
}

std::string_view message_reader::read_bytes(std::size_t count) {
    if (count > rest_.size()) {
        fail();
        return {};
    }
    const std::string_view bytes = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return bytes;
}

std::uint64_t message_reader::read_number(std::size_t size) {
    std::uint64_t number = 0;
    for (const char byte : read_bytes(size)) number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

float message_reader::read_float() { return std::bit_cast<float>(read_uint32()); }

double message_reader::read_double() { return std::bit_cast<double>(read_number(8)); }

std::optional<std::u16string> message_reader::read_text() {
    const std::uint32_t count = read_uint32();
    if (count == null_text || failed_) return {};
    const std::string_view bytes = read_bytes(std::size_t(count) * 2);
    std::u16string text;
    text.reserve(bytes.size() / 2);
    for (std::size_t i = 0; i < bytes.size(); i += 2) {
        const auto unit = static_cast<char16_t>(static_cast<unsigned char>(bytes[i]) << 8 |
                                                static_cast<unsigned char>(bytes[i + 1]));
        if (!unit) return text;
        text += unit;
    }
    // The 0 that ends the text is missing.
    fail();
    return {};
}

shr_dec message_reader::read_decimal() {
    std::uint16_t words[sizeof(shr_dec) / 2];
    for (std::uint16_t& word : words) word = read_uint16();
    const auto number = std::bit_cast<shr_dec>(words);
    if (!failed_ && !shr::is_decimal(number)) fail();
    return failed_ ? shr_dec_zero : number;
}

shr_datetime message_reader::read_datetime() {
    shr_datetime value{};
    value.microsecond = read_uint32();
    value.year = read_int16();
    for (std::uint8_t* const field : {&value.month, &value.day, &value.hour, &value.minute, &value.second})
        *field = read_byte();
    return value;
}

message::message(message_bytes bytes)
    : bytes_(std::move(bytes)), header_status_(read_header(bytes_, header_)) {}

message::message(const message_header& header) : header_(header) {
    header_.time = GetTickCount();
    write_uint16(message_header_size);
    write_bytes(signature);
    write_byte(static_cast<std::uint8_t>((header.is_reply ? reply_flag : 0) |
                                         (header.succeeded ? succeeded_flag : 0) |
                                         (header.more ? more_flag : 0)));
    write_byte(header_.service);
    write_uint32(header_.sequence);
    write_uint32(header_.time);
}

message message::request(std::uint8_t service, std::uint32_t sequence) {
    message_header header;
    header.service = service;
    header.sequence = sequence ? sequence : shr_new_sequence_number();
    return message(header);
}

message message::reply(std::uint8_t service, std::uint32_t sequence, bool succeeded, bool more) {
    message_header header;
    header.is_reply = true;
    header.succeeded = succeeded;
    header.more = more;
    header.service = service;
    header.sequence = sequence;
    return message(header);
}

message_reader message::body() const {
    return message_reader(std::string_view(bytes_).substr(std::min(bytes_.size(), message_header_size)));
}

void message::write_number(std::uint64_t value, std::size_t size) {
    char bytes[8];
    for (std::size_t i = 0; i < size; i++) bytes[i] = static_cast<char>(value >> (8 * (size - 1 - i)));
    bytes_.append(bytes, size);
}

void message::write_float(float value) { write_uint32(std::bit_cast<std::uint32_t>(value)); }

void message::write_double(double value) { write_number(std::bit_cast<std::uint64_t>(value), 8); }

void message::write_text(std::optional<std::u16string_view> text) {
    if (!text) return write_uint32(null_text);
    // Texts end with a 0 in messages, so only what comes before the first 0 can be sent.
    const std::u16string_view written = text->substr(0, text->find(u'\0'));
    write_uint32(static_cast<std::uint32_t>(written.size() + 1));
    const std::size_t start = bytes_.size();
    bytes_.resize(start + 2 * written.size() + 2);
    char* place = &bytes_[start];
    for (const char16_t unit : written) {
        *place++ = static_cast<char>(unit >> 8);
        *place++ = static_cast<char>(unit);
    }
}

void message::write_decimal(const shr_dec& value) {
    std::uint16_t words[sizeof value / 2];
    std::memcpy(words, &value, sizeof value);
    for (const std::uint16_t word : words) write_uint16(word);
}

void message::write_datetime(const shr_datetime& value) {
    write_uint32(value.microsecond);
    write_int16(value.year);
    for (const std::uint8_t field : {value.month, value.day, value.hour, value.minute, value.second})
        write_byte(field);
}

void message::write_bytes(std::string_view bytes) {
    // Reserves more than is needed: the small values that usually follow would cause another copy.
    if (const std::size_t size = bytes_.size() + bytes.size(); size > bytes_.capacity())
        bytes_.reserve(size + 4096);
    bytes_ += bytes;
}

void message::write_blob(std::string_view bytes) {
    constexpr std::size_t worth_lending = 32 * 1024;
    write_uint32(static_cast<std::uint32_t>(bytes.size()));
    if (borrows_ && bytes.size() >= worth_lending)
        lent_.push_back({bytes_.size(), bytes});
    else
        write_bytes(bytes);
}

std::size_t message::size() const {
    std::size_t all = bytes_.size();
    for (const lent_part& each : lent_) all += each.bytes.size();
    return all;
}

std::string_view message::from(std::size_t place) const {
    std::size_t passed = 0;  // own bytes that lie before the current part
    for (const lent_part& each : lent_) {
        const std::size_t before = each.place - passed;
        if (place < before) return bytes().substr(passed + place, before - place);
        place -= before;
        if (place < each.bytes.size()) return each.bytes.substr(place);
        place -= each.bytes.size();
        passed = each.place;
    }
    return bytes().substr(passed + place);
}

message_pointer without_lent_parts(message_pointer message) {
    if (!message->has_lent_parts()) return message;
    message_bytes all;
    all.reserve(message->size());
    while (all.size() < message->size()) all += message->from(all.size());
    return std::make_shared<const distrib::message>(std::move(all));
}

}  // namespace distrib
