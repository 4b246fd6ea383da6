// Two windows that fit the screen, but not where they begin.
global type edges from application
end type

event open
    form free
    placed other
    Open(free)
    Open(other)
end event
