// Dynamic libraries and the test whether a sibling library may be loaded.
#pragma once

#include <cstdint>
