// An application linked for a build: the groups that it reaches, and the resources that these name.
#pragma once

#include <set>

#include "building.h"
#include "resources.h"

namespace builds {

// The session is in build mode as long as this lives. Errors are listed.
class project {
  public:
    project(COB_THIS* session, const OB_BUILD_REQUEST& request);
    ~project();
    project(const project&) = delete;
    project& operator=(const project&) = delete;

    // Links the session's default application.
    bool link_application();
    // What nothing but a text names.
    bool link(const OB_BUILD_OBJECT& object);
    // After linking, which this may go on with. False when something is missing.
    bool collect_resources();

    // Without those of separate libraries and of the runtime's own.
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
    std::vector<std::u16string> gridlets_;  // that were asked for
    std::set<std::uint16_t> groups_;
};

}  // namespace builds
