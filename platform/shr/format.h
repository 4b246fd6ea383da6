// Typed formatting of text.
#pragma once

#include <cstdint>
