// Trace lines for calls to objects at the other end. The caller and the server write them alike.
#pragma once

#include <utility>

#include "connectiontrace.h"
#include "sessionmessage.h"

namespace distrib {

// Converts a request number of marshalers.
request_kind kind_of(std::uint32_t kind, bool is_posted);

struct traced_call {
    request_kind kind;
    std::uint32_t session, object;  // the session that serves the object, and the object's number there
    const char16_t* class_name = nullptr;
    const char16_t* member = nullptr;
    const char16_t* type = nullptr;  // the type of a field, or the signature of a function
    std::size_t arguments = 0;
};

// Writes a title, and indents the lines that follow until end(), if the trace has the option DumpArgs.
class traced_values {
  public:
    traced_values(connection_trace& trace, std::u16string_view title);
    // `verb` is "Write" or "Read".
    traced_values(connection_trace& trace, std::u16string_view verb, const traced_call& call);
    ~traced_values() { end(); }
    traced_values(const traced_values&) = delete;
    traced_values& operator=(const traced_values&) = delete;
    void end() {
        if (!std::exchange(has_ended_, true)) trace_.outdent(trace_arguments);
    }

  private:
    connection_trace& trace_;
    bool has_ended_ = false;
};

void trace_call(connection_trace& trace, const traced_call& call);

}  // namespace distrib
