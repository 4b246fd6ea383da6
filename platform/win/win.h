// What the platform gives: threads, waits, messages, timers, modules and text resources.
#pragma once

#include <cstdint>
