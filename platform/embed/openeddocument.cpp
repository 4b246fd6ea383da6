#include "embed/openeddocument.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <mutex>
#include <thread>

#include "com/mediatypes.h"
#include "embed/privatefolder.h"
#include "win/file.h"
#include "win/utf8.h"

namespace embed {

namespace {

// Their programs run what is in them.
bool would_run(const std::string& type) {
    static constexpr std::array<std::string_view, 14> types{"application/x-desktop",
                                                            "application/x-executable",
                                                            "application/x-pie-executable",
                                                            "application/x-sharedlib",
                                                            "application/x-ms-dos-executable",
                                                            "application/x-msdownload",
                                                            "application/x-dosexec",
                                                            "application/vnd.microsoft.portable-executable",
                                                            "application/x-msi",
                                                            "application/x-ms-shortcut",
                                                            "application/x-java-archive",
                                                            "application/java-archive",
                                                            "application/vnd.appimage",
                                                            "application/x-iso9660-appimage"};
    return std::ranges::find(types, type) != types.end();
}

}  // namespace

struct opened_document::watch {
    watch(const std::string& name, const std::string& bytes, receiver to)
        : folder(name, bytes), known(bytes), saved(std::move(to)) {}
    ~watch();
    bool start(const std::string& name);
    void run(const std::string& name);
    bool names_the_file(const std::string& name) const;
    void take_back();

    private_folder folder;
    std::mutex taking;
    std::string known;  // as it was last taken back
    receiver saved;
    int changes = -1, stop = -1;
    std::thread thread;
};

opened_document::watch::~watch() {
    if (thread.joinable()) {
        eventfd_write(stop, 1);
        thread.join();
    }
    if (changes >= 0) close(changes);
    if (stop >= 0) close(stop);
}

bool opened_document::watch::start(const std::string& name) {
    changes = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
    stop = eventfd(0, EFD_CLOEXEC);
    // The folder, since many programs save by putting a new file in the place of the old one.
    if (changes < 0 || stop < 0 ||
        inotify_add_watch(changes, folder.path().c_str(), IN_CLOSE_WRITE | IN_MOVED_TO) < 0)
        return false;
    thread = std::thread([this, name] { run(name); });
    return true;
}

void opened_document::watch::run(const std::string& name) {
    constexpr int until_complete = 200;  // milliseconds: some programs write it in several steps
    bool changed = false;
    for (;;) {
        pollfd ends[] = {{changes, POLLIN, 0}, {stop, POLLIN, 0}};
        const int ready = poll(ends, 2, changed ? until_complete : -1);
        if (ends[1].revents) return;
        if (ready > 0) changed |= names_the_file(name);
        if (ready == 0) {
            take_back();
            changed = false;
        }
    }
}

// Takes all events that are there.
bool opened_document::watch::names_the_file(const std::string& name) const {
    alignas(inotify_event) char events[4096];
    bool found = false;
    for (ssize_t length; (length = read(changes, events, sizeof events)) > 0;) {
        for (const char* at = events; at < events + length;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(at);
            // After too many at once nobody knows which were lost.
            found |= (event->mask & IN_Q_OVERFLOW) != 0 || (event->len > 0 && name == event->name);
            at += sizeof *event + event->len;
        }
    }
    return found;
}

void opened_document::watch::take_back() {
    const std::scoped_lock lock(taking);
    win::file file = CreateFileW(win::from_utf8(folder.file()), GENERIC_READ, win::share_all, OPEN_EXISTING);
    auto bytes = file ? file.read_rest() : std::nullopt;
    if (!bytes || *bytes == known) return;
    known = *bytes;
    saved(std::move(*bytes));
    folder.mark_as_kept();
}

std::unique_ptr<opened_document> opened_document::open(const stored_file& file, receiver saved,
                                                       opening& result) {
    result = opening::failed;
    std::string name = win::to_utf8(safe_name(file.name));
    if (name.empty()) name = "document";
    std::unique_ptr<opened_document> opened(new opened_document);
    opened->watch_ = std::make_unique<watch>(name, file.bytes, std::move(saved));
    if (!opened->watch_->folder) return nullptr;
    opened->type_ = com::media_type(win::from_utf8(opened->watch_->folder.file()));
    if (would_run(opened->type_) || name.ends_with(".desktop") || com::program_for(opened->type_).empty()) {
        result = opening::no_program;
        return nullptr;
    }
    if (!opened->watch_->start(name) || !opened->show()) return nullptr;
    result = opening::done;
    return opened;
}

opened_document::~opened_document() = default;

bool opened_document::show() const { return com::open_in_program(type_, watch_->folder.file()); }

void opened_document::take_back() { watch_->take_back(); }

}  // namespace embed
