// What a program needs besides its classes: pictures, icons, pointers and its theme, which are files, and
// Gridlets with all that these name. The initial values of its objects' fields tell it.
#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "objmgr/group.h"

struct shr_lib;

namespace builds {

struct named_resources {
    std::set<std::u16string> files;  // as written, but for stock names
    std::set<std::u16string> gridlets;
    std::set<std::u16string> themes;
};
named_resources resources_of(COB_THIS* session, ob_group* group);

// The first library of the session's list that holds the entry; empty for none.
std::u16string library_with(COB_THIS* session, const std::u16string& entry);

// What was found, to be written once. Each adder answers false when something is missing, and lists that as
// an error; the group is the one that names it, or null.
class resource_set {
  public:
    explicit resource_set(COB_THIS* session) : session_(session) {}

    bool add_from(ob_group* group);
    bool add_gridlet(const std::u16string& name, ob_group* named_by);
    bool add_file(const std::u16string& name, ob_group* named_by);
    bool add_theme(const std::u16string& name, ob_group* named_by);
    // All of a library: only texts name them.
    void add_pipelines(const char16_t* library);

    // Functions of the application that Gridlets call. Gives each once.
    std::vector<std::u16string> take_functions() { return std::exchange(functions_, {}); }
    // Each under its name.
    [[nodiscard]] bool write(shr_lib* to) const;

  private:
    struct place {
        std::u16string path;
        bool is_file;  // or else an entry of the library there
    };
    bool add_entry(const std::u16string& name, const std::u16string& library);

    COB_THIS* session_;
    std::map<std::u16string, place> found_;
    std::vector<std::u16string> functions_;
};

}  // namespace builds
