global type ledger from application
end type

global long changed

event close
    message.longparm = changed
end event

event open
    form it
    Open(it)
end event
