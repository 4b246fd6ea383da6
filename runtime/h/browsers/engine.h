// The engine that shows web pages.
#pragma once

#include "browser/browser.h"

namespace browsers {

// Returns null when its library is missing.
browser::engine* engine();
// For tests: replaces the engine, or restores it when `other` is null.
void use_engine(browser::engine* other);

}  // namespace browsers
