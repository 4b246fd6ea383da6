// A program is a folder of source files, one for each entry. They are compiled into one library file.
//
// What an entry compiles to depends only on its own source and on the declarations of others. So when only
// scripts have changed, their entries alone are compiled again, in a copy of the library.
//
// The library also notes what it was made of: size and times of each source file, and those of the runtime.
// It is up to date as long as all of them are the same, whatever the clock says, and as its entries are
// sound.
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "compilerlibrary.h"
#include "devtools/compiletogether.h"
#include "gridlets/gridlets.h"
#include "objmgr/compilermessages.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "shr/library.h"
#include "shr/plainread.h"
#include "shr/text.h"
#include "win/error.h"
#include "win/module.h"
#include "win/path.h"
#include "win/utf8.h"

namespace fs = std::filesystem;
using libraries::bytes_of;
using libraries::entries_of;
using libraries::open;
using libraries::open_kept;
using libraries::open_library;
using libraries::write_entry;

namespace {

using compare_sources = std::uint32_t(const char16_t* source, const char16_t* other);
constinit devtools::compiler_function<compare_sources> cm_same_declarations(u"cm_same_declarations");

using find_namespace = const char16_t*(compiler_context* context, const char16_t* source);
constinit devtools::compiler_function<find_namespace> cm_namespace_of(u"cm_namespace_of");

struct source_file {
    fs::path path;
    std::u16string source, entry;  // the names in the library
    std::u16string text = {};
};

constexpr char16_t gridlet_extension[] = u".gto", pipeline_extension[] = u".srp";
bool is_gridlet(const source_file& file) {
    return file.entry.ends_with(gridlet_extension) || file.entry.ends_with(pipeline_extension);
}

// The extension of a source ends with the first letter of the compiled entry's extension, except for Gridlets
// and pipelines.
std::u16string_view compiled_extension(const std::string& extension) {
    constexpr std::u16string_view extensions[] = {u".apl", u".fun", u".men", u".str", u".udo", u".win"};
    if (extension == ".zur") return gridlet_extension;
    if (extension == ".srp") return pipeline_extension;
    if (extension == ".srx") return u".xxy";
    if (extension.size() != 4 || !extension.starts_with(".sr")) return {};
    for (std::u16string_view each : extensions)
        if (each[1] == static_cast<char16_t>(extension[3])) return each;
    return {};
}

// Returns the path as UTF-16. Bytes that are no UTF-8 are replaced.
std::u16string name_of(const fs::path& path) { return win::from_utf8(path.native()); }

std::vector<fs::path> paths_in(const fs::path& folder) {
    std::vector<fs::path> paths;
    if (const auto names = win::names_in(folder.native()))
        for (const std::string& each : *names) paths.push_back(folder / each);
    return paths;
}

std::vector<source_file> files_in(const fs::path& folder) {
    std::vector<source_file> files;
    std::error_code unknown;
    for (const fs::path& each : paths_in(folder)) {
        std::u16string_view extension = compiled_extension(each.extension().string());
        if (extension.empty() || !is_regular_file(each, unknown)) continue;
        files.push_back({each, name_of(each.filename()), name_of(each.stem())});
        files.back().entry += extension;
    }
    std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) { return a.entry < b.entry; });
    return files;
}

// Returns the files beside windows and user objects that have the initial contents of their controls. They go
// into the library as they are.
std::vector<fs::path> contents_beside(const std::vector<source_file>& files) {
    std::vector<fs::path> found;
    std::error_code unknown;
    for (const source_file& each : files) {
        fs::path beside = each.path;
        const bool can_have_one = each.entry.ends_with(u".win") || each.entry.ends_with(u".udo");
        if (can_have_one && is_regular_file(beside.replace_extension(".bin"), unknown))
            found.push_back(std::move(beside));
    }
    return found;
}

std::vector<fs::path> all_paths(const std::vector<source_file>& files) {
    std::vector<fs::path> all = contents_beside(files);
    for (const source_file& each : files) all.push_back(each.path);
    return all;
}

// Times of files advance in steps of some milliseconds: one that was saved just now may change again and keep
// its times.
void wait_until_settled(const struct stat& file) {
    constexpr std::int64_t step = 10'000'000;
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const std::int64_t age =
        (now.tv_sec - file.st_ctim.tv_sec) * 1'000'000'000 + now.tv_nsec - file.st_ctim.tv_nsec;
    if (age >= 0 && age < step) usleep(static_cast<useconds_t>((step - age) / 1000 + 1));
}

// Describes the runtime's files, since another runtime may number its classes otherwise.
std::string runtime_origin() {
    std::string origin;
    const std::u16string own = win::module_path(win::module_of(reinterpret_cast<const void*>(&files_in))),
                         compiler = win::runtime_folder() + u"/vazov190.so";
    for (const std::u16string& each : {own, compiler}) {
        struct stat file = {};
        stat(win::to_utf8(each).c_str(), &file);
        origin += std::to_string(file.st_size) + " " + std::to_string(file.st_mtim.tv_sec) + "." +
                  std::to_string(file.st_mtim.tv_nsec) + "\n";
    }
    return origin;
}

// Describes the source files. The time of writing is not enough: a restored file gets its former one.
std::string origin_of(const std::vector<source_file>& files) {
    std::string origin = runtime_origin();
    for (const fs::path& each : all_paths(files)) {
        struct stat file = {};
        if (stat(each.c_str(), &file) == 0) wait_until_settled(file);
        for (const std::int64_t number :
             {std::int64_t{file.st_size}, std::int64_t{file.st_mtim.tv_sec},
              std::int64_t{file.st_mtim.tv_nsec}, std::int64_t{file.st_ctim.tv_sec},
              std::int64_t{file.st_ctim.tv_nsec}})
            origin += std::to_string(number) + " ";
        origin += each.filename().native() + "\n";
    }
    return origin;
}

bool suits_runtime(shr_lib* library) {
    return bytes_of(library, source_notes_entry).value_or("").starts_with(runtime_origin());
}

// Whether the library is intact and has all entries: a source and a compiled one for each file, only one for
// a pipeline.
bool is_sound(shr_lib* library, const std::vector<source_file>& files) {
    std::size_t expected = contents_beside(files).size();
    for (const source_file& each : files) expected += each.source == each.entry ? 1 : 2;
    return entries_of(library, nullptr).size() > expected && shr_lib_check(library) == SHR_LIB_OK;
}

bool is_up_to_date(shr_lib* library, const std::vector<source_file>& files) {
    return library && bytes_of(library, source_notes_entry) == origin_of(files) && is_sound(library, files);
}

// In a folder that others may write to, such as /tmp, anybody could put a library beside the sources. It
// would run with the rights of the user who starts the program.
bool is_trusted(const fs::path& library, const fs::path& folder) {
    struct stat sources, named, file;
    if (stat(folder.c_str(), &sources) != 0 || lstat(library.c_str(), &named) != 0 ||
        stat(library.c_str(), &file) != 0)
        return false;
    const auto is_known = [&](uid_t owner) {
        return owner == geteuid() || owner == sources.st_uid || owner == 0;
    };
    return is_known(named.st_uid) && is_known(file.st_uid) &&
           (!(file.st_mode & S_IWOTH) || (sources.st_mode & S_IWOTH));
}

std::string read_bytes(const fs::path& path) { return shr::read_unlocked(path.native()).value_or(""); }

std::u16string read_text(const fs::path& path) {
    const std::string bytes = read_bytes(path);
    std::string_view text = bytes;
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    std::u16string wide(shr_utf8_to_wide(nullptr, 0, text.data(), text.size()), u'\0');
    shr_utf8_to_wide(wide.data(), wide.size(), text.data(), text.size());
    // This character is in the text itself, or stands for bytes that are no UTF-8.
    constexpr char16_t replacement = 0xFFFD;
    if (wide.find(replacement) != wide.npos && win::to_utf8(wide) != text)
        std::ranges::replace(wide, replacement, compile_error::unreadable);
    return wide;
}

// Returns the first path that can't be read, since its files would count as empty. Returns an empty path when
// all can be read.
fs::path find_closed(const fs::path& folder, const std::vector<source_file>& files) {
    const auto is_closed = [](const fs::path& path) { return !shr::read_unlocked(path.native()); };
    if (access(folder.c_str(), R_OK) != 0) return folder;
    const std::vector<fs::path> all = all_paths(files);
    const auto closed = std::ranges::find_if(all, is_closed);
    return closed == all.end() ? fs::path() : *closed;
}

bool store_sources(const char16_t* library, const std::vector<source_file>& files) {
    open_library to = open(library, SHR_LIB_READ_WRITE);
    auto store = [&](const source_file& each) {
        return write_entry(to.get(), each.source.c_str(), each.text);
    };
    return to && shr_lib_begin(to.get()) == SHR_LIB_OK && std::ranges::all_of(files, store) &&
           shr_lib_commit(to.get()) == SHR_LIB_OK;
}

bool store_contents(const char16_t* library, const std::vector<fs::path>& files) {
    if (files.empty()) return true;
    const open_library to = open(library, SHR_LIB_READ_WRITE);
    return to && std::ranges::all_of(files, [&](const fs::path& each) {
               const std::string bytes = read_bytes(each);
               return write_entry(to.get(), name_of(each.filename()).c_str(), bytes.data(), bytes.size());
           });
}

// Copies the entries of a library, but for Gridlets, pipelines and the contents of controls, which are all
// stored anew.
bool copy_entries(shr_lib* from, const char16_t* library) {
    open_library to = open(library, SHR_LIB_READ_WRITE);
    return to && std::ranges::all_of(entries_of(from, nullptr), [&](const std::u16string& each) {
               return each.ends_with(u".zur") || each.ends_with(gridlet_extension) ||
                      each.ends_with(pipeline_extension) || each.ends_with(u".bin") ||
                      shr_lib_entry_copy(from, to.get(), each.c_str()) == SHR_LIB_OK;
           });
}

// Reports files that contain an entry but don't have the name of one, since other entries may miss them.
void tell_strays(COB_THIS* session, const fs::path& folder, const std::vector<source_file>& files) {
    constexpr std::uintmax_t largest = 1 << 20;
    std::error_code error;
    for (const fs::path& each : paths_in(folder)) {
        auto has_its_name = [&](const source_file& file) { return file.path.stem() == each.stem(); };
        if (!is_regular_file(each, error) || file_size(each, error) > largest ||
            std::ranges::any_of(files, has_its_name))
            continue;
        const std::u16string text = u'\n' + read_text(each);
        if (text.find(u"\nglobal type ") != text.npos || text.find(u"\nglobal function ") != text.npos)
            devtools::tell_compiler_error(session, compile_error::not_an_entry,
                                          name_of(each.filename()).c_str());
    }
}

bool tell_not_accessible(COB_THIS* session, const char16_t* name) {
    return devtools::tell_compiler_error(session, compile_error::entry_not_accessible, name);
}

class program_compilation {
  public:
    // Compiles everything if `present`, the former library, is null.
    program_compilation(COB_THIS* session, std::vector<source_file> files, const char16_t* target,
                        shr_lib* present)
        : session_(session),
          files_(std::move(files)),
          origin_(origin_of(files_)),
          target_(target),
          present_(present),
          library_(target) {}

    bool run() {
        const char16_t* names[] = {library_.name()};
        if (!library_ || !store_contents(library_.name(), contents_beside(files_)))
            return tell_not_accessible(session_, target_);
        if (!store_gridlets()) return false;
        for (source_file& each : files_) read(each);
        if (const source_file* hidden = find_hidden())
            return devtools::tell_compiler_error(session_, compile_error::two_of_one_name,
                                                 name_of(hidden->path.filename()).c_str());
        const bool is_declared = take_unchanged();
        if (is_declared && files_.empty()) {
            // If the present library can't be replaced, it stays in use while its entries are the same.
            const bool is_same = has_present_entries();
            return finish() || is_same || tell_not_written();
        }
        if (!store_sources(library_.name(), files_) || ob_set_liblist(session_, names, 1, 0) != 1)
            return tell_not_accessible(session_, target_);
        // All entries use the global variables of the application.
        std::u16string application =
            devtools::find_application(open(library_.name(), SHR_LIB_READ).get(), target_);
        if (!application.empty()) ob_set_default_appl(session_, library_.name(), application.c_str());
        std::vector<std::u16string> entries;
        for (const source_file& each : files_) entries.push_back(each.entry);
        if (!devtools::compile_together(session_, library_.name(), std::move(entries), is_declared))
            return false;
        return finish() || tell_not_written();
    }

  private:
    // Checks and stores the Gridlets, which needn't be compiled, and removes them from the list of files.
    bool store_gridlets() {
        const auto first = std::stable_partition(files_.begin(), files_.end(), std::not_fn(is_gridlet));
        std::vector<source_file> gridlets(std::make_move_iterator(first),
                                          std::make_move_iterator(files_.end()));
        files_.erase(first, files_.end());
        if (gridlets.empty()) return true;
        gridlet::external_functions* engine = gridlets::load_engine();
        if (!engine) return tell_not_accessible(session_, u"The Gridlet engine");
        bool are_right = true;
        for (source_file& each : gridlets) {
            each.text = read_text(each.path);
            for (const gridlet::mistake& one : engine->check(each.text)) {
                devtools::hand_on({nullptr, one.number, one.line, each.source.c_str(), one.text.c_str()},
                                  session_);
                are_right = false;
            }
        }
        if (!are_right) return false;
        bool are_stored = store_sources(library_.name(), gridlets);
        for (source_file& each : gridlets) each.source = each.entry;
        are_stored = are_stored && store_sources(library_.name(), gridlets);
        return are_stored || tell_not_accessible(session_, target_);
    }

    bool has_present_entries() const {
        const open_library made = open(library_.name(), SHR_LIB_READ);
        const std::vector<std::u16string> names = entries_of(made.get(), nullptr);
        return names == entries_of(present_, nullptr) && std::ranges::all_of(names, [&](const auto& each) {
                   return bytes_of(made.get(), each.c_str()) == bytes_of(present_, each.c_str());
               });
    }
    bool note_origin() {
        open_library to = open(library_.name(), SHR_LIB_READ_WRITE);
        return to && write_entry(to.get(), source_notes_entry, origin_.data(), origin_.size());
    }
    bool finish() { return note_origin() && library_.finish(); }
    bool tell_not_written() {
        const std::uint32_t reason = GetLastError();
        if (!reason) return tell_not_accessible(session_, target_);
        const std::u16string text = target_ + (u": " + win::error_text(reason));
        return devtools::tell_compiler_error(session_, compile_error::not_written, text.c_str());
    }

    // Reads a source and puts its namespace in front of its entries' names, except for an application.
    void read(source_file& file) {
        file.text = read_text(file.path);
        find_namespace* find = cm_namespace_of.find(session_);
        const char16_t* space = find ? find(session_->compiler, file.text.c_str()) : nullptr;
        if (!space || file.entry.ends_with(u".apl")) return;
        for (std::u16string* name : {&file.source, &file.entry})
            name->insert(0, std::u16string(space) + u"::");
    }

    // Returns a file whose class has the name of another one, of whatever kind; null for none.
    const source_file* find_hidden() const {
        objmgr::name_map<const source_file*> classes;
        for (const source_file& each : files_) {
            const std::u16string_view name = objmgr::name_part(each.entry),
                                      kind = objmgr::extension_of(each.entry);
            if (kind != u"fun" && !classes.emplace(name, &each).second) return &each;
        }
        return nullptr;
    }

    // Counts the sources in the present library, except proxies for other classes, which have no file.
    std::size_t count_stored_files() const {
        const std::string notes = bytes_of(present_, source_notes_entry).value_or("");
        return std::ranges::count_if(entries_of(present_, nullptr), [&](const std::u16string& each) {
            const std::size_t ending = each.rfind(u".sr");
            if (ending == each.npos || ending + 4 != each.size() || each.back() == u'p') return false;
            return !each.ends_with(u".srx") ||
                   notes.find(" " + win::to_utf8(each.substr(each.rfind(u':') + 1)) + "\n") != notes.npos;
        });
    }

    // If the present library has the same entries with the same declarations, copies it, and keeps only the
    // files whose source has changed.
    bool take_unchanged() {
        compare_sources* same_declarations = cm_same_declarations.find(session_);
        if (!present_ || !same_declarations || !suits_runtime(present_) ||
            count_stored_files() != files_.size())
            return false;
        std::vector<source_file> changed;
        for (const source_file& each : files_) {
            const std::optional<std::u16string> stored = libraries::find_text(present_, each.source.c_str());
            if (stored == each.text) continue;
            if (!stored || !same_declarations(stored->c_str(), each.text.c_str())) return false;
            changed.push_back(each);
        }
        if (!copy_entries(present_, library_.name())) return false;
        files_ = std::move(changed);
        return true;
    }

    COB_THIS* session_;
    std::vector<source_file> files_;
    std::string origin_;  // as it was before the files were read
    const char16_t* target_;
    shr_lib* present_;
    libraries::new_library library_;
};

}  // namespace

std::shared_ptr<shr_kept_library> devtools::keep_if_current(const char16_t* folder, const char16_t* library) {
    std::shared_ptr<shr_kept_library> kept = is_trusted(library, folder) ? shr_lib_keep(library) : nullptr;
    return is_up_to_date(open_kept(kept).get(), files_in(folder)) ? kept : nullptr;
}

ob_flag ob_compile_program(COB_THIS* session, const char16_t* folder, const char16_t* library) {
    std::vector<source_file> files = files_in(folder);
    const open_library present = open(is_trusted(library, folder) ? library : u"", SHR_LIB_READ);
    if (is_up_to_date(present.get(), files)) return 1;
    if (!session->compiler && !ob_open_compiler(session)) return 0;
    if (const fs::path closed = find_closed(folder, files); !closed.empty())
        return tell_not_accessible(session, name_of(closed).c_str());
    if (program_compilation(session, files, library, present.get()).run()) return 1;
    tell_strays(session, folder, files);
    return 0;
}

std::u16string devtools::find_application(shr_lib* library, const char16_t* file) {
    const std::u16string wanted = fs::path(file).stem().u16string();
    std::u16string found;
    for (const std::u16string& each : entries_of(library, u".*\\.(apl|sra)"))
        if (!shr_text_same_name(found.c_str(), wanted.c_str())) found = fs::path(each).stem().u16string();
    return found;
}
