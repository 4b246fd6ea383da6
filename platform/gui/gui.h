// Includes the headers for programs with windows.
#pragma once

#include "gui/control.h"
#include "gui/dialogs.h"
#include "gui/docking.h"
#include "gui/frames.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/window.h"
