// What travels beside the arguments of a call.
#pragma once

#include <omniORB4/CORBA.h>

#include "orb/orb.h"

namespace orb {

// While it exists, calls of this thread carry the contexts of the request.
class sent_contexts {
  public:
    explicit sent_contexts(const request& call);
    ~sent_contexts();
    sent_contexts(const sent_contexts&) = delete;
    sent_contexts& operator=(const sent_contexts&) = delete;

  private:
    const request* before_;
};

// Installs the ORB's hooks for contexts, once after its start.
void exchange_contexts();
caller caller_of(omniCallHandle& call);
// Whether the connection has been closed at its other end, or was broken off.
bool has_hung_up(omniCallHandle& call);

}  // namespace orb
