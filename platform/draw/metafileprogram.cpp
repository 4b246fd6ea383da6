#include "draw/metafileprogram.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <mutex>

#include "shr/watchedprogram.h"
#include "win/module.h"

namespace draw {

namespace {

constexpr const char* program_name = "ovmetafile190";

class drawing_program {
  public:
    std::shared_ptr<picture> draw(std::span<const std::byte> file) {
        const std::scoped_lock lock(asking_);
        for (;;) {
            if (!program_ || program_->wait(0))
                program_ = shr::watched_program::start(
                    {{win::program_file(program_name)}, {}, "/", {STDIN_FILENO, STDOUT_FILENO}});
            if (!program_) return nullptr;
            std::shared_ptr<picture> made;
            if (ask(file, made)) return made;
            const auto end = program_->wait(0);
            const bool had_nothing_to_do = end && end->how == shr::program_end::reason::exited && !end->code;
            program_.reset();
            if (!had_nothing_to_do) return nullptr;
        }
    }

  private:
    // False when the program has ended on the way.
    bool ask(std::span<const std::byte> file, std::shared_ptr<picture>& made) {
        const auto length = static_cast<metafile_length>(file.size());
        size area;
        if (!send_all(std::as_bytes(std::span(&length, 1))) || !send_all(file) ||
            !receive(std::as_writable_bytes(std::span(&area, 1))))
            return false;
        if (area.empty()) return true;
        made = std::make_shared<picture>(area);
        return receive(std::as_writable_bytes(made->pixels()));
    }
    bool send_all(std::span<const std::byte> bytes) {
        while (!bytes.empty()) {
            const ssize_t count =
                send(program_->pipe(STDIN_FILENO), bytes.data(), bytes.size(), MSG_NOSIGNAL);
            if (count < 0 && errno != EINTR) return false;
            bytes = bytes.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        }
        return true;
    }
    bool receive(std::span<std::byte> room) {
        constexpr int longest_wait = 60'000;  // milliseconds; mostly its own limit comes first
        while (!room.empty()) {
            pollfd answer{program_->pipe(STDOUT_FILENO), POLLIN, 0};
            if (poll(&answer, 1, longest_wait) == 0) return false;
            const ssize_t count = read(answer.fd, room.data(), room.size());
            if (count == 0 || (count < 0 && errno != EINTR)) return program_->wait(1000), false;
            room = room.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        }
        return true;
    }

    std::mutex asking_;
    std::unique_ptr<shr::watched_program> program_;
};

}  // namespace

// It stays, since other threads may draw while the process ends.
std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file) {
    static drawing_program& program = *new drawing_program;
    return program.draw(file);
}

}  // namespace draw
