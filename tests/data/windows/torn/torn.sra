// A form that closes in one of the events of its documents.
global type torn from application
end type

event open
    form it
    Open(it)
end event
