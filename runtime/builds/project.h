// Links an application for a build, and collects the groups and resources that it needs.
#pragma once

#include <set>

#include "building.h"
#include "resources.h"

namespace builds {

// Keeps the session in build mode until it is destroyed. Errors go to the session's list of link errors.
class project {
  public:
    project(COB_THIS* session, const OB_BUILD_REQUEST& request);
    ~project();
    project(const project&) = delete;
    project& operator=(const project&) = delete;

    // Links the session's default application.
    bool link_application();
    // Links an object that is only named in texts.
    bool link(const OB_BUILD_OBJECT& object);
    // Must be called after linking, and may link further groups. Returns false when something is missing.
    bool collect_resources();

    // Without the groups of separate libraries and those of the runtime.
    const std::set<std::uint16_t>& groups() const { return groups_; }
    const resource_set& resources() const { return resources_; }

  private:
    ob_group* load(const char16_t* library, const char16_t* entry);
    bool link_further(ob_group* group);
    std::vector<std::uint16_t> note_linked_groups();
    void clear();

    COB_THIS* session_;
    std::uint32_t mode_;
    leftover_trace leftovers_;
    resource_set resources_;
    std::vector<std::u16string> gridlets_;  // passed to link()
    std::set<std::uint16_t> groups_;
};

}  // namespace builds
