// Windows that fit the screen, but not where they begin, or not with their toolbar.
global type edges from application
end type

event open
    form free
    placed other
    tooled third
    Open(free)
    Open(other)
    Open(third)
end event
