#include "draw/metafileprogram.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <limits>
#include <mutex>

#include "shr/watchedprogram.h"
#include "win/module.h"

namespace draw {

namespace {

constexpr const char* program_name = "ovmetafile190";

using program = std::unique_ptr<shr::watched_program>;

bool send_all(const shr::watched_program& to, std::span<const std::byte> bytes) {
    while (!bytes.empty()) {
        const ssize_t count = send(to.pipe(STDIN_FILENO), bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (count < 0 && errno != EINTR) return false;
        bytes = bytes.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    }
    return true;
}

bool receive(const shr::watched_program& from, std::span<std::byte> room) {
    constexpr int longest_wait = 60'000;  // milliseconds; mostly its own limit comes first
    while (!room.empty()) {
        pollfd answer{from.pipe(STDOUT_FILENO), POLLIN, 0};
        if (poll(&answer, 1, longest_wait) == 0) return false;
        const ssize_t count = read(answer.fd, room.data(), room.size());
        if (count == 0 || (count < 0 && errno != EINTR)) return false;
        room = room.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    }
    return true;
}

// False when the program has ended on the way.
bool ask(const shr::watched_program& drawing, std::span<const std::byte> file,
         std::shared_ptr<picture>& made) {
    const auto length = static_cast<metafile_length>(file.size());
    size area;
    if (!send_all(drawing, std::as_bytes(std::span(&length, 1))) || !send_all(drawing, file) ||
        !receive(drawing, std::as_writable_bytes(std::span(&area, 1))))
        return false;
    if (area.empty()) return true;
    // The file may have taken the program over.
    if (std::int64_t{area.width} * area.height > most_pixels) return false;
    made = std::make_shared<picture>(area);
    return receive(drawing, std::as_writable_bytes(made->pixels()));
}

}  // namespace

std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file) {
    if (file.size() > std::numeric_limits<metafile_length>::max()) return nullptr;
    // They stay, since other threads may draw while the process ends.
    static std::mutex& asking = *new std::mutex;
    static program& kept = *new program;
    const std::scoped_lock lock(asking);
    for (;;) {
        program drawing = std::move(kept);  // it comes back when it has answered
        if (!drawing || drawing->wait(0))
            drawing = shr::watched_program::start(
                {{win::program_file(program_name)}, {}, "/", {STDIN_FILENO, STDOUT_FILENO}});
        std::shared_ptr<picture> made;
        if (!drawing) return nullptr;
        if (ask(*drawing, file, made)) {
            kept = std::move(drawing);
            return made;
        }
        const auto end = drawing->wait(1000);
        const bool had_nothing_to_do = end && end->how == shr::program_end::reason::exited && !end->code;
        if (!had_nothing_to_do) return nullptr;
    }
}

}  // namespace draw
