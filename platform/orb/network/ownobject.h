// Servants as objects of the ORB.
#pragma once

#include <omniORB4/CORBA.h>

#include "orb/network/references.h"
#include "orb/network/runningcalls.h"

namespace orb {

// Passes the ORB's calls on to a `servant`, which it shares. The references and running calls
// belong to others and must outlive it.
class own_object final : public PortableServer::ServantBase {
  public:
    own_object(std::shared_ptr<servant> made, references& objects, running_calls& calls)
        : made_(std::move(made)), objects_(objects), calls_(calls), repository_id_(made_->repository_id()) {}

    CORBA::Boolean _dispatch(omniCallHandle& call) override;
    void* _ptrToInterface(const char* repository_id) override;
    const char* _mostDerivedRepoId() override { return repository_id_.c_str(); }
    CORBA::Boolean _is_a(const char* repository_id) override;

  private:
    const std::shared_ptr<servant> made_;
    references& objects_;
    running_calls& calls_;
    // Initialized from `made_`, so it must stay declared after it. `_mostDerivedRepoId` hands out
    // a pointer into this text, which therefore never changes.
    const std::string repository_id_;
};

}  // namespace orb
