// Streams of bytes to other programs, on this machine or over the network.
//
// Two kinds of address. A port of TCP is a number or the name of a service; a pipe is a name of any
// characters for programs of the same user on this machine, where case does not count for ASCII letters.
// Pipes are sockets in a folder that only the user may enter, and both ends check whose program the other one
// is.
//
// Calls wait. Any thread may call stop() meanwhile, which ends the calls that wait and all later ones; the
// object itself must last until they have returned. One thread may read while another writes. A call that
// fails leaves its reason for GetLastError: ERROR_FILE_NOT_FOUND when no program listens at the address,
// ERROR_SHARING_VIOLATION when another one does already.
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
    // Takes a connected socket. Null when a pipe leads to a program of another user.
    [[nodiscard]] static std::unique_ptr<stream> take(int descriptor);
    ~stream();
    stream(const stream&) = delete;
    stream& operator=(const stream&) = delete;

    int descriptor() const { return descriptor_; }
    // As much as is there at once, when anything is: 0 at the end, -1 on failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // Returns when there is something to read, if only the end.
    void wait_for_bytes();
    // True when all the room has been filled.
    [[nodiscard]] bool read_all(std::span<char> room);
    // Both parts, one after the other. True when the system has taken all; the other end may still never read
    // it.
    [[nodiscard]] bool write(std::string_view bytes, std::string_view more = {});
    // What the system takes at once: 0 when it is full, -1 on failure.
    [[nodiscard]] std::int64_t write_some(std::string_view bytes, std::string_view more = {});
    // Whether it takes more within the time, or has failed.
    [[nodiscard]] bool wait_for_room(std::uint32_t milliseconds);
    // Writing fails when the other end has taken nothing for so long.
    void limit_writing(std::uint32_t milliseconds);
    // What was written before still arrives.
    void stop();

  private:
    const int descriptor_;
};

class stream_listener {
  public:
    // The lock is that of a pipe's name, or -1.
    stream_listener(int descriptor, int lock) : descriptor_(descriptor), lock_(lock) {}
    ~stream_listener();
    stream_listener(const stream_listener&) = delete;
    stream_listener& operator=(const stream_listener&) = delete;

    // The next program that connects; null after stop().
    [[nodiscard]] std::unique_ptr<stream> accept();
    void stop();
    // The number of the port, which the system chose when it was given as 0; 0 for a pipe.
    std::uint16_t port() const;

  private:
    const int descriptor_;
    const int lock_;
    std::atomic<bool> stopped_{false};
};

// Without a host both mean this machine, and others can't connect. To listen for others, give an address of
// this machine in their network, or 0.0.0.0 for all.
[[nodiscard]] std::unique_ptr<stream> connect_port(std::u16string_view host, std::u16string_view port);
[[nodiscard]] std::unique_ptr<stream_listener> listen_port(std::u16string_view host,
                                                           std::u16string_view port);

[[nodiscard]] std::unique_ptr<stream> connect_pipe(std::u16string_view name);
[[nodiscard]] std::unique_ptr<stream_listener> listen_pipe(std::u16string_view name);
// The pipes with such a beginning, the oldest first. Those of programs that were killed may be among them.
std::vector<std::u16string> pipes_named(std::u16string_view beginning);

}  // namespace win
