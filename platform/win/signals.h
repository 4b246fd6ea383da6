// Threads that serve libraries leave signals to the program's own, and notice a broken connection without
// one.
#pragma once

namespace win {

void keep_signals_away();  // from the calling thread, but for those of its own mistakes

// For programs that own their process: a write to a pipe or connection that nobody reads any more fails, and
// does not end the program. Programs that are started have the usual handling.
void outlive_readers();

}  // namespace win
