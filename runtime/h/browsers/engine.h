// The engine that shows web pages.
#pragma once

#include "browser/browser.h"

namespace browsers {

// Null without its library.
browser::engine* engine();
// Another one in its place; null: its own again.
void use_engine(browser::engine* other);

}  // namespace browsers
