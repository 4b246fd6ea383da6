// All that programs with windows call.
#pragma once

#include "gui/control.h"
#include "gui/keys.h"
#include "gui/window.h"
