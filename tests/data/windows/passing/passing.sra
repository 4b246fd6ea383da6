// Sheets come and go while somebody types in the frame, or in another sheet.
global type passing from application
end type

event open
    desk it
    Open(it)
end event
