// A window and a frame with two sheets that have the same controls, for all keys that lead somewhere.
global type keys from application
end type

event open
    plain alone
    desk frame
    Open(alone)
    Open(frame)
end event
