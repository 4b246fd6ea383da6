// Streams of bytes to other programs, on this machine or over the network.
//
// There are two kinds of address. A TCP port is a number or the name of a service. A pipe is a name of any
// characters, for programs of the same user on this machine; case does not count for ASCII letters. Pipes are
// sockets in a folder that only the user may enter, and both ends check whose program the other one is.
//
// Calls wait. Any thread may call stop() meanwhile, which ends the waiting calls and all later ones; the
// object itself must last until they have returned. One thread may read while another writes. A call that
// fails leaves its reason for GetLastError: ERROR_FILE_NOT_FOUND when no program listens at the address,
// ERROR_SHARING_VIOLATION when another program listens there already.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace win {

class stream {
  public:
    explicit stream(int descriptor) : descriptor_(descriptor) {}
    // Takes over a connected socket. Returns null when it is a pipe to a program of another user.
    [[nodiscard]] static std::unique_ptr<stream> take(int descriptor);
    ~stream();
    stream(const stream&) = delete;
    stream& operator=(const stream&) = delete;

    int descriptor() const { return descriptor_; }
    // Waits for bytes and reads those that are there. Returns their number, 0 at the end, -1 on failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // Waits until there is something to read, or the other end has closed.
    void wait_for_bytes();
    // Returns true when all the room has been filled.
    [[nodiscard]] bool read_all(std::span<char> room);
    // Writes both texts in turn. True when the system has taken all; the other program may never read it.
    [[nodiscard]] bool write(std::string_view bytes, std::string_view more = {});
    // Writes what the system takes at once and returns its size: 0 when the buffer is full, -1 on failure.
    [[nodiscard]] std::int64_t write_some(std::string_view bytes, std::string_view more = {});
    // Waits until the system takes more, or the connection fails; false when this time has passed first.
    [[nodiscard]] bool wait_for_room(std::uint32_t milliseconds);
    // Makes write() fail when the other end has taken nothing for this time.
    void limit_writing(std::uint32_t milliseconds);
    // Ends the connection; what was written before still arrives.
    void stop();

  private:
    const int descriptor_;
};

class stream_listener {
  public:
    // `lock` is the descriptor of the lock on a pipe's name, or -1 for a port.
    stream_listener(int descriptor, int lock) : descriptor_(descriptor), lock_(lock) {}
    ~stream_listener();
    stream_listener(const stream_listener&) = delete;
    stream_listener& operator=(const stream_listener&) = delete;

    // Waits for the next program that connects; returns null after stop().
    [[nodiscard]] std::unique_ptr<stream> accept();
    void stop();
    // Returns the port's number, which the system has chosen if it was given as 0. Returns 0 for a pipe.
    std::uint16_t port() const;

  private:
    const int descriptor_;
    const int lock_;
    std::atomic<bool> stopped_{false};
};

// Without a host, a port is on this machine, and other machines can't connect to it. To listen for those,
// give the address of this machine in their network, or 0.0.0.0 for all networks.
[[nodiscard]] std::unique_ptr<stream> connect_port(std::u16string_view host, std::u16string_view port);
[[nodiscard]] std::unique_ptr<stream_listener> listen_port(std::u16string_view host,
                                                           std::u16string_view port);
// Take over a socket that other code has opened. With -1, errno has the reason why it could not.
[[nodiscard]] std::unique_ptr<stream> connected(int descriptor);
[[nodiscard]] std::unique_ptr<stream_listener> listening(int descriptor);

[[nodiscard]] std::unique_ptr<stream> connect_pipe(std::u16string_view name);
[[nodiscard]] std::unique_ptr<stream_listener> listen_pipe(std::u16string_view name);
// Returns the pipes whose names have this beginning, the oldest first, maybe with some of killed programs.
std::vector<std::u16string> pipes_named(std::u16string_view beginning);

}  // namespace win
