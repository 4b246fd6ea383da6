global type ledger from application
end type

global long changed

event close
    message.longparm = changed
end event

event open
    window aside
    Open(aside)
    aside.title = "Aside"
    form it
    Open(it)
end event
