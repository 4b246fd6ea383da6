// People choose in lists whose program fills them anew.
global type choosing from application
end type

event open
    form it
    Open(it)
end event
