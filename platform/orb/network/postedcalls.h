// One-way calls to objects in this process. The ORB would run them on the caller's thread, which would wait,
// for ever if the object calls it back. So they run on other threads; calls of one object keep their order.
#pragma once

#include <omniORB4/CORBA.h>

#include <deque>
#include <map>
#include <mutex>

#include "orb/network/references.h"

namespace orb {

class posted_calls {
  public:
    explicit posted_calls(references& objects) : objects_(objects) {}

    static bool is_for(CORBA::Object_ptr target, const request& call);
    outcome add(CORBA::Object_ptr target, const request& call);

  private:
    struct posted {
        CORBA::Object_var target;
        request call;
    };
    void run(CORBA::ULong object);

    references& objects_;
    std::mutex lock_;
    std::map<CORBA::ULong, std::deque<posted>> waiting_;  // by object; the first call of each is running
};

}  // namespace orb
