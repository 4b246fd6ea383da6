// Calls between threads and programs.
//
// An object belongs to the thread that made it. Other threads post their calls to that thread, where they run
// in the next message loop, or while the thread waits for an answer of its own.
#pragma once

#include <cstdint>
#include <functional>

#include "com/unknown.h"
#include "win/types.h"

// Returns S_OK the first time on a thread, S_FALSE after that. Each call needs its OleUninitialize.
HRESULT OleInitialize(void* reserved);
void OleUninitialize();

enum PENDINGTYPE : std::uint32_t { PENDINGTYPE_TOPLEVEL = 1, PENDINGTYPE_NESTED = 2 };
enum PENDINGMSG : std::uint32_t {
    PENDINGMSG_CANCELCALL,
    PENDINGMSG_WAITNOPROCESS,
    PENDINGMSG_WAITDEFPROCESS
};
enum SERVERCALL : std::uint32_t { SERVERCALL_ISHANDLED, SERVERCALL_REJECTED, SERVERCALL_RETRYLATER };

// Decides what happens while a thread calls other programs, or is called.
class IMessageFilter : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x16);

    virtual std::uint32_t HandleInComingCall(std::uint32_t call_type, std::uint32_t caller,
                                             std::uint32_t elapsed, void* call) = 0;
    // Called when the other program is busy. -1 gives up, below 100 tries again at once, any other number
    // waits so many milliseconds before.
    virtual std::uint32_t RetryRejectedCall(std::uint32_t called, std::uint32_t elapsed,
                                            std::uint32_t reason) = 0;
    // Called when a message arrives while a call waits, and once a second.
    virtual std::uint32_t MessagePending(std::uint32_t called, std::uint32_t elapsed,
                                         std::uint32_t pending) = 0;

  protected:
    ~IMessageFilter() = default;
};

// Sets the calling thread's filter; null removes it. The caller releases the old one, `previous`.
HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** previous);

namespace com {

// A thread, as the place where objects live. Copies mean the same thread, and may be used on any.
class home {
  public:
    // The calling thread.
    static home here();

    bool is_here() const;
    bool operator==(const home&) const = default;
    // Has the thread run the work. Returns false when the thread has ended. Work that is left over at its end
    // is destroyed without having run.
    bool post(std::function<void()> work) const;

  private:
    explicit home(HWND receiver) : receiver_(receiver) {}
    HWND receiver_;
};

// A call to another program, whose answer the thread waits for. The thread that brings the answer needs a
// share of this object, too, since the caller may have given up before.
//
// While it waits, the thread serves calls of its objects, sent messages and painting; all other messages
// stay. So any script may run inside of any call: hold references, not pointers, and no lock.
class outgoing_call {
  public:
    outgoing_call();
    ~outgoing_call();
    outgoing_call(const outgoing_call&) = delete;
    outgoing_call& operator=(const outgoing_call&) = delete;

    // Ends the wait, from any thread: the answer is there, or will never come.
    void answered();

    // Returns S_OK once `answered` was called, and RPC_E_CALL_CANCELED when the thread's message filter has
    // given up: the call may have run all the same, so never repeat it.
    [[nodiscard]] HRESULT wait();
    // Waits whatever the message filter says, for calls that can't be given up.
    void wait_to_the_end();
    // Waits as long as the filter wants when the other program was too busy. Returns whether to try again.
    [[nodiscard]] bool wait_to_retry();

  private:
    std::uint32_t ask_filter(PENDINGTYPE pending) const;

    HANDLE answered_;
    std::uint32_t begun_;
};

}  // namespace com
