// Precompiled for all tests. Sources still include what they use.
#include "standard.h"

#include <gtest/gtest.h>
