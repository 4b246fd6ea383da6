// UTF-16 text: length, case, order, search, buffers and code pages.
#pragma once

#include <cstdint>
