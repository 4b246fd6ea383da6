// Which groups a session works with, beside its table of them.
#pragma once

struct ob_group;
struct shr_list;

struct ob_session_groups {
    ob_group* working;                       // as it was before the development tools began to change it
    shr_list* outer;                         // those that were current before; null until there was one
    struct ob_found_classes* found_classes;  // what names of classes have meant so far
    const char16_t* vm_library_name;         // null for the usual
    bool keeps_entry_names;                  // of all libraries, in any mode
    bool is_compiling;                       // with groups that are for development only
};
