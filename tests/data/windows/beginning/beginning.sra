// Fields in which somebody is about to type when something happens to them.
global type beginning from application
end type

event open
    form it
    Open(it)
end event
