// Any bytes as what another program sends in a conversation between windows.
#include <sys/socket.h>
#include <unistd.h>

#include "../../runtime/conversations/partners.h"

// Writes the input into one end of a socket pair and lets the conversations listen to the other,
// then dispatches what has been posted to a window that is created once and offers a topic.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const HWND window = [] {
        WNDCLASSEXW described{};
        described.cbSize = sizeof described;
        described.lpfnWndProc = DefWindowProcW;
        described.lpszClassName = u"Talks";
        RegisterClassExW(&described);
        const HWND made =
            CreateWindowExW(0, u"Talks", u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
        conversations::offer(made, u"shop", u"prices");
        return made;
    }();
    // Nothing reads until the write has returned, so larger input could block it forever.
    constexpr std::size_t fits_into_a_pipe = 100'000;
    int ends[2];
    if (size > fits_into_a_pipe || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends)) return 0;
    if (write(ends[0], data, size) == static_cast<ssize_t>(size)) {
        // Lets the listener reach the end of the stream after the last byte.
        shutdown(ends[0], SHUT_WR);
        conversations::listen_to(std::make_unique<win::stream>(ends[1]));
    }
    close(ends[0]);
    for (MSG message; PeekMessageW(&message, window, 0, 0, PM_REMOVE);) DispatchMessageW(&message);
    return 0;
}
