// The shared library: memory, containers, tracing, text, numbers, dates and library files.
// It knows nothing of the virtual machine. Text is UTF-16 and ends with a 0 unit unless a function says
// otherwise.
#pragma once

#include "shr/bytes.h"
#include "shr/containers.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "shr/dynlib.h"
#include "shr/format.h"
#include "shr/heap.h"
#include "shr/library.h"
#include "shr/mask.h"
#include "shr/number.h"
#include "shr/pattern.h"
#include "shr/profile.h"
#include "shr/text.h"
#include "shr/trace.h"
