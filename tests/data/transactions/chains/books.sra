global type books from application
end type

global chains witness

event connectionbegin
    return connectprivilege
end event

event systemerror
    if IsValid(witness) then witness.look()
end event
