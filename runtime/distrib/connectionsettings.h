// What every object of the classes `connection` and `connectionlistener` has behind it. The object's field
// `interface` has its address. Only the thread of its session uses it.
#pragma once

#include <memory>

#include "connectiontrace.h"
#include "connectproperties.h"
#include "failures.h"

namespace distrib {

class connection_settings {
  public:
    virtual ~connection_settings() = default;

    connect_properties properties;
    std::shared_ptr<connection_trace> trace = std::make_shared<connection_trace>();
    failure last_error;  // of the script's own calls
};

}  // namespace distrib
