// The trace of a connection: lines and bytes that a program asks for, in a file or on standard error. Any
// thread may write. Nothing is formatted for categories that are off.
#pragma once

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <mutex>
#include <string>
#include <string_view>

#include "distrib/failures.h"
#include "win/file.h"

namespace distrib {

enum trace_category : std::uint32_t {
    trace_memory = 0x2,
    trace_connection = 0x4,
    trace_object_life = 0x8,
    trace_object_calls = 0x10,
    trace_references = 0x20,
    trace_messages = 0x40,
    trace_properties = 0x80,
    trace_arguments = 0x100,
    trace_sent_counts = 0x400,
    trace_received_counts = 0x800,
    trace_sent_data = 0x1000,
    trace_received_data = 0x2000,
    trace_driver_errors = 0x4000,
    trace_extended_errors = 0x8000,
    trace_console = 0x10000,
    trace_web = 0x80000,
    trace_errors = 0xFFFFFFFF
};

class connection_trace {
  public:
    // Takes options such as "Level=1, Log=/tmp/calls.txt"; any number but 0 switches a category on. The file
    // is overwritten. Fails at the first malformed option; those before it take effect.
    ob_minor_status set_options(std::u16string_view text);
    std::u16string options() const;

    bool is_on(std::uint32_t categories) const { return flags_.load(std::memory_order_relaxed) & categories; }
    // Writes a message of messages.def.
    void message(std::uint32_t categories, std::uint16_t number, std::initializer_list<detail> details);
    void line(std::uint32_t categories, std::u16string_view text);
    void dump(std::uint32_t categories, std::string_view bytes);
    void indent(std::uint32_t categories) { indent_ += is_on(categories); }
    void outdent(std::uint32_t categories) { indent_ -= is_on(categories); }

  private:
    std::u16string indentation() const;
    void write(std::u16string_view text);

    std::atomic<std::uint32_t> flags_{0};
    std::atomic<std::int32_t> indent_{0};
    mutable std::mutex lock_;  // guards the members below
    std::u16string options_;
    win::file log_, activity_log_;
};

}  // namespace distrib
