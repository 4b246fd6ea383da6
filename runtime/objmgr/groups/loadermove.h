// The change of a session from its loader to another one, when its libraries change.
//
// Everything that the session knows by group id must stay valid: class handles, objects, running routines. So
// it can join a loader only if its ids mean the same entries there, and its groups are the same records. A
// new loader takes over all ids of the old one, and shares the groups that the session has.
#pragma once

#include "objmgr/loader.h"

namespace objmgr {

class loader_move {
  public:
    explicit loader_move(COB_THIS* session) : session_(session), old_(session->group_loader) {}

    // Whether the session can join the loader; if so, takes references to the session's groups there.
    bool fits(OB_GroupLoader& loader);
    // Fills a new loader, which no other session uses yet.
    void prepare(OB_GroupLoader& loader);
    void finish(OB_GroupLoader& loader);

  private:
    bool is_same(const OB_GroupLoader& loader, std::uint16_t id) const;
    // Returns the new loader's reference to a group of the old loader.
    OB_GroupReference& share(OB_GroupLoader& loader, const OB_GroupReference& theirs);
    void look_anew(const OB_GroupLoader& loader, OB_GroupReference& reference);

    COB_THIS* session_;
    OB_GroupLoader* old_;
    std::vector<OB_GroupReference*> taken_;   // references to the session's groups, counted
    std::vector<OB_GroupReference*> shared_;  // references that this move has given a group
};

}  // namespace objmgr
