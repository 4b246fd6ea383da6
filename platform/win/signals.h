// Which threads get signals, and what a broken connection does.
#pragma once

namespace win {

void keep_signals_away();  // blocks all signals in the calling thread, except those of its own faults

// Lets a write to a pipe or connection that no program reads any more fail, instead of ending this program.
// For programs that own their process; child processes keep the usual handling.
void outlive_readers();

}  // namespace win
