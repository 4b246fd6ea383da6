// What the platform gives: threads, waits, messages, timers, windows, modules and text resources. The calls
// keep the names that the runtime knows them by; helpers that have no such name are in the namespace win.
#pragma once

#include "win/com.h"
#include "win/error.h"
#include "win/guard.h"
#include "win/message.h"
#include "win/module.h"
#include "win/sync.h"
#include "win/types.h"
#include "win/window.h"
