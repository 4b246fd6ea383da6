// Finds a program's library, and compiles it when its sources have changed.
#include "programlibrary.h"

#include <cstdio>
#include <filesystem>
#include <new>

#include "builds/builds.h"
#include "devtools/sources.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/session.h"
#include "shr/library.h"
#include "win/utf8.h"

namespace fs = std::filesystem;
using app::tell;

namespace {

// Returns where a compiler message points to: the path of the entry's file, as the user has named the folder,
// so that editors find it. An entry's name may begin with its namespace.
std::string place_of(const fs::path& folder, const compiler_message& message) {
    if (!message.entry || !*message.entry) return "";
    const std::string entry = win::to_utf8(message.entry);
    const fs::path file = folder / entry.substr(entry.rfind(':') + 1);
    std::error_code error;
    return (fs::exists(file, error) ? file.string() : entry) +
           (message.line ? ":" + std::to_string(message.line) : "");
}

void tell_messages(COB_THIS* session, const fs::path& folder) {
    const compiler_context* context = session->compiler;
    for (const compiler_message* each = context ? context->messages : nullptr; each; each = each->next) {
        const std::string place = place_of(folder, *each);
        tell(place + (place.empty() ? "" : ": ") + win::to_utf8(each->text));
    }
}

bool compile(const fs::path& given, const fs::path& folder, const fs::path& library) {
    app::own_heap heap;
    COB_THIS* session = ob_mgr_init(nullptr, heap);
    if (!session) throw std::bad_alloc();
    bool is_compiled =
        ob_compile_program(session, folder.u16string().c_str(), library.u16string().c_str()) != 0;
    tell_messages(session, given);
    if (session->compiler) ob_close_compiler(session);
    ob_mgr_terminate(session);
    return is_compiled;
}

const char* reason_of(shr_lib_refusal refusal) {
    switch (refusal) {
        case shr_lib_refusal::missing: return " does not exist";
        case shr_lib_refusal::no_right: return " can't be read: you have no right to";
        case shr_lib_refusal::locked: return " can't be read: somebody is writing to it";
        case shr_lib_refusal::newer: return " was made by a newer version of this program";
        case shr_lib_refusal::damaged: return " is damaged";
        case shr_lib_refusal::no_library: break;
    }
    return " is neither a library nor a folder of sources";
}

// Returns why a program doesn't start although its library exists; null when the library is sound.
const char* fault_of(const char16_t* library) {
    shr_lib_refusal refusal;
    const std::unique_ptr<shr_lib, decltype(&shr_lib_close)> opened(
        shr_lib_open(nullptr, library, SHR_LIB_READ, 0, &refusal), shr_lib_close);
    if (!opened) return reason_of(refusal);
    return shr_lib_check(opened.get()) == SHR_LIB_OK ? nullptr : reason_of(shr_lib_refusal::damaged);
}

}  // namespace

void app::tell(const std::string& text) { std::fprintf(stderr, "%s\n", text.c_str()); }

std::optional<app::program_library> app::find_program(const char* program) {
    std::error_code error;
    fs::path path = fs::absolute(program, error).lexically_normal(), library = path;
    if (win::to_utf8(win::from_utf8(path.native())) != path.native()) {
        tell(std::string(program) + " can't be started: its path is no UTF-8 text");
        return {};
    }
    if (path.filename().empty()) path = library = path.parent_path();
    std::shared_ptr<shr_kept_library> kept;
    if (fs::is_directory(path, error)) {
        library += ".ovl";
        kept = devtools::keep_if_current(path.u16string().c_str(), library.u16string().c_str());
        if (!kept && !compile(program, path, library)) return {};
    } else if (ob_is_executable(library.u16string().c_str())) {
        tell(std::string(program) + " is a program of its own: start it by itself");
        return {};
    }
    program_library found{library.u16string(), {}, std::move(kept)};
    if (!found.kept) found.kept = shr_lib_keep(found.path.c_str());
    found.application =
        devtools::find_application(libraries::open_kept(found.kept).get(), found.path.c_str());
    // Another process may be writing to the library. Opening it in the usual way waits for that.
    if (found.application.empty())
        found.application = devtools::find_application(
            libraries::open(found.path.c_str(), SHR_LIB_READ).get(), found.path.c_str());
    if (!found.application.empty()) return found;
    const char* fault = fault_of(found.path.c_str());
    tell(std::string(program) + (fault ? fault : " has no application: no entry's name ends with .sra"));
    return {};
}

void app::tell_fault(const char* program, const program_library& library) {
    const char* fault = fault_of(library.path.c_str());
    tell(std::string(program) + (fault ? fault : " can't be started"));
}
