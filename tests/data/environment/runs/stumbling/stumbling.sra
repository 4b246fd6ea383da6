// Its objects end behind the halt, and one of them fails.
global type stumbling from application
end type

event open
    stone first = create stone, last = create stone
    first.is_loose = true
    halt close
end event

event systemerror
    MessageBox("error", error.number)
end event

event close
    MessageBox("close", "")
end event
