#include "draw/metafileprogram.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <limits>
#include <mutex>
#include <vector>

#include "shr/watchedprogram.h"
#include "win/allowance.h"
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
    constexpr int longest_wait = 60'000;  // milliseconds; usually the program's own limit is reached first
    while (!room.empty()) {
        pollfd answer{from.pipe(STDOUT_FILENO), POLLIN, 0};
        if (poll(&answer, 1, longest_wait) == 0) return false;
        const ssize_t count = read(answer.fd, room.data(), room.size());
        if (count == 0 || (count < 0 && errno != EINTR)) return false;
        room = room.subspan(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    }
    return true;
}

// Returns false when the program ends or takes too long before its answer is complete, or sends a picture
// that is too large.
bool ask(const shr::watched_program& drawing, const drawing_task& task, std::span<const std::byte> bytes,
         drawing_answer& answer, std::shared_ptr<picture>& made) {
    if (!send_all(drawing, std::as_bytes(std::span(&task, 1))) || !send_all(drawing, bytes) ||
        !receive(drawing, std::as_writable_bytes(std::span(&answer, 1))))
        return false;
    if (answer.area.empty()) return true;
    // A hostile file may have taken over the program, so its answer is checked, too.
    if (std::int64_t{answer.area.width} * answer.area.height > most_pixels) return false;
    made = std::make_shared<picture>(answer.area);
    return receive(drawing, std::as_writable_bytes(made->pixels()));
}

// Programs that wait for their next picture. A thread takes one out while it uses it.
class waiting_programs {
  public:
    program take() {
        const std::scoped_lock lock(lock_);
        std::erase_if(all_, [](const program& each) { return each->wait(0).has_value(); });
        if (all_.empty()) return nullptr;
        program last = std::move(all_.back());
        all_.pop_back();
        return last;
    }
    void put(program back) {
        const std::scoped_lock lock(lock_);
        all_.push_back(std::move(back));
    }

  private:
    std::mutex lock_;
    std::vector<program> all_;
};

// Lets the program work as long as the allowance permits, but no longer than `most_work`.
std::shared_ptr<picture> draw_elsewhere(drawing_task task, std::int64_t most_work,
                                        std::span<const std::byte> bytes, drawing_answer& answer) {
    constexpr std::int64_t longest = 600'000;  // milliseconds
    const std::int64_t time =
        std::min(std::min(win::work_left(), most_work) / work_in_a_millisecond, longest);
    task.milliseconds = static_cast<std::uint32_t>(time);
    // Never destroyed, since other threads may draw while the process ends.
    static waiting_programs& waiting = *new waiting_programs;
    while (time > 0) {
        program drawing = waiting.take();
        if (!drawing)
            drawing = shr::watched_program::start(
                {{win::program_file(program_name)}, {}, "/", {STDIN_FILENO, STDOUT_FILENO}});
        if (!drawing) break;
        std::shared_ptr<picture> made;
        if (ask(*drawing, task, bytes, answer, made)) {
            // The result is ignored, since the work is done already.
            (void)win::allow_work(std::min<std::int64_t>(answer.milliseconds, time) * work_in_a_millisecond);
            waiting.put(std::move(drawing));
            return made;
        }
        answer = {};
        const auto end = drawing->wait(1000);
        const bool had_nothing_to_do = end && end->how == shr::program_end::reason::exited && !end->code;
        if (had_nothing_to_do) continue;
        (void)win::allow_work(time * work_in_a_millisecond);
        break;
    }
    return nullptr;
}

}  // namespace

std::shared_ptr<picture> ask_for_metafile(std::span<const std::byte> file) {
    if (file.size() > std::numeric_limits<std::uint32_t>::max()) return nullptr;
    drawing_answer answer;
    return draw_elsewhere({static_cast<std::uint32_t>(file.size()), 0}, work_for_metafile, file, answer);
}

xps_page ask_for_xps_page(const std::string& path, std::int32_t page, size pixels) {
    drawing_answer answer;
    auto shown = draw_elsewhere({static_cast<std::uint32_t>(path.size()), 0, page, pixels}, INT64_MAX,
                                std::as_bytes(std::span(path)), answer);
    return {answer.page, answer.width, answer.height, std::move(shown)};
}

}  // namespace draw
