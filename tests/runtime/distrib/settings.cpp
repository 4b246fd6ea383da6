// Failures, properties and traces of connections.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "../../../runtime/distrib/connectiontrace.h"
#include "distrib/connectproperties.h"
#include "distrib/failures.h"

namespace {

using namespace distrib;

TEST(ConnectionSettings, FailuresHaveNumbersAndTexts) {
    // The place of a failure. It ends the text in hexadecimal, as (ABC), and is left out where
    // none was given.
    constexpr std::uint32_t here = 0xABC;
    // Some failures have a number of their own, like 53 and 57; the others here share 50 and are
    // told apart by the E number in the text. An argument is inserted as it is, so the "%s" in a
    // server's name isn't taken for a placeholder, and a missing argument leaves its quotes empty.
    const struct {
        failure made;
        std::uint16_t number;
        std::u16string text;
    } cases[] = {
        {fail(failures::not_connected), 57, u"This connection object is not connected to a server."},
        {fail(failures::server_not_found, {u"shop %s"}), 53,
         u"The server 'shop %s' could not be located. It was probably not started."},
        {fail(failures::server_not_found), 53,
         u"The server '' could not be located. It was probably not started."},
        {fail(failures::unknown_driver, {u"X"}, here), 50,
         u"Distributed Service Error: E19 Unsupported driver name, 'X'. (ABC)"},
        {fail(failures::field_count, {2u, u"point", 3u}, here), 50,
         u"Distributed Service Error: E12 Mismatch in the number of fields for structure 'point'. Found 2, "
         u"expected 3. (ABC)"},
        {fail(status::code(0x8004212d)), 50,
         u"Distributed Service Error: E06 General error. ReasonCode(8004212D)."},
        {fail(status::ok), 0, u""},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(one.made.number, one.number);
        EXPECT_EQ(one.made.text, one.text);
    }
    // The text for an unknown code is general, but the code itself is kept for the caller.
    EXPECT_EQ(fail(status::code(0x8004212d)).code, status::code(0x8004212d));
}

TEST(ConnectionSettings, OptionsBecomeProperties) {
    connect_properties properties;
    // Names are found whatever their case, and blanks around "=" don't count. Single quotes let a
    // value contain commas and double quotes.
    properties.set_options(property::options, u"BufSize = 1024, TimeOut=5000,Name='a, \"b\"'");
    EXPECT_EQ(properties.number(u"bufsize", 0), 1024);
    EXPECT_EQ(properties.text(u"Name"), u"a, \"b\"");
    properties.set_options(property::options, u"BufSize=2048");
    EXPECT_EQ(properties.number(u"BufSize", 0), 2048);
    // New options replace the old ones as a whole: TimeOut isn't named again, so it is gone.
    EXPECT_FALSE(properties.get(u"TimeOut"));
    properties.set_options(property::options, {});
    EXPECT_FALSE(properties.get(u"BufSize"));
    EXPECT_FALSE(properties.get(property::options));

    for (const auto* const wrong : {u"a 1", u"=1", u"a=", u"a='b", u"a=1 b=2", u"a=1;b=2, c"}) {
        std::vector<named_text> read;
        EXPECT_EQ(read_options(wrong, read), status::fail) << std::filesystem::path(wrong);
    }
}

TEST(ConnectionSettings, TracesWriteWhatTheyAreAskedFor) {
    // The process number keeps test runs at the same time from writing to one file.
    const auto path = std::filesystem::temp_directory_path() / ("trace" + std::to_string(getpid()));
    connection_trace trace;
    EXPECT_EQ(trace.set_options(u"RefCount=0"), status::ok);
    EXPECT_FALSE(trace.is_on(trace_errors));
    EXPECT_EQ(trace.set_options(u"Unknown=x, level=1, SmiCalls 1"), status::fail);
    // The call failed, yet it switched this trace on, so a failure doesn't mean that nothing was
    // changed.
    EXPECT_TRUE(trace.is_on(trace_object_calls));
    EXPECT_FALSE(trace.is_on(trace_messages));

    const std::u16string options = u"SmiProperties=1, SendData=1, Log=" + path.u16string();
    EXPECT_EQ(trace.set_options(options), status::ok);
    EXPECT_EQ(trace.options(), options);
    connect_properties properties;
    properties.set(property::user, u"anna");
    properties.set(property::password, u"secret");
    properties.set_options(property::options, u"__password=hidden");
    properties.write_to(trace);
    // These options don't switch trace_messages on, so this must leave nothing in the file. The
    // text expected below goes from the properties straight to the dump.
    trace.message(trace_messages, 26306, {u"off", u"off"});
    trace.indent(trace_sent_data);
    // The length is given because the text would otherwise end at its zero byte, which the dump
    // shows as a dot.
    trace.dump(trace_sent_data, std::string_view("A\0z", 3));
    trace.set_options(u"");

    std::ifstream file(path, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    std::u16string text(bytes.size() / 2, u' ');
    // The file holds two bytes for a character, so its bytes are copied into a UTF-16 text of half
    // the length.
    bytes.copy(reinterpret_cast<char*>(text.data()), bytes.size());
    // The password is written as '', and so are the options, whose text contains another password.
    EXPECT_TRUE(
        text.starts_with(u"SMI      Property: __UserId='anna'\r\nSMI      Property: __Password=''\r\n"
                         u"SMI      Property: __Options=''\r\n\r\nHexdump 0x"));
    EXPECT_TRUE(text.ends_with(u" for 3 bytes\r\n  A.z              41 00 7a\r\n"));
    std::filesystem::remove(path);
}

}  // namespace
