// Fields in which the user is about to type when a script changes them.
global type beginning from application
end type

event open
    form it
    Open(it)
end event
