// Calls of extensions' code.
//
// Such code may crash, throw or use up the stack, also within a script that it has called. Then the call
// ends, and the session's calls, frames and stacks are as they were before it.
#pragma once

#include "extensionsession.h"
#include "library.h"
#include "objmgr/nativecalls.h"
#include "shr/trace.h"
#include "win/guard.h"

namespace extension {

class outward_call {
  public:
    outward_call(COV_Session& session, bool texts_are_wide)
        : session_(session),
          outer_width_(std::exchange(session.texts_are_wide, texts_are_wide)),
          depth_(session.begin_call()) {}
    outward_call(const outward_call&) = delete;
    ~outward_call() {
        session_.end_calls(depth_);
        session_.texts_are_wide = outer_width_;
    }

    // Returns false when the code did not return. `place` is for the log.
    template <typename Call>
    bool run(const char* place, Call&& call) {
        const objmgr::call_mark mark(session_.session);
        const std::optional<win_exception> crash = win::guard(call);
        if (!crash) return true;
        shr_log_exception(&*crash, place);
        session_.end_calls(depth_ + 1);
        mark.restore();
        return false;
    }

  private:
    COV_Session& session_;
    bool outer_width_;
    std::size_t depth_;
};

// Calls `call` with the session and the text in the form that the library uses: UTF-16 or 8-bit.
template <typename Call>
auto in_its_kind(COV_Session& session, const library& asked, const char16_t* text, Call&& call) {
    if (asked.is_wide) return call(static_cast<IOV_Session*>(&session), text);
    return call(session.narrow(), narrow_text(text).c_str());
}

// Returns the native class that declares a routine of an extension. Null after a runtime error.
ob_native_class* class_of_routine(COB_THIS* session, const ob_called_routine& routine);
void raise_failure(COB_THIS* session, std::uint32_t error, const char16_t* library, const char16_t* its_class,
                   const char16_t* routine);
// Ends the extension object of an object, if it has one.
void end_native_object(COV_Session& session, const ob_native_class& its_class, OB_OBJECT* object,
                       const char16_t* routine);
// Destroys the remaining windows of an extension object.
void end_windows(const void* extension);

// Marks the extension object as the one that runs the innermost call. When a script destroys its object
// meanwhile, the extension object ends with the outermost of its calls.
class extension_at_work {
  public:
    extension_at_work(COV_Session& session, void* extension) : session_(session), call_(session.call()) {
        call_.extension = extension;
        call_.ended_as = nullptr;
    }
    extension_at_work(const extension_at_work&) = delete;
    ~extension_at_work();

  private:
    COV_Session& session_;
    native_call& call_;
};

}  // namespace extension
