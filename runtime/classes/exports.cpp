/*
 * Looks up in the running program the native functions that the class texts name, and keeps the
 * lists of those that are still unbuilt. check_exports expands the classes into prototypes and
 * fills `missing` by file of declarations. count_built and write_lists work from this map, so
 * check_exports has to run before them.
 */
#include "exports.h"

#include <dlfcn.h>
#include <link.h>

#include <sstream>

#include "members.h"

namespace classes {

namespace {

// Weak functions only answer for what is not built yet.
bool is_built(const std::string& name) {
    void* found = dlsym(RTLD_DEFAULT, name.c_str());
    Dl_info info;
    ElfW(Sym)* symbol = nullptr;
    // The address alone does not tell a weak definition from a strong one, so dladdr1 fetches the
    // ELF symbol entry, whose binding does.
    return found && dladdr1(found, &info, reinterpret_cast<void**>(&symbol), RTLD_DL_SYMENT) && symbol &&
           ELF64_ST_BIND(symbol->st_info) != STB_WEAK;
}

std::filesystem::path list_of(const std::filesystem::path& folder, const std::string& file) {
    return (folder / file).replace_extension(".unbuilt");
}

}  // namespace

void check_exports(declarations& all, const std::filesystem::path& folder, missing_functions& missing) {
    std::map<std::string, std::set<std::string>> listed;
    std::map<std::string, bool> known;
    for (const class_declaration& declared : all.classes)
        for (const prototype& each : prototypes_of(all, declared)) {
            const std::string &name = each.exported, &file = each.where.file;
            if (name.empty()) continue;
            // Several prototypes can name one function; its lookup is done once and kept here.
            auto [built, is_new] = known.try_emplace(name, false);
            if (is_new) built->second = is_built(name);
            if (built->second) continue;
            if (!listed.contains(file)) listed[file] = read_list(list_of(folder, file));
            // The insertion fails for a name that this file has already missed, so each is
            // reported once per file.
            if (missing[file].insert(name).second && !listed[file].contains(name))
                all.mistakes.push_back(each.where.with("the runtime has no function " + name));
        }
}

std::size_t count_built(const missing_functions& missing, const std::filesystem::path& folder) {
    std::size_t listed = 0, needed = 0;
    for (const auto& each : files_in(folder, ".unbuilt")) listed += read_list(each).size();
    for (const auto& [file, names] : missing) needed += names.size();
    // With 10 names listed and 7 still missing, 3 are built. This needs each missing name to be on
    // a list, which check_exports demands.
    return listed - needed;
}

void write_lists(const missing_functions& missing, const std::filesystem::path& folder) {
    // A file with nothing missing has no key in the map, so the loop below would leave its old
    // list standing.
    for (const auto& old : files_in(folder, ".unbuilt"))
        if (!missing.contains(old.filename().replace_extension(".txt").string()))
            std::filesystem::remove(old);
    for (const auto& [file, names] : missing) {
        std::ofstream list(list_of(folder, file));
        for (const std::string& name : names) list << name << '\n';
    }
}

}  // namespace classes
