// Finds the names of classes and routines, which recorded activities refer to by number.
//
// A trace lists its groups by the names of their entries. These are looked for in the trace's libraries,
// which may also be in its own folder. A group that was compiled again since counts as missing, as its
// numbers may have changed.
#pragma once

#include <unordered_map>

#include "objmgr/group.h"
#include "reader.h"
#include "systemtypes/functions.h"

namespace tracing {

class activity_names {
  public:
    // For the session's own activities. The session must outlive this object.
    explicit activity_names(COB_THIS* session) : runtime_(session), has_own_numbers_(true) {}
    // For a trace. Returns null when a library is missing or can't be opened.
    static std::unique_ptr<activity_names> of_trace(COB_THIS* asking, trace_reader& trace,
                                                    std::u16string_view path);
    ~activity_names();
    activity_names(const activity_names&) = delete;
    activity_names& operator=(const activity_names&) = delete;

    // Classes are identified by their handles. The name of an unknown one is empty.
    std::u16string library(ob_class_hndl handle);
    // The class's name, after that of its group if they differ.
    std::u16string class_name(ob_class_hndl handle);
    // System functions belong to no class.
    std::u16string class_of_routine(ob_class_hndl handle) {
        return class_of(handle) == system_type::systemfunctions::id ? u"" : class_name(handle);
    }
    // The routine's name with the types of its arguments and result: compute(long, Ref string) integer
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
