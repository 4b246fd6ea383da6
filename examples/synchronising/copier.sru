// Runs the program dbqxsync, which lies beside the sources.
global type copier from qxsync
end type

event event28 (string text)              // each line that it writes
    long percent = Pos(text, "%")
    if percent = 0 then return
    text = Trim(Left(text, percent - 1))
    shown.progress.position = Long(Mid(text, LastPos(text, " ") + 1))
end event
