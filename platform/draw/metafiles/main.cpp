// Draws metafiles for the program that has started it.
#include <poll.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <vector>

#include "draw/metafileprogram.h"

namespace {

bool receive(std::span<std::byte> room) {
    while (!room.empty()) {
        const ssize_t count = read(STDIN_FILENO, room.data(), room.size());
        if (count <= 0) return false;
        room = room.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

// The decoders may write there, too.
int take_standard_output() {
    const int taken = dup(STDOUT_FILENO);
    dup2(STDERR_FILENO, STDOUT_FILENO);
    return taken;
}

bool answer(int to, std::span<const std::byte> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = write(to, bytes.data(), bytes.size());
        if (count <= 0) return false;
        bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

// Of the processor. The system ends whoever needs more.
void allow(int seconds) {
    const itimerval time{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &time, nullptr);
}

bool draw_next(int answers) {
    draw::metafile_length length = 0;
    if (!receive(std::as_writable_bytes(std::span(&length, 1)))) return false;
    std::vector<std::byte> file(length);
    if (!receive(file)) return false;
    constexpr int seconds_for_each = 2;
    allow(seconds_for_each);
    const std::shared_ptr<const draw::picture> made = draw::draw_metafile(file);
    allow(0);
    const draw::size area = made ? made->area() : draw::size{};
    return answer(answers, std::as_bytes(std::span(&area, 1))) &&
           (!made || answer(answers, std::as_bytes(made->pixels())));
}

}  // namespace

int main() {
    constexpr int longest_rest = 30'000;  // milliseconds
#ifndef __SANITIZE_ADDRESS__
    constexpr rlim_t most_memory = 2'000'000'000;
    const rlimit memory{most_memory, most_memory};
    setrlimit(RLIMIT_AS, &memory);
#endif
    const int answers = take_standard_output();
    for (pollfd next{STDIN_FILENO, POLLIN, 0}; poll(&next, 1, longest_rest) > 0;)
        if (!draw_next(answers)) return 1;
    return 0;
}
