// Profile settings of the product.
#pragma once

#include <cstdint>
