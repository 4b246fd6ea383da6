/*
 * Writes a document to a private folder, starts the desktop's program on it and passes on what the
 * program saves. A file_watch on the folder calls watch::take_back, which compares the file with
 * the content last known and hands a difference to the receiver. The same function serves
 * opened_document::take_back, so a mutex guards the known content. In open, the order is folder,
 * type, watch, program; a step that fails destroys what was made before it.
 */
#include "embed/openeddocument.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <optional>

#include "com/mediatypes.h"
#include "embed/filewatch.h"
#include "embed/privatefolder.h"
#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace embed {

namespace {

// Whether opening a file of this type would run what is in it.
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

// Lives on the heap, so the pointer that the file_watch callback holds stays valid when the
// opened_document is handed on. `changes` is declared last and so destroyed first, while the
// members that take_back uses still exist.
struct opened_document::watch {
    watch(const std::string& name, const std::string& bytes, receiver to)
        : folder(name, bytes), known(bytes), saved(std::move(to)) {}
    void take_back();

    private_folder folder;
    // Held while the receiver runs too, so the receiver may not call take_back on the same
    // document: the mutex can't be locked twice by one thread.
    std::mutex taking;
    std::string known;  // the file's content when it was last taken back
    receiver saved;
    std::optional<file_watch> changes;
};

void opened_document::watch::take_back() {
    const std::scoped_lock lock(taking);
    auto bytes = win::read_file(win::from_utf8(folder.file()));
    // One save may be noticed more than once. With "A" known and "B" saved, the first call
    // delivers "B" and the second finds it known. A file that can't be read changes nothing.
    if (!bytes || *bytes == known) return;
    known = *bytes;
    saved(std::move(*bytes));
    // Only after the receiver has returned: the mark allows the file to be deleted later, so it
    // may not come before the content is held elsewhere.
    folder.mark_as_kept();
}

bool can_open(const std::string& type, const std::string& name) {
    return !would_run(type) && !name.ends_with(".desktop") && !com::program_for(type).empty();
}

std::unique_ptr<opened_document> opened_document::open(const stored_file& file, receiver saved,
                                                       opening& result) {
    // Set first, so that each early return below reports a failure unless it says otherwise.
    result = opening::failed;
    std::string name = win::to_utf8(safe_name(file.name));
    if (name.empty()) name = "document";
    std::unique_ptr<opened_document> opened(new opened_document);
    opened->watch_ = std::make_unique<watch>(name, file.bytes, std::move(saved));
    if (!opened->watch_->folder) return nullptr;
    // The type is taken from the file in the folder, so the file must have been written by now.
    opened->type_ = com::media_type(win::from_utf8(opened->watch_->folder.file()));
    if (!can_open(opened->type_, name)) {
        result = opening::no_program;
        return nullptr;
    }
    // Watching starts after the file is written and before the program is shown, so that no save
    // of the program comes too early to be noticed.
    opened->watch_->changes.emplace(opened->watch_->folder.path(), name,
                                    [its = opened->watch_.get()] { its->take_back(); });
    if (!*opened->watch_->changes || !opened->show()) return nullptr;
    result = opening::done;
    return opened;
}

opened_document::~opened_document() = default;

bool opened_document::is_there() const {
    const std::u16string file = win::from_utf8(watch_->folder.file());
    // Some programs remove the file just before they write it anew.
    return win::is_plain_file(file) || (watch_->changes->settle() && win::is_plain_file(file));
}

bool opened_document::show() const { return com::open_in_program(type_, watch_->folder.file()); }

void opened_document::take_back() {
    // When the file doesn't settle, nothing is taken, since its content may be half written.
    if (watch_->changes->settle()) watch_->take_back();
}

}  // namespace embed
