// The native part of objects of the classes `connection` and `connectionlistener`. Only the session's thread
// uses it.
//
// A script may destroy the object while one of its operations waits or has fired an event. So each operation
// holds a shared pointer until it ends.
#pragma once

#include <memory>

#include "connectiontrace.h"
#include "distrib/connectproperties.h"
#include "distrib/failures.h"

namespace distrib {

class connection_settings : public std::enable_shared_from_this<connection_settings> {
  public:
    virtual ~connection_settings() = default;
    // Called when the object is destroyed.
    virtual void leave_object() = 0;

    connect_properties properties;
    std::shared_ptr<connection_trace> trace = std::make_shared<connection_trace>();
    failure last_error;  // the outcome that scripts can ask for
};

}  // namespace distrib
