// Sheets that end themselves or their frame in one of their events, which the command line names:
// "event/way/frame".
global type collapse from application
end type

event open
    string rest = Mid(commandline, Pos(commandline, "/") + 1)
    window frame
    OpenWithParm(frame, commandline, Mid(rest, Pos(rest, "/") + 1))
end event
