// Shared by functions for clients and servers. Each is also a method of windows, and acts for that window.
#pragma once

#include "app/records/controldata.h"
#include "engine/errornumbers.h"
#include "objmgr/linker.h"
#include "sysfunc/arguments.h"
#include "talk.h"

namespace conversations {

// The window that a function acts for: that of the event, or the one whose method is called.
inline HWND talking_window(COB_THIS* session) {
    return windows_of(session) ? windows_of(session)->current : nullptr;
}

inline std::u16string text_of(COB_THIS* session, const value_record* value) {
    const char16_t* const text = ot_get_string_value(session, value);
    return text ? text : u"";
}

class method_of_window {
  public:
    explicit method_of_window(COB_THIS* session) : windows_(windows_of(session)) {
        const FN_CTLDATA* const record =
            windows_ ? app::record_of(session, session->current_object) : nullptr;
        if (!record) return;
        before_ = std::exchange(windows_->current, record->window);
        is_other_ = true;
    }
    ~method_of_window() {
        if (is_other_) windows_->current = IsWindow(before_) ? before_ : nullptr;
    }
    method_of_window(const method_of_window&) = delete;
    method_of_window& operator=(const method_of_window&) = delete;

  private:
    session_windows* windows_;
    HWND before_ = nullptr;
    bool is_other_ = false;
};

// Ends the conversation with a server. Returns false when the server doesn't answer, or knew of no
// conversation.
bool leave(COB_THIS* session, HWND asker, HWND server);

}  // namespace conversations

#define OV_CONVERSATION_FUNCTION(name, body)                                    \
    OV_EXPORT std::uint32_t fn##name(COB_THIS* session, std::uint32_t count) {  \
        return body(session, count);                                            \
    }                                                                           \
    OV_EXPORT std::uint32_t fnw##name(COB_THIS* session, std::uint32_t count) { \
        const conversations::method_of_window talks(session);                   \
        return body(session, count);                                            \
    }
