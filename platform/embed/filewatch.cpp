#include "embed/filewatch.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

namespace embed {

file_watch::file_watch(const std::string& folder, std::string name, std::function<void()> saved)
    : name_(std::move(name)),
      saved_(std::move(saved)),
      changes_(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)),
      stop_(eventfd(0, EFD_CLOEXEC)) {
    // Watches the folder, since many programs save by putting a new file in the place of the old one.
    if (changes_ >= 0 && stop_ >= 0 &&
        inotify_add_watch(changes_, folder.c_str(), IN_MODIFY | IN_CLOSE_WRITE | IN_MOVED_TO) >= 0)
        thread_ = std::thread([this] { run(); });
}

file_watch::~file_watch() {
    if (thread_.joinable()) {
        eventfd_write(stop_, 1);
        thread_.join();
    }
    if (changes_ >= 0) close(changes_);
    if (stop_ >= 0) close(stop_);
}

// Programs write a file in several steps, and some keep it open as long as they show it.
void file_watch::run() {
    // milliseconds until the file counts as complete, by its last change
    constexpr int rest[] = {-1, 1000, 200};
    change last = change::none;
    for (;;) {
        pollfd ends[] = {{changes_, POLLIN, 0}, {stop_, POLLIN, 0}};
        const int ready = poll(ends, 2, rest[static_cast<int>(last)]);
        if (ends[1].revents) return;
        if (ready > 0) {
            is_busy_ = true;
            if (const change seen = take_events(); seen != change::none) last = seen;
        }
        if (ready == 0) {
            saved_();
            last = change::none;
        }
        is_busy_ = last != change::none;
    }
}

bool file_watch::settle() const {
    constexpr int most_waits = 500;
    for (int waits = 0; waits < most_waits; ++waits) {
        pollfd events{changes_, POLLIN, 0};
        if (poll(&events, 1, 0) == 0 && !is_busy_) return true;
        usleep(10'000);
    }
    return false;
}

// Takes all events that have arrived, and returns the last change of the file.
file_watch::change file_watch::take_events() const {
    alignas(inotify_event) char events[4096];
    change last = change::none;
    for (ssize_t length; (length = read(changes_, events, sizeof events)) > 0;) {
        for (const char* at = events; at < events + length;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(at);
            // When the queue overflows, one of the lost events may have been about the file.
            if (event->mask & IN_Q_OVERFLOW || (event->len > 0 && name_ == event->name))
                last = event->mask & IN_MODIFY ? change::written : change::closed;
            at += sizeof *event + event->len;
        }
    }
    return last;
}

}  // namespace embed
