// The names behind the numbers that activities have.
//
// A trace names its groups by the entries that they come from. These are looked for in its libraries, and in
// the folder of the trace. What has been compiled anew since counts as not found: its numbers may mean
// something else by now.
#pragma once

#include <unordered_map>

#include "objmgr/group.h"
#include "reader.h"
#include "systemtypes/functions.h"

namespace tracing {

class activity_names {
  public:
    // Names for the session's own activities. It must outlast the names.
    explicit activity_names(COB_THIS* session) : runtime_(session), has_own_numbers_(true) {}
    // Null when a library is missing.
    static std::unique_ptr<activity_names> of_trace(COB_THIS* asking, trace_reader& trace,
                                                    std::u16string_view path);
    ~activity_names();
    activity_names(const activity_names&) = delete;
    activity_names& operator=(const activity_names&) = delete;

    // Classes are told by their handles. What is not found has no name.
    std::u16string library(ob_class_hndl handle);
    // Behind the name of its group, unless that has it, too.
    std::u16string class_name(ob_class_hndl handle);
    // The functions of the system belong to no class.
    std::u16string class_of_routine(ob_class_hndl handle) {
        return class_of(handle) == system_type::systemfunctions::id ? u"" : class_name(handle);
    }
    // With the types of its arguments and of its result: compute(long, Ref string) integer
    std::u16string routine(ob_class_hndl handle, std::uint32_t slot);
    bool is_event(ob_class_hndl handle, std::uint32_t slot);
    static const char16_t* statement(std::uint32_t code);

  private:
    struct traced_group {
        std::uint64_t modified;
        std::u16string entry;
        ob_group* group = nullptr;
        bool is_known = false;
    };

    activity_names(COB_THIS* runtime, trace_reader& trace);
    ob_group* group_of(ob_class_hndl handle);
    ob_group* load(const traced_group& traced);
    const ob_prototype* prototype(ob_class_hndl handle, std::uint32_t slot, ob_group** group);

    COB_THIS* runtime_;
    const bool has_own_numbers_;
    std::unordered_map<std::uint16_t, traced_group> groups_;
};

}  // namespace tracing
