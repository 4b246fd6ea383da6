// Calls to objects, wherever they are.
#pragma once

#include "orb/network/references.h"

namespace orb {

// Limits the calls of this thread while it exists. A shorter limit of the ORB for all calls goes first.
class time_limit {
  public:
    explicit time_limit(std::chrono::milliseconds limit);
    ~time_limit();
    time_limit(const time_limit&) = delete;
    time_limit& operator=(const time_limit&) = delete;

  private:
    omni_thread::ensure_self self_;  // the ORB keeps the limit with its own record of the thread
};

outcome invoke(CORBA::Object_ptr target, const request& call, references& objects);

}  // namespace orb
