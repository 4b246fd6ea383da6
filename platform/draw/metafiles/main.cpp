// Draws metafiles and XPS pages for the program that has started it (metafileprogram.h).
#include <poll.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <vector>

#include "draw/metafileprogram.h"
#include "draw/metafiles/xps.h"

namespace {

bool receive(std::span<std::byte> room) {
    while (!room.empty()) {
        const ssize_t count = read(STDIN_FILENO, room.data(), room.size());
        if (count <= 0) return false;
        room = room.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

// Reserves standard output for the answers: what the decoders write there goes to stderr.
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

constexpr std::uint32_t thousand = 1000;

// Limits the process's time on the processor, after which the system ends it. Returns what was left before.
std::uint32_t allow(std::uint32_t milliseconds) {
    const itimerval time{{0, 0}, {milliseconds / thousand, milliseconds % thousand * thousand}};
    itimerval left{};
    setitimer(ITIMER_PROF, &time, &left);
    return static_cast<std::uint32_t>(left.it_value.tv_sec * thousand + left.it_value.tv_usec / thousand);
}

bool draw_next(int answers) {
    draw::drawing_task task{};
    if (!receive(std::as_writable_bytes(std::span(&task, 1)))) return false;
    std::vector<std::byte> bytes(task.length);
    if (!receive(bytes)) return false;
    allow(task.milliseconds);
    draw::drawing_answer drawn;
    const std::shared_ptr<const draw::picture> made =
        task.page
            ? draw::draw_xps_page({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, task, drawn)
            : draw::draw_metafile(bytes);
    drawn.milliseconds = task.milliseconds - std::min(allow(0), task.milliseconds);
    if (made) drawn.area = made->area();
    return answer(answers, std::as_bytes(std::span(&drawn, 1))) &&
           (!made || answer(answers, std::as_bytes(made->pixels())));
}

}  // namespace

int main() {
    constexpr int longest_rest = 30'000;  // milliseconds without work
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
