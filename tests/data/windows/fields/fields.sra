// Fields whose program does something with them between two letters.
global type fields from application
end type

event open
    form it
    Open(it)
end event
