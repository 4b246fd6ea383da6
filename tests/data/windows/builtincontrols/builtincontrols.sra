// Controls that need no shared object.
global type builtincontrols from application
end type

event open
    form it
    Open(it)
end event
