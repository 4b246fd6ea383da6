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
    // The folder, since many programs save by putting a new file in the place of the old one.
    if (changes_ >= 0 && stop_ >= 0 &&
        inotify_add_watch(changes_, folder.c_str(), IN_CLOSE_WRITE | IN_MOVED_TO) >= 0)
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

void file_watch::run() {
    constexpr int until_complete = 200;  // milliseconds: some programs write it in several steps
    bool changed = false;
    for (;;) {
        pollfd ends[] = {{changes_, POLLIN, 0}, {stop_, POLLIN, 0}};
        const int ready = poll(ends, 2, changed ? until_complete : -1);
        if (ends[1].revents) return;
        if (ready > 0) changed |= names_the_file();
        if (ready == 0) {
            saved_();
            changed = false;
        }
    }
}

// Takes all events that are there.
bool file_watch::names_the_file() const {
    alignas(inotify_event) char events[4096];
    bool found = false;
    for (ssize_t length; (length = read(changes_, events, sizeof events)) > 0;) {
        for (const char* at = events; at < events + length;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(at);
            // After too many at once nobody knows which were lost.
            found |= (event->mask & IN_Q_OVERFLOW) != 0 || (event->len > 0 && name_ == event->name);
            at += sizeof *event + event->len;
        }
    }
    return found;
}

}  // namespace embed
