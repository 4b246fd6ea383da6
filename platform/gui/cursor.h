// Programs that move the pointer.
#pragma once

bool SetCursorPos(int x, int y);  // on the screen
