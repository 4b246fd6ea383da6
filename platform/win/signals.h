// Threads that serve libraries leave signals to the program's own, and notice a broken connection without
// one.
#pragma once

namespace win {

void keep_signals_away();  // from the calling thread, but for those of its own mistakes

}  // namespace win
