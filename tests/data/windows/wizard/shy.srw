global type shy from window
    boolean goes                             // when it becomes active
end type

event activate
    if goes then destroy this
end event
