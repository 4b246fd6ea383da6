// Finds what a program needs besides its classes: pictures, icons, pointers, its theme, and Gridlets with all
// that they refer to. Their names are the initial values of objects' fields.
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
    std::set<std::u16string> files;  // names as the program has them, without stock names
    std::set<std::u16string> gridlets;
    std::set<std::u16string> themes;
};
named_resources resources_of(COB_THIS* session, ob_group* group);

// Returns the first library in the session's list that has the entry; empty when there is none.
std::u16string library_with(COB_THIS* session, const std::u16string& entry);

// Collects resources, each only once. The functions that add them return false, and list an error, when
// something is missing. `named_by` is the group that refers to the resource, or null.
class resource_set {
  public:
    explicit resource_set(COB_THIS* session) : session_(session) {}

    bool add_from(ob_group* group);
    bool add_gridlet(const std::u16string& name, ob_group* named_by);
    bool add_file(const std::u16string& name, ob_group* named_by);
    bool add_theme(const std::u16string& name, ob_group* named_by);
    // Adds all pipelines of a library, since only texts refer to them.
    void add_pipelines(const char16_t* library);

    // Returns the names of the application's functions that Gridlets call, without those that an earlier call
    // has returned.
    std::vector<std::u16string> take_functions() { return std::exchange(functions_, {}); }
    // Writes each resource under its name.
    [[nodiscard]] bool write(shr_lib* to) const;

  private:
    struct place {
        std::u16string path;
        bool is_file;  // `path` is the file itself, not a library with the entry
    };
    bool add_entry(const std::u16string& name, const std::u16string& library);

    COB_THIS* session_;
    std::map<std::u16string, place> found_;
    std::vector<std::u16string> functions_;
};

}  // namespace builds
