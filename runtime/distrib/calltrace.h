// Lines of a trace for what one end asks of an object at the other. Both ends write them.
#pragma once

#include <utility>

#include "connectiontrace.h"
#include "sessionmessage.h"

namespace distrib {

// By the number that marshalers know.
request_kind kind_of(std::uint32_t kind, bool is_posted);

struct traced_call {
    request_kind kind;
    std::uint32_t session, object;  // those that serve it
    const char16_t* class_name = nullptr;
    const char16_t* member = nullptr;
    const char16_t* type = nullptr;  // of a field; of a function its signature
    std::size_t arguments = 0;
};

// A line ahead of those for values, which are indented as long as this lasts: for the option DumpArgs.
class traced_values {
  public:
    traced_values(connection_trace& trace, std::u16string_view title);
    // "Write" or "Read".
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
