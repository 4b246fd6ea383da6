// Functions that several builders use.
#pragma once

#include <string>
#include <vector>

#include "builds/builds.h"

namespace builds {

// Writes a line with the present milliseconds to the session's trace.
void trace_step(COB_THIS* session, const char* format);

// Writes to the trace how much more memory the session's heap uses after a build than before, to find leaks.
class leftover_trace {
  public:
    explicit leftover_trace(COB_THIS* session);
    ~leftover_trace();
    leftover_trace(const leftover_trace&) = delete;
    leftover_trace& operator=(const leftover_trace&) = delete;

  private:
    COB_THIS* session_;
    shr_heap_statistics before_;
};

// Reports progress. Returns false when the caller cancels the build. Texts are valid during the call.
bool report(OB_BUILD_REQUEST& request, build_progress kind, const char16_t* entry, const char16_t* library);

// A buffer for a message that lists entries found in several libraries. Without a buffer, add() does nothing.
struct duplicate_message {
    char16_t* text = nullptr;
    std::uint32_t bytes = 0;

    void add(COB_THIS* session, const char16_t* entry, const char16_t* library);
};
// Copies entries from the request's source library, except sources and properties.
bool copy_entries(COB_THIS* session, OB_BUILD_REQUEST& request, const char16_t* target,
                  const std::vector<std::u16string>& names, duplicate_message duplicates);

}  // namespace builds
