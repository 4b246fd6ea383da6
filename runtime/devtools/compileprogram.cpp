// A program is a folder of source files, one for each entry. They are compiled into one library file.
//
// Entries may name each other. So all are declared before scripts are compiled: first those whose ancestors
// are known, until nobody waits for one any more; then all again, as long as that makes more types of
// members and more constants known. The order in which that succeeded has ancestors first, and is kept.
#include <filesystem>
#include <fstream>

#include "compilerlibrary.h"
#include "liblist.h"
#include "shr/library.h"
#include "shr/text.h"
#include "win/module.h"

namespace fs = std::filesystem;

namespace {

constexpr std::uint32_t not_accessible = 718;

struct source_file {
    fs::path path;
    std::u16string source, entry;  // the names in the library
};

// A source entry's extension ends with the first letter of that of the compiled one.
std::u16string_view compiled_extension(const std::string& extension) {
    constexpr std::u16string_view extensions[] = {u".apl", u".fun", u".men", u".str", u".udo", u".win"};
    if (extension.size() != 4 || !extension.starts_with(".sr")) return {};
    for (std::u16string_view each : extensions)
        if (each[1] == static_cast<char16_t>(extension[3])) return each;
    return {};
}

std::vector<source_file> files_in(const fs::path& folder) {
    std::vector<source_file> files;
    std::error_code error;
    for (const auto& each : fs::directory_iterator(folder, error)) {
        std::u16string_view extension = compiled_extension(each.path().extension().string());
        if (extension.empty()) continue;
        files.push_back({each.path(), each.path().filename().u16string(), each.path().stem().u16string()});
        files.back().entry += extension;
    }
    std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) { return a.entry < b.entry; });
    return files;
}

// A file that went shows in the time of its folder. A newer runtime may number its classes otherwise.
bool is_up_to_date(const fs::path& library, const fs::path& folder, const std::vector<source_file>& files) {
    std::error_code error;
    fs::file_time_type made = fs::last_write_time(library, error);
    auto is_older = [&](const fs::path& each) { return fs::last_write_time(each, error) < made && !error; };
    return !error && is_older(folder) && is_older(win::module_path(nullptr)) &&
           std::all_of(files.begin(), files.end(),
                       [&](const source_file& each) { return is_older(each.path); });
}

std::u16string read_text(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    std::string bytes{std::istreambuf_iterator<char>(in), {}};
    std::string_view text = bytes;
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    std::u16string wide(shr_utf8_to_wide(nullptr, 0, text.data(), text.size()), u'\0');
    shr_utf8_to_wide(wide.data(), wide.size(), text.data(), text.size());
    return wide;
}

// The library while it is made. Each entry is stored at once, and more than once.
class new_library {
  public:
    explicit new_library(const char16_t* target) : target_(target), name_(target_ + u".new") {
        made_ = shr_lib_create_draft(name_.c_str()) == SHR_LIB_OK;
    }
    ~new_library() {
        if (made_) shr_lib_finish_draft(name_.c_str(), nullptr);
    }
    new_library(const new_library&) = delete;
    new_library& operator=(const new_library&) = delete;

    const char16_t* name() const { return name_.c_str(); }
    explicit operator bool() const { return made_; }
    bool finish() {
        made_ = false;
        return shr_lib_finish_draft(name_.c_str(), target_.c_str()) == SHR_LIB_OK;
    }

  private:
    std::u16string target_, name_;
    bool made_;
};

bool store_sources(const char16_t* library, const std::vector<source_file>& files) {
    shr_lib* open = shr_lib_open(nullptr, library, SHR_LIB_READ_WRITE);
    bool stored = open && shr_lib_begin(open) == SHR_LIB_OK;
    for (std::size_t i = 0; stored && i < files.size(); ++i) {
        std::u16string text = read_text(files[i].path);
        auto bytes = static_cast<std::uint32_t>(text.size() * sizeof(char16_t));
        stored =
            shr_lib_entry_open(open, files[i].source.c_str(), SHR_LIB_READ_WRITE, nullptr) == SHR_LIB_OK &&
            shr_lib_entry_write(open, text.data(), bytes) == bytes && shr_lib_entry_close(open) == SHR_LIB_OK;
    }
    stored = stored && shr_lib_commit(open) == SHR_LIB_OK;
    if (open) shr_lib_close(open);
    return stored;
}

class program_compilation {
  public:
    program_compilation(COB_THIS* session, std::vector<source_file> files, const char16_t* target)
        : session_(session), files_(std::move(files)), target_(target), library_(target) {}

    bool run() {
        const char16_t* names[] = {library_.name()};
        if (!library_ || !store_sources(library_.name(), files_) ||
            ob_set_liblist(session_, names, 1, 0) != 1)
            return devtools::tell_compiler_error(session_, not_accessible, target_);
        choose_application();
        declare_all();
        bool all_compiled = true;
        for (const source_file& each : files_)
            all_compiled =
                ob_compile_lib_entry(session_, library_.name(), each.entry.c_str(), 0) == compiled &&
                all_compiled;
        if (!all_compiled) return false;
        return library_.finish() || devtools::tell_compiler_error(session_, not_accessible, target_);
    }

  private:
    // Its global variables are those of all entries: the one that has the library's name, or else the last.
    void choose_application() {
        std::u16string wanted = fs::path(target_).stem().u16string(), chosen;
        for (const source_file& each : files_)
            if (each.entry.ends_with(u".apl") && !shr_text_same_name(chosen.c_str(), wanted.c_str()))
                chosen = each.path.stem().u16string();
        if (!chosen.empty()) ob_set_default_appl(session_, library_.name(), chosen.c_str());
    }

    bool declare(const source_file& each) {
        return ob_compile_lib_typedefs(session_, library_.name(), each.entry.c_str(), 1) == compiled;
    }

    // How many there were.
    std::size_t take_messages() {
        std::size_t count = 0;
        for (const compiler_message* each = session_->local_class->messages; each; each = each->next) ++count;
        devtools::forget_compiler_errors(session_);
        return count;
    }

    void declare_all() {
        std::vector<source_file> waiting = std::exchange(files_, {});
        for (std::size_t before = waiting.size() + 1; before != waiting.size();) {
            before = waiting.size();
            std::erase_if(waiting, [this](const source_file& each) {
                bool is_declared = declare(each);
                if (is_declared) files_.push_back(each);
                return is_declared;
            });
        }
        bool is_incomplete = take_messages() != 0;
        for (std::size_t before = SIZE_MAX; is_incomplete;) {
            for (const source_file& each : files_) declare(each);
            std::size_t told = take_messages();
            is_incomplete = told != 0 && told < std::exchange(before, told);
        }
        // What still waits has mistakes. They are told first, since others may follow from them.
        files_.insert(files_.begin(), waiting.begin(), waiting.end());
    }

    COB_THIS* session_;
    std::vector<source_file> files_;
    const char16_t* target_;
    new_library library_;
};

}  // namespace

ob_flag ob_compile_program(COB_THIS* session, const char16_t* folder, const char16_t* library) {
    std::vector<source_file> files = files_in(folder);
    if (is_up_to_date(library, folder, files)) return 1;
    return (session->local_class || ob_open_compiler(session)) &&
           program_compilation(session, std::move(files), library).run();
}
