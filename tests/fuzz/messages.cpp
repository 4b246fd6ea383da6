// What other programs send: messages with their headers, and the values of scripts in them. A value that is
// read must be written and read again to the same bytes.
#include <cstdlib>

#include "../../runtime/distrib/sessionmessage.h"
#include "../../runtime/distrib/values.h"
#include "../runtime/testsession.h"

namespace {

using namespace distrib;

// Refuses all objects, since no other program is there.
class no_objects final : public object_exchange {
  public:
    explicit no_objects(COB_THIS* session) : session_(session) {}
    COB_THIS* session() override { return session_; }
    connection_trace& trace() override { return trace_; }
    std::uint32_t hand_out(OB_OBJECT*) override { return 0; }
    OB_OBJECT* take_in(std::uint32_t, const std::u16string&, const std::u16string&) override {
        return nullptr;
    }

  private:
    COB_THIS* session_;
    connection_trace trace_;
};

// Reads a value and returns it as it is written again; empty when it can't be read.
std::string read_and_write(std::string_view bytes, no_objects& objects) {
    message_reader reader(bytes);
    value_record value{};
    message written = message::request(0, 1);
    const bool is_whole =
        !value_reader(reader, objects).read(&value) && !value_writer(written, objects).write(value);
    ot_free_out_node(objects.session(), &value);
    return is_whole ? std::string(written.bytes().substr(message_header_size)) : std::string();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static test_session session(u"vade190.dll");
    static no_objects objects(session);
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    const message arrived(message_bytes(bytes.begin(), bytes.end()));
    message_reader body{{}};
    static_cast<void>(read_reply(arrived, reply_kind::result, body));

    const std::string written = read_and_write(bytes, objects);
    if (!written.empty() && read_and_write(written, objects) != written) std::abort();
    session.take_error();
    return 0;
}
