// What the builders share.
#pragma once

#include <string>
#include <vector>

#include "builds/builds.h"

namespace builds {

// A line of the session's trace, with the milliseconds at which it was written.
void trace_step(COB_THIS* session, const char* format);

// Tells, for those who look for leaks, what the session's heap has more when the build is done.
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

// False when whoever asked for the build has had enough. Texts that are told stay during the call.
bool report(OB_BUILD_REQUEST& request, build_progress kind, const char16_t* entry, const char16_t* library);

// Where lines about entries go that were there already; without a buffer nowhere.
struct duplicate_message {
    char16_t* text = nullptr;
    std::uint32_t bytes = 0;

    void add(COB_THIS* session, const char16_t* entry, const char16_t* library);
};
// Copies entries from the request's source library, but for sources and properties.
bool copy_entries(COB_THIS* session, OB_BUILD_REQUEST& request, const char16_t* target,
                  const std::vector<std::u16string>& names, duplicate_message duplicates);

}  // namespace builds
