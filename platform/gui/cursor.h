// Lets programs move the pointer.
#pragma once

bool SetCursorPos(int x, int y);  // on the screen
