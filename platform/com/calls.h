// Calls between threads and programs.
//
// An object belongs to the thread that made it. Other threads post their calls to that thread, where they run
// in the next message loop, or while the thread waits for an answer of its own.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "com/unknown.h"
#include "win/types.h"

// 0 the first time on a thread, 1 after that. Each call needs its OleUninitialize.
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
    // The other side is busy. -1 gives up, below 100 tries again at once, else after so many milliseconds.
    virtual std::uint32_t RetryRejectedCall(std::uint32_t called, std::uint32_t elapsed,
                                            std::uint32_t reason) = 0;
    // A message has arrived while a call waits, or a second has passed.
    virtual std::uint32_t MessagePending(std::uint32_t called, std::uint32_t elapsed,
                                         std::uint32_t pending) = 0;

  protected:
    ~IMessageFilter() = default;
};

// For the calling thread; hands out the one before with its count. Null takes the filter away.
HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** previous);

namespace com {

// A thread, as the place where objects live. Copies mean the same thread, and may be used on any.
class home {
  public:
    // The calling thread.
    static home here();

    bool is_here() const;
    bool operator==(const home&) const = default;
    // False when the thread has ended. Work that is left over when it ends is destroyed without having run.
    bool post(std::function<void()> work) const;

  private:
    explicit home(HWND receiver) : receiver_(receiver) {}
    HWND receiver_;
};

// A call to another program, for the thread that waits for its answer. The thread that brings the answer
// holds it, too, since the caller may have given up before.
//
// While it waits, the thread serves calls of its objects, sent messages and painting; all other messages
// stay. So any script may run inside of any call: hold references, not pointers, and no lock.
class outgoing_call {
  public:
    outgoing_call();
    ~outgoing_call();
    outgoing_call(const outgoing_call&) = delete;
    outgoing_call& operator=(const outgoing_call&) = delete;

    // From any thread: the answer is there, or will never come.
    void answered();

    // S_OK when it was answered. RPC_E_CALL_CANCELED when the message filter has given up, which each
    // `thread_use` has: the call may have run all the same, so never repeat it.
    [[nodiscard]] HRESULT wait();
    // For what can't be given up, whatever the filter says.
    void wait_to_the_end();
    // The other side was too busy to begin. Waits as long as the filter wants, and says whether to ask again.
    [[nodiscard]] bool wait_to_retry();

  private:
    std::uint32_t ask_filter(PENDINGTYPE pending) const;

    HANDLE answered_;
    std::uint32_t begun_;
};

}  // namespace com
