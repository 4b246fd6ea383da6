// Number text: one written grammar for reading and writing.
#pragma once

#include <cstdint>
