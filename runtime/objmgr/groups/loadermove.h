// The change of a session from its loader to another one, when its libraries change.
//
// Everything that the session knows by group id must stay valid: class handles, objects, running routines. So
// it can only join a loader in which its ids mean the same entries and its groups are the same records. A
// loader that is made for it takes over all ids of the old one, and shares the groups that the session has.
#pragma once

#include "objmgr/loader.h"

namespace objmgr {

class loader_move {
  public:
    explicit loader_move(COB_THIS* session) : session_(session), old_(session->group_loader) {}

    // Whether the session can join the loader; if so, it holds its groups there.
    bool fits(OB_GroupLoader& loader);
    // For a loader that nobody else knows yet.
    void prepare(OB_GroupLoader& loader);
    void finish(OB_GroupLoader& loader);

  private:
    bool is_same(const OB_GroupLoader& loader, std::uint16_t id) const;
    // The loader's own reference to a group of the old one.
    OB_GroupReference& share(OB_GroupLoader& loader, const OB_GroupReference& theirs);
    void look_anew(const OB_GroupLoader& loader, OB_GroupReference& reference);

    COB_THIS* session_;
    OB_GroupLoader* old_;
    std::vector<OB_GroupReference*> taken_;   // those of the session's groups, each with its count
    std::vector<OB_GroupReference*> shared_;  // all that this move has shared
};

}  // namespace objmgr
