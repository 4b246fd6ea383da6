// What every object of the classes `connection` and `connectionlistener` has behind it. The object's field
// `interface` has its address. Only the thread of its session uses it.
//
// Scripts may destroy the object while one of its operations waits or has fired an event. So who runs one
// holds a share, and what stands behind outlasts the object until then.
#pragma once

#include <memory>

#include "connectiontrace.h"
#include "distrib/connectproperties.h"
#include "distrib/failures.h"

namespace distrib {

class connection_settings : public std::enable_shared_from_this<connection_settings> {
  public:
    virtual ~connection_settings() = default;
    // The object ends.
    virtual void leave_object() = 0;

    connect_properties properties;
    std::shared_ptr<connection_trace> trace = std::make_shared<connection_trace>();
    failure last_error;                                    // of the script's own calls
    std::shared_ptr<connection_settings> share_of_object;  // until it ends
};

}  // namespace distrib
