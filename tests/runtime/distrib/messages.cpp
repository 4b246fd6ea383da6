/*
 * Compares messages with the exact bytes they must have, and reads them back whole, cut short and
 * damaged. A reader remembers that it failed, so a test can read a whole sequence and ask once at
 * the end. sample and read_sample belong together: the second reads the values in the order in
 * which the first writes them, and a change to one needs the same change in the other. The tests
 * of values and errors build on the same reader.
 */
#include <gtest/gtest.h>

#include "../../../runtime/distrib/sessionmessage.h"
#include "../../../runtime/distrib/valueforms.h"
#include "../../../runtime/distrib/values.h"
#include "../testsession.h"

namespace {

using namespace distrib;
using namespace std::string_literals;

// Leaves out the time in the header, which differs each time.
std::string without_time(const message& written) {
    std::string bytes(written.bytes());
    // The time stands behind the length (2 bytes), the signature (6), the flags (1), the service
    // (1) and the sequence (4), which makes 14.
    return bytes.replace(14, 4, "");
}

TEST(Messages, HaveTheirBytes) {
    message request = message::request(0, 0x01020304);
    request.write_byte(0x41);
    // The header's length, 0x12 or 18, comes first and counts the time that was left out here.
    // Numbers go with their highest byte first, and 0x41 is the body.
    EXPECT_EQ(without_time(request), "\0\x12SMIMSG\0\0\x01\x02\x03\x04\x41"s);
    EXPECT_EQ(without_time(message::reply(255, 7, true, true)), "\0\x12SMIMSG\x07\xFF\0\0\0\x07"s);
    // A request that isn't given a sequence takes a new one.
    EXPECT_NE(message::request(0).header().sequence, message::request(0).header().sequence);

    // A boolean other than 0 is written as 1. The count of a text includes its closing zero, so
    // "AB" has 3, and a text that is null has FFFFFFFF and nothing behind it.
    const struct {
        void (*write)(message&);
        std::string bytes;
    } cases[] = {
        {[](message& to) { to.write_boolean(2); }, "\x01"},
        {[](message& to) { to.write_int16(-2); }, "\xFF\xFE"},
        {[](message& to) { to.write_double(1); }, "\x3F\xF0\0\0\0\0\0\0"s},
        {[](message& to) { to.write_float(1); }, "\x3F\x80\0\0"s},
        {[](message& to) { to.write_text(u""); }, "\0\0\0\x01\0\0"s},
        {[](message& to) { to.write_text({}); }, "\xFF\xFF\xFF\xFF"},
        {[](message& to) { to.write_text(u"AB"); }, "\0\0\0\x03\0A\0B\0\0"s},
        {[](message& to) { to.write_blob("xy"); }, "\0\0\0\x02xy"s},
        {[](message& to) {
             // The microsecond takes four bytes, 126 takes two and the next five fields take one
             // each. The last field isn't sent.
             to.write_datetime({1, 126, 11, 24, 18, 30, 59, 0});
         },
         "\0\0\0\x01\0\x7E\x0B\x18\x12\x1E\x3B"s},
        {[](message& to) {
             // The magnitude goes out in pairs of bytes with the higher one first, so {1, 2}
             // becomes 02 01. The flags follow in the same order, as 82 00.
             to.write_decimal({{1, 2}, 0x8200});
         },
         "\x02\x01\0\0\0\0\0\0\0\0\0\0\0\0\x82\0"s},
    };
    for (const auto& one : cases) {
        message written = message::request(0);
        one.write(written);
        EXPECT_EQ(written.bytes().substr(message_header_size), one.bytes);
    }
}

// Has a text beyond ASCII, a null text, a negative number and values of several widths, so that
// cuts fall inside different kinds of fields.
message sample() {
    message written = session_request(request_kind::invoke, 9);
    written.write_text(u"\u00E9t\u00E9");
    written.write_text({});
    written.write_blob("blob");
    written.write_double(-0.5);
    written.write_decimal({{7}, 0x202});
    written.write_datetime({999999, 126, 0, 31, 23, 59, 58, 0});
    return written;
}

void read_sample(message_reader& reader) {
    const session_header header = read_session_header(reader);
    const auto text = reader.read_text(), null = reader.read_text();
    const std::string_view blob = reader.read_blob();
    const double number = reader.read_double();
    const shr_dec decimal = reader.read_decimal();
    const shr_datetime date = reader.read_datetime();
    // Asked after the last read, not after each, so the reads behind a cut run on a failed reader
    // too and must bear that. The values of a cut message aren't compared.
    if (reader.failed()) return;
    EXPECT_EQ(header.kind, static_cast<std::uint8_t>(request_kind::invoke));
    EXPECT_EQ(header.version, 0);
    EXPECT_EQ(text, u"\u00E9t\u00E9");
    EXPECT_FALSE(null);
    EXPECT_EQ(blob, "blob");
    EXPECT_EQ(number, -0.5);
    EXPECT_EQ(decimal.magnitude[0], 7);
    EXPECT_EQ(decimal.flags, 0x202);
    EXPECT_EQ(date.microsecond, 999999u);
    EXPECT_EQ(date.second, 58);
}

TEST(Messages, CutAtEveryByteTheyFail) {
    const message whole = sample();
    for (std::size_t size = 0; size <= whole.bytes().size(); size++) {
        const message arrived(message_bytes(whole.bytes().substr(0, size)));
        // The header counts as complete from 18 bytes on, even if the body is cut.
        EXPECT_EQ(arrived.header_status() == status::ok, size >= message_header_size) << size;
        message_reader reader = arrived.body();
        read_sample(reader);
        EXPECT_EQ(reader.failed(), size < whole.bytes().size()) << size;
        // Holds in both cases: a whole message is read to its last byte, and a failed reader has
        // nothing left.
        EXPECT_EQ(reader.size_left(), 0u);
    }
}

TEST(Messages, WrongBytesAreRefused) {
    const message_bytes whole(sample().bytes());
    const auto with = [&](std::size_t place, char byte) {
        return message_bytes(whole).replace(place, 1, 1, byte);
    };
    EXPECT_EQ(message("").header_status(), no_header);
    // Byte 1 is the low byte of the header's length, which becomes 17 instead of 18. Byte 7 below
    // is the last letter of the signature.
    EXPECT_EQ(message(with(1, 0x11)).header_status(), wrong_header_length);
    EXPECT_EQ(message(with(7, 'X')).header_status(), wrong_signature);
    // Both places lie behind the 18 bytes of the message header, at 1 and 9 of the body, where the
    // session's header is. The message header stays right, so read_session_header has to find the
    // fault.
    for (const std::size_t place : {19, 27}) {
        const message arrived(with(place, 'X'));
        message_reader reader = arrived.body();
        const session_header header = read_session_header(reader);
        EXPECT_EQ(header.status, failures::wrong_format);
        EXPECT_EQ(header.kind, 255);
    }
    // Texts whose count is wrong, or whose end is missing.
    for (const std::string& text :
         {"\xFF\xFF\xFF\xFE\0\0"s, "\x80\0\0\x01\0\0"s, "\0\0\0\0"s, "\0\0\0\x01\0A"s}) {
        // The count 80000001 is the tricky one: doubled to bytes in 32 bits it wraps to 2, just
        // what follows it. The last text has the right length, but its one character is 'A' and
        // not the closing zero.
        message_reader reader(text);
        EXPECT_FALSE(reader.read_text());
        EXPECT_TRUE(reader.failed());
    }
    // Has the full size of a decimal, so it is refused for its content and not for being cut. The
    // caller gets zero instead of the wrong bytes.
    const std::string no_decimal(sizeof(shr_dec), 'B');
    message_reader reader(no_decimal);
    EXPECT_EQ(reader.read_decimal().flags, shr_dec_zero.flags);
    EXPECT_TRUE(reader.failed());
}

// A value_reader needs an exchange for objects. The values here contain none, so this one provides
// just a session and a trace.
class no_objects final : public object_exchange {
  public:
    COB_THIS* session() override { return session_; }
    connection_trace& trace() override { return trace_; }
    std::uint32_t hand_out(OB_OBJECT*) override { return 0; }
    OB_OBJECT* take_in(std::uint32_t, const std::u16string&, const std::u16string&) override {
        return nullptr;
    }

  private:
    test_session session_;
    connection_trace trace_;
};

// Each array here is the first item of the one around it, and tells of as many items as there are bytes
// behind it.
TEST(Messages, TakeNoMoreMemoryThanTheirItems) {
    message written = message::request(0);
    constexpr std::uint32_t size = 1'000'000, head = 8;
    // A turn writes the 8 bytes of one array's head: 1 + 1 + 2 + 4. The first array announces
    // 999992 items and the second 999984, and so on for 125000 arrays.
    for (std::uint32_t left = size; left; left -= head) {
        written.write_byte(form::array);
        written.write_byte(type_any);
        written.write_uint16(0);
        written.write_uint32(left - head);
    }
    no_objects objects;
    message_reader reader = written.body();
    value_record value{};
    EXPECT_TRUE(value_reader(reader, objects).read(&value));
    // The first array could be true, at one byte an item. The second would need room for as many
    // items again, so reading stops after two heads, 16 bytes.
    EXPECT_EQ(reader.size_left(), size - 2 * head) << "the second array is refused";
    // Although reading failed, the value may hold the first array, which has to be freed.
    ot_free_out_node(objects.session(), &value);
}

TEST(Messages, ErrorsTravel) {
    failure why;
    why.number = 2;
    why.text = u"Null object reference";
    // The highest line that 16 bits can hold, to show that it isn't taken for a negative number.
    why.line = 65535;
    why.routine_name = u"sum";
    const message reply = session_error_reply(why, 3);
    EXPECT_TRUE(reply.header().is_reply);
    EXPECT_FALSE(reply.header().succeeded);
    message_reader reader = reply.body();
    EXPECT_EQ(read_session_header(reader).kind, static_cast<std::uint8_t>(reply_kind::error));
    const failure told = read_error(reader);
    EXPECT_TRUE(told);
    EXPECT_EQ(told.text, why.text);
    EXPECT_EQ(told.number, 2);
    EXPECT_EQ(told.line, 65535);
    EXPECT_EQ(told.routine_name, u"sum");
    // The error has been read completely, so a second one finds no bytes and reports that the
    // message is cut.
    EXPECT_EQ(read_error(reader).code, failures::message_cut);
    EXPECT_EQ(name_of(request_kind::run_web_request), u"EXEC_WEB_OV");
    // A kind without a name gets a fixed text.
    EXPECT_EQ(name_of(static_cast<request_kind>(17)), u"####<UNKNOWN>####");
}

}  // namespace
