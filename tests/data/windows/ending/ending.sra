// Ends in each way while a window waits for another.
global type ending from application
end type

event open
    place outer
    Open(outer)
end event

event close
    if MessageBox("Close", "Leave?", iconquestion, buttonsyesno, 2) = 1 then message.longparm = 5
end event
