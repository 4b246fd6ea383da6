// The numbers that stand for object references.
#pragma once

#include <omniORB4/CORBA.h>

#include <mutex>
#include <unordered_map>

#include "orb/orb.h"

namespace orb {

class references {
  public:
    // Takes the reference over, and returns its number; 0 for nil.
    handle add(CORBA::Object_ptr object);
    // Nil for 0, and for a number that stands for nothing.
    CORBA::Object_ptr get(handle object) const;  // which the caller releases
    handle duplicate(handle object);
    void release(handle object);

  private:
    struct reference {
        CORBA::Object_var object;
        std::uint32_t count = 1;
    };

    mutable std::mutex mutex_;
    std::unordered_map<handle, reference> all_;
    handle last_ = 0;
};

}  // namespace orb
