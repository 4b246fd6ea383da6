// Objects with interfaces, the values that they exchange, and their classes. Other programs are reached
// through a `com::transport`.
#pragma once

#include "com/array.h"
#include "com/calls.h"
#include "com/classes.h"
#include "com/dates.h"
#include "com/decimals.h"
#include "com/description.h"
#include "com/dispatch.h"
#include "com/errors.h"
#include "com/events.h"
#include "com/ids.h"
#include "com/mediatypes.h"
#include "com/memory.h"
#include "com/objects.h"
#include "com/signature.h"
#include "com/text.h"
#include "com/threaduse.h"
#include "com/transport.h"
#include "com/typeinfo.h"
#include "com/unknown.h"
#include "com/variant.h"
