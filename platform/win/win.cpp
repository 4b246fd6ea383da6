#include "win/win.h"
