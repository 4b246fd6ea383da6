// Library files: containers of named entries, kept as databases with one table.
#pragma once

#include <cstdint>
