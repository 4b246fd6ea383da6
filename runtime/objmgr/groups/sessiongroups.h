// Which groups a session works with, beside its table of them.
#pragma once

struct ob_group;
struct shr_list;

struct ob_session_groups {
    ob_group* working;  // a group that was put aside with its edits, while the stored one is used
    shr_list* outer;    // ids + 1 of the groups that were current before; null until there was one
    struct ob_found_classes* found_classes;  // cache of the classes that were found by name
    const char16_t* vm_library_name;         // null for the default name
    bool keeps_entry_names;  // whether the entry names of all libraries are cached, in any run mode
    bool is_compiling;       // whether groups that are for development only are loaded too
};
