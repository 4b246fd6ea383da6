// Importing extension libraries.
//
// Their descriptions become sources, which a session of its own compiles in a new library. The session also
// searches other libraries for classes that the sources name. If all sources compile, their entries are
// copied to the target library in one transaction.
#include <glob.h>

#include "descriptionsource.h"
#include "devtools/compiletogether.h"
#include "entrypoints.h"
#include "extensionimport.h"
#include "objmgr/group.h"
#include "objmgr/libraryfiles.h"
#include "shr/ansi.h"
#include "shr/format.h"
#include "win/guard.h"
#include "win/path.h"
#include "win/utf8.h"

namespace {

using names = std::vector<std::u16string>;
using libraries::new_library;
libraries::open_library open(const std::u16string& library) {
    return libraries::open(library.c_str(), SHR_LIB_READ_WRITE);
}

// The text is copied within the guard, since it may not be readable.
import_status ask_description(HMODULE library, std::u16string& text) {
    using wide = OVLibraryFunctions<IOV_Session>;
    void* describe = extension::entry_point<void*>(library, "OVX_GetDescription");
    auto version = extension::entry_point<wide::get_version>(library, "OVX_GetVersion");
    if (!describe) return import_no_description;
    bool is_read = false;
    auto crash = win::guard([&] {
        if (version && version() >= extension::first_wide_version) {
            const char16_t* found = reinterpret_cast<wide::get_description>(describe)();
            is_read = found != nullptr;
            if (found) text = found;
        } else {
            using narrow = OVLibraryFunctions<IOV_SessionA>;
            const char* found = reinterpret_cast<narrow::get_description>(describe)();
            const std::optional<std::u16string> converted = shr::from_ansi(found ? found : "");
            is_read = found && converted;
            if (is_read) text = *converted;
        }
    });
    return !crash && is_read ? import_done : import_not_understood;
}

import_status read_text(const std::u16string& path, std::u16string& text) {
    const std::optional<std::u16string> file = win::is_plain_file(path) ? GetFullPathNameW(path) : path;
    HMODULE library = LoadLibraryW(file ? file->c_str() : path.c_str());
    if (!library) return import_not_loaded;
    const import_status status = ask_description(library, text);
    FreeLibrary(library);
    return status;
}

bool write_sources(const std::u16string& library, const std::vector<extension::entry_source>& sources,
                   names& written) {
    const libraries::open_library to = open(library);
    auto write = [&](const extension::entry_source& each) {
        // The source of x.udo is x.sru.
        const std::size_t dot = each.entry.rfind(u'.');
        written.push_back(each.entry.substr(0, dot) + u".sr" + each.entry[dot + 1]);
        return libraries::write_entry(to.get(), written.back().c_str(), each.text);
    };
    return to && std::ranges::all_of(sources, write);
}

bool copy_entries(const std::u16string& source, const std::u16string& target, const names& entries) {
    const libraries::open_library from = open(source), to = open(target);
    auto copy = [&](const std::u16string& each) {
        return shr_lib_entry_copy(from.get(), to.get(), each.c_str()) == SHR_LIB_OK;
    };
    return from && to && shr_lib_begin(to.get()) == SHR_LIB_OK && std::ranges::all_of(entries, copy) &&
           shr_lib_commit(to.get()) == SHR_LIB_OK;
}

using message_taker = std::function<void(const compiler_message& message)>;

bool compile(const names& searched, const names& entries, const message_taker& tell) {
    std::unique_ptr<shr_heap, decltype(&shr_heap_destroy)> heap(shr_heap_create(0), shr_heap_destroy);
    COB_THIS* session = heap ? ob_mgr_init(nullptr, heap.get()) : nullptr;
    if (!session) return false;
    std::vector<const char16_t*> list;
    for (const std::u16string& each : searched) list.push_back(each.c_str());
    const compiler_context* context = ob_open_compiler(session);
    const bool is_compiled =
        context && ob_set_liblist(session, list.data(), static_cast<std::uint32_t>(list.size()), 0) == 1 &&
        devtools::compile_together(session, list[0], entries);
    for (const compiler_message* each = context ? context->messages : nullptr; each; each = each->next)
        tell(*each);
    if (context) ob_close_compiler(session);
    ob_mgr_terminate(session);
    return is_compiled;
}

bool import(const extension::description& described, const std::u16string& extension, names searched,
            bool keeps_sources, const message_taker& tell) {
    const std::u16string target = searched.front();
    const new_library made(target.c_str());
    names stored, entries;
    const std::vector<extension::entry_source> sources = extension::sources_of(described, extension);
    if (!made || !write_sources(made.name(), sources, stored)) return false;
    for (const extension::entry_source& each : sources) entries.push_back(each.entry);
    searched.insert(searched.begin(), made.name());
    if (!compile(searched, entries, tell)) return false;
    if (!keeps_sources) stored.clear();
    stored.insert(stored.end(), entries.begin(), entries.end());
    return copy_entries(made.name(), target, stored);
}

// Prints to the output of the import command.
template <typename... Arguments>
void tell(const char* format, Arguments... arguments) {
    const std::string text = win::to_utf8(shr::format(format, arguments...));
    std::fwrite(text.data(), 1, text.size(), stdout);
}

void tell_message(const compiler_message& message) {
    tell("%s(%d): %s\n", message.entry ? message.entry : u"", message.line, message.text);
}

bool describe_and_import(const std::u16string& extension, const std::u16string& library) {
    std::u16string text;
    switch (read_text(extension, text)) {
        case import_done: break;
        case import_not_loaded: return tell("Can not load Dll: %s!\n", extension.c_str()), false;
        case import_no_description:
            return tell("Can not get function(OVX_GetDescription) entry point.\n"), false;
        default:
            return tell("An exception throwed during parsing descriptions or building groups. \n"), false;
    }
    const extension::description described = extension::read_description(text, extension::reading::whole);
    if (!described.problem.empty()) return tell("%s", described.problem.c_str()), false;
    return import(described, extension, {library}, false, tell_message);
}

std::vector<std::u16string> files_like(const std::u16string& pattern) {
    std::vector<std::u16string> files;
    glob_t found;
    if (glob(win::native_path(pattern).c_str(), 0, nullptr, &found) == 0)
        for (std::size_t i = 0; i < found.gl_pathc; ++i) files.push_back(win::from_utf8(found.gl_pathv[i]));
    globfree(&found);
    return files;
}

// Returns how many extensions were imported.
int import_all(std::span<const char16_t* const> patterns, const std::u16string& library,
               const std::u16string& shown) {
    int imported = 0;
    for (const char16_t* pattern : patterns) {
        const std::vector<std::u16string> files = files_like(pattern);
        if (files.empty()) tell("File: %s was not found.\n", pattern);
        for (const std::u16string& each : files) {
            const bool is_imported = describe_and_import(each, library);
            tell("Adding file: %s into OVD:%s ... %S!\n", each.c_str(), shown.c_str(),
                 is_imported ? "Succeeded" : "Failed");
            imported += is_imported;
        }
    }
    return imported;
}

}  // namespace

std::int32_t ob_convert_ovx_to_native_groups(COB_THIS* session, const char16_t* library,
                                             const char16_t* extension, std::uint32_t) {
    std::u16string text;
    if (const import_status status = read_text(extension, text)) return status;
    const extension::description described =
        extension::read_description(text, extension::reading::signatures);
    if (!described.problem.empty()) return import_not_understood;
    names searched{library};
    for (const std::u16string& each : objmgr::libraries_of(session))
        if (!shr_lib_same_file(each.c_str(), library)) searched.push_back(each);
    auto hand_on = [&](const compiler_message& message) { devtools::hand_on(message, session); };
    if (!import(described, extension, std::move(searched), true, hand_on)) return import_not_compiled;
    // The libraries have changed, so their entries and groups are read anew.
    ob_free_liblist_entry_lists(session);
    ob_clear_unlocked_groups(session);
    return import_done;
}

std::int32_t ob_save_dll_to_ovd(std::int32_t count, const char16_t* const* arguments) {
    std::span<const char16_t* const> given(arguments, static_cast<std::size_t>(count));
    const bool adds = given.size() > 1 && std::u16string_view(given[1]) == u"+";
    const std::size_t place = adds ? 2 : 1;
    if (given.size() <= place) return 0;
    const std::u16string library = GetFullPathNameW(given[place]).value_or(given[place]);
    given = given.subspan(place + 1);
    if (adds && open(library)) return import_all(given, library, library) != 0;
    new_library made(library.c_str());
    if (made && import_all(given, made.name(), library) == 0) return 0;
    if (made && made.finish()) return 1;
    tell("Can not create library: %s\n", library.c_str());
    return 0;
}
